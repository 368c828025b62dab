/*
 * Shows how much was written today, this week or this month over all books, as a ring, a list by
 * book and a bar for each day. The card picks the timeframe and waits for the logs; `Figures` then
 * has `wordsWrittenStats` work out the numbers once and shares them among the ring, `ByBook`,
 * `DayBars` and the caption. The parts below it only draw.
 */
import { dayText } from '../../shared/days'
import { wholeNumber } from '../../shared/shelf/progress'
import type { WritingLog } from '../../shared/shelf/shelf'
import { countText, dotted } from '../../shared/values'
import { useLocal } from '../design/localStorage'
import { Choices } from '../design/OneOf'
import { Ring } from '../design/Ring'
import { useChallengeStats } from '../progress/state'
import { useRoot } from '../root/useRoot'
import { writingLogsOf } from './state'
import { type DayWords, type WordsWritten, wordsWrittenStats } from './wordsWritten'

const BOOKS_SHOWN = 4
/**
 * Sets the order of the tabs and the values `useLocal` may hold. Each id must be a key of
 * `TIMEFRAMES`, which is indexed with it.
 */
const TIMEFRAME_IDS = ['day', 'week', 'month'] as const

/**
 * A week is 7 days and a month 30, whatever the calendar says.
 */
const TIMEFRAMES = {
  day: { label: 'Today', tab: 'Today', days: 1, nothing: 'Nothing written yet today.' },
  week: { label: 'This week', tab: 'Week', days: 7, nothing: 'Nothing written this week yet.' },
  month: { label: 'This month', tab: 'Month', days: 30, nothing: 'Nothing written this month yet.' },
}
type Timeframe = (typeof TIMEFRAMES)[keyof typeof TIMEFRAMES]

const OPTIONS = TIMEFRAME_IDS.map((id) => ({
  value: id,
  'aria-label': TIMEFRAMES[id].label,
  children: TIMEFRAMES[id].tab,
}))

/**
 * Weekday names would repeat beyond 7 days, so longer spans show the day of the month.
 */
const dayLabel = (day: string, span: number) => dayText(day, span > 7 ? { day: 'numeric' } : { weekday: 'short' })

export function WordsWrittenCard() {
  // No logs and no problem means they are still being counted. An empty list, or a problem without
  // logs, shows the explanation instead, and the timeframe tabs stay away in both cases.
  const { value: logs, problem } = useRoot(writingLogsOf)
  const [timeframe, setTimeframe] = useLocal('dashboard-timeframe', TIMEFRAME_IDS)
  return (
    <article className="card wide words-written" aria-label="Words written">
      <header className="inline">
        <h2 className="heading spacer">Words written</h2>
        {!!logs?.length && (
          <Choices label="Words written over" options={OPTIONS} value={timeframe} onChange={setTimeframe} />
        )}
      </header>
      {logs?.length ? (
        <Figures logs={logs} timeframe={TIMEFRAMES[timeframe]} />
      ) : (
        <p className="quiet">
          {logs || problem
            ? 'What you write in your books is counted here, day by day: the total, and each book’s share.'
            : 'Counting…'}
        </p>
      )}
    </article>
  )
}

function Figures({ logs, timeframe }: { logs: WritingLog[]; timeframe: Timeframe }) {
  const today = useRoot((root) => root.today)
  // Undefined without a challenge. The stats then settle the goal without it, while the bars get
  // 0, which each drawn bar meets.
  const todayGoal = useChallengeStats()?.todayGoal
  const span = timeframe.days
  const when = timeframe.label.toLowerCase()
  const { words, goal, days, bestDay, writingDays, books } = wordsWrittenStats(logs, today, span, todayGoal)
  // Parts that do not apply are left as false or empty. For a single day, the best day would only
  // repeat the total.
  const caption = [
    'In all your books',
    when,
    writingDays > 1 && `${writingDays} writing days`,
    bestDay && span > 1 && `best ${dayLabel(bestDay.day, span)}: ${wholeNumber(bestDay.words)}`,
  ]
  return (
    <>
      <div className="inline">
        <Ring
          label={`${countText(words, 'word')} written ${when} in all your books, of a goal of ${wholeNumber(goal)}`}
          done={words}
          of={goal}
          figure={wholeNumber(words)}
          under={`of ${wholeNumber(goal)}`}
        />
        <div className="plot">
          {books.length > 0 ? <ByBook books={books} when={when} /> : <p className="quiet">{timeframe.nothing}</p>}
          {span > 1 && <DayBars days={days} goal={todayGoal ?? 0} />}
        </div>
      </div>
      <p className="note">{dotted(...caption)}</p>
    </>
  )
}

function ByBook({ books, when }: { books: WordsWritten['books']; when: string }) {
  // Zero or less when all books fit, and then no last line is drawn. Six books give four rows and
  // “2 more books”.
  const more = books.length - BOOKS_SHOWN
  return (
    <ul className="num" aria-label={`By book, ${when}`}>
      {books.slice(0, BOOKS_SHOWN).map(({ folder, title, words }) => (
        <li key={folder} className="inline">
          <span className="cut spacer" title={title}>
            “{title}”
          </span>
          +{wholeNumber(words)}
        </li>
      ))}
      {more > 0 && <li className="note">and {more === 1 ? 'one more book' : `${more} more books`}</li>}
    </ul>
  )
}

function DayBars({ days, goal }: { days: DayWords[]; goal: number }) {
  // At least 1, so days without any words do not lead to a division by zero.
  const top = Math.max(1, ...days.map(({ words }) => words))
  // Each day takes 14 units: a bar of 10 with 2 free on either side. A week is 98 wide, and the
  // chart is stretched to the space it gets.
  const width = days.length * 14
  const ends = [...days.slice(0, 1), ...days.slice(-1)].map(({ day }) => dayLabel(day, days.length))
  return (
    <>
      <svg
        className="chart"
        viewBox={`0 0 ${width} 60`}
        preserveAspectRatio="none"
        role="img"
        aria-label={`Words written each of the last ${days.length} days`}
      >
        {days.map(({ day, words }, place) => {
          // The best day is 54 high and the others in proportion: with a best of 300, a day of 150
          // words is 27 high and starts at y 29. The minimum of 2 keeps a day of few words
          // visible. Bars end at 56, just above the base line.
          const height = Math.max(2, (words / top) * 54)
          const bar = { x: place * 14 + 2, y: 56 - height, width: 10, height }
          return (
            words > 0 && (
              <rect key={day} className={words >= goal ? 'met' : undefined} {...bar}>
                <title>{`${dayText(day)}: ${countText(words, 'word')}`}</title>
              </rect>
            )
          )
        })}
        <path d={`M0 56.5h${width}`} />
      </svg>
      <p className="note">{ends.join(' to ')}</p>
    </>
  )
}
