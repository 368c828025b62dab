// Guided books are templates that the maker publishes on the backend. An author starts a book of her own from one.

import { MAX_EXCHANGE_BYTES } from '../exchange/pack'
import { isUuid } from '../ids'
import type { StartedFrom } from '../shelf/startedFrom'
import { asList, asRecord, asText, asTime, cleanParagraphs, isWhole, paragraphsAsLine, uniqueBy } from '../values'

export const MAX_TEMPLATES = 100
export const TEMPLATE_LIMITS = { title: 120, description: 600, category: 40 }
/** Suggested to the publisher. The first is the default. */
export const TEMPLATE_KINDS = ['Guided Journal', 'Workbook', 'Learning'] as const

export const NO_TEMPLATE_SERVER =
  'Guided books come from Pellow Press’s server, which this copy of the app does not use.'
export const NOT_THE_HOUSE = 'Publish as Template is for Pellow Press’s own account.'
export const NOT_YOURS_TO_PUBLISH =
  'This is a copy of someone else’s book, sent to you to review. Only a book of your own can be published as a template.'

export interface BookTemplate {
  id: string
  title: string
  description: string
  category: string
  version: number
  /** The number of pages. */
  chapters: number
  /** 0 when it is not known. */
  sizeBytes: number
  publishedAt: number
  updatedAt: number
  /** False once it has been taken down. Only the house's account still sees it then. */
  active: boolean
  /** In the backend's bucket. Empty unless the path lies in the template's own folder. */
  filePath: string
  coverPath: string
  /** A `data:` URL, or empty. */
  cover: string
}

export interface TemplateList {
  items: BookTemplate[]
  /** When the items were read from the backend. */
  at: number | null
  /** The backend did not answer, so the items are the cached ones. */
  offline: boolean
  /** The shelf's books that came from a template, newest first. */
  started: StartedFrom[]
  /** This account may publish templates. */
  house: boolean
}

export interface TemplateDraft {
  /** Of the template that gets a new version. Empty for a new template. */
  templateId: string
  title: string
  description: string
  category: string
}

export function cleanTemplateDraft(value: unknown): TemplateDraft {
  const { templateId, title, description, category } = asRecord(value)
  return {
    templateId: isUuid(templateId) ? templateId : '',
    title: paragraphsAsLine(title, TEMPLATE_LIMITS.title),
    description: cleanParagraphs(description, TEMPLATE_LIMITS.description),
    category: paragraphsAsLine(category, TEMPLATE_LIMITS.category) || TEMPLATE_KINDS[0],
  }
}

function templatePath(id: string, value: unknown, extension: RegExp): string {
  const path = asText(value)
  return path.startsWith(`${id}/`) && /^[\w-][\w.-]*$/.test(path.slice(id.length + 1)) && extension.test(path)
    ? path
    : ''
}

/** A row of the backend's table. The cover is loaded apart. */
export function cleanTemplate(value: unknown): BookTemplate | undefined {
  const row = asRecord(value)
  const { id, version, chapters } = row
  const { title, description, category } = cleanTemplateDraft(row)
  if (!isUuid(id) || !title || !isWhole(version, 1, 9999)) return undefined
  const size = row.sizeBytes ?? row.size_bytes
  const publishedAt = asTime(row.publishedAt ?? row.published_at)
  return {
    id,
    title,
    description,
    category,
    version,
    chapters: isWhole(chapters, 0, 2000) ? chapters : 0,
    sizeBytes: isWhole(size, 0, MAX_EXCHANGE_BYTES) ? size : 0,
    publishedAt,
    updatedAt: asTime(row.updatedAt ?? row.updated_at) || publishedAt,
    active: row.active !== false,
    filePath: templatePath(id, row.filePath ?? row.file_path, /\.kvbook$/),
    coverPath: templatePath(id, row.coverPath ?? row.cover_path, /\.(png|jpe?g|webp)$/i),
    cover: '',
  }
}

/** Newest first. */
export function cleanTemplates(rows: unknown): BookTemplate[] {
  const templates = asList(rows)
    .slice(0, 2 * MAX_TEMPLATES)
    .flatMap((row) => cleanTemplate(row) ?? [])
  return uniqueBy(templates, ({ id }) => id)
    .sort((a, b) => b.publishedAt - a.publishedAt)
    .slice(0, MAX_TEMPLATES)
}
