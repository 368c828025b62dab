// The house's changes that wait on its author's pages. They are no changes of hers, and must not be lost on the way.
import type { Node } from '@tiptap/pm/model'
import { isAuthorsHouseCopy } from '../../shared/house/houseHandoff'
import { groupBy } from '../../shared/values'
import { parsePageText, serializePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { earlierWithout } from '../editor/review/accepting/putBack'
import { pageReader } from '../editor/review/fromCopy/pageParagraphs'
import { pairPages } from '../editor/review/fromCopy/pairedPages'
import { acceptInDoc } from '../editor/review/placing'
import { editsOf, isUndecided, type ProposedChange } from '../reviews/change'
import { reviewsOf } from '../reviews/state'
import type { Root } from '../root/store'

/** The house's changes that its author has not decided yet, and any others that wait on her pages. */
export function openHouseChanges(root: Root): ProposedChange[] {
  return isAuthorsHouseCopy(root.project) ? [...reviewsOf(root).changes.values()].filter(isUndecided) : []
}

/** The page as it arrived lacks only changes from elsewhere, which can be made in it. */
export function fromHouse(changes: ProposedChange[], arrived: Node | undefined): ProposedChange[] {
  const others = new Set(arrived ? acceptInDoc(arrived, editsOf(changes)).applied : [])
  return changes.filter(({ edit }) => !others.has(edit.id))
}

/**
 * The page as it will be with the house's changes accepted. What its author's copy is compared with has them, so those
 * that still wait would look like changes of hers that undo them.
 */
export function withHouseChanges(changes: ProposedChange[], doc: Node, arrived: Node | undefined) {
  return acceptInDoc(doc, editsOf(fromHouse(changes, arrived)))
}

/** The page as it arrived, with these changes of the house as suggestions: their words are not in its text. */
export function arrivedWithSuggestions(changes: ProposedChange[], doc: Node, arrived: Node): Node {
  const { tr, applied } = acceptInDoc(doc, editsOf(changes))
  // What the author has written over is only known from the change itself.
  const overwritten = editsOf(changes).filter(({ id }) => !applied.includes(id))
  const undoing = overwritten.map((edit) => ({ ...edit, find: edit.replace, replace: edit.find }))
  const page = acceptInDoc(earlierWithout(tr, arrived), undoing).doc
  // Of a move, only one end may have been taken back. What cannot be proposed there is left as the house has it.
  const proposed = new Set(acceptInDoc(page, editsOf(changes)).applied)
  const left = changes.filter(({ edit }) => proposed.has(edit.id))
  return left.length === changes.length ? page : arrivedWithSuggestions(left, doc, arrived)
}

/** The pages as a return compares them with `base`. */
export function pagesToReturn(
  root: Root,
  base: Record<string, string>,
  now: Record<string, string>,
  arrived?: Record<string, string>,
) {
  const { format } = root.project ?? {}
  const parsed = (text: string) => parsePageText(text, format, schemaFor(format))
  const byFile = groupBy(openHouseChanges(root), ({ file }) => file ?? '')
  if (byFile.size === 0) return now
  const { fileBefore } = pairPages(pageReader(format), base, now, arrived)
  const pages = { ...now }
  for (const [file, changes] of byFile) {
    const arrived = base[fileBefore(file) ?? '']
    const text = now[file]
    if (arrived === undefined || text === undefined) continue
    pages[file] = serializePageText(withHouseChanges(changes, parsed(text), parsed(arrived)).doc, format)
  }
  return pages
}
