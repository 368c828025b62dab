/*
 * Types faster than the app can open things, and checks that every word still ends up where a
 * typist meant it. One helper starts a small two-page book and returns ways to type, compose,
 * press and read; the tests then chain commands and words without waiting in between. Slowing the
 * window, or stopping the main process while keys go in, makes the gaps wide enough to matter. The
 * expected texts are exact, so a lost, doubled or misplaced letter fails.
 */
import { expect, test } from 'vitest'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'
import { tempFolder } from '../support/tempFolder'

/** An author who types 60 ms a key, whatever is on its way, on a computer that has little time for the window. */
async function typist(slowness = 6) {
  // Ebb has a heading and Flood has none. So the text of one begins with “Ebb” and an empty line,
  // the other directly with its words.
  const files = { 'Chapters/Ebb.md': '# Ebb\n\nLow water.\n', 'Chapters/Flood.md': 'High water.\n' }
  const app = await launchApp({ book: tempFolder(files) })
  const { page, frame } = app
  await page.locator('.ProseMirror[contenteditable="true"]:focus').waitFor()
  await app.unfold('Chapters')
  const session = await frame.context().newCDPSession(page)
  // The slowing starts after the book is open, so the launch itself runs at full speed. A rate of
  // 6 makes the processor six times slower, and 1 leaves it as it is.
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowness })
  return {
    app,
    /** Letters, and in braces the names of keys. */
    async type(text: string) {
      // “{F1}{Control+f}page” gives two key presses and then four typed letters. A brace cannot be
      // typed as a letter this way.
      for (const [, key, letters] of text.matchAll(/\{(.+?)\}|([^{]+)/g))
        await (key ? frame.keyboard.press(key, { delay: 60 }) : frame.keyboard.type(letters!, { delay: 60 }))
    },
    /** As an input method writes what these keys make. */
    async compose(letters: string, text: string) {
      for (const key of [...letters, ' ']) {
        const code = key === ' ' ? 'Space' : `Key${key.toUpperCase()}`
        // Key code 229 with the key “Process” is what a browser reports while an input method
        // handles the key, so the page cannot tell the letter from it.
        const press = { type: 'rawKeyDown', key: 'Process', code, windowsVirtualKeyCode: 229 } as const
        await session.send('Input.dispatchKeyEvent', press)
        if (key === ' ') await session.send('Input.insertText', { text })
        else await session.send('Input.imeSetComposition', { text: key, selectionStart: 1, selectionEnd: 1 })
      }
    },
    /** Does `step` before the main process takes in any of it. */
    async ahead(step: () => Promise<unknown>) {
      // The stopped process answers nothing until it is continued, so a step must not wait for
      // anything that the main process has to do.
      app.process.kill('SIGSTOP')
      await step()
      app.process.kill('SIGCONT')
    },
    press: (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click(),
    // These readers return an unfinished poll: a caller adds the matcher and awaits it, and the
    // value is read again until it fits.
    field: (label: string) => expect.poll(() => page.getByLabel(label, { exact: true }).inputValue()),
    fileName: () => expect.poll(() => frame.getByRole('dialog').getByLabel('Name', { exact: true }).inputValue()),
    text: () => expect.poll(() => page.getByLabel('Page text').innerText()),
  }
}

test('what is typed at once after a command goes into what that opens, and then into the page again', async () => {
  const { app, type, press, field, fileName, text } = await typist()
  // Three backspaces take “braek” back to “br”, and “eak” makes it “break”. It comes out right
  // only if letters and keys stay in order across the opening of Help.
  await type('{F1}{Control+f}page braek{Backspace}{Backspace}{Backspace}eak')
  await field('Search the manual').toBe('page break')
  // One Escape leaves the search and one closes Help, so “One ” belongs to the page.
  await type('{Escape}{Escape}One ')
  await app.chooseMenu('Help', 'Folvane Penmark Help')
  await type('cover')
  await field('Search the manual').toBe('cover')
  await type('{Escape}{Escape}two ')

  // As the keys come with Caps Lock on.
  await type('{Control+Shift+n}')
  await press(/I’m starting fresh/)
  await type('Dunes{Tab}A tale{Escape}')
  // Escape after the subtitle leaves both fields filled, and Cancel then leads back to the page.
  await field('Book title').toBe('Dunes')
  await field('Subtitle').toBe('A tale')
  await press('Cancel')
  await type('three ')

  await app.chooseMenu('Insert', 'Picture…')
  await type('tides')
  await fileName().toBe('tides')
  await type('{Escape}four ')
  await text().toBe('Ebb\n\nOne two three four Low water.')
})

test('a menu gets the keys that were pressed for it, and the page those after it, but none that came before a box', async () => {
  // A page that is slower still hears of keys that came before the box only after it.
  const { app, type, fileName, text } = await typist(1)
  await type('{Alt+f}{Escape}One {Alt+i}p{Enter}tides')
  await fileName().toBe('tides')
  await type('{Escape}two ')

  await app.chooseMenu('Editing', 'Send to Editor…')
  // These letters come before the box is there and are meant for nothing. They must be missing
  // from the final text.
  await type('tides')
  await app.box.waitFor()
  await type('{Escape}three {ContextMenu}{Escape}four ')
  await text().toBe('Ebb\n\nOne two three four Low water.')
})

test('a file dialog gets what was typed for it, and the next page what was typed after it', async () => {
  const { root } = await tempBook({ 'Chapters/Dunes.md': 'Sand.\n' })
  const { type, press, fileName, text } = await typist()
  await type('{Control+n}Dark {Alt+i}p{Enter}sky')
  await fileName().toBe('sky')
  await type('{Escape}')
  // Enter on a path that does not exist keeps the dialog open, so the “2” is added to the name.
  await type(`{Control+o}/nowhere{Enter}2`)
  await fileName().toBe('/nowhere2')
  // The name is replaced by the other book's folder. Enter opens that book, and “White ” waits for
  // its page.
  await type(`{Control+a}${root}{Enter}White `)
  await text().toBe('White Sand.')

  await type('{Control+Shift+n}')
  await press(/I have a draft/)
  await press('Choose Folder or Files…')
  await type('dunes')
  await fileName().toBe('dunes')
})

test('a command that follows a cancelled file dialog at once runs after the words before it', async () => {
  const { type, ahead, press, text } = await typist(1)
  // “One ” belongs to Ebb, though the command for a new page follows at once. Shift+Home selects
  // “Dunes.” and End drops the selection again, so “ Sand.” is added and replaces nothing.
  await ahead(() => type('{Control+o}{Escape}One {Control+n}Dunes.{Shift+Home}{End}{Control+o}{Escape} Sand.'))
  await text().toMatch(/^Chapter \d\n+Dunes\. Sand\.$/)
  await press('Ebb')
  await text().toBe('Ebb\n\nOne Low water.')
})

test('what the mouse presses at once after some words comes after them', async () => {
  const { app, type, ahead, press, text } = await typist(1)
  // The dialog is already open when the main process stops, so the Escape, the words and the mouse
  // step all pile up behind it.
  async function afterDialog(words: string, step: () => Promise<unknown>) {
    await type('{Control+o}')
    // Before it shows a folder it still asks the main process for the keys that wait.
    await app.frame.getByRole('dialog').locator('.strong').waitFor()
    await ahead(() => type(`{Escape}${words}`).then(step))
  }
  const row = app.page.getByRole('button', { name: 'Flood', exact: true })
  await afterDialog('One ', () => row.click({ button: 'right' }))
  await app.menuItem('Rename…').waitFor()
  await type('{Escape}')
  // The click falls in the middle of the paragraph, beyond its short line, so the caret goes to
  // the end. “two ” must be in the text before that, or it would land there too.
  await afterDialog('two ', () => app.page.locator('.ProseMirror p').click())
  await type(' Three')
  await text().toBe('Ebb\n\nOne two Low water. Three')

  // “Dunes.” is meant for the new page, so the press on Flood must wait its turn behind it.
  await ahead(() => type('{Control+n}Dunes.').then(() => press('Flood')))
  await type('{Control+Home}Four ')
  await text().toBe('Four High water.')
  await press(/^Chapter \d$/)
  await text().toMatch(/Dunes\.$/)

  await ahead(async () => {
    await type('{Control+n}Sand.')
    await app.chooseMenu('Insert', 'Note (yours only)')
    // The note takes the focus when it opens, so this word goes into it and not after “Sand.”.
    await type('Which?')
  })
  await text().toMatch(/^Chapter \d\n+Sand\.\n+×\n+Which\?/)
})

test('the mouse works on while the page that has been typed for does not come', async () => {
  const { app, type, ahead, press, text } = await typist(1)
  const fold = app.page.getByRole('button', { name: 'Chapters', exact: true })
  await ahead(async () => {
    await press('Flood')
    await type('One ')
    await fold.click()
    // The main process is still stopped here, so Flood cannot have come; the folder folds all the
    // same.
    await expect.poll(() => fold.getAttribute('aria-expanded')).toBe('false')
  })
  await text().toBe('One High water.')

  await ahead(async () => {
    await type('Two ')
    // Clicks on the side tabs fall between the words but must not draw “three ” away from the
    // page.
    for (const name of ['Details', 'Chapters']) await app.page.getByRole('tab', { name }).click()
    await type('three ')
  })
  await text().toBe('One Two three High water.')
})

test('what is cut, copied or pasted at once after a command takes its turn among the words', async () => {
  const { type, ahead, fileName, text } = await typist(1)
  const typeAhead = (keys: string) => ahead(() => type(keys))
  // The clipboard starts with “Low water.”, the rest of the line from the caret.
  await type('{Shift+End}{Control+c}')
  // Pasting gives “One Low water.”, which is cut; “Two, ” and a second paste give “Two, One Low
  // water.”, which is copied. A paste that ran too early would bring in the older clipboard.
  await typeAhead('{Control+n}One {Control+v}{Shift+Home}{Control+x}Two, {Control+v}{Shift+Home}{Control+c}{End}')
  await text().toMatch(/^Chapter \d\n+Two, One Low water\.$/)
  await typeAhead('{Control+o}{Escape} Three, {Control+v}!')
  await text().toMatch(/^Chapter \d\n+Two, One Low water\. Three, Two, One Low water\.!$/)
  // The name ends in three dots: one from the pasted sentence and two typed after it.
  await typeAhead('{Control+o}My {Control+v}..')
  await fileName().toBe('My Two, One Low water...')
})

test('what is typed at once after a page is asked for goes there, in its order', async () => {
  const { type, press, text } = await typist()
  // The page that is left gets its new title as its name first.
  await type('{Control+Home}Neap ')
  await press('Flood')
  // The Backspace turns “Tidez” into “Tide”, so “Tides. ” stands before the old text. The quotes
  // become curly as they do in ordinary typing, and what follows Control+N belongs to the new
  // page.
  await type('"Go," she said.{Enter}Tidez{Backspace}s. {Control+n}A café begins.{Enter}And ends.')
  await text().toMatch(/^Chapter \d\n+A café begins.\n+And ends.$/)
  await press('Flood')
  await text().toBe('“Go,” she said.\n\nTides. High water.')
  await press('Neap Ebb')
  await text().toBe('Neap Ebb\n\nLow water.')
  await type('{Control+Home}Very ')
  await press('Flood')
  await type('{Control+End} Gone.')
  await text().toBe('“Go,” she said.\n\nTides. High water. Gone.')
})

test('a page’s new name is taken whole though its heading was just changed, and the next words go into the page', async () => {
  const { app, type, text } = await typist(1)
  async function rename(name: string, keys: string) {
    // A double click on the row opens its name for editing. The field must be there before the
    // keys are sent, as this test is about what follows it.
    await app.page.getByRole('button', { name, exact: true }).dblclick()
    await app.page.getByLabel('Page name').waitFor()
    await type(keys)
  }
  await rename('Ebb', 'Neap{Enter}One ')
  await text().toBe('Neap\n\nOne Low water.')
  // Right after the page has got the focus back.
  await type('{Control+f}{Escape}{Control+Home}My ')
  await rename('Neap', 'Tide tables{Enter}')
  await text().toBe('Tide tables\n\nOne Low water.')

  // The menu has the focus in between, and the field must still be there for what it pastes.
  await rename('Tide tables', 'Ebb {Control+a}{Control+c}{End}')
  await app.chooseMenu('Edit', 'Paste')
  await type('tide{Enter}')
  await text().toBe('Ebb Ebb tide\n\nOne Low water.')
})

test('words of an input method and accented letters go where the keys go', async () => {
  const { app, type, compose, press, field, text } = await typist()
  await type('{F1}')
  await compose('ye', '页')
  await type(' é')
  await field('Search the manual').toBe('页 é')
  await type('{Escape}{Escape}')
  // A dialog without a text, whose module has to be loaded first, and then has not.
  for (const _ of [1, 2]) {
    // The dialog has no field for these letters, so they must vanish. The page later shows the one
    // word composed after both rounds.
    await type('{Control+p}é')
    await compose('hao', '好')
    await app.page.getByRole('dialog').waitFor()
    await type('{Escape}')
  }
  await compose('ni', '你')
  await text().toBe('Ebb\n\n你Low water.')
  await type('{Control+n}')
  await compose('hao', '好')
  await type(' Café')
  await text().toMatch(/^Chapter \d\n+好 Café\s*$/)
  await press('Flood')
  await compose('da', '大')
  await text().toBe('大High water.')
  await press('Ebb')
  await text().toBe('Ebb\n\n你Low water.')
})

test('an accent that its letter did not reach still goes on it, and the next word stands where it is typed', async () => {
  const { app, type, compose, text } = await typist(1)
  const session = await app.frame.context().newCDPSession(app.page)
  // This leaves an accent as unfinished input, as a dead key does before its letter arrives.
  const accent = (text: string) => session.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
  // The accent goes on the next letter, so “´” and “ete” give “éte”, and “ˇ” with “s” gives “š”.
  // Before a space, “^” stays by itself and the space is used up.
  await accent('´')
  await type('ete')
  await accent('ˇ')
  await type('s')
  await accent('^')
  await type(' ')
  await compose('ni', '你')
  await text().toBe('Ebb\n\néteš^你Low water.')
})

test('a letter right after a chapter has come goes into its text, also where the page before had no title', async () => {
  const book = await tempBook({ 'Chapters/Ebb.md': 'Low water.\n', 'Chapters/Flood.md': '# Flood\n\nHigh water.\n' })
  const app = await launchApp({ book: book.root })
  await app.unfold('Chapters')
  await app.page.getByText('Low water.').waitFor()
  // The loop runs inside the page and looks once per frame, so the key follows the new heading
  // almost at once. Waiting from the test would come later and could miss the moment.
  await app.page.evaluate(async () => {
    const row = [...document.querySelectorAll<HTMLElement>('.row')].find((row) => row.textContent === 'Flood')
    row?.click()
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector('.ProseMirror[contenteditable="true"] > h1'))
  })
  await app.frame.keyboard.press('A')
  // The letter must stand in the paragraph and not in the heading. The text is read once, without
  // a poll, so it has to be there already.
  expect(await app.page.locator('.paper .ProseMirror').innerText()).toBe('Flood\n\nAHigh water.')
})
