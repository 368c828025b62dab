// Turns the difference between a page as it was sent and as the editor left it into suggested edits.

import { cached } from '../../values'
import {
  halfMoveSaid,
  newObjectSentence,
  placeAfter,
  placesOfObjects,
  plainLine,
  saidWhole,
  YOUR_EDITOR,
} from '../byHand'
import { movesOf } from '../moves/bookMoves'
import { losesOrDoubles } from '../moves/moves'
import { judge, placesOf, wouldBePlaced, wouldBeRepeated } from '../placing/findEdit'
import type { ReviewDraft } from '../review'
import { repeatedIn, type Span } from '../text/align'
import { type Change, linesBrought, PARAGRAPH_BREAK } from '../text/lines'
import { blocksOf, isWordless, LONG_PARAGRAPH, OBJECT, type TextBlock, timesWritten } from '../text/locate'
import { hasMostOf, wordsIn } from '../text/phrases'
import { withoutNewObjects } from '../text/suggestionEdits'
import { type EditSpan, editSpans, FIT, MAX_CONTEXT } from './editSpans'
import { keyOf, keysOf, type PageParagraph, type Step, stepsBetween } from './pageSteps'
import { newNotes, reasonsOf, remarkFind } from './remarks'
import { couldMixCells, type ShapedPage, withTablesOf } from './tableRows'

type PageEdits = Pick<ReviewDraft, 'edits' | 'notPlaceable'>

export interface CopyEdits extends PageEdits {
  /** New paragraphs that only the author can put on the page. */
  byHand: string[]
}

