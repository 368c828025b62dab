// The suggestions on the open page. They follow the author's typing, undo and redo, and each outcome is emitted as
// the editor's `suggestionOutcomes` event.

import type { Editor } from '@tiptap/core'
import { closeHistory, isHistoryTransaction } from '@tiptap/pm/history'
import { keydownHandler } from '@tiptap/pm/keymap'
import type { Node, Slice } from '@tiptap/pm/model'
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { DecorationSet } from '@tiptap/pm/view'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/align'
import { italicRanges } from '../../../shared/reviews/emphasis'
import { OBJECT } from '../../../shared/reviews/locate'
import { merged } from '../../../shared/reviews/merge'
import { BREAK, linesOf, suggestionEdits } from '../../../shared/reviews/suggestionEdits'
import { groupsOf, uniqueBy } from '../../../shared/values'
import { applySuggestions, clash, hasParagraphStyle, type SuggestionItem } from './applySuggestion'
import {
  type LiveSuggestions,
  restoreRejectedSuggestion,
  type SuggestionOutcome,
  suggestionItems,
  suggestionsKey,
} from './liveSuggestions'
import { suggestionDecorations } from './suggestionDecorations'
import { textBetweenBlocks } from './textBlocks'

/** A change that ended some suggestions, remembered so that undo brings them back and redo takes them off again. */
interface Ending {
  outcome: 'accepted' | 'gone'
  from: number
  to: number
  before: Slice
  /** While it is undone, what a redo will put there. */
  undone?: Slice
  /** With positions that count from `from`. */
  items: SuggestionItem[]
  /** What it did to edits that had no mark, because one of `items` overlapped them. */
  unmarked: readonly SuggestionOutcome[]
}

interface State extends LiveSuggestions {
  endings: readonly Ending[]
  focus?: string
  /** The outcomes of the last transaction and of those appended to it. */
  news: readonly SuggestionOutcome[]
  decorations: DecorationSet
}

interface Action {
  add?: readonly SuggestionItem[]
  decide?: { ids: ReadonlySet<string>; outcome: 'accepted' | 'rejected'; unmarked?: readonly SuggestionOutcome[] }
  restore?: true
  withdraw?: ReadonlySet<string>
  endedUnmarked?: readonly SuggestionOutcome[]
  focus?: string
}

const MOST_ENDINGS = 100
/** From this many suggestions on, the page has the class `sugg-many`. See review.css. */
const MANY = 100
const EMPTY: State = { items: [], rejected: [], endings: [], news: [], decorations: DecorationSet.empty }

