// A textbook's answers, and a history's notes, may be sorted by chapter at its end: their headings say "Chapter 1" again.

import { groupBy } from '../values'
import { chapterHeads } from './chapterHeads'
import { charsBetween, isPart, LOWEST_HEADING, type Manuscript, MOST_UNEVEN, type Paragraph } from './manuscript'
import { isOnceWord, kindOfWord } from './titles'

export function headsOfNotes(manuscript: Manuscript): Paragraph[] {
  const labelled = manuscript.heads.filter((head) => head.form?.word && !isPart(head))
  const byWord = groupBy(labelled, ({ form }) => kindOfWord(form?.word) ?? form?.word)
  return [...byWord.values()].flatMap((alike) => secondCount(manuscript, alike))
}

function secondCount(manuscript: Manuscript, labelled: readonly Paragraph[]): readonly Paragraph[] {
  const from = labelled.findLastIndex(({ form }) => form?.value === 1)
  const [chapters, notes] = [labelled.slice(0, Math.max(0, from)), labelled.slice(from)]
  const [first] = notes
  if (!first || notes.length < 2) return []
  // The chapters themselves may have only names.
  if (chapters.length < 2) {
    const isNote = new Set(notes)
    const others = chapterHeads({ ...manuscript, heads: manuscript.heads.filter((head) => !isNote.has(head)) }, [])
    const titled = others.filter(({ label }) => !isOnceWord(label))
    // A draft may have a long introduction and only the first chapters.
    const isHighest = first.apart >= LOWEST_HEADING && titled.every(({ apart }) => apart <= first.apart)
    const isAtEnd = charsBetween(manuscript, 0, first.line) > 2 * charsBetween(manuscript, first.line)
    return isAtEnd && titled.length > 1 && !isHighest ? notes : []
  }
  const usual = (heads: readonly Paragraph[]) =>
    charsBetween(manuscript, heads[0]?.line ?? 0, heads.at(-1)?.line) / (heads.length - 1)
  return usual(chapters) > MOST_UNEVEN * usual(notes) ? notes : []
}
