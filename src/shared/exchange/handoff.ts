import { normalAddress } from '../account/profile'
import { refuse } from '../errors'
import { cleanHouseHandoff, type HandoffHouse } from '../house/houseHandoff'
import { asId } from '../ids'
import { asList, asRecord, asTime, compact, cutPlainText, isWhole, oneOf, plainText } from '../values'
import { type CopyPicture, type CopyStyle, cleanCopyPicture, cleanCopyStyle, WORDS_MAX } from './watermark'

/** The manifest's name in a pack, and in the folder `handoff` of a review copy's records. */
export const HANDOFF_FILE = 'handoff.json'

/** In the records folder: what a book keeps of its sendings, or of its arrival. */
export const HANDOFF_DIR = 'handoff'
export const ARRIVED_FILE = 'arrived.json'
export const SENT_FILE = 'sent.json'

export const NOT_A_BOOK_FILE = 'This file is not a book sent from Folvane.'

const MAX_VERSION = 9999
const MAX_CHANGED = 2000
const MAX_PUBLISHERS = 50

export interface ChangedPage {
  file: string
  name: string
  kind: 'new' | 'changed' | 'removed'
}

export interface Person {
  name: string
  email: string
}

/** What a pack says of itself. A book that carries it is a copy received from someone else. */
export interface Handoff {
  id: string
  version: number
  title: string
  author: string
  sentAt: number
  /** The version that was sent before this one, and the pages that changed since. */
  since?: number
  changed?: ChangedPage[]
  /** The book is given away, not lent for review. */
  given?: true
  watermark?: string
  watermarkStyle?: CopyStyle
  watermarkPicture?: CopyPicture
  house?: HandoffHouse
  /** Who may print and publish from the copy. */
  publishBy?: Person[]
}

function cleanVersion(value: unknown): number | undefined {
  return isWhole(value, 1) ? Math.min(value, MAX_VERSION) : undefined
}

function cleanChanged(value: unknown): ChangedPage[] {
  return asList(value)
    .slice(0, MAX_CHANGED)
    .map(asRecord)
    .flatMap((page) => {
      const file = cutPlainText(page.file, 300)
      if (!file || file.includes('..') || file.startsWith('/')) return []
      const name = cutPlainText(page.name, 200) || file.replace(/^.*\/|\.md$/gis, '')
      return { file, name, kind: oneOf(['new', 'removed'] as const, page.kind) ?? 'changed' }
    })
}

export function cleanPublishBy(value: unknown): Person[] | undefined {
  const people: Person[] = []
  for (const person of asList(value).slice(0, MAX_PUBLISHERS).map(asRecord)) {
    const email = normalAddress(cutPlainText(person.email, 254))
    if (/^[^\s@]+@[^\s@]+$/.test(email) && !people.some((known) => known.email === email))
      people.push({ name: cutPlainText(person.name, 120).trim(), email })
  }
  return people.length > 0 ? people : undefined
}

/** Unlike other cleaners this one throws: a pack without an id was not made by us. */
export function cleanHandoff(value: unknown, unknownTime = Date.now()): Handoff {
  const stored = asRecord(value)
  const since = cleanVersion(stored.since)
  const watermark = typeof stored.watermark === 'string' && cutPlainText(stored.watermark, WORDS_MAX).trim()
  return compact<Handoff>({
    id: asId(stored.id) ?? refuse(NOT_A_BOOK_FILE),
    version: cleanVersion(stored.version) ?? 1,
    title: cutPlainText(stored.title, 200) || 'Untitled',
    author: cutPlainText(stored.author, 200),
    sentAt: asTime(Number(plainText(stored.sentAt))) || unknownTime,
    since,
    changed: since ? cleanChanged(stored.changed) : undefined,
    given: stored.given === true || undefined,
    ...(watermark && {
      watermark,
      watermarkStyle: cleanCopyStyle(stored.watermarkStyle),
      watermarkPicture: cleanCopyPicture(stored.watermarkPicture),
    }),
    house: cleanHouseHandoff(stored.house),
    publishBy: cleanPublishBy(stored.publishBy),
  })
}
