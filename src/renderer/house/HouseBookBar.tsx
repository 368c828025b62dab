// Over the pages of a house copy: who holds what, and the steps from checking out to checking in.

import { Fragment, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { SavedPart } from '../../shared/channels/house'
import { errorText } from '../../shared/errors'
import { type HouseCopy, heldParts, isSetAsideFolder } from '../../shared/house/houseCopy'
import { houseSaid } from '../../shared/house/houseName'
import { answerSaid, myRequestOpen, type PartAccess } from '../../shared/house/myWork'
import { checkoutEndedSaid, notHeld, offBookSaid, takenBackSaid } from '../../shared/house/refusals'
import { type HousePart, PART_LABELS } from '../../shared/house/vocabulary'
import { clockOrDay, dueSaid, partsSaid, roleListText } from '../../shared/house/wording'
import { listText } from '../../shared/values'
import { topModal } from '../design/Modal'
import { BarSays } from '../design/messages'
import { textFieldFocused } from '../design/textFieldFocused'
import { useAttempt } from '../design/useAttempt'
import { focusPage } from '../editor/session/caret'
import { pageReadOnly } from '../root/book'
import { listen } from '../root/follow'
import { sameBookOpen } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { type Action, BarButtons, type Form } from './BarButtons'
import * as actions from './barActions'
import { CheckInForm, RequestAnswerForm, ReturnForm } from './barForms'
import { flashesOf } from './flashes'
import { houseAiLine, namesSaid, type Standing, standingOf, versionsSaid } from './standing'
import { reloadHouseAccess } from './state'
import { useLoaded } from './useLoaded'

const HOUSE_BAR_REFRESH_MS = 60_000

/** What the server says of the book. A failed load leaves the last answer. */
function useBookOnServer({ bookId, house = '' }: HouseCopy) {
  const record = useLoaded(async ({ api }) => {
    const records = await api.houseRecords(house)
    const own = records?.find(({ id }) => id === bookId)
    return { own, offBook: !!records && !own }
  })
  const ai = useLoaded(({ api }) => api.houseAiOf(bookId))
  const reload = () => Promise.all([record.reload(), ai.reload()])

  const load = useEffectEvent(reload)
  useEffect(() => {
    const whenVisible = () => void (document.hidden || load())
    const timer = window.setInterval(whenVisible, HOUSE_BAR_REFRESH_MS)
    const stop = listen('focus', whenVisible)
    document.addEventListener('visibilitychange', whenVisible)
    return () => {
      window.clearInterval(timer)
      stop()
      document.removeEventListener('visibilitychange', whenVisible)
    }
  }, [])

  return { record: record.value?.own, offBook: record.value?.offBook, ai: ai.value ?? null, reload }
}

/** Shows the notices that have waited for the book's bar. */
function useFlashes(bookId: string): void {
  const root = useGetRoot()
  const flash = useRoot((root) => flashesOf(root).pending[bookId])
  useEffect(() => {
    const text = flash && flashesOf(root()).take(bookId)
    if (text) root().showRefusal(text)
  }, [root, bookId, flash])
}

/** A read-only page takes no keys, and its changes cannot be decided, so whoever tries is told why. */
function useReadOnlyHint(holdsText: boolean): void {
  const root = useGetRoot()
  useEffect(() => {
    const hint = () => pageReadOnly(root()) && !topModal() && root().showRefusal(notHeld('text'))
    const stopKeys = listen('keydown', ({ key, ctrlKey, metaKey, altKey }) => {
      const isTyping = /^\S$/u.test(key) && !ctrlKey && !metaKey && !altKey && !textFieldFocused()
      if (isTyping) hint()
    })
    const stopClicks = listen('click', ({ target }) => {
      if (target instanceof Element && target.closest('.sugg-actions button')) hint()
    })
    return () => {
      stopKeys()
      stopClicks()
    }
  }, [root])
  useEffect(() => {
    if (holdsText) root().dropNotice(notHeld('text'))
  }, [root, holdsText])
}

/** What a step saved before it broke off. */
function savedSince(before: HouseCopy, now = before): SavedPart[] {
  const held = heldParts(before).map((part) => ({ part, version: now.versions[part] }))
  return held.filter(({ part, version }) => version > before.versions[part])
}

/** Mount it afresh for each folder. Its warnings go to the window's notice, which stands right under it. */
export default function HouseBookBar({ copy, folder }: { copy: HouseCopy; folder: string }) {
  const root = useGetRoot()
  const { bookId } = copy
  const house = houseSaid(copy.houseName)
  const { record, offBook = false, ai, reload } = useBookOnServer(copy)
  const { busy, running, attempt } = useAttempt()
  const [wantedForm, setForm] = useState<Form | null>(null)
  const [said, setSaid] = useState('')

  const standing = standingOf(copy, record, offBook)
  const { holding, asking, askers } = standing
  const isHolding = holding.length > 0
  const form = isHolding ? wantedForm : null
  const parts = partsSaid(holding)
  const aiSays = houseAiLine(ai, isHolding)

  function run(action: Action, step: () => Promise<string>): Promise<void> {
    // A refresh starts by itself, when the author may be reading what the last step said.
    if (action !== 'refresh') root().dropNotice()
    return attempt(async () => {
      try {
        setSaid(await step())
        closeForm()
      } catch (failure) {
        root().showRefusal(errorText(failure))
        await root().bookSession.refresh()
        const saved = savedSince(copy, root().project?.house)
        if (saved.length > 0) setSaid(`Saved: ${versionsSaid(saved)}.`)
      } finally {
        void reloadHouseAccess(root())
        await reload()
      }
    }, action)
  }

  function closeForm(): void {
    setForm(null)
    focusPage(root().editor)
  }

  // A copy that was set aside is opened for what it holds: bringing it up to date would open the fresh copy instead.
  const newer = isSetAsideFolder(folder) ? '' : versionsSaid(standing.newer)
  const tried = useRef('')
  const bringUpToDate = useEffectEvent(() => run('refresh', () => actions.bringUpToDate(root(), bookId, standing)))
  useEffect(() => {
    if (busy || newer === tried.current) return
    tried.current = newer
    if (newer) void bringUpToDate()
  }, [busy, newer])

  // The page can still be written on, so that nothing is lost, but the house will not get that work from here.
  const lostParts = heldParts(copy).filter((part) => !holding.includes(part))
  const tellLost = useEffectEvent(async () => {
    // A step that is at work may just have said what has become of the part.
    if (!busy) setSaid('')
    const asked = root()
    if (offBook) return asked.showRefusal(offBookSaid(listText(lostParts)))
    const [ended, { state }] = await Promise.all([asked.api.houseEnded(0), asked.api.houseBook(bookId)])
    const taken = lostParts.filter((part) => ended.some(({ checkout }) => checkout === copy.held[part]))
    // A part that was just checked out is missing only from the record, and a step at work may be about to take one again.
    const isOver = (lost: HousePart) =>
      state.some(({ part, myCheckout }) => part === lost && myCheckout !== copy.held[part])
    const over = busy ? [] : lostParts.filter((part) => !taken.includes(part) && isOver(part))
    if (taken.length + over.length === 0 || !sameBookOpen(asked)) return
    // Otherwise "Still checked out to you" would show beside the name of the part's new holder.
    setSaid('')
    const says = [
      taken.length > 0 && takenBackSaid(listText(taken)),
      over.length > 0 && checkoutEndedSaid(listText(over)),
    ]
    asked.showRefusal(says.filter(Boolean).join(' '))
  })
  const lost = lostParts.join()
  useEffect(() => {
    if (lost) tellLost().catch(() => {})
  }, [lost])

  useFlashes(bookId)
  useReadOnlyHint(!!copy.held.text)

  const inForm = { parts: holding, houseName: house, busy, onCancel: closeForm }

  return (
    <section className="bar" aria-label={`House book: ${house}`} aria-busy={busy}>
      <BarSays whole={asking.length > 0 || !!said}>
        {isHolding && <i className={asking.length > 0 ? 'dot review' : 'dot work'} />} <b>House book · {house}.</b>{' '}
        <Holders {...standing} />
        {standing.due ? ` Due ${dueSaid(standing.due)}.` : standing.isAssigned && ' No due date.'}
        {aiSays.line && <span className="quiet"> {aiSays.line}</span>}
        <span role="status">
          {asking.length > 0 && !form && (
            <>
              {' '}
              <b>{askers}</b> {asking.length > 1 ? 'ask' : 'asks'} you to check in the {parts}.
            </>
          )}
          {said && ` ${said}`}
        </span>
      </BarSays>
      <BarButtons
        copy={copy}
        standing={standing}
        form={form}
        aiAction={aiSays.action}
        busy={busy}
        running={running}
        onForm={setForm}
        onRun={run}
      />
      {form === 'checkin' && (
        <CheckInForm {...inForm} onCheckIn={(note) => run(form, () => actions.checkIn(root(), bookId, note))} />
      )}
      {form === 'return' && (
        <ReturnForm {...inForm} onReturn={() => run(form, () => actions.returnUnchanged(root(), bookId, house))} />
      )}
      {(form === 'denied' || form === 'message') && (
        <RequestAnswerForm
          {...inForm}
          kind={form}
          to={askers || 'them'}
          onAnswer={(line) => run(form, () => actions.answerRequests(root(), standing, form, line))}
        />
      )}
    </section>
  )
}

function Holders({ offBook, holding, since, roles, heldByOthers, heldElsewhere, free, locked }: Standing) {
  if (offBook) return 'You are not on this book.'
  const sinceSaid = since === null ? '' : `, since ${clockOrDay(since)}`
  const asSaid = roles.length > 0 ? `, as ${namesSaid(roles.map((role) => roleListText([role])))}` : ''
  const the = holding.length + heldByOthers.length === 0 ? 'Read-only: the' : 'The'
  const lines: ReactNode[] = [
    holding.length > 0 && (
      <>
        Checked out to you: the {partsSaid(holding) + sinceSaid + asSaid}. Nobody else can change it until you check it
        in or return it.
      </>
    ),
    ...heldByOthers.map((entry) => <OtherHolder key={entry.part} {...entry} />),
    heldElsewhere.length > 0 &&
      `You have the ${partsSaid(heldElsewhere)} checked out on another computer: check it in there to carry on here.`,
    free.length > 0 && `${the} ${partsSaid(free)} ${free.length > 1 ? 'are' : 'is'} free to check out.`,
    locked.length > 0 &&
      `${the} ${partsSaid(locked)} ${locked.length > 1 ? 'are' : 'is'} locked by a project manager for now.`,
  ].filter(Boolean)
  if (lines.length === 0) return 'Read-only.'
  return lines.map((line, index) => (
    <Fragment key={index}>
      {index > 0 && ' '}
      {line}
    </Fragment>
  ))
}

function OtherHolder(entry: PartAccess) {
  const { part, by, since } = entry
  const request = myRequestOpen(entry) && entry.myRequest
  const askedAt = request && request.at !== null ? ` at ${clockOrDay(request.at)}` : ''
  return (
    <>
      Read-only: <b>{by || 'Someone'}</b> has the {PART_LABELS[part]} checked out
      {since !== null && ` since ${clockOrDay(since)}`}.
      {request && ` ${request.answered ? answerSaid('They', request) : `You asked${askedAt}.`}`}
    </>
  )
}
