// Turns the difference between a page as it was sent and as the editor left it into suggested edits.

import { clipText, piecesOf } from '../values'
import { alignedStretches, PARAGRAPH_BREAK, type Span } from './align'
import { findPlaces, LONG_PARAGRAPH, OBJECT, type TextBlock, timesWritten } from './locate'
import { movesOf } from './moves'
import { wouldBePlaced, wouldBeRepeated } from './placeEdits'
import { MAX_REASON, type ReviewDraft, saidWhole } from './review'
import { BREAK, linesBrought, withoutNewObjects } from './suggestionEdits'
import { cellBorders, type TableCell } from './tableCells'

export interface PageParagraph {
  /** Trimmed and not empty, with `OBJECT` for each inline object. */
  text: string
  /** What a line without words holds, such as “{{author}}”. As texts, two such lines are alike. */
  holds?: string
  /** If it has pictures, the text without them: they are told of by name. */
  withoutPictures?: string
  note?: boolean
  heading?: boolean
  /** A picture, page break or rule stands before it, or a list, quotation or table begins or ends there. */
  apart?: boolean
  /** A table's cell begins or ends before it. */
  walled?: boolean
  cell?: TableCell
}

type PageEdits = Pick<ReviewDraft, 'edits' | 'notPlaceable'>

interface CopyEdits extends PageEdits {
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
}

/** What became of some paragraphs. The spans index the two pages' paragraphs, without Notes. */
interface Step {
  kind: 'same' | 'change' | 'cut' | 'add'
  gone: Span
  came: Span
  /** The addition belongs to the paragraph after it, not to the one before. */
  leads?: boolean
}

/** How well an edit can be placed. Each fit has what the ones before it have. */
const FIT = {
  none: 0,
  /** It has one place on the author's page. */
  placed: 1,
  /** It has none once the review is accepted, so opening the review again cannot repeat it. */
  idempotent: 2,
  /** Its replacement stands nowhere else. Otherwise it would look made once the author has changed the same words. */
  distinct: 3,
}

/** How many neighbouring paragraphs a find may include in order to be unique. */
const MAX_CONTEXT = 3

/** What the review calls its sender. */
export const YOUR_EDITOR = 'your editor'

export function pageEditsFromCopy(
  page: string,
  base: PageParagraph[],
  returned: PageParagraph[],
  sender = YOUR_EDITOR,
): CopyEdits {
  const [was, now] = [proseOf(base), proseOf(returned)]
  const steps = stepsBetween(was, now)
  const blocks = blocksOf(textsOf(was))
  const result = proseEdits({ name: page, paragraphs: was, blocks, sender }, now, steps)
  for (const { text, about } of newNotes(base, returned, steps)) {
    const find = remarkFind(blocks, about)
    if (!find) result.notPlaceable.push(`On “${page}”, a remark from ${sender}: “${text}”`)
    else for (const reason of reasonsOf(text)) result.edits.push({ page, find, replace: find, reason, comment: true })
  }
  return result
}

/** Where a moved paragraph cannot be put, it stays where it was: cut there alone, it would be lost. */
function proseEdits(sent: SentPage, now: PageParagraph[], steps: Step[], rounds = 5): CopyEdits {
  const { name, paragraphs: was, sender } = sent
  const { unplaced, ...result } = editsOfSteps(sent, now, steps)
  const cut = new Set(
    steps.flatMap(({ gone, came }) => {
      const current = keysOf(now.slice(...came))
      return keysOf(was.slice(...gone)).filter((key) => !current.includes(key))
    }),
  )
  const moved = unplaced.filter(({ text }) => cut.has(text))
  if (moved.length === 0 || rounds === 0) return withoutHalfMoves(sent, result, unplaced)
  const isMoved = (paragraph: PageParagraph) => moved.some(({ text }) => text === keyOf(paragraph))
  const left = steps.flatMap(({ gone, came }) => {
    const [old, current] = [was.slice(...gone), now.slice(...came)]
    if (old.length === 0) return current.filter((paragraph) => !isMoved(paragraph))
    return [...old.filter((paragraph) => isMoved(paragraph) && !keysOf(current).includes(keyOf(paragraph))), ...current]
  })
  const { edits, notPlaceable, byHand } = proseEdits(sent, left, stepsBetween(was, left), rounds - 1)
  const told = moved.map(
    ({ text, where }) => `On “${name}”, ${where}, ${sender} put a paragraph that stood elsewhere: “${quoted(text)}”`,
  )
  return { edits, notPlaceable: [...notPlaceable, ...told], byHand }
}

