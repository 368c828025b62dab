import { cleanHouseName } from '../house/houseName'
import { asRecord, compact } from '../values'

/** The Book Details that a page can show as a field, in the order of the menu. */
export const MENU_FIELDS = {
  author: 'Author',
  title: 'Book Title',
  subtitle: 'Subtitle',
  publisher: 'Publisher',
  year: 'Year',
  firstPublished: 'First Published',
  copyright: 'Copyright Line',
  rights: 'Rights Statement',
  isbn: 'Paperback ISBN',
  ebookIsbn: 'eBook ISBN',
}

/** What the menu asks of the main window's page. */
export type MenuCommand =
  | 'new-book'
  | 'open-folder'
  | 'merge-author-names'
  | 'new-chapter'
  | 'new-journal'
  | 'my-journal'
  | 'renumber-chapters'
  | 'auto-number-chapters'
  | 'prepare'
  | 'save'
  | 'history'
  | 'trash-page'
  | 'settings'
  | 'profile'
  | 'dashboard'
  | 'bookshelf'
  | 'club'
  | 'publish-template'
  | 'challenge'
  | 'make-translation'
  | 'print'
  | 'proof'
  | 'kindle-proof'
  | 'export-docx'
  | 'publish'
  | 'publish-print'
  | 'undo'
  | 'redo'
  | 'find'
  | 'replace'
  | 'find-next'
  | 'find-previous'
  | 'insert-page-break'
  | 'insert-scene-break'
  | 'insert-picture'
  | 'insert-link'
  | 'insert-note'
  | 'new-section'
  | 'submit-for-review'
  | 'editing-requests'
  | 'send-to-editor'
  | 'sent-copies'
  | 'open-review'
  | 'open-word-review'
  | 'open-from-author'
  | 'return-to-author'
  | 'send-to-author'
  | 'open-from-editor'
  | 'toggle-sidebar'
  | 'compare-original'
  | 'toggle-right-pane'
  | 'toggle-edition'
  | 'zoom-reset'
  | 'zoom-in'
  | 'zoom-out'
  | 'help'
  | 'tour'
  | 'news'
  | `insert-field:${keyof typeof MENU_FIELDS}`

const PAGE_COMMANDS: MenuCommand[] = [
  'undo',
  'redo',
  'new-chapter',
  'new-journal',
  'new-section',
  'renumber-chapters',
  'auto-number-chapters',
  'trash-page',
]

/** Edits the page, or makes, moves or removes pages. Ignored while a dialog or another window covers the page. */
export function changesPages(command: MenuCommand): boolean {
  return command.startsWith('insert-') || PAGE_COMMANDS.includes(command)
}

/** The page's situation, as far as the menu follows it. */
export interface MenuView {
  edition: 'author' | 'editor'
  /** The account may switch between the Author, Editor and Publisher views. */
  chooseView: boolean
  /** The open book is a copy sent to this account for review. */
  received: boolean
  /** Printing and publishing are off. The main process decides this, whatever a page says. */
  noOutput: boolean
  house: boolean
  houseName?: string
  returnClosed: boolean
  publisher: boolean
  requestEditing: boolean
  editingRequests: boolean
  translate: boolean
  compare: boolean
  /** The open book is a translation. */
  translation: boolean
}

export function cleanMenuView(value: unknown): MenuView {
  const view = asRecord(value)
  return compact({
    edition: view.edition === 'editor' ? 'editor' : 'author',
    chooseView: view.chooseView === true,
    received: view.received === true,
    noOutput: false,
    house: view.house === true,
    houseName: cleanHouseName(view.houseName) || undefined,
    returnClosed: view.returnClosed === true,
    publisher: view.publisher === true,
    requestEditing: view.requestEditing === true,
    editingRequests: view.editingRequests === true,
    translate: view.translate === true,
    compare: view.compare === true,
    translation: view.translation === true,
  })
}

/** The view until the page has told its own. */
export const EVERYTHING = cleanMenuView({ edition: 'editor' })
