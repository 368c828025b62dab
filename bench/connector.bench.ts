/*
 * Times the connector from outside, as a client meets it: how soon a fresh process answers its
 * first request, and how long a search through a large book takes. The first is compared with a
 * Node process that only writes a newline, the second with reading the same pages from disk one
 * after another. The search runs over one connection that stays open, so no start of a process is
 * counted in it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { CONNECTOR_SCRIPT, connectClient, grant } from '../test/support/connector'
import { writeBooks } from '../test/support/shelvedBooks'
import { tempFolder } from '../test/support/tempFolder'
import { compare } from './ratio'

/** From the start of a Node process to its first output. */
async function untilOutput(script: string): Promise<number> {
  const start = performance.now()
  const child = spawn(process.execPath, [script])
  // Both scripts are sent the request, though only the connector needs it before it says anything.
  child.stdin.write(`${JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'initialize', params: {} })}\n`)
  await once(child.stdout, 'data')
  const took = performance.now() - start
  // The time is already taken, so the shutdown is not counted. Closing the input lets the process
  // end, and waiting for that keeps it from running on beside the next one.
  child.stdin.end()
  await once(child, 'close')
  return took
}

test('starting', async () => {
  // It has to print something, because `untilOutput` waits for the first output.
  const empty = join(tempFolder({ 'empty.cjs': 'require("fs").writeSync(1, "\\n")' }), 'empty.cjs')
  await compare('the connector answers initialize, against an empty Node process', {
    ours: () => untilOutput(CONNECTOR_SCRIPT),
    yardstick: () => untilOutput(empty),
    limit: 2,
    rounds: 21,
  })
})

test('searching', async () => {
  const paragraph = `${'“The tide came in,” she said, and the boats rose. '.repeat(10)}\n\n`
  const pages = Array.from({ length: 60 }, (_, number) => `Chapters/${number} Chapter.md`)
  // A paragraph is 100 words, so 50 of them make a page of 5,000 and the 60 pages make 300,000.
  const files = Object.fromEntries(pages.map((page) => [page, paragraph.repeat(50)]))
  const others = Object.fromEntries(Array.from({ length: 9 }, (_, number) => [`Other ${number}`, {}]))
  const books = writeBooks({ ...others, Tides: { files } })
  const env = { FOLVANE_DATA_DIR: await grant({ books: Object.values(books) }) }
  const client = await connectClient({ command: process.execPath, args: [CONNECTOR_SCRIPT], env })
  const search = () => client.callTool({ name: 'search_book', arguments: { book: 'Tides', query: 'lighthouse' } })
  // The word is on no page, so no early match can cut the search short. This also confirms that
  // the book is found and searched before anything is timed.
  expect(JSON.stringify(await search())).toContain('does not appear')
  await compare('search_book over 300,000 words on a shelf of ten, against reading page by page', {
    ours: search,
    async yardstick() {
      for (const page of pages) await readFile(join(books.Tides, page), 'utf8')
    },
    limit: 3,
    rounds: 21,
  })
})
