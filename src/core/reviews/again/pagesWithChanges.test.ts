import fc from 'fast-check'
import { expect, test } from 'vitest'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import { pagesWithChanges } from './pagesWithChanges'

type Pages = [string, string[]][]
const [RAIN, LAMP, DOG] = [
  'It rained all night.',
  'The lamp burned low in the kitchen.',
  'Then the dog barked at the gate.',
]
const [BOAT, SNOW, GATE] = ['The boat lay on the sand.', 'Snow fell on the road.', 'Nobody had closed the garden gate.']

// What the author has, the editor's pages as she decided on them and as they are now, and hers with what he has changed since.
test.each<[string, Pages, Pages, Pages, Pages]>([
  [
    'paragraphs that go to two pages, with a sentence that she has not let him put from one into the other',
    [
      ['A', [`${RAIN} ${LAMP}`, `${DOG} ${BOAT}`]],
      ['B', [SNOW]],
    ],
    [
      ['A', [`${RAIN} ${LAMP} ${DOG}`, BOAT]],
      ['B', [SNOW]],
    ],
    [
      ['A', []],
      ['B', [SNOW, `${RAIN} ${LAMP} ${DOG}`]],
      ['New', [BOAT]],
    ],
    [
      ['A', []],
      ['B', [SNOW, `${RAIN} ${LAMP}`]],
      ['New', [`${DOG} ${BOAT}`]],
    ],
  ],
  [
    'a paragraph that goes to another page without the next, into which she has not let him put its end',
    [
      ['A', [`${RAIN} ${LAMP} ${DOG}`, BOAT]],
      ['B', [SNOW]],
    ],
    [
      ['A', [`${RAIN} ${LAMP}`, `${DOG} ${BOAT}`]],
      ['B', [SNOW]],
    ],
    [
      ['A', [`${DOG} ${BOAT}`]],
      ['B', [SNOW, `${RAIN} ${LAMP.replace('low', 'dim')}`]],
    ],
    [
      ['A', [BOAT]],
      ['B', [SNOW, `${RAIN} ${LAMP.replace('low', 'dim')} ${DOG}`]],
    ],
  ],
  [
    'a sentence behind a paragraph that she has not let him put on its page',
    [
      ['A', [RAIN, LAMP]],
      ['B', [SNOW]],
    ],
    [
      ['A', [RAIN]],
      ['B', [SNOW, LAMP]],
    ],
    [
      ['A', [RAIN]],
      ['B', [SNOW, `${LAMP} ${GATE}`]],
    ],
    [
      ['A', [RAIN, `${LAMP} ${GATE}`]],
      ['B', [SNOW]],
    ],
  ],
  [
    'a paragraph that he has parted on a new page, and that she has not let him write in the place of hers',
    [
      ['A', [RAIN, LAMP]],
      ['New', []],
    ],
    [
      ['A', [RAIN, `${DOG} ${BOAT}`]],
      ['New', []],
    ],
    [
      ['A', [RAIN]],
      ['New', [DOG, BOAT]],
    ],
    [
      ['A', [RAIN]],
      ['New', [LAMP]],
    ],
  ],
  [
    'a paragraph that he has put on a new page, and that she has refused where she has kept one that he had moved',
    [
      ['A', [LAMP, RAIN]],
      ['B', [SNOW, LAMP]],
      ['New', []],
    ],
    [
      ['A', [DOG, RAIN]],
      ['B', [SNOW, LAMP]],
      ['New', []],
    ],
    [
      ['A', [RAIN]],
      ['B', [SNOW, LAMP]],
      ['New', [DOG]],
    ],
    [
      ['A', [LAMP, RAIN]],
      ['B', [SNOW, LAMP]],
      ['New', []],
    ],
  ],
  [
    'a page that he has parted, with what she has not let him cut there',
    [['A', [RAIN, LAMP, DOG, BOAT]]],
    [['A', [RAIN, DOG, BOAT]]],
    [
      ['A', [RAIN]],
      ['New', [DOG, BOAT]],
    ],
    [
      ['A', [RAIN, LAMP]],
      ['New', [DOG, BOAT]],
    ],
  ],
  [
    'a paragraph that goes on from a new page, and that she has kept on its old one, too',
    [
      ['A', [RAIN, LAMP]],
      ['B', [SNOW]],
      ['New', [LAMP, DOG]],
    ],
    [
      ['A', [RAIN]],
      ['B', [SNOW]],
      ['New', [LAMP, DOG]],
    ],
    [
      ['A', [RAIN]],
      ['B', [SNOW, LAMP]],
      ['New', [DOG]],
    ],
    [
      ['A', [RAIN, LAMP]],
      ['B', [SNOW, LAMP]],
      ['New', [DOG]],
    ],
  ],
  [
    'a sentence that she has not let him part, and whose end he puts on a new page beside another paragraph',
    [
      ['A', [RAIN, DOG]],
      ['B', [SNOW]],
    ],
    [
      ['A', [RAIN, 'Then the dog', 'barked at the gate.']],
      ['B', [SNOW]],
    ],
    [
      ['A', [RAIN, 'Then the dog']],
      ['B', []],
      ['New', [SNOW, 'barked at the gate.']],
    ],
    [
      ['A', [RAIN, DOG]],
      ['B', []],
      ['New', [SNOW]],
    ],
  ],
])('%s', (_, hers, last, now, changed) => {
  expect([...pagesWithChanges(new Map(hers), new Map(last), new Map(now))]).toEqual(changed)
})

