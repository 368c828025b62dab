// Making a review of an edited book, and writing on a page that is full of suggestions, in a real window.
import { buildSync } from 'esbuild'
import { expect, test } from 'vitest'
import { buildWithPage } from '../test/support/builtApp'
import { type App, launchApp } from '../test/support/launchApp'
import { compare } from './ratio'
import { launchBareKit, timeKeys } from './typing'

const OURS = `
  import '../src/renderer/design/styles/page.css'
  import { parsePageText, replaceEditorText } from '../src/renderer/editor/formats/pageText'
  import { makePageEditor } from '../src/renderer/editor/makePageEditor'
  import { schemaFor } from '../src/renderer/editor/model/schema'
  import { reviewFromEditedCopy } from '../src/renderer/editor/review/editedCopy'
  import { placeOnOpenPage } from '../src/renderer/editor/review/placing'
  window.parse = (base, now) => {
    for (const text of [base, now].flatMap(Object.values)) parsePageText(text, 'markdown', schemaFor('markdown'))
  }
  window.review = (base, now) => reviewFromEditedCopy({ format: 'markdown', chapters: [], notes: [], base, now }).edits
  window.suggest = (base, now) => {
    const editor = makePageEditor({ format: 'markdown' })
    document.querySelector('.paper').append(editor.view.dom)
    editor.setEditable(true)
    replaceEditorText(editor, Object.values(base)[0], 'markdown')
    placeOnOpenPage(editor, review(base, now).map((edit, id) => ({ ...edit, id: String(id), by: 'Edith' })))
  }`

type Pages = Record<string, string>
type Page = Record<'parse' | 'review' | 'suggest', (base: Pages, now: Pages) => unknown[] | undefined>

async function launchOurs(): Promise<App> {
  const stdin = { contents: OURS, resolveDir: import.meta.dirname }
  const [script, style] = buildSync({ stdin, bundle: true, minify: true, write: false, outdir: 'out' }).outputFiles
  const html = `<!doctype html><meta charset="utf-8"><style>${style!.text}</style><div class="paper" style="width: 4.5in">`
  const app = await launchApp({ outFolder: buildWithPage(html) })
  await app.page.evaluate(script!.text)
  return app
}

const WORDS =
  `the a she he sea boat rain door lamp ran saw took old cold slowly never it’s home night bread tide bell rope quay
  and of had was with from *second* light church tower white house mud channel knot father window`.split(/\s+/)

/** Of every 20 changes one is a cut, one an addition and one a split. The rest change a word. */
function books(chapters: number, paragraphs: number, length: number, isChanged: (index: number) => boolean) {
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
    const after = before.flatMap((words, index) => {
      if (!isChanged(index)) return [words]
      const kind = changes++ % 20
      if (kind === 0) return []
      if (kind === 7) return [words, prose()]
      return kind === 14 ? [words.slice(0, 9), words.slice(9)] : [words.with(kind % length, 'harbour')]
    })
    const text = (page: string[][]) => page.map((words) => `${words.join(' ')}.\n`).join('\n')
    base[`Chapters/${chapter}.md`] = text(before)
    now[`Chapters/${chapter}.md`] = text(after)
  }
  return [base, now] as const
}

test('a review of an edited copy', async () => {
  const { page } = await launchOurs()
  const time = (what: keyof Page, copies: readonly [Pages, Pages]) =>
    page.evaluate(
      ([what, [base, now]]) => {
        const start = performance.now()
        ;(window as unknown as Page)[what](base, now)
        return performance.now() - start
      },
      [what, copies] as const,
    )
  const copies = books(40, 100, 25, (index) => index % 2 === 1)
  await compare('a review of 100,000 words with 2,000 changes', {
    ours: () => time('review', copies),
    yardstick: () => time('parse', copies),
    limit: 3,
    rounds: 15,
  })
})

test('typing among suggestions', async () => {
  const bare = await launchBareKit()
  const ours = await launchOurs()
  // The keys go into the first paragraph, which has no suggestion, so that all of the others move.
  const [base, now] = books(1, 502, 20, (index) => index > 1)
  await bare.page.evaluate(
    (text) => (window as { openText?(text: string): void }).openText?.(text),
    Object.values(base)[0]!,
  )
  await ours.page.evaluate(([base, now]) => (window as unknown as Page).suggest(base, now), [base, now] as const)
  expect(await ours.page.locator('.sugg-actions').count()).toBeGreaterThan(480)
  await compare('a key in 10,000 words with 500 suggestions', {
    ours: () => timeKeys(ours, 0),
    yardstick: () => timeKeys(bare, 0),
    limit: 1.5,
  })
})
