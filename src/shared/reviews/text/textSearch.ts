// Searching one text thousands of times, as a review does with a draft that was never split into chapters.

/** The index knows where each of these many characters in a row stand. */
const PIECE = 4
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
    if (words.length < PIECE || scans++ < SCANS_BEFORE_INDEX) return scan(text, words)
    index ??= makeIndex(text)
    return searchIndex(text, index, words)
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

/** Where the pieces stand, as a hash table with chains. */
interface Index {
  /** The first piece in each bucket, and how many there are. */
  first: Int32Array
  counts: Int32Array
  /** From each piece to the next one in the same bucket. */
  next: Int32Array
}

/** There are as many buckets as a power of two. */
function bucketAt(text: string, start: number, buckets: number): number {
  let hash = 0
  for (let at = start; at < start + PIECE; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x9e3779b1)
  return (hash ^ (hash >>> 15)) & (buckets - 1)
}

function makeIndex(text: string): Index {
  const buckets = 2 ** (31 - Math.clz32(text.length | 1))
  const first = new Int32Array(buckets).fill(-1)
  const counts = new Int32Array(buckets)
  const next = new Int32Array(text.length)
  for (let at = text.length - PIECE; at >= 0; at--) {
    const bucket = bucketAt(text, at, buckets)
    next[at] = first[bucket] ?? -1
    first[bucket] = at
    counts[bucket] = (counts[bucket] ?? 0) + 1
  }
  return { first, counts, next }
}

function searchIndex(text: string, { first, counts, next }: Index, words: string): number[] {
  let [rarest, offset, fewest] = [0, 0, Infinity]
  for (let at = 0; at <= Math.min(words.length - PIECE, PROBE) && fewest > 0; at++) {
    const bucket = bucketAt(words, at, first.length)
    const count = counts[bucket] ?? 0
    if (count < fewest) [rarest, offset, fewest] = [bucket, at, count]
  }
  const starts: number[] = []
  let end = 0
  for (let piece = first[rarest] ?? -1; piece >= 0; piece = next[piece] ?? -1) {
    const start = piece - offset
    if (start < end || !text.startsWith(words, start)) continue
    starts.push(start)
    end = start + words.length
  }
  return starts
}
