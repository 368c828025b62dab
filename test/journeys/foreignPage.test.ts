/*
 * Opens a Markdown page with wrapped lines, a comment, a footnote and an HTML list, then types a
 * word at a wrapped line's end. The file must afterwards equal the original except for that word,
 * so whatever the editor rewrites on its own makes the test fail.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

const PAGE = `---
title: Tide
---

By the time the *second* bell went,[^1] the tide
had already decided, <!-- check the almanac --> and it
filled the channel.

\tThe boats came in.

<ol type="a"><li><p>The pilot first</p></li></ol>

[^1]: At six.
`

test('a file from another program has its letters before a list, and typing at a wrapped line’s end changes nothing else', async () => {
  const book = tempFolder({
    'book.json': JSON.stringify({ version: 1, format: 'markdown', folders: { chapters: 'Chapters' } }),
    'Chapters/Tide.md': PAGE,
  })
  const app = await launchApp({ book })
  await app.page.locator('.ProseMirror:focus').waitFor()
  expect(await app.page.locator('.ProseMirror ol').evaluate((list) => getComputedStyle(list).listStyleType)).toBe(
    'lower-alpha',
  )
  // The browser puts the letters inside the element that stands for the line's end.
  await app.page
    .locator('[data-md-wrap]')
    .first()
    .evaluate((wrap) => {
      // The listener is in place before the caret moves, or the event could be missed. Typing
      // starts after it fires, and the empty callback keeps the event itself from being sent back
      // to the test.
      const moved = new Promise((resolve) => document.addEventListener('selectionchange', resolve, { once: true }))
      getSelection()!.collapse(wrap.firstChild, 1)
      return moved.then(() => {})
    })
  await app.frame.keyboard.type('itself ')

  // The word lands after the line break, so “\nhad” becomes “\nitself had”.
  await expect
    .poll(() => readFileSync(join(book, 'Chapters/Tide.md'), 'utf8'))
    .toBe(PAGE.replace('\nhad', '\nitself had'))
})
