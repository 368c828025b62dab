import { expect, test } from 'vitest'
import { sourceText } from './sourceText'

const LINES =
  'The tide came in over the flats, and nobody on the quay was\nthere to see it turn. She went for the boat herself, alone.'
const plain = (text: string) => sourceText(text, true)

test('a text that was sent back by mail loses the marks of its lines, and one that quotes keeps them', () => {
  const story = `${LINES}\n\n`.repeat(4)
  const sent = `Ann wrote:\n${story.replace(/^/gm, '> ').replace(/^> $/gm, '>')}`
  expect(plain(sent)).toBe(`Ann wrote:\n${story}`)
  expect(plain(`${story}${sent}`)).toBe(`${story}${sent}`)
})

test('a manuscript with an empty line below each line loses those, and one with them between paragraphs keeps them', () => {
  const story = `${LINES}\n\n`.repeat(4)
  expect(plain(story.replaceAll('\n', '\n\n'))).toBe(story)
  const verse = 'slow boats\n\nunder the long bridge\n\na light\n\n\nthat nobody lit\n\n'.repeat(4)
  for (const text of [story, verse]) expect(plain(text)).toBe(text)
})

test('headings that another program underlined or closed are written as ours', () => {
  const text =
    'Tides\n=====\nIt began.\n\n***\nEbb\n***\n\nThe Gate\n--------\n\n### Noon ###\n\nShe left.\n---\n\n```\nCode\n====\n```'
  const marked = '# Tides\nIt began.\n\n# Ebb\n\n## The Gate\n\n### Noon\n\nShe left.\n---\n\n```\nCode\n====\n```'
  expect(sourceText(text, false)).toBe(marked)
})
