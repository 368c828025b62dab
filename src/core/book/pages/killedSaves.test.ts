import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type TempBook, tempBook } from '../../../../test/support/tempBook'
import { restoreSnapshot, saveChapterFile } from './pageStore'
import { listSnapshots, SNAPSHOT_EVERY_MS } from './snapshots'

const A = 'Chapters/A.md'

/** After so many changes of the disk nothing changes it any more, as after a kill. */
const life = vi.hoisted(() => ({ left: Infinity }))

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  const dying =
    <Args extends unknown[], Result>(change: (...args: Args) => Promise<Result>) =>
    async (...args: Args) => {
      if (life.left-- <= 0) throw new Error('killed')
      return change(...args)
    }
  return { ...fs, open: dying(fs.open), rename: dying(fs.rename), link: dying(fs.link), rm: dying(fs.rm) }
})

/** What happens to a page, each with the texts that its History must have from then on. */
const STEPS: [inHistory: string, step: (book: TempBook) => unknown][] = [
  ['first one', ({ root }) => saveChapterFile(root, A, 'one')],
  ['first two', ({ root }) => saveChapterFile(root, A, 'two')],
  ['first two', ({ write }) => write({ [A]: 'his' })],
  ['first two three', ({ root }) => saveChapterFile(root, A, 'three')],
  ['first two his four', ({ root }) => saveChapterFile(root, A, 'four', true)],
  ['first two his four', () => vi.advanceTimersByTime(SNAPSHOT_EVERY_MS + 1)],
  ['first two his four five', ({ root }) => saveChapterFile(root, A, 'five')],
  ['first two his four five', ({ root }) => rmSync(join(root, A))],
  ['first two his four five', ({ root }) => restoreFirst(root)],
  ['first two his four five six', ({ root }) => saveChapterFile(root, A, 'six')],
]

async function restoreFirst(root: string): Promise<void> {
  const first = (await listSnapshots(root, A)).find(({ size }) => size === 'first'.length)
  await restoreSnapshot(root, A, first!.id)
}

function missing(root: string, texts: string): string[] {
  const folder = join(root, '.kvlettrow/snapshots/Chapters - A')
  const names = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.md')) : []
  const there = names.map((name) => readFileSync(join(folder, name), 'utf8'))
  return texts.split(' ').filter((text) => text && !there.includes(text))
}

/** Takes the steps until this many changes of the disk are made. Returns whether it came to that. */
async function killedAfter(changes: number): Promise<boolean> {
  const book = await tempBook({ [A]: 'first' })
  let before = ''
  life.left = changes
  try {
    for (const [after, step] of STEPS) {
      await Promise.resolve(step(book)).catch(() => {})
      const isCutOff = life.left < 0
      // A step that was cut off may have stored its text already, in the place of the one before.
      if (!isCutOff || missing(book.root, after).length > 0)
        expect(missing(book.root, isCutOff ? before : after), `after ${changes} changes of the disk`).toEqual([])
      if (isCutOff) return true
      before = after
    }
    return false
  } finally {
    life.left = Infinity
  }
}

test('whenever the application is killed, History has each text that was saved or replaced before', {
  timeout: 120_000,
}, async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  let changes = 0
  while (await killedAfter(changes)) changes++
  expect(changes).toBeGreaterThan(STEPS.length)
})
