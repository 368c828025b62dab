/*
 * Compares the computed styles of the open page with the settings in book.json, and checks how the
 * caret and the full stops behave in the styled text. Books are written straight to disk, so a
 * test can change book.json behind the app's back and watch the page follow. The functions marked
 * as running in the page are sent there as source, so they can use nothing from the rest of the
 * file.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { NEW_BOOK_FOLDERS } from '../../src/shared/book/folders'
import { THEMES } from '../../src/shared/bookStyle/themes'
import { launchApp } from '../support/launchApp'
import { tempFolder, writeFiles } from '../support/tempFolder'

/**
 * Has one paragraph for each thing to be measured: the first carries the drop cap, the second
 * follows another paragraph and so shows the indent, and the bold capitals become the label.
 */
const CHAPTER = '# The Second Bell\n\nהגאות כבר החליטה.\n\nShe wrote down the time.\n\n**YOUR TURN**\n'

/**
 * Takes the first look of a theme and lays the changes over its style, so a test names only what
 * differs from the theme.
 */
function bookJson(themeId: string, changes: object, language: string): string {
  const { fontFamily, fontSize, style } = THEMES.find(({ id }) => id === themeId)!.looks[0]!
  return JSON.stringify({
    version: 1,
    format: 'markdown',
    folders: NEW_BOOK_FOLDERS,
    order: ['Bell.md'],
    pageSetup: { fontFamily, fontSize },
    style: { ...style, ...changes },
    meta: { language },
  })
}

/** Runs in the page. */
function lookOnScreen() {
  // The second argument reaches pseudo-elements such as ::before, which have no element of their
  // own to select.
  const of = (selector: string, part?: string) => getComputedStyle(document.querySelector(`.paper ${selector}`)!, part)
  const { fontFamily, textAlign, textIndent, direction } = of('p + p')
  return {
    text: [fontFamily.split(',')[0], textAlign, textIndent, direction],
    title: [of('h1').fontFamily.split(',')[0], of('h1').fontSize, of('h1').fontVariantCaps],
    number: of('h1', '::before').content,
    dropCap: of('p', '::first-letter').getPropertyValue('initial-letter'),
    // The design has a label of its own, which must not show through.
    label: [of('.label-caps').fontSize, of('.label-caps').textTransform],
  }
}

test('the open page takes the look of book.json at once, and its file stays as it is', async () => {
  const book = tempFolder({ 'book.json': bookJson('fiction', {}, 'en'), 'Chapters/Bell.md': CHAPTER })
  const { page } = await launchApp({ book })
  await page.getByText('She wrote down the time.').waitFor()
  expect(await page.evaluate(lookOnScreen)).toEqual({
    text: ['"EB Garamond"', 'justify', '24px', 'ltr'],
    title: ['"EB Garamond"', '32px', 'small-caps'],
    number: 'none',
    dropCap: 'normal',
    label: ['16px', 'none'],
  })

  // Only book.json is rewritten while the app is open. The page has to notice it by itself, hence
  // the poll.
  writeFiles(book, {
    'book.json': bookJson('self-help', { chapterNumbers: 'roman', dropCap: 3, workbook: true }, 'he'),
  })
  await expect
    .poll(() => page.evaluate(lookOnScreen))
    .toEqual({
      text: ['"EB Garamond"', 'start', '0px', 'rtl'],
      title: ['Poppins', '25.6px', 'normal'],
      number: '"Chapter I"',
      dropCap: '3',
      label: ['12.48px', 'none'],
    })
  // The chapter number and the drop cap are matters of style and must not find their way into the
  // Markdown.
  expect(readFileSync(join(book, 'Chapters/Bell.md'), 'utf8')).toBe(CHAPTER)
})

test('the start of a chapter’s first line is before its drop cap, and that of the next line beside it', async () => {
  const file = 'Chapters/Bell.md'
  const book = tempFolder({
    'book.json': bookJson('fiction', { dropCap: 3 }, 'en'),
    [file]: `# Bell\n\nFar ${'out '.repeat(40)}\n\nNear`,
  })
  const { page, frame } = await launchApp({ book })
  const text = page.locator('.drop-cap')
  // Far enough to the right to land in the first line beside the large letter, and not on the
  // letter.
  await text.click({ position: { x: 200, y: 8 } })
  // “A” goes to the start of the first line, before the large F, and “b” to the start of the
  // second, which turns an “out” into “bout”.
  for (const key of ['Home', 'A', 'ArrowDown', 'Home', 'b']) await frame.keyboard.press(key)
  expect(await text.textContent()).toMatch(/^AFar (out )+bout /)
  // Shift+Home must select back to the very start, the large letter included, so that “C” replaces
  // the whole first line. Whether the space at the line's end goes with it is left open.
  for (const key of ['ArrowUp', 'End', 'Shift+Home', 'C']) await frame.keyboard.press(key)
  expect(await text.textContent()).toMatch(/^C ?bout /)
  await page.locator('.ProseMirror h1').click()
  // Coming from the heading, Home must again lead in front of the large letter, so that “D” stands
  // before “C”.
  for (const key of ['ArrowDown', 'Home', 'D']) await frame.keyboard.press(key)
  expect(await text.textContent()).toMatch(/^DC/)
})

/** Runs in the page. The side of its line's last letter on which each full stop stands. */
function fullStops(text: Element): string[] {
  const sides: string[] = []
  const words = document.createTreeWalker(text, NodeFilter.SHOW_TEXT)
  while (words.nextNode()) {
    const node = words.currentNode as Text
    // Measures a single character, because its place on the screen depends on the direction of the
    // text and not on its index.
    const left = (at: number) => {
      const range = new Range()
      range.setStart(node, at)
      range.setEnd(node, at + 1)
      return range.getBoundingClientRect().left
    }
    // Looks at text nodes, so bold or italic words split a paragraph but only the piece with the
    // full stop counts. If the stop lies left of the letter before it, the text runs from right to
    // left.
    if (node.data.endsWith('.')) sides.push(left(node.length - 1) < left(node.length - 2) ? 'left' : 'right')
  }
  return sides
}

// The last paragraph of the Hebrew book begins with “Google” and must still run to the left, so
// the first word alone does not decide. “House.” and “Of Acre.” are two lines of one paragraph,
// and each gives a side.
test.each([
  ['en', 'היא *נסעה* אל New York בחורף.\n\n- בקיץ.\n\nHere שלום is peace.\n', ['left', 'left', 'right']],
  ['he', '# Now.\n\nBy **Salt** עכו House.\\\nOf Acre.\n\nGoogle היא חברה.\n', ['right', 'right', 'right', 'left']],
])('in a book in “%s” a paragraph in another script keeps its full stop at its end', async (language, text, sides) => {
  const book = tempFolder({ 'book.json': bookJson('fiction', {}, language), 'Chapters/Bell.md': text })
  const { page } = await launchApp({ book })
  await expect.poll(() => page.locator('.paper .ProseMirror').evaluate(fullStops)).toEqual(sides)
})
