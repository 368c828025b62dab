// The suggestions on the open page. They follow the author's typing, undo and redo, and each outcome is emitted as
// the editor's `suggestionOutcomes` event.

import type { Editor } from '@tiptap/core'
import { closeHistory, isHistoryTransaction } from '@tiptap/pm/history'
import { keydownHandler } from '@tiptap/pm/keymap'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { DecorationSet, type EditorView } from '@tiptap/pm/view'
import { groupsOf } from '../../../shared/values'
import { applySuggestions } from './accepting/applySuggestion'
import { followWriting } from './followWriting'
import {
  type LiveSuggestions,
  restoreRejectedSuggestion,
  type SuggestionOutcome,
  suggestionItems,
  suggestionsKey,
} from './liveSuggestions'
import { inPastedWords, withPassage } from './mergedAnew'
import { changedRanges, insertedRanges } from './ranges'
import { type Drawn, suggestionDecorations } from './suggestionDecorations'
import { clash, decisionOf, isShown, type SuggestionItem } from './suggestionItem'
import { textBetweenBlocks } from './textBlocks'
import { followHistory, type UndoPages } from './undoPages'

type Outcome = 'accepted' | 'rejected' | 'gone'

/** What has become of a change. One that had no mark, as another overlapped it, has no item. */
interface Known {
  item?: SuggestionItem
  /** None while it waits for her. */
  outcome?: Outcome | 'withdrawn'
  /** By a decision, which only the history takes back, and not by what she has written. */
  isDecided?: boolean
}
type AllKnown = ReadonlyMap<string, Known>

interface State extends LiveSuggestions {
  /** All that the page has had, by their ids. */
  known: AllKnown
  pages: UndoPages<{ doc: Node; known: AllKnown }>
  focus?: string
  /** The outcomes of the last transaction and of those appended to it. */
  news: readonly SuggestionOutcome[]
  decorations: DecorationSet
}

/** What the author may paste. */
interface Clip {
  /** The suggestions that went with their words from the pages that have been open since. */
  left: readonly SuggestionItem[]
  /** The words also stay where they were, with their suggestions. */
  isCopied: boolean
}

interface Action {
  add?: readonly SuggestionItem[]
  decide?: { ids: ReadonlySet<string>; outcome: 'accepted' | 'rejected'; unmarked?: readonly SuggestionOutcome[] }
  restore?: true
  pause?: true
  withdraw?: ReadonlySet<string>
  endedUnmarked?: readonly SuggestionOutcome[]
  focus?: string
}

/** From this many suggestions on, the page has the class `sugg-many`. See review.css. */
const MANY = 100
const EMPTY: State = {
  items: [],
  rejected: [],
  known: new Map(),
  pages: { all: [] },
  news: [],
  decorations: DecorationSet.empty,
}

/** An item is skipped, without an outcome, when a live one overlaps it. */
export function addSuggestions(editor: Editor, items: readonly SuggestionItem[]): void {
  if (items.length === 0) return
  if (!suggestionsKey.get(editor.state))
    editor.registerPlugin(suggestions(editor), (own, others) => [undoOfRejections(editor), ...others, own])
  act(editor, { add: items })
}

/** Makes edits that have no mark in the text that the accepted suggestions have left, and returns their outcomes. */
type AcceptUnmarked = (tr: Transaction) => SuggestionOutcome[]

/** One undo step. Without `ids`, all on the page. Returns false when none of them is live. */
export function acceptSuggestions(editor: Editor, ids?: readonly string[], then?: AcceptUnmarked): boolean {
  return decide(editor, 'accepted', ids, then)
}

export function rejectSuggestions(editor: Editor, ids?: readonly string[]): boolean {
  return decide(editor, 'rejected', ids)
}

/** Takes them off the page without an outcome. */
export function withdrawSuggestions(editor: Editor, ids: Iterable<string>): void {
  act(editor, { withdraw: new Set(ids) })
}

