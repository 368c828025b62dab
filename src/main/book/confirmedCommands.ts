// Commands that ask for confirmation. Autosaves continue meanwhile, so the work is planned again after the answer.

import { assertBookFile } from '../../core/book/bookPaths'
import { deleteChapter } from '../../core/book/pages/pageOperations'
import {
  numberChaptersAutomatically,
  type RenumberPlan,
  renumberChapters,
  titleUntitledChapters,
} from '../../core/book/pages/renumbering'
import { numbersOn } from '../../shared/bookStyle/chapterNumbers'
import type { CommandResult } from '../../shared/channels/book'
import { countText } from '../../shared/values'
import type { Host } from '../host'
import { confirmed } from './dialogs'
import { autoNumberQuestion, renumberQuestion, titleQuestion, trashQuestion } from './questions'

/**
 * The empty `said` sets a cancel apart from a command that found nothing to do, which gives its
 * reason.
 */
const CANCELLED: CommandResult = { done: false, said: '' }
const NUMBERED_ALREADY = 'This book numbers its chapters already, and none has a number typed into it.'

/**
 * Call it only for a plan without changes. With 2 numbered chapters and 1 unnumbered, the sentence
 * ends in “(1 without a number is left as it is)”; with 0 unnumbered, the brackets are left out.
 */
function nothingToRenumber({ numbered, unnumbered }: RenumberPlan): string {
  if (numbered === 0)
    return 'No chapter carries a number yet (a name or a first line such as “Chapter 3”), so there is nothing to renumber.'
  const left = unnumbered === 1 ? 'is left as it is' : 'are left as they are'
  return `The ${numbered} numbered chapters are already in order${unnumbered > 0 ? ` (${unnumbered} without a number ${left})` : ''}.`
}

/**
 * The renumbering, automatic numbering and titling handlers run their core function twice: with
 * `false` for the plan to show, and with `true` to carry it out. `current()` is called anew for
 * the second run, so that it starts from the latest record and refuses if another book was opened
 * during the question.
 */
export function registerConfirmedCommands(host: Host): void {
  const { book, handle } = host
  // Can be taken off `book` because it does not use `this`.
  const adopt = book.adoptIfCurrent

  handle('renumberChapters', async (): Promise<CommandResult> => {
    // Pinned before the first `await`; later, it could take hold of a book that was opened
    // meanwhile.
    const current = book.pin()
    const { plan: shown } = await renumberChapters(current(), false)
    if (shown.changes.length === 0) return { done: false, said: nothingToRenumber(shown) }
    if (!(await confirmed(host, renumberQuestion(shown)))) return CANCELLED

    const { plan, project, touched } = await renumberChapters(current(), true)
    // Counted from the second plan, which can differ from the one in the question.
    const said = `Renumbered ${countText(plan.changes.length, 'chapter')}.`
    return { done: true, said, project: adopt(project), touched }
  })

  handle('autoNumberChapters', async (): Promise<CommandResult> => {
    const current = book.pin()
    const { plan: shown, project: before } = await numberChaptersAutomatically(current(), false)
    // A book with automatic numbers can still have some typed in, so both conditions must hold
    // before there is nothing to do.
    if (numbersOn(before.style) && shown.changes.length === 0) return { done: false, said: NUMBERED_ALREADY }
    if (shown.numbered === 0) return { done: false, said: 'This book has no chapters to number yet.' }
    if (!(await confirmed(host, autoNumberQuestion(shown, before)))) return CANCELLED

    const { plan, project, touched } = await numberChaptersAutomatically(current(), true)
    const takenOut = plan.changes.length > 0 ? `; the typed numbers came out of ${plan.changes.length}` : ''
    const said = `The book numbers its ${plan.numbered} chapters itself now${takenOut}. Book Settings > Titles sets how the numbers read.`
    return { done: true, said, project: adopt(project), touched }
  })

  // `current()` throws when no book is open, so `get()` is asked first and a closed book answers
  // 0.
  handle('typedChapterNumbers', async () =>
    book.get() ? (await numberChaptersAutomatically(book.current(), false)).plan.changes.length : 0,
  )

  handle('titleUntitledChapters', async () => {
    const current = book.pin()
    const names = (await titleUntitledChapters(current(), false)).pages.map(({ name }) => name)
    // An empty list ends here without a box.
    if (names.length === 0 || !(await confirmed(host, titleQuestion(names)))) return []

    const { pages, project } = await titleUntitledChapters(current(), true)
    adopt(project)
    // The files come from the second run, not from the list that the question showed.
    return pages.map(({ file }) => file)
  })

  handle('deleteChapter', async (file) => {
    const current = book.pin()
    // Checked before the question, so a path that is turned down never leads to a box.
    assertBookFile(current(), file)
    if (!(await confirmed(host, trashQuestion(file)))) return null
    return adopt(await deleteChapter(current(), file, (path) => host.shell.trash(path)))
  })
}
