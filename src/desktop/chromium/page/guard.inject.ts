// Runs in every window's page before its own scripts, in an isolated world: the only code that can reach the shell.

import {
  FOCUS_BACK,
  FOCUS_LEAVES,
  KEY_BEFORE_FOCUS,
  MODIFIER_KEYS,
  PAGE_COVERED,
  WAITING_KEY,
  WINDOW_BLUR_MS,
} from '../../../shared/shell/keys'
import {
  FROM_PAGE,
  type GuardCalls,
  type GuardRequests,
  HAND_OVER,
  type SentKey,
  type Shortcuts,
  TO_PAGE,
} from '../calls'
import { type Remote, remote, serving } from '../peer'
import { preventAddressBubble } from './addressBubble'
import { afterPage } from './afterPage'
import { editingCommand, takeBrowserKeys } from './browserKeys'
import { followComposedText } from './composedText'
import { placeOf, replaceWord } from './contextPlace'
import { detourFonts } from './fontDetour'
import { connectToShell, takeLine } from './pageLine'
import { joinPartedAccents } from './partedAccents'
import { eventOf } from './sentKey'
import { markMisspellings } from './spellingMarks'
import { noteKey, noteText, takeShortcutTyped, takeTyped } from './typedKeys'

let shortcuts: Shortcuts = {}
let lastFocused: EventTarget | null = null
let focusesAsked = 0
/** Letters on a button, which does nothing with them, but may be about to bring the dialog that they are meant for. */
const idleLetters = new Set<KeyboardEvent>()
const wordEnded = followComposedText(noteText)

const calls: GuardCalls = {
  setShortcuts: (given) => (shortcuts = given),
  ping() {},
  checkSpellingAnew: markMisspellings((words) => shell.ask('misspelled', words)),
  focus() {
    window.focus()
    restoreFocus()
    // No event tells of the focus when the page still had it.
    if (document.hasFocus()) void tellFocusBack()
  },
  takeKeys,
  wordEnded,
  passKey(key) {
    const event = eventOf(KEY_BEFORE_FOCUS, key)
    noteKey(event)
    if (!takeShortcut(event)) dispatchEvent(event)
  },
  replaceWord(word) {
    window.focus()
    replaceWord(word)
  },
}
const shell: Remote<GuardRequests> = remote(connectToShell(serving(calls)))

/** The bridge runs in the page's world. Messages reach it as events on a node that only it and the guard hold. */
function relayForBridge() {
  addEventListener(
    HAND_OVER,
    (event) => {
      const node = (event as FocusEvent).relatedTarget
      const post = takeLine('toApplication', (detail) => node?.dispatchEvent(new CustomEvent(TO_PAGE, { detail })))
      node?.addEventListener(FROM_PAGE, (event) => post((event as CustomEvent<string>).detail))
    },
    { once: true },
  )
}

function keepInPlace() {
  // Addresses such as about:blank make no request that the shell could refuse.
  navigation.addEventListener('navigate', (event) => {
    if (!event.destination.sameDocument && event.navigationType !== 'reload') event.preventDefault()
  })
  for (const type of ['click', 'auxclick'] as const)
    afterPage(type, (event) => {
      const link = event.target instanceof Element && event.target.closest('a[href]')
      if (!(link instanceof HTMLAnchorElement) || link.isContentEditable || event.button > 1) return
      if (link.target !== '_blank' && !(event.button || event.ctrlKey || event.metaKey || event.shiftKey)) return
      event.preventDefault()
      shell.tell('link', link.href)
    })
}

function reportPointer() {
  const report = ({ clientX: x, clientY: y }: MouseEvent) => shell.tell('pointed', { x, y })
  addEventListener('pointerdown', report, true)
  addEventListener('contextmenu', report, true)
  addEventListener(
    'click',
    ({ detail, target }) => {
      // A button that was pressed by key has its menu beneath it.
      if (detail > 0 || !(target instanceof Element)) return
      const { left, bottom } = target.getBoundingClientRect()
      shell.tell('pointed', { x: left, y: bottom })
    },
    true,
  )
  afterPage('contextmenu', (event) => {
    event.preventDefault()
    if (event.isTrusted) void openContextMenu(placeOf(event))
  })
}

