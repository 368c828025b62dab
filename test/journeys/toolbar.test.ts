/*
 * Works the toolbar, the find bar and the zoom as a writer would, and checks the chapter's file,
 * the editor's content or the layout on the screen. Each test begins with a book of one page that
 * has the focus, and gets a function that reads the file afresh. The large test runs a table of
 * words and controls through one window for each book format, then restarts it. Saving comes a
 * while after typing, so the file is polled, or read after a restart.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { type App, launchApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

/**
 * Makes a book with one page and starts the application with that book as the last one open, so no
 * dialog is needed. The file can be put elsewhere, as for the dedication, which book.json lists as
 * front matter.
 */
async function writing(format: string, text: string, file = 'Chapters/Ebb.md') {
  const book = tempFolder({
    'book.json': JSON.stringify({
      version: 1,
      format,
      folders: { chapters: 'Chapters' },
      frontMatter: { 'Dedication.md': 'dedication' },
    }),
    [file]: text,
  })
  const app = await launchApp({
    settings: {
      edition: 'editor',
      rightPaneVisible: false,
      accounts: { local: { lastFolder: book, edition: 'editor' } },
    },
  })
  // Keys typed before the page has the focus would go astray, so no test gets the application
  // earlier.
  await pageHasFocus(app)
  return { app, saved: () => readFileSync(join(book, file), 'utf8') }
}

const pageHasFocus = (app: App) => app.page.locator('.ProseMirror[contenteditable="true"]:focus').waitFor()

/** Uses a control of the toolbar. A menu's or panel's entry, or a drop-down's option, follows after a ">". */
async function use({ page }: App, step: string): Promise<void> {
  // "Font > Georgia" gives the control Font and the choice Georgia. "Bold" gives no choice, and
  // the control is simply clicked.
  const [name = '', choice] = step.split(' > ')
  // This button belongs to a question that some controls raise, and is looked for in the whole
  // window, not in the toolbar.
  if (name === 'Apply Anyway') return page.getByRole('button', { name }).click()
  const toolbar = page.getByRole('toolbar')
  const control = toolbar.getByLabel(name, { exact: true }).first()
  // A native drop-down does not open as part of the page, so its option is selected directly.
  // Anything else is clicked first, and the entry is then sought in its panel.
  if (choice && (await control.evaluate((element) => element.matches('select'))))
    return void (await control.selectOption({ label: choice }))
  await control.click()
  // An entry is found by its text or, where it shows none, as with a colour, by its title.
  if (choice)
    await toolbar
      .locator('[popover] button')
      .filter({ hasText: choice })
      .or(toolbar.getByTitle(choice, { exact: true }))
      .click()
}

/** The word to select, the controls to use on it, and what the file must then hold. */
type Case = [word: string, steps: string[], written: string]

/**
 * Kept apart because its steps and result are long; it stands among the cases for both formats.
 */
const GEORGIA: Case = [
  'font',
  ['Font > Georgia', 'Apply Anyway'],
  '<span style="font-family: Georgia, serif">font</span>',
]
/**
 * Cases whose result reads the same in both formats. Some end where they began on purpose: Italic
 * is undone and redone, and "cleared" is made bold and quoted before the formatting is removed.
 */
const IN_BOTH: Case[] = [
  ['heading', ['Paragraph style > Section Heading'], '## heading'],
  ['bold', ['Bold'], '**bold**'],
  ['italic', ['Italic', 'Undo', 'Redo'], '*italic*'],
  ['underline', ['Underline'], '<u>underline</u>'],
  ['strike', ['Strikethrough'], '~~strike~~'],
  ['marked', ['Highlight > #d4f5c4'], '<mark data-color="#d4f5c4"'],
  GEORGIA,
  ['bullet', ['Bullets'], '- bullet'],
  ['quote', ['Quote'], '> quote'],
  ['number', ['Numbering'], '1. number'],
  ['cleared', ['Bold', 'Quote', 'Clear formatting'], '\ncleared\n'],
  ['scene', ['Scene break'], '* *'],
  ['gone', ['Page break'], '<!-- PAGEBREAK -->'],
]
/**
 * The same controls leave different marks: a centred line is ":c: centre" in a classic book and a
 * styled element in a markdown one. In "back", Justify after Align left has to leave the bare
 * word, without any mark.
 */
