// The suggestions on the open page. They follow the author's typing, undo and redo, and each outcome is emitted as
// the editor's `suggestionOutcomes` event.

import type { Editor } from '@tiptap/core'
import { closeHistory, isHistoryTransaction } from '@tiptap/pm/history'
import { keydownHandler } from '@tiptap/pm/keymap'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { DecorationSet, type EditorView } from '@tiptap/pm/view'
import { groupsOf, uniqueBy } from '../../../shared/values'
import { applySuggestions } from './accepting/applySuggestion'
import {
  type LiveSuggestions,
  restoreRejectedSuggestion,
  type SuggestionOutcome,
  suggestionItems,
  suggestionsKey,
} from './liveSuggestions'
import { insertedRanges } from './ranges'
import { type Drawn, suggestionDecorations } from './suggestionDecorations'
import { clash, decisionOf, isShown, type SuggestionItem } from './suggestionItem'
import { followHistory, type UndoPages } from './undoPages'
import {
  type Endings,
  followEndings,
  type GoneItem,
  goneItems,
  NO_ENDINGS,
  returnedItems,
  withEnding,
  withoutSettled,
  withSettled,
  withUnmarked,
  withWithdrawn,
} from './writing/endings'
import { followText } from './writing/followText'
import { inPastedWords, type Taken } from './writing/pastedWords'

interface State extends LiveSuggestions {
  /** Gone when the author paused, but she may go on, and write their words again. */
  unseen: readonly SuggestionItem[]
  endings: Endings
  pages: UndoPages<{ doc: Node; items: readonly SuggestionItem[]; endings: Endings }>
  focus?: string
  /** The outcomes of the last transaction and of those appended to it. */
  news: readonly SuggestionOutcome[]
  decorations: DecorationSet
}

/** What the author may paste. */
interface Clip {
  taken?: Taken
  /** The suggestions that went with their words from the pages that have been open since. */
  left: readonly GoneItem[]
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
  unseen: [],
  rejected: [],
  endings: NO_ENDINGS,
  pages: { all: [] },
  news: [],
  decorations: DecorationSet.empty,
}

/** An item is skipped, without an outcome, when a live one has its id or overlaps it. */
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
  view.dispatch(tr.setMeta(suggestionsKey, action))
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
  let clip: Clip = { left: [] }
  const take = ({ state }: EditorView) => {
    clip = { taken: state, left: [] }
  }
  editor.on('bookLeft', () => {
    clip = { left: [] }
  })

  return new Plugin<State>({
    key: suggestionsKey,
    state: {
      init: () => EMPTY,
      apply(tr, last, before, after) {
        const page = { doc: before.doc, items: last.items, endings: last.endings }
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
      handleDOMEvents: {
        cut: take,
        dragstart: take,
        copy() {
          clip = { taken: null, left: [] }
        },
      },
    },
    view: outcomesView(
      editor,
      (state) => stateOf(state).news,
      (last) => {
        clip = { ...clip, left: awayFrom(stateOf(last), clip) }
      },
    ),
  })
}

const stateOf = (state: EditorState) => suggestionsKey.getState(state) as State

/** The suggestions that come back where the author pastes their words. */
function awayFrom({ items, unseen, endings }: Omit<State, 'decorations'>, { left }: Clip): GoneItem[] {
  const live = [...items, ...unseen]
  const stay = new Set(live.map(({ id }) => id))
  const here = new Set([...endings.settled, ...endings.all.flatMap(({ items }) => items).map(({ id }) => id)])
  // A new paragraph goes along with the one beside which it was to stand.
  const waiting = live.flatMap((item) => (isShown(item) && item.original.trim() ? [] : (item.asWhole ?? [])))
  const gone = [
    ...goneItems(endings).filter(({ item: { id } }) => !endings.settled.has(id)),
    ...left.filter(({ item: { id } }) => !here.has(id) || endings.withdrawn.has(id)),
  ]
  return [...gone.filter(({ item }) => !stay.has(item.id)), ...waiting]
}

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
  news: SuggestionOutcome[]
  /** The ids whose decorations cannot simply be mapped. */
  redrawn: Set<string>
}

