// Turns the difference between a page as it was sent and as the editor left it into suggested edits.

import { type AlignedRun, gapsBetweenAnchors, PARAGRAPH_BREAK, runsOfGap } from './align'
import { findPlaces, OBJECT, type TextBlock } from './locate'
import { placeEdits } from './placeEdits'
import { clipText, type SuggestedEdit } from './review'
import { wordDiff } from './wordDiff'

export interface PageParagraph {
  /** Trimmed and not empty, with `OBJECT` for each inline object. */
  text: string
  note?: boolean
  /** A picture, page break or rule stands before it. */
  apart?: boolean
}

type DraftEdit = Omit<SuggestedEdit, 'id'>

export interface PageEdits {
  edits: DraftEdit[]
  notPlaceable: string[]
}

/** Base paragraphs and what replaces them. `added` are the indexes of those returned paragraphs that are new. */
interface Change {
  find: string[]
  replace: string[]
  added: number[]
}

const MAX_CONTEXT = 3

export function pageEditsFromCopy(page: string, base: PageParagraph[], returned: PageParagraph[]): PageEdits {
  const blocks = blocksOf(base.map(({ text }) => text))
  const { changes, unplaced, standsFor } = compare(base, returned, blocks)
  const edits = changes.map(({ find, replace }) => ({
    page,
    find: find.join(PARAGRAPH_BREAK),
    replace: replace.join(PARAGRAPH_BREAK),
    reason: replace.length > 0 ? '' : 'Cut by your editor.',
  }))

  const result: PageEdits = { edits: [], notPlaceable: [] }
  for (const [index, edit] of edits.entries()) {
    const added = changes[index]?.added ?? []
    // A paragraph added beside its twin would be taken for a change that is already made, and be lost unsaid.
    if (added.length > 0 && placeEdits(blocks, [edit])[0]?.status === 'accepted') {
      unplaced.push(...added)
      continue
    }
    const replace = withoutNewObjects(edit)
    if (replace !== edit.find) result.edits.push({ ...edit, replace })
    if (replace !== edit.replace) result.notPlaceable.push(newObjectSentence(page, edit.replace))
  }

  const texts = proseOf(returned).map(({ text }) => quoted(text))
  for (const index of unplaced.sort((a, b) => a - b)) {
    const before = texts[index - 1]
    const where = before === undefined ? 'at the start' : `after “${clipText(before, 60)}”`
    result.notPlaceable.push(`On “${page}”, ${where}, your editor added a paragraph: “${texts[index]}”`)
  }
  addRemarks(page, base, returned, standsFor, result)
  return result
}

/** The paragraphs as the text blocks of a page that holds nothing else. */
export function blocksOf(texts: readonly string[]): TextBlock[] {
  let end = -1
  return texts.map((text) => {
    const pos = end + 2
    end = pos + text.length
    return { pos, text }
  })
}

function proseOf(paragraphs: PageParagraph[]): PageParagraph[] {
  return paragraphs.filter(({ note }) => !note)
}

function quoted(text: string): string {
  return text.replaceAll(OBJECT, ' ')
}

export function newObjectSentence(page: string, words: string): string {
  return `On “${page}”, your editor added a line break, a field or a picture in “${quoted(clipText(words))}”. It comes as a space; put it in yourself if you want it.`
}

/** Only text travels in a review, so an object that the editor inserted cannot be made again. */
function withoutNewObjects({ find, replace }: DraftEdit): string {
  if (!replace.includes(OBJECT)) return replace
  return wordDiff(find, replace)
    .map(({ type, text }) => (type === 'same' ? text : type === 'ins' ? quoted(text) : ''))
    .join('')
}