/** The author's page as it was sent. */
interface SentPage {
  name: string
  /** Without Notes. */
  paragraphs: PageParagraph[]
  /** The same, as they are searched. */
  blocks: TextBlock[]
  /** What the sentences for the author call whoever has changed it. */
  sender: string
  /** The edited page, but for a Word file. */
  tables?: ShapedPage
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
  const gone = new Set(tables?.gone.flat())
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
  for (const cut of tables?.gone ?? []) {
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
  const removed = new Set(sent.tables?.gone.flat())
  const others = steps.filter(({ kind, gone }) => kind !== 'cut' || !removed.has(was[gone[0]] as PageParagraph))
  const cut = new Set(
    others.flatMap(({ gone, came }) => {
      const current = keysOf(now.slice(...came))
      return keysOf(was.slice(...gone)).filter((key) => !current.includes(key))
    }),
  )
  const moved = unplaced.filter(({ text }) => cut.has(text))
  if (moved.length === 0 || rounds === 0)
    return withoutHalfMoves(sent, result, [...unplaced.map(({ text }) => text), ...(sent.tables?.added ?? [])])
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
  { name, blocks, sender }: SentPage,
  { edits, notPlaceable }: PageEdits,
  unplaced: string[],
): CopyEdits {
  if (unplaced.length === 0) return { edits, notPlaceable, byHand: [] }
  const added = unplaced.map((text) => ({ find: '', replace: text }))
  const moves = movesOf(blocks, [...edits, ...added], { orLikely: true })
  const halves = new Set(unplaced.flatMap((_, index) => moves.get(edits.length + index) ?? []))
  const isHalf = (_: unknown, index: number) => halves.has(moves.get(index) ?? -1)
  const half = edits.filter(isHalf)
  return {
    edits: edits.filter((edit) => !half.includes(edit)),
    notPlaceable: [...notPlaceable, ...half.flatMap((edit) => halfMoveSaid(name, edit, sender))],
    // What those bring from other pages would be lost if it were cut there.
    byHand: [...unplaced, ...half.flatMap(linesBrought)],
  }
}

/** For a Word file, which tells what became of each paragraph: `wanted` has the new words by index, empty for a cut. */
export function editsOfParagraphs(page: string, blocks: TextBlock[], wanted: ReadonlyMap<number, string>): PageEdits {
  const now: PageParagraph[] = []
  const steps = blocks.map((block, index): Step => {
    const [text, at] = [wanted.get(index) ?? block.text, now.length]
    if (text) now.push({ text })
    const kind = text === block.text ? 'same' : text ? 'change' : 'cut'
    return { kind, gone: [index, index + 1], came: [at, now.length] }
  })
  const sent = { name: page, paragraphs: blocks, blocks, sender: YOUR_EDITOR }
  const { edits, notPlaceable } = editsOfSteps(sent, now, steps)
  return { edits, notPlaceable }
}

/** A new paragraph that nothing can be tied to, or that has no words to travel. */
interface Unplaced {
  /** Or, if it has no words, what it holds. */
  text: string
  where: string
}

/** What the spans of these steps are as edits, and how well each can be placed. */
function spansAsEdits({ paragraphs, blocks, sender }: SentPage, now: PageParagraph[], steps: Step[]) {
  const [was, texts] = [textsOf(blocks), textsOf(now)]
  const pages = { was: blocks, now: blocksOf(texts) }
  const [stoodBefore, stillThere] = [new Set(was), new Set(texts)]
  const repeated = new Set([...repeatedIn(was), ...repeatedIn(texts)])
  const stayed = new Set(steps.flatMap(({ kind, gone }) => (kind === 'same' ? was.slice(...gone) : [])))
  const isElsewhere = (text: string) => stillThere.has(text) && !stayed.has(text)
  const moved = new Set(steps.filter(({ kind, gone }) => kind === 'cut' && was.slice(...gone).every(isElsewhere)))
  let lineWords: string[][] | undefined

  const gone = (...range: Span) => steps.slice(...range).flatMap((step) => was.slice(...step.gone))
  const came = (...range: Span) => steps.slice(...range).flatMap((step) => texts.slice(...step.came))

  function editOf({ quoted: [start, end], made }: EditSpan) {
    const covered = steps.slice(...made)
    const find = gone(start, end).join(PARAGRAPH_BREAK)
    const wanted = [...gone(start, made[0]), ...came(...made), ...gone(made[1], end)].join(PARAGRAPH_BREAK)
    const reason = covered.every(({ kind }) => kind === 'cut' || kind === 'same') ? `Cut by ${sender}.` : ''
    return { find, wanted, replace: withoutNewObjects(find, wanted), reason }
  }

  /** No two steps that one edit quotes have the same. */
  const fourthOf = (index: number) => `${index % (MAX_CONTEXT + 1)}`
  /** The page on which these are made. Edits far from each other share one, for one each would take minutes. */
  const pageWith = cached((fourths: string) =>
    blocksOf(steps.flatMap((_, index) => (fourths.includes(fourthOf(index)) ? came : gone)(index, index + 1))),
  )

  /** Whether it has its place also once the neighbours that it quotes have changed, and moves no words from or to them. */
  function canStandAlone({ quoted: [start, end], made }: EditSpan, edit: Change): boolean {
    if (start === made[0] && end === made[1]) return true
    // It would not find itself without a paragraph that it quotes.
    const isGone = ({ kind, gone }: Step) => kind === 'cut' && !repeated.has(was[gone[0]] ?? '')
    if (steps.slice(start, made[0]).some(isGone) || steps.slice(made[1], end).some(isGone)) return false
    const all = editOf({ quoted: [start, end], made: [start, end] })
    if (losesOrDoubles([{ edit: all, own: edit }])) return false
    const near = [...came(start, made[0]), ...gone(...made), ...came(made[1], end)]
    const fourths = steps.slice(start, end).map((_, index) => fourthOf(start + index))
    const beside = fourths.toSpliced(made[0] - start, 1).sort()
    const found = judge(placesOf(pageWith(beside.join('')), edit))
    const isThere = found.status === 'placed' && found.at.original === near.join(PARAGRAPH_BREAK)
    return isThere && found.replace === all.replace
  }

  /** None also if it is not better than the `best` so far. */
  function fitOf(span: EditSpan, best = FIT.none): number {
    const edit = editOf(span)
    if (!wouldBePlaced(pages.was, edit) || couldCutTwin(edit)) return FIT.none
    if (couldMixCells(steps.slice(...span.made), paragraphs, edit.find, edit.replace)) return FIT.none
    const changed = steps.slice(...span.made).filter(({ kind }) => kind === 'cut' || kind === 'change')
    const moving = changed.filter((step) => moved.has(step)).length
    const isMove = moving > 0 && moving === changed.length
    const most = moving > 0 && !isMove ? FIT.moved : standsApart(edit) ? FIT.distinct : FIT.idempotent
    if (most <= best || !canStandAlone(span, edit)) return FIT.none
    return isRepeatable(span, edit) ? (isMove ? FIT.moved : FIT.placed) : most
  }

  function standsApart({ find, replace, reason }: ReturnType<typeof editOf>): boolean {
    // A long paragraph stands there only if the editor has copied it.
    const times = replace.length < LONG_PARAGRAPH ? timesWritten(pages.was, replace) : Number(stoodBefore.has(replace))
    const standsElsewhere = !reason && times > (find.includes(replace) ? 1 : 0)
    return !standsElsewhere && !beginsOther(find)
  }

  /**
   * Once the author has cut "He coughed.", she would seem to have gone on with it in "He coughed again, and left.", and to
   * have given a speech to somebody else.
   */
  function beginsOther(find: string): boolean {
    if (find.length >= LONG_PARAGRAPH || isWordless(find)) return false
    const words = wordsIn(find)
    const first = words.slice(0, Math.max(3, words.length - 1))
    lineWords ??= was.map(wordsIn)
    return lineWords.filter((line) => first.every((word, k) => word === line[k])).length > 1
  }

  function isRepeatable({ quoted: [start, end] }: EditSpan, edit: ReturnType<typeof editOf>): boolean {
    // Skips the slow loose search: a long paragraph that was reworded or cut does not reappear by chance.
    if (end - start === 1 && edit.find.length >= LONG_PARAGRAPH) {
      const isBack = edit.replace ? stillThere.has(edit.find) : timesWritten(pages.now, edit.find) > 0
      if (!isBack) return false
    }
    // Many paragraphs that all stand there, but not together, are not what it quotes. Others may be like a few.
    const lines = gone(start, end)
    const isMany = lines.length > MAX_CONTEXT + 1 && lines.every((line) => stillThere.has(line))
    if (isMany && timesWritten(pages.now, edit.find) === 0) return false
    return edit.replace === edit.wanted && wouldBeRepeated(pages.now, edit)
  }

  return { editOf, fitOf }
}

function editsOfSteps(sent: SentPage, now: PageParagraph[], steps: Step[]): PageEdits & { unplaced: Unplaced[] } {
  const { name: page, paragraphs, sender } = sent
  const { editOf, fitOf } = spansAsEdits(sent, now, steps)
  const result = { edits: [] as PageEdits['edits'], notPlaceable: [] as string[], unplaced: [] as Unplaced[] }
  const cut = steps.flatMap(({ kind, gone }) => (kind === 'cut' ? paragraphs.slice(...gone) : []))
  const withObjects = cut.filter(({ text }) => text.includes(OBJECT))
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
    if (!find) continue
    if (replace !== find) result.edits.push({ page, find, replace, reason })
    const places = placesOfNewObjects(steps.slice(...span.made), paragraphs, now, withObjects)
    if (places) result.notPlaceable.push(newObjectSentence(page, places, sender))
  }
  return result
}