function nextState(tr: Transaction, old: State, action: Action, clip: Clip): Draft {
  const { items, unseen, rejected, endings, pages } = old
  const next: Draft = { items, unseen, rejected, endings, pages, news: [...newsBefore(tr, old)], redrawn: new Set() }
  const { decide, withdraw, restore, pause, endedUnmarked, add = [] } = action

  const decided = decide ? take(next, decide.ids) : []
  const settled = decide?.outcome === 'rejected' ? decided : seenWhole(decided)
  for (const item of decided) tell(next, [item], (settled.includes(item) && decide?.outcome) || 'gone')
  next.news.push(...(decide?.unmarked ?? []))
  if (decide?.outcome === 'rejected') next.rejected = [...rejected, decided]
  if (withdraw) for (const { id } of take(next, withdraw)) next.redrawn.add(id)
  if (withdraw) next.endings = withWithdrawn(endings, withdraw)
  if (decide && !tr.docChanged) next.endings = withSettled(endings, settled)
  if (restore) {
    bringBack(next, rejected.at(-1) ?? [])
    next.rejected = rejected.slice(0, -1)
  }
  if (pause) {
    const { live, made, gone, touched } = followText(tr, items, new Map())
    next.items = live
    next.unseen = [...unseen, ...gone]
    for (const id of touched) next.redrawn.add(id)
    tell(next, made, 'accepted')
    tell(next, gone, 'gone')
  }
  if (endedUnmarked) next.endings = withUnmarked(endings, endedUnmarked)
  if (tr.docChanged) followChange(next, tr, decided, decide?.unmarked ?? [], clip)
  next.endings = withoutSettled(next.endings, add)
  for (const { id } of put(next, add)) next.redrawn.add(id)

  next.focus = action.focus ?? (tr.docChanged || tr.selectionSet ? undefined : old.focus)
  return next
}

/** The view is updated once for a transaction and all that were appended to it. */
function newsBefore(tr: Transaction, { news }: State): State['news'] {
  const appendedTo: Transaction | undefined = tr.getMeta('appendedTransaction')
  return appendedTo && (appendedTo.docChanged || appendedTo.getMeta(suggestionsKey)) ? news : []
}

/** `accepted` are those that the transaction itself has accepted. */
function followChange(
  next: Draft,
  tr: Transaction,
  accepted: readonly SuggestionItem[],
  unmarked: readonly SuggestionOutcome[],
  clip: Clip,
): void {
  next.rejected = []
  const { reached } = next.pages
  const earlier = reached?.doc.eq(tr.doc) ? reached : undefined
  const before = new Map(earlier?.items.map((item) => [item.id, item]))
  const { endings, replayed, rewritten } = followEndings(next.endings, tr, reached, accepted.length > 0)
  for (const { items, outcome } of rewritten) tell(next, items, outcome)
  /** The latest first: of two that clash, it had the mark. */
  const returning: SuggestionItem[] = []
  for (const ending of replayed) {
    if (ending.undone) returning.unshift(...seenWhole(returnedItems(ending)))
    else {
      const live = take(next, new Set(ending.items.map(({ id }) => id)))
      tell(next, ending.outcome === 'accepted' ? ending.items : live, ending.outcome)
    }
    for (const { id, outcome } of ending.unmarked) next.news.push({ id, outcome: ending.undone ? 'placed' : outcome })
  }

  const unseen = new Set(next.unseen.map(({ id }) => id))
  const isUnseen = ({ id }: SuggestionItem) => unseen.has(id)
  const {
    live,
    made,
    gone: lost,
    touched,
  } = followText(tr, [...next.items, ...next.unseen], before, accepted.length > 0)
  const stay = new Set(live.map(({ id }) => id))
  next.items = live.filter((item) => !isUnseen(item))
  next.unseen = live.filter(isUnseen)
  if (earlier && returning.length > 0) tell(next, take(next, placedSince(before, tr, next.items)), 'placed')
  for (const id of [...touched, ...lost.map(({ id }) => id)]) next.redrawn.add(id)
  // The words that an undone decision had brought may come back with the next one, and are looked for then.
  const gone = returning.length > 0 && isHistoryTransaction(tr) ? [] : lost
  returning.unshift(...before.values())
  next.endings = withEnding(endings, tr, 'accepted', [...accepted, ...made], accepted.length > 0, unmarked)
  next.endings = withEnding(next.endings, tr, 'gone', gone)
  // It was withdrawn when its words had gone to another page, and they are here again.
  const isHome = ({ id, from, to }: SuggestionItem) =>
    endings.withdrawn.has(id) && from < to && insertedRanges(tr).some((put) => put.from <= from && to <= put.to)
  const isAway = (item: SuggestionItem) => !stay.has(item.id) && (!endings.settled.has(item.id) || isHome(item))
  const away = awayFrom(next, clip)
  // An earlier page has the marks that it had: what redo puts in may be a sentence that she has typed.
  const pasted = accepted.length > 0 || earlier ? [] : inPastedWords(tr, away, live.filter(isShown), clip.taken)
  // What had no mark beside them is looked for there too, once they are decided.
  const beside = away.flatMap(({ item, unmarked = [] }) => (pasted.some(({ id }) => id === item.id) ? unmarked : []))
  for (const { id } of uniqueBy(beside, ({ id }) => id)) next.news.push({ id, outcome: 'placed' })
  tell(next, made, 'accepted')
  const seen = gone.filter((item) => !isUnseen(item))
  tell(next, seen, 'gone')
  bringBack(next, [...returning.filter(isAway), ...pasted, ...seenWhole(live).filter(isUnseen)])
}

