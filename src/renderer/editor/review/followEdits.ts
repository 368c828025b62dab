// A suggestion while the author writes around the words that it changes. Each of its edits keeps its place, whatever she
// puts beside it.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { BREAK, suggestionEdits, type TextEdit } from '../../../shared/reviews/suggestionEdits'
import { type AddedWords, addedWords, followAdded, insertionOf } from './addedWords'
import type { SuggestionItem } from './applySuggestion'
import { italicsIn, withEnds, withoutEnds } from './italicEnds'
import { type Range, widened } from './ranges'
import { textBetweenBlocks, textsAround } from './textBlocks'

/** Undefined when the author has changed what it takes out, or has taken out the words to which it adds some. */
export function followEdits(tr: Transaction, item: SuggestionItem): SuggestionItem | 'made' | undefined {
  const { doc, mapping } = tr
  const { asPlaced = item, emph } = item
  const wide = widened(tr, item)
  const written = textBetweenBlocks(doc, wide.from, wide.to).trim()
  // The words do not tell whether they are in italics.
  if (!emph?.length && [item, asPlaced].some(({ replace }) => sameWords(written, replace.trim()))) return 'made'

  const places: (TextEdit | AddedWords)[] = []
  const edits: TextEdit[] = []
  for (const was of item.places ?? placesOf(tr.before, item)) {
    const place = shifted(was, item.from)
    const now = 'gone' in place ? followCut(tr, place) : followAdded(tr, place)
    const edit = now && ('gone' in now ? cutAt(doc, now) : insertionOf(doc, now))
    if (!now || !edit) return undefined
    places.push(now)
    if (edit.gone !== edit.insert) edits.push(edit)
  }
  if (edits.length === 0) return 'made'
  const from = Math.min(mapping.map(item.from, 1), ...edits.map((edit) => edit.from))
  const to = Math.max(mapping.map(item.to, -1), ...edits.map((edit) => edit.to))
  const original = textBetweenBlocks(doc, from, to)
  const counted = edits.map((edit) => shifted(edit, -from))
  const put = (text: string, edit: TextEdit) => text.slice(0, edit.from) + edit.insert + text.slice(edit.to)
  const replace = counted.reduceRight(put, original)
  return {
    ...item,
    from,
    to,
    original,
    replace: withoutEnds(replace),
    emph: emph && italicsIn(replace),
    edits: counted.flatMap(withoutItalics),
    asPlaced,
    places: places.map((place) => shifted(place, -from)),
  }
}

function sameWords(a: string, b: string): boolean {
  return a === b || a.replace(BREAK, '\n') === b.replace(BREAK, '\n')
}

function shifted<T extends Range>(range: T, by: number): T {
  return { ...range, from: range.from + by, to: range.to + by }
}

function withoutItalics(edit: TextEdit): TextEdit[] {
  const insert = withoutEnds(edit.insert)
  return insert === edit.gone ? [] : [{ ...edit, insert }]
}

/** Before the author has written there. Of what an edit takes out, only the words: she may write beside their space. */
function placesOf(doc: Node, item: SuggestionItem): (TextEdit | AddedWords)[] {
  const { original, replace, emph } = item
  const edits = emph?.length ? suggestionEdits(original, withEnds(replace, emph)) : item.edits
  return edits.map((edit) => {
    const [lead, trail] = spacesAround(edit.gone)
    if (edit.gone) return { ...edit, from: edit.from + lead, to: edit.to - trail }
    return shifted(addedWords(doc, item.from + edit.from, edit.insert), -item.from)
  })
}

/** How many of its first and last characters are white space. */
function spacesAround(text: string): [number, number] {
  return text.trim() ? [text.length - text.trimStart().length, text.length - text.trimEnd().length] : [0, 0]
}

function followCut({ mapping }: Transaction, cut: TextEdit): TextEdit {
  const [from, to] = [mapping.map(cut.from, 1), mapping.map(cut.to, -1)]
  return { ...cut, from: Math.min(from, to), to: Math.max(from, to) }
}

/** The edit where its words are now, with the space on their other side where the one that it took along is gone. */
function cutAt(doc: Node, cut: TextEdit): TextEdit | undefined {
  const { from, to } = cut
  const [before, behind] = textsAround(doc, cut)
  if (!cut.gone.trim()) return spaceAt(doc, cut, before, behind)
  const [lead, trail] = spacesAround(cut.gone)
  const isJoined = cut.gone.startsWith('\n') ? behind.trim() : cut.gone.endsWith('\n') && before.trim()
  // Of a paragraph that the author has joined to another, only the words go.
  const sides = isJoined
    ? [[0, spacesAround(behind)[0]]]
    : [
        [lead, trail],
        [trail, lead],
        [0, 0],
      ]
  for (const [left = 0, right = 0] of sides) {
    const place = { from: from - left, to: to + right }
    const gone = textBetweenBlocks(doc, place.from, place.to)
    // She may have parted the paragraph before the words, which then begin one.
    const isOver = gone.includes('\n') && !cut.gone.includes('\n')
    if (!isOver && sameWords(gone.trim(), cut.gone.trim())) return { ...cut, ...place, gone }
  }
  return undefined
}

/** The space or break between two words may be another one now. It is nothing where she has taken it out herself. */
function spaceAt(doc: Node, cut: TextEdit, before: string, behind: string): TextEdit | undefined {
  const place = {
    from: cut.from - (before.length - before.trimEnd().length),
    to: cut.to + (behind.length - behind.trimStart().length),
  }
  const gone = textBetweenBlocks(doc, place.from, place.to)
  if (gone.trim()) return undefined
  const isMade = cut.insert.includes('\n')
    ? !before.trim() || !behind.trim()
    : cut.gone.includes('\n') && !gone.includes('\n')
  return { ...cut, ...place, gone, insert: isMade ? gone : cut.insert }
}
