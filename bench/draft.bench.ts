import { execFileSync, spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { test } from 'vitest'
import { convertDocx, removeConversion } from '../src/core/draft/convertDocx'
import { docx, heading, paragraph, run } from '../test/support/docx'
import { tempFolder } from '../test/support/tempFolder'
import { compare } from './ratio'

const hasPandoc = !spawnSync('pandoc', ['--version']).error

const FONT = '<w:rFonts w:ascii="Georgia" w:hAnsi="Georgia"/><w:sz w:val="24"/><w:lang w:val="en-GB"/>'
const SENTENCE = 'The tide came in over the flats, and nobody on the quay was there to see it turn. '
/** Fifty words in five runs: Word cuts a paragraph up wherever it was edited. */
const PARAGRAPH = paragraph(
  run(SENTENCE, FONT) +
    run('“Not again,” ', FONT) +
    run('she thought', `${FONT}<w:i/>`) +
    run(', and went to look for the boat herself, alone. ', FONT) +
    run(`${SENTENCE}Late.`, FONT),
  '<w:spacing w:after="0" w:line="480"/><w:ind w:firstLine="720"/>',
)

/** Chapters of 2,500 words. */
async function novel(words: number): Promise<string> {
  const chapters = Array.from({ length: words / 2500 }, (_, n) => heading(`Tide ${n + 1}`) + PARAGRAPH.repeat(50))
  return join(tempFolder({ 'novel.docx': await docx(chapters) }), 'novel.docx')
}

async function convert(file: string): Promise<number> {
  const start = performance.now()
  const { folder } = await convertDocx([file])
  const time = performance.now() - start
  await removeConversion(folder)
  return time
}

test.runIf(hasPandoc)('a Word file of 100,000 words', async () => {
  const file = await novel(100_000)
  await compare('a .docx of 100,000 words to Markdown chapters, against pandoc', {
    ours: () => convert(file),
    yardstick: () => execFileSync('pandoc', [file, '-o', `${file}.md`]),
    limit: 0.25,
    rounds: 5,
  })
})

test('four times the words', async () => {
  const [small, large] = [await novel(100_000), await novel(400_000)]
  await compare('a .docx of 400,000 words, against one of 100,000', {
    ours: () => convert(large),
    yardstick: () => convert(small),
    limit: 5,
  })
})
