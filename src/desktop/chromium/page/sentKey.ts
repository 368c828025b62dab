import type { SentKey } from '../calls'

export function sentKeyOf(event: KeyboardEvent): SentKey {
  const { key, code, ctrlKey, altKey, shiftKey, metaKey, timeStamp, detail } = event
  return { key, code, ctrlKey, altKey, shiftKey, metaKey, at: performance.timeOrigin + (detail || timeStamp) }
}

/** The key as an event of this page, with the time when it was pressed as its `detail`. */
export function eventOf(type: string, { at, ...key }: SentKey): KeyboardEvent {
  return new KeyboardEvent(type, { ...key, detail: at - performance.timeOrigin, bubbles: true, cancelable: true })
}
