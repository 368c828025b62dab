import { expect, test } from 'vitest'
import { DEFAULT_PAGE_SETUP } from '../book/paper/pageSetup'
import { DEFAULT_BOOK_STYLE } from '../bookStyle/bookStyle'
import { themeForBookType } from '../bookStyle/themes'
import { firstLook, type NewBookAnswers } from './newBook'

test('the first look yields to a chosen font, and to the numbering that the draft brought', () => {
  const pageSetup = { ...DEFAULT_PAGE_SETUP, fontSize: '17pt' }
  const answers = (fontFamily: string) => ({ plan: { type: 'memoir' }, pageSetup, fontFamily }) as NewBookAnswers
  const { id, looks } = themeForBookType('memoir')
  const { fontFamily, fontSize, style } = looks[0]!
  for (const chosen of ['', fontFamily])
    expect(firstLook(answers(chosen), DEFAULT_BOOK_STYLE)).toEqual({
      pageSetup: { ...pageSetup, fontFamily, fontSize },
      style: { ...style, theme: id, slot: { theme: id, n: 1, at: 0 } },
    })
  expect(firstLook(answers('Lora'), { ...DEFAULT_BOOK_STYLE, chapterNumbers: 'roman' })).toMatchObject({
    pageSetup: { fontFamily: 'Lora', fontSize: '17pt' },
    style: { chapterNumbers: 'roman', theme: id },
  })
})
