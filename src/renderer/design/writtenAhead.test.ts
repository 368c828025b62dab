import { expect, test } from 'vitest'
import { toWaitingField, waitingField } from './focusPlace'
import { startWritingAhead } from './writtenAhead'

/** What the browser does for a letter or word in the field with the focus. */
function compose(type: 'compositionupdate' | 'compositionend', text: string) {
  waitingField.value = text
  waitingField.dispatchEvent(new CompositionEvent(type, { data: text }))
}

test('an accent finds its letter again, and what comes meanwhile gets the focus after the word', () => {
  const written: string[] = []
  const stop = new AbortController()
  startWritingAhead({ mustWait: () => true, onWritten: (text) => written.push(text) }, stop.signal)
  toWaitingField()
  for (const text of ['é', '´e', '¨ ', '~n', '´x']) {
    compose('compositionupdate', text[0]!)
    compose('compositionend', text)
  }
  expect(written).toEqual(['é', 'é', '"', 'ñ', '´x'])

  const field = document.body.appendChild(document.createElement('input'))
  compose('compositionupdate', 'ni')
  field.focus()
  expect(document.activeElement).toBe(waitingField)
  compose('compositionend', '你')
  expect(document.activeElement).toBe(field)
  expect(written.at(-1)).toBe('你')
  stop.abort()
})