const CASES: Record<string, Case[]> = {
  classic: [
    ...IN_BOTH,
    ['role', ['Paragraph style > Epigraph'], ':epigraph: role'],
    ['entry', ['Paragraph style > Entry'], ': entry'],
    ['centre', ['Center', 'Apply Anyway'], ':c: centre'],
    ['right', ['Align right', 'Apply Anyway'], ':r: right'],
    ['back', ['Align left', 'Apply Anyway', 'Justify'], '\nback\n'],
    ['spaced', ['Line spacing > Double', 'Apply Anyway'], ':2: spaced'],
  ],
  markdown: [
    ...IN_BOTH,
    ['role', ['Paragraph style > Epigraph'], 'data-role="epigraph">role'],
    ['entry', ['Paragraph style > Entry'], 'data-entry="">entry'],
    ['centre', ['Center', 'Apply Anyway'], 'text-align: center">centre'],
    ['right', ['Align right', 'Apply Anyway'], 'text-align: right">right'],
    ['back', ['Align left', 'Apply Anyway', 'Justify'], '\nback\n'],
    ['spaced', ['Line spacing > Double', 'Apply Anyway'], 'line-height: 2">spaced'],
    ['large', ['Font size > 18', 'Apply Anyway'], 'font-size: 18pt">large'],
    ['scarlet', ['Text color > #cc0000', 'Apply Anyway'], 'color: #cc0000">scarlet'],
    ['indented', ['Increase indent', 'Increase indent', 'Decrease indent'], 'margin-left: 0.5in">indented'],
    [
      'table',
      ['Insert table (3 × 3)', 'Add row below', 'Add column left', 'Add column right', 'Delete column'].map(
        (item) => `Table > ${item}`,
      ),
      '| --- | --- | --- | --- |',
    ],
  ],
}

test.each(Object.entries(CASES))(
  'what the toolbar does in a %s book is there after a restart',
  async (format, cases) => {
    // Each case's word becomes a paragraph of its own, so the cases do not touch each other. The
    // extra word is for the note.
    const words = [...cases.map(([word]) => word), 'noted']
    // A classic book takes each line as a paragraph, while markdown needs an empty line between
    // two.
    const { app, saved } = await writing(format, `${words.join(format === 'classic' ? '\n' : '\n\n')}\n`)
    // Wide enough that no tool folds away into More, where it could not be clicked directly.
    await app.resize(2600, 900)
    async function select(word: string): Promise<void> {
      // The exact match matters, since a word could otherwise be found inside a longer text.
      await app.page.getByLabel('Page text').getByText(word, { exact: true }).selectText()
      // The editor learns of a selection a moment after the browser.
      await app.page.waitForFunction((word) => {
        // Compares the selection held by the editor itself, reached through its element, with the
        // wanted word. A control used sooner would act on the previous selection.
        const { state } = Reflect.get(document.querySelector('.ProseMirror')!, 'editor')
        return state.doc.textBetween(state.selection.from, state.selection.to) === word
      }, word)
    }
    for (const [word, steps] of cases) {
      await select(word)
      for (const step of steps) await use(app, step)
      // Each control must hand the focus back to the page, or the writer's next letters would be
      // lost.
      await pageHasFocus(app)
    }
    await select('noted')
    await use(app, 'Add a note (yours only; never published)')
    await app.frame.keyboard.type('Check the tide')
    // The editor's content without the empty paragraphs at its end, which need not be the same
    // after a restart.
    const shown = (app: App) =>
      app.page.evaluate(() =>
        Reflect.get(document.querySelector('.ProseMirror')!, 'editor')
          .getHTML()
          .replace(/(<p><\/p>)+$/, ''),
      )
    const before = await shown(app)

    const nextDay = await app.restart()
    await pageHasFocus(nextDay)
    // The files are read after the restart, so this also covers what was still unsaved when the
    // window closed.
    for (const [, , written] of cases) expect(saved()).toContain(written)
    expect(saved()).toContain('Check the tide -->')
    // The text read back from the file has to give the same content as before, so nothing may be
    // lost between writing and reading.
    expect(await shown(nextDay)).toBe(before)
  },
)

