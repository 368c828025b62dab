// The cuts and insertions that turn a passage into its replacement.

import { alignedStretches } from './align'
import { commonEnds } from './lcs'
import { BREAK, type Change, linesOf, PARAGRAPH_BREAK } from './lines'
import { OBJECT, OBJECT_AT_SIGN } from './locate'
import { type DiffPart, wordDiff, wordTokens } from './wordDiff'

/** `from` and `to` are offsets in the original. Paragraph breaks in `gone` and `insert` are `PARAGRAPH_BREAK`. */
export interface TextEdit {
  from: number
  to: number
  gone: string
  insert: string
}

/**
 * In order. Paragraphs are aligned before words are, so that one that is added or cut whole is an edit of its own and
 * its neighbours keep their formatting. An `OBJECT` that is left in an `insert` is new, and cannot be made.
 */
export function suggestionEdits(original: string, replace: string, { inCells = false } = {}): TextEdit[] {
  const [before, after] = [original.split(BREAK), replace.split(BREAK)]
  const edits: TextEdit[] = []
  let at = 0
  // A figure that has gone to the next cell of its table has left none behind, and takes none along.
  const isOneForOne = inCells && before.length === after.length
  for (const diff of isOneForOne ? lineDiffs(before, after) : paragraphDiffs(before, after)) {
    let gone = ''
    for (const [index, { type, text }] of diff.entries()) {
      if (type === 'del' && diff[index + 1]?.type === 'ins') gone = text
      else if (type === 'del') edits.push({ from: at, to: at + text.length, gone: text, insert: '' })
      else if (type === 'ins') edits.push(...aroundObjects(at - gone.length, gone, text))
      if (type === 'ins') gone = ''
      else at += text.length
    }
  }
  if (before.length === 1) return edits
  const offsetOf = offsetsIn(original)
  return edits.map((edit) => ({ ...edit, from: offsetOf(edit.from), to: offsetOf(edit.to) }))
}

/** The text once they are made. */
export const withEditsMade = (text: string, edits: readonly TextEdit[]) =>
  edits.reduceRight((made, { from, to, insert }) => made.slice(0, from) + insert + made.slice(to), text)

/** A space for each object, but none where it stands beside one or at a sign. */
export function asWords(text: string): string {
  return text
    .replace(OBJECT_AT_SIGN, '')
    .replace(/(^|\s)(?:\ufffc[^\S\n]?)+|\ufffc+(?=[\s—]|$)/g, '$1')
    .replaceAll(OBJECT, ' ')
}

const KNOWN_OBJECT = '\0'

/** The replacement as it will stand once accepted: only text travels, so a new line break or field is a space. */
export function withoutNewObjects(original: string, replace: string): string {
  if (!replace.includes(OBJECT)) return replace
  const edits = suggestionEdits(original, replace)
  if (!edits.some(({ insert }) => insert.includes(OBJECT))) return replace
  const known = original.replaceAll(OBJECT, KNOWN_OBJECT)
  const words = asWords(withoutParting(known, withEditsMade(known, edits))).replaceAll(KNOWN_OBJECT, OBJECT)
  return linesOf(words).join(PARAGRAPH_BREAK)
}

/** What touches in the original still does where a picture has come into a word, or a footnote's mark before a sign. */
function withoutParting(original: string, made: string): string {
  const all = wordTokens(original)
  const touching = new Set(all.flatMap((token, index) => [token, token + all[index + 1]]))
  // "In to" is not "into", though the line may have both.
  for (const [index, token] of all.entries())
    if (!token.trim() || token === KNOWN_OBJECT) touching.delete(`${all[index - 1]}${all[index + 1]}`)
  const pieces = made.split(/([^\S\n]?\ufffc(?:[^\S\n]|\ufffc)*)/)
  const tokens = pieces.map(wordTokens)
  function parts(index: number): boolean {
    const last = tokens[index - 1]?.at(-1) ?? ''
    const [whole] = wordTokens(last + pieces[index + 1])
    return touching.has(whole && whole !== last ? whole : `${last}${tokens[index + 1]?.[0]}`)
  }
  return pieces.filter((_, index) => index % 2 === 0 || !parts(index)).join('')
}

/** The replacement with every object where the original has it. */
export function withOldObjects({ find, replace }: Change): string {
  const edits = suggestionEdits(find, asWords(replace)).map((edit) => {
    const isSpaced = !find[edit.from - 1]?.trim()
    return edit.gone.includes(OBJECT) ? { ...edit, insert: besideObjects(edit, isSpaced) } : edit
  })
  const kept = linesOf(withEditsMade(find, edits)).join(PARAGRAPH_BREAK)
  // Where much has changed places, they could be taken for new ones.
  return withoutNewObjects(find, kept) === kept ? kept : replace
}

/** What an edit puts in, beside the objects among the words that it takes out. */
function besideObjects({ gone, insert }: TextEdit, isSpaced: boolean): string {
  const objects = gone.replace(/\s?[^\s\ufffc]+/g, '')
  // A break that goes must not stay with them.
  if (gone.includes('\n') && !insert.includes('\n')) return objects.replace(/\s*\n\s*/g, '') + insert
  if (/^[^\S\n]*$/.test(insert)) return /^\s/.test(gone) ? objects : objects.trimStart()
  if (gone.startsWith(OBJECT)) return objects.trimEnd() + (isSpaced ? ' ' : '') + insert
  return insert.replace(/[^\S\n]+$/, '') + objects
}

