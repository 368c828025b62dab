// A House Library of 500 books. The yardstick is the 50 ms from which the browser calls a task long.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { HouseState } from '../src/main/house/rules/state'
import { EDITOR, listedBook, MANAGER, seedHouse } from '../test/support/house'
import { launchApp } from '../test/support/launchApp'
import { longestTaskOf } from './longestTask'
import { report } from './ratio'

const LONG_TASK_MS = 50
const BOOKS = 500

/** One book is made by the rules, and copied in the server's file: 500 imports would take minutes. */
async function largeHouse() {
  const house = seedHouse()
  const id = await listedBook(house)
  // The assignment and the checkout give the book rows in those tables too, so that there is
  // something to copy for each of the 500.
  await house.as(MANAGER).assign(id, EDITOR, 'developmental_editor', false)
  await house.as(EDITOR).checkOut(id, 'text')
  const file = join(house.folder, 'house-server.json')
  const state: HouseState = JSON.parse(readFileSync(file, 'utf8'))
  const ids = Array.from({ length: BOOKS }, () => crypto.randomUUID())
  // Repeats all the given rows for every new id and changes only the book they belong to. One
  // assignment becomes 500, one for each book.
  const copied = <Row>(rows: Row[]) => ids.flatMap((book) => rows.map((row) => ({ ...row, book })))
  // 7919 shares no factor with 500, so each title from 0 to 499 appears once, but out of order:
  // the second book is Tide 419, the third Tide 338. Sorting therefore has real work to do. The
  // 300 author names repeat after the 300th book, so some have two books.
  const large: HouseState = {
    ...state,
    books: ids.map((id, n) => ({
      ...state.books[0]!,
      id,
      title: `Tide ${(n * 7919) % BOOKS}`,
      author: `Author ${n % 300}`,
      at: n + 1,
    })),
    assignments: copied(state.assignments),
    checkouts: copied(state.checkouts),
    versions: copied(state.versions),
  }
  writeFileSync(file, JSON.stringify(large))
  return house
}

test.each([
  ['an editor', EDITOR, false],
  ['a manager', MANAGER, true],
])('the House Library of %s', async (who, email, managesHouses) => {
  const { page, frame } = await launchApp({ env: (await largeHouse()).variablesFor(email, { managesHouses }) })
  // Not through locators, whose search of the page would count as a task.
  const drawn = () =>
    page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 200))))
  // Matches the beginning of the label, so the rest of its wording may vary. A missing control
  // throws here, before anything is measured.
  const focus = (label: string) =>
    page.evaluate((label) => document.querySelector<HTMLElement>(`[aria-label^="${label}"]`)!.focus(), label)

  // Undefined when no book is listed, which counts as one more state of the list in the check
  // below.
  const firstTitle = () => page.evaluate(() => document.querySelector('[data-book] > .strong')?.textContent)

  async function longestTask(name: string, label: string, keys: string[]) {
    // Collects the title at the top before the first key and after each one. If it never changed,
    // the keys did not reach the control and a short task would mean nothing.
    const firsts = new Set([await firstTitle()])
    await focus(label)
    const longest = await longestTaskOf(frame, async () => {
      // Every key waits for a frame and another 200 ms, so its work is drawn before the next key
      // and does not merge with it.
      for (const key of keys) firsts.add(await frame.keyboard.press(key).then(drawn).then(firstTitle))
    })
    expect(firsts.size).toBeGreaterThan(1)
    report(`the longest task while ${who} ${name} ${BOOKS} books`, longest, LONG_TASK_MS, 1)
  }

  await page.getByRole('tab', { name: 'Gull Books' }).click()
  await page.waitForFunction(() => document.querySelector('[data-book]'))
  await drawn()
  await longestTask('sorts', 'Sort by', Array(4).fill('ArrowUp'))
  // Narrows the list twice and then takes both letters back, so the last key has to bring back all
  // the books.
  await longestTask('searches', 'Search', ['4', 'x', 'Backspace', 'Backspace'])
  await longestTask('filters', 'Author', ['ArrowDown', 'ArrowDown', 'Home'])

  // The last book in the order of titles is reached by scrolling.
  await page.waitForFunction(() => {
    // Scrolls a little further at each check until the title turns up. Titles are compared as
    // text, so Tide 99 comes after Tide 499 and stands last.
    document.querySelector('.screen')!.scrollBy(0, 500)
    return [...document.querySelectorAll('[data-book] > .strong')].some(({ textContent }) => textContent === 'Tide 99')
  })
})
