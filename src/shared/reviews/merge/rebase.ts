// An edit quotes the page as its editor had it. Where the author has since changed the words around what it changes,
// this puts it into her words.

import { cached, countLeading } from '../../values'
import { MAX_CONTEXT } from '../fromCopy/editSpans'
import { partedEnds } from '../fromCopy/movedBorders'
import { alignedStretches, likeness, MOST_BETWEEN, type Span, wordSet } from '../text/align'
import { atomsOf, startsSentence } from '../text/atoms'
import { isMostLeft, keptShare, mostWordsSearch } from '../text/heirs'
import { BREAK, type Change, isJoined, linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK } from '../text/lines'
import {
  type FindPlace,
  findPlaces,
  LONG_PARAGRAPH,
  looseText,
  type Prose,
  paragraphsWith,
  placeIn,
  proseOf,
  type TextBlock,
  timesSaid,
} from '../text/locate'
import {
  bareText,
  isTelling,
  LEAST_LEFT,
  LEAST_STANDING,
  LONG_RUN,
  phraseSearch,
  phrasesIn,
  phrasesOf,
  wordsIn,
} from '../text/phrases'
import { SENTENCE_GAP } from '../text/sentenceGaps'
import { suggestionEdits } from '../text/suggestionEdits'
import { meetInWord, wordSpans } from '../text/words'
import { merged, mergedInPart } from './merge'

/** No editor's change is longer, and a stranger's would take minutes. */
const MOST_LINES = 300

/** With less in common, a passage may be another one. */
const LEAST_SHARED = 0.6

/** An edit in the author's words: what it replaces, and by what. */
export interface Rebased {
  at: FindPlace
  replace: string
  /** The edit's own replacement as far as it is made, if that is not all. */
  inPart?: string
}

/** For an edit whose own words are not there. `changed` when she has changed what it changes. */
export const rebased = (blocks: readonly TextBlock[], edit: Change) => wholly(rebasedInPart(blocks, edit))

const wholly = (own: Rebased | 'changed' | undefined) =>
  own && own !== 'changed' && own.inPart !== undefined ? 'changed' : own

/** As `rebased`, also where only some of it can be made. */
export function rebasedInPart(
  blocks: readonly TextBlock[],
  { find, replace }: Change,
): Rebased | 'changed' | undefined {
  const [lines, wanted] = [linesOf(find), linesOf(replace)]
  const stretch = ownStretch(blocks, lines, wanted)
  return Array.isArray(stretch) ? mergedIn(blocks, lines, wanted, stretch) : stretch
}

/** Where the author has the passage now. `changed` when that cannot be told. */
function ownStretch(blocks: readonly TextBlock[], lines: string[], wanted: string[]): Span | 'changed' | undefined {
  if (lines.length > MOST_LINES || wanted.length > MOST_LINES) return undefined
  const stretches = stretchesLike(blocks, lines, Math.max(lines.length, wanted.length))
  if (!stretches.some(({ isTold }) => isTold)) return undefined
  const texts = proseOf(blocks).paragraphs.map(({ trimmed }) => trimmed)
  const [best, rival] = stretches
    .map(({ stretch, isTold }) => ({ stretch, isTold, share: shareOf(lines, texts.slice(...stretch)) }))
    .sort((a, b) => b.share - a.share)
  if (!best?.isTold || best.share < LEAST_SHARED) return undefined
  // She may have changed a word in the line that is meant, and another line have all but one of its words.
  if (rival && (best.share - rival.share) * lines.flatMap(wordsIn).length <= 1) return 'changed'
  const withEnds = withPartedEnds(lines, wanted, texts, best.stretch)
  const stretch = withEnds && withRest(lines, texts, withParts(lines, texts, withEnds))
  return stretch && !hasCorrectedEnd(lines, wanted, texts, stretch) ? stretch : 'changed'
}

/** One page may be asked for hundreds of paragraphs. */
const phrasesOnPage = new WeakMap<Prose, ReturnType<typeof phraseSearch>>()

