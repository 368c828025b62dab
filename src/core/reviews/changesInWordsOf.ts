// Of two texts of a page, each may have changes that the other has not: the editor's copy has those that the author has
// rejected. What was changed in the one since is told in the words of the other.

import { alignedStretches, heirsInPlace, likeness, wordSet } from '../../shared/reviews/align'
import { type Change, linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { pageEditsFromCopy } from '../../shared/reviews/pageEdits'
import { isTelling, phrasesIn, sharingSearch, wordsIn } from '../../shared/reviews/phrases'
import { joinedEdits, suggestionEdits, type TextEdit, withEditsMade } from '../../shared/reviews/suggestionEdits'

const asPage = (passages: string[]) => passages.flatMap(linesOf).map((text) => ({ text }))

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
  const own = inPassages(was, partsOf(was, other))
  const heirs = heirsOf(own, inPassages(other, partsOf(other, own)))
  for (const line of elsewhere) if (!heirs.has(line)) heirs.set(line, line)
  // What has been joined since is one on both sides.
  const joined = partsOf(own, now)
  const old = inPassages(own, joined)
  const told = inPassages(
    own.map((passage) => heirs.get(passage) ?? ''),
    joined,
  )
  const toldOf = new Map(old.map((passage, index) => [passage, told[index] ?? '']))
  const since = inPassages(now, partsOf(now, old))
  const before = heirsOf(since, old)
  const added = since.filter((passage) => !before.has(passage)).flatMap(linesOf)
  const putBack = correctedIn(without(other, told.flatMap(linesOf)), added)
  const changed = since.flatMap((passage) => {
    const first = before.get(passage)
    if (first !== undefined) return withBoth(first, passage, toldOf.get(first) ?? '')
    return without(
      linesOf(passage),
      putBack.map(({ replace }) => replace),
    )
  })
  const changes = pageEditsFromCopy(page, asPage(told), asPage(changed))
  const corrected = putBack.filter(({ find, replace }) => find !== replace)
  return { ...changes, edits: [...changes.edits, ...corrected.map((change) => ({ page, reason: '', ...change }))] }
}

function without(lines: string[], others: string[]): string[] {
  const left = new Set(others)
  return lines.filter((line) => !left.has(line))
}

/** The paragraphs whose cut the author has rejected, as the editor has put them back. */
function correctedIn(kept: string[], added: string[]): Change[] {
  return alignedStretches(kept, added).flatMap(({ gone: [from, to], came: [start, end] }) => {
    const [find, replace] = [kept[from], added[start]]
    const isOne = to - from === 1 && end - start === 1
    return isOne && find && replace && likeness(wordSet(find), wordSet(replace)) > 0 ? { find, replace } : []
  })
}

/** So many words on each side of a paragraph's border tell whether the other text has one there. */
const BESIDE = 2

/** Which paragraphs are one with that before them in the other text, or have been made of one. */
function partsOf(lines: string[], other: string[]): Set<number> {
  const words = lines.map(wordsIn)
  const rows = new Set(other.flatMap((line) => [...phrasesIn(wordsIn(line), 2 * BESIDE)]))
  const isPart = (index: number) =>
    rows.has([...(words[index - 1]?.slice(-BESIDE) ?? []), ...(words[index]?.slice(0, BESIDE) ?? [])].join(' '))
  const parts = new Set([...lines.keys()].filter(isPart))
  // Those words may have changed too.
  for (const [start, end] of heirsInPlace(other, lines).filter((span) => span !== undefined))
    for (let index = start + 1; index < end; index++) parts.add(index)
  return parts
}

/** With each of these parts added to the paragraph before it. */
function inPassages(lines: string[], parts: ReadonlySet<number>): string[] {
  const passages: string[] = []
  for (const [index, line] of lines.entries())
    passages.push(parts.has(index) ? passages.pop() + PARAGRAPH_BREAK + line : line)
  return passages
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

/** Two changes with fewer words than these between them are of one phrase. */
const LEAST_BETWEEN = 3

/** A passage with the changes of both. A phrase that both have changed is as it is `now`: a mixture would be nobody's words. */
function withBoth(was: string, now: string, other: string): string {
  if (now === was) return other
  if (other === was) return now
  const own = joinedEdits(suggestionEdits(was, now), was, (_last, _edit, between) => !between.trim())
  const others = suggestionEdits(was, other)
  // Of words that the other text has not, a part may have gone.
  const isGone = ({ from, to, insert }: TextEdit) =>
    !insert && others.some((edit) => !edit.insert && edit.from <= from && to <= edit.to)
  const made = own.filter((edit) => !isGone(edit))
  // A paragraph's border stays where only the words beside it have changed.
  const isBorder = ({ gone, insert }: TextEdit) => !(gone + insert).trim()
  const phrases = joinedEdits(
    others,
    was,
    (last, edit, between) => !isBorder(last) && !isBorder(edit) && wordsIn(between).length < LEAST_BETWEEN,
  )
  // Words that he has put back may come before a space here, and behind it there.
  const placeOf = ({ from, to, gone }: TextEdit) => (gone ? [from, to] : [was.slice(0, from).trimEnd().length, to])
  const isOver = (edit: TextEdit) =>
    made.some((other) => {
      const [[start = 0, end = 0], [from = 0, to = 0]] = [placeOf(edit), placeOf(other)]
      return isBorder(edit) ? other.from < edit.to && edit.from < other.to : from <= end && start <= to
    })
  const edits = [...made, ...phrases.filter((edit) => !isOver(edit))]
  edits.sort((a, b) => a.from - b.from || a.to - b.to)
  return withEditsMade(was, edits).trim()
}
