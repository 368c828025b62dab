import { execFile, spawnSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { test } from 'vitest'
import { createZip } from '../src/core/archive/createZip'
import { writeAtomic } from '../src/core/files/writeAtomic'
import { tempFolder } from '../test/support/tempFolder'
import { compare, report } from './ratio'

const MB = 1024 * 1024
const hasZip = spawnSync('zip', ['-v']).status === 0

/** 200 MB as a large book has them: photos that will not shrink, and text that does. */
function largeBook() {
  const words = Array.from({ length: 5000 }, (_, n) => randomBytes(1 + (n % 5)).toString('hex'))
  const prose = () => Array.from({ length: MB / 4 }, () => words[Math.floor(Math.random() ** 3 * words.length)])
  return [
    ...Array.from({ length: 36 }, (_, n) => ({ name: `${n}.jpg`, data: randomBytes(5 * MB) })),
    ...Array.from({ length: 20 }, (_, n) => ({
      name: `${n}.md`,
      data: Buffer.from(prose().join(' ')).subarray(0, MB),
    })),
  ]
}

test.runIf(hasZip)('an archive of 200 MB', async () => {
  const entries = largeBook()
  const folder = tempFolder(Object.fromEntries(entries.map(({ name, data }) => [name, data])))
  const out = tempFolder()
  const zip = join(out, 'book.zip')
  const ours = async () => writeFile(zip, await createZip(entries)).then(() => rm(zip))
  const yardstick = () => promisify(execFile)('zip', ['-9qr', zip, '.'], { cwd: folder }).then(() => rm(zip))
  await compare('making a ZIP of 200 MB, against zip -9', { ours, yardstick, limit: 1.2, rounds: 3 })
})

test('saving a page while an archive is made', async () => {
  const entries = largeBook()
  const page = join(tempFolder(), 'page.md')
  const start = performance.now()
  let working = true
  let longest = 0
  const saving = (async () => {
    while (working) {
      const due = performance.now() + 20
      await pause(20)
      await writeAtomic(page, 'words '.repeat(3000))
      longest = Math.max(longest, performance.now() - due)
    }
  })()
  await createZip(entries)
  working = false
  await saving
  // A save that had to wait for the archive would come out at 1.
  report('the slowest save meanwhile, against making the ZIP', longest, performance.now() - start, 0.1)
})
