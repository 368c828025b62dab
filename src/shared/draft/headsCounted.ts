// The chapters' heads that count up: with a label of the book's own, such as "Letter 3", or with a number alone.

import { groupBy, median } from '../values'
import { divide, isHeading, isPart, LEAST_BY_LOOK, LOWEST_HEADING, type Manuscript, type Paragraph } from './manuscript'
import { type HeadingForm, kindOfWord, labelOf } from './titles'

/** Those that count up by one. They may begin again after a head that `opensPart`. */
function countingUp(
  heads: readonly Paragraph[],
  counts: (form: HeadingForm) => boolean,
  opensPart: (head: Paragraph) => boolean,
): Paragraph[] {
  const found: Paragraph[] = []
  const counted = heads.filter(({ form }) => form?.value !== undefined && counts(form))
  const isCounted = new Set(counted)
  const hasFirst = counted.some(({ form }) => form?.value === 1)
  let inNewPart = true
  for (const head of heads) {
    const last = found.at(-1)?.form?.value
    const value = head.form?.value
    if (!isCounted.has(head)) inNewPart ||= opensPart(head)
    else if (last === undefined ? !hasFirst || value === 1 : value === last + 1 || (inNewPart && value === 1)) {
      found.push(head)
      inNewPart = false
    }
  }
  // The others begin again in each chapter, and so are the numbers of sections.
  return found.length >= (hasFirst ? 2 : 3) && 2 * found.length > counted.length ? found : []
}

/** The longest count that divides the book. Its numbers may stand elsewhere too, but are less set apart there. */
function longestCount(
  manuscript: Manuscript,
  counts: (form: HeadingForm) => boolean,
  opensPart: (head: Paragraph) => boolean,
): Paragraph[] {
  const counted = manuscript.heads.filter(({ form }) => form?.value !== undefined && counts(form))
  const settings = [...new Set(counted.map(({ apart }) => apart))]
  return settings
    .sort((a, b) => b - a)
    .map((least) => {
      const heads = manuscript.heads.filter(({ apart }) => apart >= least)
      return countingUp(heads, counts, opensPart)
    })
    .filter((found) => divide(manuscript, found))
    .reduce((longest, found) => (found.length > longest.length ? found : longest), [])
}

/**
 * Whether these stand in the text of a textbook's chapters, as captions and exercises do: between them are headings that
 * are set apart more.
 */
function standInChapters(manuscript: Manuscript, found: readonly Paragraph[]): boolean {
  const usual = median(found.map(({ apart }) => apart))
  const [first = 0, last = 0] = [found[0]?.line, found.at(-1)?.line]
  const isFound = new Set(found)
  const heads = manuscript.heads.filter(
    (head) => isFound.has(head) || (head.apart > usual && head.line > first && head.line < last && isHeading(head)),
  )
  const ofChapters = heads.filter((head) => !isFound.has(head) && labelOf(head.label) === undefined)
  const least = ofChapters.some(({ apart }) => apart >= LOWEST_HEADING) ? 2 : LEAST_BY_LOOK
  return ofChapters.length >= least && 2 * ofChapters.length > heads.length - found.length
}

/** A word that comes again and again with a rising number is this book's label, whatever the word. */
export function byOwnLabel(manuscript: Manuscript): Paragraph[] {
  const labelled = manuscript.heads.filter(({ form }) => form?.word && !kindOfWord(form.word))
  const series = [...groupBy(labelled, ({ form }) => form?.word)].map(([own, { length }]) => {
    const isOwn = ({ word }: HeadingForm) => word === own
    return length > 1 ? longestCount(manuscript, isOwn, () => true) : []
  })
  // The scenes of a play begin again in each act.
  const begins = (found: Paragraph[]) => found.filter(({ form }) => form?.value === 1).length
  const [chapters = []] = series
    .filter((found) => found.length > 0 && !standInChapters(manuscript, found))
    .sort((a, b) => begins(a) - begins(b) || b.length - a.length)
  return chapters
}

/** "1", "II" or "Three. The Sea". Where they begin again without a part, they number the sections of chapters. */
export function byNumber(manuscript: Manuscript): Paragraph[] {
  const forms: ((form: HeadingForm) => boolean)[] = [
    ({ roman }) => roman,
    ({ spelled }) => spelled,
    ({ roman, spelled }) => !roman && !spelled,
    () => true,
  ]
  return forms
    .map((isOfForm) => longestCount(manuscript, (form) => form.word === '' && isOfForm(form), isPart))
    .reduce((longest, found) => (found.length > longest.length ? found : longest), [])
}
