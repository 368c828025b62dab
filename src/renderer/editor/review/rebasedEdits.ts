// The changes and highlights on the open page in the words that the author has written there. When the page is opened
// anew, they are found by these.

import type { EditorState } from '@tiptap/pm/state'
import { isOpenOn } from '../../../shared/reviews/placing/placeEdits'
import { withItalics } from '../../../shared/reviews/text/emphasis'
import { type Change, linesOf, PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { proseOf } from '../../../shared/reviews/text/locate'
import { countLeading } from '../../../shared/values'
import { markedWords } from './aiMarks'
import { suggestionItems } from './liveSuggestions'
import { isShown, type SuggestionItem } from './suggestionItem'
import { textBlocksOf } from './textBlocks'

/** How many paragraphs before a change, and behind it, may tell it from others like it. */
const MOST_NEIGHBOURS = 5

/** By id. */
export function rebasedEdits(state: EditorState): Map<string, Change> {
  // What stays on other pages may come yet.
  const items = suggestionItems(state).filter((item) => isShown(item) && item.brings === undefined)
  return new Map([...(items.length > 0 ? quotesOf(items, state) : []), ...markedWords(state)])
}

/** Each with its whole paragraph, and as many beside it as tell its place. */
function quotesOf(items: readonly SuggestionItem[], { doc }: EditorState): [string, Change][] {
  const blocks = textBlocksOf(doc)
  const { text, paragraphs } = proseOf(blocks)

  function quoteIn({ from, to, replace, emph = [] }: SuggestionItem, start: number, end: number): Change | undefined {
    const before = text.slice(start, from).padEnd(from - start, '\n')
    const [find, now] = [text.slice(start, end), before + withItalics(replace, emph) + text.slice(to, end)]
    const quote = { find: linesOf(find).join(PARAGRAPH_BREAK), replace: linesOf(now).join(PARAGRAPH_BREAK) }
    // Beside asterisks of the page's own, others are no markers.
    const isPlain = emph.length === 0 || !quote.find.includes('*')
    return isPlain && isOpenOn(blocks, quote) ? quote : undefined
  }

  function quoteOf(item: SuggestionItem): Change | undefined {
    const { from, edits } = item
    // What comes between a list and the next paragraph needs both.
    const to = Math.max(item.to, ...edits.map((edit) => (edit.leavesHolder ? from + edit.to + 1 : from)))
    const first = countLeading(paragraphs, ({ pos }) => pos <= from) - 1
    const last = countLeading(paragraphs, ({ pos, text }) => pos + text.length < to)
    for (let most = 0; most <= MOST_NEIGHBOURS; most++)
      for (const [before, behind] of [
        [0, most],
        [most, 0],
        [most, most],
      ] as const) {
        const [start, end] = [paragraphs[Math.max(0, first - before)], paragraphs[last + behind] ?? paragraphs.at(-1)]
        const quote = start && end && quoteIn(item, start.pos, end.pos + end.text.length)
        if (quote) return quote
      }
    return undefined
  }

  return items.flatMap((item) => {
    const quote = quoteOf(item)
    return quote ? [[item.id, quote]] : []
  })
}
