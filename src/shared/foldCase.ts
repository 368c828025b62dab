// How searches compare text: in any case, with straight or curly quotes, and however accents are stored.

const FOLDED: Readonly<Record<string, string>> = { 'i\u0307': 'i', ß: 'ss', ς: 'σ' }
/** These may be longer or shorter when folded. */
const UNEVEN = /[ßẞİ]|\p{M}/u
const LETTERS = /\P{M}\p{M}*|\p{M}+/gu

/**
 * The author types straight quotes into a search, and the page has made hers curly. Some programs store a letter and its
 * accent as two characters.
 */
export function foldSigns(text: string): string {
  return text.normalize('NFC').replace(/[‘’]/g, "'").replace(/[“”]/g, '"')
}

/** "Straße" and "STRASSE" fold to the same, as do "İstanbul" and "istanbul". */
export function foldCase(text: string): string {
  return foldSigns(text)
    .toLowerCase()
    .replace(/i\u0307|ß|ς/g, (letter) => FOLDED[letter] ?? letter)
}

/** Where `wanted`, which is folded already, stands in a text: the places of whole letters, which never overlap. */
export function findFolded(text: string, wanted: string, fold = foldCase): { from: number; to: number }[] {
  const [folded, starts] = UNEVEN.test(text) ? foldByLetter(text, fold) : [fold(text)]
  const found: { from: number; to: number }[] = []
  for (let at = wanted ? folded.indexOf(wanted) : -1; at >= 0; ) {
    const end = at + wanted.length
    const isWhole = !starts || (starts[at] !== starts[at - 1] && starts[end] !== starts[end - 1])
    if (isWhole) found.push({ from: starts?.[at] ?? at, to: starts?.[end] ?? end })
    at = folded.indexOf(wanted, isWhole ? end : at + 1)
  }
  return found
}

/** With the folded text, where the letter begins from which each of its characters comes. */
function foldByLetter(text: string, fold: (text: string) => string): [folded: string, starts: number[]] {
  let folded = ''
  const starts: number[] = []
  for (const { 0: letter, index } of text.matchAll(LETTERS)) {
    folded += fold(letter)
    while (starts.length < folded.length) starts.push(index)
  }
  starts.push(text.length)
  return [folded, starts]
}
