/*
 * Draws the panel against a whole app store with a small book, then reads either the words on
 * screen or the details the book has stored. Both tests open it through one helper that waits
 * until the panel is drawn. Image loading is simulated by firing events with made-up sizes, and
 * the file dialog is answered from a queue that must be filled before the button is pressed.
 */
import { join } from 'node:path'
import { act, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { greyPng } from '../../../test/support/printedBook'
import { renderApp } from '../../../test/support/renderApp'
import { tempFolder } from '../../../test/support/tempFolder'
import { spreadFor } from '../../shared/cover/printedCover'
import { detailsOf } from '../details/state'
import { RootContext } from '../root/useRoot'
import { CoverImagesPanel } from './CoverImagesPanel'

/**
 * The awaited line shows only because `counted` is false, and its arrival proves that the project
 * is open and the panel drawn.
 */
async function openPanel(meta: object) {
  const app = await renderApp({ files: { 'Chapters/One.md': 'Alpha\n' }, keys: { meta } })
  render(
    <RootContext value={app.store}>
      <CoverImagesPanel spec={spreadFor({})} counted={false} />
    </RootContext>,
  )
  await screen.findByText('(the page count is a guess until Proof Book has run)')
  return app
}

test('the Kindle picture is judged by its size, and one that cannot be shown counts as none', async () => {
  await openPanel({ cover: 'Cover/front.png' })
  const picture = screen.getByAltText('Front cover')
  // The first two are both 1.6 : 1 (1000 / 625 and 960 / 600), so only the size separates them.
  // The third is large enough but square, which tests the shape.
  for (const [width, height, says] of [
    [625, 1000, '625 × 1000 px. Good size and shape for Kindle.'],
    [600, 960, /^Too small for KDP \(600 × 960 px\)/],
    [2000, 2000, /this is 1\.00 : 1\.$/],
  ] as const) {
    // These own properties cover the image's read-only getters. They must be configurable, because
    // the next round defines them again on the same element.
    const fixed = (value: number) => ({ value, configurable: true })
    fireEvent.load(Object.defineProperties(picture, { naturalWidth: fixed(width), naturalHeight: fixed(height) }))
    screen.getByText(says)
  }
  fireEvent.error(picture)
  screen.getByText('No cover yet')
  expect(screen.queryByText(/ px/)).toBeNull()
})

test('another printed cover forgets what the old one was made for', async () => {
  const { root, shell, book } = await openPanel({
    printCover: 'Cover/old.png',
    printCoverFor: { pages: 90, paper: 'white' },
  })
  // The answer has to wait in the queue before the click that asks for it.
  shell.openAnswers.push([join(tempFolder({ 'wrap.png': greyPng(30, 20) }), 'wrap.png')])
  await userEvent.click(screen.getByText('Replace Printed Cover…'))
  await screen.findByText('wrap.png')
  // Flushing writes the pending edit, so that `stored()` has it.
  await act(() => detailsOf(root()).flush())
  expect(book.stored().meta).toMatchObject({ printCover: 'Cover/wrap.png' })
  expect(book.stored().meta).not.toHaveProperty('printCoverFor')
})
