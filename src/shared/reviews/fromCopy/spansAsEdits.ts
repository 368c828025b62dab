// What a span of changed paragraphs is as an edit, and how well that can be placed on the author's page.

import { cached } from '../../values'
import { losesOrDoubles } from '../merge/movedTogether'
import { isOpenOn, placeEdit } from '../placing/placeEdits'
import type { Span } from '../text/align'
import { type Change, linesOf, PARAGRAPH_BREAK } from '../text/lines'
import { blocksOf, findPlaces, isWordless, LONG_PARAGRAPH, type TextBlock, timesWritten } from '../text/locate'
import { wordsIn } from '../text/phrases'
import { withoutNewObjects } from '../text/suggestionEdits'
import { type TextSearch, textSearch } from '../text/textSearch'
import { type EditSpan, FIT, MAX_CONTEXT } from './editSpans'
import type { PageParagraph, Step } from './pageSteps'
import { couldMixCells } from './tableRows'

/** What the author's page was when it was sent. */
export interface SentText {
  /** Without Notes. */
  paragraphs: PageParagraph[]
  /** The same, as they are searched. */
  blocks: TextBlock[]
  /** What the sentences for the author call whoever has changed it. */
  sender: string
}

export function spansAsEdits({ paragraphs, blocks, sender }: SentText, now: PageParagraph[], steps: Step[]) {
  const was = blocks.map(({ text }) => text)
  const texts = now.map(({ text }) => text)
  const pages = { was: blocks, now: blocksOf(texts) }
  const [stoodBefore, stillThere] = [new Set(was), new Set(texts)]
  const isRepeated = (line?: string) => [was, texts].some((all) => all.filter((one) => one === line).length > 1)
  const stayed = new Set(steps.flatMap(({ kind, gone }) => (kind === 'same' ? was.slice(...gone) : [])))
  const isElsewhere = (text: string) => stillThere.has(text) && !stayed.has(text)
  const moved = new Set(steps.filter(({ kind, gone }) => kind === 'cut' && was.slice(...gone).every(isElsewhere)))
  const asBeginning = (words: string[]) => `\n${words.join(' ')} `
  let linesBeginning: TextSearch | undefined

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
    const isGone = ({ kind, gone }: Step) => kind === 'cut' && !isRepeated(was[gone[0]])
    if (steps.slice(start, made[0]).some(isGone) || steps.slice(made[1], end).some(isGone)) return false
    const all = editOf({ quoted: [start, end], made: [start, end] })
    if (losesOrDoubles([{ edit: all, own: edit }])) return false
    const near = [...came(start, made[0]), ...gone(...made), ...came(made[1], end)].join(PARAGRAPH_BREAK)
    const fourths = steps.slice(start, end).map((_, index) => fourthOf(start + index))
    const beside = fourths.toSpliced(made[0] - start, 1).sort()
    const found = placeEdit(pageWith(beside.join('')), edit)
    if (found.status !== 'placed' || !near.includes(found.at.original)) return false
    return linesOf(near.replace(found.at.original, () => found.replace)).join(PARAGRAPH_BREAK) === all.replace
  }

  /** It is not made yet. With its own words in what it brings, it may look so. */
  const isPlaced = (edit: Change) =>
    edit.replace.includes(edit.find) ? isOpenOn(pages.was, edit) : findPlaces(pages.was, edit.find).length === 1

  /** None also if it is not better than the `best` so far. */
  function fitOf(span: EditSpan, best = FIT.none): number {
    const edit = editOf(span)
    if (!isPlaced(edit) || couldCutTwin(edit)) return FIT.none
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
    linesBeginning ??= textSearch(was.map((line) => asBeginning(wordsIn(line))).join(''))
    return linesBeginning(asBeginning(words.slice(0, Math.max(3, words.length - 1)))).length > 1
  }

  function isRepeatable({ quoted: [start, end] }: EditSpan, edit: ReturnType<typeof editOf>): boolean {
    // Skips the slow loose search: a long paragraph that was reworded or cut does not reappear by chance.
    if (end - start === 1 && edit.find.length >= LONG_PARAGRAPH) {
      const isBack = edit.replace ? stillThere.has(edit.find) : timesWritten(pages.now, edit.find) > 0
      if (!isBack) return false
    }
    return edit.replace === edit.wanted && isOpenOn(pages.now, edit)
  }

  return { editOf, fitOf }
}

/** Of the equal lines without words that the find holds, accepting it might remove another than the editor did. */
function couldCutTwin({ find, replace }: { find: string; replace: string }): boolean {
  const lines = find.split(PARAGRAPH_BREAK)
  const hasTwins = lines.some((line, index) => line === lines[index + 1] && isWordless(line))
  return hasTwins && replace.split(PARAGRAPH_BREAK).length < lines.length
}
