/*
 * Checks the order and the limits of the key queue. Its state lives in the module, so each test
 * lets go of what it holds.
 */
import { expect, test, vi } from 'vitest'
import { afterKeys, holdKeys, keysWaitFor, waitsInTurn } from './keysWait'

test('keys and commands wait in their order, until what they wait for has come', async () => {
  const done: string[] = []
  const press = (name: string) => waitsInTurn(() => done.push(name)) || done.push(`${name} at once`)
  const letGo = holdKeys()
  press('a')
  afterKeys(() => {
    done.push('another page')
    void keysWaitFor(() => Promise.reject(new Error('It cannot be read.'))).catch(() => done.push('no page'))
  })
  press('b')
  expect(done).toEqual([])
  // Letting go empties the queue only in a later task, so "c" still finds steps before it and
  // waits behind them.
  letGo()
  press('c')
  await vi.waitFor(() => expect(done).toEqual(['a', 'another page', 'no page', 'b', 'c']))
  press('d')
  expect(done.at(-1)).toBe('d at once')
})

test('a field that has the focus by now takes its keys, and a disk that hangs does not lock the keyboard', () => {
  const letGo = holdKeys()
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  expect(waitsInTurn(() => {})).toBe(false)
  field.remove()
  expect(waitsInTurn(() => {})).toBe(true)
  // The step added just above started the clock; 11 s exceeds the 10 s of patience.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 11_000)
  expect(waitsInTurn(() => {})).toBe(false)
  letGo()
})