/** An edit whose words went into a paragraph that cannot be put on the page would lose them. */
function withoutHalfMoves(
  { name, blocks, sender }: SentPage,
  { edits, notPlaceable }: PageEdits,
  unplaced: Unplaced[],
): CopyEdits {
  if (unplaced.length === 0) return { edits, notPlaceable, byHand: [] }
  const moves = movesOf(blocks, [...edits, ...unplaced.map(({ text }) => ({ find: '', replace: text }))])
  const halves = new Set(unplaced.flatMap((_, index) => moves.get(edits.length + index) ?? []))
  const isHalf = (_: unknown, index: number) => halves.has(moves.get(index) ?? -1)
  const half = edits.filter(isHalf)
  return {
    edits: edits.filter((edit) => !half.includes(edit)),
    notPlaceable: [
      ...notPlaceable,
      ...half.flatMap(({ find, replace }) =>
        saidOn(name, `${sender} put words of “${clipText(quoted(find))}” elsewhere, and left there`, replace),
      ),
    ],
    // What those bring from other pages would be lost if it were cut there.
    byHand: [...unplaced.map(({ text }) => text), ...half.flatMap(linesBrought)],
  }
}

/** A remark that is longer than a review allows goes in numbered pieces, so that its end is not cut off. */
export function reasonsOf(remark: string): string[] {
  if (remark.length <= MAX_REASON) return [remark]
  const pieces = piecesOf(remark, MAX_REASON - 20)
  return pieces.map((piece, index) => `(${index + 1} of ${pieces.length}) ${piece}`)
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
  /** What it holds, if it has no words. */
  text: string
  where: string
}

function editsOfSteps(
  { name: page, paragraphs, blocks, sender }: SentPage,
  now: PageParagraph[],
  steps: Step[],
): PageEdits & { unplaced: Unplaced[] } {
  const [was, texts] = [textsOf(blocks), textsOf(now)]
  const pages = { was: blocks, now: blocksOf(texts) }
  const stillThere = new Set(texts)
  const result = { edits: [] as PageEdits['edits'], notPlaceable: [] as string[], unplaced: [] as Unplaced[] }

  function editOf([start, end]: Span) {
    const covered = steps.slice(start, end)
    const find = was.slice(covered[0]?.gone[0], covered.at(-1)?.gone[1]).join(PARAGRAPH_BREAK)
    const wanted = texts.slice(covered[0]?.came[0], covered.at(-1)?.came[1]).join(PARAGRAPH_BREAK)
    const reason = covered.every(({ kind }) => kind === 'cut' || kind === 'same') ? `Cut by ${sender}.` : ''
    return { find, wanted, replace: withoutNewObjects(find, wanted), reason }
  }

  function fitOf(span: Span): number {
    const edit = editOf(span)
    if (!wouldBePlaced(pages.was, edit) || couldCutTwin(edit)) return FIT.none
    if (isRepeatable(span, edit)) return FIT.placed
    const { find, replace, reason } = edit
    const standsElsewhere =
      !reason && replace.length < LONG_PARAGRAPH && timesWritten(pages.was, replace) > (find.includes(replace) ? 1 : 0)
    return standsElsewhere ? FIT.idempotent : FIT.distinct
  }

  function isRepeatable([start, end]: Span, edit: ReturnType<typeof editOf>): boolean {
    // Skips the slow loose search: a long paragraph that was reworded or cut does not reappear by chance.
    if (end - start === 1 && edit.find.length >= LONG_PARAGRAPH) {
      const isBack = edit.replace ? stillThere.has(edit.find) : timesWritten(pages.now, edit.find) > 0
      if (!isBack) return false
    }
    return edit.replace === edit.wanted && wouldBeRepeated(pages.now, edit)
  }

  for (const span of editSpans(steps, now, fitOf)) {
    const { find, wanted, replace, reason } = editOf(span)
    const line = replace ? undefined : paragraphs[steps[span[0]]?.gone[0] ?? -1]?.holds
    if (line && !fitOf(span)) {
      result.notPlaceable.push(`On “${page}”, ${sender} cut the line “${line}”.`)
      continue
    }
    for (const { came } of steps.slice(...span))
      for (let index = came[0]; index < came[1]; index++) {
        const paragraph = now[index]
        if (!paragraph || (find && (!paragraph.holds || replace === wanted))) continue
        const before = texts[index - 1]
        const where = before === undefined ? 'at the start' : `after “${clipText(quoted(before), 60)}”`
        const text = keyOf(paragraph)
        result.unplaced.push({ text, where })
        if (!find) result.notPlaceable.push(...saidOn(page, `${where}, ${sender} added a paragraph`, text))
      }
    if (!find) continue
    if (replace !== find) result.edits.push({ page, find, replace, reason })
    const place = placeOfNewObject(steps.slice(...span), paragraphs, now)
    if (place) result.notPlaceable.push(newObjectSentence(page, place, sender))
  }
  return result
}

