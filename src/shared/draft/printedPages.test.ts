import { expect, test } from 'vitest'
import { layoutOf } from './layout'
import { printedLines } from './printedPages'

const STORY =
  'The tide came in over the flats, and nobody on the quay was there to see it turn. Not again, she thought, and went to look for the boat herself, alone.'
const VERSE =
  'The tide came in, the tide went out,\nAnd nobody was there to see.\nShe sang of what it was about\nAnd who had sent it out to sea.'

/** A poem in small letters, without stops. */
const poem = (at: number) =>
  VERSE.toLowerCase().replace(/came|\bsea\./g, (word) => `${word.slice(0, 3)} ${'on '.repeat(at)}`)
const LONG = `${STORY} `.repeat(9)
const POEM = 'The tide came in,\nthe tide went out,\nand nobody saw it.'
const range = (count: number) => Array.from({ length: count }, (_, at) => at + 1)

/** Pages of a wrapped story, each under its title. The last one of a chapter is short. */
function chapter(title: string, paragraphs: number): string[] {
  const lines = `${STORY} `.repeat(3 * paragraphs).replace(/(?=.{61})(.{1,60}) /g, '$1\n')
  return `${title}\n${lines}`.match(/(.+\n?){1,20}/g)?.map((page) => page.trimEnd()) ?? []
}

const CHAPTERS = [chapter('The Quay', 7), chapter('Low Water', 6), chapter('Chapter 3: Ebb', 8)]
const printed = (head: (page: number, name: string, isFirst: boolean) => string, foot = (_: number) => '') => {
  const names = ['THE QUAY', 'LOW WATER', 'EBB']
  const pages = CHAPTERS.flatMap((texts, at) =>
    texts.map((text, n) => ({ text, name: names[at] ?? '', isFirst: n === 0 })),
  )
  return pages.map(({ text, name, isFirst }, at) => `${head(at + 7, name, isFirst)}${text}${foot(at + 7)}`)
}
const PAGES = CHAPTERS.flat().length

test.each<readonly [string, string[], string[]]>([
  [
    'a number and the names of author and book',
    printed((page) => `${page % 2 ? `TIDES ${page}` : `${page} ANN LEE`}\n\n`),
    range(PAGES).map((at) => (at % 2 ? `TIDES ${at + 6}` : `${at + 6} ANN LEE`)),
  ],
  [
    'the name of each chapter, but not its title',
    printed(
      (_, name, isFirst) => (isFirst ? '' : `${name}\n`),
      (page) => `\n\n${page}`,
    ),
    CHAPTERS.flatMap((texts, at) => texts.slice(1).map(() => ['THE QUAY', 'LOW WATER', 'EBB'][at] ?? '')).concat(
      range(PAGES).map((at) => `${at + 6}`),
    ),
  ],
  [
    'the name of the book where a chapter’s first page is short and ends with a sentence',
    range(6).flatMap((n) => {
      const [first = '', second = '', third = ''] = chapter(`Chapter ${n}`, 7)
      const opening = first.split('\n').slice(0, 9).join('\n')
      return [n === 4 ? `${opening} alone.` : opening, `TIDES\n${second}`, third, '']
    }),
    range(6).map(() => 'TIDES'),
  ],
  ['nothing on pages that have nothing', printed(() => ''), []],
  ['no numbers of poems with a page each', range(12).map((n) => `${n}\n\n${POEM}`), []],
  [
    'the numbers below such poems',
    range(12).map((n) => `${n}\n\n${POEM}\n\n${n + 4}`),
    range(12).map((n) => `${n + 4}`),
  ],
  ['no refrain below poems', range(9).map((n) => `Tide ${n}\n\n${POEM}\nThe tide goes out again`), []],
  ['no days of a diary', range(15).map((n) => `Day ${n}\n\n${chapter('Rain', 1).join('\n')}`), []],
  ['no titles that come again, as those of narrators', range(8).flatMap((n) => chapter(n % 2 ? 'Ann' : 'Tom', 2)), []],
  [
    'no refrain in the story',
    range(9).map((n) => `${'Storm '.repeat(n)}\nOut it goes\n${STORY}\nOut it goes\n${STORY}\nOut it goes`),
    [],
  ],
])('printed on the pages of a PDF: %s', (_, pages, found) => {
  const lines = pages.join('\n\f').split('\n')
  const positions = [...printedLines(lines, layoutOf(lines))]
  expect(positions.map((at) => lines[at]?.trim()).sort()).toEqual([...found].sort())
})

