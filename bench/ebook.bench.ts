/*
 * Makes a Kindle file the way a user does, through the menu and the publishing dialog, and
 * compares the wait with pandoc making an EPUB of the same book. The clock runs inside the page,
 * so neither the steps through the dialog nor the test driver's own waiting adds to it.
 */
import { test } from 'vitest'
import { launchApp } from '../test/support/launchApp'
import { hasPandoc, longBook } from './pandoc'
import { compare } from './ratio'

/** Runs in the page. Returns the time from the press until the dialog says that the file is there. */
function timeOfPress(button: HTMLElement): Promise<number> {
  // The observer is in place before the click, so even a very quick result is noticed. It
  // disconnects at the first match, and later changes to the page cost nothing.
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
  const { root, pandocTo } = await longBook()
  const app = await launchApp({ book: root })
  await app.page.getByRole('heading', { name: 'Tide 1' }).waitFor()

  await compare('from the button to the Kindle file of 100,000 words, against pandoc', {
    async ours() {
      await app.chooseMenu('File', 'Publish…')
      await app.page.getByRole('radio', { name: /^Kindle/ }).click()
      // `evaluate` hands the button to the function and waits for its promise, so the time covers
      // only the stretch from the click to the message.
      const time = await app.page.getByRole('button', { name: 'Create Kindle File' }).evaluate(timeOfPress)
      // The dialog must be gone before the next round, whose observer would otherwise take the old
      // message for the new one.
      await app.page.getByRole('button', { name: 'Done' }).click()
      return time
    },
    yardstick: () => pandocTo('epub'),
    limit: 0.33,
    rounds: 5,
  })
})
