/*
 * Cleans and compares the names of journals, and turns the file-like names of their entries into
 * titles to show. It also holds the choices and notices that go with a journal.
 */
import { spacedName } from '../book/names'
import { dayText, isDay } from '../days'
import { asText, squeeze } from '../values'

export const MAX_JOURNAL_NAME = 120

export const JOURNAL_ONLY =
  'A journal holds journal entries only. To write chapters, start a book (File > New Book), or make this journal into one (Journals > Make It a Book).'

export const JOURNAL_PRIVATE =
  'A journal is yours alone: it is never published, printed for publishing or sent to an editor. To publish what you wrote, make it into a book (Journals > Make It a Book).'

export interface JournalSummary {
  folder: string
  title: string
  entries: number
  words: number
  /** When its newest entry was written to; 0 without entries. */
  changedAt: number
}

export const JOURNAL_CHOICES = ['rename', 'book', 'trash'] as const
export type JournalChoice = (typeof JOURNAL_CHOICES)[number]

export function cleanJournalName(name: unknown): string {
  // Control characters are dropped, not turned into spaces. The cut comes last, so the limit holds
  // for the squeezed text.
  return squeeze(asText(name).replace(/[\0-\x1f\x7f]/g, '')).slice(0, MAX_JOURNAL_NAME)
}

export function sameJournalName(one: unknown, other: unknown): boolean {
  // Both are cleaned first, so names that differ only past the limit are the same.
  return cleanJournalName(one).toLocaleLowerCase() === cleanJournalName(other).toLocaleLowerCase()
}

/** The entries' titles in a book: their days, with the time where a day has several. The author may have named some. */
export function entryTitles(names: readonly string[]): string[] {
  const written = names.map((name) => {
    // The seconds must be there but are not kept. A name of another form leaves all three
    // undefined.
    const [, day, hour, minute] = /^(\d{4}-\d\d-\d\d)(?:[ _](\d\d)(\d\d)\d\d)?$/.exec(name) ?? []
    return { name, day: isDay(day) ? day : undefined, time: hour && `${hour}:${minute}` }
  })
  return written.map(({ name, day, time }) => {
    if (!day) return spacedName(name)
    const date = dayText(day, { day: 'numeric', month: 'long', year: 'numeric' })
    // The count includes the entry itself, hence more than 1.
    return time && written.filter((other) => other.day === day).length > 1 ? `${date}, ${time}` : date
  })
}
