/*
 * Plays an input method at the waiting field with synthetic composition, key and blur events, and
 * moves fake time between them to see when a queued focus change runs.
 */
import { expect, test, vi } from 'vitest'
import { toWaitingField, waitingField } from './focusPlace'
import { isWritingAhead, startWritingAhead, takeFocus } from './writtenAhead'

/** What the browser does for a letter or word in the field with the focus. */
function compose(type: 'compositionstart' | 'compositionupdate' | 'compositionend', text = '') {
  // The value is set before the event because the end of a word is read from the field, not from
  // the event's `data`.
  waitingField.value = text
  waitingField.dispatchEvent(new CompositionEvent(type, { data: text, bubbles: true }))
}

test('what comes meanwhile gets the focus in the pause after a word', () => {
  vi.useFakeTimers()
  const written: string[] = []
  const stop = new AbortController()
  const keys = { mustWait: () => true, onWritten: (text: string) => written.push(text), onPause() {} }
  startWritingAhead(keys, stop.signal)
  toWaitingField()
  compose('compositionstart')
  const field = document.body.appendChild(document.createElement('input'))
  compose('compositionupdate', 'ni')
  takeFocus(() => field.focus())
  // However long the word takes, its unfinished composition keeps the taker queued.
  vi.advanceTimersByTime(500)
  compose('compositionend', '你')
  expect(written).toEqual(['你'])
  vi.advanceTimersByTime(100)
  // A key restarts the pause: 200 ms after the word the focus still stays, and it moves by 200 ms
  // after this `keyup`.
  waitingField.dispatchEvent(new KeyboardEvent('keyup', { key: 'h' }))
  vi.advanceTimersByTime(100)
  expect(document.activeElement).toBe(waitingField)
  vi.advanceTimersByTime(100)
  expect(document.activeElement).toBe(field)

  // A dialog of the frame takes the focus between an accent and its letter.
  toWaitingField()
  compose('compositionupdate', '´')
  waitingField.blur()
  vi.advanceTimersByTime(200)
  expect(isWritingAhead()).toBe(false)
  toWaitingField()
  expect(isWritingAhead()).toBe(true)
  // Aborting clears the running pause, so the field no longer counts although it has the focus.
  stop.abort()
  expect(isWritingAhead()).toBe(false)
})
