// Picture books are a feature that the server, or a flag, switches on.

import { createStore } from 'zustand/vanilla'

const shown = createStore(() => false)

export function setPictureBooks(value: unknown): void {
  shown.setState(value === true)
}

export function pictureBooksOn(): boolean {
  return shown.getState()
}

/** The switch may arrive after a page is drawn. Returns the function that stops listening. */
export const onPictureBooksChange = shown.subscribe

/** The text without the stretches that are meant for makers of picture books only. */
export function withoutPictureBookBlocks(text: string): string {
  return text.replace(/<!--\s*picture-books\s*-->.*?<!--\s*\/picture-books\s*-->/gs, '')
}
