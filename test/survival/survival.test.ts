/*
 * Kills writer processes at random moments, 50 times per author and book, and checks that each
 * book is still in a state its author had announced. bookOf builds a book with known pages;
 * killOften spawns the author script on it and reads one JSON report per line. The reports widen
 * or narrow a list of allowed states, and what the next process finds, or stateOf at the end, must
 * be in that list.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { expect, test } from 'vitest'
import { clearLeftovers } from '../../src/core/book/leftovers'
import { loadProject } from '../../src/core/book/loadProject'
import { isRunning } from '../../src/core/files/fileLock'
import { bundledScript } from '../support/bundledScript'
import { tempBook } from '../support/tempBook'
import { pageBody, type Report, stateOf } from './bookState'

const PAGES_EACH = 5

/** On a busy machine, a killed process's id may be another's by the end. */
function isLeftByTheDead(name: string): boolean {
  // The digits before the last hyphen are taken as the process id: x.12-ab.kvl-tmp gives 12.
  return name.endsWith('.kvl-tmp') && !isRunning(Number(/(\d+)-\w+\.kvl-tmp$/.exec(name)?.[1]))
}

async function bookOf(authors: string[]): Promise<string> {
  // For authors a and b the ids run from a0 to a4, then b0 to b4, so b0 lies in Chapter 6.md.
  const pages = authors
    .flatMap((author) => Array.from({ length: PAGES_EACH }, (_, n) => author + n))
    .map((id, place) => ({ id, entry: `Chapter ${place + 1}.md` }))
  const link = {
    version: 1,
    language: 'fr',
    of: { language: 'en', folder: '/original' },
    pages: Object.fromEntries(pages.map(({ id, entry }) => [`Chapters/${entry}`, `${id}.md`])),
  }
  // Version 0 matters: stateOf accepts a page without a snapshot only at that version.
  const files = Object.fromEntries(pages.map(({ id, entry }) => [`Chapters/${entry}`, `# ${id}\n\n${pageBody(id, 0)}`]))
  const order = pages.map(({ entry }) => entry)
  return (await tempBook({ ...files, '.kvlettrow/translation.json': JSON.stringify(link) }, { order })).root
}

/** Kills one author after another, and checks each time that the book is as the last one was told, or about to be. */
async function killOften(script: string, root: string, author: string, mode: string, kills: number) {
  const tally = { done: 0, failed: 0, cutOffMoves: 0 }
  let allowed = [await stateOf(root, author)]
  for (let round = 0; round < kills; round++) {
    const child = spawn(process.execPath, [script, root, author, mode], {
      env: {},
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    const closed = once(child, 'close')
    // Counted in reports, so that a slow machine gets as far as a fast one. The first comes before the book is loaded.
    let reportsLeft = Math.floor(Math.random() * 12)
    try {
      for await (const line of createInterface(child.stdout)) {
        const report: Report = JSON.parse(line)
        // With reportsLeft at 3, the fourth report sets the timer. The count then runs on below
        // zero, so no second timer is set.
        if (reportsLeft-- === 0) setTimeout(() => child.kill('SIGKILL'), Math.random() * 30)
        if ('found' in report) {
          expect(allowed).toContainEqual(report.found)
          allowed = [report.found]
        } else if ('trying' in report) allowed.push(report.trying)
        else if ('failed' in report) tally.failed++
        else if ('done' in report) {
          // From [A], trying B gives [A, B] and done leaves [B]. After a failure both stay allowed
          // until a later found or done narrows the list.
          allowed = allowed.slice(-1)
          tally.done++
        }
      }
    } finally {
      // Reached also when an expectation throws, so that the child does not outlive the round.
      child.kill('SIGKILL')
      await closed
    }
    // A child that ended by itself has an exit code. Windows may show one after a kill too, so
    // there it is enough that the timer was set.
    expect(child.exitCode === null || (process.platform === 'win32' && reportsLeft < 0), 'ended by the kill').toBe(true)
    if (existsSync(join(root, '.kvlettrow/moves.json'))) tally.cutOffMoves++
  }
  // No later process reports on what the last kill left, so it is read here.
  expect(allowed).toContainEqual(await stateOf(root, author))
  return tally
}

test('a book survives its writers being killed, a full disk and a second process', { timeout: 300_000 }, async () => {
  const script = await bundledScript(join(import.meta.dirname, 'author.ts'))
  const [first, second, third, onFullDisk, shared] = await Promise.all([
    bookOf(['a']),
    bookOf(['a']),
    bookOf(['a']),
    bookOf(['a']),
    bookOf(['a', 'b']),
  ])
  // The full-disk run must stay first, because its failures are read from tallies[0].
  const tallies = await Promise.all([
    killOften(script, onFullDisk, 'a', 'full-disk', 50),
    ...[first, second, third].map((root) => killOften(script, root, 'a', 'alone', 50)),
    ...['a', 'b'].map((author) => killOften(script, shared, author, 'shared', 50)),
  ])

  // The run proves something only if it got into the states that matter.
  expect(tallies[0].failed).toBeGreaterThan(0)
  expect(tallies.every(({ done }) => done > 0)).toBe(true)
  expect(tallies.some(({ cutOffMoves }) => cutOffMoves > 0)).toBe(true)
  for (const root of [first, second, third, onFullDisk, shared]) {
    await clearLeftovers(await loadProject(root))
    const names = [...readdirSync(root), ...readdirSync(join(root, 'Chapters'))]
    expect(names.filter((name) => /^~.*\.md$/.test(name) || isLeftByTheDead(name))).toEqual([])
  }
})