// Goes through the tools that need a dialog, a typed address or a setting of the book. The order
// counts: the picture's own tools follow its insertion, while it is still selected.
test('a link, a picture, and what is set for the page and the book', async () => {
  const { app, saved } = await writing('markdown', 'For Nell\n', 'Chapters/Dedication.md')
  const { keyboard } = app.frame
  await app.resize(2800, 900)
  await use(app, 'Link')
  // No words are selected, so the address itself becomes the text of the link, in front of "For
  // Nell".
  await keyboard.type('https://a.org\n')
  await use(app, 'Insert picture')
  await app.answerFileDialog(join(import.meta.dirname, '../../src/renderer/public/brand/kv-seal-mono.png'))
  await use(app, 'The picture’s size, as a share of the text’s width > Small')
  await use(app, 'Keep with the line after it (its caption): a page never comes between them in print')
  await use(app, 'On a page of its own in print, as large as the page allows')
  await use(app, 'Text begins > At the top')
  await use(app, 'Book size > 5 × 8 in paperback')
  // The message shows that the new size has been taken up before the view is changed.
  await app.page.getByText('The book is now 5 × 8 in.').waitFor()
  await app.page.getByRole('radio', { name: 'Layout' }).click()
  await app.page.getByLabel('Page text').focus()
  // The cursor goes to the end of the text, so that the break makes a second page and does not
  // split the first.
  await keyboard.press('Control+End')
  await use(app, 'Page break')
  await app.page.locator('.page-end', { hasText: 'page 2' }).waitFor()

  const nextDay = await app.restart()
  await nextDay.page.locator('.paper.is-layout').waitFor()
  expect(saved()).toMatch(/^<https:\/\/a.org>For Nell\n\n<img .*data-size="small" data-keep="no" data-alone/)
  // The width of 5in comes from the book size, and the start of 0in from "At the top". Both must
  // survive the restart, as must the layout view.
  expect(await nextDay.page.locator('.paper').getAttribute('style')).toMatch(/--page-width: 5in.*--page-start: 0in/)
})

test('Replace All is taken back by one Undo', async () => {
  // The capital İ becomes two characters when lowered, so positions counted in a lowered copy
  // would be one too far for the words behind it. One "cat" is also in italics, whose asterisks
  // must stay.
  const text = '# Ebb\n\nİzmir had a cat.\n\nThe *cat* had “İzmir”.\n'
  const { app, saved } = await writing('markdown', text)
  const { keyboard } = app.frame
  await keyboard.press('Control+h')
  await app.page.getByRole('textbox', { name: 'Find', exact: true }).fill('cat')
  await app.page.getByLabel('Replace with').fill('dog')
  expect(await axeFaults(app.page)).toEqual([])
  await app.page.getByRole('button', { name: 'All', exact: true }).click()
  // Both places change while the rest of the file stays as it was, and a single Undo brings both
  // back.
  await expect.poll(saved).toBe(text.replaceAll('cat', 'dog'))
  await keyboard.press('Control+z')
  await expect.poll(saved).toBe(text)
})

