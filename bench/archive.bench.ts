import { execFile, spawnSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { test } from 'vitest'
import { createZip } from '../src/core/archive/createZip'
import { saveChapterFile } from '../src/core/book/pages/pageStore'
import { chapterFiles, tempBook } from '../test/support/tempBook'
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

/** The same book packed by us, and by the system's zip in a process of its own. */
function packers() {
  const entries = largeBook()
  const folder = tempFolder(Object.fromEntries(entries.map(({ name, data }) => [name, data])))
  const zip = join(tempFolder(), 'book.zip')
  return {
    ours: async () => writeFile(zip, await createZip(entries)).then(() => rm(zip)),
    yardstick: () => promisify(execFile)('zip', ['-9qr', zip, '.'], { cwd: folder }).then(() => rm(zip)),
  }
}

/** The times of the saves made while the work runs, each counted from when it was due. */
async function savesDuring(root: string, work: () => Promise<unknown>): Promise<number[]> {
  const times: number[] = []
  let working = true
  const done = work().finally(() => {
    working = false
  })
  while (working) {
    const due = performance.now() + 20
    await pause(20)
    const result = await saveChapterFile(root, 'Chapters/One.md', `${due} ${'words '.repeat(3000)}`)
    if (!result.ok) throw new Error(result.error)
    times.push(performance.now() - due)
  }
  await done
  return times
}

test.runIf(hasZip)('an archive of 200 MB', async () => {
  await compare('making a ZIP of 200 MB, against zip -9', { ...packers(), limit: 1.2, rounds: 3 })
})

// Another process cannot block a save, but it loads the machine just as much.
test.runIf(hasZip)('saving a page while an archive is made', async () => {
  const { root } = await tempBook(chapterFiles('One'))
  const { ours, yardstick } = packers()
  const besideOurs: number[] = []
  const besideZip: number[] = []
  for (let round = 0; round < 3; round++) {
    besideZip.push(...(await savesDuring(root, yardstick)))
    besideOurs.push(...(await savesDuring(root, ours)))
  }
  const mean = (times: number[]) => times.reduce((sum, time) => sum + time) / times.length
  report('a save meanwhile, against one beside zip', mean(besideOurs), mean(besideZip), 2)
})
