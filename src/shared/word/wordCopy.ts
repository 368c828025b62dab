// The manuscript as its editor returns it, as a copy of the book's pages: what each said before his tracked changes, and
// says after them. Only the words of its paragraphs change there. New, moved, split and joined paragraphs are told instead,
// and words that have gone to a new one stay where they were.

import type { ReturnedPage } from '../reviews/conversation'
import { goesOn } from '../reviews/goesOn'
import { type Sentence, sameSentences, sentencesOf, textOf } from '../reviews/merge/passages'
import { lcsPairs } from '../reviews/text/lcs'
import { areSame, PARAGRAPH_BREAK } from '../reviews/text/lines'
import { isWordless } from '../reviews/text/locate'
import { hasMostOf, LEAST_STANDING } from '../reviews/text/phrases'
import { cached, groupBy } from '../values'
import { changeOnPage, keyOf, oneLine, pageTexts, piecesIn, withoutMarker } from './asRead'
import type { BookPage, BookParagraph } from './bookParagraphs'
import type { TrackedParagraph } from './trackedChanges'

/** One of the manuscript that was sent. */
export interface SentParagraph {
  /** The index of its first piece among the Word file's paragraphs. */
  at: number
  was: string
  now: string
  /** What it was when he returned the file before, if he has gone on in that. */
  last?: string
}

/** One that the editor has put in. */
export interface NewParagraph {
  at: number
  text: string
  /** Its words stood elsewhere. */
  isMoved: boolean
}

const joined = (texts: readonly string[]) => texts.filter(Boolean).join(' ')

/** A paragraph runs on for as long as the end marks in it are new. */
function partedParagraphs(paragraphs: readonly TrackedParagraph[]): { sent: SentParagraph[]; added: NewParagraph[] } {
  const [sent, added]: [SentParagraph[], NewParagraph[]] = [[], []]
  let isOpen = false
  for (const [at, paragraph] of paragraphs.entries()) {
    const { was, now } = paragraph
    const last = isOpen ? sent.at(-1) : undefined
    if (!was && now) added.push({ at, text: now, isMoved: false })
    else if (was && last) Object.assign(last, { was: joined([last.was, was]), now: joined([last.now, now]) })
    else if (was) sent.push({ at, was, now })
    isOpen = paragraph.added && (isOpen || !!was)
  }
  return { sent, added }
}

/**
 * What the editor has made of the manuscript. One that he has cut and written anew in its place is a corrected one. The sentences of
 * a paragraph that he has moved are back where they stood, each with what he has written behind it there.
 */
export function editedManuscript(paragraphs: readonly TrackedParagraph[]) {
  const { sent, added } = partedParagraphs(paragraphs)
  if (added.length === 0) return { sent, added }
  // Each paragraph counts as a page, so that its sentences are looked for in itself first.
  const sentences = (texts: readonly string[]) => sentencesOf(texts.map((text) => (text ? [text] : [])))
  const before = sentences(sent.map(({ was }) => was))
  const after = sentences([...sent.map(({ now }) => now), ...added.map(({ text }) => text)])
  const sentencesIn = groupBy(after, ({ page }) => page)
  const isNew = ({ page }: Sentence) => page >= sent.length
  const stands = cached((page: number) => hasMostOf(sent[page]?.now ?? ''))
  /** Where those stood that have stayed in their paragraph, and those in new ones. */
  const sources = new Map<Sentence, Sentence>()
  for (const [one, heir] of sameSentences(before, after)) {
    // What stands in its own paragraph has only been copied.
    const isHeir = isNew(heir) ? !stands(one.page)(one.text) : heir.page === one.page
    if (isHeir && !sources.has(heir)) sources.set(heir, one)
  }

  const staying = sent.flatMap(({ now, at }) => (now ? at : []))
  const inPlace = new Set<NewParagraph>()
  for (const [index, paragraph] of added.entries()) {
    const own = sentencesIn.get(sent.length + index) ?? []
    const from = own.flatMap((sentence) => sources.get(sentence) ?? [])
    const place = from.find(({ page }) => {
      const [start, end] = [sent[page]?.at ?? 0, paragraph.at].sort((a, b) => a - b) as [number, number]
      return !sent[page]?.now && !staying.some((at) => start < at && at < end)
    })
    // A few words may begin any paragraph, and have come from elsewhere only with all of theirs.
    if (!place)
      for (const sentence of own)
        if (!sentence.isPhrase && sources.get(sentence)?.line !== sentence.line) sources.delete(sentence)
    const heirs = own.filter((sentence) => sources.has(sentence))
    // With few words from elsewhere, it is a new one.
    paragraph.isMoved = textOf(heirs).length >= paragraph.text.length * LEAST_STANDING
    if (place) inPlace.add(paragraph)
    else if (!paragraph.isMoved) continue
    let [last] = from
    for (const sentence of own) {
      last = place ?? sources.get(sentence) ?? last
      if (last) sources.set(sentence, last)
    }
  }

  const back = groupBy(after.filter(isNew), (sentence) => sources.get(sentence)?.page)
  const edited = sent.map((paragraph, page): SentParagraph => {
    const all = [...(sentencesIn.get(page) ?? [])]
    for (const sentence of back.get(page)?.toReversed() ?? []) {
      const { at = 0 } = sources.get(sentence) ?? {}
      const last = all.findLastIndex((one) => !isNew(one) && (sources.get(one)?.at ?? at) < at)
      all.splice(last + 1, 0, sentence)
    }
    return back.has(page) ? { ...paragraph, now: textOf(all).replaceAll(PARAGRAPH_BREAK, ' ') } : paragraph
  })
  return { sent: edited, added: added.filter((paragraph) => !inPlace.has(paragraph)) }
}

