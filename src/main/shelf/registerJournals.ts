/*
 * Connects the window's journal commands to the core functions that list, name, make and rename
 * journals. A folder sent by the window first passes ownJournal, which refuses anything that is
 * not a journal folder; only then is it loaded, changed or trashed. Commands that end in an open
 * journal or book go through openProject, and the host's current book tells whether the journal at
 * hand is the open one.
 */
import { isJournalFolder } from '../../core/book/journalsFolder'
import { loadProject } from '../../core/book/loadProject'
import {
  bookNameProblem,
  journalNameProblem,
  journalToBook,
  listJournals,
  myJournalFolder,
  newJournal,
  renameJournal,
} from '../../core/shelf/journals'
import { refuse } from '../../shared/errors'
import { JOURNAL_CHOICES } from '../../shared/shelf/journals'
import { oneOf } from '../../shared/values'
import { confirmed } from '../book/dialogs'
import { openProject } from '../book/openBook'
import type { Host } from '../host'
import { newBookPlace } from './listing'

function ownJournal(folder: unknown): string {
  return typeof folder === 'string' && isJournalFolder(folder) ? folder : refuse('That is not one of your journals.')
}

export function registerJournals(host: Host): void {
  const { book, handle } = host
  const isOpen = (folder: string) => book.get()?.folder === folder

  handle('journalsList', listJournals)
  handle('journalNameCheck', (name) => journalNameProblem(name))
  // Passing the folder lets the check leave this journal's own title out of the comparison.
  handle('journalRenameCheck', (folder, name) => journalNameProblem(name, ownJournal(folder)))
  handle('journalBookNameCheck', async (name) => bookNameProblem(await newBookPlace(host), name))
  handle('journalNew', async (name) => openProject(host, await newJournal(name)))
  handle('journalOpen', (folder) => openProject(host, ownJournal(folder)))
  handle('openMyJournal', async () => openProject(host, await myJournalFolder()))

  handle('journalRename', async (folder, name) => {
    await renameJournal(ownJournal(folder), name)
    // Reopening brings the new title to the window; a journal that is not open needs no reload, so
    // the answer is null.
    return isOpen(folder) ? openProject(host, folder) : null
  })

  handle('journalMakeBook', async (folder, name) => {
    const journal = await loadProject(ownJournal(folder))
    // The profile name comes first; an empty or absent one falls back to the journal's author.
    // Either is cut to 200 characters.
    const author = ((await host.account.currentProfile()).name || journal.meta.author).slice(0, 200)
    return openProject(host, await journalToBook(journal, await newBookPlace(host), name, author))
  })

  handle('journalMenu', async (folder) => {
    const { journal: entries } = await loadProject(ownJournal(folder))
    const chosen = await host.window
      .get()
      ?.popUpMenu([
        { id: 'rename', label: 'Rename…' },
        { id: 'book', label: 'Make It a Book…', disabled: entries.length === 0 },
        'separator',
        { id: 'trash', label: 'Move to Trash…' },
      ])
    // A closed menu, or a missing window, leaves no known choice and gives null.
    return oneOf(JOURNAL_CHOICES, chosen) ?? null
  })

  handle('journalTrash', async (folder) => {
    const { meta } = await loadProject(ownJournal(folder))
    // Button 1 is “Keep It”, so the default answer leaves the journal where it is.
    const agreed = await confirmed(host, {
      kind: 'warning',
      message: `Move the journal “${meta.title}” to the Trash?`,
      detail: 'Its entries go with it. You can take it back out of the Trash until you empty it.',
      buttons: ['Move to Trash', 'Keep It'],
      defaultButton: 1,
    })
    if (!agreed) return false
    // First: Windows cannot move a folder that is being watched.
    if (isOpen(folder)) book.set(undefined)
    await host.shell.trash(folder)
    return true
  })
}
