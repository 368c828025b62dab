import { isUuid } from '../ids'
import { asRecord, asTime, isWhole, paragraphsAsLine } from '../values'

/** In the records folder of a book that was started from a guided book. */
export const TEMPLATE_FILE = 'template.json'

export interface StartedFrom {
  templateId: string
  version: number
  title: string
  startedAt: number
  /** Not stored: the shelf fills it in. */
  folder: string
}

export function cleanStartedFrom(value: unknown): StartedFrom | undefined {
  const { templateId, version, title, startedAt } = asRecord(value)
  if (!isUuid(templateId) || !isWhole(version, 1, 9999)) return undefined
  return {
    templateId,
    version,
    title: paragraphsAsLine(title, 120),
    startedAt: asTime(startedAt),
    folder: '',
  }
}
