import { cached } from '../values'
import { partedLine } from './merge/passages'
import { alignedStretches } from './text/align'
import { wordsIn } from './text/phrases'

type Text = readonly string[]

/**
 * Whether an editor who returns his copy once more went on in what he had returned `last`, and has not begun anew in another copy
 * of what he was `sent`: whichever takes fewer steps. To take something out is one, and to write as many as there are words. To
 * put back what was sent takes none: a scene that he had cut is best offered in either case.
 */
export function goesOn(sent: Text, last: Text, now: Text): boolean {
  const parted = cached((line: string) => partedLine(line).map(({ text }) => text))
  const [was, then, his] = [sent, last, now].map((text) => text.flatMap(parted)) as [string[], string[], string[]]
  /** Of his sentences, the words that are in none of the texts so far. */
  const written = new Map<string, string[]>()
  function stepsFrom(text: string[]): number {
    for (const sentence of text) written.set(sentence, [])
    let steps = 0
    for (const { kind, gone, came } of alignedStretches(text, his)) {
      if (kind === 'same') continue
      const old = new Set(text.slice(...gone).flatMap(wordsIn))
      if (old.size > 0) steps++
      for (const sentence of his.slice(...came)) {
        const words = (written.get(sentence) ?? wordsIn(sentence)).filter((word) => !old.has(word))
        written.set(sentence, words)
        steps += words.length
      }
    }
    return steps
  }
  // What was sent comes first: he had that in both cases.
  const anew = stepsFrom(was)
  return stepsFrom(then) <= anew
}
