// The book club publishes one prompt a month: a woman of the past, a work of hers, and a question to answer.

import { spacedName, withoutForbiddenSigns } from '../book/names'
import { dayString } from '../days'
import { safeUrl } from '../shell/site'
import { asList, asRecord, asText, cleanParagraphs, isWhole, paragraphsAsLine, squeeze, uniqueBy } from '../values'

export const CLUB_NAME = 'Lantern Circle'
export const MAX_PROMPTS = 36

export interface ClubPrompt {
  id: string
  /** Written 2025-05. */
  month: string
  woman: string
  work: string
  year: number | null
  readingUrl: string
  /** In paragraphs. */
  prompt: string
  about: string
  meeting: string
  meetingUrl: string
}

function monthOf(value: unknown): string {
  const [month = '', year] = /^(\d{4})-(?:0[1-9]|1[0-2])/.exec(asText(value)) ?? []
  return isWhole(Number(year), 2000, 2200) ? month : ''
}

function cleanPrompt(value: unknown): ClubPrompt {
  const row = asRecord(value)
  const year = row.year ?? row.year_published
  return {
    id: paragraphsAsLine(row.id, 64),
    month: monthOf(row.month),
    woman: paragraphsAsLine(row.woman, 120),
    work: paragraphsAsLine(row.work, 200),
    year: isWhole(year, 1000, 2200) ? year : null,
    readingUrl: safeUrl(row.readingUrl ?? row.reading_url),
    prompt: cleanParagraphs(row.prompt, 1500),
    about: cleanParagraphs(row.about, 800),
    meeting: paragraphsAsLine(row.meeting, 200),
    meetingUrl: safeUrl(row.meetingUrl ?? row.meeting_url),
  }
}

/** Newest first, one a month, and none before its month has begun on this computer's clock. */
export function cleanPrompts(rows: unknown): ClubPrompt[] {
  const thisMonth = monthOf(dayString())
  const prompts = asList(rows)
    .slice(0, 2 * MAX_PROMPTS)
    .map(cleanPrompt)
    .filter(({ id, month, woman, work, prompt }) => id && month && woman && work && prompt && month <= thisMonth)
  return uniqueBy(prompts, ({ month }) => month)
    .sort((a, b) => b.month.localeCompare(a.month))
    .slice(0, MAX_PROMPTS)
}

/** "May 2025". Always in English, as it is also written into the answer's page. */
export function clubMonthLabel(month: string): string {
  const [year, number] = month.split('-').map(Number)
  if (!year || !number) return month
  return new Date(year, number - 1, 15).toLocaleDateString('en-US', { month: 'long', year: 'numeric' })
}

export function clubWorkTitle({ work, year }: ClubPrompt): string {
  return year === null ? work : `${work} (${year})`
}

/** The name of the journal entry that answers the prompt. */
export function entryName({ month, woman }: ClubPrompt): string {
  return `${month} ${squeeze(withoutForbiddenSigns(woman, ' ')).slice(0, 80)}`.trim()
}

/** The author may have added to the entry's name: "2025-05 Ada Merrow, second thoughts". */
export function isEntryFor(shownName: string, prompt: ClubPrompt): boolean {
  const [name, start] = [spacedName(shownName).toLowerCase(), spacedName(entryName(prompt)).toLowerCase()]
  return name.startsWith(start) && !/^[\p{L}\p{N}]/u.test(name.slice(start.length))
}
