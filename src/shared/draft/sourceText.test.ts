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

test.each([
  ['XXX', 'She left.\n\nXXX\n\nLater.\n\nx x x\n\nOn.', 'She left.\n\n* * *\n\nLater.\n\n* * *\n\nOn.'],
  ['lone dashes', 'She left.\n\n—\n\nLater.\n\n—\n\nOn.', 'She left.\n\n* * *\n\nLater.\n\n* * *\n\nOn.'],
  ['kisses', 'Love, Tom\n\nxxx\n\nDear Tom,\n\nYours, Ann\n\nxxx'],
  ['a chapter that is numbered XXX', 'XXIX\n\nShe left.\n\nXXX\n\nLater.\n\nXXX\n\nOn.'],
  ['#Title', '#The Quay\n\nShe left.\n\n##Ebb\n\nLater.', '# The Quay\n\nShe left.\n\n## Ebb\n\nLater.'],
  ['a page break and a title in the last line', 'She left.\f2. Ebb\r\nLater.', 'She left.\n\f2. Ebb\nLater.'],
  ['tags', '#The Quay\n\nShe wrote:\n\n#blessed #sea\n\nLater.'],
])('a scene break or heading typed in another way: %s', (_, text, marked = text) => {
  expect(plain(text)).toBe(marked)
})

test('headings that another program underlined or closed are written as ours', () => {
  const text =
    'Tides\n=====\nIt began.\n\n***\nEbb\n***\n\nThe Gate\n--------\n\n### Noon ###\n\n# **Ash** {#ash}\n\nShe left.\n---\n\n```\nCode\n====\n```'
  const marked =
    '# Tides\nIt began.\n\n# Ebb\n\n## The Gate\n\n### Noon\n\n# **Ash**\n\nShe left.\n---\n\n```\nCode\n====\n```'
  expect(sourceText(text, false)).toBe(marked)
})

test.each([
  ['links', '[[Bees#Honey]], [[#Gravy]], [[Roast|the roast]] and a [[b', 'Bees, Honey, Gravy, the roast and a [[b'],
  ['a picture', '![[a b.jpg|400]]', '![](<a b.jpg>)'],
  ['a titled box', '> [!note]- From Graz\n> By post.', '> **From Graz**\n>\n> By post.'],
  ['a picture with spaces in its name', "![Kit](../Kit's boat (1).jpg)", "![Kit](<../Kit's boat (1).jpg>)"],
  ['a picture with a title', '![Kit](boat.jpg "The boat")', '![Kit](boat.jpg "The boat")'],
  ['tasks', '- [ ] 2 eggs\n- [x] milk', '- 2 eggs\n- milk'],
  ['private words', 'One. %% ask\nMother %%', 'One. <!-- ask\nMother -->'],
  ['highlights, but no sums', 'It was ==odd==: a == b == c', 'It was <mark>odd</mark>: a == b == c'],
])('what a note-taking program writes in its own signs: %s', (_, note, page) => {
  expect(sourceText(note, false)).toBe(page)
})
