// The author has changed some of the words that an editor changes in a paragraph. Her sentence stays as she has it, and what
// he does to others can still be made.

import { losesOrDoubles } from '../moves/moves'
import { type Change, PARAGRAPH_BREAK } from '../text/lines'
import { isTelling, wordsIn } from '../text/phrases'
import { lacksMark, merged } from './merge'
import type { Merger } from './rebase'
import { sentenceChanges } from './sentenceChanges'

function keepsWord({ find, replace }: Change): boolean {
  const words = new Set(wordsIn(replace))
  return wordsIn(find).some((word) => words.has(word))
}

/** For one paragraph. Undefined when what is left belongs to what is given up. */
export const mergedInPart: Merger = (find, wanted, own, elsewhere) => {
  if (find.length !== 1 || wanted.length !== 1) return undefined
  const sentences = sentenceChanges(find.join(), wanted.join())
  const made = new Set<Change>()
  let result = [...own]
  let inPart = ''
  for (const sentence of sentences.filter(({ find, replace }) => find !== replace)) {
    made.add(sentence)
    const wished = sentences.flatMap((one) => (made.has(one) ? one.replace : one.find) || []).join(' ')
    const both = merged(find, [wished], own, elsewhere)
    if (both) [result, inPart] = [both, wished]
    // With the rest, a sentence that he cuts, adds or replaces would count as cut or added.
    else if (keepsWord(sentence)) made.delete(sentence)
    else return undefined
  }
  const all = wordsIn(find.join())
  // What the paragraph has several times, such as "that", comes and goes by chance.
  const isMoved = (word: string) => isTelling(word) && all.indexOf(word) === all.lastIndexOf(word)
  const telling = (text: string) => wordsIn(text).filter(isMoved).join(' ')
  const ends = sentences.map((sentence) => {
    const edit = { find: telling(sentence.find), replace: telling(sentence.replace) }
    return { edit, own: made.has(sentence) ? edit : { find: '', replace: '' } }
  })
  const isTorn = lacksMark(inPart) && !lacksMark(wanted.join())
  return isTorn || losesOrDoubles(ends) ? undefined : { replace: result.join(PARAGRAPH_BREAK), inPart }
}
