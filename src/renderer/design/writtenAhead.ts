// Letters that are not simply a key: those of an input method, and accented ones. The browser writes them at once, where
// the focus is, and they cannot be held back as a key can. So while keys wait, they go into a field of their own, and its
// text the way of the keys.

import { WORD_PAUSE_MS } from '../../shared/shell/keys'
import { focusIsNowhere, toWaitingField, waitingField } from './focusPlace'

/** Words that are typed without a pause show after this long. The focus then moves between two of them. */
const LONGEST_MS = 1000

interface Keys {
  mustWait(): boolean
  /** What was written while keys had to wait, and the event that brought it. */
  onWritten(text: string, event: Event): void
  /** The focus may leave the field. */
  onPause(): void
}

/** The author has an input method, or accents that come before their letter. */
let hasComposed = false
/** There is an unfinished word or accent in the field. */
let isComposing = false
let focusedAt = 0
/** Runs until the focus may leave the field. */
let pause: ReturnType<typeof setTimeout> | undefined
/** They take the focus then. */
const takers: (() => void)[] = []
/** The last key that was pressed where no text had the focus, if it is part of an accented letter. */
let part: KeyboardEvent | undefined

export const isWritingAhead = () => document.activeElement === waitingField && (isComposing || pause !== undefined)
export const composesLetters = () => hasComposed

/** For what has come and takes the focus: an input method keeps the word that it is at. */
export function takeFocus(take: () => void): void {
  if (isWritingAhead()) takers.push(take)
  else take()
}

/** Where no text has the focus, an accent comes with the letter, and that with the `keypress` of its key. */
export function isPartOfLetter(key: KeyboardEvent): boolean {
  const isLetter = part?.key === 'Dead' && [...key.key].length === 1
  part = isLetter || key.key === 'Dead' ? key : undefined
  return part !== undefined
}

export function startWritingAhead({ mustWait, onWritten, onPause }: Keys, signal: AbortSignal): void {
  /** The browser writes where the selection is, which may be in the page behind a dialog that has the focus. */
  const isElsewhere = ({ target }: Event) =>
    target !== waitingField && (!document.activeElement?.matches(':read-write') || mustWait())

  function onStart(event: CompositionEvent): void {
    hasComposed = true
    if (!isElsewhere(event)) return
    event.stopImmediatePropagation()
    toWaitingField()
  }

  function onKeyPress(event: KeyboardEvent): void {
    if (!part || !isElsewhere(event)) return
    event.preventDefault()
    onWritten(event.key, event)
  }

  /** Some letters come without a key, such as those from dictation. */
  function onInput(event: InputEvent): void {
    if (event.inputType !== 'insertText' || !event.data || !isElsewhere(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    onWritten(event.data, event)
  }

  function onFocus(): void {
    focusedAt = performance.now()
    awaitPause()
  }

  function awaitPause(): void {
    clearTimeout(pause)
    if (hasComposed) pause = setTimeout(endPause, performance.now() - focusedAt < LONGEST_MS ? WORD_PAUSE_MS : 0)
  }

  function endPause(): void {
    pause = undefined
    if (isComposing) return
    const waiting = takers.splice(0)
    // The author may have pressed something else meanwhile.
    if (focusIsNowhere()) for (const take of waiting) take()
    onPause()
  }

  function end(event: Event): void {
    isComposing = false
    const text = waitingField.value
    waitingField.value = ''
    if (text) onWritten(text, event)
    awaitPause()
  }

  function stop(): void {
    clearTimeout(pause)
    pause = undefined
  }

  signal.addEventListener('abort', stop)
  const first = { capture: true, signal }
  window.addEventListener('compositionstart', onStart, first)
  window.addEventListener('keypress', onKeyPress, first)
  window.addEventListener('beforeinput', onInput, first)
  waitingField.addEventListener('compositionupdate', () => (isComposing = true), { signal })
  waitingField.addEventListener('compositionend', end, { signal })
  // The browser does not end a word when the frame takes the focus for a dialog, and keys would wait for it for good.
  waitingField.addEventListener('blur', (event) => isComposing && end(event), { signal })
  waitingField.addEventListener('input', (event) => (event as InputEvent).isComposing || end(event), { signal })
  waitingField.addEventListener('keyup', awaitPause, { signal })
  waitingField.addEventListener('focus', onFocus, { signal })
}
