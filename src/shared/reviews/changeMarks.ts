// What the changes view draws on a page: how it differs from an earlier text of itself.

import { alignedStretches } from './text/align'
import { PARAGRAPH_BREAK } from './text/lines'
import type { TextBlock } from './text/locate'
import { wordDiff } from './text/wordDiff'

/** `block` and `gone` are whole paragraphs that came and went, `para` and `unpara` paragraph breaks. */
export type ChangeMark = (
  | { kind: 'ins' | 'block'; from: number; to: number }
  | { kind: 'del' | 'gone'; at: number; text: string }
  | { kind: 'para' | 'unpara'; at: number }
) & {
  /** Without it, the change is the viewer's own. */
  who?: 'author'
}

export function markMoved(mark: ChangeMark, move: (position: number) => number): ChangeMark {
  return 'at' in mark ? { ...mark, at: move(mark.at) } : { ...mark, from: move(mark.from), to: move(mark.to) }
}

/** Leave Notes out on both sides. `docEnd` is where paragraphs cut from the page's end are shown. */
export function changeMarks(now: readonly TextBlock[], earlierTexts: readonly string[], docEnd: number): ChangeMark[] {
  const earlier = earlierTexts.flatMap((text) => text.trim() || [])
  const blocks = now.filter(({ text }) => text.trim())
  const texts = blocks.map(({ text }) => text.trim())
  return alignedStretches(earlier, texts).flatMap(({ kind, gone, came }) => {
    if (kind === 'same') return []
    if (kind === 'changed') return changeMarksInParagraphs(earlier.slice(...gone), blocks.slice(...came))
    const next = blocks[came[0]]
    const at = next ? next.pos - 1 : docEnd
    return [
      ...earlier.slice(...gone).map((text): ChangeMark => ({ kind: 'gone', at, text })),
      ...blocks
        .slice(...came)
        .map((block): ChangeMark => ({ kind: 'block', from: block.pos - 1, to: endOf(block) + 1 })),
    ]
  })
}

function endOf({ pos, text }: TextBlock): number {
  return pos + text.length
}

function changeMarksInParagraphs(earlier: string[], blocks: TextBlock[]): ChangeMark[] {
  // Each block's words by their offsets in the joined text, and the shift from an offset to a position.
  let offset = 0
  const pieces = blocks.map((block) => {
    const text = block.text.trim()
    const start = offset
    offset += text.length + PARAGRAPH_BREAK.length
    const shift = endOf(block) - block.text.trimStart().length - start
    return { block, text, start, end: start + text.length, shift }
  })
  const last = pieces.at(-1)
  if (!last) return []
  const joined = pieces.map(({ text }) => text).join(PARAGRAPH_BREAK)
  // Where paragraphs were split or joined, the spaces that came or went with the break are noise.
  const single = earlier.length === 1 && blocks.length === 1
  const shows = (text: string) => (single ? text : text.trim()) !== ''

  const marks: ChangeMark[] = []
  let index = 0
  for (const { type, text } of wordDiff(earlier.join(PARAGRAPH_BREAK), joined)) {
    if (type === 'del') {
      const piece = pieces.find(({ end }) => index < end)
      const at = piece ? Math.max(index, piece.start) + piece.shift : endOf(last.block)
      for (const part of text.split(/(\n+)/)) {
        if (part.startsWith('\n')) marks.push({ kind: 'unpara', at })
        else if (shows(part)) marks.push({ kind: 'del', at, text: part })
      }
      continue
    }
    const stop = index + text.length
    for (const piece of type === 'ins' ? pieces : []) {
      const from = Math.max(index, piece.start)
      const to = Math.min(stop, piece.end)
      if (shows(joined.slice(from, to))) marks.push({ kind: 'ins', from: from + piece.shift, to: to + piece.shift })
      if (index <= piece.end && piece.end < stop) marks.push({ kind: 'para', at: endOf(piece.block) })
    }
    index = stop
  }
  return marks
}

/** Leaves the author's changes. Against an earlier version, the page differs by the viewer's own as well. */
export function withoutMine(marks: readonly ChangeMark[], mine: readonly ChangeMark[]): ChangeMark[] {
  return marks.flatMap((mark) => mine.filter((own) => meet(mark, own)).reduce(cutOut, [mark]))
}

function meet(mark: ChangeMark, own: ChangeMark): boolean {
  if ('from' in mark) return 'from' in own && own.from < mark.to && mark.from < own.to
  return 'at' in own && own.kind === mark.kind && own.at === mark.at
}

function cutOut(marks: ChangeMark[], own: ChangeMark): ChangeMark[] {
  return marks.flatMap((mark): ChangeMark[] => {
    if ('from' in mark && 'from' in own) {
      const rest = [
        { ...mark, to: Math.min(mark.to, own.from) },
        { ...mark, from: Math.max(mark.from, own.to) },
      ].filter(({ from, to }) => from < to)
      return mark.kind === 'block' && rest.length > 0 ? [mark] : rest
    }
    if (!('text' in mark && 'text' in own)) return []
    const text = mark.text.replace(own.text, '')
    return text.trim() ? [{ ...mark, text }] : []
  })
}
