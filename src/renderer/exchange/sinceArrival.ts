// The open page of an editor's copy, compared with the page as it arrived.
import type { Node } from '@tiptap/pm/model'
import type { ProjectRecord } from '../../shared/book/project'
import { changesFrom, senderSaid } from '../../shared/exchange/reviewCopy'
import { isAuthorsHouseCopy } from '../../shared/house/houseHandoff'
import { markMoved, withoutMine } from '../../shared/reviews/changeMarks'
import { isReviewLetterPage } from '../../shared/reviews/conversation'
import { forPlatform } from '../design/platform'
import { parsePageText, serializePageText } from '../editor/formats/pageText'
import { rewritePage } from '../editor/review/accepting/putBack'
import { changeMarksBy, setChangesView } from '../editor/review/changesView'
import { pageReader } from '../editor/review/fromCopy/pageParagraphs'
import { type PagePairs, pairPages } from '../editor/review/fromCopy/pairedPages'
import { isOpen, withStatus } from '../reviews/change'
import { placeAgain } from '../reviews/openPage'
import { reviewsOf } from '../reviews/state'
import { areaState, perArrival } from '../root/areaState'
import { latest, type Root } from '../root/store'
import { arrivedWithSuggestions, fromHouse, openHouseChanges, withHouseChanges } from './houseChanges'
import { authorChangesOf, changedByAuthor, copyViewOf, myChangesShown, readPagesNow } from './reviewCopy'

/**
 * `file` is the name that the page had on arrival, which can differ from its name now.
 */
interface Arrived {
  file: string
  text: string
}

interface Arrival {
  /** The page under the name that it arrived with. Undefined for a page that the editor has added. */
  arrivedAs(project: ProjectRecord, fileNow: string): Promise<Arrived | undefined>
}

/**
 * Holds what was read of the arrived book, so that drawing the marks again after each pause in
 * typing does not read it again. The base is read once; the pairing of old and new pages is
 * renewed when the list of files changes.
 */
const arrivalOf = areaState<Arrival>(({ root }) => {
  const { api } = root().bookSession
  let base: Promise<Record<string, string>> | undefined
  let paired: { key: string; pairs: Promise<PagePairs> } | undefined

  async function pairedNow(project: ProjectRecord, pages: Record<string, string>) {
    const [now, arrived] = await Promise.all([readPagesNow(api, project), api.handoffArrived()])
    return pairPages(pageReader(project.format), pages, now, arrived?.pages)
  }

  function pairsFor(project: ProjectRecord, pages: Record<string, string>) {
    // The key is the files of chapters and notes in order. Adding, removing, renaming or moving a
    // page changes it and so leads to a new pairing; typing within a page does not.
    const key = [...project.chapters, ...project.notes].map(({ file }) => file).join('\n')
    // The promise is stored, not its result, so two calls made at the same time share one pairing.
    if (paired?.key !== key) paired = { key, pairs: pairedNow(project, pages) }
    return paired.pairs
  }

  return {
    async arrivedAs(project, fileNow) {
      try {
        base ??= api.handoffBase()
        const pages = await base
        const file = (await pairsFor(project, pages)).fileBefore(fileNow)
        const text = file && pages[file]
        // Tests against undefined because a page that arrived empty has the text '', and that
        // still counts as arrived.
        return file && text !== undefined ? { file, text } : undefined
      } catch (failure) {
        // A rejected promise would otherwise stay stored and fail each later call. Clearing both
        // lets the next call read afresh.
        base = paired = undefined
        throw failure
      }
    },
  }
}, perArrival)

/** Resolves to null when another page has come into the editor meanwhile. */
async function openPageAsArrived(root: Root): Promise<Arrived | undefined | null> {
  // The token and the file are noted before the wait and compared after it. Null means that there
  // is no page to speak of; undefined means that the page is the open one but did not arrive with
  // the book.
  const { project, pageSession, loadedToken } = root
  const file = pageSession.openFile
  if (!project?.handoff || !file || file !== root.current) return null
  const arrived = await arrivalOf(root).arrivedAs(project, file)
  return latest(root).loadedToken === loadedToken && pageSession.openFile === file ? arrived : null
}

