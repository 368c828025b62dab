// Find and replace within the open page.
import { type Command, Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    findReplace: {
      /** Searches, and selects the first match from the caret on. */
      setFindTerm: (term: string, caseSensitive?: boolean) => ReturnType
      findNext: () => ReturnType
      findPrevious: () => ReturnType
      replaceCurrent: (text: string) => ReturnType
      replaceAll: (text: string) => ReturnType
      clearFind: () => ReturnType
    }
  }
}

interface Range {
  from: number
  to: number
}

interface Search {
  term: string
  caseSensitive: boolean
  matches: Range[]
  decorations: DecorationSet
}

interface FindState extends Search {
  /** Index into `matches`, or -1. */
  current: number
  /** Counts the moves to a match, so that the view knows when to scroll. */
  jumps: number
}

const NO_SEARCH = { term: '', caseSensitive: false, matches: [], decorations: DecorationSet.empty, current: -1 }
const key = new PluginKey<FindState>('findReplace')

export function findState(state: EditorState): FindState {
  return key.getState(state) as FindState
}

/** For a page that is put aside: by the time it comes back, the find bar may have closed. */
export function withoutFind(state: EditorState): EditorState {
  return findState(state).term ? state.apply(update(state.tr, NO_SEARCH)) : state
}

/** Lower case of the same length, or offsets would shift: "İ" grows when lowered, and so stays as it is. */
function foldCase(text: string): string {
  return text.replace(/\p{Changes_When_Lowercased}|ς/gu, (letter) => {
    const lower = letter === 'ς' ? 'σ' : letter.toLowerCase()
    return lower.length === letter.length ? lower : letter
  })
}

/** The matches in every text block that the range touches. A match never spans two blocks. */
export function findMatches(doc: Node, term: string, caseSensitive: boolean, from = 0, to = doc.content.size): Range[] {
  const matches: Range[] = []
  if (!term) return matches
  const fold = caseSensitive ? String : foldCase
  const wanted = fold(term)
  doc.nodesBetween(from, to, (block, pos) => {
    if (!block.isTextblock) return true
    const text = fold(block.textBetween(0, block.content.size, null, '\ufffc'))
    for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + wanted.length))
      matches.push({ from: pos + 1 + at, to: pos + 1 + at + wanted.length })
    return false
  })
  return matches
}

function firstMatchFrom(matches: Range[], pos: number): number {
  const index = matches.findIndex(({ from }) => from >= pos)
  return index < 0 && matches.length > 0 ? 0 : index
}

const decorate = ({ from, to }: Range) => Decoration.inline(from, to, { class: 'find-match' })

function search(doc: Node, term: string, caseSensitive: boolean): Search {
  const matches = findMatches(doc, term, caseSensitive)
  return { term, caseSensitive, matches, decorations: DecorationSet.create(doc, matches.map(decorate)) }
}

/** Searches only the blocks that changed, so that typing stays quick among thousands of matches. */
function searchAgain({ term, caseSensitive, matches, decorations }: Search, tr: Transaction): Search {
  const { doc } = tr
  const changed = tr.steps.length === 1 && tr.changedRange()
  if (!changed) return search(doc, term, caseSensitive)
  const [$from, $to] = [doc.resolve(changed.from), doc.resolve(changed.to)]
  const from = $from.parent.isTextblock ? $from.start() : $from.pos
  const to = $to.parent.isTextblock ? $to.end() : $to.pos
  const growth = doc.content.size - tr.before.content.size
  const found = findMatches(doc, term, caseSensitive, from, to)
  const before = matches.filter((match) => match.to <= from)
  const after = matches.filter((match) => match.from >= to - growth)
  return {
    term,
    caseSensitive,
    matches: [...before, ...found, ...after.map(({ from, to }) => ({ from: from + growth, to: to + growth }))],
    decorations: decorations
      .remove(decorations.find(from, to - growth))
      .map(tr.mapping, doc)
      .add(doc, found.map(decorate)),
  }
}

function applyTransaction(tr: Transaction, old: FindState): FindState {
  const change: Partial<FindState> | undefined = tr.getMeta(key)
  if (change) return { ...old, ...change, jumps: old.jumps + 1 }
  if (!tr.docChanged || !old.term) return old
  const found = searchAgain(old, tr)
  const current = old.current < 0 ? firstMatchFrom(found.matches, tr.selection.from) : old.current
  return { ...old, ...found, current: Math.min(current, found.matches.length - 1) }
}

function update(tr: Transaction, change: Partial<FindState>): Transaction {
  // The kit may answer any transaction by adding a closing paragraph, which is not the author's to undo.
  return tr.setMeta(key, change).setMeta('addToHistory', tr.docChanged)
}

function jumpTo(tr: Transaction, found: Search, current: number): true {
  const match = found.matches[current]
  if (match) tr.setSelection(TextSelection.create(tr.doc, match.from, match.to))
  update(tr, { ...found, current })
  return true
}

function step(by: number): Command {
  return ({ state, tr }) => {
    const found = findState(state)
    const { length } = found.matches
    return length > 0 && jumpTo(tr, found, (found.current + by + length) % length)
  }
}

/** The new text takes the marks of the first letter that it replaces. */
function replace(tr: Transaction, { from, to }: Range, text: string): void {
  tr.replaceWith(from, to, text ? tr.doc.type.schema.text(text, tr.doc.nodeAt(from)?.marks) : [])
}

export const findReplace = Extension.create({
  name: 'findReplace',

  addCommands: () => ({
    setFindTerm:
      (term, caseSensitive = false) =>
      ({ tr }) => {
        const found = search(tr.doc, term, caseSensitive)
        return jumpTo(tr, found, firstMatchFrom(found.matches, tr.selection.from))
      },
    findNext: () => step(1),
    findPrevious: () => step(-1),
    replaceCurrent:
      (text) =>
      ({ state, tr }) => {
        const old = findState(state)
        const match = old.matches[old.current]
        if (!match) return false
        replace(closeHistory(tr), match, text)
        const found = searchAgain(old, tr)
        // Behind the new text, which may contain the term itself.
        return jumpTo(tr, found, firstMatchFrom(found.matches, match.from + text.length))
      },
    replaceAll:
      (text) =>
      ({ state, tr }) => {
        const { matches } = findState(state)
        closeHistory(tr)
        for (const match of matches.toReversed()) replace(tr, match, text)
        return matches.length > 0
      },
    clearFind:
      () =>
      ({ tr }) => {
        update(tr, NO_SEARCH)
        return true
      },
  }),

  addProseMirrorPlugins: () => [
    new Plugin<FindState>({
      key,
      state: { init: () => ({ ...NO_SEARCH, jumps: 0 }), apply: applyTransaction },
      props: {
        decorations(state) {
          const { matches, current, decorations } = findState(state)
          const match = matches[current]
          if (!match) return null
          return decorations.add(state.doc, [Decoration.inline(match.from, match.to, { class: 'find-match-current' })])
        },
      },
      view: () => ({
        update(view, before) {
          if (findState(view.state).jumps !== findState(before).jumps)
            view.dom.querySelector('.find-match-current')?.scrollIntoView({ block: 'center' })
        },
      }),
    }),
  ],
})