/** For edits without a mark that the last change of the text has ended, or made as well. An undo brings them back too. */
export function endWithLastChange(editor: Editor, endedUnmarked: readonly SuggestionOutcome[]): void {
  act(editor, { endedUnmarked })
}

/** Which suggestions this transaction accepts or rejects, and whether it takes back the last rejection. */
export function decisionIn(tr: Transaction): Pick<Action, 'decide' | 'restore'> {
  return tr.getMeta(suggestionsKey) ?? {}
}

/** Puts the caret at its start and brings it to the middle of the view. Returns false when it is not live. */
export function showSuggestion(editor: Editor, id: string): boolean {
  const { state, view } = editor
  const item = suggestionItems(state).find((live) => live.id === id)
  if (!item) return false
  act(editor, { focus: id }, state.tr.setSelection(TextSelection.create(state.doc, item.from)))
  view.focus()
  scrollToMiddle(() => view.dom.querySelector('.sugg-actions.sugg-focus'))
  return true
}

/** On the next frame, when a page that was just opened has been laid out. */
export function scrollToMiddle(target: () => Element | null): void {
  requestAnimationFrame(() => {
    const element = target()
    // A smooth scroll would miss: the paragraphs on its way get their true heights only as it passes.
    element?.scrollIntoView({ block: 'center', behavior: element.closest('.sugg-many') ? 'instant' : 'smooth' })
  })
}

/** Changes no text, so there is nothing for the history. */
function act({ state, view }: Editor, action: Action, tr = state.tr): void {
  view.dispatch(tr.setMeta(suggestionsKey, action).setMeta('addToHistory', false))
}

/**
 * The view of a plugin whose state has the outcomes of its last transaction: it emits them. A cached page's state comes
 * back with its last ones, which must not be emitted twice. `leave` gets the last state of each page.
 */
export function outcomesView(
  editor: Editor,
  newsOf: (state: EditorState) => readonly SuggestionOutcome[],
  leave: (last: EditorState) => void,
) {
  const reported = new WeakSet<readonly SuggestionOutcome[]>()
  return (view: EditorView) => {
    let last = view.state
    return {
      update({ state }: EditorView, before: EditorState) {
        last = state
        const news = newsOf(state)
        if (news.length === 0 || reported.has(news)) return
        reported.add(news)
        editor.emit('suggestionOutcomes', [...news], before)
      },
      // Every text that is loaded into the editor gets a view of its own.
      destroy: () => leave(last),
    }
  }
}

function decide(
  { state, view }: Editor,
  outcome: 'accepted' | 'rejected',
  ids?: readonly string[],
  then?: AcceptUnmarked,
): boolean {
  const named = ids && new Set(ids)
  const live = suggestionItems(state)
  const decisions = new Set(live.flatMap((item) => (named?.has(item.id) ? decisionOf(item) : [])))
  const items = live.filter((item) => !named || decisions.has(decisionOf(item)))
  if (items.length === 0) return false
  const tr = outcome === 'accepted' ? closeHistory(applySuggestions(state.tr, seenWhole(items))) : state.tr
  const unmarked = then?.(tr)
  const action: Action = { decide: { ids: new Set(items.map(({ id }) => id)), outcome, unmarked } }
  // To look for addresses in the changed words takes as long as to draw them, and no other way to accept makes links of those.
  view.dispatch(tr.setMeta(suggestionsKey, action).setMeta('preventAutolink', true))
  return true
}

/** She cannot accept what she has not seen, nor one end of a move without the other. */
function seenWhole(items: readonly SuggestionItem[]): readonly SuggestionItem[] {
  const unseen = new Set(items.filter((item) => !isShown(item)).map(decisionOf))
  return items.filter((item) => !unseen.has(decisionOf(item)))
}

/** First in line, so that its Mod-z comes before the history's. The suggestions come after the history, to read it. */
function undoOfRejections(editor: Editor): Plugin {
  const restore = keydownHandler({ 'Mod-z': () => restoreRejectedSuggestion(editor) })
  // With Shift it is redo, for which the handler would try the key without Shift, too.
  return new Plugin({ props: { handleKeyDown: (view, event) => !event.shiftKey && restore(view, event) } })
}

