// The sentences of an editor's new pages that will stand twice in the book, though neither the author nor he has them twice: he
// has put them there, and she elsewhere.

import type { ProjectRecord } from '../../shared/book/project'
import { type Change, linesBrought, linesOf, linesTaken } from '../../shared/reviews/lines'
import { bareText, isLong } from '../../shared/reviews/phrases'
import { isUndecided, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { SENTENCE_GAP } from '../../shared/reviews/sentenceGaps'
import type { PageTexts } from '../../shared/reviews/tellingPassages'
import { groupBy } from '../../shared/values'
import { type CopyPage, paragraphsOf } from './copyPages'

/** A few words may stand anywhere. */
const sentencesIn = (lines: readonly string[]) => lines.flatMap((line) => line.split(SENTENCE_GAP).filter(isLong))

/** One on each line, to be told from others by their words alone. */
const asLines = (lines: readonly string[]) => sentencesIn(lines).map(bareText).join('\n')

/** The sentences of a page with these changes made. What one change only quotes may have gone by another. */
function sentencesWith(page: readonly string[], changes: readonly Change[] = []): string[] {
  const bySentence = changes.map(({ find, replace }) => ({
    find: asLines(linesOf(find)),
    replace: asLines(linesOf(replace)),
  }))
  const left = linesTaken({ find: asLines(page), replace: bySentence.flatMap(linesTaken).join('\n') })
  return [...left, ...bySentence.flatMap(linesBrought)]
}

/** Returns those of a new page. `rebased` are edits in the author's words, by id. */
export function doubledSearch(
  project: ProjectRecord,
  texts: PageTexts,
  edits: readonly SuggestedEdit[],
  pages: readonly ReviewPage[],
  { copy, rebased }: { copy: readonly CopyPage[]; rebased: ReadonlyMap<string, Change> },
): (page: ReviewPage) => string[] {
  const changes = edits.filter(isUndecided)
  const [byPage, byFile] = [groupBy(changes, ({ page }) => page), groupBy(changes, ({ file }) => file)]
  const inHers = (edit: SuggestedEdit) => rebased.get(edit.id) ?? edit
  const linesIn = (text: string) => paragraphsOf(text, project)
  const ownLinesIn = ({ text, ownText = text }: ReviewPage) => linesIn(ownText)
  const hers = [...texts].map(([file, text]) => ({ file, lines: linesIn(text) }))
  const sent = copy.filter((page) => page.sent.length > 0)

  const had = hers.flatMap(({ lines }) => sentencesWith(lines))
  const his = [
    ...sent.flatMap(({ name, accepted }) => sentencesWith(accepted, byPage.get(name))),
    ...pages.flatMap(({ text }) => sentencesWith(linesIn(text))),
  ]
  const now = [
    ...hers.flatMap(({ file, lines }) => sentencesWith(lines, byFile.get(file)?.map(inHers))),
    ...pages.flatMap((page) => sentencesWith(ownLinesIn(page))),
  ]
  const counts = [now, had, his].map((sentences) => groupBy(sentences, (sentence) => sentence))
  const isDoubled = (sentence: string) => {
    const [times = 0, ...before] = counts.map((all) => all.get(bareText(sentence))?.length ?? 0)
    return times > Math.max(1, ...before)
  }
  return (page) => sentencesIn(ownLinesIn(page)).filter(isDoubled)
}
