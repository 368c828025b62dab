/*
 * Makes a translation of a one-page book and edits it beside its original, checking that matching
 * paragraphs stay level. The partner of a paragraph is found by its place in the order, so the
 * test first changes lengths, then adds a private note that must not count, and last a real
 * paragraph that moves all later partners by one. Each step relies on the text left by the one
 * before. At the end the comparison is closed and the saved file is read.
 */
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

const PAGE = 'Chapters/01 The Storm.md'
/**
 * The sentence repeats between 3 and 22 times, in uneven steps: 3 for paragraph 0, 10 for 1, 17
 * for 2, 4 for 3.
 */
const paragraphs = Array.from({ length: 40 }, (_, index) =>
  `Paragraph ${index}. ${'It rained on. '.repeat(3 + ((index * 7) % 20))}`.trim(),
)

test('a translation is made, and stands paragraph by paragraph beside its original', async () => {
  const book = await tempBook({ [PAGE]: `# The Storm\n\n${paragraphs.join('\n\n')}\n` }, { meta: { title: 'Rain' } })
  const app = await launchApp({ book: book.root })
  const { page } = app
  const { keyboard, mouse } = app.frame
  // Without the exact match, "Page text" would also find "Original page text".
  const sides = ['Original page text', 'Page text'].map((name) => page.getByLabel(name, { exact: true }))
  const [original, translation] = [sides[0]!, sides[1]!]
  /** How far apart the partners of this paragraph stand on the screen. */
  async function gap(start: string): Promise<number> {
    const [left, right] = await Promise.all(sides.map((side) => side.getByText(start).boundingBox()))
    return Math.abs(left!.y - right!.y)
  }

  await translation.getByText('Paragraph 0.').waitFor()
  await app.chooseMenu('File', 'Make a Translation…')
  await page.getByText('The new book’s folder: “Rain (Español)”.').waitFor()
  await page.getByRole('button', { name: 'Make the Translation' }).click()
  await page.getByText('This page is not translated yet').waitFor()
  expect(await axeFaults(page)).toEqual([])

  // Three clicks select the whole paragraph, so the inserted text replaces it and makes it much
  // longer than its original.
  await translation.getByText('Paragraph 1.').click({ clickCount: 3 })
  await original.locator('.is-partner', { hasText: 'Paragraph 1.' }).waitFor()
  await keyboard.insertText('Llovió sin parar. '.repeat(30).trim())
  await page.getByText('This page is not translated yet').waitFor({ state: 'detached' })
  await expect.poll(() => gap('Paragraph 2.')).toBeLessThan(1)

  await translation.getByText('Paragraph 3.').click()
  await app.chooseMenu('Insert', 'Note (yours only)')
  await page.locator(':focus').pressSequentially('Why?')
  await translation.getByText('Paragraph 5.').click()
  await original.locator('.is-partner', { hasText: 'Paragraph 5.' }).waitFor()
  // The note above has no counterpart, yet paragraph 5 must still be paired and level with
  // paragraph 5.
  await expect.poll(() => gap('Paragraph 5.')).toBeLessThan(1)
  await translation.getByText('Llovió').click({ clickCount: 3 })
  // Collapses the selection to its end, so that the text typed after the scrolling starts a new
  // paragraph there and does not replace this one.
  await keyboard.press('ArrowRight')

  await mouse.wheel(0, 1500)
  await expect.poll(async () => (await original.getByText('Paragraph 2.').boundingBox())!.y).toBeLessThan(0)
  await expect.poll(() => gap('Paragraph 39.')).toBeLessThan(2)

  await keyboard.type('\nOtro.')
  // The heading is counted as the first paragraph: heading, 0 and 1 make three, so "Otro." is the
  // fourth, and the original has 1 + 40 = 41.
  await page.getByText('From about paragraph 4 the two sides no longer match (the original has 41').waitFor()
  await page.getByRole('button', { name: 'Mark Checked' }).click()
  await page.getByText('1 of 1 pages checked').waitFor()

  await translation.getByText('Paragraph 30.').click()
  // One paragraph more on this side shifts the pairs, so 30 here now stands against 31.
  await original.locator('.is-partner', { hasText: 'Paragraph 31.' }).waitFor()
  await keyboard.press('Control+A')
  // A selection of everything has no single partner, and it must not scroll the original back to
  // its top either.
  await original.locator('.is-partner').waitFor({ state: 'detached' })
  expect((await original.getByText('Paragraph 2.').boundingBox())!.y).toBeLessThan(0)

  await page.getByRole('button', { name: 'Close Compare with Original' }).click()
  await original.waitFor({ state: 'detached' })
  // Paragraphs are moved level by inline translations, and none may remain once the original is
  // gone.
  expect(await translation.locator('[style*=translate]').count()).toBe(0)
  const saved = () => readFileSync(join(dirname(book.root), 'Rain (Español)', PAGE), 'utf8')
  await expect.poll(saved).toMatch(/parar\.\n\nOtro\.\n\nParagraph 2\./)
})
