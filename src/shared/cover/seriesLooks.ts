import { asRecord, asText, compact, plainText } from '../values'
import { cleanDesign } from './cleanDesign'
import type { CoverDesign } from './design'

/** A cover that was saved for the other books of a series to start from. */
export interface SeriesLook {
  design: CoverDesign
  name: string
  /** The title of the book it was saved from. */
  from: string
  at: number
  forSeries?: string
}

const MAX_SERIES_LOOKS = 200
const MAX_TEXT = 300

export function cleanSeriesLooks(value: unknown): Record<string, SeriesLook> | undefined {
  const looks = Object.entries(asRecord(value))
    .slice(0, MAX_SERIES_LOOKS)
    .flatMap(([key, entry]) => {
      const look = key.length <= MAX_TEXT && cleanSeriesLook(key, asRecord(entry))
      return look ? [[key, look] as const] : []
    })
  return looks.length ? Object.fromEntries(looks) : undefined
}

function cleanSeriesLook(key: string, stored: Record<string, unknown>): SeriesLook | undefined {
  const design = cleanDesign(stored.design)
  if (!design) return undefined
  return compact({
    design,
    name: asText(stored.name).trim().slice(0, MAX_TEXT) || key,
    from: asText(stored.from, MAX_TEXT),
    at: Number(plainText(stored.at)) || 0,
    forSeries: typeof stored.forSeries === 'string' ? stored.forSeries.trim().slice(0, MAX_TEXT) : undefined,
  })
}
