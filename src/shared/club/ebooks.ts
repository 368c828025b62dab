// The club's works as EPUB files, which the author downloads into the folder Club Books.

import { withoutForbiddenSigns } from '../book/names'
import { isUuid } from '../ids'
import { asList, asRecord, asText, cleanLine, isWhole, squeeze, uniqueBy } from '../values'

/**
 * 52,428,800 bytes; a row that states more is dropped whole.
 */
const MAX_EBOOK_BYTES = 50 * 1024 ** 2
const MAX_EBOOKS = 120
const MAX_MONTHS = 36

export const CLUB_BOOKS_PLACE = 'Documents › Folvane › Club Books'

export interface ClubEbook {
  id: string
  title: string
  subtitle: string
  author: string
  version: number
  sizeBytes: number
  sha256: string
  /** In the backend's bucket. Empty when it cannot be downloaded. */
  filePath: string
  /** The club's months that read it. */
  months: string[]
  /** The version that is saved on this computer. */
  keptVersion: number | null
}

/**
 * The file must lie directly in a folder named by the id. The file name's pattern admits dots, so
 * `..` needs its own check.
 */
function ebookPathOk(id: string, path: string): boolean {
  return path.length <= 200 && path.startsWith(`${id}/`) && /^[^/]+\/[\w.-]+\.epub$/.test(path) && !path.includes('..')
}

/**
 * Takes both spellings of the size and path keys, so a cleaned ebook can pass through again,
 * though its `keptVersion` is reset to null. A bad path only empties `filePath`; a bad id, title,
 * author, hash, version or size rejects the row.
 */
export function cleanEbook(value: unknown): ClubEbook | undefined {
  const row = asRecord(value)
  const [id, sha256] = [asText(row.id).toLowerCase(), asText(row.sha256).toLowerCase()]
  const [title, author] = [cleanLine(row.title, 200), cleanLine(row.author, 120)]
  const { version } = row
  const sizeBytes = row.size_bytes ?? row.sizeBytes
  if (!isUuid(id) || !title || !author || !/^[0-9a-f]{64}$/.test(sha256)) return undefined
  if (!isWhole(version, 1, 9999) || !isWhole(sizeBytes, 1, MAX_EBOOK_BYTES)) return undefined
  const path = asText(row.file_path ?? row.filePath)
  // The groups capture nothing, so a match adds just the month itself; "2025-13" adds nothing.
  const months = asList(row.months).flatMap((month) => /^\d{4}-(?:0[1-9]|1[0-2])$/.exec(asText(month)) ?? [])
  return {
    id,
    title,
    subtitle: cleanLine(row.subtitle, 200),
    author,
    version,
    sizeBytes,
    sha256,
    filePath: ebookPathOk(id, path) ? path : '',
    months: [...new Set(months)].slice(0, MAX_MONTHS),
    keptVersion: null,
  }
}

export function cleanEbookList(value: unknown): ClubEbook[] {
  // Cut before cleaning to bound the work at 240 rows, which leaves room for bad rows and
  // duplicates.
  const ebooks = asList(asRecord(value).ebooks)
    .slice(0, 2 * MAX_EBOOKS)
    .flatMap((row) => cleanEbook(row) ?? [])
  return uniqueBy(ebooks, ({ id }) => id).slice(0, MAX_EBOOKS)
}

/** Without the extension. */
export function ebookFileName({ title, subtitle }: ClubEbook): string {
  const name = [title, subtitle].filter(Boolean).join(' - ').normalize('NFC')
  const plain = squeeze(withoutForbiddenSigns(name, ' ')).replace(/^[. ]+|[. ]+$/g, '')
  // The cut counts UTF-16 units and can split a pair, so a lone surrogate is removed. A name with
  // nothing left becomes "Ebook".
  return (
    plain
      .slice(0, 120)
      .replace(/\p{Cs}/gu, '')
      .trim() || 'Ebook'
  )
}

/**
 * With version 1 kept and version 2 offered, `open` and `update` are true and `download` is false.
 * Without a path, only `open` can be true.
 */
export function clubEbookActions({ keptVersion, version, filePath }: ClubEbook) {
  const open = keptVersion !== null
  return { open, download: !open && filePath !== '', update: open && keptVersion < version && filePath !== '' }
}

/**
 * When several ebooks list the month, the first in the list wins.
 */
export function clubEbookOf(ebooks: readonly ClubEbook[], month: string): ClubEbook | undefined {
  return ebooks.find(({ months }) => months.includes(month))
}
