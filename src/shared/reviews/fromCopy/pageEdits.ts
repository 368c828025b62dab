// Turns the difference between a page as it was sent and as the editor left it into suggested edits.

import { halfMoveSaid, placeAfter, plainLine, saidWhole, YOUR_EDITOR } from '../byHand'
import { halfMoves } from '../merge/movedTogether'
import type { ReviewDraft } from '../review'
import { linesBrought } from '../text/lines'
import { blocksOf } from '../text/locate'
import { editSpans } from './editSpans'
import { keyOf, keysOf, type PageParagraph, type Step, stepsBetween } from './pageSteps'
import { newNotes, reasonsOf, remarkFind } from './remarks'
import { type SentText, spansAsEdits } from './spansAsEdits'
import { type ShapedPage, withTablesOf } from './tableRows'

type PageEdits = Pick<ReviewDraft, 'edits' | 'notPlaceable'>

interface CopyEdits extends PageEdits {
  /** New paragraphs that only the author can put on the page. */
  byHand: string[]
}

interface SentPage extends SentText {
  name: string
  tables: ShapedPage
}

export function pageEditsFromCopy(
  page: string,
  base: PageParagraph[],
  returned: PageParagraph[],
  sender = YOUR_EDITOR,
): CopyEdits {
  const was = withoutNotes(base)
  const tables = withTablesOf(was, returned, page, sender)
  const sent = { name: page, paragraphs: was, blocks: blocksOf(textsOf(was)), sender, tables }
  const now = withoutNotes(tables.paragraphs)
  const steps = stepsTo(sent, now)
  const { blocks } = sent
  const result = proseEdits(sent, now, steps)
  result.notPlaceable.push(...tables.told)
  for (const { text, about } of newNotes(base, tables.paragraphs, steps)) {
    const find = remarkFind(blocks, about)
    if (!find) result.notPlaceable.push(...saidWhole(`On “${page}”, a remark from ${sender}`, text))
    else for (const reason of reasonsOf(text)) result.edits.push({ page, find, replace: find, reason, comment: true })
  }
  return result
}

/** A row or table that the editor has removed goes as one, and no other words come in its place. */
function stepsTo({ paragraphs, tables }: SentPage, now: PageParagraph[]): Step[] {
  const gone = new Set(tables.gone.flat())
  if (gone.size === 0) return stepsBetween(paragraphs, now)
  const staying = [...paragraphs.keys()].filter((index) => !gone.has(paragraphs[index] as PageParagraph))
  const steps = stepsBetween(
    staying.map((index) => paragraphs[index] as PageParagraph),
    now,
  ).map((step): Step => {
    const [start, end] = step.gone
    const behind = (staying[end - 1] ?? -1) + 1
    const first = staying[start] ?? paragraphs.length
    if (start < end) return { ...step, gone: [first, behind] }
    return { ...step, gone: step.leads ? [first, first] : [behind, behind] }
  })
  for (const cut of tables.gone) {
    const start = paragraphs.indexOf(cut[0] as PageParagraph)
    const next = steps.findIndex((step) => step.gone[1] > start)
    const index = next < 0 ? steps.length : next
    // What was joined across it takes it along.
    if ((steps[index]?.gone[0] ?? start) < start) continue
    const at = steps[index]?.came[0] ?? now.length
    steps.splice(index, 0, { kind: 'cut', gone: [start, start + cut.length], came: [at, at] })
  }
  return steps
}