/** Of the equal lines without words that the find holds, accepting it might remove another than the editor did. */
function couldCutTwin({ find, replace }: { find: string; replace: string }): boolean {
  const lines = find.split(PARAGRAPH_BREAK)
  const hasTwins = lines.some((line, index) => line === lines[index + 1] && isWordless(line))
  return hasTwins && replace.split(PARAGRAPH_BREAK).length < lines.length
}

/** Where the steps bring line breaks, fields or footnotes' marks, which travel only with what is `cut` elsewhere. */
function placesOfNewObjects(
  steps: readonly Step[],
  was: PageParagraph[],
  now: PageParagraph[],
  cut: readonly PageParagraph[],
): string | undefined {
  const textOf = (paragraphs: readonly PageParagraph[], start?: Span, end?: Span) =>
    paragraphs
      .slice(start?.[0], end?.[1])
      .flatMap(({ text, withoutPictures = text }) => withoutPictures || [])
      .join(PARAGRAPH_BREAK)
  const wanted = textOf(now, steps[0]?.came, steps.at(-1)?.came)
  const isBrought = hasMostOf(wanted)
  const moved = textOf(cut.filter(({ text }) => isBrought(text)))
  const own = textOf(was, steps[0]?.gone, steps.at(-1)?.gone)
  const made = withoutNewObjects([own, moved].filter(Boolean).join(PARAGRAPH_BREAK), wanted)
  return made === wanted ? undefined : placesOfObjects(wanted, made)
}

function withoutNotes(paragraphs: PageParagraph[]): PageParagraph[] {
  return paragraphs.filter(({ note }) => !note)
}

function textsOf(paragraphs: readonly { text: string }[]): string[] {
  return paragraphs.map(({ text }) => text)
}
