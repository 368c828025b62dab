import type { SentKey } from '../calls'

export function sentKeyOf(event: KeyboardEvent): SentKey {
  const { key, code, shiftKey, metaKey, timeStamp, detail } = event
  // On Windows AltGr reports Control and Alt, and its letters would be taken for shortcuts.
  const isLetter = event.getModifierState('AltGraph')
  const [ctrlKey, altKey] = [event.ctrlKey && !isLetter, event.altKey && !isLetter]
  return { key, code, ctrlKey, altKey, shiftKey, metaKey, at: performance.timeOrigin + (detail || timeStamp) }
}

/** The key as an event of this page, with the time when it was pressed as its `detail`. */
export function eventOf(type: string, { at, ...key }: SentKey): KeyboardEvent {
  return new KeyboardEvent(type, { ...key, detail: at - performance.timeOrigin, bubbles: true, cancelable: true })
}
