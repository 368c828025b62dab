// What a user does and sees in a window that `renderApp` or `renderWindow` has drawn.

import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect } from 'vitest'

type Name = string | RegExp

/**
 * `waitFor` looks at every change of the screen anyway. A look by role takes longer than its usual interval, and the
 * main process, which shares the thread, would hardly get a turn between two.
 */
const ON_CHANGE = { interval: 1000 }

/** Looks the control up on every try, since a screen may replace it while it loads. */
export function enabled(find: () => HTMLElement): Promise<HTMLElement> {
  return waitFor(() => {
    const control = find()
    expect(control).toBeEnabled()
    return control
  }, ON_CHANGE)
}

/** Waits until the control is there and enabled: a click on a disabled one would be lost without a word. */
export async function press(name: Name, role = 'button'): Promise<void> {
  await userEvent.click(await enabled(() => screen.getByRole(role, { name })))
}

export function shows(text: Name): Promise<void> {
  return waitFor(() => expect(document.body.textContent).toMatch(text), ON_CHANGE)
}
