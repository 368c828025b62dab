// Searching one text thousands of times, as a review does with a draft that was never split into chapters.

/** The index holds a hash for every piece of this length that the text is cut into. */
const PIECE = 12
/** Building the index costs about as much as this many scans. */
const SCANS_BEFORE_INDEX = 8

/** Returns where the words start, from left to right and without overlaps. They must not be empty. */
export type TextSearch = (words: string) => number[]

export function textSearch(text: string): TextSearch {
  let scans = 0
  let indexed: TextSearch | undefined
  return (words) => {
    // Shorter words may hold no whole piece.
    if (words.length < 2 * PIECE - 1 || scans++ < SCANS_BEFORE_INDEX) return scan(text, words)
    indexed ??= indexedSearch(text)
    return indexed(words)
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

function hashOfPiece(text: string, start: number): number {
  let hash = 0
  for (let at = start; at < start + PIECE; at++) hash = Math.imul(hash + text.charCodeAt(at), 0x9e3779b1)
  return hash >>> 8
}

/** Wherever the words stand, a piece of the text begins within their first `PIECE` characters. */
function indexedSearch(text: string): TextSearch {
  const pieces = Math.floor(text.length / PIECE)
  // A hash table with chains: `earlier` leads from a piece to the one before it in the same bucket.
  const buckets = new Int32Array(2 * pieces + 1).fill(-1)
  const earlier = new Int32Array(pieces)
  for (let piece = 0; piece < pieces; piece++) {
    const bucket = hashOfPiece(text, piece * PIECE) % buckets.length
    earlier[piece] = buckets[bucket] ?? -1
    buckets[bucket] = piece
  }

  return (words) => {
    const found: number[] = []
    for (let offset = 0; offset < PIECE; offset++) {
      let piece = buckets[hashOfPiece(words, offset) % buckets.length] ?? -1
      for (; piece >= 0; piece = earlier[piece] ?? -1) {
        const start = piece * PIECE - offset
        if (start >= 0 && text.startsWith(words, start)) found.push(start)
      }
    }
    const starts: number[] = []
    for (const start of found.sort((a, b) => a - b))
      if (start >= (starts.at(-1) ?? -Infinity) + words.length) starts.push(start)
    return starts
  }
}
