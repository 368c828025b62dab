import { statSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { OUT_FOLDER } from '../test/support/builtApp'
import { launchApp } from '../test/support/launchApp'
import { tempBook } from '../test/support/tempBook'
import { report } from './ratio'

/** What the window loaded when it had only the editor and a list of pages. */
const BARE_WINDOW_KB = 949

test('scripts at the start', async () => {
  const book = await tempBook({ 'Chapters/One.md': 'The tide came in.\n' })
  const { page } = await launchApp({ book: book.root })
  await page.getByText('The tide came in.').waitFor()
  // Asked of the running page, so that a lazy module that loads at once counts too.
  const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  const scripts = new Set(loaded.map((url) => new URL(url).pathname).filter((path) => /\.m?js$/.test(path)))
  const bytes = [...scripts].reduce((sum, path) => sum + statSync(join(OUT_FOLDER, 'pages', path)).size, 0)
  report('script that the main window loads at its start', bytes / 1000, BARE_WINDOW_KB, 1.4, 'kB')
})
