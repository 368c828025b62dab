import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test } from 'vitest'
import { fakeBook } from '../../../test/support/fakeBooks'
import { renderWindow } from '../../../test/support/renderWindow'
import { press } from '../../../test/support/screenSteps'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import type { ProjectRecord } from '../../shared/book/project'
import { DEFAULT_BOOK_STYLE } from '../../shared/bookStyle/bookStyle'
import type { Handoff } from '../../shared/exchange/handoff'
import { REVIEW_COPY_NO_OUTPUT } from '../../shared/exchange/reviewCopy'
import type { PrintJob } from '../../shared/print/job'
// Loaded ahead, so that no wait below is spent on it.
import './PrintDialog'

const TEXTS = {
  'One.md': 'w1\n\n<!-- NOTE: wNote -->',
  'Cut.md': 'wCut',
  'Two.md': 'w2',
  'Spare.md': 'wSpare',
  'Empty.md': '',
}
const CHAPTERS = Object.keys(TEXTS).map((file) => ({
  file,
  name: file.slice(0, -3),
  kind: 'chapter' as const,
  ...(/Cut|Spare/.test(file) && { leftOut: true as const }),
}))

beforeEach(() => localStorage.clear())

async function open(book: Partial<ProjectRecord> = {}) {
  const main = fakeBook(TEXTS, { chapters: CHAPTERS, ...book })
  main.answer({
    readAllChapters: () => main.project().chapters.map((page) => ({ ...page, text: main.disk[page.file]! })),
  })
  const window = await renderWindow(main)
  await window.menu('print')

  async function print() {
    await press('Preview and Print…')
    await waitFor(() => expect(window.root().dialog).toBeNull())
    const [job] = main.calls('openLocalPrint').at(-1) as [PrintJob]
    return { ...job, words: job.html.match(/\bw[A-Z\d]\w*|Untitled/g)?.join(' ') }
  }
  return { main, print, ...window }
}

async function choose(...pages: string[]) {
  await press('Chapters I choose', 'radio')
  await press('One', 'checkbox')
  expect(screen.getByRole('button', { name: 'Preview and Print…' })).toBeDisabled()
  for (const page of pages) await press(page, 'checkbox')
}

test('the open page is printed as just typed, with its Notes, and how is remembered', async () => {
  const { print, type, menu } = await open()
  await type('wTyped ')
  expect(await print()).toMatchObject({
    words: 'wTyped w1 wNote',
    local: { layout: 'reading', paper: 'letter', twoSided: false, what: 'One' },
  })

  await menu('print')
  await press('Print my Notes too', 'checkbox')
  await userEvent.selectOptions(screen.getByRole('combobox', { name: 'Paper' }), 'A4')
  await print()
  await menu('print')
  await press('The whole book', 'radio')
  expect(await print()).toMatchObject({ words: 'wTyped w1 w2', local: { paper: 'a4', what: 'Whole book' } })
})

test('the print window names the page as the sidebar does', async () => {
  const chapters = CHAPTERS.map((page) => ({ ...page, name: 'Untitled' }))
  const { print } = await open({ chapters, style: { ...DEFAULT_BOOK_STYLE, chapterNumbers: 'number' } })
  expect((await print()).local?.what).toBe('Chapter 1')
})

test.each([
  [/^Reading/, ['Spare', 'Two', 'Cut'], 'wCut w2 wSpare', undefined],
  [/^Book pages/, ['Two'], 'Untitled w1 w2', ['ch002']],
  [/^Book pages/, ['Cut', 'One'], 'w1 wCut', undefined],
])('%s of %j lays out “%s”', async (layout, pages, words, keep) => {
  const { print } = await open()
  await choose(...pages)
  await press(layout, 'radio')
  const job = await print()
  expect([job.words, job.local?.keep]).toEqual([words, keep])
})

test('empty pages leave the dialog open with the reason, and after Cancel no window opens', async () => {
  const { main } = await open()
  await choose('Empty')
  await press('Preview and Print…')
  expect(await screen.findByRole('alert')).toHaveTextContent('Could not lay out the pages: These pages are empty.')

  await press('Two', 'checkbox')
  const letGo = main.hold('readAllChapters')
  await press('Preview and Print…')
  expect(screen.getByRole('button', { name: 'Laying out…' })).toBeDisabled()
  await press('Cancel')
  letGo()
  // A later job is the first to arrive.
  await main.emit('onMenu', 'proof')
  await waitFor(() => expect(main.calls('openPrintProof')).toHaveLength(1))
  expect(main.calls('openLocalPrint')).toEqual([])
})

test('a remembered two to a sheet opens as a reading copy when the pages are too wide', async () => {
  localStorage.setItem('print.choice', '{"layout":"two-up"}')
  await open({ pageSetup: { ...DEFAULT_PAGE_SETUP, size: 'a4' } })
  expect(await screen.findByRole('radio', { name: /^Reading copy \(A4\)/ })).toBeChecked()
  expect(screen.getByRole('radio', { name: /too wide to sit two to a sheet/ })).toBeDisabled()
})

test('a review copy that may not be printed says so', async () => {
  const { root } = await open({ handoff: {} as Handoff })
  expect(root()).toMatchObject({ notice: REVIEW_COPY_NO_OUTPUT, dialog: null })
})
