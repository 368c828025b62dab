// Of two texts of a page, each may have changes that the other has not: the editor's copy has those that the author has
// rejected. What was changed in the one since is told in the words of the other.

import { heirsInPlace } from '../../shared/reviews/align'
import { pageEditsFromCopy } from '../../shared/reviews/pageEdits'
import { isTelling, sharingSearch, wordsIn } from '../../shared/reviews/phrases'
import { suggestionEdits, type TextEdit, withEditsMade } from '../../shared/reviews/suggestionEdits'

const asPage = (paragraphs: string[]) => paragraphs.map((text) => ({ text }))

/**
 * How a page has changed from `was` to `now`, as edits of the `other` text. A paragraph that this has not is passed over unless it
 * was written anew, or stands `elsewhere` in the book.
 */
export function changesInWordsOf(
  page: string,
  other: string[],
  was: string[],
  now: string[],
  elsewhere: string[] = [],
) {
  const [others, before] = [heirsOf(was, other), heirsOf(now, was)]
  for (const line of elsewhere) if (!others.has(line)) others.set(line, line)
  const changed = now.flatMap((line) => {
    const old = before.get(line)
    return old === undefined ? line : withBoth(old, line, others.get(old) ?? '') || []
  })
  return pageEditsFromCopy(page, asPage(was.flatMap((line) => others.get(line) ?? [])), asPage(changed))
}

/** So many words tell a paragraph that has been moved and corrected. A shorter one is told by its place. */
const LEAST_SHARED = 3

const tellingWords = (text: string) => [...new Set(wordsIn(text).filter(isTelling))]

/** What each paragraph is in the other text, wherever it stands there. */
function heirsOf(lines: string[], others: string[]): Map<string, string> {
  const [own, known] = [new Set(lines), new Set(others)]
  const heirs = new Map(lines.flatMap((line) => (known.has(line) ? [[line, line]] : [])))
  const free = new Set(others.filter((line) => !own.has(line)))
  function pair(line: string, heir = '') {
    if (!heirs.has(line) && free.delete(heir)) heirs.set(line, heir)
  }
  const alike = sharingSearch([...free], tellingWords)
  for (const line of own) {
    const words = tellingWords(line)
    const isHeir = ([heir, shared]: [string, number]) =>
      free.has(heir) && shared >= Math.max(LEAST_SHARED, Math.min(words.length, tellingWords(heir).length) / 2)
    pair(line, [...alike(words)].find(isHeir)?.[0])
  }
  for (const [index, span] of heirsInPlace(lines, others).entries())
    if (span && span[1] - span[0] === 1) pair(lines[index] ?? '', others[span[0]])
  return heirs
}

/** A paragraph with the changes of both. Where they are of the same words, as it is `now`. */
function withBoth(was: string, now: string, other: string): string {
  if (now === was) return other
  if (other === was) return now
  const [own, others] = [suggestionEdits(was, now), suggestionEdits(was, other)]
  // Of words that the other text has not, a part may have gone.
  const isGone = ({ from, to, insert }: TextEdit) =>
    !insert && others.some((edit) => !edit.insert && edit.from <= from && to <= edit.to)
  const made = own.filter((edit) => !isGone(edit))
  const isOver = ({ from, to, insert }: TextEdit) =>
    made.some((edit) => (edit.from < to && from < edit.to) || (edit.from === from && edit.insert === insert))
  const edits = [...made, ...others.filter((edit) => !isOver(edit))]
  edits.sort((a, b) => a.from - b.from || a.to - b.to)
  return withEditsMade(was, edits).trim()
}
