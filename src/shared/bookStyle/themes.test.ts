/*
 * Checks that the ready-made looks and the functions that match them agree. A look goes through
 * withOutputSettings as if a book took it, and matchingLook must lead back to the same theme and
 * look. Theme choice by book type and by screen is tested on literal ids, so reordering THEMES
 * breaks these tests.
 */
import { expect, test } from 'vitest'
import { type BookStyle, DEFAULT_BOOK_STYLE } from './bookStyle'
import { withOutputSettings } from './outputSettings'
import { matchingLook, RETIRED_THEMES, THEMES, themeForBookType, themeList } from './themes'

const OUTPUT = {
  chapterNumbers: 'roman',
  chapterNumberWords: true,
  chapterNumberLabel: false,
  chapterStart: 'next',
  runningHeads: false,
  pageNumbers: false,
  dropCap: 3,
} as const
/**
 * Place and drop are not output settings. They differ on purpose, so a leak of either into a look
 * would show.
 */
const book: BookStyle = { ...DEFAULT_BOOK_STYLE, ...OUTPUT, chapterNumberPlace: 'inline', chapterDrop: 3 }
const first = THEMES[0]!.looks[0]!

test('every look is found again in a book that took it, whatever its output settings', () => {
  for (const theme of [...THEMES, ...RETIRED_THEMES]) {
    for (const look of [...theme.looks, ...(theme.retired ?? [])]) {
      // Looks of a retired theme carry no theme id, while retired looks of an offered theme keep
      // theirs.
      expect(look.style.theme).toBe(THEMES.includes(theme) ? theme.id : '')
      expect(matchingLook(look.fontFamily, look.fontSize, withOutputSettings(look.style, book))).toEqual({
        theme,
        look,
      })
    }
  }
})

test('a slot mark, another size or a changed field is no ready-made look; another theme id still is', () => {
  const match = (changes: Partial<BookStyle>, size = first.fontSize) =>
    matchingLook(first.fontFamily, size, { ...first.style, ...changes })?.look
  expect(match({ slot: { theme: 'fiction', n: 1, at: 0 } })).toBeUndefined()
  expect(match({}, '13pt')).toBeUndefined()
  expect(match({ hyphenate: true })).toBeUndefined()
  // The id is blanked before comparing and only breaks ties. Memoir has no equal look, so the
  // first match wins.
  expect(match({ theme: 'memoir' })).toBe(first)
})

test('a look leaves the book’s output settings alone, and sets the rest', () => {
  expect(withOutputSettings(first.style, book)).toEqual({ ...first.style, ...OUTPUT })
  // The default style has no dropCap, so the look's 2 must be dropped and not kept.
  expect(withOutputSettings({ ...first.style, dropCap: 2 }, DEFAULT_BOOK_STYLE)).not.toHaveProperty('dropCap')
})

test('a new book gets the theme of its type, else fiction', () => {
  // A Map lookup ignores inherited names, so 'constructor' falls through to fiction as any unknown
  // type does.
  const ids = ['nonfiction', 'memoir', 'workbook', 'constructor'].map((type) => themeForBookType(type).id)
  expect(ids).toEqual(['self-help', 'memoir', 'fiction', 'fiction'])
})

test('only editors are offered the workbook, and own themes come last', () => {
  const ids = (view: string) => themeList(view, [{ id: 'own-1', label: 'Poems' }]).map((theme) => theme.id)
  expect(ids('author')).toEqual(['fiction', 'self-help', 'thriller', 'memoir', 'romantasy', 'own-1'])
  expect(ids('editor').slice(-2)).toEqual(['workbook', 'own-1'])
})
