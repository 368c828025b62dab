// Searching one text thousands of times, as a review does with a draft that was never split into chapters.

/** The index knows where pieces of so many characters stand. */
const PIECE = 8
/** Of 14 bits, so that the index has one piece in four: to get the memory for all takes longer than the searches. */
const hashOf = (piece: number) => Math.imul(piece, 0x9e3779b1) >>> 18
const MOST_HASHES = 2 ** 12
/** How far into the words a rare piece is looked for. */
const PROBE = 32
/** Building the index costs about as much as this many scans. */
const SCANS_BEFORE_INDEX = 16

/** Returns where the words start, from left to right and without overlaps. They must not be empty. */
export type TextSearch = (words: string) => number[]

export function textSearch(text: string): TextSearch {
  let scans = 0
  let index: Index | undefined
  return (words) => {
    if (scans++ < SCANS_BEFORE_INDEX) return scan(text, words)
    index ??= makeIndex(text)
    return searchIndex(text, index, words) ?? scan(text, words)
  }
}

function scan(text: string, words: string): number[] {
  const starts: number[] = []
  // `indexOf` builds its tables anew for each search, which for a whole paragraph costs more than the search.
  const probe = words.slice(0, 32)
  for (let at = text.indexOf(probe); at >= 0; ) {
    const found = text.startsWith(words, at)
    if (found) starts.push(at)
    at = text.indexOf(probe, at + (found ? words.length : 1))
  }
  return starts
}

/** Where the pieces end, by their hash. */
type Index = number[][]
const NONE: number[] = []

/** Each character moves those before it on by four bits, so that eight of them make a piece. */
const withNext = (piece: number, text: string, at: number) => (piece << 4) ^ text.charCodeAt(at)

function makeIndex(text: string): Index {
  const index: Index = new Array<number[]>(MOST_HASHES).fill(NONE)
  let piece = 0
  for (let at = 0; at < text.length; at++) {
    piece = withNext(piece, text, at)
    const hash = hashOf(piece)
    const ends = index[hash]
    if (ends === NONE) index[hash] = [at]
    else ends?.push(at)
  }
  return index
}

/** Returns nothing if the index has none of the words' pieces. */
function searchIndex(text: string, index: Index, words: string): number[] | undefined {
  let [piece, offset] = [0, 0]
  let rarest: number[] | undefined
  for (let at = 0; at < Math.min(words.length, PROBE); at++) {
    piece = withNext(piece, words, at)
    const ends = at < PIECE - 1 ? undefined : index[hashOf(piece)]
    if (ends && ends.length < (rarest?.length ?? Infinity)) [rarest, offset] = [ends, at]
  }
  let end = 0
  return rarest?.flatMap((at) => {
    const start = at - offset
    if (start < end || !text.startsWith(words, start)) return []
    end = start + words.length
    return start
  })
}
