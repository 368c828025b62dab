import { fireEvent } from '@testing-library/dom'
import { beforeEach, expect, test, vi } from 'vitest'
import { clipboard } from '../../../test/support/clipboards'
import { editorWith } from '../../../test/support/editorWith'
import { moveLocalOfBook } from '../design/localStorage'
import { serializePageText } from './formats/pageText'

const WORDS = '<p style="text-align: center">Ebb <span style="font-size: 9pt">and</span> flood</p>'
const WRITTEN = '<p style="text-align: center">Ebb <span style="font-size: 9pt">and</span> flood</p>\n'
const MAP = '<p><img src="images/map.png" data-size="half"></p>'
const PLATE = '<div data-illus="[Illustration: map.png]"></div>'

const onNotice = vi.fn()
beforeEach(() => onNotice.mockClear())

/** Copies everything on a page of one book. */
function copied(html: string, folder: string) {
  const { view, commands } = editorWith(html, 'markdown', { bookKey: () => folder })
  commands.selectAll()
  const clipboardData = clipboard()
  fireEvent.copy(view.dom, { clipboardData })
  expect(clipboardData.getData('text/html')).not.toContain(folder)
  return clipboardData
}

/** A page of this folder, after a paste over all of it. */
function pasted(clipboardData: ReturnType<typeof clipboard>, folder: string, html = ''): string {
  const { view, commands } = editorWith(html, 'markdown', { bookKey: () => folder, onNotice })
  commands.selectAll()
  fireEvent.paste(view.dom, { clipboardData })
  return serializePageText(view.state.doc, 'markdown')
}

test.each([MAP + WORDS, PLATE + WORDS, WORDS + PLATE, WORDS + MAP])(
  'of %s another book gets the words and their look, and is told of the picture',
  (html) => {
    expect(pasted(copied(html, '/books/A'), '/books/B')).toBe(WRITTEN)
    expect(onNotice).toHaveBeenCalledExactlyOnceWith(expect.stringMatching('Pictures can’t be pasted'))
  },
)

test.each([MAP, PLATE])('%s, which stays out of another book, leaves the words there that were selected', (html) => {
  expect(pasted(copied(html, '/books/A'), '/books/B', '<p>Kept</p>')).toBe('Kept\n')
  expect(onNotice).toHaveBeenCalledOnce()
})

test('a picture within words leaves them all there', () => {
  const line = '<p><b>Ebb<img src="a.png"></b></p><p><b><img src="a.png"><img src="b.png"></b></p><p>Flood</p>'
  expect(pasted(copied(line, '/books/A'), '/books/B')).toBe('**Ebb**\n\nFlood\n')
})

test('pictures come along within a book, also when its folder is renamed meanwhile', () => {
  const page = PLATE + WORDS + MAP
  const whole = serializePageText(editorWith(page).state.doc, 'markdown')
  const copy = copied(page, '/books/A')
  expect(pasted(copy, '/books/A')).toBe(whole)
  moveLocalOfBook('/books/A', '/books/C')
  expect(pasted(copy, '/books/C')).toBe(whole)
  expect(onNotice).not.toHaveBeenCalled()
})
