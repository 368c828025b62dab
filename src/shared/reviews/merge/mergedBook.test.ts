import fc from 'fast-check'
import { expect, test } from 'vitest'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import { capitalized } from '../../values'
import { mergedBook } from './mergedBook'

/** Pages of paragraphs of sentences of words. */
type Book = string[][][][]

const change = fc.record({
  kind: fc.constantFrom('reword', 'trim', 'extend', 'cut', 'add', 'move', 'moveParagraph', 'split', 'merge', 'join'),
  at: fc.nat(999),
  to: fc.nat(999),
  length: fc.integer({ min: 1, max: 7 }),
})
type Change = typeof change extends fc.Arbitrary<infer Value> ? Value : never

/** Of 0 words is one that the book may have many times. */
const sentence = fc.oneof({ arbitrary: fc.integer({ min: 6, max: 12 }), weight: 5 }, fc.constant(0))
const paragraph = fc.array(sentence, { minLength: 1, maxLength: 4 })
const pages = fc.array(fc.array(paragraph, { minLength: 1, maxLength: 6 }), { minLength: 1, maxLength: 3 })
const changes = fc.array(change, { maxLength: 6 })

function newWords(side: string) {
  let count = 0
  return (length: number) => Array.from({ length }, () => `${side}word${count++}`)
}

function changed(book: Book, { kind, at, to, length }: Change, words: (length: number) => string[]): Book {
  const now = structuredClone(book)
  const all = now.flatMap((page) =>
    page.flatMap((line) => line.map((sentence, index) => ({ page, line, sentence, index }))),
  )
  const [one, other] = [all[at % all.length], all[to % all.length]]
  if (!one || !other) return now
  const { page, line, sentence, index } = one
  const word = to % sentence.length
  const next = page[page.indexOf(line) + 1]
  if (kind === 'reword') sentence.splice(word, 1, ...words(1))
  if (kind === 'trim' && sentence.length > 1) sentence.splice(word, 1)
  if (kind === 'extend') sentence.splice(word, 0, ...words(1))
  if (kind === 'cut') line.splice(index, 1)
  if (kind === 'add') line.splice(index, 0, words(length))
  if (kind === 'move' && one !== other) other.line.splice(other.index, 0, ...line.splice(index, 1))
  if (kind === 'moveParagraph' && line !== other.line)
    other.page.splice(other.page.indexOf(other.line), 0, ...page.splice(page.indexOf(line), 1))
  if (kind === 'split') page.splice(page.indexOf(line) + 1, 0, line.splice(index))
  if (kind === 'merge' && next) line.push(...page.splice(page.indexOf(next), 1).flat())
  if (kind === 'join') sentence.push(...line.splice(index + 1, 1).flat())
  return now.map((page) => page.filter(({ length }) => length > 0))
}

const textOf = (book: Book) =>
  book.map((page) => page.map((line) => line.map((words) => `${capitalized(words.join(' '))}.`).join(' ')))

test(
  'in random books that both have changed, no word is lost, doubled or changed untold',
  () => {
    fc.assert(
      fc.property(pages, changes, changes, (pages, his, hers) => {
        const [words, byHim, byHer] = [newWords('b'), newWords('e'), newWords('h')]
        const book = pages.map((page) =>
          page.map((line) => line.map((length, k) => (length ? words(length) : [['yes', 'no'][k % 2] ?? '']))),
        )
        const was = textOf(book)
        const now = textOf(his.reduce((text, one) => changed(text, one, byHim), book))
        const other = textOf(hers.reduce((text, one) => changed(text, one, byHer), book))

        expect(mergedBook({ was, his: now, hers: was })).toMatchObject({ pages: now, told: [] })
        expect(mergedBook({ was, his: was, hers: other })).toMatchObject({ pages: other, told: [] })
        const listed = new Set(other.flat())
        expect(mergedBook({ was, his: was, hers: other }, { listed })).toMatchObject({ pages: other, told: [] })
        expect(mergedBook({ was, his: other, hers: other })).toMatchObject({ pages: other, told: [] })

        const { pages: merged, told } = mergedBook({ was, his: now, hers: other })
        const wordsOf = (text: string) => text.toLowerCase().match(/[a-z]word\d+/g) ?? []
        const [inWas, inNow, inOther] = [was, now, other].map((text) => new Set(wordsOf(text.flat().join(' '))))
        const isTold = new Set(wordsOf(told.map(({ was, his }) => `${was} ${his}`).join(' ')))
        const result = wordsOf(merged.flat().join(' '))
        const wrong = [...new Set([...(inWas ?? []), ...(inNow ?? []), ...(inOther ?? [])])].filter((word) => {
          const times = result.filter((one) => one === word).length
          const has = inWas?.has(word) ? inNow?.has(word) && inOther?.has(word) : true
          return times !== Number(has) && !isTold.has(word)
        })
        expect({ wrong, merged, told }).toMatchObject({ wrong: [] })
      }),
      PROPERTY_RUN,
    )
  },
  PROPERTY_TIMEOUT,
)

