import { fireEvent } from '@testing-library/dom'
import { beforeEach, expect, test, vi } from 'vitest'
import { clipboard } from '../../../test/support/clipboards'
import { editorWith } from '../../../test/support/editorWith'
import { serializePageText } from './formats/pageText'

const WORDS = '<p style="text-align: center">Ebb <span style="font-size: 9pt">and</span> flood</p>'
const WRITTEN = '<p style="text-align: center">Ebb <span style="font-size: 9pt">and</span> flood</p>\n'
const MAP = '<p><img src="images/map.png" data-size="half"></p>'
const PLATE = '<div data-illus="[Illustration: map.png]"></div>'

const onNotice = vi.fn()
beforeEach(() => onNotice.mockClear())

/** Copies everything on a page of one book. */
function copied(html: string, title: string) {
  const { view, commands } = editorWith(html, 'markdown', { bookTitle: () => title })
  commands.selectAll()
  const clipboardData = clipboard()
  fireEvent.copy(view.dom, { clipboardData })
  expect(clipboardData.getData('text/html')).not.toContain(title)
  return clipboardData
}

/** A page of the book of this title, after a paste over all of it. */
function pasted(clipboardData: ReturnType<typeof clipboard>, title: string, html = ''): string {
  const { view, commands } = editorWith(html, 'markdown', { bookTitle: () => title, onNotice })
  commands.selectAll()
  fireEvent.paste(view.dom, { clipboardData })
  return serializePageText(view.state.doc, 'markdown')
}

test.each([MAP + WORDS, PLATE + WORDS, WORDS + PLATE, WORDS + MAP])(
  'of %s another book gets the words and their look, and is told of the picture',
  (html) => {
    expect(pasted(copied(html, 'Tides'), 'Sands')).toBe(WRITTEN)
    expect(onNotice).toHaveBeenCalledExactlyOnceWith(expect.stringMatching('Pictures can’t be pasted'))
  },
)

test.each([MAP, PLATE])('%s, which stays out of another book, leaves the words there that were selected', (html) => {
  expect(pasted(copied(html, 'Tides'), 'Sands', '<p>Kept</p>')).toBe('Kept\n')
  expect(onNotice).toHaveBeenCalledOnce()
})

test('a picture within words leaves them all there', () => {
  const line = '<p><b>Ebb<img src="a.png"></b></p><p><b><img src="a.png"><img src="b.png"></b></p><p>Flood</p>'
  expect(pasted(copied(line, 'Tides'), 'Sands')).toBe('**Ebb**\n\nFlood\n')
})

test('pictures come along within a book', () => {
  const page = PLATE + WORDS + MAP
  const whole = serializePageText(editorWith(page).state.doc, 'markdown')
  expect(pasted(copied(page, 'Tides'), 'Tides')).toBe(whole)
  expect(onNotice).not.toHaveBeenCalled()
})
