// The headings of notes or answers at a book's end that are sorted by chapter, and of what each chapter ends with: they say
// "Chapter 1" again, or "Unit 1".

import { groupBy } from '../values'
import { chapterHeads } from './chapterHeads'
import { charsBetween, isPart, LOWEST_HEADING, type Manuscript, MOST_UNEVEN, type Paragraph } from './manuscript'
import { isOnceWord, kindOfWord } from './titles'

export function headsOfNotes(manuscript: Manuscript): Paragraph[] {
  const labelled = manuscript.heads.filter((head) => head.form?.word && !isPart(head))
  const byWord = [...groupBy(labelled, ({ form }) => kindOfWord(form?.word) ?? form?.word).values()]
  const again = new Set(byWord.flatMap(numberedAgain))
  const others = (heads: readonly Paragraph[]) => heads.filter((head) => !again.has(head))
  const rest = { ...manuscript, heads: others(manuscript.heads) }
  return [...again, ...byWord.flatMap((alike) => secondCount(rest, others(alike)))]
}

/** "Chapter 1 Summary" belongs to the "Chapter 1: Soil" above it. A single number may have been typed twice. */
function numberedAgain(labelled: readonly Paragraph[]): Paragraph[] {
  const isAgain = ({ form }: Paragraph, at: number) =>
    Boolean(form?.value && form.name) && form?.value === labelled[at - 1]?.form?.value
  const again = labelled.filter(isAgain)
  const areMany = again.length > 1 && 3 * again.length >= labelled.length
  return areMany && !haveFewNames(labelled.filter((head, at) => !isAgain(head, at))) ? again : []
}

/** Such as "Chapter 1 Summary" and "Chapter 2 Summary". */
function haveFewNames(labelled: readonly Paragraph[]): boolean {
  const names = new Set(labelled.map(({ form }) => form?.name))
  return 2 * names.size <= labelled.length && !names.has('')
}

function secondCount(manuscript: Manuscript, labelled: readonly Paragraph[]): readonly Paragraph[] {
  const from = labelled.findLastIndex(({ form }) => form?.value === 1)
  const [chapters, notes] = [labelled.slice(0, Math.max(0, from)), labelled.slice(from)]
  const [first] = notes
  const isInPart = manuscript.heads.some((head) => isPart(head) && head.line > (chapters.at(-1)?.line ?? 0))
  if (!first || notes.length < 2 || isInPart) return []
  // The chapters themselves may have only names.
  if (chapters.length < 2) {
    const standInChapters = haveFewNames(labelled)
    const found = standInChapters ? labelled : notes
    const isNote = new Set(found)
    const others = chapterHeads({ ...manuscript, heads: manuscript.heads.filter((head) => !isNote.has(head)) }, [])
    const isAtEnd = charsBetween(manuscript, 0, first.line) > 2 * charsBetween(manuscript, first.line)
    const titled = others.filter(({ label }) => !isOnceWord(label))
    // A draft may have a long introduction and only the first chapters.
    const isHighest = first.apart >= LOWEST_HEADING && titled.every(({ apart }) => apart <= first.apart)
    return (isAtEnd || standInChapters) && titled.length > 1 && !isHighest ? found : []
  }
  const usual = (heads: readonly Paragraph[]) =>
    charsBetween(manuscript, heads[0]?.line ?? 0, heads.at(-1)?.line) / (heads.length - 1)
  const isLower = Math.max(...notes.map(({ apart }) => apart)) < Math.min(...chapters.map(({ apart }) => apart))
  return usual(chapters) > (isLower ? 2 : MOST_UNEVEN) * usual(notes) ? notes : []
}
