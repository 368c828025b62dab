// The browser cuts a word that is wider than its line wherever the line ends, and puts no hyphen there.

import { CLASS, frontClass } from '../../shared/book/markup'
import { breaksInWords, longWords } from '../../shared/book/text/lineBreaks'
import { hyphenatorFor, SOFT_HYPHEN } from '../../shared/book/text/syllables'
import { textsIn } from './dom'
import { wideTables } from './measure'

const TITLES = `h1, h2, h3, h4, h5, h6, .${CLASS.titlePage} p, .${frontClass('title')} p`
/** Where letters are large or lines short. Looking at every word of the book would take too long. */
const CROWDED = `${TITLES}, td, th`
// A syllable after a soft hyphen counts as wide: the browser gives it the hyphen's box on the line before.
const WORD = /(?<![\p{L}\p{M}\u00ad])[\p{L}\p{M}]{4,}/gu
const LONG_WORD = /(?<![\p{L}\p{M}\u00ad])[\p{L}\p{M}]{20,}/gu

const NEVER_DIVIDED = `pre, code, .${CLASS.runningTitle}`

/** Lets lines end where `breaksInWords` finds that they may. */
export async function divideLongWords(root: Node, language: string): Promise<void> {
  const texts = textsIn(root, NEVER_DIVIDED).filter(({ data }) => longWords(data).length > 0)
  const hyphenated = texts.length > 0 && (await hyphenatorFor(language))
  if (!hyphenated) return
  for (const text of texts)
    for (const at of breaksInWords(text.data, hyphenated).reverse()) text.insertData(at, SOFT_HYPHEN)
}

interface WideWord {
  text: Text
  at: number
  word: string
  width: number
}

/** Those that stand on several lines, and those that push a table over the edge of the text. */
function wideWords(root: HTMLElement): WideWord[] {
  const range = new Range()
  const tables = new Set<Element | null | undefined>(wideTables())
  return textsIn(root, NEVER_DIVIDED).flatMap((text) => {
    const crowded = text.parentElement?.closest(CROWDED)
    const isPushing = tables.has(crowded?.closest('table'))
    return [...text.data.matchAll(crowded ? WORD : LONG_WORD)].flatMap(({ 0: word, index: at }) => {
      range.setStart(text, at)
      range.setEnd(text, at + word.length)
      const pieces = [...range.getClientRects()]
      const lines = new Set(pieces.map(({ top }) => top)).size
      const width = pieces.reduce((sum, { width }) => sum + width, 0)
      return isPushing || lines > 1 ? { text, at, word, width } : []
    })
  })
}

/** Lets such words break at a syllable, with a hyphen. A title for which that is not enough gets smaller. */
export async function breakWideWords(root: HTMLElement, language: string): Promise<void> {
  const wide = wideWords(root)
  if (wide.length === 0) return
  const hyphenated = await hyphenatorFor(language)
  for (const { text, at, word } of wide.reverse()) {
    if (hyphenated) text.replaceData(at, word.length, hyphenated(word))
    // Or three letters might be left for the last line.
    text.parentElement?.closest<HTMLElement>(TITLES)?.style.setProperty('text-wrap', 'balance')
  }

  for (const { text, width } of wideWords(root)) {
    const title = text.parentElement?.closest<HTMLElement>(TITLES)
    if (!title || width <= title.clientWidth) continue
    const size = Number.parseFloat(getComputedStyle(title).fontSize)
    title.style.fontSize = `${(size * title.clientWidth) / width}px`
  }
}
