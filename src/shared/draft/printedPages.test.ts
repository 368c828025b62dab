import { expect, test } from 'vitest'
import { layoutOf } from './layout'
import { printedLines } from './printedPages'

const STORY =
  'The tide came in over the flats, and nobody on the quay was there to see it turn. Not again, she thought, and went to look for the boat herself, alone.'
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
