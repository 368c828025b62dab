// The changes and highlights on the open page in the words that the author has written there. When the page is opened
// anew, they are found by these.

import type { EditorState } from '@tiptap/pm/state'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/align'
import { BREAK, type Change } from '../../../shared/reviews/suggestionEdits'
import { markedWords } from './aiMarks'
import { suggestionItems } from './liveSuggestions'
import { textsAround } from './textBlocks'

/** By id. Where she has written nothing in its passage, a change is found by what it quotes. */
export function rebasedEdits(state: EditorState): Map<string, Change> {
  const changes = suggestionItems(state).flatMap((item): [string, Change][] => {
    const { id, asPlaced, edits, emph, move, brings, original, replace } = item
    // Its text alone says nothing of italics, or of what moves with it.
    if (!asPlaced || edits.length === 0 || emph?.length || move || brings !== undefined) return []
    const [before, behind] = textsAround(state.doc, item)
    const inParagraphs = (words: string) => (before + words + behind).replace(BREAK, PARAGRAPH_BREAK)
    return [[id, { find: inParagraphs(original), replace: inParagraphs(replace) }]]
  })
  return new Map([...changes, ...markedWords(state)])
}
