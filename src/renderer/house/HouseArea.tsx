// The frame of a house's area: the choice of house, the checkouts that others ended, and the row that is shown.

import { useMemo, useRef } from 'react'
import { DAY_MS, localShortDate } from '../../shared/days'
import { errorText } from '../../shared/errors'
import type { HouseListEntry } from '../../shared/house/access'
import type { EndedCheckout } from '../../shared/house/records'
import { PART_LABELS } from '../../shared/house/vocabulary'
import { Field, Select } from '../design/fields'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot, useRoot, useRootData } from '../root/useRoot'
import { HouseLibrary } from './HouseLibrary'
import { HouseSendsToMe } from './HouseSendsToMe'
import { HouseTeam } from './HouseTeam'
import { chosenHouseOf, houseChoiceOf, housesOf } from './state'
import { AreaContext, FIELD_KEY, type Run } from './useArea'
import './area.css'

/**
 * How far back an ended checkout is still told of, counted from the moment the house is shown.
 */
const ENDED_WITHIN_MS = 7 * DAY_MS

export default function HouseArea({ row }: { row: string }) {
  const { house } = useRootData((root) => ({ house: chosenHouseOf(root) }))
  const account = useRoot((root) => root.accountEpoch)
  // The key makes a new ChosenHouse whenever the account epoch or the house changes. The list of
  // ended checkouts and the working slot therefore start afresh and are not carried from one house
  // to another.
  return house && <ChosenHouse key={`${account} ${house.id}`} house={house} row={row} />
}

function ChosenHouse({ house, row }: { house: HouseListEntry; row: string }) {
  const root = useGetRoot()
  const houses = useRootData(housesOf)
  // The empty dependency list ties this request to the mount. Until there is an answer the list is
  // empty, and no card is drawn.
  const ended = useAwaited(() => root().api.houseEnded(Date.now() - ENDED_WITHIN_MS), []).value ?? []
  const { running: busy, attempt } = useAttempt()
  // An action whose key begins with FIELD_KEY is a field being sent: it makes the area busy but
  // does not lock it, so the house can still be changed meanwhile.
  const locked = !!busy && !busy.startsWith(FIELD_KEY)
  // The one action at work, kept in a ref so that a second press sees it at once, before any
  // render.
  const working = useRef<{ key: string; done: Promise<unknown> }>(undefined)

  // An action waits for the field that is being sent. A second press of the same button is dropped.
  const runNext: Run = (key, work) => {
    const now = working.current
    // The waiting action goes through runNext again instead of starting directly, because another
    // waiter may have taken the slot first. If A runs and B is pressed twice, both presses wait;
    // the first then starts B, and the second finds its own key at work and is dropped.
    if (now && now.key !== key) void now.done.then(() => runNext(key, work))
    if (now) return
    // The failure is turned into a notice inside the attempt, so a failed action also reaches the
    // step that frees the slot.
    const done = attempt(() => work(root()).catch((failure) => root().showRefusal(errorText(failure))), key)
    // What waiters hold is the promise after the clearing, so they find the slot empty when they
    // resume.
    working.current = { key, done: done.then(() => (working.current = undefined)) }
  }

  const run: Run = (key, work) => {
    // What became of the last action is old news.
    if (!working.current) root().showGoodNews(null)
    runNext(key, work)
  }
  // Every row of the library reads the context, and `run` uses only what outlasts a render.
  const area = useMemo(() => ({ house, busy, locked, run }), [house, busy])

  // A row name other than these two shows the library.
  const Row = { team: HouseTeam, mine: HouseSendsToMe }[row] ?? HouseLibrary
  return (
    <section className="screen house-area" aria-label={house.name} data-area="managed" data-row={row}>
      <div className="pad stack">
        {houses.length > 1 && (
          <div className="fields-inline">
            <Field label="Working in">
              <Select
                label="The publishing house you are working in"
                disabled={locked}
                value={house.id}
                options={houses.map(({ id, name }) => ({ value: id, label: name }))}
                onChange={(id) => houseChoiceOf(root()).choose(id)}
              />
            </Field>
          </div>
        )}
        {ended.length > 0 && (
          <div className="card stack" role="status">
            {ended.map((checkout) => (
              <Problem key={checkout.checkout} tone="warning" says={endedSaid(checkout)} />
            ))}
          </div>
        )}
        <AreaContext value={area}>
          <Row />
        </AreaContext>
      </div>
    </section>
  )
}

function endedSaid({ how, byName, part, title, at }: EndedCheckout): string {
  // PART_LABELS and the short date are worked out once, since both sentences use them.
  const [what, day] = [`the ${PART_LABELS[part]} of “${title}”`, localShortDate(at)]
  return how === 'taken_back'
    ? `${byName || 'A project manager'} took ${what} back from you (${day}). Nothing you did is lost: when you next open the book, your copy as it was is set aside in a folder of its own, and you get a fresh one.`
    : `Your editing of ${what} was stopped for you, without saving (${day}).`
}