/** Where a moved paragraph cannot be put, it stays where it was: cut there alone, it would be lost. */
function proseEdits(sent: SentPage, now: PageParagraph[], steps: Step[], rounds = 5): CopyEdits {
  const { name, paragraphs: was, sender } = sent
  const { unplaced, ...result } = editsOfSteps(sent, now, steps)
  const removed = new Set(sent.tables.gone.flat())
  const others = steps.filter(({ kind, gone }) => kind !== 'cut' || !removed.has(was[gone[0]] as PageParagraph))
  const cut = new Set(
    others.flatMap(({ gone, came }) => {
      const current = keysOf(now.slice(...came))
      return keysOf(was.slice(...gone)).filter((key) => !current.includes(key))
    }),
  )
  const moved = unplaced.filter(({ text }) => cut.has(text))
  if (moved.length === 0 || rounds === 0)
    return withoutHalfMoves(sent, result, [...unplaced.map(({ text }) => text), ...sent.tables.added])
  const isMoved = (paragraph: PageParagraph) => moved.some(({ text }) => text === keyOf(paragraph))
  const left = others.flatMap(({ gone, came }) => {
    const [old, current] = [was.slice(...gone), now.slice(...came)]
    if (old.length === 0) return current.filter((paragraph) => !isMoved(paragraph))
    return [...old.filter((paragraph) => isMoved(paragraph) && !keysOf(current).includes(keyOf(paragraph))), ...current]
  })
  const bordered = withBorders(now, left)
  const { edits, notPlaceable, byHand } = proseEdits(sent, bordered, stepsTo(sent, bordered), rounds - 1)
  const told = moved.map(
    ({ text, where }) => `On “${name}”, ${where}, ${sender} put a paragraph that stood elsewhere: “${plainLine(text)}”`,
  )
  return { edits, notPlaceable: [...notPlaceable, ...told], byHand }
}

/** Where paragraphs of the page are not among those `left`, the next one has the borders before them. */
function withBorders(page: PageParagraph[], left: PageParagraph[]): PageParagraph[] {
  const stays = new Set(left)
  const bordered = new Map<PageParagraph, PageParagraph>()
  let [apart, walled] = [false, false]
  for (const paragraph of page) {
    apart ||= !!paragraph.apart
    walled ||= !!paragraph.walled
    if (!stays.has(paragraph)) continue
    bordered.set(paragraph, { ...paragraph, apart, walled })
    ;[apart, walled] = [false, false]
  }
  return left.map((paragraph) => bordered.get(paragraph) ?? paragraph)
}

/** An edit whose words went into a paragraph that cannot be put on the page would lose them. */
function withoutHalfMoves(
  { name, sender }: SentPage,
  { edits, notPlaceable }: PageEdits,
  unplaced: string[],
): CopyEdits {
  if (unplaced.length === 0) return { edits, notPlaceable, byHand: [] }
  const halves = halfMoves(
    edits,
    unplaced.map((replace) => ({ find: '', replace })),
  )
  const half = edits.filter((edit) => halves.has(edit))
  return {
    edits: edits.filter((edit) => !halves.has(edit)),
    notPlaceable: [...notPlaceable, ...half.flatMap((edit) => halfMoveSaid(name, edit, sender))],
    // What those bring from other pages would be lost if it were cut there.
    byHand: [...unplaced, ...half.flatMap(linesBrought)],
  }
}

/** A new paragraph that nothing can be tied to, or that has no words to travel. */
interface Unplaced {
  /** Or, if it has no words, what it holds. */
  text: string
  where: string
}

function editsOfSteps(sent: SentPage, now: PageParagraph[], steps: Step[]): PageEdits & { unplaced: Unplaced[] } {
  const { name: page, paragraphs, sender } = sent
  const { editOf, fitOf } = spansAsEdits(sent, now, steps)
  const result = { edits: [] as PageEdits['edits'], notPlaceable: [] as string[], unplaced: [] as Unplaced[] }
  for (const span of editSpans(steps, now, fitOf)) {
    const { find, wanted, replace, reason } = editOf(span)
    const line = replace ? undefined : paragraphs[steps[span.made[0]]?.gone[0] ?? -1]?.holds
    if (line && !fitOf(span)) {
      result.notPlaceable.push(`On “${page}”, ${sender} cut the line “${line}”.`)
      continue
    }
    for (const { came } of steps.slice(...span.made))
      for (let index = came[0]; index < came[1]; index++) {
        const paragraph = now[index]
        if (!paragraph || (find && (!paragraph.holds || replace === wanted))) continue
        const where = placeAfter(now[index - 1]?.text)
        const text = keyOf(paragraph)
        result.unplaced.push({ text, where })
        const said = `On “${page}”, ${where}, ${sender} added a paragraph`
        if (!find) result.notPlaceable.push(...saidWhole(said, plainLine(text), `On “${page}”, this goes on`))
      }
    if (find && replace !== find) result.edits.push({ page, find, replace, reason })
  }
  return result
}

function withoutNotes(paragraphs: PageParagraph[]): PageParagraph[] {
  return paragraphs.filter(({ note }) => !note)
}

function textsOf(paragraphs: readonly { text: string }[]): string[] {
  return paragraphs.map(({ text }) => text)
}