function followLetters() {
  const isIdle = ({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
    key.length === 1 && !ctrlKey && !altKey && !metaKey && !(target instanceof Element && target.matches(':read-write'))
  const forget = () => idleLetters.clear()
  addEventListener('keydown', (event) => isIdle(event) || MODIFIER_KEYS.includes(event.key) || forget(), true)
  addEventListener('click', forget, true)
  afterPage(
    'keydown',
    (event) => idleLetters.add(event),
    (event) => event.isTrusted && isIdle(event),
  )
}

function takeKeys(): SentKey[] {
  const taken = [...idleLetters].map(({ timeStamp }) => timeStamp)
  const take = (event: Event) => event instanceof CustomEvent && taken.push(event.detail)
  addEventListener(WAITING_KEY, take)
  dispatchEvent(new Event(PAGE_COVERED))
  removeEventListener(WAITING_KEY, take)
  idleLetters.clear()
  return takeTyped(taken)
}

async function focusMenuBar(letter?: string) {
  dispatchEvent(new Event(FOCUS_LEAVES))
  if (!(await shell.ask('focusMenuBar', letter).catch(() => false))) void tellFocusBack()
}

/** A shortcut such as Ctrl+V, which had to wait, does nothing when the page presses it again. */
async function editInTurn(event: KeyboardEvent) {
  const command = editingCommand(event)
  if (!command || !takeShortcutTyped(event)) return
  dispatchEvent(new Event(FOCUS_LEAVES))
  await shell.ask('edit', command).catch(() => {})
  void tellFocusBack()
}

async function openContextMenu(place: ReturnType<typeof placeOf>) {
  dispatchEvent(new Event(FOCUS_LEAVES))
  await shell.ask('contextMenu', place).catch(() => {})
  void tellFocusBack()
}

/** Only the last counts: a late answer to an earlier one would let the keys go before a command that was chosen since. */
async function tellFocusBack() {
  const asked = ++focusesAsked
  await shell.ask('focused').catch(() => {})
  if (asked === focusesAsked) dispatchEvent(new Event(FOCUS_BACK))
}

/** The browser forgets which element had the focus when the frame takes it for a menu or a box. */
function keepFocus() {
  addEventListener('focus', () => {
    restoreFocus()
    void tellFocusBack()
  })
  addEventListener('focusin', ({ target }) => (lastFocused = target), true)
  addEventListener('focusout', () => setTimeout(forgetFocus, WINDOW_BLUR_MS), true)
}

function restoreFocus() {
  if (document.activeElement === document.body && lastFocused instanceof HTMLElement)
    lastFocused.focus({ preventScroll: true })
}

function forgetFocus() {
  if (document.hasFocus() && document.activeElement === document.body) lastFocused = null
}

function reportScheme() {
  const report = () => shell.tell('schemeChanged', document.documentElement.dataset.scheme)
  addEventListener('DOMContentLoaded', () => {
    new MutationObserver(report).observe(document.documentElement, { attributeFilter: ['data-scheme'] })
    report()
  })
}

addEventListener('keydown', (event) => event.isTrusted && noteKey(event), true)
joinPartedAccents()
const takeShortcut = takeBrowserKeys({
  shortcuts: () => shortcuts,
  onShortcut: (chord) => shell.tell('shortcut', chord),
  onMenuBar: focusMenuBar,
})
afterPage('keydown', editInTurn, (event) => !event.isTrusted)
relayForBridge()
preventAddressBubble()
keepInPlace()
detourFonts()
reportPointer()
keepFocus()
followLetters()
reportScheme()
