import { chmodSync, cpSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { encode } from '../../src/desktop/chromium/cbor'
import { OUT_FOLDER } from '../support/builtApp'
import { freePort } from '../support/drivenWindow'
import { type AppProcess, launchApp, spawnApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

/** Answers the first command as version 120 would, and ends at the next, which closes it. */
const OLD_BROWSER = `#!${process.execPath}
const fs = require('node:fs')
const answer = Buffer.from('${encode({ id: 1, result: { product: 'Chrome/120.0.1' } }).toString('hex')}', 'hex')
let answered = 0
fs.createReadStream('', { fd: 3 }).on('data', () => (answered ? process.exit() : (answered = fs.writeSync(4, answer))))`

/**
 * Holds the port open until the test ends, so the application finds it in use. It has to be called
 * while a test is running, because the closing is registered with that test.
 */
async function takenPort(): Promise<string> {
  const port = await freePort()
  const server = createServer().listen(port, '127.0.0.1')
  onTestFinished(() => void server.close())
  return String(port)
}

function oldBrowser(): string {
  // The ending cjs lets the script use require, and the mode makes it executable, so that its
  // first line can start it with the Node that runs the tests.
  const program = join(tempFolder({ 'old.cjs': OLD_BROWSER }), 'old.cjs')
  chmodSync(program, 0o755)
  return program
}

// The starts are functions, so each process is spawned within its own test and not while the table
// is built. For the last row, a file sits where the profile's folder would have to be.
test.each<[string, () => AppProcess | Promise<AppProcess>, RegExp]>([
  ['no browser', () => spawnApp([], { env: { CHROMIUM: '', PATH: '' } }), /^Please install Chromium/],
  ['a browser that does not run', () => spawnApp([], { env: { CHROMIUM: 'no-such' } }), /no-such did not start/],
  ['an old browser', () => spawnApp([], { env: { CHROMIUM: oldBrowser() } }), /is version 120: update it/],
  ['a taken port', async () => spawnApp(['--debug-port', await takenPort()]), /^Port \d+ is taken/],
  ['no room for a profile', () => spawnApp([], { home: tempFolder({ 'data/Browser': '' }) }), /cannot be written to/],
])('%s ends the start with one sentence', async (_, start, sentence) => {
  const app = await start()
  expect(await app.exited).toBe(1)
  // Only the last line is compared, as other output may come before the sentence.
  expect(app.output().trim().split('\n').at(-1)).toMatch(sentence)
})

test('without a display it says so, and can still show its window in a picture', async () => {
  const file = join(tempFolder(), 'window.png')
  const app = spawnApp(['--screenshot', file])
  expect(await app.exited).toBe(0)
  expect(app.output()).toMatch(/^There is no display.*\n$/)
  const png = readFileSync(file)
  // Bytes 1 to 3 of a PNG spell its name, and its width is a big-endian number at byte 16. The
  // picture is therefore 1360 pixels wide.
  expect([png.toString('latin1', 1, 4), png.readUInt32BE(16)]).toEqual(['PNG', 1360])
})

test('a browser that may not read the application’s files opens its window all the same', async () => {
  const outFolder = join(tempFolder(), 'out')
  // A file is about to be taken away, so this works on a copy and leaves the built application
  // whole for the other tests.
  cpSync(OUT_FOLDER, outFolder, { recursive: true })
  rmSync(join(outFolder, 'pages/start.html'))
  const app = await launchApp({ outFolder })
  await app.chooseMenu('File')
  await app.menuItem('Open Book…').waitFor()
})

test('a second copy runs beside the first, which keeps the lasting storage', async () => {
  // This function is sent to the page and runs there, so it can use nothing from the test around
  // it.
  const stored = () => localStorage.getItem('whose')
  const first = await launchApp()
  await first.page.evaluate(() => localStorage.setItem('whose', 'first'))
  // Both copies share one home. The second finds no stored value, so it does not see the first
  // one's storage, and closing it must not disturb what the first keeps.
  const second = await launchApp({ home: first.home })
  expect(await second.page.evaluate(stored)).toBeNull()
  await second.close()
  expect(await second.exited).toBe(0)
  expect(await (await first.restart()).page.evaluate(stored)).toBe('first')
})

test('a quit while the window is still opening ends the application without complaint', async () => {
  const port = await freePort()
  const app = spawnApp(['--debug-port', String(port)])
  // An answer from the debugging port shows that the browser is up. Interrupting any earlier would
  // test a different moment of the start.
  await vi.waitFor(() => fetch(`http://127.0.0.1:${port}/json/version`))
  app.process.kill('SIGINT')
  // Exit code 0, and nothing printed beyond the line about the display.
  expect([await app.exited, app.output()]).toEqual([0, expect.stringMatching(/^There is no display.*\n$/)])
})
