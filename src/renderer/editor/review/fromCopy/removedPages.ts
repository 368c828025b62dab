// What an editor's copy has no more: pages that he has removed, and may have put on others.

import type { PageEntry } from '../../../../shared/book/pages/pages'
import { pageEditsFromCopy } from '../../../../shared/reviews/fromCopy/pageEdits'
import type { PageParagraph } from '../../../../shared/reviews/fromCopy/pageSteps'
import { type Sentence, sameSentences, sentencesOf, textOf } from '../../../../shared/reviews/merge/passages'
import { bareText } from '../../../../shared/reviews/text/phrases'
import { capitalized, groupBy } from '../../../../shared/values'
import { type ReadPages, textsIn } from './pageParagraphs'
import type { PagePairs, Pages } from './pairedPages'

/** Returns the changes on a removed page: nothing is cut unless the editor has put it on others. */
export function removedPages(read: ReadPages, base: Pages, now: Pages, notes: readonly PageEntry[], pairs: PagePairs) {
  let moved: ReturnType<typeof sentencesMoved> | undefined
  return (file: string, name: string, sender: string): ReturnType<typeof pageEditsFromCopy> => {
    const { paragraphs } = read(base[file] ?? '')
    moved ??= sentencesMoved(read, base, now, notes, pairs)
    const left = paragraphsLeft(paragraphs, moved.get(file))
    const isElsewhere = left.length < paragraphs.length || left.some((paragraph) => !paragraphs.includes(paragraph))
    const said = isElsewhere
      ? `${capitalized(sender)} put words of the page “${name}” on other pages and removed it. Once you have accepted that, take it off from its … menu if nothing of yours is left there.`
      : `${capitalized(sender)} removed or renamed the page “${name}”. Ask them about it; it is not changed in your book.`
    const edits = isElsewhere ? pageEditsFromCopy(name, paragraphs, left, sender).edits : []
    return { edits, notPlaceable: [said], byHand: [] }
  }
}

interface Moved extends Sentence {
  isOnNewPage: boolean
}

/** The sentences that stand on other pages now, by the file of their own. Shorter ones may do so by chance. */
function sentencesMoved(
  read: ReadPages,
  base: Pages,
  now: Pages,
  notes: readonly PageEntry[],
  { fileNow, fileBefore }: PagePairs,
) {
  const files = Object.keys(base)
  const come = Object.keys(now).filter((file) => !fileBefore(file) && !notes.some((note) => note.file === file))
  const linesOn = (text?: string) => (text === undefined ? [] : textsIn(read(text)))
  const was = sentencesOf(files.map((file) => linesOn(base[file])))
  const is = sentencesOf([...files.map((file) => fileNow(file) ?? ''), ...come].map((file) => linesOn(now[file])))
  const moved = sameSentences(was, is).flatMap(([one, same]): Moved | [] =>
    one.isPhrase && one.text === same.text ? { ...one, isOnNewPage: same.page >= files.length } : [],
  )
  return groupBy(moved, ({ page }) => files[page])
}

/** A refrain counts once. */
const wordsOf = (sentences: readonly Sentence[]) => new Set(sentences.map(({ text }) => bareText(text)))

/**
 * The paragraphs without what has `moved`. Where that is most of one, or of the page, the rest goes too: alone, it would make no
 * sense. A new page may have a few of the same lines by chance.
 */
function paragraphsLeft(paragraphs: PageParagraph[], moved: readonly Moved[] = []): PageParagraph[] {
  const body = paragraphs.filter(({ heading, note }, index) => !note && !(index === 0 && heading))
  const phrases = sentencesOf([body.map(({ text }) => text)]).filter(({ isPhrase }) => isPhrase)
  const isMostGone = wordsOf(moved).size * 2 > wordsOf(phrases).size
  const gone = wordsOf(moved.filter(({ isOnNewPage }) => !isOnNewPage))
  return paragraphs.flatMap((paragraph) => {
    if (!body.includes(paragraph)) return paragraph
    const sentences = sentencesOf([[paragraph.text]])
    const left = sentences.filter(({ text }) => !gone.has(bareText(text)))
    if (isMostGone || left.length * 2 < sentences.length) return []
    return left.length < sentences.length ? { ...paragraph, text: textOf(left) } : paragraph
  })
}
