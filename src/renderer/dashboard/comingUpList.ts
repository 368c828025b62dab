// The dates that the application knows: the end of the challenge, and the club's.
import type { WritingChallenge } from '../../shared/book/challenge'
import { CLUB_NAME } from '../../shared/club/prompts'
import { addDays } from '../../shared/days'
import { lastDayOf } from '../../shared/shelf/challengeStats'

const MONTH_KEYS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const MONTH_NAME = `(?<name>${MONTH_KEYS.join('|')})[a-z]*\\.?`
const NAME_THEN_DAY = new RegExp(`\\b${MONTH_NAME}\\s+(?<date>\\d{1,2})\\b`, 'i')
const DAY_THEN_NAME = new RegExp(`\\b(?<date>\\d{1,2})(?:st|nd|rd|th)?\\s+${MONTH_NAME}`, 'i')

interface ComingUpItem {
  id: string
  /** Empty when only the month is known. */
  date: string
  text: string
  url?: string
}

interface Known {
  challenge?: WritingChallenge & { title: string }
  /** The club's newest month, as 2026-02. */
  club?: { month: string; meeting: string; meetingUrl?: string }
}

/** The day of `month` that a free text names, such as "Thursday, September 18 at 7pm". */
function meetingDateFrom(month: string, text: string): string | undefined {
  const { name = '', date = '' } = (NAME_THEN_DAY.exec(text) ?? DAY_THEN_NAME.exec(text))?.groups ?? {}
  if (name.toLowerCase() !== MONTH_KEYS[Number(month.slice(5)) - 1]) return undefined
  const day = addDays(`${month}-01`, Number(date) - 1)
  return day.startsWith(month) ? day : undefined
}

/** Earliest first. Never empty. */
export function comingUpList(today: string, { challenge, club }: Known): ComingUpItem[] {
  const month = today.slice(0, 7)
  const items: ComingUpItem[] = []
  if (challenge) {
    const text = `The writing challenge for “${challenge.title}” ends.`
    items.push({ id: 'challenge-end', date: lastDayOf(challenge), text })
  }
  if (club?.meeting && club.month === month) {
    const date = meetingDateFrom(month, club.meeting) ?? ''
    const text = `Club meeting: ${club.meeting.replace(/\.$/, '')}.`
    items.push({ id: 'club-meeting', date, text, url: club.meetingUrl })
  }
  const nextMonth = addDays(`${month}-01`, 31).slice(0, 7)
  items.push({ id: 'club-next', date: `${nextMonth}-01`, text: `The next month of ${CLUB_NAME}.` })
  return items.filter(({ date }) => !date || date >= today).sort((a, b) => a.date.localeCompare(b.date))
}