/**
 * Whole paragraphs as the author has them now. Undefined if they may be others, or if she has parted them or joined more to
 * them. `lookalikes` are those that stood beside them: she may have deleted the one that is meant, and left one of these.
 */
export function inOwnParagraphs(
  blocks: readonly TextBlock[],
  passage: string,
  lookalikes: readonly string[] = [],
): string | undefined {
  const prose = proseOf(blocks)
  const { paragraphs } = prose
  const lines = linesOf(passage)
  const changed = lines.filter((line) => !paragraphs.some(({ trimmed }) => trimmed === line))
  if (changed.length === 0) return passage
  // One of a few words may be another.
  const found =
    changed.every((line) => phrasesOf(line).length > 1) && rebased(blocks, { find: passage, replace: passage })
  if (!found || found === 'changed') return undefined
  const own = linesOf(found.at.original)
  const stands = phrasesOnPage.get(prose) ?? phraseSearch(prose.text)
  phrasesOnPage.set(prose, stands)
  const isOwn = phraseSearch(own.join('\n'))
  // Words that she has cut may have “out of the” among them, which stands anywhere.
  const words = wordsIn(passage)
  const runs = [...phrasesIn(words, Math.min(LONG_RUN, words.length))]
  const isWhole = runs.every((run) => isOwn(run) || !stands(run))
  const isOther = (line: string) => {
    const share = Math.max(LEAST_STANDING, keptShare([line], lines))
    return lookalikes.filter(mostWordsSearch(line)).some((other) => keptShare([line], [other]) >= share)
  }
  const isMore = (line: string) => lines.some((was) => isJoined(was, line, lookalikes))
  return isWhole && isMostLeft(own, lines) && !own.some((line) => isOther(line) || isMore(line))
    ? own.join(PARAGRAPH_BREAK)
    : undefined
}

