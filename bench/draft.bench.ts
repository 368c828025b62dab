/*
 * Measures the import of manuscripts in two respects: how fast a Word file becomes chapters, and
 * how long the main thread is held while drafts are inspected, previewed, made into books and
 * cleaned up. Speed is compared with pandoc and with a file a quarter of the size. For the thread,
 * a timer runs beside each step and the longest gap between its ticks is reported against 100 ms.
 * The steps on a draft build on each other, so each needs the results of those before it.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { convertDocx, removeConversion } from '../src/core/draft/convertDocx'
import { EMPTY_META } from '../src/shared/book/details/details'
import { CLEANUP_RULES } from '../src/shared/draft/cleanupRules'
import { ALL_FIXES, fixesAsked, fixesOffer } from '../src/shared/draft/fixesOffer'
import { defaultPlan } from '../src/shared/draft/importPlan'
import { docx, heading, paragraph, run } from '../test/support/docx'
import { hostWithWorkers } from '../test/support/hostWithWorkers'
import { tempFolder } from '../test/support/tempFolder'
import { hasPandoc } from './pandoc'
import { compare, report } from './ratio'

/**
 * Every run carries its own font, size and language, so the converter has much more XML to read
 * than text.
 */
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
  // Fifty paragraphs of fifty words make a chapter, so 100,000 words give 40 chapters. The number
  // of words should be a multiple of 2,500.
  const chapters = Array.from({ length: words / 2500 }, (_, n) => heading(`Tide ${n + 1}`) + PARAGRAPH.repeat(50))
  return join(tempFolder({ 'novel.docx': await docx(chapters) }), 'novel.docx')
}

async function convert(file: string): Promise<number> {
  const start = performance.now()
  const { folder } = await convertDocx([file])
  // Taken before the clean-up, so removing the converted folder is not part of the result.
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
  // Work that grows in step with the length gives a ratio near 4. Work that grows with its square
  // would give 16 and break the limit of 5.
  await compare('a .docx of 400,000 words, against one of 100,000', {
    ours: () => convert(large),
    yardstick: () => convert(small),
    limit: 5,
  })
})

/**
 * The first number in this file is the nanoseconds the thread has spent running. `parseInt` stops
 * at the space after it, and the division makes it milliseconds.
 */
const THREAD_TIMES = '/proc/thread-self/schedstat'
/** This thread's time on a processor, which a busy machine does not stretch. Only Linux tells it. */
const threadTime = existsSync(THREAD_TIMES)
  ? () => Number.parseInt(readFileSync(THREAD_TIMES, 'utf8'), 10) / 1e6
  : () => performance.now()

/** Reports how long a save could have had to wait during `work`. */
async function watched<T>(name: string, work: () => Promise<T>): Promise<T> {
  let last = threadTime()
  let longest = 0
  // A timer cannot fire while the thread is busy, so a long gap between two ticks is a stretch in
  // which nothing else could run. With ticks at 10, 11 and 151 ms, the longest is 140, over the
  // limit of 100.
  function tick() {
    const now = threadTime()
    longest = Math.max(longest, now - last)
    last = now
  }
  const timer = setInterval(tick, 1)
  // The timer is stopped even if the work fails. The error then goes on to the caller and nothing
  // is reported.
  const result = await work().finally(() => clearInterval(timer))
  // A block at the very end of the work may leave the timer no chance to fire, so this last tick
  // counts it.
  tick()
  report(`the main thread's longest block, ${name}, against a tenth of a second`, longest, 100, 1)
  return result
}

/** A million words, as scanned: with broken lines, straight quotes and page numbers. */
function scannedNovel(): string {
  // The paragraph has 50 words again. Five make a page of 250, a hundred pages a chapter of
  // 25,000, and forty chapters the million.
  const paragraph = `${SENTENCE}"Not again," she thought -- and went\nto look for the boat herself, alone. ${SENTENCE}Late.\n\n`
  const page = (n: number) => `${paragraph.repeat(5)}${n}\n\n`
  // Page numbers run on through the whole book: the second chapter begins at page 101 and the last
  // ends at 4000.
  const pages = (chapter: number) => Array.from({ length: 100 }, (_, n) => page(chapter * 100 + n + 1)).join('')
  return Array.from({ length: 40 }, (_, n) => `Chapter ${n + 1}\n\n${pages(n)}`).join('')
}

const textFile = async () => join(tempFolder({ 'novel.txt': scannedNovel() }), 'novel.txt')

test.for([
  ['a text file of a million words', textFile],
  ['a .docx of a million words', () => novel(1_000_000)],
] as const)('%s holds up no save', async ([name, make]) => {
  const { api, shell } = await hostWithWorkers()
  // The path is queued before `chooseDraft` is called, since that call takes no path itself.
  shell.openAnswers.push([await make()])
  const draft = (await watched(`inspecting ${name}`, api.chooseDraft))!
  const plan = defaultPlan(draft.groups)
  const fixes = fixesAsked(draft, fixesOffer(draft, plan), ALL_FIXES)
  const file = draft.files[0]!
  // `file` and `fixes` come from the inspected draft and its plan, so the inspection has to be
  // finished first.
  await watched('previewing it', () => api.importPreview(file, fixes, true, [], 'notes'))
  await watched('finding its chapters', () => api.importFindChapters(file, ['Chapter 1', 'Chapter 2']))
  const parent = await api.defaultBookLocation()
  await watched('creating its book', () => api.createBookIn(parent, 'Tides', EMPTY_META, [], draft, null, fixes, plan))
})

test('the largest Word file that is accepted holds up no save', async () => {
  const { api, shell } = await hostWithWorkers()
  // Counts the bytes of a chapter's paragraphs and rounds down, which keeps their XML within 199
  // million bytes. `novel` divides by 2,500 again, so it writes exactly this many chapters, with
  // the headings on top.
  const chapters = Math.floor(199e6 / Buffer.byteLength(PARAGRAPH.repeat(50)))
  shell.openAnswers.push([await novel(2500 * chapters)])
  await watched('inspecting a .docx of 200 MB of XML', api.chooseDraft)
})

test('a page of a million words holds up no save', async () => {
  const { api, shell } = await hostWithWorkers()
  const parent = await api.defaultBookLocation()
  shell.openAnswers.push([await textFile()])
  const { folder } = await api.createBookIn(parent, 'Tides', EMPTY_META, [], await api.chooseDraft(), null, null, null)
  const rules = CLEANUP_RULES.map(({ id }) => id)
  await watched('scanning a page of a million words', api.prepareScan)
  // Asks for every clean-up rule at once, the most work that this step can be given.
  await watched('preparing it', () => api.forBook(folder).prepareApply(rules))

  const loose = tempFolder({ 'novel.md': scannedNovel() })
  // This time the answer is a folder and not a file, because the book is set up where its pages
  // already lie.
  shell.openAnswers.push([loose])
  const draft = (await api.chooseDraft())!
  const fixes = fixesAsked(draft, fixesOffer(draft, null), ALL_FIXES)
  await watched('setting it up in place', () => api.setUpBookInPlace(loose, EMPTY_META, [], null, null, fixes, null))
})
