/*
 * Sends a book from an author's app to an editor's app and back, with files as the only link
 * between them. The editor changes two chapters and adds a note, and the author then accepts or
 * rejects each change. Different decisions are made on purpose, so that the files on disk at the
 * end show which changes went in.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'
import { tempFolder } from '../support/tempFolder'

const [EBB, FLOOD] = ['Chapters/Ebb.md', 'Chapters/Flood.md']
const FILES = {
  [EBB]: '# Ebb\n\nThe tide went out *very* slowly.\n\nNell sat on the step and waited.\n',
  [FLOOD]: '# Flood\n\nThe water came back over the sand.\n\nShe ran for the road.\n',
}
/**
 * The repeated part gives 88 letters with no place to break, to strain the layout wherever the
 * name is shown.
 */
const EDITOR = `Hugh Pallister-${'Ravensworth'.repeat(8)}`

test('a book goes to an editor as a file, and her changes come back to be decided', { timeout: 240_000 }, async () => {
  // Plays the part of the post: one app saves here and the other opens from here.
  const post = tempFolder()
  const book = await tempBook(FILES, { meta: { title: 'Small Tides', author: 'Marian Thorne' } })
  const [author, editor] = await Promise.all([launchApp({ book: book.root }), launchApp()])

  await author.page.getByText('Nell sat').waitFor()
  // A double click must do no more than a single one, so the book still goes out as version 1.
  await author.page.getByRole('button', { name: 'Send to Editor' }).dblclick()
  await author.answerBox('Save Anyway')
  await author.answerFileDialog(join(post, 'Tides.kvbook'))
  await author.page.getByText('This is version 1 of your book for an editor').waitFor()

  // End comes first, then any extra keys, so those keys count from the end of the line that was
  // clicked.
  async function typeAfter(words: string, keys: string[], text: string): Promise<void> {
    await editor.page.locator('.ProseMirror p', { hasText: words }).click()
    for (const key of ['End', ...keys]) await editor.page.locator(':focus').press(key)
    await editor.page.locator(':focus').pressSequentially(text)
  }
  await editor.chooseMenu('Editing', 'Open a Book from an Author…')
  await editor.answerFileDialog(join(post, 'Tides.kvbook'))
  // The second file dialog asks for a folder for the editor's copy, which keeps it apart from the
  // author's book.
  await editor.answerFileDialog(tempFolder())
  await editor.page.getByText('This is your copy of “Small Tides”, version 1.').waitFor()
  // ArrowLeft steps in front of the full stop and Control+Backspace removes “slowly”, so “fast”
  // lands before the stop.
  await typeAfter('The tide', ['ArrowLeft', 'Control+Backspace'], 'fast')
  await typeAfter('Nell sat', [], ' Nobody came.')
  await editor.page.locator('.chg-ins', { hasText: 'Nobody came.' }).waitFor()
  expect(await axeFaults(editor.page)).toEqual([])
  await editor.unfold('Chapters')
  await editor.page.getByRole('button', { name: 'Flood', exact: true }).click()
  await typeAfter('She ran', [], ' It was gone.')
  await editor.chooseMenu('Insert', 'Note (goes back with your changes)')
  await editor.page.locator(':focus').pressSequentially('Too sudden?')
  await editor.page.getByRole('button', { name: 'Return to Author…' }).click()
  // Replacing “slowly” with “fast” counts as one change; the two added sentences make three, and
  // the note is the remark.
  await editor.page.getByText('3 changes and 1 remark on 2 pages').waitFor()
  await editor.page.getByLabel('Your name').fill(EDITOR)
  await editor.page.getByLabel('A letter to the author').fill('Nearly there.')
  expect(await axeFaults(editor.page)).toEqual([])
  await editor.page.getByRole('button', { name: 'Save Review…' }).click()
  await editor.answerBox('Save Anyway')
  await editor.answerFileDialog(join(post, 'Tides.kvreview'))
  await editor.page.getByText('Send that file back to the author').waitFor()

  const { page } = author
  await author.chooseMenu('Editing', 'Open an Editor’s Review…')
  await author.answerFileDialog(join(post, 'Tides.kvreview'))
  // The count is for the open page: Ebb has two of the three changes and Flood has the other.
  await page.getByText(`2 changes from ${EDITOR} to review on this page.`).waitFor()
  await author.resize(900, 640)
  const bar = page.getByRole('region', { name: 'Changes to review' })
  await bar.getByRole('button', { name: 'Show all of it' }).click()
  // Content wider than its box is either cut off or spills out, and this catches both for the long
  // name.
  const runsOver = ({ scrollWidth, clientWidth }: Element) => scrollWidth > clientWidth
  expect(await bar.locator('.say').evaluate(runsOver), 'a long name runs over the buttons').toBe(false)
  expect(await page.locator('.bar.good .say').evaluate(runsOver), 'the notice is cut off').toBe(false)
  expect(await axeFaults(page)).toEqual([])
  await page.locator('.sugg-accept').first().click()
  // Playwright refuses to click when several elements match, so this also shows that one change is
  // left on the page after the first was accepted.
  await page.locator('.sugg-reject').click()
  // With Ebb decided, the next change is on the other page, so the app has to open Flood by
  // itself.
  await page.getByRole('button', { name: 'Next Change' }).click()
  await page.locator('.sugg-ins.sugg-focus', { hasText: 'It was gone.' }).waitFor()
  await page.getByRole('button', { name: 'Accept All on Page' }).click()
  await page.getByText('all decided').waitFor()
  await page.getByRole('button', { name: 'Editor’s Feedback' }).click()
  await page.getByText('Nearly there.').waitFor()

  // The accepted word is in the file and the rejected “Nobody came.” is not, with the rest of the
  // chapter unchanged.
  expect(book.read(EBB)).toBe(FILES[EBB]!.replace('slowly', 'fast'))
  // The note is written into the chapter after its paragraph, with the editor's name before the
  // words.
  expect(book.read(FLOOD)).toMatch(/She ran for the road\. It was gone\.\n\n.*Hugh Pallister.*Too sudden\?/s)
  await author.unfold('Editor')
  await page.getByText('Nothing changed since it went.').waitFor()
})
