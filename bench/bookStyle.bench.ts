/*
 * Measures two costs of a richly styled book: writing its stylesheet, and typing into a chapter
 * that carries a number, a drop cap and workbook marks. The first is set against the browser
 * parsing the same CSS, the second against the same editor with the plugins for those marks
 * removed. Both sides of each comparison repeat the work many times and return the mean for one
 * repetition, since a single one is too short to time well.
 */
import type { Editor } from '@tiptap/core'
import { test } from 'vitest'
import { NEW_BOOK_FOLDERS } from '../src/shared/book/folders'
import { bookStyleCss } from '../src/shared/bookStyleCss/bookStyleCss'
import { buildWithPage } from '../test/support/builtApp'
import { BUSY_STYLE } from '../test/support/busyStyle'
import { launchApp } from '../test/support/launchApp'
import { tempFolder } from '../test/support/tempFolder'
import { compare } from './ratio'

const TIMES = 1000

test('the stylesheet of a style that sets everything', async () => {
  const { page } = await launchApp({ outFolder: buildWithPage('<!doctype html>') })
  const css = bookStyleCss(BUSY_STYLE, 'print')
  await compare('writing a style’s CSS, against the browser’s parsing it', {
    ours() {
      const start = performance.now()
      for (let n = 0; n < TIMES; n++) bookStyleCss(BUSY_STYLE, 'print')
      return (performance.now() - start) / TIMES
    },
    yardstick: () =>
      page.evaluate(
        ([css, times]) => {
          const start = performance.now()
          for (let n = 0; n < times; n++) new CSSStyleSheet().replaceSync(css)
          return (performance.now() - start) / times
        },
        [css, TIMES] as const,
      ),
    limit: 1,
  })
})

/** Runs in the page. Returns the time of one key with its layout, while these plugins are taken out. */
function timeOfKey(without: string[]): number {
  // Tiptap keeps its editor on the editable element itself, which lets code in the page reach it
  // without any help from the app.
  const { editor } = document.querySelector<HTMLElement & { editor: Editor }>('.ProseMirror')!
  const { view, state } = editor
  // The state read above still holds the old document and all its plugins. An empty list takes
  // nothing out, so both sides run the same code.
  editor.unregisterPlugin(without)
  const keys = 50
  const start = performance.now()
  for (let n = 0; n < keys; n++) {
    // Every sixth key is a space, beginning with the first, so the 50 keys make words of five
    // letters instead of one endless word.
    view.dispatch(view.state.tr.insertText(n % 6 ? 'a' : ' '))
    // Asking for the box forces the layout at once. Otherwise the browser could put it off until
    // after the loop, and the time would miss it.
    view.dom.getBoundingClientRect()
  }
  const time = (performance.now() - start) / keys
  // Puts back the text and the plugins together, so the next call starts from the same chapter.
  view.updateState(state)
  return time
}

test('a key in a workbook chapter of 10,000 words', async () => {
  const paragraph = `${'The tide came in behind the sandbar without any fuss. '.repeat(5)}\n\n`
  // Each section has four paragraphs of 50 words, so 50 sections make 10,000 words, not counting
  // the marks.
  const section = `**YOUR TURN**\n\n${paragraph.repeat(4)}> **TIP:** look\n\n- ☐ Note the hour\n\n`
  const book = tempFolder({
    'book.json': JSON.stringify({
      format: 'markdown',
      folders: NEW_BOOK_FOLDERS,
      style: { ...BUSY_STYLE, styles: {} },
    }),
    'Chapters/Tides.md': `# Tides\n\n${section.repeat(50)}`,
  })
  const { page } = await launchApp({ book })
  await page.locator('.drop-cap').waitFor()
  // After a callout and its list, the first paragraph is the next YOUR TURN and the second is
  // plain prose. The 26th match puts the cursor about halfway down the chapter.
  await page.locator('.callout + ul + p + p').nth(25).click()
  await compare('a key with number, drop cap and workbook marks, against one without', {
    ours: () => page.evaluate(timeOfKey, []),
    yardstick: () => page.evaluate(timeOfKey, ['chapterNumber', 'dropCap', 'blockClasses']),
    limit: 1.5,
  })
})