function suggestions(editor: Editor): Plugin<State> {
  const draw = (doc: Node, item: SuggestionItem, state: Drawn) =>
    suggestionDecorations(doc, item, state, (outcome) => {
      // While the page is held for a save or a move, a change of it would be lost.
      if (editor.isEditable && decide(editor, outcome, [item.id])) editor.view.focus()
    })
  let clip: Clip = { left: [], isCopied: false }
  const take = (_: EditorView, event: Event) => {
    clip = { left: [], isCopied: event.type === 'copy' }
  }
  editor.on('bookLeft', () => {
    clip = { left: [], isCopied: false }
  })

  return new Plugin<State>({
    key: suggestionsKey,
    state: {
      init: () => EMPTY,
      apply(tr, last, before, after) {
        const page = { doc: before.doc, known: last.known }
        const old = { ...last, pages: followHistory(last.pages, page, tr, before, after) }
        const action: Action | undefined = tr.getMeta(suggestionsKey)
        if (!action && !tr.docChanged && !(tr.selectionSet && old.focus)) return old
        const { redrawn, ...next } = nextState(tr, old, action ?? {}, clip)
        for (const id of [old.focus, next.focus]) if (id && old.focus !== next.focus) redrawn.add(id)
        // While the author writes at one end of a move, the other cannot be accepted, and shows that.
        const moves = new Set(old.items.flatMap(({ id, move }) => (redrawn.has(id) && move) || []))
        for (const { id, move = '' } of next.items) if (moves.has(move)) redrawn.add(id)
        const mapped = mappedWithout(redrawn, old, tr)
        if (redrawn.size === 0) return { ...next, decorations: mapped }
        const whole = new Set(seenWhole(next.items))
        const drawn = next.items.filter(({ id }) => redrawn.has(id))
        const fresh = drawn.flatMap((item) =>
          draw(tr.doc, item, { isFocused: item.id === next.focus, canAccept: whole.has(item) }),
        )
        return { ...next, decorations: mapped.add(tr.doc, fresh) }
      },
    },
    props: {
      decorations(state) {
        return this.getState(state)?.decorations
      },
      attributes: (state) => ({ class: suggestionItems(state).length >= MANY ? 'sugg-many' : '' }),
      handleDOMEvents: { cut: take, dragstart: take, copy: take },
    },
    view: outcomesView(
      editor,
      (state) => stateOf(state).news,
      (last) => {
        const { known, items } = stateOf(last)
        // She has left the page while she was writing in their words.
        const hidden = items.filter((item) => !isShown(item))
        if (hidden.length > 0)
          editor.emit(
            'suggestionOutcomes',
            hidden.map(({ id }) => ({ id, outcome: 'gone' })),
            last,
          )
        // What only adds words has none of its own, but stands among some.
        const isHere = ({ passage }: SuggestionItem) =>
          !passage || passage.ranges.some(({ from, to }) => textBetweenBlocks(last.doc, from, to).trim())
        const here = new Set(items.filter((item) => isShown(item) && isHere(item)).map(decisionOf))
        const gone = [...known.values()].flatMap(({ item, isDecided }) =>
          item?.passage && !isDecided && !here.has(decisionOf(item)) ? item : [],
        )
        clip = { ...clip, left: [...clip.left.filter(({ id }) => !known.has(id)), ...gone] }
      },
    ),
  })
}

const stateOf = (state: EditorState) => suggestionsKey.getState(state) as State

/** The decorations of all other items, mapped through the transaction. */
function mappedWithout(ids: ReadonlySet<string>, { items, decorations }: State, tr: Transaction): DecorationSet {
  if (ids.size === 0) return decorations.map(tr.mapping, tr.doc)
  // Accept All has a step for each of hundreds of items, and mapping through those is slow.
  if (items.every(({ id }) => ids.has(id))) return DecorationSet.empty
  const mapped = decorations.map(tr.mapping, tr.doc)
  return mapped.remove(mapped.find(undefined, undefined, ({ id }) => ids.has(id)))
}

