// The sentences of an editor's new pages that will stand twice in the book, though neither the author nor he has them twice: he
// has put them there, and she elsewhere.

import { isUndecided, type ReviewPage, type SuggestedEdit } from '../../../shared/reviews/review'
import { type Change, linesBrought, linesOf, linesTaken } from '../../../shared/reviews/text/lines'
import { phrasesOf, sentencesWithPhrase, sharingSearch } from '../../../shared/reviews/text/phrases'
import { groupBy, sum } from '../../../shared/values'
import { type BothBooks, paragraphsOf } from '../copyPages'

const sentencesIn = (lines: readonly string[]) => lines.flatMap(sentencesWithPhrase)

/** One corrected word changes three phrases. */
const LEAST_ALIKE = 1 / 3

interface Page {
  on?: string
  lines: readonly string[]
}

type PageChange = Change & Pick<Page, 'on'>

function bySentence({ on, find, replace }: PageChange): PageChange {
  const asLines = (text: string) => sentencesIn(linesOf(text)).join('\n')
  return { on, find: asLines(find), replace: asLines(replace) }
}

/** Returns on which of these pages a sentence stands, corrected or not, once the changes are made: each as often as it does. */
function placesSearch(pages: readonly Page[], changes: readonly PageChange[] = []) {
  const changed = changes.map(bySentence)
  const sentences = [
    ...pages.flatMap(({ on, lines }) => sentencesIn(lines).map((words) => ({ on, words, times: 1 }))),
    ...changed.flatMap((change) => linesTaken(change).map((words) => ({ on: change.on, words, times: -1 }))),
    ...changed.flatMap((change) => linesBrought(change).map((words) => ({ on: change.on, words, times: 1 }))),
  ]
  const sharing = sharingSearch(sentences, ({ words }) => phrasesOf(words))
  return (sentence: string): Page['on'][] => {
    const phrases = phrasesOf(sentence)
    const alike = [...sharing(phrases)].flatMap(([one, shared]) => (shared >= phrases.length * LEAST_ALIKE ? one : []))
    // A change may quote what the author has taken off its page.
    return [...groupBy(alike, ({ on }) => on)].flatMap(([on, all]) =>
      Array<Page['on']>(Math.max(0, sum(all.map(({ times }) => times)))).fill(on),
    )
  }
}

type Places = ReturnType<typeof placesSearch>

const doubled = (lines: readonly string[], now: Places, before: readonly Places[]) =>
  sentencesIn(lines).filter(
    (sentence) => now(sentence).length > Math.max(1, ...before.map((places) => places(sentence).length)),
  )

/** Whether a passage has a sentence twice that none of the others has twice. */
export function doublesAny(lines: readonly string[], others: readonly (readonly string[])[]): boolean {
  const [now, ...before] = [lines, ...others].map((each) => placesSearch([{ lines: each }])) as [Places, ...Places[]]
  return doubled(lines, now, before).length > 0
}

interface Changes {
  edits: readonly SuggestedEdit[]
  /** The same in the author's words, by id. */
  rebased: ReadonlyMap<string, Change>
  /** What other editors are still to change, but for what they move between pages that are there already. */
  leaving: readonly SuggestedEdit[]
}

export interface DoubledSentence {
  sentence: string
  /** The other pages on which it stands. */
  files: string[]
}

/** Returns those of a new page. */
export function doubledSearch(
  { project, texts, copy }: BothBooks,
  { edits, rebased, leaving }: Changes,
  pages: readonly ReviewPage[],
): (page: ReviewPage) => DoubledSentence[] {
  const changes = edits.filter(isUndecided)
  const linesIn = (text: string) => paragraphsOf(text, project)
  const ownLinesIn = ({ text, ownText = text }: ReviewPage) => linesIn(ownText)
  const onPage = (edit: SuggestedEdit) => ({ ...(rebased.get(edit.id) ?? edit.rebased ?? edit), on: edit.file })
  const hers = [...texts].map(([on, text]) => ({ on, lines: linesIn(text) }))
  const sent = copy.flatMap(({ name, isNew, accepted }) => (isNew ? [] : { on: name, lines: accepted }))
  const now = placesSearch(
    [...hers, ...pages.map((page) => ({ lines: ownLinesIn(page) }))],
    [...changes, ...leaving].map(onPage),
  )
  const his = placesSearch(
    [...sent, ...pages.map(({ text }) => ({ lines: linesIn(text) }))],
    changes.map((edit) => ({ ...edit, on: edit.page })),
  )
  const before = [placesSearch(hers, leaving.map(onPage)), his]
  return (page) =>
    doubled(ownLinesIn(page), now, before).map((sentence) => ({
      sentence,
      files: now(sentence).flatMap((on) => on ?? []),
    }))
}
