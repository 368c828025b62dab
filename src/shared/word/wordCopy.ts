// The manuscript as its editor returns it, as a copy of the book's pages: what each said before his tracked changes, and
// says after them. Only the words of its paragraphs change there. New, moved, split and joined paragraphs are told instead,
// and words that have gone to a new one stay where they were.

import type { ReturnedPage } from '../reviews/conversation'
import { goesOn } from '../reviews/goesOn'
import { type Sentence, sameSentences, sentencesOf } from '../reviews/merge/passages'
import { lcsPairs } from '../reviews/text/lcs'
import { isWordless } from '../reviews/text/locate'
import { hasMostOf } from '../reviews/text/phrases'
import { cached, groupBy } from '../values'
import { changeOnPage, keyOf, oneLine, pageTexts, withoutMarker } from './asRead'
import type { BookPage, BookParagraph } from './bookParagraphs'
import type { TrackedParagraph } from './trackedChanges'

/** One of the manuscript that was sent. */
export interface SentParagraph {
  /** The index of its first piece among the Word file's paragraphs. */
  at: number
  was: string
  now: string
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
 * What the editor has made of the manuscript. One that he has cut and written anew in its place is a corrected one.
 */
export function editedManuscript(paragraphs: readonly TrackedParagraph[]) {
  const { sent, added } = partedParagraphs(paragraphs)
  // Each paragraph counts as a page, so that its sentences are looked for in itself first.
  const sentences = (texts: readonly string[]) => sentencesOf(texts.map((text) => (text ? [text] : [])))
  const before = sentences(sent.map(({ was }) => was))
  const after = sentences([...sent.map(({ now }) => now), ...added.map(({ text }) => text)])
  const isNew = ({ page }: Sentence) => page >= sent.length
  const stands = cached((page: number) => hasMostOf(sent[page]?.now ?? ''))
  // What stands in its own paragraph has only been copied.
  const isMoved = ([one, heir]: [Sentence, Sentence]) => !isNew(heir) || !stands(one.page)(one.text)
  const pairs = added.length > 0 ? sameSentences(before, after).filter(isMoved) : []
  const heirs = groupBy(pairs, ([one]) => one.page)

  const staying = sent.flatMap(({ now, at }) => (now ? at : []))
  const anew = new Map<SentParagraph, NewParagraph[]>()
  for (const [page, pairs] of heirs)
    for (const index of new Set(pairs.flatMap(([, heir]) => (isNew(heir) ? heir.page - sent.length : [])))) {
      const [source, paragraph] = [sent[page], added[index]]
      if (!source || !paragraph) continue
      const [start, end] = [source.at, paragraph.at].sort((a, b) => a - b) as [number, number]
      const isInPlace = !source.now && !staying.some((at) => start < at && at < end)
      if (isInPlace && !paragraph.isMoved) anew.set(source, [...(anew.get(source) ?? []), paragraph])
      paragraph.isMoved = true
    }

  const inPlace = new Set([...anew.values()].flat())
  const edited = sent.map((paragraph, page): SentParagraph => {
    const written = anew.get(paragraph)
    if (written) return { ...paragraph, now: joined(written.map(({ text }) => text)) }
    const inOrder = (heirs.get(page) ?? []).toSorted(([one], [other]) => one.at - other.at)
    const left = inOrder.flatMap(([, heir]) => (isNew(heir) || heir.page === page ? heir : []))
    if (!left.some(isNew)) return paragraph
    const own = after.filter((sentence) => sentence.page === page)
    for (const [index, heir] of left.entries())
      if (isNew(heir)) own.splice(own.indexOf(left[index - 1] as Sentence) + 1, 0, heir)
    return { ...paragraph, now: joined(own.map(({ text }) => text)) }
  })
  return { sent: edited, added: added.filter((paragraph) => !inPlace.has(paragraph)) }
}

/** What the editor had made of a paragraph, by its words as it was sent. Of those that are alike, each is there. */
export function returnedParagraphs(sent: readonly SentParagraph[]): ReturnedPage[] {
  const changed = new Set(sent.flatMap(({ was, now }) => (was === now ? [] : was)))
  return sent.flatMap(({ was, now }) => (changed.has(was) ? { name: was, lines: now ? [now] : [] } : []))
}

/**
 * A file has all of its changes whenever it is returned. This leaves those that he has made since. Undefined if he has begun
 * anew, in another file.
 */
export function sinceReturned(sent: readonly SentParagraph[], returned: readonly ReturnedPage[]) {
  const earlier = groupBy(returned, ({ name }) => name)
  const then = new Map(
    sent.flatMap((paragraph) => {
      const known = earlier.get(paragraph.was)?.shift()
      return known ? [[paragraph, known.lines.join('')] as const] : []
    }),
  )
  const last = sent.map((paragraph) => then.get(paragraph) ?? paragraph.was)
  const [was, now] = [sent.map(({ was }) => was), sent.map(({ now }) => now)]
  if (then.size === 0 || !goesOn(was, last, now)) return undefined
  return sent.map((paragraph, index): SentParagraph => ({ ...paragraph, was: last[index] ?? '' }))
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
  for (const side of ['was', 'now'] as const) {
    const others = [...free]
    const left = () => sent.filter((one) => one[side] && !owners.has(one))
    const open = left()
    const keys = [open.map((one) => keyOf(one[side])), others.map(({ read }) => keyOf(read))] as const
    for (const [i, j] of lcsPairs(...keys)) take(open[i], others[j])
    // Of lines that are alike, nothing tells which has moved.
    const moved = groupBy([...free], ({ read }) => keyOf(read))
    for (const [key, [one, another]] of groupBy(left(), (one) => keyOf(one[side]))) {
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

/** What a paragraph says on its page before and after the changes: a text for each of its blocks. */
interface PageTexts {
  was: string[]
  now: string[]
  /** The page cannot have a line break that is new there. */
  lostBreak?: boolean
  /** The change has no words of the page to stand on. */
  cannotChange?: boolean
}

export function onPage({ was, now, own }: PlacedParagraph): PageTexts {
  if (!own) return { was: [withoutMarker(oneLine(was))], now: [withoutMarker(oneLine(now))] }
  const before = pageTexts(own.pieces)
  if (was === now) return { was: before, now: before }
  const isMade = keyOf(own.read) !== keyOf(was)
  const [old, wished] = isMade ? [now, was] : [was, now]
  const isTyped = own.read === oneLine(old)
  const change = changeOnPage(
    own.pieces,
    0,
    ...([old, wished].map(isTyped ? String : withoutMarker) as [string, string]),
  )
  // A line that only holds a field cannot be told from the next one, such as on a title page.
  if (before.every(isWordless)) return { was: before, now: before, cannotChange: true }
  const after = before.map((text, block) => change?.edits.find((edit) => edit.block === block)?.replace ?? text)
  return {
    ...(isMade ? { was: after, now: before } : { was: before, now: after }),
    lostBreak: change?.lostBreak && !isMade,
    cannotChange: !change,
  }
}
