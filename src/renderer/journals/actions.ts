// What the Journals screen does to a journal. Each asks what it needs first, and does nothing when that is cancelled.
import type { ComponentProps } from 'react'
import { type JournalChoice, type JournalSummary, MAX_JOURNAL_NAME } from '../../shared/shelf/journals'
import { NameQuestion } from '../design/questions'
import { addJournalEntry } from '../pages/actions'
import { latest, type Root } from '../root/store'
import { journalsOf, openAndShow } from './state'

/**
 * Gives “1 entry”, but “0 entries” for none, so the screen words an empty journal itself before it
 * calls this.
 */
export const entriesSaid = (count: number) => `${count.toLocaleString()} ${count === 1 ? 'entry' : 'entries'}`

/**
 * What a caller may word for itself. `check` is left out because `askName` wraps it.
 */
type Wording = Omit<ComponentProps<typeof NameQuestion>, 'onAnswer' | 'check'>

/**
 * Resolves to the name, or to null when there is no answer. The wording is spread first, so the
 * width, the length limit and the message for a free name are the same in every question here.
 */
function askName(root: Root, check: (name: string) => Promise<string>, wording: Wording): Promise<string | null> {
  return root.ask(NameQuestion, {
    ...wording,
    width: 500,
    maxLength: MAX_JOURNAL_NAME,
    passed: 'That name is free.',
    // A check that fails blocks nothing: the request checks again.
    check: (name) => check(name).catch(() => ''),
  })
}

/**
 * Three steps in order: ask for the name, create and open the journal, then add its first entry.
 * The last is not awaited, so the caller's attempt ends once the journal is shown, and the good
 * news waits for the entry.
 */
export async function startJournal(root: Root): Promise<void> {
  const name = await askName(root, root.api.journalNameCheck, {
    title: 'New Journal',
    says: 'A journal is your own free writing, apart from every book. It is never published or sent.',
    label: 'The journal’s name',
    placeholder: 'For example: Morning Pages',
    yes: 'Start the Journal',
  })
  // Null and an empty name both stop here, before any journal is requested.
  if (!name) return
  const journal = await openAndShow(root, () => root.api.journalNew(name))
  // The screen and its problem line are gone by now, so a failure becomes the window's notice.
  void addJournalEntry(latest(root)).then(() =>
    root.showGoodNews(`Your journal “${journal.meta.title}” is open, on its first entry.`),
  )
}

/**
 * The check is wrapped in a function because it needs the folder as well as the name: it has to
 * know which journal is being renamed.
 */
async function renameJournal(root: Root, { folder, title }: JournalSummary): Promise<void> {
  const name = await askName(root, (name) => root.api.journalRenameCheck(folder, name), {
    title: 'Rename the Journal',
    says: `A new name for “${title}”. Its entries stay as they are.`,
    label: 'The journal’s name',
    initial: title,
    yes: 'Rename',
  })
  if (!name) return
  // A rename also opens the journal and leaves this screen. If it fails, the error goes to the
  // caller, and neither the notice nor the list below is touched.
  await openAndShow(root, () => root.api.journalRename(folder, name))
  // It may still say that the journal is open, under its old name.
  root.showGoodNews(null)
  // The loaded list still holds the old title, which the navigation shows as well.
  await journalsOf(root).reload()
}

/**
 * The question is worded by the count: one entry “becomes the first chapter”, while three read
 * “The 3 entries … become the chapters”.
 */
async function makeBook(root: Root, { folder, title, entries }: JournalSummary): Promise<void> {
  const name = await askName(root, root.api.journalBookNameCheck, {
    title: 'Make It a Book',
    says:
      entries === 1
        ? `The entry in “${title}” becomes the first chapter of a new book on your Drafts shelf. The journal stays as it is.`
        : `The ${entriesSaid(entries)} in “${title}” become the chapters of a new book on your Drafts shelf, in the same order. The journal stays as it is.`,
    label: 'The book’s name (you can change it later in Book Details)',
    initial: title,
    yes: 'Make the Book',
  })
  if (!name) return
  // This is the new book, not the journal, so the message below carries the name that the book was
  // given.
  const book = await openAndShow(root, () => root.api.journalMakeBook(folder, name))
  root.showGoodNews(
    `“${book.meta.title}” is a new book on your Drafts shelf, open now: its chapters are your journal’s entries. The journal stays as it was.`,
  )
}

/**
 * The whole removal runs inside `leaveBook`, because the journal may be the one that is open.
 */
function trashJournal(root: Root, { folder }: JournalSummary): Promise<void> {
  return root.leaveBook(async () => {
    try {
      await root.api.journalTrash(folder)
    } finally {
      // In `finally`, so that the session and the list are brought up to date after a failed
      // request too; its error still reaches the caller. The session comes first, then the list.
      await root.bookSession.followClose()
      await journalsOf(root).reload()
    }
  })
}

/**
 * Typed as a full `Record`, so a new `JournalChoice` does not compile until it has its function
 * here.
 */
const CHOICES: Record<JournalChoice, (root: Root, journal: JournalSummary) => Promise<void>> = {
  rename: renameJournal,
  book: makeBook,
  trash: trashJournal,
}

export async function runJournalMenu(root: Root, journal: JournalSummary): Promise<void> {
  // No choice means that the menu was closed, and nothing happens.
  const choice = await root.api.journalMenu(journal.folder)
  if (choice) await CHOICES[choice](root, journal)
}
