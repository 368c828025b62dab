import type { MenuCommand } from '../../shared/shell/menu'
import { textFieldFocused } from '../design/textFieldFocused'
import { addChapter, addJournalEntry } from './pageActions'
import { isBlocked } from './root/account'
import type { Root } from './root/store'

const NOT_YET = 'That is not in this version of the app yet.'

/** What each item of the menu does. A command that fails becomes the window's notice. */
const COMMANDS: Partial<Record<MenuCommand, (root: Root) => unknown>> = {
  'new-book': (root) => root.showNotice(`${NOT_YET} To start a book, open an empty folder (File > Open Book…).`),
  'open-folder': (root) => root.bookSession.openFolder(),
  'new-chapter': withBook(addChapter),
  'new-journal': withBook(addJournalEntry),
  save: (root) => root.pageSession.flush(),
  proof: withBook((root) => root.openProof()),
  publish: withBook((root) => root.openPublish()),
  'publish-print': withBook((root) => root.openPublish(true)),
  undo: ({ editor }) => editor.isEditable && editor.commands.undo(),
  redo: ({ editor }) => editor.isEditable && editor.commands.redo(),
  'toggle-sidebar': (root) => root.toggleSidebar(),
  'toggle-edition': (root) => root.nextView(),
  profile: (root) => root.openDialog('profile'),
  news: (root) => root.openDialog('profile'),
  'zoom-in': (root) => root.zoomStep('in'),
  'zoom-out': (root) => root.zoomStep('out'),
  'zoom-reset': (root) => root.zoomStep('reset'),
}

function withBook(command: (root: Root) => unknown) {
  return (root: Root) => (root.project ? command(root) : root.showNotice('Open a book first (File > Open Book…).'))
}

export function runMenuCommand(root: Root, id: MenuCommand): void {
  // A field has its own history, and it works on the sign-in screen too.
  if ((id === 'undo' || id === 'redo') && textFieldFocused()) return void document.execCommand(id)
  if (isBlocked(root)) return
  const command = COMMANDS[id]
  if (command) command(root)
  else root.showNotice(NOT_YET)
}