function lineDiffs(before: string[], after: string[], between = PARAGRAPH_BREAK): DiffPart[][] {
  return before.map((line, index) => [
    ...(index > 0 ? [{ type: 'same', text: between } as const] : []),
    ...wordDiff(line, after[index] ?? ''),
  ])
}

/** Other objects have a space or a sign beside them. */
export const LINE_BREAK = /(?<=\S)\ufffc(?=["“‘(]?[\p{L}\p{N}])/u

const verseLines = (text: string) => text.split(LINE_BREAK)

/** No line break can go elsewhere. Where a verse has as many as before, its lines do. */
function diffInVerse(before: string, after: string): DiffPart[] {
  const diff = wordDiff(before, after)
  if (!diff.some(({ type, text }) => type === 'ins' && text.includes(OBJECT))) return diff
  const [was, now] = [verseLines(before), verseLines(after)]
  const isVerse = was.length === now.length && ![...was, ...now].some((line) => line.includes(OBJECT))
  return isVerse ? lineDiffs(was, now, OBJECT).flat() : diff
}

/** Where all that is new stands between the sentences of one paragraph. */
function partedLine(before: string[], after: string[]): DiffPart[][] | undefined {
  const { head, tail } = commonEnds(before, after)
  const [first, ...come] = after.slice(head, after.length - tail)
  const last = come.pop()
  // Not every script has spaces between sentences.
  const gap = [' ', ''].find((space) => before[head] === `${first}${space}${last}`)
  if (before.length - tail !== head + 1 || come.length === 0 || gap === undefined) return undefined
  const joined = (paragraphs: (string | undefined)[]) => paragraphs.join(PARAGRAPH_BREAK)
  return [
    [
      { type: 'same', text: joined([...before.slice(0, head), first]) },
      { type: 'del', text: gap },
      { type: 'ins', text: joined(['', ...come, '']) },
      { type: 'same', text: joined([last, ...before.slice(head + 1)]) },
    ],
  ]
}

/**
 * Whether the first words of a paragraph have gone to the end of the one before. Those that go the other way move: they
 * take the look of their new paragraph, and pass what stands between the two.
 */
function hasLaterBorder(before: string[], after: string[]): boolean {
  const isLonger = (after[0] ?? '').length > (before[0] ?? '').length
  return before.length === 2 && after.length === 2 && isLonger && before.join(' ') === after.join(' ')
}

function paragraphDiffs(before: string[], after: string[]): DiffPart[][] {
  const joined = (paragraphs: string[]) => paragraphs.join(PARAGRAPH_BREAK)
  if ((before.length === 1 && after.length === 1) || !joined(after) || hasLaterBorder(before, after))
    return [diffInVerse(joined(before), joined(after))]
  const parted = partedLine(before, after)
  if (parted) return parted
  return alignedStretches(before, after).flatMap(({ gone, came }): DiffPart[][] => {
    const [was, now] = [before.slice(...gone), after.slice(...came)]
    // The break before each side's paragraphs, unless they are its first.
    const wasBreak = was.length > 0 && gone[0] > 0 ? PARAGRAPH_BREAK : ''
    const nowBreak = now.length > 0 && came[0] > 0 ? PARAGRAPH_BREAK : ''
    if (was.length > 0 && now.length > 0)
      return [wasBreak && nowBreak ? [{ type: 'same', text: wasBreak }] : [], diffInVerse(joined(was), joined(now))]
    // What comes or goes at the very start takes the break after it.
    const text = joined([...was, ...now])
    const lead = wasBreak || nowBreak
    return [[{ type: was.length > 0 ? 'del' : 'ins', text: lead ? lead + text : text + PARAGRAPH_BREAK }]]
  })
}

/** A rewritten passage keeps its line breaks and fields: each object in the new words is the next one of the old. */
function aroundObjects(start: number, old: string, words: string): TextEdit[] {
  const [was, now] = [old.split(OBJECT), words.split(OBJECT)]
  const last = Math.min(was.length, now.length) - 1
  const piece = (pieces: string[], index: number) =>
    pieces.slice(index, index < last ? index + 1 : undefined).join(OBJECT)
  const edits: TextEdit[] = []
  for (let index = 0, from = start; index <= last; index++) {
    const [gone, insert] = [piece(was, index), piece(now, index)]
    if (gone !== insert) edits.push({ from, to: from + gone.length, gone, insert })
    from += gone.length + OBJECT.length
  }
  return edits
}

/** Maps an offset in the text with its breaks written as `PARAGRAPH_BREAK` to the text as it is. */
function offsetsIn(text: string): (offset: number) => number {
  let shift = 0
  const breaks = [...text.matchAll(BREAK)].map(({ 0: { length }, index }) => {
    const end = index - shift + PARAGRAPH_BREAK.length
    shift += length - PARAGRAPH_BREAK.length
    return { end, shift }
  })
  return (offset) => offset + (breaks.findLast(({ end }) => end <= offset)?.shift ?? 0)
}
