// The frame: the menu bar, the application's page beneath it, and the boxes and dialogs over both.

import type { FrameCalls, FrameRequests, FrameState } from '../calls'
import type { Disk } from '../frameView'
import { type Remote, remote, serving } from '../peer'
import { takeBrowserKeys } from './browserKeys'
import { connectToShell } from './pageLine'
import { joinPartedAccents } from './partedAccents'
import { sentKeyOf } from './sentKey'
import { holdWaitingKeys } from './waitingKeys'
import { showAbout, showBox } from './widgets/box'
import { el } from './widgets/dom'
import { showOpenDialog, showSaveDialog } from './widgets/fileDialog'
import { popUpMenu } from './widgets/menu'
import { menuBar } from './widgets/menuBar'
import { showWindowIcon } from './windowIcon'

const root = document.documentElement
const room = document.querySelector('.frame-room') as HTMLElement
const goneNotice = document.querySelector('.frame-gone') as HTMLElement
const reloadButton = goneNotice.querySelector('button') as HTMLElement

const state: Partial<FrameState> = {}
/** The iframe is in the HTML, so that its process starts while this script is still loading. */
const firstPage = room.querySelector('iframe') as HTMLIFrameElement
let page: HTMLIFrameElement | undefined = firstPage
let shownBefore = false

const disk: Disk = {
  places: () => shell.ask('places'),
  list: (folder) => shell.ask('list', folder),
  find: (folder, typed) => shell.ask('find', folder, typed),
  makeFolder: (parent, name) => shell.ask('makeFolder', parent, name),
}

// The shell hears of a choice first, or the next keys could reach the page before the command.
const bar = menuBar(
  (key) => shell.tell('choose', key),
  () => queueMicrotask(focusPage),
)

const hasDialog = () => document.querySelector('dialog[open]') !== null
let lastFocused: EventTarget | null = null

function focusPage() {
  if (hasDialog()) return
  if (!page) return reloadButton.focus()
  shell.tell('focusPage', performance.timeOrigin + performance.now())
  page.focus()
}

/** The page can take the focus from a menu and even from a modal dialog, and the keys with it. */
function keepFocus() {
  if (!(lastFocused instanceof HTMLElement && lastFocused.closest('dialog[open], .menu-layer'))) return
  if (!lastFocused.isConnected || !document.hasFocus()) return
  window.focus()
  lastFocused.focus()
}

function update(changes: Partial<FrameState>) {
  const newMenus = changes.menus && JSON.stringify(changes.menus) !== JSON.stringify(state.menus)
  const {
    title = '',
    theme,
    scheme = '',
    background,
    zoom,
    edited = false,
    gone,
    menus,
  } = Object.assign(state, changes)
  document.title = title
  Object.assign(root.dataset, { theme, scheme })
  root.toggleAttribute('data-edited', edited)
  if (background) room.style.setProperty('--page-background', `light-dark(${background.light}, ${background.dark})`)
  root.style.setProperty('--text-size', String(zoom ?? 1))
  if (newMenus && menus) bar.setMenus(menus)
  goneNotice.hidden = !gone
  if (changes.gone) {
    page?.remove()
    page = undefined
    focusPage()
  }
}

function showPage() {
  if (shownBefore || !page) {
    page?.remove()
    page = room.appendChild(firstPage.cloneNode() as HTMLIFrameElement)
  }
  shownBefore = true
  focusPage()
}

/** Unlike `navigator.clipboard`, `execCommand` works in a window without focus. */
function copyText(text: string): boolean {
  function fill(event: ClipboardEvent) {
    event.clipboardData?.setData('text/plain', text)
    event.preventDefault()
  }
  addEventListener('copy', fill, { once: true })
  return document.execCommand('copy')
}

/** The iframe stays until the window closes: the browser reads the PDF from it until the job is spooled. */
async function printPdf(pdf: Uint8Array) {
  const viewer = Object.assign(document.createElement('iframe'), { className: 'frame-print', inert: true })
  viewer.src = URL.createObjectURL(new Blob([pdf as Uint8Array<ArrayBuffer>], { type: 'application/pdf' }))
  await new Promise((loaded) => document.body.appendChild(viewer).addEventListener('load', loaded))
  viewer.contentWindow?.print()
}

/** What the author types into a file dialog may come from an input method, which loses its word with the focus. */
async function afterWord<T>(showDialog: () => Promise<T>): Promise<T> {
  await shell.ask('wordEnded')
  return showDialog().finally(focusPage)
}

const calls: FrameCalls = {
  printPdf,
  update,
  showPage,
  copyText,
  focusMenuBar: (letter) => !hasDialog() && bar.focus(letter),
  popUpMenu(items, { x, y }) {
    const zoom = state.zoom ?? 1
    return popUpMenu(items, { x: x * zoom, y: y * zoom + room.offsetTop }).finally(focusPage)
  },
  showBox: (box) => showBox(box).finally(focusPage),
  showAbout: (about) => showAbout(about).finally(focusPage),
  showOpenDialog: (dialog) => afterWord(() => showOpenDialog(dialog, disk)),
  showSaveDialog: (dialog) => afterWord(() => showSaveDialog(dialog, disk)),
  workArea: () => ({ width: screen.availWidth, height: screen.availHeight }),
  ping() {},
}
// The shell lets the page in now. In an iframe that has no layout yet, nothing in it could be measured or take the focus.
firstPage.getBoundingClientRect()
const shell: Remote<FrameRequests> = remote(connectToShell(serving(calls)))

document.body.prepend(el('header', {}, bar.element))
showWindowIcon()
joinPartedAccents()
reloadButton.addEventListener('click', () => shell.tell('reload'))
holdWaitingKeys({
  takeKeys: () => shell.ask('takeKeys'),
  passKey: (key) => shell.tell('passKey', key),
  edit: (command) => shell.ask('edit', command),
})
// Right after a menu or dialog the page has not got the focus yet, but its turn has come: also for a shortcut, which would
// else overtake the words before it.
addEventListener(
  'keydown',
  (event) => {
    const isElsewhere = event.target !== page && event.target !== document.body
    if (!event.isTrusted || !page || isElsewhere || hasDialog()) return
    event.preventDefault()
    event.stopImmediatePropagation()
    shell.tell('passKey', sentKeyOf(event))
  },
  true,
)
takeBrowserKeys({
  shortcuts: () => (hasDialog() ? {} : (state.shortcuts ?? {})),
  onShortcut: (chord) => shell.tell('shortcut', chord),
  onMenuBar: (letter) => hasDialog() || bar.focus(letter),
})
addEventListener('contextmenu', (event) => event.preventDefault())
addEventListener('focus', () => shell.tell('focused'))
addEventListener('focusin', ({ target }) => (lastFocused = target))
addEventListener('blur', () => setTimeout(keepFocus))
addEventListener('resize', () => shell.tell('resized'))
// This is how the main process hears that the user wants the window closed, while it can still say no.
addEventListener('beforeunload', (event) => event.preventDefault())
