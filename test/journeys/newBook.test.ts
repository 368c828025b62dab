/*
 * Drives the launched app by keyboard alone, from the New Book button through the title and Create
 * Book to the first words, then reads the chapter file on disk to see them saved under its
 * heading.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'

test('a first author starts a book by keyboard, and her first words land under the title of chapter one', async () => {
  const app = await launchApp()
  const { keyboard } = app.frame
  const button = (name: string | RegExp) => app.page.getByRole('button', { name })
  await button('New Book…').press('Enter')
  await button(/starting fresh/).press('Enter')
  // Keys go to whatever has the focus, so the title field must have it before typing starts.
  await app.page.locator('.new-book input:focus').waitFor()
  await keyboard.type('Tides')
  await keyboard.press('Enter')
  await button('Create Book').waitFor()
  expect(await axeFaults(app.page)).toEqual([])
  await button('Create Book').press('Enter')

  await app.page.locator('[contenteditable="true"]:focus', { hasText: 'Chapter 1' }).waitFor()
  await keyboard.type('It begins.')
  const chapter = join(app.home, 'Documents/Tides/Chapters/Chapter 1.md')
  // Saving may lag behind the typing, so the file is polled and not read once.
  await expect.poll(() => readFileSync(chapter, 'utf8')).toBe('# Chapter 1\n\nIt begins.\n')
})
