/*
 * Checks how a draft's proposals and the author's typing share one form, and which title and font
 * come out of it.
 */
import { expect, test } from 'vitest'
import type { DraftInspection } from '../../shared/draft/draft'
import { fontValue } from '../../shared/fonts/fontList'
import { answersOf, firstForm, fontOf, withDraft } from './newBookForm'

const DRAFT: DraftInspection = {
  ...{ folder: '/home/ada/Ebb and Flood', files: [], format: 'markdown', isBook: false, inPlace: false },
  ...{ findings: [], cleanup: {}, groups: [], details: { title: 'Tides' } },
}

// The draft has no title of its own here, so the folder's name is proposed. Typing "Neap" over it
// ends the offer of "Tides".
test('Book Details offer the draft’s own title over its folder’s name, but not over one that was typed', () => {
  const form = withDraft(firstForm({}, ''), DRAFT, '')
  expect([form.title, answersOf(form).draftTitle]).toEqual(['Ebb and Flood', 'Tides'])
  expect(answersOf({ ...form, title: 'Neap' }).draftTitle).toBe('')
})

// "A Guide" and "Bo" still equal what the first draft proposed, so they count as untyped and give
// way; the second draft has no subtitle, which leaves it empty.
test('another draft brings its own name and author, but takes away nothing that was typed', () => {
  const wrong = { ...DRAFT, details: { subtitle: 'A Guide', author: 'Bo' } }
  const right = { ...DRAFT, folder: '/home/ada/Neap', details: { author: 'Ada Marsh' } }
  const form = withDraft(firstForm({}, 'Ada'), wrong, 'Ada')
  expect(withDraft(form, right, 'Ada')).toMatchObject({ title: 'Neap', subtitle: '', author: 'Ada Marsh' })
  const typed = { title: 'Tides', subtitle: 'Poems', author: 'A. Marsh' }
  expect(withDraft({ ...form, ...typed }, right, 'Ada')).toMatchObject(typed)
})

test('the font that a Hebrew book was given stays with Hebrew', () => {
  const hebrew = fontValue('Frank Ruhl Libre')
  const form = { ...firstForm({}, ''), lastBookFont: hebrew }
  expect(fontOf(form)).toBe(hebrew)
  expect(fontOf({ ...form, draft: { ...DRAFT, letters: ['hebrew'] } })).toBe(hebrew)
  // This draft lists no letters, so the Hebrew font counts as foreign to it.
  expect(fontOf({ ...form, draft: DRAFT })).toBe('')
})