const KINDS = ['reword', 'cut', 'add', 'move', 'moveParagraph', 'newPage', 'split', 'join'] as const
const change = fc.record({ kind: fc.constantFrom(...KINDS), at: fc.nat(99), to: fc.nat(99), isRefused: fc.boolean() })
const changes = fc.array(change, { minLength: 1, maxLength: 4 })
const cases = fc.record({
  sizes: fc.array(fc.integer({ min: 1, max: 4 }), { minLength: 6, maxLength: 12, size: 'max' }),
  before: changes,
  since: changes,
})

/** Pages of paragraphs of sentences, each by its number, and which of these have another word. */
interface Book {
  pages: number[][][]
  words: Record<number, string>
}

const sentencesIn = ({ pages }: Book) => pages.flat(2)
const textOf =
  ({ words }: Book) =>
  (id: number) =>
    `S${id} a${id} b${id} ${words[id] ?? `c${id}`} d${id}.`
const pagesOf = (book: Book) =>
  new Map(book.pages.map((page, k) => [k, page.map((paragraph) => paragraph.map(textOf(book)).join(' '))]))

/** One that takes the sentences `id` and `other`, if the book has them. */
function make({ pages, words }: Book, kind: (typeof KINDS)[number], id: number, other: number, added: number): void {
  const placeOf = (id: number) => {
    const page = pages.find((page) => page.some((paragraph) => paragraph.includes(id))) ?? []
    const index = page.findIndex((paragraph) => paragraph.includes(id))
    return { page, index, paragraph: page[index] ?? [], at: page[index]?.indexOf(id) ?? -1 }
  }
  const { page, index, paragraph, at } = placeOf(id)
  if (at < 0) return
  const put = (items: number[]) => placeOf(other).paragraph.splice(placeOf(other).at + 1, 0, ...items)
  const isElsewhere = placeOf(other).at >= 0 && !paragraph.includes(other)
  if (kind === 'reword') words[id] = `x${added}`
  else if (kind === 'cut') paragraph.splice(at, 1)
  else if (kind === 'add') paragraph.splice(at + 1, 0, added)
  else if (kind === 'move' && isElsewhere) put(paragraph.splice(at, 1))
  else if (kind === 'moveParagraph' && isElsewhere) {
    page.splice(index, 1)
    placeOf(other).page.splice(placeOf(other).index + 1, 0, paragraph)
  } else if (kind === 'newPage') pages.push(page.splice(index, 2))
  else if (kind === 'split') page.splice(index, 1, paragraph.slice(0, at), paragraph.slice(at))
  else if (kind === 'join') page.splice(index, 2, [...paragraph, ...(page[index + 1] ?? [])])
  for (const each of pages) each.splice(0, each.length, ...each.filter((paragraph) => paragraph.length > 0))
}

test(
  'wherever the editor has put things since, no sentence is lost or doubled, and none that she has refused is back',
  () => {
    for (const { sizes, before, since } of fc.sample(cases, { ...PROPERTY_RUN, unbiased: true })) {
      let count = 0
      const paragraphs = sizes.map((size) => Array.from({ length: size }, () => ++count))
      const hers: Book = { pages: [paragraphs.slice(0, 3), paragraphs.slice(3, 5), paragraphs.slice(5)], words: {} }
      const last = structuredClone(hers)
      function edit(book: Book, { kind, at, to }: (typeof before)[number], ...others: Book[]) {
        const all = sentencesIn(book)
        const [id, other] = [all[at % all.length] ?? 0, all[to % all.length] ?? 0]
        count += 1
        for (const each of [book, ...others]) make(each, kind, id, other, count)
      }
      // A new page of his is in her book, too.
      for (const one of before) edit(last, one, ...(one.isRefused && one.kind !== 'newPage' ? [] : [hers]))
      const now = structuredClone(last)
      for (const one of since) edit(now, one)

      const result = [...pagesWithChanges(pagesOf(hers), pagesOf(last), pagesOf(now)).values()].flat().join(' ')
      const [own, old, his] = [hers, last, now].map((book) => new Set(sentencesIn(book)))
      const wrong = Array.from({ length: count }, (_, index) => index + 1).filter((id) => {
        const times = result.split(`S${id} `).length - 1
        // What she has refused comes if he has worded it anew.
        if (!own?.has(id) && old?.has(id)) return times > (last.words[id] === now.words[id] ? 0 : 1)
        return times !== (his?.has(id) || (own?.has(id) && !old?.has(id)) ? 1 : 0)
      })
      expect(wrong, JSON.stringify({ hers, last, now, result }, null, 1)).toEqual([])
    }
  },
  PROPERTY_TIMEOUT,
)
