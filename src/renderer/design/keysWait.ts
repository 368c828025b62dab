// Keys go where the author meant them: while a screen, a dialog or a page is on its way, they wait for it.

import { FOCUS_BACK, KEY_BEFORE_FOCUS, PAGE_COVERED } from '../../shared/shell/keys'
import { pressAgain } from './pressAgain'

/** After this long new keys go through, or a disk that hangs would lock the keyboard. */
const PATIENCE_MS = 10_000
const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock']

/** What is on its way, each with the element that had the focus when it was asked for. */
const arrivals = new Set<{ from: Element | null }>()
/** What the author has done meanwhile, in its order: keys, and commands between them. */
const steps: (() => unknown)[] = []
let firstStepAt = 0
/** The window has lost the focus, and what the author has chosen elsewhere may still be on its way. */
let isAway = false
let catchingUp = false

/** A field or a question that has got the focus since takes its keys at once, whatever else is on its way. */
function isAwaited(): boolean {
  const { activeElement, body } = document
  if (isAway) return true
  return [...arrivals].some(({ from }) => activeElement === from || activeElement === body || !activeElement)
}

function addStep(step: () => unknown): void {
  if (steps.length === 0) firstStepAt = performance.now()
  steps.push(step)
}

async function catchUp(): Promise<void> {
  if (catchingUp) return
  catchingUp = true
  while (steps.length > 0 && !isAwaited()) {
    try {
      steps.shift()?.()
    } catch (failure) {
      reportError(failure)
    }
    // The editor and React take in what a key has changed before the next one comes.
    await null
  }
  catchingUp = false
}

/** For what takes the keyboard once it has come. Returns the function that lets the keys go. */
export function holdKeys(): () => void {
  const arrival = { from: document.activeElement }
  arrivals.add(arrival)
  return () => {
    // Not at once: what has come may be about to take the focus.
    if (arrivals.delete(arrival)) setTimeout(catchUp)
  }
}

/** Holds the keys until `arrival` has settled and what it brought is drawn. */
export async function keysWaitFor<T>(arrival: Promise<T>): Promise<T> {
  const letGo = holdKeys()
  try {
    return await arrival
  } finally {
    setTimeout(letGo)
  }
}

/** For a key, or a command that has one. Returns false when it need not wait; else `press` runs in its turn. */
export function waitsInTurn(press: () => unknown): boolean {
  const isStuck = steps.length > 0 && performance.now() - firstStepAt > PATIENCE_MS
  if (isStuck || (steps.length === 0 && !isAwaited())) return false
  addStep(press)
  return true
}

/** For a press of the mouse that leads away: the keys that were pressed before it come first. */
export function afterKeys(step: () => unknown): void {
  if (steps.length > 0) addStep(step)
  else step()
}

/** Returns the function that stops it again. */
export function startHoldingKeys(): () => void {
  const stop = new AbortController()
  const options = { capture: true, signal: stop.signal }
  let lastKey = ''
  /** An input method makes other letters of the keys, but it runs only where there is a text. */
  let usesInputMethod = false
  /** Where the keys belong that the frame had before the focus came back. */
  let earlier = 0

  function onKey(event: KeyboardEvent): void {
    lastKey = event.key
    const isComposed = event.isComposing || event.key === 'Process' || (usesInputMethod && event.key.length === 1)
    if (!event.isTrusted || isComposed || MODIFIERS.includes(event.key)) return
    if (!waitsInTurn(() => pressAgain(event))) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  function onBlur({ target }: FocusEvent): void {
    if (target !== window) return
    isAway = true
    earlier = steps.length
  }

  function onFocusBack(): void {
    if (document.hasFocus()) isAway = false
    setTimeout(catchUp)
  }

  function onEarlierKey(event: KeyboardEvent): void {
    if (MODIFIERS.includes(event.key)) return
    if (steps.length === 0) firstStepAt = performance.now()
    steps.splice(earlier++, 0, () => pressAgain(event))
    setTimeout(catchUp)
  }

  window.addEventListener('keydown', onKey, options)
  // A dead key composes too, but only its own letter.
  window.addEventListener('compositionstart', () => (usesInputMethod ||= lastKey !== 'Dead'), options)
  window.addEventListener('focusin', () => setTimeout(catchUp), options)
  window.addEventListener('blur', onBlur, options)
  window.addEventListener(FOCUS_BACK, onFocusBack, options)
  window.addEventListener(KEY_BEFORE_FOCUS, onEarlierKey, options)
  // What waits was meant for the file dialog, and must not go into the page after it.
  window.addEventListener(PAGE_COVERED, () => steps.splice(0), options)
  return () => stop.abort()
}
