// Two months of the club and their ebooks, for trying the screens without a backend.

import { createHash } from 'node:crypto'
import { dayString } from '../../shared/days'
import { parseJson } from '../../shared/values'
import type { Environment } from '../environment'
import type { EbookBackend } from './ebookBackend'

/**
 * The place in this list is the number of months ago: the first is the current month, the second
 * the one before. Prompts and ebooks are both built from it, so their months agree.
 */
const MONTHS = [
  {
    woman: 'Ada Merrow',
    work: 'Letters from the Salt Marsh',
    year_published: 1884,
    about: 'She kept a lighthouse for thirty-one years, and wrote to her sister on every one of its Sundays.',
    prompt:
      'She kept a light for people who never learned her name. Whose light have you been steering by?\n\nWrite to that person, whether or not the letter can be sent.',
    reading_url: 'https://books.example/salt-marsh',
    meeting: 'The last Sunday of the month at 7 PM, by video',
    meeting_url: 'https://meet.example/lantern-circle',
  },
  {
    woman: 'Hester Quill',
    work: 'A Winter of Small Rooms',
    year_published: 1907,
    prompt: 'Describe a room that you no longer have the key to.',
    reading_url: 'https://books.example/small-rooms',
  },
]

/**
 * `Date` carries a negative month into the year before, so one month before January is December.
 * The 15th exists in every month, whereas the 31st could spill into the next.
 */
function monthsAgo(count: number): string {
  const now = new Date()
  return dayString(new Date(now.getFullYear(), now.getMonth() - count, 15)).slice(0, 7)
}

/**
 * An array in the switch, even an empty one, replaces these months. The rows are returned
 * uncleaned, and the caller cleans them.
 */
export function developmentPrompts({ switches }: Environment): unknown[] {
  const given = parseJson(switches.MRVA_CLUB_FAKE_ROWS ?? '')
  if (Array.isArray(given)) return given
  return MONTHS.map((row, ago) => ({ id: `development-${monthsAgo(ago)}`, month: monthsAgo(ago), ...row }))
}

/** Its file is just enough of an EPUB to pass the checks of a download. */
export function fakeEbooks(): EbookBackend {
  // A ZIP entry's fixed header takes 30 bytes, with the length of the name at byte 26. The zeros
  // left elsewhere mark the entry as uncompressed.
  const header = Buffer.alloc(30)
  header.write('PK\x03\x04')
  header.writeUInt16LE('mimetype'.length, 26)
  const bytes = Buffer.concat([header, Buffer.from('mimetypeapplication/epub+zip This is not a real book.')])
  // Taken from the very bytes that `download` returns, so size and hash match.
  const facts = { version: 1, size_bytes: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') }
  const rows = () =>
    MONTHS.map(({ work, woman }, ago) => {
      // The ids stay the same from run to run, so an ebook saved earlier is still recognised.
      const id = `0e000000-0000-4000-8000-00000000${ago ? 'fa4f' : 'fa4e'}`
      return { id, title: work, author: woman, file_path: `${id}/v1.epub`, months: [monthsAgo(ago)], ...facts }
    })
  return { signedIn: async () => true, list: async () => ({ ebooks: rows() }), download: async () => bytes }
}
