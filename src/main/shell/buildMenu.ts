import type { MenuEntry, MenuItem, MenuRole } from '../../desktop/menu'
import { houseSaid } from '../../shared/house/houseName'
import { type Platform, platformWords } from '../../shared/platformWords'
import { APP_TEXT_SIZES, stepAppTextSize } from '../../shared/settings/textSize'
import { APP_THEMES, type AppTheme } from '../../shared/settings/theme'
import { MENU_FIELDS, type MenuCommand, type MenuView } from '../../shared/shell/menu'
import { APP_NAME } from '../../shared/shell/site'

export interface MenuActions {
  sendToPage(command: MenuCommand, from?: object): void
  setTheme(theme: AppTheme): void
  setTextSize(factor: number): void
  showAbout(): void
  showPublished(): void
  openKdp(): void
  reload(): void
}

export interface MenuState {
  view: MenuView
  theme: AppTheme
  textSize: number
  platform: Platform
  packaged: boolean
}

/** False stands for an item that is not shown. */
function menu(label: string, items: (MenuItem | false)[]): MenuEntry {
  return { label, submenu: items.filter((item) => item !== false) }
}

function system(...roles: (MenuRole | 'separator')[]): MenuItem[] {
  return roles.map((role) => (role === 'separator' ? role : { role }))
}

