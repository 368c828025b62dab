// Runs in every window's page before its own scripts, in an isolated world: the only code that can reach the shell.

import { FOCUS_BACK, KEY_BEFORE_FOCUS, PAGE_COVERED } from '../../../shared/shell/keys'
import { FROM_PAGE, type GuardCalls, type GuardRequests, HAND_OVER, type Shortcuts, TO_PAGE } from '../calls'
import { type Remote, remote, serving } from '../peer'
import { preventAddressBubble } from './addressBubble'
import { afterPage } from './afterPage'
import { takeBrowserKeys } from './browserKeys'
import { placeOf, replaceWord } from './contextPlace'
import { detourFonts } from './fontDetour'
import { connectToShell, takeLine } from './pageLine'
import { markMisspellings } from './spellingMarks'

let shortcuts: Shortcuts = {}
let lastFocused: EventTarget | null = null

const calls: GuardCalls = {
  setShortcuts: (given) => (shortcuts = given),
  ping() {},
  checkSpellingAnew: markMisspellings((words) => shell.ask('misspelled', words)),
  focus: () => window.focus(),
  covered: () => void dispatchEvent(new Event(PAGE_COVERED)),
  passKey: (key) => void dispatchEvent(new KeyboardEvent(KEY_BEFORE_FOCUS, key)),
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
    if (event.isTrusted) shell.tell('contextMenu', placeOf(event))
  })
}

/** The browser forgets which element had the focus when the frame takes it for a menu or a box. */
function keepFocus() {
  addEventListener('focus', () => {
    restoreFocus()
    void shell.ask('focused').finally(() => dispatchEvent(new Event(FOCUS_BACK)))
  })
  addEventListener('focusin', ({ target }) => (lastFocused = target), true)
  addEventListener('focusout', () => setTimeout(forgetFocus), true)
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

takeBrowserKeys({
  shortcuts: () => shortcuts,
  onShortcut: (chord) => shell.tell('shortcut', chord),
  onMenuBar: (letter) => shell.tell('focusMenuBar', letter),
})
relayForBridge()
preventAddressBubble()
keepInPlace()
detourFonts()
reportPointer()
keepFocus()
reportScheme()
