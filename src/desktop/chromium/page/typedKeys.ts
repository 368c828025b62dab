// What the author has typed last. A page hands on the keys that a dialog should get, but only these: they can choose a file.

import type { SentKey } from '../calls'
import { chordsOf } from '../chords'
import { sentKeyOf } from './sentKey'

interface TypedKey {
  /** The page knows the key's event by it. */
  timeStamp: number
  key: SentKey
}

let typed: TypedKey[] = []
let lastKey: SentKey | undefined
/** More than anybody types while a page waits. */
const MOST_TYPED = 200

function note({ timeStamp }: Event, key: SentKey): void {
  typed.push({ timeStamp, key })
  if (typed.length > MOST_TYPED) typed.shift()
}

export function noteKey(event: KeyboardEvent): void {
  lastKey = sentKeyOf(event)
  note(event, lastKey)
}

/** Several events bring the same text. The page knows it by one of them, and its clock may give two the same time. */
export function noteText(text: string, event: Event): void {
  const last = typed.at(-1)
  const isNoted = last?.key !== lastKey && last?.timeStamp === event.timeStamp
  // A plain letter is there already, as a key.
  if (!lastKey || text === lastKey.key || isNoted) return
  // An accented letter comes in place of its key, or a dialog would get both.
  if (event.type === 'keypress' && last?.key === lastKey) typed.pop()
  for (const key of text) note(event, { ...lastKey, key })
}

/** Returns the keys that the page knows by these times, and forgets them. */
export function takeTyped(times: number[]): SentKey[] {
  const taken = new Set<TypedKey>()
  for (const time of times) {
    // The page's clock may give several keys one time. Those that still wait are the last of them.
    const key = typed.findLast((one) => one.timeStamp === time && !taken.has(one))
    if (key) taken.add(key)
  }
  const keys = typed.filter((one) => taken.has(one)).map(({ key }) => key)
  typed = typed.filter((one) => !taken.has(one))
  // Those that came by way of the frame are in this list too late.
  return keys.sort((a, b) => a.at - b.at)
}

/** Whether the author has pressed this shortcut, which is forgotten then: a page may not read the clipboard by itself. */
export function takeShortcutTyped(event: KeyboardEvent): boolean {
  const [chord] = chordsOf(event)
  const found = typed.findIndex(({ key }) => chordsOf(key)[0] === chord)
  return found >= 0 && typed.splice(found, 1).length > 0
}