test('words that he exchanges between two passages have moved, whether these have or not', () => {
  const [rowed, mended] = [
    'Nell rowed out alone before anybody else was awake',
    'Tom mended the torn nets beside the cold stove',
  ]
  const [sang, slept] = ['and sang to the gulls', 'and slept']
  const was = [[`${rowed} ${sang}.`], [`${mended} ${slept}.`], ['The end.']]
  const now = [[], [`${mended} ${sang}.`], ['The end.', `${rowed} ${slept}.`]]
  const { moved } = mergedBook({ was, his: now, hers: was })
  const pairs = new Set(moved.map(({ from, to, hers }) => `${from} → ${to} ${sang.includes(hers) ? 'sang' : hers}`))
  expect([...pairs]).toEqual([`0 → 2 ${was[0]?.[0]}`, '0 → 1 sang'])
})

test('a sentence that he has cut is not the new one elsewhere, though both have the same common word', () => {
  const [stove, kettle] = ['Tom sat down beside the cold stove.', 'Neither of them had put it on.']
  const [gull, slept] = ['A gull walked across the roof above them, in boots.', 'Nell slept badly that night.']
  const [lights, cranes] = ['Harbour lights.', 'The harbour lay beneath the old wooden cranes.']
  const was = [[`${stove} ${kettle}`], [lights, slept]]
  const now = [[stove], [slept, gull, cranes]]
  expect(mergedBook({ was, his: now, hers: was })).toMatchObject({ pages: now, moved: [] })
})

test('of a paragraph that she has repeated, one goes to the page to which he moves it, and one stays', () => {
  const [rained, slept] = ['It rained on the boats.', 'Nell slept in the loft.']
  const twice = 'Tom ran all the way home. Nobody was there to see him.'
  const was = [[rained, twice, slept], ['The end.']]
  const now = [
    [rained, slept],
    ['The end.', twice],
  ]
  const other = [[rained, twice, twice, slept], ['The end.']]
  expect(mergedBook({ was, his: now, hers: other }).pages).toEqual([
    [rained, twice, slept],
    ['The end.', twice],
  ])
})

test('a name that he leaves alone is not what is left of the question before it, which he cuts', () => {
  const asked = '“What are you doing out here, Edna? I thought I should find you in bed,” said Tom.'
  const [edna, called, slept] = [
    '“Edna!”',
    'called somebody from within, after a moment.',
    'She was overcome with sleep.',
  ]
  const [was, hers] = [asked, asked.replace('said', 'cried')].map((line) => ['Two', line, `${edna} ${called}`])
  const { pages } = mergedBook({ was: [was!], his: [['Two', `${edna} ${slept} ${called}`]], hers: [hers!] })
  expect(pages[0]?.at(-1)).toBe(`${edna} ${slept} ${called}`)
})

test('a short line that he has corrected goes along with the one beside it', () => {
  const [asked, cake] = ['“Is there anything he wants?” asked the doctor.', '“Cake,” said Ines.']
  const was = [['The old man lay on his back.', asked, cake], ['The kettle boiled.']]
  const now = [['The old man lay on his back.'], ['The kettle boiled.', asked, '“Cake,” Ines said.']]
  const { moved } = mergedBook({ was, his: now, hers: was })
  expect(moved.map(({ hers }) => hers)).toEqual([asked, cake])
})