/** An item is skipped, without an outcome, when a live one has its id or overlaps it. */
export function addSuggestions(editor: Editor, items: readonly SuggestionItem[]): void {
  if (items.length === 0) return
  // First in line, so that its Mod-z comes before the history's.
  if (!suggestionsKey.get(editor.state)) editor.registerPlugin(suggestions(editor), (own, others) => [own, ...others])
  editor.view.dispatch(withAction(editor.state.tr, { add: items }).setMeta('addToHistory', false))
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
export function withdrawSuggestions({ state, view }: Editor, ids: readonly string[]): void {
  view.dispatch(withAction(state.tr, { withdraw: new Set(ids) }).setMeta('addToHistory', false))
}

/** For edits without a mark that the last change of the text has ended, or made as well. An undo brings them back too. */
export function endWithLastChange({ state, view }: Editor, endedUnmarked: readonly SuggestionOutcome[]): void {
  view.dispatch(withAction(state.tr, { endedUnmarked }).setMeta('addToHistory', false))
}

/** The ids of the suggestions that this transaction accepts or rejects. */
export function decidedIn(tr: Transaction): ReadonlySet<string> | undefined {
  const action: Action | undefined = tr.getMeta(suggestionsKey)
  return action?.decide?.ids
}

/** Puts the caret at its start and brings it to the middle of the view. Returns false when it is not live. */
export function showSuggestion(editor: Editor, id: string): boolean {
  const { state, view } = editor
  const item = suggestionItems(state).find((live) => live.id === id)
  if (!item) return false
  const tr = state.tr.setSelection(TextSelection.create(state.doc, item.from))
  view.dispatch(withAction(tr, { focus: id }).setMeta('addToHistory', false))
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

function withAction(tr: Transaction, action: Action): Transaction {
  return tr.setMeta(suggestionsKey, action)
}

function decide(
  { state, view }: Editor,
  outcome: 'accepted' | 'rejected',
  ids?: readonly string[],
  then?: AcceptUnmarked,
): boolean {
  const named = ids && new Set(ids)
  const live = suggestionItems(state)
  const moves = new Set(live.flatMap(({ id, move }) => (named?.has(id) && move) || []))
  const items = live.filter(({ id, move = '' }) => (named?.has(id) ?? true) || moves.has(move))
  if (items.length === 0) return false
  const tr = outcome === 'accepted' ? closeHistory(applySuggestions(state.tr, items)) : state.tr
  const unmarked = then?.(tr)
  view.dispatch(withAction(tr, { decide: { ids: new Set(items.map(({ id }) => id)), outcome, unmarked } }))
  return true
}

function suggestions(editor: Editor): Plugin<State> {
  // A cached page's state comes back with its last outcomes, which must not be emitted twice.
  const reported = new WeakSet<State['news']>()
  const draw = (doc: Node, item: SuggestionItem, shown: boolean) =>
    suggestionDecorations(doc, item, shown, (outcome) => {
      // While the page is held for a save or a move, a change of it would be lost.
      if (editor.isEditable && decide(editor, outcome, [item.id])) editor.view.focus()
    })

  return new Plugin<State>({
    key: suggestionsKey,
    state: {
      init: () => EMPTY,
      apply(tr, old) {
        const action: Action | undefined = tr.getMeta(suggestionsKey)
        if (!action && !tr.docChanged && !(tr.selectionSet && old.focus)) return old
        const { redrawn, ...next } = nextState(tr, old, action ?? {})
        for (const id of [old.focus, next.focus]) if (id && old.focus !== next.focus) redrawn.add(id)
        const mapped = mappedWithout(redrawn, old, tr)
        if (redrawn.size === 0) return { ...next, decorations: mapped }
        const fresh = next.items.flatMap((item) =>
          redrawn.has(item.id) ? draw(tr.doc, item, item.id === next.focus) : [],
        )
        return { ...next, decorations: mapped.add(tr.doc, fresh) }
      },
    },
    props: {
      decorations(state) {
        return this.getState(state)?.decorations
      },
      attributes: (state) => ({ class: suggestionItems(state).length >= MANY ? 'sugg-many' : '' }),
      handleKeyDown: keydownHandler({ 'Mod-z': () => restoreRejectedSuggestion(editor) }),
    },
    view: () => ({
      update({ state }) {
        const { news } = suggestionsKey.getState(state) as State
        if (news.length === 0 || reported.has(news)) return
        reported.add(news)
        editor.emit('suggestionOutcomes', [...news])
      },
    }),
  })
}

/** The decorations of all other items, mapped through the transaction. */
function mappedWithout(ids: ReadonlySet<string>, { items, decorations }: State, tr: Transaction): DecorationSet {
  if (ids.size === 0) return decorations.map(tr.mapping, tr.doc)
  // Accept All has a step for each of hundreds of items, and mapping through those is slow.
  if (items.every(({ id }) => ids.has(id))) return DecorationSet.empty
  const mapped = decorations.map(tr.mapping, tr.doc)
  return mapped.remove(mapped.find(undefined, undefined, ({ id }) => ids.has(id)))
}

/** `redrawn` are the ids whose decorations cannot simply be mapped. */
function nextState(tr: Transaction, old: State, action: Action) {
  const news: SuggestionOutcome[] = []
  const redrawn = new Set<string>()
  const tell = (items: readonly SuggestionItem[], outcome: SuggestionOutcome['outcome']) => {
    for (const { id } of items) {
      news.push({ id, outcome })
      redrawn.add(id)
    }
  }
  let { items, rejected, endings } = old
  const take = (ids: ReadonlySet<string>) => {
    const taken = items.filter(({ id }) => ids.has(id))
    items = items.filter(({ id }) => !ids.has(id))
    return taken
  }
  const put = (wanted: readonly SuggestionItem[]) => {
    const live = [...items]
    // Of words that move, both ends are shown or neither.
    for (const together of groupsOf(wanted, ({ id, move }) => move ?? id))
      if (!together.some((item) => live.some((other) => clash(item, other)))) live.push(...together)
    const added = live.slice(items.length)
    items = live
    return added
  }
  /** What has taken the place of one that returns has no mark until that is decided again. */
  const bringBack = (returning: readonly SuggestionItem[]) => {
    const isReplaced = (item: SuggestionItem) => returning.some((other) => clash(item, other))
    const replaced = groupsOf(items, ({ id, move }) => move ?? id).filter((together) => together.some(isReplaced))
    for (const { id } of take(new Set(replaced.flat().map(({ id }) => id)))) redrawn.add(id)
    // Decided twice, it comes back with each of the two decisions.
    tell(put(uniqueBy(returning, ({ id }) => id)), 'placed')
  }

  const decided = action.decide ? take(action.decide.ids) : []
  if (action.decide) tell(decided, action.decide.outcome)
  const unmarked = action.decide?.unmarked ?? []
  news.push(...unmarked)
  if (action.decide?.outcome === 'rejected') rejected = [...rejected, decided]
  for (const { id } of action.withdraw ? take(action.withdraw) : []) redrawn.add(id)
  if (action.restore) {
    bringBack(rejected.at(-1) ?? [])
    rejected = rejected.slice(0, -1)
  }
  const last = endings.at(-1)
  if (action.endedUnmarked && last && !last.undone)
    endings = [...endings.slice(0, -1), { ...last, unmarked: [...last.unmarked, ...action.endedUnmarked] }]

  if (tr.docChanged) {
    rejected = []
    const changed = tr.changedRange()
    /** The latest first: of two that clash, it had the mark. */
    const returning: SuggestionItem[] = []
    endings = endings.map((earlier) => {
      const { outcome, before, undone, unmarked } = earlier
      const ending = { ...earlier, ...widened(tr, earlier) }
      const { from, to } = ending
      // What was typed into a suggestion's words is often taken back with Backspace.
      const isRetyped = outcome === 'gone' && changed && changed.from <= to && from <= changed.to
      if (!isRetyped && !isHistoryTransaction(tr)) return ending
      if (!tr.doc.slice(from, to, true).eq(undone ?? before)) return ending
      if (undone) tell(take(new Set(ending.items.map(({ id }) => id))), outcome)
      else returning.unshift(...ending.items.map((item) => moved(item, from)))
      news.push(...unmarked.map(({ id, outcome }) => ({ id, outcome: undone ? outcome : 'placed' }) as const))
      return { ...ending, undone: undone ? undefined : tr.before.slice(earlier.from, earlier.to, true) }
    })

    const { live, made, gone: lost, touched } = follow(tr, items)
    items = live
    for (const id of [...touched, ...lost.map(({ id }) => id)]) redrawn.add(id)
    // The words that an undone decision had brought may come back with the next one, and are looked for then.
    const gone = returning.length > 0 && isHistoryTransaction(tr) ? [] : lost
    tell(made, 'accepted')
    tell(gone, 'gone')
    bringBack(returning)
    endings = [...endings, ...endingOf(tr, 'accepted', [...decided, ...made], unmarked), ...endingOf(tr, 'gone', gone)]
    endings = endings.slice(-MOST_ENDINGS)
  }

  for (const { id } of put(action.add ?? [])) redrawn.add(id)

  const focus = action.focus ?? (tr.docChanged || tr.selectionSet ? undefined : old.focus)
  // The view is updated once for a transaction and all that were appended to it.
  const appendedTo: Transaction | undefined = tr.getMeta('appendedTransaction')
  const earlier = appendedTo && (appendedTo.docChanged || appendedTo.getMeta(suggestionsKey)) ? old.news : []
  return { items, rejected, endings, focus, news: [...earlier, ...news], redrawn }
}

function moved(item: SuggestionItem, by: number): SuggestionItem {
  return { ...item, from: item.from + by, to: item.to + by }
}

interface Range {
  from: number
  to: number
}

function widened({ mapping }: Pick<Transaction, 'mapping'>, { from, to }: Range): Range {
  return { from: mapping.map(from, -1), to: mapping.map(to, 1) }
}

function sameWords(a: string, b: string): boolean {
  return a === b || a.replace(BREAK, '\n') === b.replace(BREAK, '\n')
}

/** What a change of the document does to the live items. Only those that it touches are read again. */
function follow(tr: Transaction, items: readonly SuggestionItem[]) {
  const { mapping } = tr
  const changed = tr.changedRange()
  const touched: string[] = []
  const followed = items.map((item): SuggestionItem | 'made' | undefined => {
    const [from, to] = [mapping.map(item.from, 1), mapping.map(item.to, -1)]
    if (item.style && from < to && hasParagraphStyle(tr.doc, from, item.style)) return 'made'
    if (from < to && !(changed && touches(tr.doc, changed, { from, to })))
      return from === item.from ? item : { ...item, from, to }
    touched.push(item.id)
    return inChangedWords(tr, item)
  })

  // Where only one end of a move looks made, the author has put the words elsewhere.
  const movesThat = (holds: (now: SuggestionItem | 'made' | undefined) => boolean) =>
    new Set(items.flatMap(({ move }, index) => (move && holds(followed[index]) ? move : [])))
  const [unmade, ended] = [movesThat((now) => now !== 'made'), movesThat((now) => !now || now === 'made')]
  const live: SuggestionItem[] = []
  const made: SuggestionItem[] = []
  const gone: SuggestionItem[] = []
  for (const [index, item] of items.entries()) {
    const now = followed[index]
    const { move = '' } = item
    if (!now || (unmade.has(move) && ended.has(move))) gone.push(item)
    else if (now === 'made') made.push(item)
    else live.push(now)
  }
  return { live, made, gone, touched }
}

/** Behind a space at its end, an author goes on with a paragraph. */
const MOST_SPACES = 4

function touches(doc: Node, changed: Range, { from, to }: Range): boolean {
  if (changed.to < from || changed.from - to > MOST_SPACES) return false
  return changed.from <= to || !doc.textBetween(to, changed.from, OBJECT, OBJECT).trim()
}

/** The suggestion after a change in or beside its passage. Undefined when what it changes was itself changed. */
function inChangedWords(tr: Transaction, item: SuggestionItem): SuggestionItem | 'made' | undefined {
  const { doc, mapping, before } = tr
  const [$from, $to] = [before.resolve(item.from), before.resolve(item.to)]
  // What is written at either end of a whole paragraph belongs to it.
  const isBlank = (block: Node, from: number, to: number) => !block.textBetween(from, to, OBJECT, OBJECT).trim()
  const startsBlock = isBlank($from.parent, 0, $from.parentOffset)
  const endsBlock = isBlank($to.parent, $to.parentOffset, $to.parent.content.size)
  const narrow = { from: mapping.map(item.from, 1), to: mapping.map(item.to, -1) }
  const own = narrow.from < narrow.to ? textBetweenBlocks(doc, narrow.from, narrow.to) : ''
  const isWhole = !item.style && (startsBlock || endsBlock)
  // A Note or an empty line may come between its paragraphs.
  if (own && !isWhole && sameWords(own, item.original)) return reread(item, { ...narrow, original: own })

  const wide = widened(tr, { from: startsBlock ? $from.start() : item.from, to: endsBlock ? $to.end() : item.to })
  if (item.style) return undefined
  if (sameWords(textBetweenBlocks(doc, wide.from, wide.to).trim(), item.replace.trim())) return 'made'
  const range = { from: startsBlock ? wide.from : narrow.from, to: endsBlock ? wide.to : narrow.to }
  const text = range.from < range.to ? textBetweenBlocks(doc, range.from, range.to) : ''
  const original = text.trim()
  if (!original) return undefined
  const from = range.from + text.indexOf(original)
  const place = { from, to: from + original.length, original }
  if (sameWords(original, item.original)) return reread(item, place)
  const madeIn = (one: SuggestionItem) =>
    merged(linesOf(one.original), linesOf(withMarkers(one)), linesOf(original))?.join(PARAGRAPH_BREAK)
  // What the author has added to the passage may go again.
  const { asPlaced = item } = item
  const both = madeIn(item) ?? madeIn(asPlaced)
  if (both === undefined) return undefined
  const { text: replace, ranges } = item.emph?.length ? italicRanges(both) : { text: both, ranges: item.emph }
  if (!ranges?.length && sameWords(replace, original)) return 'made'
  return { ...item, ...place, replace, emph: ranges, edits: suggestionEdits(original, replace), asPlaced }
}

function reread(item: SuggestionItem, place: Pick<SuggestionItem, 'from' | 'to' | 'original'>): SuggestionItem {
  if (place.original === item.original || item.style) return { ...item, ...place }
  return { ...item, ...place, edits: suggestionEdits(place.original, item.replace) }
}

/** The replacement with its italics as they came, between asterisks. */
function withMarkers({ replace, emph = [] }: SuggestionItem): string {
  return emph.reduceRight(
    (text, { start, end }) => `${text.slice(0, start)}*${text.slice(start, end)}*${text.slice(end)}`,
    replace,
  )
}

/** `items` have their positions from before the transaction. Without any, there is nothing to remember. */
function endingOf(
  tr: Transaction,
  outcome: Ending['outcome'],
  items: SuggestionItem[],
  unmarked: readonly SuggestionOutcome[] = [],
): Ending[] {
  if (items.length === 0) return []
  const all = { from: Math.min(...items.map(({ from }) => from)), to: Math.max(...items.map(({ to }) => to)) }
  const own = widened(tr, all)
  // Whole paragraphs come and go outside the items' own ranges.
  const changed = tr.changedRange() ?? own
  const range = { from: Math.min(own.from, changed.from), to: Math.max(own.to, changed.to) }
  const { from, to } = widened({ mapping: tr.mapping.invert() }, range)
  const before = tr.before.slice(from, to, true)
  return [{ outcome, ...range, before, items: items.map((item) => moved(item, -from)), unmarked }]
}
