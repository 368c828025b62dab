// Of two texts of a page, each may have changes that the other has not: the editor's copy has those that the author has
// rejected. What was changed in the one since is told in the words of the other.
//
// A page is a row of sentences, and each is known again in all three texts, wherever it stands. What it says, where it stands
// and whether it begins a paragraph is as the other text has it, unless that was changed since.

import { lcsPairs } from '../../shared/reviews/lcs'
import { linesOf } from '../../shared/reviews/lines'
import { pageEditsFromCopy } from '../../shared/reviews/pageEdits'
import { wordsIn } from '../../shared/reviews/phrases'
import { joinedEdits, suggestionEdits, type TextEdit, withEditsMade } from '../../shared/reviews/suggestionEdits'
import { type Sentence, sameSentences, sentencesOf } from './sameSentences'

const asPage = (lines: string[]) => lines.map((text) => ({ text }))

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
  const meant = new Set([...other, ...elsewhere])
  const told = withMissing(
    other,
    was.filter((line) => meant.has(line)),
  )
  return pageEditsFromCopy(page, asPage(told), asPage(withChanges(told, was, now)))
}

/** A row with what only another one has, each item behind the one that it follows there. */
function withMissing<T>(row: readonly T[], others: readonly T[]): T[] {
  const known = new Set(row)
  const missing = new Map<T | undefined, T[]>()
  let last: T | undefined
  for (const item of others)
    if (known.has(item)) last = item
    else missing.set(last, [...(missing.get(last) ?? []), item])
  function behind(item?: T): T[] {
    const items = missing.get(item) ?? []
    missing.delete(item)
    return items
  }
  return [...behind(), ...row.flatMap((item) => [item, ...behind(item)])]
}

const SIDES = ['was', 'now', 'other'] as const
type Side = (typeof SIDES)[number]

/** A sentence in each of the texts that have it. Several may be one in another text. */
type Passage = Record<Side, Sentence[]>

const textOf = (sentences: readonly Sentence[]) =>
  sentences.map(({ text, lead }, index) => (index > 0 ? lead + text : text)).join('')

/** The other text with what was changed since. */
export function withChanges(other: string[], was: string[], now: string[], isHis = false): string[] {
  const texts = { was: sentencesOf(was), now: sentencesOf(now), other: sentencesOf(other) }
  const passageOf = passagesIn(texts)
  const [old, since, own] = SIDES.map((side) => rowOf(texts[side], passageOf)) as [Passage[], Passage[], Passage[]]

  const made = new Map(
    [...new Set([...own, ...since])].map((passage) => {
      const [was, now, other] = SIDES.map((side) => textOf(passage[side])) as [string, string, string]
      return [passage, withBoth(was, now, other, isHis)]
    }),
  )
  const [before, after, standing] = [withMissing(old, own), since, own].map((row) =>
    row.filter((passage) => made.get(passage)),
  ) as [Passage[], Passage[], Passage[]]
  const unmoved = new Set(lcsPairs(before, after, lengthOf).map(([index]) => before[index]))
  const row = withMissing(
    standing.filter((passage) => unmoved.has(passage) || passage.now.length === 0),
    after,
  )

  /** What is between two passages that stand side by side in a text. */
  const gapIn = (side: Side, passage: Passage, last?: Passage) =>
    passage[side].find(({ before }) => (before && passageOf.get(before)) === last)?.lead
  const gapBefore = (passage: Passage, last?: Passage) => {
    const [was, now, other] = SIDES.map((side) => gapIn(side, passage, last))
    const isChanged = now !== undefined && now !== was
    return (isChanged ? now : other) ?? now ?? (passage.other[0] ?? passage.now[0])?.lead
  }
  return linesOf(row.map((passage, index) => `${gapBefore(passage, row[index - 1])}${made.get(passage)}`).join(''))
}

/** As many sentences as can be stay where they are, and of two that have changed places, the longer. */
const lengthOf = ({ was, other }: Passage) => 1e6 + textOf(was.length > 0 ? was : other).length

const rowOf = (sentences: readonly Sentence[], passageOf: ReadonlyMap<Sentence, Passage>) => [
  ...new Set(sentences.flatMap((sentence) => passageOf.get(sentence) ?? [])),
]

function passagesIn(texts: Passage): ReadonlyMap<Sentence, Passage> {
  const passageOf = new Map<Sentence, Passage>()
  for (const side of SIDES)
    for (const sentence of texts[side]) passageOf.set(sentence, { was: [], now: [], other: [], [side]: [sentence] })
  function tie(pairs: [Sentence, Sentence][]) {
    for (const [one, same] of pairs) {
      const [passage, more] = [passageOf.get(one), passageOf.get(same)]
      if (!passage || !more || passage === more) continue
      for (const side of SIDES) {
        for (const sentence of more[side]) passageOf.set(sentence, passage)
        passage[side] = [...passage[side], ...more[side]].sort((a, b) => a.at - b.at)
      }
    }
  }
  const row = (side: Side) => rowOf(texts[side], passageOf)

  tie(sameSentences(texts.was, texts.other))
  // What was put back since stands in the other text still.
  const before = withMissing(row('was'), row('other'))
  tie(
    sameSentences(
      before.flatMap(({ was, other }) => (was.length > 0 ? was : other)),
      texts.now,
    ),
  )
  for (const side of ['other', 'now'] as const) {
    const [old, own] = [leftBehind(row('was'), 'was', side), leftBehind(row(side), side, 'was')]
    tie(
      [...old].flatMap(([last, paragraphs]) => {
        const others = own.get(last) ?? []
        const isFree = (sentence: Sentence) =>
          SIDES.every((one) => one === side || !passageOf.get(sentence)?.[one].length)
        if (others.length !== paragraphs.length || !others.flat().every(isFree)) return []
        return paragraphs.flatMap((one, k) =>
          one.flatMap((was) => (others[k] ?? []).map((now): [Sentence, Sentence] => [was, now])),
        )
      }),
    )
  }
  return passageOf
}

/** By each passage that another text has too, the sentences behind it that this has alone, in their paragraphs. */
function leftBehind(row: Passage[], side: Side, other: Side) {
  const left = new Map<Passage | undefined, Sentence[][]>()
  let last: Passage | undefined
  for (const passage of row) {
    if (passage[other].length > 0) last = passage
    else
      for (const sentence of passage[side]) {
        const paragraphs = left.get(last) ?? []
        const paragraph = sentence.lead.includes('\n') ? undefined : paragraphs.at(-1)
        if (paragraph) paragraph.push(sentence)
        else left.set(last, [...paragraphs, [sentence]])
      }
  }
  return left
}

/** Two changes with fewer words than these between them are of one phrase. */
const LEAST_BETWEEN = 3

/** A passage with the changes of both. A phrase that both have changed is as it is `now`: a mixture would be nobody's words. */
function withBoth(was: string, now: string, other: string, isHis: boolean): string {
  if (now === was) return other
  if (other === was || !was) return now
  if (!other && (isHis || suggestionEdits(was, now).some(({ insert }) => insert))) return now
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
