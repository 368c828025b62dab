import { act, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { chapterEntry, fakeBook, projectRecord } from '../../../test/support/fakeBooks'
import { renderWindow } from '../../../test/support/renderWindow'
import { EMPTY_META } from '../../shared/book/details/details'
import { DEFAULT_BOOK_STYLE } from '../../shared/bookStyle/bookStyle'

const page = () => screen.getByLabelText('Page text')
const listed = () => [...page().querySelectorAll('li')].map((item) => item.textContent)

test('fields show the Book Details as they change, and the file keeps their names', async () => {
  const meta = { ...EMPTY_META, title: 'Tides', publisherMark: 'Art/100%25.png' }
  const text = '{{title}} {{isbn}} {{colour}} {{publisherMark}}\n'
  const main = fakeBook({ 'Title.md': text }, { meta })
  const { root, type, menu } = await renderWindow(main)
  expect(page()).toHaveTextContent('Tides [Paperback ISBN] [colour]')
  expect(screen.getByAltText('Publisher').getAttribute('src')).toContain('Art/100%2525.png')

  act(() => root().bookSession.adoptProject({ ...main.project(), meta: { ...EMPTY_META, title: 'Currents' } }))
  expect(page()).toHaveTextContent('Currents [Paperback ISBN] [colour] [Publisher’s mark]')
  type('A ')
  await menu('save')
  expect([main.disk['Title.md'], main.calls('readAllChapters')]).toEqual([`A ${text}`, []])
})

function bookWithContents() {
  return fakeBook(
    {
      'Contents.md': '{{contents}}\n',
      'Before.md': 'Long ago\n',
      'Cut.md': '# Cut\n',
      'Ebb.md': '# Ebb\n\n<p data-role="chapter_subtitle">by Nell</p>\n',
    },
    {
      chapters: [
        chapterEntry('Contents.md', { kind: 'contents' }),
        chapterEntry('Before.md', { kind: 'prologue' }),
        chapterEntry('Cut.md', { leftOut: true }),
        chapterEntry('Ebb.md'),
      ],
      lastPage: 'Contents.md',
      style: { ...DEFAULT_BOOK_STYLE, chapterNumbers: 'roman', contentsBylines: true },
    },
  )
}

test('the contents list the chapters by the titles that they have now', async () => {
  const { root, type } = await renderWindow(bookWithContents())
  await expect.poll(listed).toEqual(['Before', 'Chapter I: Ebbby Nell'])
  await act(() =>
    root()
      .selectPage('Ebb.md')
      .then(() => root().pageSession.shown),
  )
  act(() => root().editor.commands.setTextSelection(1))
  type('The ')
  await act(() => root().selectPage('Contents.md'))
  await expect.poll(listed).toEqual(['Before', 'Chapter I: The Ebbby Nell'])
})

test('contents that come late are not shown in another book', async () => {
  const main = bookWithContents()
  const letGo = main.hold('readAllChapters')
  const { root } = await renderWindow(main)
  main.answer({ readAllChapters: () => [{ ...chapterEntry('Shore.md'), text: '' }] })
  await act(() => root().bookSession.open(async () => projectRecord(['Contents.md'], { folder: '/books/Other' })))
  await expect.poll(listed).toEqual(['Shore'])
  letGo()
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(listed()).toEqual(['Shore'])
})