/** It came with the changes that it lists, and is none of the author's. */
function isLetter({ project, current }: Root): boolean {
  return !!project?.notes.some(({ file, name }) => file === current && isReviewLetterPage(name))
}

/**
 * Compares the open page twice: with its arrived text for the editor's own marks, and with the
 * version before for the author's. Both sets go to the view together, replacing what was drawn.
 */
export async function drawChanges(before: Root): Promise<void> {
  const arrived = await openPageAsArrived(before)
  if (arrived === null) return
  const root = latest(before)
  const { editor, project } = root
  const { doc } = editor.state
  const parsed = (text?: string): Node | undefined =>
    text === undefined ? undefined : parsePageText(text, project?.format, editor.schema)

  // A page without an arrived text was added by the editor, so it counts as their change, except
  // for the letter.
  const mineShown = myChangesShown(root) && (arrived || !isLetter(root))
  const earlier = copyViewOf(root).authorChangesShown && authorChangesOf(root).value?.pages
  if (!mineShown && !earlier) return setChangesView(editor, null)
  const base = parsed(arrived?.text)
  // The suggestions for this page are worked into a document used only for comparing. The editor's
  // document stays as it is.
  const compared = withHouseChanges(
    openHouseChanges(root).filter(({ file }) => file === root.current),
    doc,
    base,
  )
  // The marks are found in `compared.doc`, but are drawn in `doc`, so their positions are mapped
  // back. If the transaction inserted 4 positions at 10, a mark at 20 there belongs at 16 on the
  // page.
  const onPage = compared.tr.mapping.invert()
  const mine = changeMarksBy(compared.doc, base).map((mark) => markMoved(mark, (position) => onPage.map(position)))
  // Looked up by the arrived name, as the author's list knows nothing of a page renamed since.
  // Where the author's marks meet the editor's own, `withoutMine` gets both lists to sort them
  // out.
  const authors =
    earlier && arrived && changedByAuthor(root).includes(arrived.file)
      ? withoutMine(changeMarksBy(doc, parsed(earlier[arrived.file]), 'author'), mine)
      : []
  setChangesView(editor, [...(mineShown ? mine : []), ...authors])
}

/**
 * Replaces the whole page with its arrived text, after the checks that a page is open, belongs to
 * a copy and can be edited. For an author's house copy, the suggestions on the page are set up
 * again as well.
 */
export async function putPageBackAsArrived(root: Root): Promise<void> {
  const { editor, project, current, showRefusal, showGoodNews } = root
  const arrived = await openPageAsArrived(root)
  if (arrived === null || !project?.handoff || !current || !editor.isEditable) return
  if (!arrived)
    return showRefusal(
      isLetter(root)
        ? `This is the ${changesFrom(project).noun}’s letter, so there is nothing to put back.`
        : 'This page was not in the book as it arrived (you added it), so there is nothing to put back. Take the page off from its … menu if you do not want it.',
    )
  root.leaveArea()
  const page = parsePageText(arrived.text, project.format, editor.schema)
  const reviews = reviewsOf(root)
  // Accepted changes are left out, as are those whose edit is a `mark`.
  const proposed = [...reviews.changes.values()].filter(
    ({ edit, file, status }) => file === current && !edit.mark && status !== 'accepted',
  )
  const suggestions = isAuthorsHouseCopy(project) ? fromHouse(proposed, page) : []
  // Suggestions that had been decided go back to 'waiting', since the page again shows them as not
  // yet dealt with.
  const ended = suggestions.filter((change) => !isOpen(change))
  reviews.setStatuses(withStatus(ended, 'waiting'))
  // Taken before the rewrite. Documents of the editor are immutable, so `doc` still holds the
  // user's version when it is serialized for the kept copy below.
  const { doc } = editor.state
  rewritePage(editor, arrivedWithSuggestions(suggestions, doc, page))
  // An undo lasts only until the book is closed. Without room for the copy, it is there all the same.
  const copied = root.bookSession.api.keepCopy(current, serializePageText(doc, project.format)).catch(() => {})
  await Promise.all([placeAgain(latest(root)), copied])
  showGoodNews(
    forPlatform(`The page reads as it arrived from ${senderSaid(project.handoff)}. ⌘Z brings your version back.`),
  )
}
