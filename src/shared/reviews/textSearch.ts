// Searching one text thousands of times, as a review does with a draft that was never split into chapters.

/** Each index tells where the pieces of one length stand. Long ones are rarer, short ones serve short words. */
const PIECES = [12, 6, 3]
/** How far into the words a rare piece is looked for. */
const PROBE = 32
/** Building the index costs about as much as this many scans. */
const SCANS_BEFORE_INDEX = 8

/** Returns where the words start, from left to right and without overlaps. They must not be empty. */
export type TextSearch = (words: string) => number[]

export function textSearch(text: string): TextSearch {
  const indexes = PIECES.map((length) => ({ length, scans: 0, search: undefined as TextSearch | undefined }))
  return (words) => {
    // Shorter words may hold no whole piece.
    const index = indexes.find(({ length }) => words.length >= 2 * length - 1)
    if (!index || index.scans++ < SCANS_BEFORE_INDEX) return scan(text, words)
    index.search ??= indexedSearch(text, index.length)
    return index.search(words)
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

function indexedSearch(text: string, length: number): TextSearch {
  const pieces = Math.floor(text.length / length)
  // A hash table with chains: `earlier` leads from a piece to the one before it in the same bucket.
  const buckets = new Int32Array(2 * pieces + 1).fill(-1)
  const counts = new Int32Array(buckets.length)
  const earlier = new Int32Array(pieces)
  function bucketOf(text: string, start: number): number {
    let hash = 0
    for (let at = start; at < start + length; at++) hash = Math.imul(hash + text.charCodeAt(at), 0x9e3779b1)
    return (hash >>> 8) % buckets.length
  }
  for (let piece = 0; piece < pieces; piece++) {
    const bucket = bucketOf(text, piece * length)
    earlier[piece] = buckets[bucket] ?? -1
    buckets[bucket] = piece
    counts[bucket] = (counts[bucket] ?? 0) + 1
  }

  /** Wherever the words stand, a piece begins at one of any `length` offsets in a row. Returns where the rarest do. */
  function rarestOffset(words: string): number {
    const last = Math.min(words.length - 2 * length + 1, PROBE)
    const standing = Array.from({ length: last + length }, (_, at) => counts[bucketOf(words, at)] ?? 0)
    let count = 0
    for (let at = 0; at < length; at++) count += standing[at] ?? 0
    let [rarest, fewest] = [0, count]
    for (let offset = 1; offset <= last; offset++) {
      count += (standing[offset + length - 1] ?? 0) - (standing[offset - 1] ?? 0)
      if (count < fewest) {
        rarest = offset
        fewest = count
      }
    }
    return rarest
  }

  return (words) => {
    const found: number[] = []
    const first = rarestOffset(words)
    for (let offset = first; offset < first + length; offset++) {
      let piece = buckets[bucketOf(words, offset)] ?? -1
      for (; piece >= 0; piece = earlier[piece] ?? -1) {
        const start = piece * length - offset
        if (start >= 0 && text.startsWith(words, start)) found.push(start)
      }
    }
    const starts: number[] = []
    for (const start of found.sort((a, b) => a - b))
      if (start >= (starts.at(-1) ?? -Infinity) + words.length) starts.push(start)
    return starts
  }
}
