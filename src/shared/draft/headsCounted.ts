// The chapters' heads that count up: with a label of the book's own, such as "Letter 3", or with a number alone.

import { groupBy, median } from '../values'
import {
  charsBetween,
  divide,
  isBare,
  isHeading,
  isPart,
  LEAST_BY_LOOK,
  LOWEST_HEADING,
  type Manuscript,
  MIN_BOOK_CHARS,
  type Paragraph,
} from './manuscript'
import { type HeadingForm, kindOfWord, labelOf } from './titles'

/** Those that count up by one. They may begin again after a head that `opensPart`. */
function countingUp(
  heads: readonly Paragraph[],
  counts: (head: Paragraph) => boolean,
  opensPart: (head: Paragraph) => boolean,
): Paragraph[] {
  const found: Paragraph[] = []
  const counted = heads.filter(counts)
  const hasFirst = counted.some(({ form }) => form?.value === 1)
  let inNewPart = true
  for (const head of heads) {
    const last = found.at(-1)?.form?.value
    const value = head.form?.value
    if (!counts(head)) inNewPart ||= opensPart(head)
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
  const isNumbered = (head: Paragraph | undefined) => head?.form?.value !== undefined && counts(head.form)
  // A list or a countdown heads nothing.
  const counted = new Set(
    manuscript.paragraphs.filter((head, at) => isNumbered(head) && !isNumbered(manuscript.paragraphs[at + 1])),
  )
  const isCounted = (head: Paragraph) => counted.has(head)
  const settings = [...new Set([...counted].map(({ apart }) => apart))]
  return settings
    .sort((a, b) => b - a)
    .map((least) => {
      const heads = manuscript.heads.filter(({ apart }) => apart >= least)
      // Sections of chapters do not each begin a page.
      const areOnPages = heads.filter(isCounted).every(({ line }) => manuscript.lines[line]?.newPage)
      return countingUp(heads, isCounted, (head) => areOnPages || opensPart(head))
    })
    .filter((found) => divide(manuscript, found))
    .reduce((longest, found) => (found.length > longest.length ? found : longest), [])
}

/**
 * Whether these stand in the text of chapters, as captions and numbered steps do: between them are headings that are set
 * apart more, and open no parts.
 */
function standInChapters(manuscript: Manuscript, found: readonly Paragraph[]): boolean {
  const usual = median(found.map(({ apart }) => apart))
  const [first = 0, last = 0] = [found[0]?.line, found.at(-1)?.line]
  const isFound = new Set(found)
  const heads = manuscript.heads.filter(
    (head) => isFound.has(head) || (head.apart > usual && head.line > first && head.line < last && isHeading(head)),
  )
  const mayBePart = ({ apart }: Paragraph) =>
    usual > manuscript.usualGap && (apart < LOWEST_HEADING || usual >= LOWEST_HEADING)
  // A part has no more than an introduction of its own.
  const opensPart = (head: Paragraph, at: number) => {
    const [next, after] = heads.slice(at + 1, at + 3)
    if (!next || !after || !isFound.has(next) || !isFound.has(after) || !mayBePart(head)) return false
    return 2 * charsBetween(manuscript, head.body, next.line) <= charsBetween(manuscript, next.line, after.line)
  }
  const ofChapters = heads.filter(
    (head, at) => !isFound.has(head) && labelOf(head.label) === undefined && !opensPart(head, at),
  )
  const least = ofChapters.some(({ apart }) => apart >= LOWEST_HEADING) ? 2 : LEAST_BY_LOOK
  return ofChapters.length >= least && 2 * ofChapters.length > heads.length - found.length
}

/** A word that comes again and again with a rising number is this book's label, whatever the word. */
export function byOwnLabel(manuscript: Manuscript): Paragraph[] {
  const labelled = manuscript.heads.filter(({ form }) => form?.word && !kindOfWord(form.word))
  const series = [...groupBy(labelled, ({ form }) => form?.word)].flatMap(([own, { length }]) => {
    const found =
      length > 1
        ? longestCount(
            manuscript,
            ({ word }) => word === own,
            () => true,
          )
        : []
    return found.length > 0 && !standInChapters(manuscript, found) ? [found] : []
  })
  // The scenes of a play begin again in each act.
  const begins = (found: Paragraph[]) => found.filter(({ form }) => form?.value === 1).length
  const [chapters = [], ...others] = series.sort((a, b) => begins(a) - begins(b) || b.length - a.length)
  const once = others.filter((found) => begins(found) === begins(chapters))
  return inOrder(chapters, ...once.filter((found) => countBeside(manuscript, chapters, found)))
}

function inOrder(...found: Paragraph[][]): Paragraph[] {
  return found.flat().sort((a, b) => a.line - b.line)
}

/** Two narrators may each have their own count, as in "Mara 1" and "Jonah 1". What "Exercise 1" heads is much shorter. */
function countBeside(manuscript: Manuscript, chapters: Paragraph[], found: Paragraph[]): boolean {
  const all = inOrder(chapters, found)
  const isFound = new Set(found)
  const usual = (areFound: boolean) =>
    median(
      all.flatMap((head, at) =>
        isFound.has(head) === areFound ? charsBetween(manuscript, head.body, all[at + 1]?.line) : [],
      ),
    )
  const least = Math.min(...chapters.map(({ apart }) => apart))
  return 3 * usual(true) > usual(false) && found.every(({ apart }) => apart >= least)
}

/** "1", "II" or "Three. The Sea". Where they begin again without a part, they number the sections of chapters. */
export function byNumber(manuscript: Manuscript): Paragraph[] {
  const forms: ((form: HeadingForm) => boolean)[] = [
    ({ roman }) => roman,
    ({ spelled }) => spelled,
    ({ roman, spelled }) => !roman && !spelled,
    () => true,
  ]
  const found = forms
    .map((isOfForm) => longestCount(manuscript, (form) => form.word === '' && isOfForm(form), isPart))
    .reduce((longest, found) => (found.length > longest.length ? found : longest), [])
  const areParts = [openParts, standOnPartPages, areTooLong].some((are) => are(manuscript, found))
  return areParts ? [] : found
}

/** A marked "I. Summer" may be a part, with its chapters in lower headings. */
function areTooLong(manuscript: Manuscript, found: readonly Paragraph[]): boolean {
  const lengths = found.map(({ body }, at) => charsBetween(manuscript, body, found[at + 1]?.line))
  return found.every(({ apart }) => apart >= LOWEST_HEADING) && median(lengths) >= MIN_BOOK_CHARS
}

/** "I" may have a page of its own, and below it several chapters whose titles begin a page. */
function standOnPartPages({ paragraphs, lines }: Manuscript, found: readonly Paragraph[]): boolean {
  const parts = new Set(found)
  const begins = (head: Paragraph) => lines[head.line]?.newPage && !parts.has(head) && isHeading(head)
  const titles = paragraphs.filter(begins)
  const first = paragraphs.filter((head, at) => parts.has(paragraphs[at - 1] as Paragraph) && begins(head))
  return first.length === found.length && titles.length >= 2 * found.length
}

/** "I. Summer" may be a part, with the titles of its stories set apart as much. */
function openParts({ paragraphs, usualGap }: Manuscript, found: readonly Paragraph[]): boolean {
  const gap = Math.min(...found.map(({ apart }) => apart))
  const parts = new Set(found.filter((head) => !isBare(head)))
  const titles = paragraphs.filter(
    (title, at) => title.apart >= gap && parts.has(paragraphs[at - 1] as Paragraph) && isHeading(title),
  )
  return gap > usualGap && titles.length === found.length
}
