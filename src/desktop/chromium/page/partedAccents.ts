// When the focus moves to a text just before or after an accent is typed, the browser forgets that accent, and its letter
// comes as a plain key. An accent that was shown already stays behind as an unfinished word: the next accented letter
// would take its place there, however much has been written since.

import { MODIFIER_KEYS } from '../../../shared/shell/keys'
import { afterPage } from './afterPage'

/** Accents that do not say by which mark a letter gets them, and those that stand for another sign before a space. */
const MARKS: Record<string, string> = { '`': '\u0300', '^': '\u0302', '~': '\u0303', ˇ: '\u030c' }
const ALONE: Record<string, string> = { '´': "'", '¨': '"' }

const markOf = (text: string) => MARKS[text] ?? /^ (\p{M})$/u.exec(text.normalize('NFKD'))?.[1]

/** What the two keys make, such as `é`, or else both signs. */
export function withAccent(accent: string, letter: string): string {
  if (letter === ' ') return ALONE[accent] ?? accent
  const whole = (letter + markOf(accent)).normalize('NFC')
  return whole.length === 1 ? whole : accent + letter
}

const placeOf = ({ code, shiftKey, altKey }: KeyboardEvent) => `${code} ${shiftKey} ${altKey}`

/** For the window's page and for its frame. */
export function joinPartedAccents(): void {
  /** By their key. One that comes before the focus is in a text says only that it is an accent. */
  const accents = new Map<string, string>()
  let keys: KeyboardEvent[] = []
  /** What was composed last, if it is an accent. */
  let composed = ''

  function lostAccent({ inputType, data }: InputEvent): string | undefined {
    const key = keys.at(-1)
    // The browser gives each key that an input method is at work on this code.
    if (inputType !== 'insertText' || key?.key !== data || key.keyCode === 229) return undefined
    if (key.isComposing) return composed
    const before = keys.at(-2)
    return before?.key === 'Dead' ? accents.get(placeOf(before)) : undefined
  }

  function onKey(event: KeyboardEvent): void {
    if (event.isTrusted && !MODIFIER_KEYS.includes(event.key)) keys = [...keys.slice(-1), event]
  }

  function onComposed({ data }: CompositionEvent): void {
    composed = markOf(data) ? data : ''
    const key = keys.at(-1)
    if (composed && key) accents.set(placeOf(key), composed)
  }

  function join(event: InputEvent): void {
    const accent = lostAccent(event)
    if (!accent || !event.data || (keys.at(-1)?.isComposing && !selectComposed())) return
    event.preventDefault()
    composed = ''
    document.execCommand('insertText', false, withAccent(accent, event.data))
  }

  /** Returns false if the caret is elsewhere by now. */
  function selectComposed(): boolean {
    const selection = getSelection()
    selection?.modify('extend', 'backward', 'character')
    if (selection?.toString() === composed) return true
    selection?.modify('extend', 'forward', 'character')
    return false
  }

  addEventListener('keydown', onKey, true)
  addEventListener('compositionupdate', onComposed, true)
  afterPage('beforeinput', join, (event) => !!lostAccent(event))
}
