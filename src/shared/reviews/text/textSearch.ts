// Searching one text thousands of times, as a review does with a draft that was never split into chapters.

/** Each index holds a piece of the text at every so many characters. Few and long ones are quick, short words need many. */
const PIECES = [
  { every: 32, length: 8 },
  { every: 8, length: 4 },
  { every: 3, length: 3 },
]
/** How far into the words a rare piece is looked for. */
const PROBE = 32
/** Building the index costs about as much as this many scans. */
const SCANS_BEFORE_INDEX = 4

/** Returns where the words start, from left to right and without overlaps. They must not be empty. */
export type TextSearch = (words: string) => number[]

export function textSearch(text: string): TextSearch {
  const indexes = PIECES.map((pieces) => ({ ...pieces, scans: 0, index: undefined as Index | undefined }))
  return (words) => {
    // Shorter words may hold no whole piece.
    const fitting = indexes.find(({ every, length }) => words.length >= every + length - 1)
    if (!fitting || fitting.scans++ < SCANS_BEFORE_INDEX) return scan(text, words)
    fitting.index ??= makeIndex(text, fitting.every, fitting.length)
    return searchIndex(fitting.index, words)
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

/** Where the pieces stand, as a hash table with chains. Its arrays are plain: typed ones take long to make. */
interface Index {
  text: string
  every: number
  length: number
  /** How far a hash is shifted to tell its bucket. */
  shift: number
  /** The last piece in each bucket, and how many there are. */
  buckets: number[]
  counts: number[]
  /** From each piece to the one before it in the same bucket. */
  earlier: number[]
  /** What `BASE` has grown to when a character leaves the rolling hash. */
  highest: number
  /** The buckets of the pieces that begin at the first offsets of the words that are searched. */
  standing: number[]
}

/** Of the rolling hash. */
const BASE = 0x9e3779b1 | 0

const bucketOf = (hash: number, shift: number) => Math.imul(hash, BASE) >>> shift

function hashOf(text: string, start: number, length: number): number {
  let hash = 0
  for (let at = start; at < start + length; at++) hash = (Math.imul(hash, BASE) + text.charCodeAt(at)) | 0
  return hash
}

function makeIndex(text: string, every: number, length: number): Index {
  const pieces = Math.floor((text.length - length) / every) + 1
  // Twice to four times as many buckets as pieces.
  const shift = Math.clz32(pieces) - 1
  const buckets = new Array<number>(2 ** (32 - shift)).fill(-1)
  const counts = new Array<number>(buckets.length).fill(0)
  const earlier = new Array<number>(pieces).fill(0)
  for (let piece = 0; piece < pieces; piece++) {
    const bucket = bucketOf(hashOf(text, piece * every, length), shift)
    earlier[piece] = buckets[bucket] ?? -1
    buckets[bucket] = piece
    counts[bucket] = (counts[bucket] ?? 0) + 1
  }
  let highest = 1
  for (let at = 1; at < length; at++) highest = Math.imul(highest, BASE)
  return {
    text,
    every,
    length,
    shift,
    buckets,
    counts,
    earlier,
    highest,
    standing: new Array<number>(PROBE + every).fill(0),
  }
}

function standAt({ length, shift, highest, standing }: Index, words: string, offsets: number): void {
  let hash = hashOf(words, 0, length)
  standing[0] = bucketOf(hash, shift)
  for (let at = 1; at < offsets; at++) {
    const without = hash - Math.imul(words.charCodeAt(at - 1), highest)
    hash = (Math.imul(without, BASE) + words.charCodeAt(at + length - 1)) | 0
    standing[at] = bucketOf(hash, shift)
  }
}

/** Wherever the words stand, a piece begins at one of any `every` offsets in a row. Returns where the rarest do. */
function rarestOffset({ every, counts, standing }: Index, last: number): number {
  let count = 0
  for (let at = 0; at < every; at++) count += counts[standing[at] ?? 0] ?? 0
  let [rarest, fewest] = [0, count]
  for (let offset = 1; offset <= last && fewest > 0; offset++) {
    count += (counts[standing[offset + every - 1] ?? 0] ?? 0) - (counts[standing[offset - 1] ?? 0] ?? 0)
    if (count < fewest) {
      rarest = offset
      fewest = count
    }
  }
  return rarest
}

function searchIndex(index: Index, words: string): number[] {
  const { text, every, length, buckets, earlier, standing } = index
  const last = Math.min(words.length - every - length + 1, PROBE)
  standAt(index, words, last + every)
  const found: number[] = []
  const first = rarestOffset(index, last)
  for (let offset = first; offset < first + every; offset++) {
    let piece = buckets[standing[offset] ?? 0] ?? -1
    for (; piece >= 0; piece = earlier[piece] ?? -1) {
      const start = piece * every - offset
      if (start >= 0 && text.startsWith(words, start)) found.push(start)
    }
  }
  const starts: number[] = []
  for (const start of found.sort((a, b) => a - b))
    if (start >= (starts.at(-1) ?? -Infinity) + words.length) starts.push(start)
  return starts
}
