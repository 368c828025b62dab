/*
 * Renders the whole app with three chapters and checks where keys end up that are pressed during a
 * change of page. Each request is held by a promise that the test releases itself, which keeps the
 * page from coming until the keys have been pressed.
 */
import { act, fireEvent } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { chapterFiles } from '../../../test/support/tempBook'
import { typingAhead } from './typingAhead'

test('letters typed before a page has come go to the page that was asked for last, but no other keys do', async () => {
  const { root } = await renderApp({ files: chapterFiles('A', 'B', 'C') })
  const words = () => root().editor.state.doc.textContent
  const type = (text: string, on: Element = document.body, held = {}) => {
    for (const key of text) fireEvent.keyDown(on, { key, ...held })
  }
  /** Asks for a page, which comes once `bring` is called. */
  async function ask(name: string) {
    const file = `Chapters/${name}.md`
    let release = () => {}
    const held = new Promise<void>((resolve) => (release = resolve))
    const shown = typingAhead(root(), async () => {
      await root().leavePage(() => held)
      await root().selectPage(file)
      return file
    })
    // A key counts only while the editor takes no input, so one pressed earlier would not be
    // collected.
    await vi.waitFor(() => expect(root().takesInput).toBe(false))
    return function bring() {
      release()
      return shown
    }
  }

  await act(async () => {
    const bringFirst = await ask('B')
    type('x')
    const bringLast = await ask('C')
    type('"No')
    fireEvent.keyDown(document.body, { key: 'Escape' })
    type('s', document.body, { ctrlKey: true })
    type('y', document.body.appendChild(document.createElement('input')))
    type('"')
    await bringFirst()
    await bringLast()
  })
  // The x belonged to the request for B, which the request for C replaced. The straight quotes
  // come out curled, as in ordinary typing.
  expect(words()).toBe('“No”text of C')

  // Some keys stand for other letters now.
  fireEvent.compositionStart(root().editor.view.dom)
  await act(async () => {
    const bring = await ask('B')
    type('ka')
    await bring()
  })
  expect(words()).toBe('text of B')
})