/** Indexes count the paragraphs that are no Notes. `blocks` is the base page as a find will be searched in it. */
function compare(basePage: PageParagraph[], returnedPage: PageParagraph[], blocks: TextBlock[]) {
  const baseProse = proseOf(basePage)
  const returnedProse = proseOf(returnedPage)
  const base = baseProse.map(({ text }) => text)
  const returned = returnedProse.map(({ text }) => text)
  const changes: Change[] = []
  const unplaced: number[] = []
  /** For a changed paragraph, the base paragraph that it stands for. */
  const standsFor = new Map<number, string | undefined>()
  /** The change that the next added paragraph joins. */
  let open: Change | undefined
  /** Added paragraphs that go in before the next change or untouched paragraph. */
  let held: number[] = []
  /** The first base paragraph after all that the changes so far touch. */
  let free = 0

  const standsOnce = (texts: string[]) => findPlaces(blocks, texts.join(PARAGRAPH_BREAK)).length === 1

  function change({ gone, came }: AlignedRun) {
    const find = base.slice(...gone)
    open = { find, replace: [...held.flatMap((j) => returned[j] ?? []), ...returned.slice(...came)], added: held }
    changes.push(open)
    held = []
    free = gone[1]
    for (const j of indexesOf(came)) standsFor.set(j, find.at(-1))
  }

  /**
   * Untouched paragraphs up to `end` that stand once. They must not overlap another change, which would hide one of
   * the two, nor span a picture, which accepting would delete.
   */
  function uniqueContext(end: number, least: number): string[] | undefined {
    for (let start = end - 1; start >= Math.max(least, end - MAX_CONTEXT); start--) {
      const run = base.slice(start, end)
      if (standsOnce(run)) return run
      if (baseProse[start]?.apart) break
    }
    return undefined
  }

  /** Shown as changes, two swapped paragraphs would swap back when the review is opened again. */
  function movedAway({ gone, came }: AlignedRun): boolean {
    const find = base.slice(...gone)
    const elsewhere = (j: number) => j < came[0] || j >= came[1]
    return (
      find.some((words) => returned.some((text, j) => elsewhere(j) && text.includes(words))) &&
      find.every((words) => standsOnce([words]))
    )
  }

  for (const gap of gapsBetweenAnchors(base, returned)) {
    const [start, anchor] = gap.gone
    const next = returnedProse[gap.came[1]]
    const least = free

    function cutAndAdd({ gone, came }: AlignedRun, hold = false) {
      for (const i of indexesOf(gone)) {
        changes.push({ find: base.slice(i, i + 1), replace: [], added: [] })
        free = i + 1
      }
      const added = indexesOf(came)
      if (hold || (!open && start === 0)) held.push(...added)
      else if (added.length > 0) {
        const find = open ? undefined : uniqueContext(start, least)
        if (find) {
          open = { find, replace: [...find], added: [] }
          changes.push(open)
          free = Math.max(free, start)
        }
        open?.replace.push(...returned.slice(...came))
        if (open) open.added.push(...added)
        else unplaced.push(...added)
      }
    }

    for (const { unaligned, run } of runsOfGap(base, returned, gap)) {
      const isLast = run.gone[0] === run.gone[1]
      const oneForOne = [unaligned.gone, unaligned.came].every(([from, to]) => to - from === 1)
      // What was typed below a picture belongs to the paragraph that follows, not to the one above the picture.
      const belowPicture = isLast && returnedProse[unaligned.came[0]]?.apart && next && !next.apart
      if (oneForOne && !movedAway(unaligned)) change(unaligned)
      else cutAndAdd(unaligned, belowPicture)
      if (isLast) break
      if (movedAway(run)) cutAndAdd(run)
      else change(run)
    }
    open = undefined
    if (held.length > 0 && next && standsOnce([next.text]))
      change({ gone: [anchor, anchor + 1], came: [gap.came[1], gap.came[1] + 1] })
    unplaced.push(...held.splice(0))
  }
  return { changes, unplaced, standsFor }
}

function indexesOf([start, end]: [number, number]): number[] {
  return Array.from({ length: end - start }, (_, k) => start + k)
}

/** Each new Note becomes a remark on the last paragraph before it that the author's page has too. */
function addRemarks(
  page: string,
  base: PageParagraph[],
  returned: PageParagraph[],
  standsFor: Map<number, string | undefined>,
  result: PageEdits,
) {
  const prose = new Set(proseOf(base).map(({ text }) => text))
  const notes = new Set(base.flatMap(({ text, note }) => (note ? text : [])))
  let [place] = prose
  let index = 0
  for (const { text, note } of returned) {
    if (!note) {
      place = prose.has(text) ? text : (standsFor.get(index) ?? place)
      index++
    } else if (notes.has(text)) continue
    else if (place) result.edits.push({ page, find: place, replace: place, reason: quoted(text), comment: true })
    else result.notPlaceable.push(`On “${page}”, a remark from your editor: “${quoted(text)}”`)
  }
}
