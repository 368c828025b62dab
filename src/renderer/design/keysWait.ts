// Keys go where the author meant them. While a page, a file dialog or a module is on its way, they wait in one queue with
// the commands and clicks between them. Once it has come, each is pressed again, in its order, where the focus is then.

import {
  FOCUS_BACK,
  FOCUS_LEAVES,
  isEditingCommand,
  KEY_BEFORE_FOCUS,
  MODIFIER_KEYS,
  PAGE_COVERED,
  WAITING_KEY,
  type WaitingKey,
} from '../../shared/shell/keys'
import { focusIsNowhere, focusPlace, fromWaitingField, toWaitingField } from './focusPlace'
import { clickAgain, pressAgain } from './pressAgain'
import { composesLetters, isPartOfLetter, isWritingAhead, startWritingAhead } from './writtenAhead'

/** After this long new keys go through, or a disk that hangs would lock the keyboard. */
const PATIENCE_MS = 10_000
/** After this long a click overtakes the keys before it, or the same disk would take the mouse too. */
const CLICK_PATIENCE_MS = 3000

interface Step {
  at: number
  act: () => unknown
  key?: WaitingKey
}

/** What is on its way, each with the element that had the focus when it was asked for. */
const arrivals = new Set<{ from: Element | null }>()
/** What the author has done meanwhile, in its order: keys, and commands between them. */
const steps: Step[] = []
let firstStepAt = 0
/** The window has lost the focus, and what the author has chosen elsewhere may still be on its way. */
let isAway = false
/** The last step when that happened. */
let lastBeforeAway: Step | undefined
let catchingUp = false
let isPressing = false
let onWaiting: (waiting: boolean) => void = () => {}
let toldWaiting = false

function tellWaiting(): void {
  const waiting = steps.length > 0
  if (waiting === toldWaiting) return
  toldWaiting = waiting
  onWaiting(waiting)
}

/** A field or a question that has got the focus since takes its keys at once, whatever else is on its way. */
function isAwaited(): boolean {
  if (isAway || isWritingAhead()) return true
  return [...arrivals].some(({ from }) => document.activeElement === from || focusIsNowhere())
}

function mustWait(): boolean {
  const isStuck = steps.length > 0 && performance.now() - firstStepAt > PATIENCE_MS
  return !isStuck && (steps.length > 0 || isAwaited())
}

/** What came without a key follows those that are here. */
function addStep(act: () => unknown, key?: WaitingKey, at = key?.at ?? steps.at(-1)?.at ?? 0): Step {
  const step = { at, act, key }
  if (steps.length === 0) firstStepAt = performance.now()
  steps.splice(steps.findLastIndex(({ at }) => at <= step.at) + 1, 0, step)
  tellWaiting()
  return step
}

function take(step: Step): void {
  steps.splice(steps.indexOf(step), 1)
  isPressing = true
  try {
    step.act()
  } catch (failure) {
    reportError(failure)
  }
  isPressing = false
}

async function catchUp(): Promise<void> {
  if (catchingUp) return
  catchingUp = true
  if (!isAwaited()) fromWaitingField()
  while (steps[0] && !isAwaited()) {
    take(steps[0])
    // The editor and React take in what a key has changed before the next one comes.
    await null
  }
  catchingUp = false
  tellWaiting()
}

/** For what the mouse has chosen. */
function addClick(act: () => unknown, at?: number): void {
  const step = addStep(act, undefined, at)
  setTimeout(catchUp)
  setTimeout(() => {
    if (steps.includes(step)) take(step)
    void catchUp()
  }, CLICK_PATIENCE_MS)
}

/** For what takes the keyboard once it has come. Returns the function that lets the keys go. */
export function holdKeys(): () => void {
  const arrival = { from: focusPlace().element }
  arrivals.add(arrival)
  // An input method makes a word of its keys only if one text has the focus from the first of them on. Not from a
  // button: what it has brought is mostly there before the first key, which a second move of the focus might cost.
  if (!isAway && composesLetters() && (focusIsNowhere() || document.activeElement?.matches(':read-write')))
    toWaitingField()
  return () => {
    // Not at once: what has come may be about to take the focus.
    if (arrivals.delete(arrival)) setTimeout(catchUp)
  }
}

/** Holds the keys until `work` has ended and what it brought is drawn. */
export async function keysWaitFor<T>(work: () => T | Promise<T>): Promise<T> {
  const letGo = holdKeys()
  try {
    return await work()
  } finally {
    setTimeout(letGo)
  }
}

