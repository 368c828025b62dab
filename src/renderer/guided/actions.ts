/*
 * Starts a book from a template and opens the publishing of one, both driven through the shared
 * root. Starting opens the new book through the book session, leaves the current area and then
 * says what was made. Publishing first refuses what cannot go on, and shows its dialog only as the
 * step of leaving the book.
 */
import { NOT_THE_HOUSE, NOT_YOURS_TO_PUBLISH } from '../../shared/guided/templates'
import { bookTitle } from '../root/book'
import { latest, type Root } from '../root/store'

export async function startBookFromTemplate(root: Root, templateId: string, name: string): Promise<void> {
  const from = await root.bookSession.openWith(
    () => root.api.templatesStart(templateId, name),
    ({ project }) => project,
  )
  root.leaveArea()
  // Read from `latest(root)` after the opening has been awaited, because the message must name the
  // new book.
  const title = bookTitle(latest(root))
  root.showGoodNews(
    from.copies > 1
      ? `“${title}” is a new, separate copy of “${from.title}”, open now. You have ${from.copies} books from it on your shelf; the others are as you left them.`
      : `“${title}” is yours: a new book on your shelf, open now. Write on its lines, or type in place of them; File > Print… makes the printed journal.`,
  )
}

export async function openPublishTemplate(root: Root): Promise<void> {
  const { project, account } = root
  // The first check that fails speaks and ends the call, so a missing book is told of before an
  // unfit account.
  if (!project) return root.showRefusal('Open the book to publish as a template first (File > Open Book…).')
  if (!account.signedIn || account.kind !== 'publisher') return root.showRefusal(NOT_THE_HOUSE)
  if (project.handoff) return root.showRefusal(NOT_YOURS_TO_PUBLISH)
  // The pack is made from the disk, so the cover and the details must be saved too.
  await root.leaveBook(async () => root.openDialog('publish-template'))
}
