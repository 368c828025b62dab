// Where the words of a suggested edit stand on a page.

/** A node with inline content. `text` has one character for each position, so inline objects are `OBJECT`. */
export interface TextBlock {
  /** Where its content starts. */
  readonly pos: number
  readonly text: string
}

export const OBJECT = '\ufffc'

export interface FindPlace {
  from: number
  to: number
  /** The page's own text there, with one line feed for each position between two blocks. */
  original: string
}

export type FindResult =
  { status: 'placed'; at: FindPlace } | { status: 'ambiguous'; each?: FindPlace[] } | { status: 'not_found' }

interface Normalized {
  text: string
  /** For each character of `text`, its index in the input. */
  map: number[]
}

/** The form in which a text is compared loosely: no emphasis markers, straight quotes, single spaces. */
export function normalizedText(input: string): Normalized {
  const chars: string[] = []
  const map: number[] = []
  for (let index = 0; index < input.length; index++) {
    let char = input.charAt(index)
    if (char === '*' || char === '`') continue
    if ('‘’‛′'.includes(char)) char = "'"
    else if ('“”‟″'.includes(char)) char = '"'
    else if (/\s/.test(char)) char = ' '
    if (char === ' ' && chars.at(-1) === ' ') continue
    chars.push(char)
    map.push(index)
  }
  return { text: chars.join(''), map }
}

export function locateFind(blocks: readonly TextBlock[], find: string): FindResult {
  const places = findPlaces(blocks, find)
  // Places across paragraphs may overlap, so they cannot be shared out among edits.
  const spanning = places.some(({ original }) => original.trim().includes('\n'))
  return places.length > 1 && !spanning ? { status: 'ambiguous', each: places } : resultOf(places)
}

/** For an edit that changes a style: the whole paragraph that holds the words. */
export function locateParagraph(blocks: readonly TextBlock[], find: string): FindResult {
  const words = withoutHeadingMarker(blocks, find).trim()
  const loose = looseText(words)
  const holding = blocks.filter(
    (block) => (words && block.text.includes(words)) || (loose && normalizedBlock(block).text.includes(loose)),
  )
  return resultOf(holding.map((block) => placeIn(block, 0, block.text.length)))
}

/** Every place of a text in document order: across paragraphs, else as written, else loosely. */
export function findPlaces(blocks: readonly TextBlock[], marked: string): FindPlace[] {
  const find = withoutHeadingMarker(blocks, marked)
  const lines = find.split('\n').flatMap((line) => line.trim() || [])
  const spanning = locateMultiParagraph(blocks, lines)
  if (spanning.length > 0) return spanning

  const exact = blocks.flatMap((block) =>
    occurrences(block.text, find).map((start) => placeIn(block, start, start + find.length)),
  )
  // The loose search would overlook a scene break, and so find the words on one side of it alone.
  if (exact.length > 0 || lines.some((line) => !looseText(line))) return exact

  const loose = looseText(find)
  return blocks.flatMap((block) => {
    const { text, map } = normalizedBlock(block)
    return occurrences(text, loose).map((at) => placeIn(block, map[at] ?? 0, (map[at + loose.length - 1] ?? 0) + 1))
  })
}

function resultOf([at, second]: FindPlace[]): FindResult {
  if (!at) return { status: 'not_found' }
  return second ? { status: 'ambiguous' } : { status: 'placed', at }
}

/** A find may be quoted from Markdown. The marker stays when it is part of the page's own words. */
function withoutHeadingMarker(blocks: readonly TextBlock[], find: string): string {
  const bare = find.replace(/^#{1,6}\s+/, '')
  const [firstLine = ''] = find.split('\n', 1)
  return bare !== find && blocks.some(({ text }) => text.includes(firstLine)) ? find : bare
}

function looseText(text: string): string {
  return normalizedText(text).text.trim()
}

// A review searches the same blocks hundreds of times.
const normalizedBlocks = new WeakMap<TextBlock, Normalized>()

function normalizedBlock(block: TextBlock): Normalized {
  const normalized = normalizedBlocks.get(block) ?? normalizedText(block.text)
  normalizedBlocks.set(block, normalized)
  return normalized
}

function occurrences(text: string, words: string): number[] {
  const starts: number[] = []
  if (words) for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, at + words.length)) starts.push(at)
  return starts
}

function placeIn({ pos, text }: TextBlock, start: number, end: number): FindPlace {
  return { from: pos + start, to: pos + end, original: text.slice(start, end) }
}

/** The first line must end a block, the middle ones fill the next blocks, and the last one start the block after. */
function locateMultiParagraph(blocks: readonly TextBlock[], texts: string[]): FindPlace[] {
  const [first, ...middle] = texts.map((text) => ({ text, loose: looseText(text) }))
  const last = middle.pop()
  if (!first || !last) return []
  const places: FindPlace[] = []
  for (const [index, block] of blocks.entries()) {
    const start = startOfEnding(block, first)
    const lastBlock = blocks[index + texts.length - 1]
    if (start === undefined || !lastBlock) continue
    const end = endOfBeginning(lastBlock, last)
    if (end === undefined || !middle.every((line, k) => fills(blocks[index + 1 + k], line))) continue
    const from = block.pos + start
    let text = ''
    for (const next of blocks.slice(index, index + texts.length))
      text = text.padEnd(next.pos - block.pos, '\n') + next.text
    places.push({ from, to: lastBlock.pos + end, original: text.slice(start, lastBlock.pos + end - block.pos) })
  }
  return places
}

/** Stars that stand alone, as in `* * *`, match only as written, and are never skipped at a block's edge. */
interface Line {
  text: string
  loose: string
}

function startOfEnding(block: TextBlock, line: Line): number | undefined {
  const written = block.text.trimEnd()
  if (written.endsWith(line.text)) return written.length - line.text.length
  if (/\s\*+$/.test(written)) return undefined
  const { text, map } = normalizedBlock(block)
  const loose = text.trimEnd()
  return line.loose && loose.endsWith(line.loose) ? map[loose.length - line.loose.length] : undefined
}

function endOfBeginning(block: TextBlock, line: Line): number | undefined {
  const written = block.text.trimStart()
  if (written.startsWith(line.text)) return block.text.length - written.length + line.text.length
  if (/^\*+\s/.test(written)) return undefined
  const { text, map } = normalizedBlock(block)
  const lead = text.startsWith(' ') ? 1 : 0
  return line.loose && text.startsWith(line.loose, lead) ? (map[lead + line.loose.length - 1] ?? 0) + 1 : undefined
}

function fills(block: TextBlock | undefined, line: Line): boolean {
  if (!block) return false
  return line.loose ? normalizedBlock(block).text.trim() === line.loose : block.text.trim() === line.text
}