test.each([
  [
    'begins a paragraph anew, and she puts one above',
    'She slept.|The tide went out.',
    'It grew dark. She slept.|The tide went out.',
    'Her hands were cold.|She slept.|The tide went out.',
    'Her hands were cold.|It grew dark. She slept.|The tide went out.',
  ],
  ['adds a like line above', 'So|No|A|No', 'So|No, no|No|A|No', 'So|Why|A|No', 'So|No, no|Why|A|No'],
  ['continues a line like the next', 'So.|No.|A|No.', 'So. No.|No.|A|No.', 'So.|No.|X|A|No.', 'So. No.|No.|X|A|No.'],
  ['changes a line that comes in elsewhere', 'A|No.|B', 'A|Why?|B', 'A|No.|X|B|No.', 'A|Why?|X|B|No.'],
  [
    'makes a paragraph of a cut word',
    'A|No. She ran home.',
    'A|No.|She ran home.',
    'A|She ran home.',
    'A|She ran home.',
  ],
  [
    'begins the next paragraph with a few cut words',
    'It rained on the boats. Nobody saw.|She slept.',
    'It rained on the boats.|Nobody saw. She slept.',
    'It rained on the boats.|She slept.',
    'It rained on the boats.|She slept.',
  ],
  [
    'cuts the same one of two',
    'She slept in the old boat. He ran home.|He ran home.',
    'She slept in the old boat.|He ran home.',
    'She slept in the old boat.|He ran home.',
    'She slept in the old boat.|He ran home.',
  ],
  ['changes one of two that a cut joins elsewhere', 'A|B|C|D|A|C', 'A|B|C|D|E|C', 'A|C|D|A|C|X', 'A|C|D|E|C|X'],
  [
    'changes what comes twice elsewhere',
    'A|B|C|Go home.|D',
    'A|B|C|Go on home.|D',
    'A|Go home.|B|C|D|Go home.',
    'A|Go on home.|B|C|D|Go home.',
  ],
  [
    'takes a sentence to the same place as he does, which he rewords',
    'It was late.|Tom nodded. She went home for the night.',
    'It was late. Tom nodded.|She went home for the night.',
    'It was late. Tom smiled.|She went home for the night.',
    'It was late. Tom smiled.|She went home for the night.',
  ],
  [
    'corrects the line above one that he repeats',
    'It rained, on the boats.|Lamps out!|Tom sang.|Lamps out!',
    'It rained on the boats.|Lamps out!|Tom sang.|Lamps out!',
    'It rained, on the boats.|Lamps out!|Lamps out!|Tom sang.|Lamps out!',
    'It rained on the boats.|Lamps out!|Lamps out!|Tom sang.|Lamps out!',
  ],
  [
    'takes elsewhere what stood before a sentence that he moves and rewords',
    'It rained all day. “Where is the lamp?” asked Tom.|“Not here.” Nell sat.|Ann never sang.',
    '“Where is the lamp?” asked Tom.|“Not here.” Nell sat.|It rained all day.|Ann never sang.',
    'It rained all day. “Where is the lamp?” asked Tom.|Ann sang.|“Not here.” Nell sat.',
    '“Where is the lamp?” asked Tom.|Ann sang.|“Not here.” Nell sat.|It rained all day.',
  ],
  [
    'parts one from the next, with which he moves it',
    'Nell sat on the quay.|No.|No. She went home for the night.|Tom sang all day.',
    'Nell sat on the quay.|No.|No.|She went home for the night.|Tom sang all day.',
    'Nell sat on the quay.|No. She went home for the night.|No.|Tom sang all day.',
    'Nell sat on the quay.|No.|She went home for the night.|No.|Tom sang all day.',
  ],
  [
    'joins two copies, of which he puts one before a sentence that she has changed',
    'So.|Lamps out.|Lamps out.|B|Lamps out.|Nell took the old boat down to the quay.',
    'So.|Lamps out. Lamps out.|B|Lamps out.|Nell took the boat to the quay.',
    'So.|Lamps out.|B|Lamps out. Nell took the old boat down to the quay.|Lamps out.',
    'So.|Lamps out.|B|Lamps out. Nell took the boat to the quay.|Lamps out.',
  ],
  [
    'adds a speech where he moves another of the same speaker',
    'Nell sat on the quay.|TOM. It rained on the boats.|ANN. So.|TOM. Nobody ever came.',
    'Nell sat on the quay.|TOM. Yes.|TOM. It rained on the boats.|ANN. So.|TOM. Nobody ever came.',
    'Nell sat on the quay.|TOM. Nobody ever came.|TOM. It rained on the boats.|ANN. So.',
    'Nell sat on the quay.|TOM. Nobody ever came.|TOM. Yes.|TOM. It rained on the boats.|ANN. So.',
  ],
  [
    'adds one where he does',
    'A|TOM. So?|B',
    'A|TOM. Yes.|TOM. So?|B',
    'A|TOM. No.|TOM. So?|B',
    'A|TOM. No.|TOM. Yes.|TOM. So?|B',
  ],
  ['begins the page with one, as he does', 'A|B', 'TOM. Yes.|A|B', 'TOM. No.|A|B', 'TOM. No.|TOM. Yes.|A|B'],
])(
  'of lines that are alike, the one is changed that the editor has changed, when the author %s',
  (_, was, other, now, both) => {
    const pageOf = (text: string) => [text.split('|')]
    expect(mergedBook({ was: pageOf(was), his: pageOf(now), hers: pageOf(other) }).pages).toEqual(pageOf(both))
  },
)

