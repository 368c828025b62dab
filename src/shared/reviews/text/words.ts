// Where the words of a text begin and end, also in scripts that have no spaces between them.

/** Chinese, Japanese and Thai, for example. */
const UNSPACED = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]`
const WITHOUT_SPACES = new RegExp(UNSPACED, 'u')

const segmenter = new Intl.Segmenter('en', { granularity: 'word' })

// Parting letters into words is slow, and a review compares the same lines thousands of times.
const parted = new Map<string, string[]>()
const MOST_PARTED = 50_000

function wordsOfRun(run: string): string[] {
  let words = parted.get(run)
  if (!words) {
    words = WITHOUT_SPACES.test(run) ? Array.from(segmenter.segment(run), ({ segment }) => segment) : [run]
    if (parted.size >= MOST_PARTED) parted.clear()
    parted.set(run, words)
  }
  return words
}

/** What a pattern finds that takes all letters between two spaces or signs for a word. */
export function wordsBy(pattern: RegExp, text: string): string[] {
  const found = text.match(pattern) ?? []
  return WITHOUT_SPACES.test(text) ? found.flatMap(wordsOfRun) : found
}

/** Where each of those words begins and ends. */
export function wordSpans(pattern: RegExp, text: string): [number, number][] {
  let end = 0
  return wordsBy(pattern, text).map((word) => {
    const start = text.indexOf(word, end)
    end = start + word.length
    return [start, end]
  })
}

const LETTERS = String.raw`(?:(?!${UNSPACED})[\p{L}\p{N}\p{M}])+`
const [LAST_LETTERS, FIRST_LETTERS] = [new RegExp(`${LETTERS}$`, 'u'), new RegExp(`^${LETTERS}`, 'u')]

/** How much of a word ends the text before a place, and how much of one begins the text behind. */
export const lettersAround = (before: string, behind: string): [number, number] => [
  LAST_LETTERS.exec(before)?.[0].length ?? 0,
  FIRST_LETTERS.exec(behind)?.[0].length ?? 0,
]

/** Whether two words would be one where these texts meet without a space. */
export const meetInWord = (before: string, behind: string) => LAST_LETTERS.test(before) && FIRST_LETTERS.test(behind)
