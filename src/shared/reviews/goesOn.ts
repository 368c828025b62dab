import { wordsIn } from './text/phrases'

type Text = readonly string[]

/** Each word with the next one, or with the end of its paragraph. */
const pairsIn = (text: Text) =>
  text.flatMap((line) => {
    const words = wordsIn(line)
    return ['', ...words].map((word, index) => `${word} ${words[index] ?? ''}`)
  })

/** In how many places a text reads unlike one, but like the other. */
function placesShared(text: Text, unlike: Text, like: Text): number {
  const [known, shared] = [new Set(pairsIn(unlike)), new Set(pairsIn(like))]
  const signs = pairsIn(text).map((pair) => (known.has(pair) ? ' ' : shared.has(pair) ? '+' : '-'))
  return signs
    .join('')
    .split(' ')
    .filter((place) => place.includes('+')).length
}

/**
 * Whether an editor who returns his copy once more went on in what he had returned `last`, and has not begun anew in another copy
 * of what he was `sent`: at least as many of his changes are left as are not.
 */
export const goesOn = (sent: Text, last: Text, now: Text) =>
  placesShared(last, sent, now) >= placesShared(sent, last, now)