test('a sentence that she has not let him join to another stays when he goes on there', () => {
  const sent = [['Petra slept late. The wind turned at noon.', 'Nobody came down today.']]
  const was = [['The wind turned at noon.', 'Petra slept late nobody came down today.']]
  const his = [['The wind turned at noon.', 'Petra slept late nobody came down today. He ran.']]
  expect(mergedBook({ was, his, hers: sent }, { sent }).pages).toEqual([
    ['Petra slept late. He ran. The wind turned at noon.', 'Nobody came down today.'],
  ])
})

const [TIDE, BELL, NETS, RAIN, NEW] = [
  'The tide went out before noon.',
  'Somebody had rung the old bell.',
  'Petra mended her nets by the wall.',
  'It rained all night on the island.',
  'Nobody had asked the harbour master.',
]

test.each([
  ['cut the next one', [TIDE, BELL, RAIN]],
  ['put another in the place of the one before', [NEW, BELL, NETS, RAIN]],
  ['written one before it', [TIDE, NEW, BELL, NETS, RAIN]],
  ['joined it to the one before', [`${TIDE} ${BELL}`, NETS, RAIN]],
  ['put it elsewhere', [TIDE, NETS, RAIN, BELL]],
  ['corrected it', [TIDE, BELL.replace('old', 'great'), NETS, RAIN]],
  ['written on behind it', [TIDE, `${BELL} ${NEW}`, NETS, RAIN]],
])('what he had cut, and has put back where she has kept it, changes nothing when she has %s', (_, hers) => {
  const sent = [[TIDE, BELL, NETS, RAIN]]
  expect(mergedBook({ was: [[TIDE, NETS, RAIN]], his: sent, hers: [hers] }, { sent }).pages).toEqual([hers])
})

test('of two sentences that he exchanges between pages, which she has not let him, the one comes that he puts beside the other', () => {
  const texts = { was: [[TIDE], []], his: [[TIDE, BELL], []], hers: [[BELL], [TIDE]] }
  expect(mergedBook(texts, { sent: [[BELL], [TIDE]] }).pages).toEqual([[TIDE, BELL], []])
})

const LONG = 'The tide went out before noon and somebody had rung the old bell at the quay.'

test.each([
  [
    'lost, where he replaces what he had left of a sentence that she has kept',
    [NETS, LONG, RAIN],
    [NETS, 'Somebody had rung the old bell at the quay.', RAIN, TIDE],
    [NETS, NEW, RAIN, TIDE],
    [NETS, LONG, RAIN],
  ],
  [
    'brought back, where he joins what she has cut to a sentence that she has left',
    [NETS, BELL, RAIN],
    [NETS, BELL, RAIN],
    [NETS, 'It rained all night on the island, and somebody had rung the old bell.'],
    [NETS, RAIN],
  ],
])('when he returns his copy again, no words are %s', (_, sent, was, his, hers) => {
  const { pages, told } = mergedBook({ was: [was], his: [his], hers: [hers] }, { sent: [sent] })
  expect(pages).toEqual([hers])
  expect(told).toHaveLength(1)
})

test('a book of one paragraph, in which he has written a sentence behind each, takes no minutes', () => {
  const words = newWords('b')
  const sentence = () => `${capitalized(words(8).join(' '))}.`
  const was = Array.from({ length: 4000 }, sentence)
  const his = was.map((one) => `${one} ${sentence()}`).join(' ')
  const hers = was.join(' ')
  const start = performance.now()
  const { pages } = mergedBook({ was: [[hers]], his: [[his]], hers: [[hers.replace(' ', ' now ')]] })
  expect(performance.now() - start).toBeLessThan(5000)
  expect(pages).toEqual([[his.replace(' ', ' now ')]])
})
