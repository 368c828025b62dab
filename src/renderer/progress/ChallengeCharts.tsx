/*
 * Draws how a challenge is going as two countdown rings, three figures and two SVG charts, from
 * stats that the caller has already worked out. It keeps no state. Each chart finds its highest
 * value, has scaleOf turn day numbers and word counts into SVG units, and hands that scale to
 * ChartFrame for the level lines and labels. A chart must place its own shapes with that same
 * scale, or they would not match the labels.
 */
import type { ReactNode } from 'react'
import type { WritingChallenge } from '../../shared/book/challenge'
import { dayText } from '../../shared/days'
import { type ChallengeStats, dailyShare } from '../../shared/shelf/challengeStats'
import { wholeNumber } from '../../shared/shelf/progress'
import { countText } from '../../shared/values'
import { Ring } from '../design/Ring'

/** Where the marks go in a chart of 560 by 190 (`progress.css` knows the width). The rest is for the labels. */
const PLOT = { left: 46, top: 10, width: 504, height: 156 }

interface Props {
  challenge: WritingChallenge
  stats: ChallengeStats
}

export function ChallengeCharts(props: Props) {
  const { start, days, words: goal } = props.challenge
  const { dayNumber, daysLeft, total, todayWords, todayGoal, streak, pace } = props.stats
  // Day 0 means that the challenge has not begun, so the caption gives the start date instead. Day
  // 91 of 90 reads as over, with 0 days left.
  const over = dayNumber > days
  const running = over ? `The ${days} days are over` : `Day ${dayNumber} of ${days}`
  return (
    <>
      <div className="countdowns">
        <CountdownRing
          done={dayNumber}
          of={days}
          left={over ? 0 : daysLeft}
          unit="day"
          caption={dayNumber === 0 ? `Starts ${dayText(start, { dateStyle: 'medium' })}` : running}
        />
        <CountdownRing
          done={total}
          of={goal}
          left={Math.max(0, goal - total)}
          unit="word"
          caption={`${wholeNumber(total)} of ${wholeNumber(goal)} written`}
        />
        <dl className="figures num">
          <Fact name="Today" figure={todayWords} after={`of ${wholeNumber(todayGoal)}`} />
          <Fact name="Streak" figure={streak} after={streak === 1 ? 'day' : 'days'} />
          <Fact name="Pace" figure={Math.abs(pace)} after={pace < 0 ? 'behind' : 'ahead'} />
        </dl>
      </div>
      <div className="charts">
        <WordsChart {...props} />
        <DailyChart {...props} />
      </div>
    </>
  )
}

function CountdownRing(props: { done: number; of: number; left: number; unit: string; caption: string }) {
  const { done, of, left, unit, caption } = props
  const [figure, under] = [wholeNumber(left), `${left === 1 ? unit : `${unit}s`} left`]
  return (
    <figure>
      <Ring label={`${figure} ${under}. ${caption}`} done={done} of={of} figure={figure} under={under} />
      <figcaption className="note">{caption}</figcaption>
    </figure>
  )
}

function Fact({ name, figure, after }: { name: string; figure: number; after: string }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>
        {wholeNumber(figure)} <span className="note">{after}</span>
      </dd>
    </div>
  )
}

/** The first of 1, 2, 5, 10, 20… that is not below the value. */
function niceTop(value: number): number {
  // For 62,000 the power is 10,000, and 1, 2 and 5 times that fall short, so the top is 100,000.
  // The floor of 1 keeps a value of 0 from giving a logarithm of minus infinity.
  const power = 10 ** Math.floor(Math.log10(Math.max(1, value)))
  return power * ([1, 2, 5].find((times) => times * power >= value) ?? 10)
}

function scaleOf(days: number, highest: number) {
  const top = niceTop(highest)
  return {
    days,
    top,
    // Half a day comes off so that each day sits in the middle of its own slot: of 90 days, the
    // first is at 48.8 and the last at 547.2.
    x: (day: number) => PLOT.left + (PLOT.width * (day - 0.5)) / days,
    // SVG counts y downward, so 0 words lie at 166 and the top at 10.
    y: (words: number) => PLOT.top + PLOT.height * (1 - words / top),
  }
}

/**
 * Number drops the zero that toFixed leaves: 2,500 gives 2.5k, but 50,000 gives 50k.
 */
