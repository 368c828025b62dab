// Keys that come before the menu or dialog that they were meant for, or while it is at work, wait for it.

import { isEditingCommand, MODIFIER_KEYS } from '../../../shared/shell/keys'
import type { SentKey } from '../calls'
import { editingCommand } from './browserKeys'
import { eventOf, sentKeyOf } from './sentKey'

interface Page {
  /** The keys that wait in the page, which it forgets. */
  takeKeys(): Promise<SentKey[]>
  passKey(key: SentKey): void
  /** Runs an editing command where the focus is. */
  edit(command: string): Promise<void>
}

let page: Page = { takeKeys: async () => [], passKey() {}, edit: async () => {} }
const waiting: SentKey[] = []
/** The dialogs and menus that take no key now, each as often as it has something to wait for. */
const atWork: Element[] = []
/** How many of them wait for the shell, which answers soon, so that Escape keeps its turn. */
let asking = 0

const open = () => [...document.querySelectorAll('dialog[open], .menu-layer')]
const isAtWork = () => atWork.some((one) => one === open().at(-1))

/**
 * Until `work` has ended, keys wait, for the dialog that is in front now or for what comes after it. A dialog that `work`
 * opens has its own.
 */
export async function keysWaitFor(work: () => Promise<unknown>): Promise<void> {
  const front = open().at(-1)
  if (front) atWork.push(front)
  await work().catch(() => {})
  if (front) atWork.splice(atWork.indexOf(front), 1)
  while (waiting.length > 0 && !isAtWork()) press(waiting.shift() as SentKey)
}

function keysWaitForShell(ask: () => Promise<unknown>): void {
  asking++
  void keysWaitFor(() => ask().finally(() => asking--))
}

/** For the menu or dialog that has just opened over the page. */
export function takeKeysOfPage(): void {
  const [first, ...others] = open()
  if (others.length > 0) return
  // Nobody answers a question before it is there.
  if (first?.role === 'alertdialog') return void page.takeKeys()
  keysWaitForShell(async () => {
    const keys = await page.takeKeys()
    // It may have been closed meanwhile, by a later key.
    if (open()[0] === first) waiting.unshift(...keys)
  })
}

/** The browser gives a script's own events no effect beyond their listeners, so what the dialogs need is done here. */
function press(key: SentKey): void {
  const front = open().at(-1)
  if (!front) return void page.passKey(key)
  const target = document.activeElement ?? front
  if (!target.dispatchEvent(eventOf('keydown', key))) return
  const command = editingCommand(key)
  if (command) keysWaitForShell(() => page.edit(command))
  else if (key.key === 'Escape') front.dispatchEvent(new Event('cancel'))
  else if (key.key === 'Backspace') document.execCommand('delete')
  else if ([...key.key].length === 1 && !key.ctrlKey && !key.metaKey) document.execCommand('insertText', false, key.key)
}

export function holdWaitingKeys(given: Page): void {
  page = given
  addEventListener(
    'keydown',
    (event) => {
      if (!event.isTrusted || event.isComposing || event.key === 'Process' || !isAtWork()) return
      if (MODIFIER_KEYS.includes(event.key) || isEditingCommand(event)) return
      // A disk that hangs must not keep a dialog open.
      if (event.key === 'Escape' && asking === 0) return void waiting.splice(0)
      event.preventDefault()
      event.stopImmediatePropagation()
      waiting.push(sentKeyOf(event))
    },
    true,
  )
}
