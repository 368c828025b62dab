// Letters that are not simply a key: those of an input method, and accented ones. The browser writes them at once, where
// the focus is, and they cannot be held back as a key can. So while keys wait, they go into a field of their own, and its
// text the way of the keys.

import { toWaitingField, waitingField } from './focusPlace'

/** Accents that do not say by which mark a letter gets them, and those that stand for another sign before a space. */
const MARKS: Record<string, string> = { '`': '\u0300', '^': '\u0302', '~': '\u0303' }
const ALONE: Record<string, string> = { '´': "'", '¨': '"' }

interface Keys {
  mustWait(): boolean
  /** What was written while keys had to wait. */
  onWritten(text: string): void
}

/** A word or an accented letter has been begun in the field. */
let isWriting = false
/** Those who have asked for the focus since then. */
const takers: (() => void)[] = []
let hasComposed = false
/** The last key that was pressed where no text had the focus, if it is part of an accented letter. */
let part: KeyboardEvent | undefined
const { focus } = HTMLElement.prototype

export const isWritingAhead = () => isWriting
export const composesLetters = () => hasComposed

/** For whoever takes the focus: to lose it would end in the middle what the author is writing ahead. */
export function afterWord(takeFocus: () => void): void {
  if (isWriting) takers.push(takeFocus)
  else takeFocus()
}

/** Where no text has the focus, an accent comes with the letter, and that with the `keypress` of its key. */
export function isPartOfLetter(key: KeyboardEvent): boolean {
  const isLetter = part?.key === 'Dead' && [...key.key].length === 1
  part = isLetter || key.key === 'Dead' ? key : undefined
  return part !== undefined
}

/** The browser parts an accent from its letter when the focus has moved between the two. */
function joined(text: string): string {
  const [accent = '', letter, ...more] = text
  const mark = MARKS[accent] ?? accent.normalize('NFKD')[1]
  if (!mark || !letter || more.length > 0) return text
  if (letter === ' ') return ALONE[accent] ?? accent
  const whole = (letter + mark).normalize('NFC')
  return whole.length === 1 ? whole : text
}

export function startWritingAhead({ mustWait, onWritten }: Keys, signal: AbortSignal): void {
  const isElsewhere = (event: Event) => event.target !== waitingField && mustWait()

  function onStart(event: CompositionEvent): void {
    hasComposed = true
    if (!isElsewhere(event)) return
    event.stopImmediatePropagation()
    toWaitingField()
  }

  function onKeyPress(event: KeyboardEvent): void {
    if (!part || !isElsewhere(event)) return
    event.preventDefault()
    onWritten(event.key)
  }

  /** Some letters come without a key, such as those from dictation. */
  function onInput(event: InputEvent): void {
    if (event.inputType !== 'insertText' || !event.data || !isElsewhere(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    onWritten(event.data)
  }

  /** Others call `focus` without `afterWord`. Lost in any other way, as to the mouse, the focus ends the word by itself. */
  function begin(): void {
    isWriting = true
    HTMLElement.prototype.focus = function (options) {
      afterWord(() => focus.call(this, options))
    }
  }

  function end(): void {
    isWriting = false
    HTMLElement.prototype.focus = focus
    const text = waitingField.value
    waitingField.value = ''
    if (text) onWritten(joined(text))
    for (const takeFocus of takers.splice(0)) takeFocus()
  }

  const first = { capture: true, signal }
  window.addEventListener('compositionstart', onStart, first)
  window.addEventListener('keypress', onKeyPress, first)
  window.addEventListener('beforeinput', onInput, first)
  waitingField.addEventListener('compositionupdate', begin, { signal })
  waitingField.addEventListener('compositionend', end, { signal })
  waitingField.addEventListener('input', (event) => (event as InputEvent).isComposing || end(), { signal })
}
