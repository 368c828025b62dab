import { wordsIn } from './text/phrases'

type Text = readonly string[]

/** Each word with the next one, or with the end of its paragraph. */
function pairsIn(line: string): string[] {
  const words = wordsIn(line)
  return ['', ...words].map((word, index) => `${word} ${words[index] ?? ''}`)
}

/**
 * Whether an editor who returns his copy once more went on in what he had returned `last`, and has not begun anew in another copy
 * of what he was `sent`: at least as many of his changes are left as are not.
 */
export function goesOn(sent: Text, last: Text, now: Text): boolean {
  // Most paragraphs are the same in all three, and are read once.
  const others = [sent, now].map((text) => new Set(text))
  const same = new Set(last.filter((line) => others.every((lines) => lines.has(line))))
  const standing = new Set([...same].flatMap(pairsIn))
  const pairsOf = (text: Text) => text.flatMap((line) => (same.has(line) ? '' : pairsIn(line)))
  const shared = new Set(pairsOf(now))
  /** In how many places a text reads unlike the other, but like the copy now. */
  function placesShared(text: Text, other: Text): number {
    const known = new Set(pairsOf(other))
    const isKnown = (pair: string) => !pair || standing.has(pair) || known.has(pair)
    const signs = pairsOf(text).map((pair) => (isKnown(pair) ? ' ' : shared.has(pair) ? '+' : '-'))
    return signs
      .join('')
      .split(' ')
      .filter((place) => place.includes('+')).length
  }
  return placesShared(last, sent) >= placesShared(sent, last)
}
