// Which words of a passage are still there in a later one, as the editor or the author has left it.

import { sum } from '../../values'
import { alignedStretches, type Stretch } from './align'
import { type Atom, atomsOf, isSign, sentencesOf, touchesWord } from './atoms'
import { lcsPairs, MOST_CELLS, type Pair } from './lcs'
import { LEAST_STANDING } from './phrases'
import { endsWithJoint, leavingWhole, startsWithJoint } from './wholeChanges'

export const NONE = -1

/**
 * For each atom of the first lines, the index of the one that it is among those of the second, or `NONE`. New lines
 * may have come between the parts of one.
 */
function heirsOf(before: readonly string[], after: readonly string[]): number[] {
  const [was, now] = [before, after].map((lines) => lines.map((line) => atomsOf([line]))) as [Atom[][], Atom[][]]
  // A word of one sentence is not one of another: both may have "as if it were".
  return heirsWithin(was, now, (a, b) => heirsWithin(sentencesOf(a), sentencesOf(b), heirsOfEach), true)
}

/** Of two lists of passages, those that stand for each other have `heirsIn` them. */
function heirsWithin(
  before: Atom[][],
  after: Atom[][],
  heirsIn: (a: Atom[], b: Atom[]) => number[],
  mayPart = false,
): number[] {
  const textsOf = (passages: Atom[][]) => passages.map((atoms) => keysOf(atoms).join(' '))
  let end = 0
  const stretches = alignedStretches(textsOf(before), textsOf(after), { mayPart })
  return (mayPart ? withNewBeside(stretches) : stretches).flatMap(({ kind, gone, came }) => {
    const [a, b, start] = [before.slice(...gone).flat(), after.slice(...came).flat(), end]
    end += b.length
    if (kind === 'same') return a.map((_, index) => start + index)
    return kind === 'unaligned' ? a.map(() => NONE) : heirsIn(a, b).map((heir) => (heir < 0 ? NONE : start + heir))
  })
}

/** A new line may begin or end with what she has put there of the one beside it. */
function withNewBeside(stretches: readonly Stretch[]): Stretch[] {
  const result: Stretch[] = []
  for (const stretch of stretches) {
    const last = result.at(-1)
    const areNew = [last, stretch].map((one) => one?.gone[0] === one?.gone[1])
    const [other] = [last, stretch].filter((one) => one?.kind === 'changed')
    if (last && other && areNew.includes(true))
      result[result.length - 1] = { kind: 'changed', gone: other.gone, came: [last.came[0], stretch.came[1]] }
    else result.push(stretch)
  }
  return result
}

const keysOf = (atoms: readonly Atom[]) => atoms.map(({ key }) => key)

const lengthOfWords = (atoms: readonly Atom[]) => sum(atoms.map((atom) => (isSign(atom) ? 0 : atom.text.length)))

function heirsOfEach(a: Atom[], b: Atom[]): number[] {
  if (a.length * b.length > MOST_CELLS) return a.map(() => NONE)
  const [was, now] = [keysOf(a), keysOf(b)]
  // "Well-known, well-liked" has lost its first word, and not "known, well-".
  const startsWord = (keys: readonly string[], index: number) => !touchesWord(keys === was ? a : b, index)
  const pairs = leavingWhole(lcsPairs(was, now), was, now, startsWithJoint, endsWithJoint, startsWord)
  // With less in common it is another sentence: "it" and "the" are in every one.
  const kept = lengthOfWords(pairs.flatMap(([index]) => a[index] ?? []))
  const isOther = kept < Math.min(lengthOfWords(a), lengthOfWords(b)) / 2
  return heirsFrom(isOther ? [] : pairs, a.length)
}

/** Those of the words among these atoms. A stop says little of where they are, unless they are nothing but signs. */
function heirsOfWords(atoms: readonly Atom[], heirs: readonly number[]): readonly number[] {
  const ofWords = heirs.filter((_, index) => !isSign(atoms[index]))
  return ofWords.length > 0 ? ofWords : heirs
}

/** How much of the first lines is still there, from 0 to 1. */
function keptShare(before: readonly string[], after: readonly string[]): number {
  const heirs = heirsOfWords(atomsOf(before), heirsOf(before, after))
  return heirs.filter((heir) => heir >= 0).length / (heirs.length || 1)
}

/** Whether at least half of them is, corrected or not. */
export const isMostLeft = (before: readonly string[], after: readonly string[]) =>
  keptShare(before, after) >= LEAST_STANDING

function heirsFrom(pairs: readonly Pair[], length: number): number[] {
  const heirs = new Map(pairs)
  return Array.from({ length }, (_, index) => heirs.get(index) ?? NONE)
}
