// Choosing a theme in the right pane, beside swapping the same stylesheet on a page that holds nothing else.
import { expect, test } from 'vitest'
import { fiction } from '../src/shared/bookStyle/themes/fiction'
import type { Theme } from '../src/shared/bookStyle/themes/theme'
import { thriller } from '../src/shared/bookStyle/themes/thriller'
import { BASE_CSS } from '../src/shared/bookStyleCss/baseCss'
import { bookStyleCss } from '../src/shared/bookStyleCss/bookStyleCss'
import { buildWithPage } from '../test/support/builtApp'
import { type App, launchApp } from '../test/support/launchApp'
import { tempBook } from '../test/support/tempBook'
import { compare } from './ratio'

/**
 * The sentence has 20 words, so five of them make a paragraph of 100 words, and the 100 paragraphs
 * of the test make its 10,000.
 */
const PARAGRAPH =
  'By the time the second bell went, the tide had already decided, and it filled the channel without any fuss. '.repeat(
    5,
  )

/**
 * Takes the theme's first look and nests the base and book rules inside `main`, so that on the
 * bare page they reach the text and nothing else. The app is handed this CSS too, but does not use
 * it, because there a tile is found to click.
 */
function cssOf({ looks }: Theme): string {
  const { fontFamily, fontSize, style } = looks[0]!
  return `main { font: ${fontSize}/1.35 ${fontFamily}; text-align: justify;\n${BASE_CSS}${bookStyleCss(style, 'screen')} }`
}

/** From the click on a theme, or the swap of the stylesheet, to the end of the first frame that shows the new font. */
function timeRestyling({ page }: App, theme: Theme): Promise<number> {
  // The callback runs in the page, so it can use nothing from this module. The label and the
  // finished CSS go in as arguments.
  return page.evaluate(
    async ([label, css]) => {
      const tile = document.querySelector<HTMLElement>(`[role="radio"][aria-label="${label}"]`)
      const font = () => getComputedStyle(document.querySelector('.ProseMirror > p, main > p')!).font
      const frame = () => new Promise(requestAnimationFrame)
      const before = font()
      // A frame callback runs before its frame is painted, and the task posted from it runs
      // afterwards. Starting the clock here keeps work left over from earlier out of the
      // measurement.
      await frame().then(() => scheduler.postTask(() => {}))
      const start = performance.now()
      if (tile) tile.click()
      else document.querySelector('style')!.textContent = css
      // Reading the computed font makes the browser bring its styles up to date. The loop ends
      // only when the font differs from before, so a theme with the font already shown would keep
      // it running forever.
      do await frame()
      while (font() === before)
      await scheduler.postTask(() => {})
      return performance.now() - start
    },
    [theme.label, cssOf(theme)] as const,
  )
}

test('a theme for a page of 10,000 words', async () => {
  const book = await tempBook({ 'Chapters/Tides.md': `# Tides\n\n${`${PARAGRAPH.trim()}\n\n`.repeat(100)}` })
  const app = await launchApp({ book: book.root })
  await app.page.locator('.ProseMirror > p').nth(99).waitFor()
  await app.chooseMenu('File', 'Book Settings…')
  await app.page.getByRole('radio', { name: fiction.label, exact: true }).waitFor()
  const bare = await launchApp({
    outFolder: buildWithPage(
      `<!doctype html><link rel="stylesheet" href="/fonts/fonts.css"><style></style>
      <main style="width: 4.5in; margin: auto"><h1>Tides</h1>${`<p>${PARAGRAPH}</p>`.repeat(100)}</main>`,
    ),
  })

  async function thereAndBack(window: App): Promise<number> {
    let sum = 0
    // Ending on fiction makes thriller a change of font again in the next round, which the loop in
    // `timeRestyling` depends on.
    for (const theme of [thriller, fiction]) {
      sum += await timeRestyling(window, theme)
      // The page does not wait for the save, which must not run into the next measurement.
      if (window === app)
        await expect.poll(book.stored, { timeout: 10_000 }).toMatchObject({ style: { theme: theme.id } })
    }
    return sum / 2
  }
  await compare('from a click on a theme to the restyled page, against swapping its stylesheet on a bare page', {
    ours: () => thereAndBack(app),
    yardstick: () => thereAndBack(bare),
    limit: 2,
  })
})
