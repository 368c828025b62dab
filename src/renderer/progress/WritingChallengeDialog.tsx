/*
 * Shows the challenge's days as a calendar, and a form that starts, changes or ends the challenge.
 * The dialog swaps between the two views, and each brings its own modal frame and buttons. The
 * form keeps its entries to itself until they are submitted, then stores them through the book's
 * session, and the calendar gets the result back from the root store. Saving a change returns to
 * the calendar, while starting or ending a challenge closes the dialog.
 */
import { type FormEvent, useId, useState } from 'react'
import {
  CHALLENGE_DEFAULTS,
  LEAST_CHALLENGE_WORDS,
  MAX_CHALLENGE_DAYS,
  type WritingChallenge,
} from '../../shared/book/challenge'
import { dayText, isDay } from '../../shared/days'
import {
  type ChallengeDay,
  type ChallengeStats,
  challengeStatusLine,
  dailyShare,
} from '../../shared/shelf/challengeStats'
import { wholeNumber } from '../../shared/shelf/progress'
import { clamp, countText } from '../../shared/values'
import { Button } from '../design/Button'
import { Field, Input } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { focusByArrow } from '../design/nextFocus'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useGetRoot, useRoot } from '../root/useRoot'
import { challengeOf, progressOf, useChallengeStats } from './state'
import './progress.css'

/**
 * Shared by both views, so that the dialog keeps its title and width when they swap.
 */
const FRAME = { title: 'Writing Challenge', width: 520 }

export default function WritingChallengeDialog({ onClose }: { onClose(): void }) {
  const challenge = useRoot(challengeOf)
  const stats = useChallengeStats()
  // Set once, when the dialog opens. A book without a challenge starts in the form, and `changing`
  // stays true while the new challenge arrives in the store, so the calendar does not flash up
  // before the dialog closes.
  const [changing, setChanging] = useState(!challenge)
  // The calendar needs stats, which are missing until the book has been counted. Without them
  // there is no view to go back to, so going back closes the dialog.
  if (changing || !challenge || !stats)
    return <ChallengeForm onBack={() => (stats ? setChanging(false) : onClose())} onClose={onClose} />
  const footer = (
    <>
      <Button onClick={() => setChanging(true)}>Change…</Button>
      <Button look="primary" autoFocus onClick={onClose}>
        Done
      </Button>
    </>
  )
  return (
    <ModalDialog {...FRAME} footer={footer} onClose={onClose}>
      <Calendar challenge={challenge} stats={stats} />
    </ModalDialog>
  )
}

function ChallengeForm({ onBack, onClose }: { onBack(): void; onClose(): void }) {
  const root = useGetRoot()
  // The submit button sits in the dialog's footer, outside the form element, and reaches it by
  // this id.
  const form = useId()
  // As it was when the form opened: the buttons must not change while a new challenge is being stored.
  const [challenge] = useState(() => challengeOf(root()))
  // Counts as 0 until the book's progress has loaded. It serves only the form's preview of the
  // daily share, since the stored baseline is not taken from here.
  const wordsNow = useRoot((root) => progressOf(root).value?.total ?? 0)
  const [goal, setGoal] = useState(String((challenge ?? CHALLENGE_DEFAULTS).words))
  const [length, setLength] = useState(String((challenge ?? CHALLENGE_DEFAULTS).days))
  const [start, setStart] = useState(challenge?.start ?? root().today)
  const { busy, problem, attempt } = useAttempt()

  // The fields are kept as text so that they can be empty while someone types. An empty one
  // becomes 0, and text that is no number becomes NaN, which fails both comparisons below, so
  // neither can be stored as a goal or a length.
  const [words, days] = [Number(goal), Math.min(Number(length), MAX_CHALLENGE_DAYS)]
  const complete = words >= LEAST_CHALLENGE_WORDS && days >= 1 && isDay(start)
  // Another first day makes it a new challenge, which counts from the words there are now.
  const baseline = start === challenge?.start ? challenge.baseline : wordsNow

  // Null ends the challenge. The baseline is left out of what is passed on, so a caller cannot
  // send the form's estimate by mistake.
  function store(wanted: Omit<WritingChallenge, 'baseline'> | null, then: () => void): void {
    void attempt(async () => {
      // The baseline is counted on the disk.
      await root().beforeLeave()
      // If this or the step before it fails, `then` is not reached, and the form stays open with
      // its entries.
      await root().bookSession.setChallenge(wanted)
      then()
    })
  }

  function submit(event: FormEvent): void {
    event.preventDefault()
    // The form has `noValidate`, so `complete` is the rule that decides, not the browser's checks.
    // Testing `busy` as well keeps a second submit from storing twice.
    if (complete && !busy) store({ start, days, words }, challenge ? onBack : onClose)
  }

  const footer = (
    <>
      {challenge && (
        <Button look="danger" disabled={busy} onClick={() => store(null, onClose)}>
          End Challenge
        </Button>
      )}
      <span className="spacer" />
      <Button onClick={challenge ? onBack : onClose}>Cancel</Button>
      <Button type="submit" form={form} look="primary" disabled={!complete || busy}>
        {challenge ? 'Save' : 'Start the Challenge'}
      </Button>
    </>
  )
  return (
    <ModalDialog {...FRAME} footer={footer} onClose={onClose}>
      <p>
        A book gets written a day at a time. Set the size of the book and how long you give yourself; the app keeps
        count as you write, and works out each day’s goal from what is left.
      </p>
      <form id={form} className="stack challenge-form" noValidate onSubmit={submit}>
        <Field label="The book’s goal">
          <div className="inline">
            {/* The browser steps from `min`, and a goal should stay a round number. */}
            <Input autoFocus type="number" label="Goal in words" min={0} step={1000} value={goal} onChange={setGoal} />
            <span className="note">words. A short nonfiction book is 30,000 to 50,000; a novel 70,000 to 90,000.</span>
          </div>
        </Field>
        <div className="two">
          <Field label="In">
            <div className="inline">
              <Input type="number" label="Days" min={1} max={MAX_CHALLENGE_DAYS} value={length} onChange={setLength} />
              <span className="note">days</span>
            </div>
          </Field>
          <Field label="Starting">
            <Input type="date" label="First day" value={start} onChange={setStart} />
          </Field>
        </div>
      </form>
      <p>
        That is about <b>{countText(dailyShare({ words, days, baseline }), 'word')} a day</b>
        {!challenge && wordsNow > 0 && `, counting the ${countText(wordsNow, 'word')} the book already has`}. Miss a day
        and the days after it share the difference; nothing is lost.
      </p>
      <Problem says={problem} />
    </ModalDialog>
  )
}