/**
 * The suggestions that were placed after the decision which an undo takes back, and in whose passages it has changed words.
 * Beside those, only a part of what they change may have had a place. `before` are the ones that the page had then.
 */
function placedSince(
  before: ReadonlyMap<string, SuggestionItem>,
  tr: Transaction,
  items: readonly SuggestionItem[],
): Set<string> {
  const changed = tr.changedRange()
  const isLate = ({ id, from, to }: SuggestionItem) =>
    !before.has(id) && from < to && changed && changed.from <= to && from <= changed.to
  const late = groupsOf(items, decisionOf).filter((together) => together.some(isLate))
  return new Set(late.flat().map(({ id }) => id))
}

function tell(next: Draft, items: readonly SuggestionItem[], outcome: SuggestionOutcome['outcome']): void {
  for (const { id } of items) {
    next.news.push({ id, outcome })
    next.redrawn.add(id)
  }
}

function take(next: Draft, ids: ReadonlySet<string>): SuggestionItem[] {
  const taken = next.items.filter(({ id }) => ids.has(id))
  next.items = next.items.filter(({ id }) => !ids.has(id))
  return taken
}

/** Returns those that clash with no live one. */
function put(next: Draft, wanted: readonly SuggestionItem[]): SuggestionItem[] {
  const live = [...next.items]
  // Of words that move, both ends are shown or neither.
  for (const together of groupsOf(wanted, decisionOf))
    if (!together.some((item) => live.some((other) => clash(item, other)))) live.push(...together)
  const added = live.slice(next.items.length)
  next.items = live
  next.unseen = next.unseen.filter(({ id }) => !added.some((item) => item.id === id))
  return added
}

/** What has taken the place of one that returns has no mark until that is decided again. */
function bringBack(next: Draft, items: readonly SuggestionItem[]): void {
  // Decided twice, it comes back with each of the two decisions.
  const returning = uniqueBy(items, ({ id }) => id)
  next.endings = withoutSettled(next.endings, returning)
  const isReplaced = (item: SuggestionItem) => returning.some((other) => clash(item, other))
  const replaced = groupsOf(next.items, decisionOf).filter((together) => together.some(isReplaced))
  for (const { id } of take(next, new Set(replaced.flat().map(({ id }) => id)))) next.redrawn.add(id)
  tell(next, put(next, returning), 'placed')
}