/** For a command that has a key. Returns false when it need not wait; else `press` runs in its turn. */
export function waitsInTurn(press: () => unknown, key?: WaitingKey): boolean {
  if (!mustWait()) return false
  addStep(press, key)
  return true
}

/** For what must not overtake the keys that were pressed before it. */
export function afterKeys(step: () => unknown): void {
  if (steps.length > 0) addStep(step)
  else step()
}

/** For a command from a menu, which comes after the keys from before the menu and ahead of those since. */
export function afterKeysBeforeMenu(command: () => unknown): void {
  if (lastBeforeAway && steps.includes(lastBeforeAway)) addClick(command, lastBeforeAway.at)
  else command()
}

/** `tell` hears when keys begin to wait, and when none does any longer. Returns the function that stops it again. */
export function startHoldingKeys(tell: typeof onWaiting): () => void {
  onWaiting = tell
  const stop = new AbortController()
  const options = { capture: true, signal: stop.signal }

  let lastKeyAt = 0
  /** The mouse was pressed while keys before it still waited. */
  let isLatePress = false

  function onKey(event: KeyboardEvent): void {
    if (!event.isTrusted || MODIFIER_KEYS.includes(event.key) || isEditingCommand(event)) return
    lastKeyAt = event.timeStamp
    // A key can click too.
    isLatePress = false
    if (event.isComposing || event.key === 'Process') return
    if (!mustWait()) {
      fromWaitingField()
      return
    }
    event.stopImmediatePropagation()
    if (isPartOfLetter(event)) return
    event.preventDefault()
    addStep(() => pressAgain(event), { at: event.timeStamp, timeStamp: event.timeStamp })
    // A page that is being left takes no text, and letters that come without a key would be lost.
    if (!isAway && document.activeElement?.matches('body, [contenteditable="false"]')) toWaitingField()
  }

  /** It comes after them, or they would be lost on what it presses, or go where that leads. */
  function onPress(event: MouseEvent): void {
    // The browser itself clicks what belongs to a label.
    if (!event.isTrusted || isPressing) return
    if (event.type === 'mousedown') isLatePress = steps.length > 0 && mustWait()
    if (!isLatePress) return
    event.preventDefault()
    if (event.type === 'mousedown') return
    event.stopImmediatePropagation()
    addClick(() => clickAgain(event))
  }

  function onWritten(text: string, event: Event): void {
    for (const letter of text) {
      const key = letter === '\n' ? 'Enter' : letter
      const press = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
      addStep(() => pressAgain(press), { at: lastKeyAt, timeStamp: event.timeStamp })
    }
    setTimeout(catchUp)
  }

  function onBlur({ target }: FocusEvent): void {
    if (target !== window || isAway) return
    isAway = true
    lastBeforeAway = steps.at(-1)
  }

  function onFocusBack(): void {
    if (document.hasFocus()) isAway = false
    setTimeout(catchUp)
  }

  function onEarlierKey(event: KeyboardEvent): void {
    if (MODIFIER_KEYS.includes(event.key)) return
    addStep(() => pressAgain(event), { at: event.detail, timeStamp: event.timeStamp })
    setTimeout(catchUp)
  }

  /** What waits was meant for the menu or dialog that has come, and must not go into the page after it. */
  function onCovered(): void {
    for (const { key } of steps.splice(0))
      if (key) window.dispatchEvent(new CustomEvent(WAITING_KEY, { detail: key.timeStamp }))
    tellWaiting()
  }

  window.addEventListener('keydown', onKey, options)
  for (const type of ['mousedown', 'click', 'dblclick', 'contextmenu'] as const)
    window.addEventListener(type, onPress, options)
  window.addEventListener('focusin', () => setTimeout(catchUp), options)
  window.addEventListener('blur', onBlur, options)
  window.addEventListener(FOCUS_LEAVES, () => (isAway = true), options)
  window.addEventListener(FOCUS_BACK, onFocusBack, options)
  window.addEventListener(KEY_BEFORE_FOCUS, onEarlierKey, options)
  window.addEventListener(PAGE_COVERED, onCovered, options)
  startWritingAhead({ mustWait: () => mustWait() && !isPressing, onWritten, onPause: catchUp }, stop.signal)
  return () => stop.abort()
}