const SPEECH = /["“”„«»‘]/

/**
 * Returns whether somebody else says what one of a few short lines says. Where the author has renamed a speaker, the old
 * name is gone.
 */
function othersSearch(blocks: readonly TextBlock[], lines: string[]): (text: string) => boolean {
  const short =
    lines.length > MAX_CONTEXT + 1 ? [] : lines.filter((line) => line.length < LONG_PARAGRAPH && SPEECH.test(line))
  const namesOnlyIn = (text: string, other: string) =>
    atomsOf([text]).filter((atom, k, atoms) => {
      const isName = /^\p{Lu}\p{L}/u.test(atom.text) && atom.lead !== '' && !startsSentence(atoms, k)
      return isName && !looseText(other).includes(atom.key)
    })
  return (text) =>
    short.some((line) => {
      const isLeft = namesOnlyIn(line, text).some(({ key }) => findPlaces(blocks, key).length > 0)
      return isLeft && namesOnlyIn(text, line).length > 0 && isMostLeft([line], [text])
    })
}

/** How much of the passage is left, or how much of hers comes from it. With little left, hers may only quote it. */
function shareOf(lines: string[], own: string[]): number {
  const left = keptShare(lines, own)
  return left < LEAST_LEFT ? left : Math.max(left, keptShare(own, lines))
}

/** Fewer words than this may have been a paragraph before. */
const LEAST_PARTED = 3
/** How many paragraphs she may have made of them. */
const MOST_PARTED = 4

/**
 * The stretch with the first or last sentences of the passage, where the edit changes those and she has parted them from
 * the rest. Undefined when they are too few words to tell that.
 */
function withPartedEnds(lines: string[], wanted: string[], texts: string[], [start, end]: Span): Span | undefined {
  const [before, behind] = [texts.slice(Math.max(0, start - MOST_PARTED), start), texts.slice(end, end + MOST_PARTED)]
  const { head, tail } = partedEnds(lines, [wanted, texts.slice(start, end)], { before, behind })
  if ([head, tail].some((part) => part && wordsIn(part).length < LEAST_PARTED)) return undefined
  return [head ? start - before.length : start, tail ? end + behind.length : end]
}

/** Returns whether another sentence has most of this one's words. */
function alikeSearch(text: string): (other: string) => boolean {
  const words = wordSet(text)
  return (other) => likeness(words, wordSet(other)) > LEAST_STANDING
}

/**
 * Whether the paragraph beside the stretch may be a short sentence of the passage's end that the edit changes, and that the
 * author has parted from the rest and corrected.
 */
function hasCorrectedEnd(lines: string[], wanted: string[], texts: string[], [start, end]: Span): boolean {
  const left = wanted.concat(texts.slice(start, end)).flatMap((text) => text.split(SENTENCE_GAP))
  const isHers = (sentence = '', beside = '') => alikeSearch(sentence)(beside) && !left.some(alikeSearch(sentence))
  const [first, last] = [lines[0], lines.at(-1)].map((line = '') => line.split(SENTENCE_GAP))
  return isHers(first?.[0], texts[start - 1]) || isHers(last?.at(-1), texts[end])
}

/**
 * For an edit whose words stand `at` a place, be it in other quotation marks, which stay. Where she has written on in their
 * paragraphs, a new one comes beside those and not between her words.
 */
export function rebasedAt(blocks: readonly TextBlock[], { find, replace }: Change, at: FindPlace): Rebased | 'changed' {
  const { paragraphs } = proseOf(blocks)
  const first = countLeading(paragraphs, ({ pos, text }) => pos + text.length < at.from)
  const last = countLeading(paragraphs, ({ pos }) => pos <= at.to) - 1
  const [start, end] = [paragraphs[first], paragraphs[last]]
  const [lines, wanted, own] = [find, replace, at.original].map(linesOf) as [string[], string[], string[]]
  if (!start || !end || lines.length > MOST_LINES || wanted.length > MOST_LINES) return { at, replace }

  const [before, after] = [start.text.slice(0, at.from - start.pos), end.text.slice(at.to - end.pos)]
  const isExact = own.join('\n') === lines.join('\n')
  // To look for a better place in a long paragraph is slow, and may be in vain.
  const isBesideHers = () =>
    !isExact ||
    suggestionEdits(find, replace).some(
      ({ from, to }) => (from === 0 && before.trim()) || (to === find.length && after.trim()),
    )
  if ((find + replace).includes('\n') && (before.trim() || after.trim()) && isBesideHers()) {
    const more = Math.max(0, wanted.length - lines.length)
    const result = wholly(mergedIn(blocks, lines, wanted, [Math.max(0, first - more), last + 1 + more])) ?? 'changed'
    // An AI app may quote only a part of a sentence.
    if (result !== 'changed' || !isExact) return result
  }
  if (isExact && addsSame({ find, replace }, after)) {
    const result = wholly(mergedIn(blocks, lines, wanted, [first, last + 1])) ?? 'changed'
    if (result !== 'changed') return result
  }
  const words = (isExact ? undefined : merged(lines, wanted, own)?.join(PARAGRAPH_BREAK)) ?? replace
  if (!words) return { at: withSpace(proseOf(blocks), at, before, after), replace }
  // Both may have written right behind a sign, such as a scene break's last star.
  const lead = meetInWord(before.slice(-1), words.charAt(0)) ? ' ' : ''
  const trail = meetInWord(words.slice(-1), after.charAt(0)) ? ' ' : ''
  return { at, replace: lead + words + trail }
}

/** Whether she has a sentence behind these words that he adds there with others: he may have got it from her. */
function addsSame({ find, replace }: Change, after: string): boolean {
  const added = replace.startsWith(find) ? replace.slice(find.length).trim().split(SENTENCE_GAP) : []
  return added.length > 1 && added.some((sentence) => sentence.includes(' ') && after.includes(sentence))
}

/** With the space that a cut would leave beside another one, or at an end of the paragraph. */
function withSpace(prose: Prose, at: FindPlace, before: string, after: string): FindPlace {
  const [leads, trails] = [/\s$/.test(before), /^\s/.test(after)]
  if (trails && (leads || !before)) return placeIn(prose, at.from, at.to + 1)
  return leads && !after ? placeIn(prose, at.from - 1, at.to) : at
}

/** In this stretch of her paragraphs. */
function mergedIn(blocks: readonly TextBlock[], lines: string[], wanted: string[], stretch: Span): Rebased | 'changed' {
  const prose = proseOf(blocks)
  const near = prose.paragraphs.slice(...stretch)
  const texts = near.map(({ trimmed }) => trimmed)
  const isOthers = othersSearch(blocks, lines)
  const meant = texts.map((text) => (isOthers(text) ? '' : text))
  const placesOf = (side: string[]) =>
    alignedStretches(side, meant, { mayPart: true }).flatMap(({ gone, came }) => (gone[0] < gone[1] ? [came] : []))
  const mergedFrom = cached((start: number) =>
    cached((end: number): Rebased | undefined => {
      const [first, last] = [near[start], near[end - 1]]
      if (!first || !last) return undefined
      const own = texts.slice(start, end)
      const both = mergedInPart(lines, wanted, own)
      const [from, to] = [first.pos + first.text.indexOf(first.trimmed), last.pos + last.text.trimEnd().length]
      if (!both) return undefined
      const inPart = both.inPart?.join(PARAGRAPH_BREAK)
      return { at: placeIn(prose, from, to), replace: both.lines.join(PARAGRAPH_BREAK), inPart }
    }),
  )
  const mergedOver = (places: Span[]) =>
    mergedFrom(Math.min(...places.map(([from]) => from)))(Math.max(...places.map(([, to]) => to)))

  const own = placesOf(lines)
  const [first, last] = [Math.min(...own.map(([from]) => from)), Math.max(...own.map(([, to]) => to))]
  const [from, to] = withRest(lines, texts, [first, last])
  own.push([from, first], [last, to])
  // What the edit adds may stand beside them already.
  const change = { find: lines.join(PARAGRAPH_BREAK), replace: wanted.join(PARAGRAPH_BREAK) }
  const all = [...own, ...placesOf(wanted)]
  const made = areTogether(all) && standsAdded(blocks, change) ? mergedOver(all) : undefined
  if (made && changesNothing(made)) return made
  return (areTogether(own) && mergedOver(own)) || 'changed'
}

/** With others between them, one may be quoted only to tell which of several like lines is meant, or be another like it. */
function areTogether(places: readonly Span[]): boolean {
  const inOrder = places.toSorted(([a], [b]) => a - b)
  return inOrder.every(([start], index) => index === 0 || inOrder.slice(0, index).some(([, end]) => start <= end))
}

/** Whether the page has all the lines that are added. One that is only like them may be what the editor moves. */
export function standsAdded(blocks: readonly TextBlock[], change: Change): boolean {
  const missing = linesBrought(change).filter((line) => wordsIn(line).length > 0 && timesSaid(blocks, line) === 0)
  return missing.length <= linesTaken(change).length
}

/** The author has made the change herself. */
export const changesNothing = ({ at, replace }: Rebased) => at.original.replace(BREAK, PARAGRAPH_BREAK) === replace

/** She may have corrected a part. With more words of its own, it was another paragraph that ends like the passage. */
const LEAST_OF_PART = 0.8

/** Whether these paragraphs of hers have different words of the lines, and so are parts of one passage. */
function areParts(lines: string[], ...parts: [string[], string[]]): boolean {
  if (parts.some((part) => keptShare(part, lines) < LEAST_OF_PART)) return false
  const [less = 0, more = 0] = parts.map((part) => keptShare(lines, part)).sort((a, b) => a - b)
  return keptShare(lines, parts.flat()) - more > less / 2
}

/** The stretch with the parts of the passage between which she has written new paragraphs, unless they may be others. */
function withParts(lines: string[], texts: string[], [start, end]: Span): Span {
  const own = texts.slice(start, end)
  const isPart = (text: string, place: number) =>
    wordsIn(text).some(isTelling) && (place < start ? areParts(lines, [text], own) : areParts(lines, own, [text]))
  const words = new Set(lines.flatMap(wordsIn))
  const isLike = (text: string) => {
    // Comparing them in order takes longer.
    const all = wordsIn(text)
    const shared = all.filter((word) => words.has(word))
    return shared.length >= all.length * LEAST_STANDING && isMostLeft([text], lines)
  }
  const least = Math.max(0, start - MOST_BETWEEN - 1)
  const like = texts.slice(least, end + MOST_BETWEEN + 1).flatMap((text, k) => {
    const place = least + k
    const isBeside = place < start || place >= end
    return isBeside && isLike(text) ? { text, place } : []
  })
  const isTold = new Set(like.map(({ text }) => bareText(text))).size === like.length
  if (!isTold || !like.every(({ text, place }) => isPart(text, place))) return [start, end]
  const places = like.map(({ place }) => place)
  return [Math.min(start, ...places), Math.max(end, ...places.map((place) => place + 1))]
}

/** The stretch with the paragraphs beside it that have the rest of the passage, and those between that come from it, too. */
function withRest(lines: string[], texts: string[], [start, end]: Span): Span {
  const isHere = phraseSearch(texts.slice(start, end).join('\n'))
  const missing = [...phrasesIn(wordsIn(lines.join('\n')), LONG_RUN)].filter((phrase) => !isHere(phrase))
  const sentences = lines.flatMap((line) => line.split(SENTENCE_GAP))
  const reach = (beside: string[]) => {
    const next = beside.findIndex((text) => missing.some(phraseSearch(text)))
    return beside.slice(0, next).every((text) => sentences.some(alikeSearch(text))) ? next + 1 : 0
  }
  const before = reach(texts.slice(Math.max(0, start - MOST_PARTED), start).reverse())
  const behind = reach(texts.slice(end, end + MOST_PARTED))
  return before + behind > 0 ? withRest(lines, texts, [start - before, end + behind]) : [start, end]
}

const MOST_RUNS = 8

/**
 * The stretches of the page that may stand for these lines, by words that both have and the page has twice at most. One is
 * told by words that are nowhere else, unless somebody else says them.
 */
function stretchesLike(blocks: readonly TextBlock[], lines: string[], margin: number) {
  const { paragraphs } = proseOf(blocks)
  const isOthers = othersSearch(blocks, lines)
  const found = new Map<number, boolean>()
  for (const line of lines) {
    const words = wordSpans(/\S+/g, line)
    const length = words.length < 4 ? 1 : words.length < 6 ? 2 : 3
    const step = Math.max(1, Math.floor((words.length - length) / MOST_RUNS))
    for (let k = 0; k + length <= words.length; k += step) {
      const run = line.slice(words[k]?.[0], words[k + length - 1]?.[1])
      const places = paragraphsWith(blocks, run)
      const own = places.length > 2 ? [] : places.filter((place) => !isOthers(paragraphs[place]?.trimmed ?? ''))
      for (const place of own) found.set(place, found.get(place) || own.length === 1)
    }
  }
  const textsAt = (places: readonly number[]) => places.map((place) => paragraphs[place]?.trimmed ?? '')
  const stretches: { stretch: Span; isTold: boolean; places: number[] }[] = []
  for (const [index, isTold] of [...found].sort(([a], [b]) => a - b)) {
    const last = stretches.at(-1)
    const [start, end] = [Math.max(0, index - margin + 1), Math.min(paragraphs.length, index + margin)]
    // She may have written new paragraphs between.
    const isNear = last && start - last.stretch[1] <= MOST_BETWEEN
    const isBeside = last && index <= last.stretch[1]
    if (isBeside || (isNear && areParts(lines, textsAt(last.places), textsAt([index])))) {
      last.stretch[1] = end
      last.isTold ||= isTold
      last.places.push(index)
    } else stretches.push({ stretch: [start, end], isTold, places: [index] })
  }
  return stretches
}
