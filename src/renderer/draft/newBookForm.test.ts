import { expect, test } from 'vitest'
import type { DraftInspection } from '../../shared/draft/draft'
import { answersOf, firstForm, withDraft } from './newBookForm'

const DRAFT: DraftInspection = {
  ...{ folder: '/home/ada/Ebb and Flood', files: [], format: 'markdown', isBook: false, inPlace: false },
  ...{ findings: [], cleanup: {}, groups: [], details: { title: 'Tides' } },
}

test('Book Details offer the draft’s own title over its folder’s name, but not over one that was typed', () => {
  const form = withDraft(firstForm({}, ''), DRAFT, '')
  expect([form.title, answersOf(form).draftTitle]).toEqual(['Ebb and Flood', 'Tides'])
  expect(answersOf({ ...form, title: 'Neap' }).draftTitle).toBe('')
})