test('Undo in a field that has no step left changes nothing on the page, and the keys stay in the field', async () => {
  const { app, saved } = await writing('markdown', '')
  const { keyboard } = app.frame
  await keyboard.type('Low water.')
  await expect.poll(saved).toBe('Low water.\n')
  await keyboard.press('Control+f')
  await app.page.getByRole('textbox', { name: 'Find', exact: true }).focus()
  await keyboard.type('sea')
  // Five presses are more than the typing in the field can need, so the last ones find no step
  // left there. They must not reach through to the page and undo "Low water.".
  for (let step = 0; step < 5; step++) await keyboard.press('Control+z')
  // Selects what the field holds, so "water" replaces it. Had the focus slipped to the page, the
  // text there would be overwritten and the search would not find its one match.
  await keyboard.press('Control+a')
  await keyboard.type('water')
  await app.page.getByText('1 of 1').waitFor()
  expect(await app.page.getByLabel('Page text').innerText()).toBe('Low water.')
})

test('a word that is dragged into the find bar stays on the page', async () => {
  const { app } = await writing('markdown', '# Waterfalls\n')
  await app.frame.keyboard.press('Control+f')
  const find = app.page.getByRole('textbox', { name: 'Find', exact: true })
  const heading = app.page.getByLabel('Page text').locator('h1')
  // The double click selects the word, and the drag then carries that selection. It has to be
  // copied into the field, not moved out of the heading.
  await heading.dblclick()
  await heading.dragTo(find)
  await expect.poll(() => find.inputValue()).toBe('Waterfalls')
  expect(await heading.innerText()).toBe('Waterfalls')
})

// The steps depend on each other: the panel for line spacing opens inside More, and Escape must
// close that panel alone, or Bullets could not be clicked next.
test('in a narrow window tools fold into More, where one Escape closes one panel, and Fit Page still fits', async () => {
  const { app, saved } = await writing('markdown', 'Low\n')
  const toolbar = app.page.getByRole('toolbar')
  await app.resize(1100, 600)
  await expect.poll(() => toolbar.getByLabel('Bullets').count()).toBe(0)
  // A height of 40 means that the tools still stand in one row and have not wrapped.
  expect((await toolbar.boundingBox())?.height).toBe(40)
  await use(app, 'More formatting')
  await use(app, 'Line spacing')
  await app.frame.keyboard.press('Escape')
  await use(app, 'Bullets')
  await expect.poll(saved).toBe('- Low\n')
  await app.frame.keyboard.type('A')
  // Writing on closes More, and with it goes the Bullets button that was only in there.
  await toolbar.getByLabel('Bullets').waitFor({ state: 'detached' })

  await app.resize(760, 500)
  // A difference of 0 means there is nothing to scroll: the page fits into the smaller window as
  // well.
  await expect.poll(() => app.page.locator('.desk').evaluate((desk) => desk.scrollHeight - desk.clientHeight)).toBe(0)
})

test('between two panes in the smallest window, nothing of the find bar or the status bar is cut off', async () => {
  const { app } = await writing('markdown', 'Low water. '.repeat(600))
  await app.resize(760, 500)
  await app.frame.keyboard.press('Control+,')
  await app.page.getByRole('tab', { name: 'Titles' }).waitFor()
  await app.frame.keyboard.press('Control+h')
  await app.page.getByLabel('Replace with').waitFor()
  // How far the content of the worst bar reaches beyond its visible width. The largest value is
  // taken, so 0 clears them all.
  const overflow = (bars: Element[]) => Math.max(...bars.map((bar) => bar.scrollWidth - bar.clientWidth))
  expect(await app.page.locator('.findbar > .bar, .statusbar').evaluateAll(overflow)).toBe(0)
})

test('a press below the note that ends a classic page begins a line of the book', async () => {
  const { app, saved } = await writing('classic', 'Low\n<!-- NOTE: Check -->\n')
  // The click lands on the paper far below the last line, where there is no text. The new line has
  // to come after the note and not inside it.
  await app.page.locator('.paper').click({ position: { x: 100, y: 400 } })
  await app.frame.keyboard.type('High')
  await expect.poll(saved).toBe('Low\n<!-- NOTE: Check -->\nHigh\n')
})