function Calendar({ challenge, stats }: { challenge: WritingChallenge; stats: ChallengeStats }) {
  const { days, words: goal } = challenge
  // Only the number is kept, and the cell is looked up at each render, so the figures below follow
  // new stats. Pressing the picked day again clears it.
  const [pickedNumber, pick] = useState<number>()
  const picked = stats.cells.find(({ number }) => number === pickedNumber)
  // Before the start, day 0 becomes 1, and day 95 of 90 becomes 90, so the calendar always has a
  // day for the Tab key to land on until one is picked. The arrow keys move between the days from
  // there. The mark for today uses the unclamped number, so day 90 is not called today once the
  // challenge is over.
  const dayNumber = clamp(stats.dayNumber, 1, days)
  return (
    <>
      <p>
        <b>
          Day {dayNumber} of {days}.
        </b>{' '}
        {wholeNumber(stats.total)} of {wholeNumber(goal)} words. {challengeStatusLine(stats, challenge)}
      </p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div
        className="calendar"
        role="group"
        aria-label="Every day of the challenge: press a day for its figures"
        onKeyDown={(event) => focusByArrow(event, [...event.currentTarget.querySelectorAll('button')])}
      >
        {stats.cells.map(({ day, number, words, state }) => (
          <button
            key={number}
            type="button"
            className={state}
            title={`Day ${number} · ${day}${state === 'ahead' ? '' : ` · ${countText(words, 'word')}`}`}
            tabIndex={number === (pickedNumber ?? dayNumber) ? 0 : -1}
            aria-current={number === stats.dayNumber ? 'date' : undefined}
            aria-pressed={number === pickedNumber}
            onClick={() => pick(number === pickedNumber ? undefined : number)}
          >
            {number}
          </button>
        ))}
      </div>
      {picked ? (
        <p aria-live="polite">
          <b>Day {picked.number}</b> · {dayText(picked.day, { weekday: 'long', month: 'long', day: 'numeric' })} ·{' '}
          {dayFigures(picked)}
        </p>
      ) : (
        <p className="quiet" aria-live="polite">
          Press a day for its figures. Change… sets the goal, the days and the start; the calendar itself is the record
          of what you wrote.
        </p>
      )}
      <p className="calendar">
        <i className="met" /> goal met
        <i className="some" /> wrote
        <i /> no writing
        <i aria-current="date" /> today
      </p>
    </>
  )
}

function dayFigures({ state, words }: ChallengeDay): string {
  // A day to come is told apart first, so that it does not read as a day without writing. The
  // states that remain both give the word count, and `met` adds that the goal was reached.
  if (state === 'ahead') return 'still to come'
  if (state === 'none') return 'no writing'
  return `${countText(words, 'word')}${state === 'met' ? ', the day’s goal met' : ''}`
}
