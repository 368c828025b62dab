import { act, screen } from '@testing-library/react'
import { undoDepth } from '@tiptap/pm/history'
import { expect, test } from 'vitest'
import { chapterEntry, fakeBook } from '../../../test/support/fakeBooks'
import { renderWindow } from '../../../test/support/renderWindow'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import { DEFAULT_BOOK_STYLE } from '../../shared/bookStyle/bookStyle'

const PAGES = {
  'For.md': 'For Nell\n',
  'Before.md': 'Long ago\n',
  'Ebb.md': '# Ebb\n\nLow water\n\n---\n',
  'Day.md': 'Rain\n',
}

test('each kind of page gets its sheet, number and drop cap, also when it is opened again, and none is rewritten', async () => {
  const main = fakeBook(PAGES, {
    chapters: [
      chapterEntry('For.md', { kind: 'dedication' }),
      chapterEntry('Before.md', { kind: 'prologue' }),
      chapterEntry('Ebb.md', { spaced: true }),
    ],
    journal: [chapterEntry('Day.md')],
    style: { ...DEFAULT_BOOK_STYLE, chapterNumbers: 'roman', dropCap: 2 },
  })
  const { root } = await renderWindow(main)
  const look = () => ({
    sheet: document
      .querySelector('.paper')
      ?.className.match(/is-\S+/g)
      ?.join(' '),
    styled: document.querySelector('.desk > style') !== null,
    number: document.querySelector('[data-chapter-number]')?.getAttribute('data-chapter-number'),
    dropCap: document.querySelector('.drop-cap-2')?.textContent,
  })
  const chapter = { sheet: 'is-book is-chapter is-spaced', styled: true, number: 'Chapter I', dropCap: 'Low water' }
  for (const [file, expected] of [
    ['Ebb.md', chapter],
    ['Before.md', { sheet: 'is-book is-chapter', styled: true, dropCap: 'Long ago' }],
    ['For.md', { sheet: 'is-book is-front is-page-dedication', styled: true }],
    ['Day.md', { sheet: 'is-journal', styled: false }],
    ['Ebb.md', chapter],
  ] as const) {
    await act(() => root().selectPage(file))
    await expect.poll(look).toEqual(expected)
  }
  expect(undoDepth(root().editor.state)).toBe(0)
  act(() => root().pageSession.reload(PAGES['Ebb.md']))
  main.answer({ refreshProject: () => structuredClone(main.project()) })
  await act(() => root().bookSession.refresh())
  expect(look()).toEqual(chapter)
  expect(undoDepth(root().editor.state)).toBe(0)
  expect(main.calls('saveChapter')).toEqual([])
})

test('fonts that this computer lacks are named until the book has others', async () => {
  const main = fakeBook(PAGES, {
    pageSetup: { ...DEFAULT_PAGE_SETUP, fontFamily: "'Old Face', serif" },
    style: { ...DEFAULT_BOOK_STYLE, headingFont: 'Papyrus, fantasy' },
  })
  const { root } = await renderWindow(main)
  expect(screen.getByText(/^The fonts Old Face, Papyrus are not on this computer/)).toBeVisible()
  main.answer({
    refreshProject: () => ({ ...main.project(), pageSetup: DEFAULT_PAGE_SETUP, style: DEFAULT_BOOK_STYLE }),
  })
  await act(() => root().bookSession.refresh())
  expect(root().notice).toBeNull()
})
