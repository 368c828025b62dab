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
import { compare } from './ratio'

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

  /** The mean time of a save while the work runs, counted from when it was due: one long stall would swamp it. */
  const savesDuring = (work: () => Promise<unknown>) => async () => {
    const times: number[] = []
    let working = true
    const done = work().finally(() => {
      working = false
    })
    while (working) {
      const due = performance.now() + 20
      await pause(20)
      await writeAtomic(join(out, 'page.md'), 'words '.repeat(3000))
      times.push(performance.now() - due)
    }
    await done
    return times.reduce((sum, time) => sum + time) / times.length
  }
  await compare('saving a page meanwhile, against saving while zip runs in another process', {
    ours: savesDuring(() => createZip(entries)),
    yardstick: savesDuring(yardstick),
    limit: 2,
    rounds: 3,
  })
})
