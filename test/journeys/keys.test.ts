import { expect, test } from 'vitest'
import { launchApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

/** An author who types 60 ms a key, whatever is on its way, on a computer that has little time for the window. */
async function typist() {
  const files = { 'Chapters/Ebb.md': '# Ebb\n\nLow water.\n', 'Chapters/Flood.md': 'High water.\n' }
  const app = await launchApp({ book: tempFolder(files) })
  const { page, frame } = app
  await page.locator('.ProseMirror[contenteditable="true"]:focus').waitFor()
  await app.unfold('Chapters')
  const session = await frame.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: 6 })
  return {
    app,
    /** Letters, and in braces the names of keys. */
    async type(text: string) {
      for (const [, key, letters] of text.matchAll(/\{(.+?)\}|([^{]+)/g))
        await (key ? frame.keyboard.press(key, { delay: 60 }) : frame.keyboard.type(letters!, { delay: 60 }))
    },
    press: (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click(),
    field: (label: string) => expect.poll(() => page.getByLabel(label, { exact: true }).inputValue()),
    text: () => expect.poll(() => page.getByLabel('Page text').innerText()),
  }
}

test('what is typed at once after a command goes into what that opens, and then into the page again', async () => {
  const { app, type, press, field, text } = await typist()
  await type('{F1}page braek{Backspace}{Backspace}{Backspace}eak')
  await field('Search the manual').toBe('page break')
  await type('{Escape}{Escape}One ')
  await app.chooseMenu('Help', 'Folvane Penmark Help')
  await type('cover')
  await field('Search the manual').toBe('cover')
  await type('{Escape}{Escape}two ')

  // As the keys come with Caps Lock on.
  await type('{Control+Shift+n}')
  await press(/I’m starting fresh/)
  await type('Dunes{Tab}A tale{Escape}')
  await field('Book title').toBe('Dunes')
  await field('Subtitle').toBe('A tale')
  await press('Cancel')
  await type('three ')

  await app.chooseMenu('Insert', 'Picture…')
  await type('tides')
  await app.frame.getByRole('dialog').waitFor()
  await type('{Escape}four ')
  await text().toBe('Ebb\n\nOne two three four Low water.')
})

test('what is typed at once after a page is asked for goes there, in its order', async () => {
  const { type, press, text } = await typist()
  // The page that is left gets its new title as its name first.
  await type('{Control+Home}Neap ')
  await press('Flood')
  await type('"Go," she said.{Enter}Tidez{Backspace}s. {Control+n}It begins.{Enter}And ends.')
  await text().toMatch(/^Chapter \d\n+It begins.\n+And ends.$/)
  await press('Flood')
  await text().toBe('“Go,” she said.\n\nTides. High water.')
  await press('Neap Ebb')
  await text().toBe('Neap Ebb\n\nLow water.')
  await type('{Control+Home}Very ')
  await press('Flood')
  await type('{Control+End} Gone.')
  await text().toBe('“Go,” she said.\n\nTides. High water. Gone.')
})
