// The highlights of an AI app on the open page, each with its remark. They change no words.

import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { straightQuotes } from '../../../shared/book/text/quotes'
import { locatePassage } from '../../../shared/reviews/placing/locatePassage'
import type { SuggestedEdit } from '../../../shared/reviews/review'
import type { Change } from '../../../shared/reviews/text/lines'
import { type FindResult, locateFind, OBJECT, type TextBlock } from '../../../shared/reviews/text/locate'
import { showTip } from '../../design/tooltips'
import { buttonInText, isOnButton } from '../look/buttonInText'
import { element } from '../look/element'
import { is } from '../model/nodeQueries'
import { type SuggestionOutcome, suggestionItems, suggestionsKey } from './liveSuggestions'
import { insertedRanges, type Range, widened } from './ranges'
import { changesWithin } from './suggestionItem'
import { decisionIn, outcomesView } from './suggestions'
import { textBetweenBlocks, textBlocksOf, wordBlocksOf } from './textBlocks'
import { followHistory, type UndoPages } from './undoPages'
import './review.css'

interface AiMark {
  id: string
  /** Empty while its words are not on the page. */
  from: number
  to: number
  /** The AI app's remark. */
  note: string
  /** What its words were last cut with, and where they stood in it. */
  cut?: Range & { text: string }
  /** How a change of its words was decided. It is off the page until that is undone. */
  decided?: 'accepted' | 'rejected'
}

interface State {
  items: readonly AiMark[]
  pages: UndoPages<{ doc: Node; items: readonly AiMark[] }>
  /** The one that was last gone to. */
  focus?: string
  /** Those that the last transaction took off or brought back. */
  news: readonly SuggestionOutcome[]
  decorations: DecorationSet
}

interface Action {
  add?: readonly AiMark[]
  remove?: string
  focus?: string
}

const aiMarksKey = new PluginKey<State>('aiMarks')
const EMPTY: State = { items: [], pages: { all: [] }, news: [], decorations: DecorationSet.empty }

/** Returns how each one's words were found. One that is on the page already stays on what she has made of its words. */
export function placeAiMarks(editor: Editor, edits: readonly SuggestedEdit[]): Record<string, FindResult['status']> {
  const blocks = textBlocksOf(editor.state.doc)
  const shown = new Set(aiMarksKey.getState(editor.state)?.items.flatMap((mark) => (isShown(mark) ? mark.id : [])))
  const statuses: Record<string, FindResult['status']> = {}
  const add: AiMark[] = []
  for (const edit of edits) {
    const { id, reason } = edit
    const found = shown.has(id) ? undefined : foundWords(blocks, edit)
    statuses[id] = found?.status ?? 'placed'
    if (found?.status === 'placed') add.push({ id, from: found.at.from, to: found.at.to, note: reason })
  }
  if (add.length > 0) {
    if (!aiMarksKey.get(editor.state)) editor.registerPlugin(aiMarks(editor))
    act(editor, editor.state.tr, { add })
  }
  return statuses
}

function foundWords(blocks: readonly TextBlock[], { find, rebased: own }: SuggestedEdit): FindResult {
  const since = own && locateFind(blocks, own.find)
  if (own && since?.status === 'placed') {
    const from = since.at.from + own.find.length - own.replace.length
    return { status: 'placed', at: { ...since.at, from } }
  }
  return locatePassage(blocks, find)
}

/**
 * By id, what the author has made of the words of each: `replace`, at the end of `find`. Words that the page has again
 * elsewhere are told by those before them.
 */
export function markedWords(state: EditorState): [string, Change][] {
  const { doc } = state
  const shown = aiMarksKey.getState(state)?.items.filter(isShown) ?? []
  const blocks = shown.length > 0 ? textBlocksOf(doc) : []
  return shown.map(({ id, from, to }) => {
    const replace = textBetweenBlocks(doc, from, to)
    const paragraphs = wordBlocksOf(doc, 0, from).map(({ pos }) => pos)
    const finds = [from, ...paragraphs.slice(-2).reverse()].map((start) => textBetweenBlocks(doc, start, to))
    return [id, { find: finds.find((find) => locateFind(blocks, find).status === 'placed') ?? replace, replace }]
  })
}

