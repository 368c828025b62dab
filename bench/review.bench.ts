// Making a review of an edited book, and writing on a page that is full of suggestions, in a real window.
import { join } from 'node:path'
import { buildSync } from 'esbuild'
import { expect, test } from 'vitest'
import { pageEditsFromCopy } from '../src/shared/reviews/fromCopy/pageEdits'
import { buildWithPage } from '../test/support/builtApp'
import { launchApp } from '../test/support/launchApp'
import { tempBook } from '../test/support/tempBook'
import { tempFolder } from '../test/support/tempFolder'
import { compare } from './ratio'
import { launchBareKit, timeKeys } from './typing'

/**
 * `parse` only reads every page of both copies, which makes it the yardstick for `review`. Both
 * take the same two records of pages, so `time` can call either by name.
 */
const ENGINE = `
  import { parsePageText } from '../src/renderer/editor/formats/pageText'
  import { schemaFor } from '../src/renderer/editor/model/schema'
  import { reviewFromEditedCopy } from '../src/renderer/editor/review/fromCopy/editedCopy'
  window.parse = (base, now) => {
    for (const text of [base, now].flatMap(Object.values)) parsePageText(text, 'markdown', schemaFor('markdown'))
  }
  window.review = (base, now) => reviewFromEditedCopy({ format: 'markdown', chapters: [], notes: [], base, now })`

type Pages = Record<string, string>
type Page = Record<'parse' | 'review', (base: Pages, now: Pages) => unknown>

async function launchEngine() {
  const stdin = { contents: ENGINE, resolveDir: import.meta.dirname }
  // `write: false` keeps the outputs in memory, so `out` is only a name in their paths. The first
  // output is the script that the page runs.
  const [script] = buildSync({ stdin, bundle: true, minify: true, write: false, outdir: 'out' }).outputFiles
  const { page } = await launchApp({ outFolder: buildWithPage('<!doctype html><meta charset="utf-8">') })
  await page.evaluate(script!.text)
  return page
}

const WORDS =
  `the a she he sea boat rain door lamp ran saw took old cold slowly never it’s home night bread tide bell rope quay
  and of had was with from *second* light church tower white house mud channel knot father window`.split(/\s+/)

/** Of every 20 changes one is a cut, one an addition and one a split. The rest change a word. */
function books(chapters: number, paragraphs: number, length: number, isChanged: (index: number) => boolean) {
  // A multiplicative generator that starts at 1 in each call, so equal arguments give equal books.
  // The modulus is prime, so the seed doesn't fall to 0 and stick there, and the product stays far
  // below 2^53, where numbers would lose precision.
  let seed = 1
  const word = () => {
    seed = (seed * 48271) % 0x7fffffff
    return WORDS[seed % WORDS.length]!
  }
  const prose = () => Array.from({ length }, word)
  const [base, now]: [Pages, Pages] = [{}, {}]
  let changes = 0
  for (let chapter = 0; chapter < chapters; chapter++) {
    const before = Array.from({ length: paragraphs }, prose)
    // Each paragraph becomes a list of none, one or two, which `flatMap` joins. The copy `before`
    // stays as it was, because `slice` and `with` return new arrays.
    const after = before.flatMap((words, index) => {
      if (!isChanged(index)) return [words]
      // The count runs on across chapters, so the mix stays the same however the book is divided.
      // Kind 0 cuts the paragraph, 7 adds one after it and 14 splits it after nine words, for
      // which it needs more than nine. The others replace the word at `kind % length`: kind 19
      // changes the word at index 19 of 25.
      const kind = changes++ % 20
      if (kind === 0) return []
      if (kind === 7) return [words, prose()]
      return kind === 14 ? [words.slice(0, 9), words.slice(9)] : [words.with(kind % length, 'harbour')]
    })
    // The line break after each full stop and the one from `join` make a blank line together,
    // which is what parts two paragraphs in Markdown.
    const text = (page: string[][]) => page.map((words) => `${words.join(' ')}.\n`).join('\n')
    base[`Chapters/${chapter}.md`] = text(before)
    now[`Chapters/${chapter}.md`] = text(after)
  }
  return [base, now] as const
}

test('a review of an edited copy', async () => {
  const page = await launchEngine()
  const time = (what: keyof Page, copies: readonly [Pages, Pages]) =>
    page.evaluate(
      ([what, [base, now]]) => {
        const start = performance.now()
        ;(window as unknown as Page)[what](base, now)
        return performance.now() - start
      },
      [what, copies] as const,
    )
  for (const chapters of [40, 1]) {
    // 4,000 paragraphs of 25 words make 100,000 words. Every second paragraph is changed, which
    // gives the 2,000 changes: 50 in each of 40 chapters, or all of them on one page.
    const copies = books(chapters, 4000 / chapters, 25, (index) => index % 2 === 1)
    await compare(`a review of 100,000 words with 2,000 changes, ${chapters > 1 ? 'in chapters' : 'on one page'}`, {
      ours: () => time('review', copies),
      yardstick: () => time('parse', copies),
      limit: 2.9,
      rounds: 15,
    })
  }
})

test('typing among suggestions', async () => {
  // The keys go into the first paragraph, which has no suggestion, so that all of the others move.
  const [base, now] = books(1, 502, 20, (index) => index > 1).map((pages) => Object.values(pages)[0]!)
  // Blank lines drop out and the asterisks go, so the edits are worked out on the words as they
  // read, without their Markdown.
  const paragraphsOf = (page = '') =>
    page.split('\n').flatMap((line) => (line ? { text: line.replaceAll('*', '') } : []))
  const { edits } = pageEditsFromCopy('Tide', paragraphsOf(base), paragraphsOf(now))
  const review = tempFolder({ 'Tide.kvreview': JSON.stringify({ format: 1, editor: 'Edith', edits }) })
  const bare = await launchBareKit()
  await bare.page.evaluate((text) => (window as { openText?(text: string): void }).openText?.(text), base!)
  const ours = await launchApp({ book: (await tempBook({ 'Chapters/Tide.md': base! })).root })
  // This is the last paragraph but one, so nearly the whole page has been drawn before the review
  // is opened on it.
  await ours.page.locator('.ProseMirror > p').nth(500).waitFor()
  await ours.chooseMenu('Editing', 'Open an Editor’s Review…')
  await ours.answerFileDialog(join(review, 'Tide.kvreview'))
  // Without this wait the first rounds could time keys on a page where the suggestions are still
  // to come.
  await expect.poll(() => ours.page.locator('.sugg-actions').count(), { timeout: 20_000 }).toBeGreaterThan(480)
  await compare('a key in 10,000 words with 500 suggestions', {
    ours: () => timeKeys(ours, 0),
    yardstick: () => timeKeys(bare, 0),
    limit: 1.35,
  })
})
