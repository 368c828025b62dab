// Writing in the real window, beside the bare editor kit in a window of the same kind.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type App, launchApp } from '../test/support/launchApp'
import { chapter, largeBook, NAMES } from './largeBook'
import { compare, report } from './ratio'
import { launchBareKit, timeKeys } from './typing'

const LONG_NAMES = Array.from({ length: 5 }, (_, place) => `Flood ${place + 1}`)
const longChapter = (name: string) => chapter(name, 1000)

/** The large book, open on a page of one line. */
async function launchBook() {
  const book = largeBook({
    'Chapters/Short.md': 'Slack water.\n',
    ...Object.fromEntries(LONG_NAMES.map((name) => [`Chapters/${name}.md`, longChapter(name)])),
  })
  const app = await launchApp({ book })
  await app.unfold('Chapters')
  const short = app.page.locator('.sidebar .row', { hasText: 'Short' })
  await short.dispatchEvent('click')
  await app.page.getByText('Slack water.').waitFor()
  return { app, book }
}

/** From the click on a page of the list, or the call of the bare kit, to the first frame that shows the text. */
function timeOpening(app: App, name: string, text: string): Promise<number> {
  return app.page.evaluate(
    async ([name, text]) => {
      const { openText } = window as { openText?(text: string): void }
      const row = [...document.querySelectorAll<HTMLElement>('.row')].find((row) => row.textContent === name)
      const firstWords = text.replace('# ', '').split('\n')[0]
      const frame = () => new Promise(requestAnimationFrame)
      // Both begin at the same point between two frames.
      await frame().then(() => scheduler.postTask(() => {}))
      const start = performance.now()
      if (openText) openText(text)
      else row!.click()
      do await frame()
      while (document.querySelector('.ProseMirror[contenteditable="true"] > *')?.textContent !== firstWords)
      await scheduler.postTask(() => {})
      return performance.now() - start
    },
    [name, text] as const,
  )
}

async function timeOpeningChapter(app: App, name: string, text = chapter(name)): Promise<number> {
  await timeOpening(app, 'Short', 'Slack water.')
  return timeOpening(app, name, text)
}

/**
 * From a key, through its autosave, until the book has been reloaded after `book-changed`. Counts CPU time, since on a
 * busy machine any task may be descheduled.
 */
async function longestTask(app: App, key: string): Promise<number> {
  const browser = app.frame.context().browser()!
  await browser.startTracing(undefined, { categories: ['toplevel'] })
  await app.frame.keyboard.press(key)
  await app.page.waitForTimeout(4000)
  const events: TraceEvent[] = JSON.parse((await browser.stopTracing()).toString()).traceEvents
  const pageThreads = events.filter(({ args }) => args?.name === 'CrRendererMain').map(({ tid }) => tid)
  const tasks = events.filter(({ tid, tdur }) => tdur && pageThreads.includes(tid))
  expect(tasks.length).toBeGreaterThan(0)
  return Math.max(...tasks.map(({ tdur }) => tdur! / 1000))
}

interface TraceEvent {
  tid: number
  /** Microseconds of the thread's own time. */
  tdur?: number
  args?: { name?: string }
}

test('opening a chapter and typing in it', async () => {
  const bare = await launchBareKit()
  const { app } = await launchBook()
  const openLong = (where: App, name: string) => timeOpeningChapter(where, name, longChapter(name))
  // Each round opens a chapter that is not parked yet.
  const unread = NAMES.values()
  await compare('opening a chapter of 10,000 words', {
    ours: () => timeOpeningChapter(app, unread.next().value!),
    yardstick: () => timeOpeningChapter(bare, NAMES[0]!),
    limit: 1.5,
    rounds: 15,
  })
  const unreadLong = LONG_NAMES.values()
  await compare('opening a chapter of 100,000 words', {
    ours: () => openLong(app, unreadLong.next().value!),
    yardstick: () => openLong(bare, LONG_NAMES[0]!),
    limit: 2,
    rounds: LONG_NAMES.length,
  })
  await timeOpeningChapter(app, unread.next().value!)
  await timeOpeningChapter(bare, NAMES[0]!)
  await compare('a key in a chapter of 10,000 words', {
    ours: () => timeKeys(app),
    yardstick: () => timeKeys(bare),
    limit: 1.25,
  })

  await timeOpeningChapter(app, unread.next().value!)
  await app.frame.keyboard.press('Control+f')
  await app.page.getByRole('textbox', { name: 'Find', exact: true }).fill('the')
  await app.page.getByText('1 of 2000').waitFor()
  await compare('a key with the find bar open on 2,000 matches', {
    ours: () => timeKeys(app),
    yardstick: () => timeKeys(bare),
    limit: 1.3,
  })
})

test('an autosave in a book of 100 chapters', async () => {
  const { app, book } = await launchBook()
  await timeOpeningChapter(app, NAMES[0]!)
  const longest: number[] = []
  for (const typed of ['a', 'ab', 'abc']) {
    longest.push(await longestTask(app, typed.slice(-1)))
    expect(readFileSync(join(book, `Chapters/${NAMES[0]}.md`), 'utf8')).toContain(`\n${typed}By the time`)
  }
  report('the longest task from a key to its autosave, in processor time', Math.max(...longest), 50, 1)
})