/** The next state while it is made. */
interface Draft extends Omit<State, 'decorations'> {
  known: Map<string, Known>
  news: SuggestionOutcome[]
  /** The ids whose decorations cannot simply be mapped. */
  redrawn: Set<string>
}

function nextState(tr: Transaction, old: State, action: Action, clip: Clip): Draft {
  const known = new Map(old.known)
  const next: Draft = { ...old, known, news: [...newsBefore(tr, old)], redrawn: new Set() }
  const { decide, withdraw, restore, pause, endedUnmarked = [], add = [] } = action
  const end = (id: string, outcome?: Known['outcome']) =>
    known.set(id, { item: known.get(id)?.item, outcome, isDecided: outcome !== 'gone' })

  const decided = decide ? old.items.filter(({ id }) => decide.ids.has(id)) : []
  const seen = new Set(decide?.outcome === 'rejected' ? decided : seenWhole(decided))
  for (const item of decided) end(item.id, seen.has(item) ? decide?.outcome : 'gone')
  for (const { id, outcome } of [...(decide?.unmarked ?? []), ...endedUnmarked])
    if (outcome !== 'placed') end(id, outcome)
  if (decide?.outcome === 'rejected') next.rejected = [...old.rejected, decided]
  // Its place is not followed any more.
  for (const id of withdraw ?? []) if (known.get(id)?.item) known.set(id, { outcome: 'withdrawn', isDecided: true })
  if (restore) {
    for (const item of old.rejected.at(-1) ?? []) bringBack(next, item)
    next.rejected = old.rejected.slice(0, -1)
  }
  if (pause) for (const item of old.items) if (!isShown(item)) known.set(item.id, { item, outcome: 'gone' })
  if (tr.docChanged) {
    next.rejected = []
    followChange(next, tr, seen, clip)
  }
  for (const [id, { outcome }] of known) {
    const was = old.known.get(id)
    const isNew = was ? was.outcome !== outcome : outcome !== undefined || next.redrawn.has(id)
    if (isNew && outcome !== 'withdrawn') next.news.push({ id, outcome: outcome ?? 'placed' })
    if (isNew) next.redrawn.add(id)
  }
  for (const id of old.known.keys()) if (!known.has(id)) next.redrawn.add(id)
  for (const item of placeable(liveIn(known), add)) {
    known.set(item.id, { item })
    next.redrawn.add(item.id)
  }
  next.items = liveIn(known)
  next.focus = action.focus ?? (tr.docChanged || tr.selectionSet ? undefined : old.focus)
  return next
}

const liveIn = (known: AllKnown) => [...known.values()].flatMap(({ item, outcome }) => (item && !outcome ? item : []))

/** The view is updated once for a transaction and all that were appended to it. */
function newsBefore(tr: Transaction, { news }: State): State['news'] {
  const appendedTo: Transaction | undefined = tr.getMeta('appendedTransaction')
  return appendedTo && (appendedTo.docChanged || appendedTo.getMeta(suggestionsKey)) ? news : []
}

/** `accepted` are those that the transaction itself has accepted. */
function followChange(
  next: Draft,
  tr: Transaction,
  accepted: ReadonlySet<SuggestionItem>,
  { left, isCopied }: Clip,
): void {
  const { known, pages, redrawn } = next
  const earlier = pages.reached?.doc.eq(tr.doc) ? pages.reached.known : undefined
  if (earlier) leadBack(next, tr, earlier)
  const isTakenBack = isHistoryTransaction(tr)
  const change = { tr, changed: changedRanges(tr), isDecision: accepted.size > 0, mayPaste: !isCopied }
  // What she has made of a move herself is over with the rest of it: by itself, it would lose or double words.
  const over = new Set(
    [...known.values()].flatMap(({ item, outcome, isDecided }) =>
      item && outcome && isDecided && !(isTakenBack && outcome === 'accepted') ? decisionOf(item) : [],
    ),
  )
  const followed = [...known].flatMap(([id, { item }]) =>
    item && !earlier?.has(id) && !over.has(decisionOf(item)) ? item : [],
  )
  for (const { was, now, isMade, isMapped } of followWriting(change, followed)) {
    const { id } = was
    const last = known.get(id)
    const outcome = isMade ? 'accepted' : isShown(now) ? undefined : last?.outcome
    known.set(id, { item: now, outcome, isDecided: outcome === last?.outcome && last?.isDecided })
    if (!isMapped) redrawn.add(id)
    if (last?.outcome && !outcome) bringBack(next, now)
  }
  for (const item of accepted) known.set(item.id, { ...known.get(item.id), item: withPassage(tr, item) })
  const mayCome = ({ id }: SuggestionItem) => {
    const { outcome, isDecided } = known.get(id) ?? { outcome: 'withdrawn' }
    return outcome === 'withdrawn' || (outcome && !isDecided)
  }
  for (const item of inPastedWords(change, left.filter(mayCome))) bringBack(next, item)
}

