import { expect, test } from 'vitest'
import { detailsPrompt, untranslatedFields } from './detailsPrompt'
import { cleanDetailsSuggestion } from './detailsSuggestion'

const format = 'folvane.details/1'

test('a suggestion is held to the fields’ bounds, and only a translation takes a title and cover words', () => {
  const stored = {
    format,
    at: 5,
    fields: {
      title: 'T',
      subtitle: ' a\r\n\nb\0',
      description: 'a\r\nb',
      categories: 'a;b\na; ;c;d',
      isbn: '1',
      tagline: 7,
    },
    cover: [{ id: 'a', text: 'x' }, { id: '../b', text: 'x' }, 3, { id: 'a', text: 'y' }],
  }
  const fields = { subtitle: 'a b', description: 'a\nb', categories: ['a', 'b', 'c'] }
  expect(cleanDetailsSuggestion(stored, false)).toEqual({ format, from: 'An AI app', at: 5, note: '', fields })
  expect(cleanDetailsSuggestion(stored, true)).toMatchObject({ fields: { title: 'T' }, cover: { a: 'y' } })
  expect(cleanDetailsSuggestion({ ...stored, format: 'other' }, true)).toBeNull()
  expect(cleanDetailsSuggestion({ format, fields: { title: 'T' } }, false)).toBeNull()
})

test('a translation lacks what is empty or still the original’s', () => {
  const original = { title: 'Tides', subtitle: 'A novel', keywords: ['sea'] }
  const details = { ...original, subtitle: 'Novela', categories: [' '], description: 'd', kindleDescription: 'k' }
  expect(untranslatedFields({ ...details, tagline: 't', backLine: 'b', audience: 'a' }, original)).toEqual([
    'title',
    'keywords',
    'categories',
    'authorBio',
  ])
})

test('a request for the chat names no tool, and no blank title, author or note', () => {
  expect(
    detailsPrompt({ title: ' ', author: ' ', fields: ['audience', 'tagline'], connector: false, note: ' ', ref: '/b' }),
  ).toBe(`Please write Book Details for my book “my book”.

I will paste the book (or its opening and a summary) below. Read it first.

Write only these:
- a tagline for the front cover: one short line
- the audience: who the book is for, in a few words

Leave every other field alone. Write from what is in the book; do not invent facts about it or about me.

Give each one under its name, ready to copy, so I can put them in Folvane’s Book Details myself.`)
})

test('a translation’s request parts what is to be translated from what is to be written', () => {
  const translation = { into: 'Spanish', from: 'English', original: 'Tides' }
  const ask = (originalDetails?: object) =>
    detailsPrompt({
      title: 'Tides',
      author: 'Nell',
      fields: ['tagline', 'keywords'],
      connector: true,
      note: 'warm',
      ref: '/b',
      translation: { ...translation, originalDetails },
    })
  expect(ask({ keywords: ['sea', 'grief'] })).toMatch(
    /by Nell, using the Folvane connector\.\nIn every call.*“\/b” \(its folder.*\n- keywords: sea; grief\n\nThe others the original does not have \(tagline\).*still missing them.*A note from me: warm\n\nThen send them/s,
  )
  expect(ask()).toMatch(/These the original does not have \(keywords, tagline\).*could not be read to look/)
})
