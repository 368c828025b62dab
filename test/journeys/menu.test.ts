/*
 * Tests the app's menu bar, shortcuts, clipboard items and spelling against a tiny page put in
 * place of the real one. That page writes down each menu command it is sent and each Control key
 * that reaches it, so the order of the notes shows who got what. Each test launches its own app,
 * and the focus must have reached the page before any key is pressed.
 */
import { expect, test } from 'vitest'
import { buildWithPage } from '../support/builtApp'
import { launchApp } from '../support/launchApp'

/**
 * Each note ends in a space, and so do the expected strings. A Control key is noted if it gives a
 * single character, so Control+Enter would leave no trace here even if it arrived.
 */
const PAGE = `<html lang="en"><div contenteditable id="text"></div><textarea></textarea><pre></pre><script>
  const note = (text) => document.querySelector('pre').append(text + ' ')
  api.onMenu(note)
  text.onkeydown = (event) => {
    if (event.ctrlKey && event.key.length === 1) note('key:' + event.key)
    event.stopPropagation()
  }
  text.focus()
</script>`

async function launch() {
  const app = await launchApp({ outFolder: buildWithPage(PAGE) })
  // Until the frame has handed the focus over, keys go to the frame.
  await expect.poll(() => app.page.evaluate(() => document.hasFocus() && document.activeElement?.id)).toBe('text')
  return { app, keys: app.frame.keyboard, text: app.page.locator('#text'), notes: () => app.page.innerText('pre') }
}

test('the menu follows the view that the page reports', async () => {
  const { app, keys, notes } = await launch()
  await app.chooseMenu('File', 'Prepare Manuscript…')
  await expect.poll(notes).toBe('prepare ')
  // Until the page reports its view, this shortcut belongs to no command and reaches the page as
  // “key:E”. After the report the same keys send “toggle-edition”.
  await keys.press('Control+Shift+E')
  await expect.poll(notes).toBe('prepare key:E ')

  await app.page.evaluate(() =>
    api.setMenuView({
      edition: 'author',
      chooseView: true,
      received: true,
      house: true,
      houseName: 'Oak & Ivy',
    } as never),
  )
  // Each round opens the menu anew and closes it again, because the report may not have arrived
  // when the first one opens.
  await expect
    .poll(async () => {
      await app.chooseMenu('Editing')
      const states = [app.menuItem('Return to Oak & Ivy…').count(), app.menuItem('Send to Author…').count()]
      const seen = await Promise.all([...states, app.menuItem('Send to Editor…').isDisabled()])
      await keys.press('Escape')
      return seen
    })
    .toEqual([1, 0, true])
  await keys.press('Control+Shift+E')
  await expect.poll(notes).toBe('prepare key:E toggle-edition ')
})

test('shortcuts win over the page, other keys reach it, and the menu bar opens by key', async () => {
  const { app, keys, notes, text } = await launch()
  for (const key of ['Control+Enter', 'Control+Alt+n', 'Control+Backslash', 'F1']) await keys.press(key)
  // The four commands come in the order of the keys, and no “key:” stands between them, so the
  // page did not get Control+Alt+N or Control+Backslash as well.
  await expect.poll(notes).toBe('insert-page-break new-journal toggle-sidebar help ')
  await keys.press('Control+r')
  await keys.press('Alt+i')
  await app.menuItem('Page Break').waitFor()
  await keys.press('ArrowDown')
  await keys.press('Enter')
  await expect.poll(notes).toMatch(/help key:r insert-scene-break $/)
  // After the menu closes, the letters reach the text again without a click.
  await keys.type('back')
  expect(await text.innerText()).toBe('back')
})

test('the clipboard items act on what had the focus', async () => {
  const { app, keys, text } = await launch()
  await keys.type('words')
  await app.chooseMenu('Edit', 'Select All')
  await expect.poll(() => app.page.evaluate(() => String(getSelection()))).toBe('words')
  await app.chooseMenu('Edit', 'Cut')
  await expect.poll(() => text.textContent()).toBe('')
  // The click moves the focus, so the menu's Paste goes to this field and not to the one that was
  // cut from.
  await app.page.click('textarea')
  await app.chooseMenu('Edit', 'Paste')
  await expect.poll(() => app.page.inputValue('textarea')).toBe('words')
  await keys.press('Control+v')
  await expect.poll(() => app.page.inputValue('textarea')).toBe('wordswords')
})

test.each(['#text', 'textarea'])('the context menu mends a word in %s', async (selector) => {
  const { app } = await launch()
  const field = app.page.locator(selector)
  // An element with editable content has no value, so its text is taken instead; for the textarea
  // the value counts.
  const words = () => field.evaluate((element: HTMLTextAreaElement) => element.value ?? element.textContent)
  // The position lies over the first word, which is the misspelled one.
  const rightClick = () => field.click({ button: 'right', position: { x: 12, y: 8 } })

  await field.fill('recieve it')
  await rightClick()
  await app.menuItem('receive').click()
  await expect.poll(words).toBe('receive it')
})

test('misspelled words are underlined in English text, until they are learned for good', async () => {
  let { app, text } = await launch()
  // Misspellings are marked by a CSS highlight and not by elements, so the test reads its ranges
  // as text. Without such a highlight the list is empty.
  const marked = () => app.page.evaluate(() => [...(CSS.highlights.get('misspelled') ?? [])].map(String))
  // “recieve” and “what” are split by tags but must be read as whole words, and “didn’t” and “2nd”
  // are no mistakes. The German paragraph stays unmarked. “Zorvath’s” is marked at first and is
  // learned together with “Zorvath”.
  const write = () =>
    app.page.evaluate(() => {
      document.getElementById('text')!.innerHTML =
        '<p style="margin: 0">Zorvath didn’t re<i>cieve</i> <b>w</b>hat came 2nd</p><p lang="de">Vielleicht</p><p>Zorvath’s</p>'
    })
  await write()
  await expect.poll(marked).toEqual(['Zorvath', 'recieve', 'Zorvath’s'])
  await text.click({ button: 'right', position: { x: 12, y: 8 } })
  await app.menuItem('Learn Spelling').click()
  await expect.poll(marked).toEqual(['recieve'])

  app = await app.restart()
  // The restarted page is empty, so the words are written again. “Zorvath” staying unmarked shows
  // that it was kept beyond the process.
  await write()
  await expect.poll(marked).toEqual(['recieve'])
})

test('an open menu stays when the page takes the focus, as it does when a chapter arrives', async () => {
  const { app, keys, notes } = await launch()
  await app.chooseMenu('File')
  await app.page.evaluate(() => {
    focus()
    document.querySelector('textarea')!.focus()
  })
  // The page had asked for the focus, but the open menu must hold it, or the next keys would go to
  // the text.
  await expect.poll(() => app.page.evaluate(() => document.hasFocus())).toBe(false)
  await keys.press('ArrowDown')
  await keys.press('Enter')
  await expect.poll(notes).toBe('new-book ')
})