/** After an undo or redo, all are what they were on that page, but for those that she has rejected since. */
function leadBack({ known, redrawn, news }: Draft, tr: Transaction, earlier: AllKnown): void {
  const { mapping } = tr
  const put = insertedRanges(tr)
  // Its words may have been on another page meanwhile, and are here again.
  const isHome = ({ item }: Known) =>
    item && item.from < item.to && put.some(({ from, to }) => from <= item.from && item.to <= to)
  const isSettled = (now: Known | undefined, there: Known) =>
    now?.outcome === 'rejected' || (now?.outcome === 'withdrawn' && !isHome(there))
  const isTakenOut = ({ from, to }: SuggestionItem) => {
    const start = mapping.mapResult(from, 1)
    return start.deleted && mapping.map(to, -1) <= start.pos
  }
  const isDecisionUndone = [...earlier].some(([id, { outcome }]) => !outcome && known.get(id)?.isDecided)
  for (const [id, there] of earlier) {
    const now = known.get(id)
    if (isSettled(now, there) && there.outcome !== 'accepted') continue
    // She was writing in its words there.
    const isHidden = there.item && !there.outcome && !isShown(there.item)
    known.set(id, isHidden ? { ...there, outcome: now?.outcome } : there)
    if (!isMapped(tr, now, there)) redrawn.add(id)
  }
  // What was placed since then, or decided without a mark, has its place looked for again.
  for (const [id, now] of known) {
    if (earlier.has(id) || isSettled(now, now)) continue
    const isGone = now.item && isTakenOut(now.item)
    known.delete(id)
    // The words that an accepted change had brought may come back with the next one.
    if (!isGone || !isDecisionUndone) news.push({ id, outcome: isGone ? 'gone' : 'placed' })
  }
}

/** Whether its marks only have to be moved along with the text. They go with a paragraph's end that an undo puts in anew. */
function isMapped({ mapping }: Transaction, now: Known | undefined, there: Known): boolean {
  const [was, is] = [now?.item, there.item]
  if (!was || !is || was.edits !== is.edits || now?.outcome !== there.outcome) return false
  const areKept = [was.from, was.to].every((pos) => ![-1, 1].some((side) => mapping.mapResult(pos, side).deleted))
  return areKept && mapping.map(was.from, 1) === is.from && mapping.map(was.to, -1) === is.to
}

/** What has taken the place of one that returns has no mark until that is decided again. */
function bringBack({ known, redrawn }: Draft, item: SuggestionItem): void {
  for (const other of liveIn(known)) if (other.id !== item.id && clash(item, other)) known.delete(other.id)
  known.set(item.id, { item })
  redrawn.add(item.id)
}

/** Those that clash with no live one. */
function placeable(live: readonly SuggestionItem[], wanted: readonly SuggestionItem[]): SuggestionItem[] {
  const all = [...live]
  // Of words that move, both ends are shown or neither.
  for (const together of groupsOf(wanted, decisionOf))
    if (!together.some((item) => all.some((other) => clash(item, other)))) all.push(...together)
  return all.slice(live.length)
}
