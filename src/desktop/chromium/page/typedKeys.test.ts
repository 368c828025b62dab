/*
 * Feeds keyboard events to the list of typed keys and checks what can be taken out again. That
 * list belongs to the module and outlives a test, so these tests share it.
 */
import { expect, test } from 'vitest'
import { noteKey, noteText, takeShortcutTyped, takeTyped } from './typedKeys'

/**
 * `takeTyped` finds keys by their time, so it is set by hand.
 */
const keyEvent = (type: string, key: string, timeStamp: number) =>
  Object.defineProperty(new KeyboardEvent(type, { key }), 'timeStamp', { value: timeStamp })

test('a dialog gets an accented letter once, and a plain one that is typed after it', () => {
  const events = ['e', 't'].map((key) => keyEvent('keydown', key, 5))
  const [letter, plain] = ['é', 't'].map((key) => keyEvent('keypress', key, 6))
  noteKey(events[0]!)
  noteText('é', letter!)
  noteKey(events[1]!)
  noteText('t', plain!)
  // The times are 5, 5 and 6. The `é` of 6 has replaced the `e` of 5, so the second 5 finds
  // nothing more.
  const times = [...events, letter!].map(({ timeStamp }) => timeStamp)
  expect(takeTyped(times).map(({ key }) => key)).toEqual(['é', 't'])
  expect(takeTyped(times)).toEqual([])
})

test('of keys that came at one time, a dialog gets only those that still wait', () => {
  for (const key of ['a', 'b', 'c', 'd']) noteKey(keyEvent('keydown', key, 5))
  expect(takeTyped([5, 5]).map(({ key }) => key)).toEqual(['c', 'd'])
})

test('a page may paste no more often than the author has pressed the shortcut', () => {
  const press = (key: string) => new KeyboardEvent('keydown', { key, ctrlKey: true })
  expect(takeShortcutTyped(press('v'))).toBe(false)
  for (const key of ['v', 'c']) noteKey(press(key))
  expect(['v', 'v', 'c'].map((key) => takeShortcutTyped(press(key)))).toEqual([true, false, true])
})