const axisText = (words: number) => (words >= 1000 ? `${Number((words / 1000).toFixed(1))}k` : wholeNumber(words))
const lineAcross = (y: number) => `M${PLOT.left} ${y}h${PLOT.width}`

function ChartFrame(props: { scale: ReturnType<typeof scaleOf>; label: string; children: ReactNode }) {
  const { days, top, x, y } = props.scale
  const levels = [0, top / 2, top]
  // 90 days are labelled at 1, 23, 45, 68 and 90. In a short challenge some of these coincide, and
  // the Set keeps one of each, as the day is also the React key: 2 days give 1 and 2.
  const labelled = new Set([0, 0.25, 0.5, 0.75, 1].map((part) => Math.max(1, Math.round(days * part))))
  return (
    <svg className="chart" viewBox="0 0 560 190" role="img" aria-label={props.label}>
      <path d={levels.map((words) => lineAcross(y(words))).join('')} />
      {levels.map((words) => (
        <text key={words} x={PLOT.left - 8} y={y(words)} textAnchor="end" dominantBaseline="central">
          {axisText(words)}
        </text>
      ))}
      {[...labelled].map((day) => (
        <text key={day} x={x(day)} y={184} textAnchor="middle">
          {day === 1 ? 'Day 1' : day}
        </text>
      ))}
      {props.children}
    </svg>
  )
}

function WordsChart({ challenge: { days, words: goal, baseline }, stats: { cells, total } }: Props) {
  const known = cells.flatMap(({ number, total }) => (total === null ? [] : [{ number, total }]))
  // A book that was cut has been longer than it is now.
  const scale = scaleOf(days, Math.max(goal, total, baseline, ...known.map((cell) => cell.total)))
  const { x, y } = scale
  // Both lines start at the plot's left edge, half a day before the middle of day 1. With no known
  // day the written line is a bare move, which draws nothing.
  const from = `M${PLOT.left} ${y(baseline)}`
  const last = known.at(-1)
  return (
    <figure>
      <figcaption className="inline">
        <span className="strong">The book’s words</span>
        <span className="legend">written</span>
        <span className="legend even">an even pace</span>
      </figcaption>
      <ChartFrame
        scale={scale}
        label={`The book’s words day by day: ${wholeNumber(total)} so far, toward ${wholeNumber(goal)}.`}
      >
        <path className="even" d={`${from}L${x(days)} ${y(goal)}`} />
        <path className="line" d={from + known.map((cell) => `L${x(cell.number)} ${y(cell.total)}`).join('')} />
        {last && <circle cx={x(last.number)} cy={y(last.total)} />}
      </ChartFrame>
    </figure>
  )
}

function DailyChart({ challenge, stats: { cells } }: Props) {
  const share = Math.max(1, dailyShare(challenge))
  const written = cells.filter(({ words }) => words > 0)
  // Room for one and a half shares keeps the share's line below the top even if no day has reached
  // it. A share of 556 asks for 834, which becomes 1,000.
  const scale = scaleOf(challenge.days, Math.max(1.5 * share, ...written.map(({ words }) => words)))
  const { x, y } = scale
  // Seven tenths of a day's slot leaves gaps between the bars: 3.92 for 90 days. Above 235 days
  // the least width of 1.5 applies.
  const width = Math.max(1.5, (0.7 * PLOT.width) / challenge.days)
  return (
    <figure>
      <figcaption className="inline">
        <span className="strong">Words each day</span>
        <span className="legend even">a day’s share ({wholeNumber(share)})</span>
      </figcaption>
      <ChartFrame
        scale={scale}
        label={`Words written on each day of the challenge. A day’s share is ${wholeNumber(share)}.`}
      >
        {written.map(({ day, number, words, state }) => {
          // A day with few words still shows: 3 words under a top of 1,000 would be only 0.47
          // high.
          const height = Math.max(1, y(0) - y(words))
          return (
            <rect key={day} className={state} x={x(number) - width / 2} y={y(0) - height} width={width} height={height}>
              <title>{`Day ${number} (${day}): ${countText(words, 'word')}`}</title>
            </rect>
          )
        })}
        <path className="even" d={lineAcross(y(share))} />
      </ChartFrame>
    </figure>
  )
}