test('among thousands of matches, those that are scrolled into sight are highlighted', async () => {
  const { app } = await writing('markdown', `${'The tide and the bell. '.repeat(10)}End\n\n`.repeat(100))
  // A busy main process: no letter may land in the page.
  app.process.kill('SIGSTOP')
  // The window has to open the bar and take the focus there by itself while the main process
  // stands still, otherwise "the" would be typed into the page.
  await app.frame.keyboard.press('Control+f')
  await app.frame.keyboard.type('the')
  // Resumed before the count is awaited, so that the rest can answer normally again.
  app.process.kill('SIGCONT')
  // Each sentence holds "The" and "the", both found, which makes 2 × 10 sentences × 100 paragraphs
  // = 2000.
  await app.page.getByText('1 of 2000').waitFor()
  // First, last, then the middle, so the highlights must follow jumps in both directions. Each
  // paragraph has 2 × 10 = 20 matches.
  for (const paragraph of [0, 99, 50].map((index) => app.page.locator('.ProseMirror > p').nth(index))) {
    await paragraph.scrollIntoViewIfNeeded()
    await expect.poll(() => paragraph.locator('.find-match').count()).toBe(20)
  }
})

test('the same words stay in sight whatever changes the zoom', async () => {
  const { app } = await writing('markdown', `${'The tide and the bell. '.repeat(10)}End\n\n`.repeat(200))
  const paragraph = app.page.locator('.ProseMirror > p').nth(150)
  const zoom = () => app.page.getByRole('group', { name: 'Zoom' }).innerText()
  await paragraph.evaluate((block) => {
    block.scrollIntoView({ block: 'center' })
    // Waits for the next frame, so that the window has noticed the new scroll position before the
    // zoom changes.
    return new Promise(requestAnimationFrame)
  })
  // Two ways to another zoom: a button, and a smaller window that the fitted page follows. The
  // second starts from where the first left off.
  for (const change of [() => app.page.getByRole('radio', { name: 'Fit Width' }).click(), () => app.resize(760, 500)]) {
    const before = await zoom()
    await change()
    // Until the zoom shown has changed, the position would be that of the old layout.
    await expect.poll(zoom).not.toBe(before)
    const inSight = await paragraph.evaluate((block) => {
      const [box, desk] = [block.getBoundingClientRect(), block.closest('.desk')!.getBoundingClientRect()]
      // True when at least a part of the paragraph overlaps the visible area.
      return box.bottom > desk.top && box.top < desk.bottom
    })
    expect(inSight).toBe(true)
  }
})

test('a bar lies over the page, which keeps its size and place, and the line being written comes out from under it', async () => {
  const { app } = await writing('markdown', `${'The tide and the bell. '.repeat(10)}End\n\n`.repeat(60))
  const { keyboard } = app.frame
  const paragraph = app.page.locator('.ProseMirror > p').nth(30)
  await paragraph.evaluate((block) => block.scrollIntoView({ block: 'center' }))
  const place = () => paragraph.boundingBox()
  // Measured before the bar opens. The comparison afterwards is exact, so even a shift of one
  // pixel fails.
  const before = await place()
  await keyboard.press('Control+h')
  await app.page.getByLabel('Replace with').waitFor()
  expect(await place()).toEqual(before)

  await paragraph.click()
  // Enough lines upwards that the cursor would pass the top of the visible area and get behind the
  // bar if the page did not scroll with it.
  for (let line = 0; line < 40; line++) await keyboard.press('ArrowUp')
  const covered = await app.page.evaluate(() => {
    const bar = document.querySelector('.findbar')!.getBoundingClientRect()
    // The bar's lower edge less the top of the cursor's line. At 120 and 150 this gives -30, a
    // line in full view; a positive number would mean that the bar covers it.
    return bar.bottom - getSelection()!.getRangeAt(0).getBoundingClientRect().top
  })
  expect(covered).toBeLessThan(0)
})