/** Puts the caret at its start and shows it with its remark. Returns false when it is not on the page. */
export function showAiMark(editor: Editor, id: string): boolean {
  const { state, view } = editor
  const mark = aiMarksKey.getState(state)?.items.find((item) => item.id === id)
  if (!mark || !isShown(mark)) return false
  act(editor, state.tr.setSelection(TextSelection.create(state.doc, mark.from)), { focus: id })
  view.focus()
  requestAnimationFrame(() => {
    const words = view.dom.querySelector<HTMLElement>('.ai-mark-focus')
    // At once, as the tip does not scroll along.
    words?.scrollIntoView({ block: 'center' })
    if (words?.dataset.tip) showTip(words, words.dataset.tip)
  })
  return true
}

function act({ view }: Editor, tr: Transaction, action: Action): void {
  view.dispatch(tr.setMeta(aiMarksKey, action).setMeta('addToHistory', false))
}

const isShown = ({ from, to, decided }: AiMark) => from < to && !decided

/** Words that are cut are marked again where all that was cut with them is put in. */
function followed(tr: Transaction, mark: AiMark): AiMark {
  const { doc, mapping } = tr
  // Where the author types over its last word, the first letter would be marked, and no other.
  const end = mapping.mapResult(mark.to, -1).deleted ? mark.to - 1 : mark.to
  const moved = { ...mark, from: mapping.map(mark.from, 1), to: mapping.map(end, -1) }
  if (isShown(moved)) return moved
  if (isShown(mark)) {
    const { text, start } = textIn(tr.before, widened({ mapping: mapping.invert() }, widened(tr, mark)))
    moved.cut = { text, from: mark.from - start, to: mark.to - start }
  }
  const { cut } = moved
  const [place, other] = insertedRanges(tr)
    .map((range) => textIn(doc, range))
    // A single letter may have been typed.
    .filter(({ text }) => text.length > 1 && text === cut?.text)
  if (!cut || !place || other) return moved
  return { ...mark, from: place.start + cut.from, to: place.start + cut.to }
}

/**
 * Without the white space at its ends: the author may cut a paragraph with its end, and paste it without. Straight quotes may
 * be curled there.
 */
function textIn(doc: Node, { from, to }: Range) {
  const all = straightQuotes(textBetweenBlocks(doc, from, to))
  const text = all.trim()
  return { text, start: from + all.indexOf(text) }
}

function aiMarks(editor: Editor): Plugin<State> {
  /** Of the pages before, those whose words were cut there. The author may paste them here. */
  let left: readonly AiMark[] = []
  editor.on('bookLeft', () => {
    left = []
  })
  const leftBeside = (items: readonly AiMark[]) => left.filter(({ id }) => !items.some((mark) => mark.id === id))

  return new Plugin<State>({
    key: aiMarksKey,
    state: {
      init: () => EMPTY,
      apply(tr, old, before, after) {
        const { add = [], remove, focus = old.focus }: Action = tr.getMeta(aiMarksKey) ?? {}
        const { decide, restore } = decisionIn(tr)
        if (!tr.docChanged && !decide && !restore && !tr.getMeta(aiMarksKey)) return old
        const pages = followHistory(old.pages, { doc: before.doc, items: old.items }, tr, before, after)
        const known = pages.reached?.doc.eq(tr.doc) ? pages.reached.items : []
        // Who decides on a change has dealt with the passage.
        const changes = restore
          ? suggestionsKey.getState(before)?.rejected.at(-1)
          : suggestionItems(before).filter(({ id }) => decide?.ids.has(id))
        const follow = (mark: AiMark): AiMark => {
          // The history knows nothing of a rejection.
          const earlier = mark.decided === 'rejected' ? undefined : known.find(({ id }) => id === mark.id)
          const isDecided =
            mark.decided === (restore && 'rejected') && changes?.some((item) => changesWithin(item, mark))
          return { ...(earlier ?? followed(tr, mark)), ...(isDecided && { decided: decide?.outcome }) }
        }
        const kept = old.items.filter(({ id }) => id !== remove && !add.some((mark) => mark.id === id))
        const pasted = leftBeside(old.items).map((mark) => followed(tr, mark))
        const items = [...kept.map(follow), ...add, ...pasted.filter(isShown)]
        const isOff = ({ id, decided }: AiMark) => items.every((mark) => mark.id !== id || (mark.decided && !decided))
        const wasShown = new Set([...old.items.filter(isShown), ...add].map(({ id }) => id))
        const isBack = (mark: AiMark) => isShown(mark) && !wasShown.has(mark.id)
        const news = [
          ...old.items.filter(isOff).map(({ id }) => ({ id, outcome: 'gone' as const })),
          ...items.filter(isBack).map(({ id }) => ({ id, outcome: 'placed' as const })),
        ]
        const shown = items.filter(isShown)
        const decorations = [
          ...shown.flatMap((item) => aiMarkDecorations(editor, item, item.id === focus)),
          ...remarkDecorations(shown),
        ]
        return {
          items,
          pages,
          focus,
          news,
          decorations: DecorationSet.create(tr.doc, decorations),
        }
      },
    },
    props: { decorations: (state) => aiMarksKey.getState(state)?.decorations },
    view: outcomesView(
      editor,
      (state) => (aiMarksKey.getState(state) as State).news,
      (last) => {
        const { items } = aiMarksKey.getState(last) as State
        const cut = items.filter((mark) => !mark.decided && !isShown(mark))
        left = [...leftBeside(items), ...cut.map((mark) => ({ ...mark, from: 0, to: 0 }))]
      },
    ),
  })
}

