// Whether a spread's words print as they should, for the designer and the printed book alike.

/** Cut off at an edge or lost in the fold, or only too near the page's foot. */
export type WordsFault = 'cut' | 'low'

type Edges = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

/** A box may be wider than its words, but as high as its ground is. */
export function placeOfWords(box: HTMLElement): Edges {
  const words = new Range()
  words.selectNodeContents(box)
  const { left, right, top } = words.getBoundingClientRect()
  return { left, right, top, bottom: box.getBoundingClientRect().bottom }
}

/** See `wordsArea`. */
export function wordsFault(words: Edges, area: Edges): WordsFault | undefined {
  if (words.left === words.right) return undefined
  if (words.left < area.left - 1 || words.right > area.right + 1 || words.top < area.top - 1) return 'cut'
  return words.bottom > area.bottom + 1 ? 'low' : undefined
}
