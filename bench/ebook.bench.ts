import { execFileSync, spawnSync } from 'node:child_process'
import { test } from 'vitest'
import { launchApp } from '../test/support/launchApp'
import { prose } from '../test/support/printedBook'
import { tempBook } from '../test/support/tempBook'
import { compare } from './ratio'

const hasPandoc = !spawnSync('pandoc', ['--version']).error

/** Runs in the page. Returns the time from the press until the dialog says that the file is there. */
function timeOfPress(button: HTMLElement): Promise<number> {
  return new Promise((resolve) => {
    const start = performance.now()
    new MutationObserver((_, observer) => {
      if (!document.querySelector('[aria-label="Kindle file created"]')) return
      observer.disconnect()
      resolve(performance.now() - start)
    }).observe(document.body, { childList: true, subtree: true })
    button.click()
  })
}

test.runIf(hasPandoc)('the e-book of 100,000 words', async () => {
  const text = prose(25).replaceAll('<p>Then', '*Then*').replaceAll('</p>', '\n\n')
  const pages = Array.from(
    { length: 40 },
    (_, n) => [`Chapters/Tide ${n + 1}.md`, `# Tide ${n + 1}\n\n${text}`] as const,
  )
  const { root } = await tempBook(Object.fromEntries(pages))
  const app = await launchApp({ book: root })
  await app.page.getByRole('heading', { name: 'Tide 1' }).waitFor()

  await compare('from the button to the Kindle file of 100,000 words, against pandoc', {
    async ours() {
      await app.chooseMenu('File', 'Publish…')
      await app.page.getByRole('radio', { name: /^Kindle/ }).click()
      const time = await app.page.getByRole('button', { name: 'Create Kindle File' }).evaluate(timeOfPress)
      await app.page.getByRole('button', { name: 'Done' }).click()
      return time
    },
    yardstick: () =>
      execFileSync('pandoc', ['-M', 'title=Tides', '-o', '../pandoc.epub', ...pages.map(([file]) => file)], {
        cwd: root,
      }),
    limit: 0.33,
    rounds: 5,
  })
})