/** Where highlights overlap, the words have the remarks of all, in the order of their buttons. */
function remarkDecorations(marks: readonly AiMark[]): Decoration[] {
  const decorations: Decoration[] = []
  let from = 0
  for (const to of new Set(marks.flatMap((mark) => [mark.from, mark.to]).sort((a, b) => a - b))) {
    const here = marks.filter((mark) => mark.from < to && to <= mark.to)
    const remarks = here.map(({ note }) => note).join('\n\n')
    // No `title`: the tooltip would take it off, and the editor would draw the span again, without end.
    if (remarks) decorations.push(Decoration.inline(from, to, { 'data-tip': remarks, 'aria-description': remarks }))
    from = to
  }
  return decorations
}

/** For the AI app, which gets the ends of verse lines, but no footnote's mark or picture. */
function wordsToSend({ doc }: EditorState, { from, to }: Range): string {
  const isLineEnd = (at: number) => is(doc.nodeAt(at), 'hardBreak', 'text')
  return textBetweenBlocks(doc, from, to).replaceAll(OBJECT, (_, offset) => (isLineEnd(from + offset) ? '\n' : ''))
}

function aiMarkDecorations(editor: Editor, { id, from, to }: AiMark, shown: boolean): Decoration[] {
  function askForEdit(): void {
    const mark = aiMarksKey.getState(editor.state)?.items.find((item) => item.id === id)
    if (mark) editor.emit('editWanted', id, wordsToSend(editor.state, mark))
  }
  function tools(): HTMLElement {
    const span = element('span', { className: 'ai-mark-tools' })
    const suggest = buttonInText(
      {
        className: 'ai-mark-suggest',
        textContent: '✎ Suggest edit',
        title:
          'Ask the assistant to propose a change to this passage. It comes back as a tracked change to accept or reject.',
      },
      askForEdit,
    )
    const clear = buttonInText(
      {
        className: 'ai-mark-suggest ai-mark-clear',
        textContent: '✕',
        title:
          'Take this highlight off the page. Nothing in the text changes; the list in the assistant can show it again.',
        ariaLabel: 'Clear this highlight',
      },
      () => {
        act(editor, editor.state.tr, { remove: id })
        editor.view.focus()
      },
    )
    suggest.dataset.aiMarkSuggest = id
    clear.dataset.aiMarkClear = id
    span.append(suggest, clear)
    return span
  }
  const classes = shown ? 'ai-mark ai-mark-focus' : 'ai-mark'
  return [
    Decoration.inline(from, to, { class: classes, 'data-ai-mark': id }),
    Decoration.widget(to, tools, { key: id, side: 3, ignoreSelection: true, marks: [], stopEvent: isOnButton }),
  ]
}
