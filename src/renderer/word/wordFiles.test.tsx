import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { docx } from '../../../test/support/docx'
import { renderApp } from '../../../test/support/renderApp'
import { richBook } from '../../../test/support/richBook'
import { press } from '../../../test/support/screenSteps'
import { type FileTree, tempFolder, writeUnreadablePage } from '../../../test/support/tempFolder'
import { deleted, inserted } from '../../../test/support/trackedChanges'
import { readZip } from '../../core/archive/readZip'
import { escapeHtml } from '../../shared/escapeHtml'
import { parsePageText, serializePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { acceptInDoc } from '../editor/review/placing'
import { openWordReview } from './wordFiles'
// Loaded ahead, so that no wait below is spent on it.
import './WordExportDialog'

async function exporting(files: FileTree) {
  const app = await renderApp({ files })
  await app.host.settings.update({ plainFileWarningOff: true })
  const file = join(tempFolder(), 'Out.docx')

  async function save(): Promise<string> {
    app.shell.saveAnswers.push(file)
    await press('Export…')
    await waitFor(() => expect(app.root().dialog).toBeNull())
    return String((await readZip(readFileSync(file))).at(-1)?.data)
  }
  return { ...app, file, save, openDialog: () => app.chooseMenu('Export as Word (.docx)…') }
}

const THREE = { 'Chapters/One.md': 'w1', 'Chapters/Two.md': 'w2', 'Chapters/Three.md': 'w3' }

test('the open page goes out as just typed, and ticked pages in the book’s order', async () => {
  const { type, openDialog, save } = await exporting(THREE)
  await type('w0 ')
  await openDialog()
  expect((await save()).match(/\bw\d/g)).toEqual(['w0', 'w1'])
  await screen.findByText(/^“One” from “.+” is saved as a Word document, “Out.docx”/)

  await openDialog()
  await press('Chapters I choose', 'radio')
  await press('One', 'checkbox')
  expect(screen.getByRole('button', { name: 'Export…' })).toBeDisabled()
  for (const page of ['Two', 'One']) await press(page, 'checkbox')
  expect((await save()).match(/\bw\d/g)).toEqual(['w0', 'w1', 'w2'])
  await screen.findByText(/^2 pages of “.+” are saved/)
})

test('without a place to save it and after a failure the dialog stays, and another try works', async () => {
  const { shell, file, openDialog, save } = await exporting(THREE)
  await openDialog()
  await press('Export…')
  await waitFor(() => expect(shell.saveDialogs).toHaveLength(1))
  await waitFor(() => expect(screen.getByRole('button', { name: 'Export…' })).toBeEnabled())
  shell.saveAnswers.push(join(file, 'no such folder', 'Out.docx'))
  await press('Export…')
  await screen.findByText(/^Could not export: /)
  expect(await save()).toContain('w1')
})

test.runIf(process.platform === 'linux')('no manuscript goes out without a page that it should have', async () => {
  const { root, book, openDialog } = await exporting(THREE)
  writeUnreadablePage(join(book.root, 'Chapters'))
  await root().bookSession.refresh()
  await openDialog()
  await press('The whole book', 'radio')
  await press('Export…')
  await screen.findByText(/^Could not export: PAGES MISSING: “Caf\ufffd”/)
})

const NUMBERED = /w\d+x/g

/** The nth editor changes the nth numbered word of each paragraph, counting round in short ones: "w7x" becomes "v7x". */
function changeWords(body: string, n: number): { edited: string; words: string[] } {
  const words: string[] = []
  const edited = body.replace(/<w:p>.*?<\/w:p>/gs, (paragraph) => {
    const all = paragraph.match(NUMBERED) ?? []
    const word = all[n % all.length]
    if (!word) return paragraph
    words.push(word)
    const change = deleted(word, `Eve ${n}`) + inserted(word.replace('w', 'v'), `Eve ${n}`)
    return paragraph.replace(word, `</w:t></w:r>${change}<w:r><w:t>`)
  })
  return { edited, words }
}

test.each(['markdown', 'classic'] as const)(
  'a word changed under any mark changes only that word (%s)',
  async (format) => {
    const { files, words: written, titles } = richBook(format)
    const { root, shell, file, openDialog, save } = await exporting(files)
    await openDialog()
    await press('The whole book', 'radio')
    const body = await save()
    expect(body.match(NUMBERED)).toEqual(written)
    const textsIn = (style: string) =>
      (body.match(/<w:p>.*?<\/w:p>/g) ?? [])
        .filter((paragraph) => paragraph.includes(`<w:pStyle w:val="${style}"/>`) && !paragraph.match(NUMBERED))
        .map((paragraph) => paragraph.replace(/<.*?>/g, ''))
    expect(textsIn('Heading1').filter((text) => text.startsWith('Chapter'))).toEqual(
      [1, 2, 3].map((n) => `Chapter ${n}`),
    )
    // Print leaves out a chapter that has no text yet.
    expect(textsIn('ListPara')).toEqual(titles.toSpliced(2, 0, 'Chapter 1: Empty').map(escapeHtml))
    // The one that print leaves out for its empty field.
    expect(body.match(/secret/g)).toHaveLength(1)

    const parse = (text: string) => parsePageText(text, format, schemaFor(format))
    const pages = await root().api.readAllChapters()
    // Captions and classic tables are not text of the page.
    const byHandOnly = pages.flatMap(
      ({ text }) => text.match(format === 'classic' ? /ILLUS.*|^\|.*/gm : /ILLUS.*/g) ?? [],
    )
    for (let n = 0; n < 11; n++) {
      const { edited, words } = changeWords(body, n)
      writeFileSync(file, await docx([], { more: { 'word/document.xml': edited } }))
      shell.openAnswers.push([file])
      const { edits, byHand } = (await openWordReview(root()))!
      const placeable = words.filter((word) => !byHandOnly.some((line) => line.includes(word)))
      expect([edits.length, byHand.length]).toEqual([placeable.length, words.length - placeable.length])

      for (const { name, text } of pages) {
        const { doc } = acceptInDoc(
          parse(text),
          edits.filter(({ page }) => page === name),
        )
        const expected = text.replace(NUMBERED, (word) => (placeable.includes(word) ? word.replace('w', 'v') : word))
        expect(serializePageText(doc, format)).toBe(serializePageText(parse(expected), format))
      }
    }
  },
)

test('a chapter’s number that an editor changes in Word is told, and is no change of the page before', async () => {
  const files = { ...THREE, 'book.json': JSON.stringify({ format: 'markdown', style: { chapterNumbers: 'number' } }) }
  const { root, shell, file, openDialog, save } = await exporting(files)
  await openDialog()
  await press('The whole book', 'radio')
  const change = deleted('Chapter 2', 'Eve') + inserted('Landfall', 'Eve')
  const edited = (await save()).replace('Chapter 2', `</w:t></w:r>${change}<w:r><w:t>`)
  writeFileSync(file, await docx([], { more: { 'word/document.xml': edited } }))
  shell.openAnswers.push([file])
  const { edits, byHand } = (await openWordReview(root()))!
  const said = 'Eve changed “Chapter 2” to “Landfall”, and Folvane could not find those words on any page.'
  expect([edits, byHand]).toEqual([[], [said]])
})
