import { expect, test } from 'vitest'
import type { BookFormat } from '../../shared/book/formats'
import { cleanDocxBook } from '../../shared/word/docxBook'
import { parsePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { wordBlocksFromPage } from './wordBlocks'

/** Each block as its settings and its runs, and each run as its flags and its text. */
function blocksOf(text: string, format: BookFormat): string[] {
  const doc = parsePageText(text, format, schemaFor(format))
  return wordBlocksFromPage(doc, () => 'Ada').map(({ runs, pageBreakBefore, ...layout }) => {
    const shown = runs.map(({ text, ...flags }) => [...Object.keys(flags), text].join(':'))
    return `${pageBreakBefore ? '^' : ''}${Object.values(layout).join(' ')} ${shown.join('|')}`
  })
}

const CENTRED = '<p style="text-align: center">a</p>'

test.each<[string, string[], BookFormat?]>([
  ['# a\n\n## b\n\n##### c', ['h1 a', 'h2 b', 'h3 c']],
  ['***a***<u>b</u>~~c~~  \n**{{author}}**', ['normal b:i:a|u:b|s:c|br:|b:Ada']],
  ['x<sup>2</sup>, H<sub>2</sub>O', ['normal x|sup:2|, H|sub:2|O']],
  ['3. a\n   - b\n4. c', ['list 3. |a', 'list • |b', 'list 4. |c']],
  ['1. a\n\n   b\n2. ![](c.png)\n3. d', ['list 1. |a', 'list b', 'center i:[Picture]', 'list 3. |d']],
  ['  2) a\n* b', ['list 2) |a', 'list • |b'], 'classic'],
  [`${CENTRED}\n\n> ${CENTRED}\n\n<p style="text-align: right">b</p>`, ['center a', 'quote a', 'normal right b']],
  [
    'a<!-- hidden -->\n\n<!-- NOTE: private -->\n\n<!-- PAGEBREAK -->\n\nb\n\n<!-- PAGEBREAK -->',
    ['normal a', '^normal b'],
  ],
  ['![ boat ](a.png)\n\na ![](b.png)', ['center i:[Picture: boat]', 'normal a ', 'center i:[Picture]']],
  ['<!-- ILLUS: a.png | one // two -->\n\n---', ['center i:[Picture: one two]', 'center * * *']],
  ['_'.repeat(47), [`normal ${'_'.repeat(32)}`]],
  ['```\na\nb\n```', ['normal a|br:|b']],
  ['| a | **b** |\n|---|---|\n| c | {{author}} |', ['normal a    b', 'normal c    Ada']],
  ['| a | **b** |\n|---|---|\n| c | d |', ['normal a    b', 'normal c    d'], 'classic'],
])('%j', (text, blocks, format = 'markdown') => {
  expect(blocksOf(text, format)).toEqual(blocks)
})

test('a chapter that is one long paragraph goes out to its last word', () => {
  const text = `${'On 😀 '.repeat(30_000)}end.`
  const blocks = wordBlocksFromPage(parsePageText(text, 'markdown', schemaFor('markdown')), () => '')
  const [written] = cleanDocxBook({ pages: [{ blocks }] }).pages[0]!.blocks
  expect(written!.runs.map((run) => run.text).join('') === text).toBe(true)
})