/** Of the equal lines without words that the find holds, accepting it might remove another than the editor did. */
function couldCutTwin({ find, replace }: { find: string; replace: string }): boolean {
  const lines = find.split(PARAGRAPH_BREAK)
  const hasTwins = lines.some((line, index) => line === lines[index + 1] && isWordless(line))
  return hasTwins && replace.split(PARAGRAPH_BREAK).length < lines.length
}

export function isWordless(text: string): boolean {
  return !text.replaceAll(OBJECT, '').trim()
}

const BY_HAND = 'Put it in yourself if you want it.'

export const tellsOfNewObject = (sentence: string) => sentence.endsWith(BY_HAND)

export function newObjectSentence(page: string, where: string, sender = YOUR_EDITOR): string {
  return `On “${page}”, ${where}, ${sender} added a line break, a field, a footnote’s mark or a picture. ${BY_HAND}`
}

/** Where the steps bring a line break, a field or a footnote's mark, which cannot travel. */
function placeOfNewObject(steps: readonly Step[], was: PageParagraph[], now: PageParagraph[]): string | undefined {
  const textOf = (paragraphs: PageParagraph[], start?: Span, end?: Span) =>
    paragraphs
      .slice(start?.[0], end?.[1])
      .flatMap(({ text, withoutPictures = text }) => withoutPictures || [])
      .join(PARAGRAPH_BREAK)
  const wanted = textOf(now, steps[0]?.came, steps.at(-1)?.came)
  const made = withoutNewObjects(textOf(was, steps[0]?.gone, steps.at(-1)?.gone), wanted)
  if (made === wanted) return undefined
  let at = 0
  while (wanted[at] === made[at]) at++
  const before = quoted(wanted.slice(0, at)).trim()
  const end = before.length > 60 ? `…${before.slice(-60).replace(/^\S*\s/, '')}` : before
  return end ? `after “${end}”` : `before “${clipText(quoted(wanted).trim(), 60)}”`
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

/** As texts, all lines without words are alike. */
const keyOf = ({ holds, text }: PageParagraph) => holds ?? text
const keysOf = (paragraphs: PageParagraph[]) => paragraphs.map(keyOf)

function textsOf(paragraphs: readonly { text: string }[]): string[] {
  return paragraphs.map(({ text }) => text)
}

function saidOn(page: string, what: string, words: string | undefined): string[] {
  return saidWhole(`On “${page}”, ${what}`, quoted(words), `On “${page}”, this goes on`)
}

function quoted(text = ''): string {
  return text.replace(BREAK, ' ').replaceAll(OBJECT, ' ')
}

/**
 * Whether paragraphs that share no words still replace each other one for one, as two short lines with a typo each do.
 * Cut and added again, a heading would come back as body text, and a table's cell not at all.
 */
function sameLayout(was: PageParagraph[], now: PageParagraph[]): boolean {
  if (was.length !== now.length) return false
  return was.length === 1 || was.every(({ apart, walled }, k) => apart === now[k]?.apart && walled === now[k]?.walled)
}

/**
 * Tells whether new paragraphs take the place of old ones, as where one was rewritten as two. Cut and added, the old would
 * go even where the new cannot come, because the author has cut the paragraph before them.
 */
function rewriting(was: PageParagraph[], now: PageParagraph[]): (gone: Span, came: Span) => boolean {
  const [old, current] = [new Set(keysOf(was)), new Set(keysOf(now))]
  const isNew = (side: PageParagraph[], page: Set<string>) =>
    side.length > 0 &&
    !keysOf(side).some((key) => page.has(key)) &&
    side.slice(1).every(({ apart, walled }) => !apart && !walled)
  return (gone, came) => isNew(was.slice(...gone), current) && isNew(now.slice(...came), old)
}

/** The page's title when the editor reworded it. It must replace the old one, however unlike, to stay the heading. */
function newTitle(was: PageParagraph[], now: PageParagraph[]): string | undefined {
  const [old, title] = [was[0], now[0]]
  if (!old?.heading || !title?.heading) return undefined
  return textsOf(now).includes(old.text) || textsOf(was).includes(title.text) ? undefined : title.text
}

/** Parted where a table's cells are, lest words of one cell stand for those of another. */
function stretchesBetween(was: PageParagraph[], now: PageParagraph[], base: string[]) {
  const keys = keysOf(now)
  const borders = cellBorders({ paragraphs: was, keys: base }, { paragraphs: now, keys })
  let [i, j] = [0, 0]
  return [...borders, [was.length, now.length] as const].flatMap(([nextI, nextJ]) => {
    const [startI, startJ] = [i, j]
    ;[i, j] = [nextI, nextJ]
    const behind = ([from, to]: Span, start: number): Span => [start + from, start + to]
    return alignedStretches(base.slice(startI, i), keys.slice(startJ, j), { pairLone: true }).map(
      ({ kind, gone, came }) => ({ kind, gone: behind(gone, startI), came: behind(came, startJ) }),
    )
  })
}

/** The steps cover both pages from start to end. */
function stepsBetween(was: PageParagraph[], now: PageParagraph[]): Step[] {
  const title = newTitle(was, now)
  const base = title ? keysOf(was).with(0, title) : keysOf(was)
  const isRewritten = rewriting(was, now)
  return stretchesBetween(was, now, base).flatMap(({ kind, gone, came }): Step[] => {
    if (kind === 'same') return [{ kind: title && gone[0] === 0 ? 'change' : 'same', gone, came }]
    if (kind === 'changed') return [{ kind: 'change', gone, came }]
    const [[i, nextI], [j, nextJ]] = [gone, came]
    if (sameLayout(was.slice(i, nextI), now.slice(j, nextJ)) || isRewritten(gone, came)) {
      const last = Math.min(nextI - i, nextJ - j) - 1
      return Array.from({ length: last + 1 }, (_, k) => ({
        kind: 'change',
        gone: [i + k, k < last ? i + k + 1 : nextI],
        came: [j + k, k < last ? j + k + 1 : nextJ],
      }))
    }
    // What was typed below a picture belongs to the paragraph that follows, not to the one above the picture.
    const below = now[nextJ] && !now[nextJ].apart ? now.slice(j, nextJ).findLastIndex(({ apart }) => apart) : -1
    const leading = i === 0 && j === 0 ? j : below < 0 ? nextJ : j + below
    const steps: Step[] = []
    if (j < leading) steps.push({ kind: 'add', gone: [i, i], came: [j, leading] })
    for (let cut = i; cut < nextI; cut++) steps.push({ kind: 'cut', gone: [cut, cut + 1], came: [leading, leading] })
    if (leading < nextJ) steps.push({ kind: 'add', gone: [nextI, nextI], came: [leading, nextJ], leads: true })
    return steps
  })
}

/**
 * The steps that each edit covers, in order and never overlapping, for the page shows only one of two edits that
 * overlap. An addition that nothing can be tied to is left as a span of its own.
 */
function editSpans(steps: Step[], now: PageParagraph[], fitOf: (span: Span) => number): Span[] {
  const spans: Span[] = []
  const covered = () => spans.at(-1)?.[1] ?? 0
  for (const [index, { kind }] of steps.entries()) {
    if (kind === 'same' || index < covered()) continue
    // Nearly every change needs no context.
    if (kind !== 'add' && fitOf([index, index + 1]) === FIT.distinct) {
      spans.push([index, index + 1])
      continue
    }
    let span: Span = [index, index + 1]
    let best = FIT.none
    for (const candidate of spansAround(index, steps, spans.slice(-MAX_CONTEXT))) {
      const fit = keepsSides(candidate, steps, now) ? fitOf(candidate) : FIT.none
      if (fit > best) span = candidate
      best = Math.max(fit, best)
      if (fit === FIT.distinct) break
    }
    while (covered() > span[0]) spans.pop()
    spans.push(span)
  }
  return spans
}

/** The candidates for the edit of one step, the best first: as little context, and untouched neighbours before changed ones. */
function spansAround(index: number, steps: Step[], earlier: Span[]): Span[] {
  const isAddition = steps[index]?.kind === 'add'
  const covered = earlier.at(-1)?.[1] ?? 0
  const choices: { span: Span; rank: number }[] = []
  for (let back = 0; back <= Math.min(MAX_CONTEXT, index); back++) {
    // An earlier edit is taken in whole or not at all.
    const start = earlier.find(([from, to]) => from <= index - back && index - back < to)?.[0] ?? index - back
    for (let on = 0; back + on <= MAX_CONTEXT && index + on < steps.length; on++) {
      const joinsOpenEdit = isAddition && covered === index && back === 1
      const takesEarlier = start < covered && !joinsOpenEdit
      const takesLater = steps.slice(index + 1, index + on + 1).some(({ kind }) => kind !== 'same')
      // An addition is tied to what comes before it whenever it can be.
      const rank = takesEarlier || takesLater ? 2 : isAddition && on > 0 ? 1 : 0
      choices.push({ span: [start, index + on + 1], rank: rank * (MAX_CONTEXT + 1) + back + on })
    }
  }
  return choices
    .reverse()
    .sort((a, b) => a.rank - b.rank)
    .map(({ span }) => span)
}

/**
 * Accepting puts a new paragraph right behind the one before it if the find has that one, else right before the next.
 * That must be on the side of a picture, and in the cell, where the editor typed it.
 */
function keepsSides([start, end]: Span, steps: Step[], now: PageParagraph[]): boolean {
  return steps.slice(start, end).every(({ kind, came, leads }, index) => {
    if (kind !== 'add') return true
    const [first, next] = [now[came[0]], now[came[1]]]
    return index > 0 ? !(first?.walled || (leads && first?.apart)) : !next?.walled && (leads || !next?.apart)
  })
}

/** Each new Note, with the index of the last paragraph before it that the author's page has too. */
function newNotes(base: PageParagraph[], returned: PageParagraph[], steps: Step[]) {
  const old = new Set(base.flatMap(({ text, note }) => (note ? text : [])))
  const notes: { text: string; about: number }[] = []
  let before = 0
  for (const { text, note } of returned) {
    if (!note) before++
    else if (!old.has(text)) {
      const step = steps.findLast(({ kind, came }) => came[0] < before && (kind === 'same' || kind === 'change'))
      notes.push({ text, about: step ? step.gone[1] - 1 : 0 })
    }
  }
  return notes
}

/** A unique find for a remark on a paragraph. Context comes only from before it, since the Note goes after the find. */
export function remarkFind(blocks: TextBlock[], about: number): string | undefined {
  for (let start = about; start >= Math.max(0, about - MAX_CONTEXT); start--) {
    const find = textsOf(blocks.slice(start, about + 1)).join(PARAGRAPH_BREAK)
    if (findPlaces(blocks, find).length === 1) return find
  }
  return undefined
}