test.each([
  ['numbers in mid-sentence', `It ran\n\n41\n\non.\n\n42\n\nNew.\n\nThe Tide 43\n\nMAY 3\n\nROOM 237`, ['41', '42']],
  ['the sections of a story, of which the first has no number', [2, 3, 4].map((n) => `${LONG}\n${n}`).join('\n'), []],
  ['chapters below a title page, in letters without capitals', 'הנמל\n\n1\n\nאיש לא ענה.\n\n2\n\nהיא ירדה.', []],
  ['chapters', [1, 2, 3].map((number) => `${number}\n${LONG.repeat(3 * number)}`).join('\n'), []],
  [
    'chapters as short as pages',
    [1, 2, 3, 4, 5].map((number) => `${number}\n${LONG}${STORY.repeat(number % 2 ? 3 : 0)}`).join('\n'),
    [],
  ],
  ['days, and a countdown', 'DAY 1\nIt rained.\nDAY 2\nIt did not.\nDAY 3\nThree.\n3\n2\n1\nShe ran.', []],
  [
    'poems in small letters that count',
    [1, 2, 3, 4, 5]
      .map(
        (n) => `Low Light\n\nlow light ${n}\nover the sill, and the cat\nasleep\n\nwe count the ${n} stairs\nthe keys`,
      )
      .join('\n\n'),
    [],
  ],
  [
    'chapters of which one ends in mid-sentence',
    range(12)
      .map((n) => `${n}\n\n${n === 3 ? 'went home. ' : ''}${LONG}\n\n${LONG}${n === 2 ? 'and she' : ''}`)
      .join('\n\n'),
    [],
  ],
  [
    'numbered chapters',
    Array.from({ length: 20 }, (_, at) => {
      const story = `${at % 5 ? '' : `${at / 5 + 1}\n\n`}${LONG}`
      return at % 3 ? `${story}\n\n${at + 9}` : `${story}and she\n\n${at + 9}\n\nwent home.`
    }).join('\n\n'),
    Array.from({ length: 20 }, (_, at) => `${at + 9}`),
  ],
  ['two days', 'DAY 3\n\nno wind\n\nDAY 4\n\nno wind either', []],
  ['a short log', [1, 2, 3, 4, 5].map((n) => `Day ${n}\n\nwind from the west, ${n + 3} miles made`).join('\n\n'), []],
  [
    'chapters of a novel without capitals and stops',
    [1, 2, 3, 4, 5].map((n) => `${n}\n\n${`${STORY.slice(0, -1).toLowerCase()}\n\n`.repeat(12 + n)}`).join(''),
    [],
  ],
  [
    'numbers beside a line that also comes elsewhere',
    [1, 2, 3]
      .map(
        (n) => `O the water is wide\n\n${LONG}\n\n${LONG}and she\n\nO the water is wide\n\n${n}\n\nwent home.\n\nOn.`,
      )
      .join('\n\n'),
    ['1', '2', '3'],
  ],
  [
    'the days of a diary',
    range(12)
      .map((n) => `${LONG}\n\n${n} May\n\n${LONG}\n\n${LONG}and she\n\n${n + 2}\n\nwent home.`)
      .join('\n\n'),
    range(12).map((n) => `${n + 2}`),
  ],
  [
    'numbers, one below a line that also ends a page chapters later',
    range(12)
      .map((n) =>
        n % 7 === 2
          ? `${LONG}\n\nWith a kiss,\n\nYour loving\n\n${n}\n\nMina.`
          : `${LONG}and she\n\n${n}\n\nwent home.`,
      )
      .join('\n\n'),
    range(12).map((n) => `${n}`),
  ],
  ['short numbered poems', Array.from({ length: 9 }, (_, at) => `${at + 1}\n${poem(at)}`).join('\n'), []],
  [
    'scenes of one length',
    ['ACT I', 'ACT II', 'ACT III'].flatMap((act) => [act, 'SCENE 1', LONG, 'SCENE 2', LONG]).join('\n'),
    [],
  ],
  [
    'days of one length below an introduction',
    [LONG, ...Array.from({ length: 12 }, (_, at) => `${at + 1}\n${LONG}`)].join('\n'),
    [],
  ],
  [
    'numbers below a running head',
    [1, 2, 3].map((number) => `${LONG}and she\n\nLee / The Tides\n\nPage ${number} of 3\n\nwent home.`).join('\n\n'),
    [1, 2, 3].flatMap((number) => ['Lee / The Tides', `Page ${number} of 3`]),
  ],
])('printed among the lines of any other text: %s', (_, text, numbers) => {
  const lines = text.split('\n')
  const positions = [...printedLines(lines, layoutOf(lines))].sort((a, b) => a - b)
  expect(positions.map((at) => lines[at])).toEqual(numbers)
})
