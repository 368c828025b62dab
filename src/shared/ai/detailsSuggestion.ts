// Book Details that an AI app proposes. Nothing in the book changes until the author uses them.
import { asList, asRecord, asText, cleanText, compact, isNumber } from '../values'

export const DETAILS_EXT = 'kvdetails'
export const DETAILS_FORMAT = 'folvane.details/1'
export const MAX_COVER_WORDS = 60
export const MAX_COVER_TEXT = 2000

export type DetailsKey =
  | 'title'
  | 'subtitle'
  | 'description'
  | 'kindleDescription'
  | 'keywords'
  | 'categories'
  | 'tagline'
  | 'backLine'
  | 'audience'
  | 'authorBio'

interface DetailsField {
  key: DetailsKey
  label: string
  /** Characters of the text, or of each item. */
  max: number
  /** Makes it a list. */
  items?: number
  multiline?: true
}

/** What an AI may be asked for and may propose, in the order of every list of them. */
export const DETAILS_FIELDS: readonly DetailsField[] = [
  { key: 'title', label: 'Title (translated)', max: 200 },
  { key: 'subtitle', label: 'Subtitle', max: 200 },
  { key: 'description', label: 'Back cover description', max: 4000, multiline: true },
  { key: 'kindleDescription', label: 'Kindle description', max: 4000, multiline: true },
  { key: 'keywords', label: 'Keywords', max: 50, items: 7 },
  { key: 'categories', label: 'Categories', max: 200, items: 3 },
  { key: 'tagline', label: 'Tagline (the cover line)', max: 200 },
  { key: 'backLine', label: 'The back cover’s last line', max: 300 },
  { key: 'audience', label: 'Audience', max: 200 },
  { key: 'authorBio', label: 'About the author', max: 2000, multiline: true },
]

export type DetailsValues = Partial<Record<DetailsKey, string | string[]>>

export interface DetailsSuggestion {
  format: typeof DETAILS_FORMAT
  /** The AI app's name. */
  from: string
  at: number
  note: string
  fields: DetailsValues
  /** Of a translation only: the words for the cover's text boxes, by their ids. */
  cover?: Record<string, string>
}

export function fieldsFor(translation: boolean): DetailsField[] {
  return DETAILS_FIELDS.filter(({ key }) => translation || key !== 'title')
}

/** How a cover's text box is named in a dismissal. */
export const coverKey = (id: string) => `cover:${id}`

function cleanField({ max, items, multiline }: DetailsField, value: unknown): string | string[] {
  const oneLine = (text: unknown) => cleanText(text, max).replace(/\n+/g, ' ')
  if (!items) return multiline ? cleanText(value, max) : oneLine(value)
  const given = typeof value === 'string' ? value.split(/[\r\n;]/) : asList(value)
  return [...new Set(given.map(oneLine))].filter(Boolean).slice(0, items)
}

function cleanDetailsFields(value: unknown, translation: boolean): DetailsValues {
  const fields = fieldsFor(translation).map(
    (field) => [field.key, cleanField(field, asRecord(value)[field.key])] as const,
  )
  return Object.fromEntries(fields.filter(([, cleaned]) => cleaned.length > 0))
}

export function cleanCoverWords(value: unknown): Record<string, string> {
  const pairs = Array.isArray(value)
    ? value.map(asRecord).map(({ id, text }) => [id, text])
    : Object.entries(asRecord(value))
  const cleaned = pairs
    .slice(0, MAX_COVER_WORDS)
    .map(([id, text]) => [asText(id), cleanText(text, MAX_COVER_TEXT)] as const)
  return Object.fromEntries(cleaned.filter(([id, text]) => /^[\w-]{1,40}$/.test(id) && text))
}

/** Null when it proposes nothing. Only a translation may be given a title and cover words. */
export function cleanDetailsSuggestion(value: unknown, translation: boolean): DetailsSuggestion | null {
  const stored = asRecord(value)
  const fields = cleanDetailsFields(stored.fields, translation)
  const cover = cleanCoverWords(translation && stored.cover)
  const hasCover = Object.keys(cover).length > 0
  if (stored.format !== DETAILS_FORMAT || !(hasCover || Object.keys(fields).length)) return null
  return compact({
    format: DETAILS_FORMAT,
    from: cleanText(stored.from, 120) || 'An AI app',
    at: isNumber(stored.at) ? stored.at : Date.now(),
    note: cleanText(stored.note, 2000),
    fields,
    cover: hasCover ? cover : undefined,
  })
}

/** What is left without these fields and `coverKey`s, or null. */
export function withoutProposals(suggestion: DetailsSuggestion, keys: unknown[]): DetailsSuggestion | null {
  const fields = Object.entries(suggestion.fields).filter(([key]) => !keys.includes(key))
  const cover = Object.entries(suggestion.cover ?? {}).filter(([id]) => !keys.includes(coverKey(id)))
  const rest = { ...suggestion, fields: Object.fromEntries(fields), cover: Object.fromEntries(cover) }
  return cleanDetailsSuggestion(rest, true)
}
