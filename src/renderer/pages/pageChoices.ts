// Carries out what the author picks in a page's menu.
import { pageNameOf } from '../../shared/book/names'
import type { PageChoice } from '../../shared/book/pages/pageChoices'
import { keysWaitFor } from '../design/keysWait'
import { ConfirmQuestion } from '../design/questions'
import { shownNameOf } from '../root/book'
import { latest, type Root } from '../root/store'
import { pictureBooksShown } from '../root/view'
import { addChapter, placeBefore } from './actions'
import { namesOf } from './state'

const CHOICES: Record<PageChoice, (root: Root, file: string) => unknown> = {
  rename: (root, file) => namesOf(root).setRenaming(file),
  'chapter-before': (root, file) => root.project && addChapter(root, placeBefore(root.project, file)),
  'chapter-after': addChapter,
  'make-part': ({ bookSession }, file) => bookSession.setPageKind(file, 'part'),
  'make-plain': ({ bookSession }, file) => bookSession.setPageKind(file, 'plain'),
  'make-prologue': ({ bookSession }, file) => bookSession.setPageKind(file, 'prologue'),
  'make-chapter': ({ bookSession }, file) => bookSession.setPageKind(file, 'chapter'),
  'leave-out': ({ bookSession }, file) => bookSession.setPageLeftOut(file, true),
  'put-back': ({ bookSession }, file) => bookSession.setPageLeftOut(file, false),
  'side-right': ({ bookSession }, file) => bookSession.setPageSide(file, 'right'),
  'side-left': ({ bookSession }, file) => bookSession.setPageSide(file, 'left'),
  'side-next': ({ bookSession }, file) => bookSession.setPageSide(file, 'next'),
  'side-book': ({ bookSession }, file) => bookSession.setPageSide(file, null),
  spaced: ({ bookSession }, file) => bookSession.setPageSpaced(file, true),
  indented: ({ bookSession }, file) => bookSession.setPageSpaced(file, false),
  number: ({ bookSession }, file) => bookSession.setPageNumbered(file, true),
  'no-number': ({ bookSession }, file) => bookSession.setPageNumbered(file, false),
  'to-notes': ({ bookSession }, file) => bookSession.movePage(file, 'notes'),
  'to-journal': ({ bookSession }, file) => bookSession.movePage(file, 'journal'),
  history: (root, file) => root.selectPage(file).then(() => root.openDialog('history')),
  delete: trashPage,
}

/** Waits for the author, then acts on the same page of the same book, even if it was renamed meanwhile. */
async function afterAnswer<T>(
  root: Root,
  file: string,
  ask: () => Promise<T | null>,
  act: (root: Root, file: string, answer: T) => unknown,
): Promise<void> {
  const presentFile = namesOf(root).followPage(file)
  const answer = await ask()
  const present = await presentFile()
  const now = latest(root)
  if (answer && now.project?.folder === root.project?.folder) await act(now, present, answer)
}

export function showPageMenu(root: Root, file: string): Promise<void> {
  const ask = () => root.api.chapterContextMenu(file, pictureBooksShown(root))
  return keysWaitFor(() => afterAnswer(root, file, ask, (root, file, choice) => CHOICES[choice](root, file)))
}

export async function trashPage(root: Root, file: string): Promise<void> {
  const name = shownNameOf(root, file)
  if (!name) return
  // By the number that the sidebar shows for it, she would not find its file there.
  const fileName = pageNameOf(file)
  const place = fileName === name ? 'Trash' : `Trash, where its file is called “${fileName}”`
  const ask = () =>
    root.ask(ConfirmQuestion, {
      title: 'Move to Trash?',
      says: `“${name}” goes to this computer’s ${place}. To have it in the book again, put its file back from there.`,
      yes: 'Move to Trash',
      danger: true,
    })
  await afterAnswer(root, file, ask, ({ bookSession }, file) => bookSession.deleteChapter(file))
}
