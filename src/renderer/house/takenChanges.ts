// The author goes on with the words that she has returned. Where the house has taken them, it tells what it has changed on
// top of them: else they would come to her once more, beside hers.

import type { Node } from '@tiptap/pm/model'
import { folderOf } from '../../shared/book/folders'
import type { BookFormat } from '../../shared/book/formats'
import { pageNameOf } from '../../shared/book/names'
import type { SendSources } from '../../shared/channels/house'
import { withoutParts } from '../../shared/reviews/longEdits'
import { isChange, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { type Change, linesOf } from '../../shared/reviews/text/lines'
import { movedTogether } from '../../shared/reviews/text/movedWords'
import { hasMostOf, phrasesIn, wordsIn } from '../../shared/reviews/text/phrases'
import { cached, groupBy, groupsOf } from '../../shared/values'
import { parsePageText, serializePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { pageReader } from '../editor/review/fromCopy/pageParagraphs'
import { pairPages } from '../editor/review/fromCopy/pairedPages'
import { acceptInDoc } from '../editor/review/placing'
import { textBlocksOf } from '../editor/review/textBlocks'

type Runs = ReadonlySet<string>

/** The words, and every two and three in a row: a word that the author adds may well stand elsewhere, but not beside those. */
function runsIn(lines: readonly string[]): Runs {
  const words = lines.map(wordsIn)
  return new Set([1, 2, 3].flatMap((length) => words.flatMap((line) => [...phrasesIn(line, length)])))
}

/** Every three words in a row, also over the ends of paragraphs: what was only moved, parted or joined shows in these. */
const orderOn = (lines: readonly string[]): Runs => phrasesIn(lines.flatMap((line) => [...wordsIn(line), '¶']))

const linesOn = (doc: Node) => textBlocksOf(doc).flatMap(({ text, note }) => (note ? [] : text))
const runsOn = (docs: readonly Node[]) => runsIn(docs.flatMap((doc) => linesOn(doc)))

const parse = (text: string, format: BookFormat) => parsePageText(text, format, schemaFor(format))

/**
 * Whether a page of the house has most of what these changes make of the words' order on the sent one. Where they bring
 * new words, what they cut tells nothing: the house may have cut it itself.
 */
function isInOrderOf(now: Runs, sent: Node, together: readonly SuggestedEdit[], bringsWords: boolean): boolean {
  const [before, after] = [sent, acceptInDoc(sent, together).doc].map((doc) => orderOn(linesOn(doc))) as [Runs, Runs]
  const made = [...after].filter((run) => !before.has(run))
  const undone = bringsWords ? [] : [...before].filter((run) => !after.has(run))
  const found = made.filter((run) => now.has(run)).length + undone.filter((run) => !now.has(run)).length
  return found > (made.length + undone.length) / 2
}

/** The sent pages that one review changes, by file, with those of its changes that are `here`, corrected or not. */
function pagesWithTaken(
  { format, base }: SendSources,
  { edits, renamed = [], pages = [] }: Review,
  here: Runs,
  orderNow: (file: string) => Runs,
): Map<string, Node> {
  const changes = groupBy(withoutParts(edits).filter(isChange), ({ page }) => page)
  const changed = Object.entries(base).flatMap(([file, text]) => {
    const own = changes.get(renamed.find((page) => page.file === file)?.to ?? pageNameOf(file))
    return own ? { file, doc: parse(text, format), own } : []
  })
  const sent = runsOn(changed.map(({ doc }) => doc))
  const added = pages.map(({ text }) => parse(text, format))
  const hers = runsOn([...changed.map(({ doc, own }) => acceptInDoc(doc, own).doc), ...added])
  function isTaken(file: string, doc: Node, together: readonly SuggestedEdit[]): boolean {
    const newRuns = (side: keyof Change, others: Runs) =>
      [...runsIn(together.flatMap((edit) => linesOf(edit[side])))].filter((run) => !others.has(run))
    const [brought, cut] = [newRuns('replace', sent), newRuns('find', hers)]
    const countHere = (runs: readonly string[]) => runs.filter((run) => here.has(run)).length
    const difference = countHere(brought) - countHere(cut)
    return difference === 0 ? isInOrderOf(orderNow(file), doc, together, brought.length > 0) : difference > 0
  }
  return new Map(
    changed.map(({ file, doc, own }) => {
      const moves = movedTogether(own)
      const taken = groupsOf(own, (edit) => moves.get(edit) ?? edit).filter((changes) => isTaken(file, doc, changes))
      return [file, acceptInDoc(doc, taken.flat()).doc]
    }),
  )
}

/** The pages of the last send, with what the house has taken of the author's returned changes. */
export function withTakenChanges(sources: SendSources): Record<string, string> {
  const { format, base, current, returned } = sources
  const pages = { ...base }
  if (returned.length === 0) return pages
  const worked = Object.keys(current).filter((file) => current[file] !== base[file])
  const here = runsOn(worked.map((file) => parse(current[file] ?? '', format)))
  const countHere = (doc: Node) => [...runsOn([doc])].filter((run) => here.has(run)).length
  const { fileNow } = pairPages(pageReader(format), base, current)
  const orderNow = cached((file: string) => orderOn(linesOn(parse(current[fileNow(file) ?? ''] ?? '', format))))

  // Each return, newest first, has all of her changes until then, and the house may not have seen to the last yet.
  function nearest<T>(returns: readonly T[], docOf: (one: T) => Node): T | undefined {
    const counted = returns.map((one) => ({ one, count: countHere(docOf(one)) }))
    return counted.sort((a, b) => a.count - b.count).at(-1)?.one
  }
  const made = returned.flatMap((review) => [...pagesWithTaken(sources, review, here, orderNow)])
  for (const [file, all] of groupBy(made, ([file]) => file)) {
    const [, doc] = nearest(all, ([, doc]) => doc) ?? []
    if (doc) pages[file] = serializePageText(doc, format)
  }
  const added = returned.flatMap(({ pages = [] }) => pages)
  for (const [name, all] of groupBy(added, ({ name }) => name)) {
    const { text = '' } = nearest(all, ({ text }) => parse(text, format)) ?? {}
    const isOn = (page = '') => hasMostOf(page)(text)
    const named = worked.find((file) => pageNameOf(file) === name)
    // The house may have given her chapter another name, or put its words on another page.
    const taken = (named ? [named] : worked).find((file) => isOn(current[file]) && !isOn(base[file]))
    const file = taken && (named ?? `${folderOf(taken)}/${name}.md`)
    if (file && !Object.hasOwn(pages, file)) pages[file] = text
  }
  return pages
}
