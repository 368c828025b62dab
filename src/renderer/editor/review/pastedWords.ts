// Suggestions whose words the author cuts and pastes elsewhere, or drags there: they go along.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { losesOrDoubles } from '../../../shared/reviews/moves'
import { endsSentence } from '../../../shared/reviews/sentenceGaps'
import type { Change, TextEdit } from '../../../shared/reviews/suggestionEdits'
import { isShown, type SuggestionItem } from './applySuggestion'
import { cutAt, cutWords } from './cutWords'
import { withEdits } from './followEdits'
import { insertedRanges } from './ranges'
import { textBetweenBlocks } from './textBlocks'

/** Shorter words, and a single one, may have been written anew. */
const isTelling = (words: string) => words.length >= 8 && /\S\s+\S/.test(words)

interface Pasted {
  from: number
  text: string
}

/** Of these, the suggestions whose words the change puts in. Some may have stayed where they were, and are `live`. */
export function inPastedWords(
  tr: Transaction,
  gone: readonly SuggestionItem[],
  live: readonly SuggestionItem[],
): SuggestionItem[] {
  const pasted = insertedRanges(tr)
    .map(({ from, to }): Pasted => ({ from, text: textBetweenBlocks(tr.doc, from, to) }))
    .filter(({ text }) => isTelling(text))
  if (pasted.length === 0) return []
  const returning = gone.flatMap((last) => {
    // It may have been waiting for what she would write in the place of its words.
    const item = isShown(last) ? last : (last.asWhole ?? last)
    const { original } = item
    const edits = editsIn(tr.doc, pasted, item)
    const [first] = edits
    const range = isTelling(original) && pasted.find(({ text }) => text.includes(original))
    if (first && (!range || edits.length === item.edits.length))
      return withParts(tr.doc, { ...item, from: first.from, to: first.to }, edits, item)
    if (!range) return []
    const from = range.from + range.text.indexOf(original)
    return { ...item, from, to: from + original.length, places: undefined }
  })
  const growing = live.flatMap((item) => {
    const { asWhole, from, edits } = item
    const isLeft = ({ gone, insert }: TextEdit) => edits.some((edit) => edit.gone === gone && edit.insert === insert)
    if (!asWhole || asWhole.edits.every(isLeft)) return []
    const own = edits.map((edit) => ({ ...edit, from: from + edit.from, to: from + edit.to }))
    const back = editsIn(tr.doc, pasted, { ...asWhole, edits: asWhole.edits.filter((edit) => !isLeft(edit)) })
    return back.length > 0 ? withParts(tr.doc, item, [...own, ...back], asWhole) : []
  })
  return [...returning, ...growing].filter(({ move }) => !move)
}

/** None where the editor moves words between these parts and others. */
function withParts(doc: Node, item: SuggestionItem, parts: TextEdit[], was: SuggestionItem): SuggestionItem[] {
  const now = withEdits(
    doc,
    item,
    parts.sort((a, b) => a.from - b.from),
  )
  const [edit, own] = [was, now].map(({ original, replace }) => ({ find: original, replace })) as [Change, Change]
  return losesOrDoubles([{ edit, own }]) ? [] : [{ ...now, places: undefined, asWhole: undefined }]
}

/** What is to change in a sentence that she has pasted, with positions in the document. */
function editsIn(doc: Node, pasted: readonly Pasted[], { original, edits, emph }: SuggestionItem): TextEdit[] {
  // Italics are told by their place in all that it changes.
  return (emph?.length ? [] : edits).flatMap((edit) => {
    const words = edit.gone.trim()
    const lead = words ? edit.gone.search(/\S/) : 0
    const [before, behind] = [original.slice(0, edit.from + lead), original.slice(edit.from + lead + words.length)]
    const start = endsSentence(before) ? '' : (/(?<=^|\s)[^.!?…\n]*$/.exec(before)?.[0] ?? '')
    const end = words && endsSentence(words) ? '' : (/^[^.!?…\n]*[.!?…]?/.exec(behind)?.[0] ?? '')
    const sentence = start + words + end
    const range = isTelling(sentence) && pasted.find(({ text }) => text.includes(sentence))
    if (!range) return []
    const from = range.from + range.text.indexOf(sentence) + start.length
    if (!words) return edit.gone ? [] : { ...edit, from, to: from }
    // One that was a paragraph may now have a space on either side.
    const gone = sentence === words && !edit.insert ? `${words} ` : edit.gone
    const place = { from: from - gone.search(/\S/), to: from + gone.trimStart().length }
    return cutAt(doc, cutWords(doc, { ...edit, ...place, gone })) ?? []
  })
}
