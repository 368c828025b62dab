// Sending the open book to an editor, or giving it to an author: through the server, or as a file.

import { baseName } from '../../shared/book/folders'
import { notYoursToSend } from '../../shared/exchange/reviewCopy'
import { lazy } from '../design/lazy'
import { publishingOf } from '../publish/state'
import { openShelfBook } from '../root/shelf'
import { latest, type Root } from '../root/store'
import { afterSending } from './state'

const SendToEditorDialog = lazy(() => import('./SendToEditorDialog'))
const SendToAuthorDialog = lazy(() => import('./SendToAuthorDialog'))
const SentVersionsDialog = lazy(() => import('./SentVersionsDialog'))

/** A pack holds the details and the cover too, so more than the page must be on disk. */
async function saveBook(root: Root): Promise<void> {
  // The dialog is closed inside the callback, so `leaveBook` has done its part before the next
  // dialog is asked for.
  await root.leaveBook(async () => root.closeDialog())
}

/** `note` is what the line to the editor starts as. */
export async function sendOpenBookToEditor(root: Root, note = ''): Promise<void> {
  // The refusal comes before saving, so a copy of someone else's book is left untouched. After
  // that the book is saved, the way is chosen, and only 'file' goes on to write a pack.
  const { project, account, bookSession } = root
  if (project?.handoff) return root.showRefusal(notYoursToSend(project.handoff))
  const { api } = bookSession
  await saveBook(root)
  // Without a signed-in account there is nothing to choose, so the way is 'file' at once and
  // `note` goes unused.
  const way = account.signedIn ? await root.ask(SendToEditorDialog, { initialNote: note }) : 'file'
  if (way === 'word') publishingOf(latest(root)).openWordExport()
  if (way !== 'file') return
  // Writing the pack goes through `leaveBook` again, because the user may have been in the dialog
  // for some time since the first save. An empty result ends here, with no notice and no refresh
  // of the version.
  const saved = await root.leaveBook(api.sendToEditor)
  if (!saved) return
  root.showGoodNews(
    `This is version ${saved.version} of your book for an editor, saved as “${baseName(saved.file)}”. Send that file to your editor (email, AirDrop, a shared folder). You can go on writing; their changes come back for you to accept or reject.`,
  )
  await afterSending(root)
}

/**
 * The state must be read again after the shelf book has opened: `root` still describes the book
 * that was open before, and its handoff would decide the wrong case.
 */
export async function sendToEditorFromShelf(root: Root, folder: string): Promise<void> {
  await openShelfBook(root, folder)
  const now = latest(root)
  if (now.project?.handoff)
    now.showRefusal(
      'This is your editing copy of someone else’s book. Only its author can send it to an editor; you return it with Return to Author.',
    )
  else await sendOpenBookToEditor(now)
}

export async function sendOpenBookToAuthor(root: Root): Promise<void> {
  const { account, bookSession } = root
  // Only an account that is on and of the kind 'author' is refused. With no account on, the book
  // can still go out as a file.
  if (account.on && account.kind === 'author')
    return root.showRefusal(
      'Send to Author is for editor accounts, arranged with Pellow Press. An author sends a book the other way: Editing > Send to Editor.',
    )
  const { api } = bookSession
  await saveBook(root)
  const way = account.signedIn ? await root.ask(SendToAuthorDialog, {}) : 'file'
  // For a way other than 'file' this is false, so no file is written and no notice is shown here.
  const saved = way === 'file' && (await root.leaveBook(api.sendToAuthorFile))
  if (saved)
    root.showGoodNews(
      `Saved “${baseName(saved.file)}”. Send that file to the author (email, AirDrop, a shared folder); they open it with Editing > Open a Book from an Editor.`,
    )
}

/**
 * Passes the latest root on, so that what is sent is the book from `folder`.
 */
export async function shareWithAuthor(root: Root, folder: string): Promise<void> {
  await openShelfBook(root, folder)
  await sendOpenBookToAuthor(latest(root))
}

export async function showSentVersions(root: Root): Promise<void> {
  if (root.project?.handoff) return root.showRefusal(notYoursToSend(root.project.handoff))
  root.closeDialog()
  await root.ask(SentVersionsDialog, {})
}