/** What the editor had made of a paragraph, by its words as it was sent. Of those that are alike, each is there. */
export function returnedParagraphs(sent: readonly SentParagraph[]): ReturnedPage[] {
  const changed = new Set(sent.flatMap(({ was, now }) => (was === now ? [] : was)))
  return sent.flatMap(({ was, now }) => (changed.has(was) ? { name: was, lines: now ? [now] : [] } : []))
}

/**
 * A file has all of its changes whenever it is returned. This tells what it had the last time. Undefined if he has begun anew, in
 * another file.
 */
export function sinceReturned(sent: readonly SentParagraph[], returned: readonly ReturnedPage[]) {
  const earlier = groupBy(returned, ({ name }) => name)
  const since = sent.map((paragraph) => {
    const known = earlier.get(paragraph.was)?.shift()
    return { ...paragraph, last: known ? known.lines.join('') : paragraph.was }
  })
  const textsOf = (time: 'was' | 'last' | 'now') => since.map((one) => one[time])
  const [was, last] = [textsOf('was'), textsOf('last')]
  return areSame(was, last) || !goesOn(was, last, textsOf('now')) ? undefined : since
}

export interface PlacedParagraph extends SentParagraph {
  page: BookPage
  /** The author's paragraph, if she has left it as it was, or has made his changes. */
  own?: BookParagraph
}

/** Where the paragraphs are in the book by now. One that the author has changed is where the one before it is. */
export function inBook(sent: readonly SentParagraph[], book: readonly BookParagraph[]): PlacedParagraph[] {
  const owners = new Map<SentParagraph, BookParagraph>()
  const free = new Set(book)
  function take(one?: SentParagraph, own?: BookParagraph) {
    if (one && own && free.delete(own)) owners.set(one, own)
  }
  for (const time of ['was', 'last', 'now'] as const) {
    const others = [...free]
    const keyOfSent = (one: SentParagraph) => keyOf(one[time] ?? '')
    const left = () => sent.filter((one) => one[time] && !owners.has(one))
    const open = left()
    const keys = [open.map(keyOfSent), others.map(({ read }) => keyOf(read))] as const
    for (const [i, j] of lcsPairs(...keys)) take(open[i], others[j])
    // Of lines that are alike, nothing tells which has moved.
    const moved = groupBy([...free], ({ read }) => keyOf(read))
    for (const [key, [one, another]] of groupBy(left(), keyOfSent)) {
      const [own, twin] = moved.get(key) ?? []
      if (!another && !twin) take(one, own)
    }
  }
  let page = (owners.get(sent.find((one) => owners.has(one)) as SentParagraph) ?? book[0])?.page
  return sent.flatMap((one) => {
    const own = owners.get(one)
    page = own?.page ?? page
    return page ? { ...one, page, own } : []
  })
}

/** What a paragraph says on its page: a text for each of its blocks. */
interface PageTexts {
  sent: string[]
  /** When he returned the file before, or else as it was sent. */
  was: string[]
  now: string[]
  /** The page cannot have a line break that is new there. */
  lostBreak?: boolean
  /** The change has no words of the page to stand on. */
  cannotChange?: boolean
}

export function onPage({ was, last = was, now, own }: PlacedParagraph): PageTexts {
  const { pieces, read } = own ?? { pieces: piecesIn(withoutMarker(was)), read: keyOf(was) }
  const texts = pageTexts(pieces)
  const known = [was, last, now].find((text) => keyOf(text) === keyOf(read)) ?? was
  const worded = read === oneLine(known) ? String : withoutMarker
  // A line that only holds a field cannot be told from the next one, such as on a title page.
  const canChange = !texts.every(isWordless)
  const [sent, before, after] = [was, last, now].map((text) => {
    if (text === known) return { texts, lostBreak: false }
    const change = canChange ? changeOnPage(pieces, worded(known), worded(text)) : undefined
    const replaced = new Map(change?.edits.map(({ block, replace }) => [block, replace]))
    return change && { texts: texts.map((own, block) => replaced.get(block) ?? own), lostBreak: change.lostBreak }
  })
  if (!sent || !before || !after) return { sent: texts, was: texts, now: texts, cannotChange: last !== now }
  return { sent: sent.texts, was: before.texts, now: after.texts, lostBreak: after.lostBreak && !before.lostBreak }
}
