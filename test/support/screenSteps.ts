// What a user does and sees in a window that `renderApp` or `renderWindow` has drawn.

import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect } from 'vitest'

type Name = string | RegExp

/** Looks the control up on every try, since a screen may replace it while it loads. */
export function enabled(find: () => HTMLElement): Promise<HTMLElement> {
  return waitFor(() => {
    const control = find()
    expect(control).toBeEnabled()
    return control
  })
}

/** Waits until the control is there and enabled: a click on a disabled one would be lost without a word. */
export async function press(name: Name, role = 'button'): Promise<void> {
  await userEvent.click(await enabled(() => screen.getByRole(role, { name })))
}

export function shows(text: Name): Promise<void> {
  return waitFor(() => expect(document.body.textContent).toMatch(text))
}
