import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startSparingTypedSpaces } from './typedSpaces'

test('a button is pressed by a space, but not by one among the words of an author who believes she is in a text', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const stop = startSparingTypedSpaces()
  const press = vi.fn()
  const button = document.body.appendChild(document.createElement('button'))
  button.addEventListener('click', press)
  button.focus()
  await userEvent.keyboard('The  tide turns ')
  expect(press).not.toHaveBeenCalled()
  await userEvent.keyboard('{Tab}{Shift>}{Tab}{/Shift} ')
  expect(press).toHaveBeenCalledOnce()
  await userEvent.keyboard('t')
  vi.advanceTimersByTime(1500)
  await userEvent.keyboard(' ')
  expect(press).toHaveBeenCalledTimes(2)
  button.setAttribute('role', 'menuitem')
  await userEvent.keyboard('t ')
  expect(press).toHaveBeenCalledTimes(3)
  stop()
})