/** Mod+K, Mod+R and Mod+Alt+0 are left to the editor. */
export function buildMenu(actions: MenuActions, { view, theme, textSize, platform, packaged }: MenuState): MenuItem[] {
  const mac = platform === 'mac'
  const editor = view.edition === 'editor'
  const requests = view.requestEditing || view.editingRequests
  const returnTo = view.house ? houseSaid(view.houseName).replaceAll('&', '&&') : 'Author'
  const about = { label: `About ${APP_NAME}`, run: actions.showAbout }

  const command = (label: string, id: MenuCommand, shortcut?: string): MenuEntry => ({
    id,
    label,
    shortcut,
    run: (from) => actions.sendToPage(id, from),
  })
  const unless = (disabled: boolean, item: MenuEntry): MenuEntry => ({ ...item, disabled })

  const application = menu(APP_NAME, [
    about,
    ...system('separator', 'services', 'separator', 'hide', 'hideOthers', 'showAll', 'separator', 'quit'),
  ])

  const file = menu('File', [
    command('New Book…', 'new-book', 'Mod+Shift+N'),
    command('Open Book…', 'open-folder', 'Mod+O'),
    editor && command('Merge Author Names…', 'merge-author-names'),
    'separator',
    command('New Chapter', 'new-chapter', 'Mod+N'),
    command('New Journal Entry', 'new-journal', 'Mod+Alt+N'),
    command('My Journal', 'my-journal', 'Mod+Shift+J'),
    command('Renumber Chapters…', 'renumber-chapters'),
    command('Number Chapters Automatically…', 'auto-number-chapters'),
    editor && command('Prepare Manuscript…', 'prepare'),
    command('Save', 'save', 'Mod+S'),
    command('History…', 'history'),
    command('Move This Page to Trash…', 'trash-page'),
    'separator',
    command('Book Settings…', 'settings', 'Mod+,'),
    command('Your Profile…', 'profile'),
    'separator',
    menu('Go To', [
      command('Dashboard', 'dashboard', 'Mod+Shift+D'),
      command('Bookshelf', 'bookshelf', 'Mod+Shift+B'),
      command('Club', 'club', 'Mod+Shift+C'),
    ]),
    view.publisher && unless(view.received, command('Publish as Template…', 'publish-template')),
    command('Writing Challenge…', 'challenge'),
    view.translate && unless(view.received || view.translation, command('Make a Translation…', 'make-translation')),
    'separator',
    unless(view.noOutput, command('Print…', 'print', 'Mod+P')),
    unless(view.noOutput, command('Proof Book (Print)', 'proof', 'Mod+Alt+P')),
    unless(view.noOutput, command('Kindle eBook Preview', 'kindle-proof')),
    { label: platformWords('Show Published File in Finder', platform), run: actions.showPublished },
    unless(view.noOutput, command('Export as Word (.docx)…', 'export-docx')),
    unless(view.noOutput, command('Publish…', 'publish')),
    { label: 'Open Amazon KDP', run: actions.openKdp },
    ...(mac ? [] : system('separator', 'quit')),
  ])

  const edit = menu('Edit', [
    command('Undo', 'undo', 'Mod+Z'),
    command('Redo', 'redo', mac ? 'Mod+Shift+Z' : 'Mod+Y'),
    ...system('separator', 'cut', 'copy', 'paste', 'pasteAndMatchStyle', 'selectAll', 'separator'),
    command('Find…', 'find', 'Mod+F'),
    command('Replace…', 'replace', mac ? 'Mod+Shift+H' : 'Mod+H'),
    command('Find Next', 'find-next', 'Mod+G'),
    command('Find Previous', 'find-previous', 'Mod+Shift+G'),
  ])

  const fields = Object.keys(MENU_FIELDS) as (keyof typeof MENU_FIELDS)[]
  const insert = menu('Insert', [
    command('Page Break', 'insert-page-break', 'Mod+Enter'),
    command('Scene Break', 'insert-scene-break'),
    'separator',
    command('Picture…', 'insert-picture'),
    command('Link…', 'insert-link'),
    command(view.received ? 'Note (goes back with your changes)' : 'Note (yours only)', 'insert-note'),
    menu(
      'Field',
      fields.map((field) => command(MENU_FIELDS[field], `insert-field:${field}`)),
    ),
    'separator',
    command('Section Page', 'new-section'),
  ])

  const editing = menu('Editing', [
    view.requestEditing && unless(view.received || view.house, command('Request Editing…', 'submit-for-review')),
    requests && command('Your Editing Requests', 'editing-requests'),
    requests && 'separator',
    unless(view.received, command('Send to Editor…', 'send-to-editor')),
    unless(view.received, command('Versions You Sent…', 'sent-copies')),
    command('Open an Editor’s Review…', 'open-review'),
    unless(view.received, command('Open an Editor’s Word File…', 'open-word-review')),
    'separator',
    command('Open a Book from an Author…', 'open-from-author'),
    (editor || view.received) && unless(view.returnClosed, command(`Return to ${returnTo}…`, 'return-to-author')),
    'separator',
    editor && command('Send to Author…', 'send-to-author'),
    command('Open a Book from an Editor…', 'open-from-editor'),
  ])

  const viewing = menu('View', [
    command('Show/Hide Sidebar', 'toggle-sidebar', 'Mod+\\'),
    view.compare && unless(!view.translation, command('Compare with Original', 'compare-original')),
    command('Show/Hide Right Sidebar', 'toggle-right-pane', 'Mod+Shift+A'),
    'separator',
    view.chooseView && command('Next View (Author, Editor, Publisher)', 'toggle-edition', 'Mod+Shift+E'),
    view.chooseView && 'separator',
    themeMenu(actions, theme),
    'separator',
    command('Actual Size', 'zoom-reset', 'Mod+0'),
    command('Zoom In', 'zoom-in', 'Mod+='),
    command('Zoom Out', 'zoom-out', 'Mod+-'),
    textSizeMenu(actions, textSize),
    ...system('separator', 'toggleFullScreen', 'separator'),
    { label: 'Reload', shortcut: 'Mod+Shift+R', run: actions.reload },
    !packaged && { role: 'toggleDevTools' },
  ])

  const window = menu(
    'Window',
    mac ? system('minimize', 'zoom', 'separator', 'front', 'separator', 'close') : system('minimize', 'close'),
  )

  const help = menu('Help', [
    command(`${APP_NAME} Help`, 'help', 'F1'),
    command('Take the Tour', 'tour'),
    command('What’s New and Webinars…', 'news'),
    'separator',
    about,
  ])

  return [...(mac ? [application] : []), file, edit, insert, editing, viewing, window, help]
}

function themeMenu({ setTheme }: MenuActions, theme: AppTheme): MenuEntry {
  return menu(
    'Theme',
    APP_THEMES.map(({ id, label }) => ({ label, mark: 'radio', checked: id === theme, run: () => setTheme(id) })),
  )
}

function textSizeMenu({ setTextSize }: MenuActions, textSize: number): MenuEntry {
  function step(label: string, shortcut: string, by: number): MenuEntry {
    const next = stepAppTextSize(textSize, by)
    return { label, shortcut, disabled: next === textSize, run: () => setTextSize(next) }
  }
  const sizes = APP_TEXT_SIZES.map<MenuEntry>(({ factor, label }) => ({
    label: `${label} (${Math.round(factor * 100)}%)`,
    mark: 'radio',
    checked: factor === textSize,
    run: () => setTextSize(factor),
  }))
  return menu('Text Size', [step('Bigger', 'Mod+Alt+=', 1), step('Smaller', 'Mod+Alt+-', -1), 'separator', ...sizes])
}
