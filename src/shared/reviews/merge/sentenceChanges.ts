// What an editor makes of the sentences of a paragraph.

import { alignedStretches, heirsInPlace, type Span } from '../text/align'
import { leftSearch } from '../text/heirs'
import { commonEnds } from '../text/lcs'
import type { Change } from '../text/lines'
import { hasPhrase, wordsIn } from '../text/phrases'
import { SENTENCE_GAP } from '../text/sentenceGaps'

const sentencesIn = (text: string) => text.split(SENTENCE_GAP)

const joined = (...sentences: string[]) => sentences.filter(Boolean).join(' ')

/** All sentences, with what he makes of them. Those that he leaves are among them. */
export function sentenceChanges(find: string, replace: string): Change[] {
  const [was, now] = [sentencesIn(find), sentencesIn(replace)]
  const changes: Change[] = []
  for (const { gone, came } of alignedStretches(was, now)) {
    const change = { find: joined(...was.slice(...gone)), replace: joined(...now.slice(...came)) }
    const last = changes.at(-1)
    if (last && areOne(last, change)) {
      last.find = joined(last.find, change.find)
      last.replace = joined(last.replace, change.replace)
    } else changes.push(change)
  }
  return changes
}

/** Whether he has recast two sentences as one, or one as two, and not cut or added one beside another. */
function areOne(before: Change, after: Change): boolean {
  const isWhole = ({ find, replace }: Change) => !find || !replace
  return isWhole(after) ? isRecast(before, 'tail') : isWhole(before) && isRecast(after, 'head')
}

/** More words than these are no correction. */
export const MOST_CORRECTED = 2

/** At one end. */
function isRecast({ find, replace }: Change, end: 'head' | 'tail'): boolean {
  const [was, now] = [wordsIn(find), wordsIn(replace)]
  const left = commonEnds(was, now)
  return left[end] === 0 && Math.max(was.length, now.length) - left.head - left.tail > MOST_CORRECTED
}

/** Where the author has each sentence, also one that she has both moved and corrected. */
function placesOfEach(was: string[], now: string[]): (Span | undefined)[] {
  const inPlace = heirsInPlace(was, now)
  const isOther = (at: number) => !inPlace.some((heir) => heir && heir[0] <= at && at < heir[1])
  const others = [...now.keys()].filter(isOther).map((at) => ({ at, has: leftSearch(now.slice(at, at + 1)) }))
  return inPlace.map((heir, k) => {
    const sentence = was[k] ?? ''
    if ((heir && heir[0] < heir[1]) || !hasPhrase(sentence)) return heir
    const [moved, second] = others.filter(({ has }) => has(sentence))
    return moved && !second ? [moved.at, moved.at + 1] : heir
  })
}

type Lines = readonly string[]

/** A passage as the editor got it and as he wants it. If it is one paragraph, the author's order of its sentences counts. */
export function inHerOrder(find: Lines, wanted: Lines, own: Lines): [Lines, Lines] {
  if (find.length !== 1 || wanted.length !== 1) return [find, wanted]
  const heirs = placesOfEach(find.flatMap(sentencesIn), own.flatMap(sentencesIn))
  let [index, place] = [0, 0]
  const changes = sentenceChanges(find.join(), wanted.join()).map((change) => {
    // A new one goes along with the one before it.
    if (change.find) {
      const [first, ...others] = heirs.slice(index, index + sentencesIn(change.find).length)
      // Of several, she may have moved only one.
      if (first && others.every((heir, k) => heir?.[0] === first[0] + k + 1)) place = first[0]
      index += others.length + 1
    }
    return { ...change, place }
  })
  const ordered = changes.toSorted((a, b) => a.place - b.place)
  if (ordered.every((change, k) => change === changes[k])) return [find, wanted]
  return [[joined(...ordered.map(({ find }) => find))], [joined(...ordered.map(({ replace }) => replace))]]
}
