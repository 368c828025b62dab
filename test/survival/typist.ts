// A process that writes in a book, and renames, renumbers and removes its pages, until it is killed. It tells which
// words the author would miss from now on, and which of them she has replaced herself.
// Arguments: the book folder, and a prefix for its words.

import { randomInt } from 'node:crypto'
import { writeSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { inPageTurn } from '../../src/core/book/bookTurn'
import { finishWork } from '../../src/core/book/finishWork'
import { clearLeftovers } from '../../src/core/book/leftovers'
import { loadProject } from '../../src/core/book/loadProject'
import { createPage, deleteChapter, movePage } from '../../src/core/book/pages/pageOperations'
import { readChapterFile, restoreSnapshot, saveChapterFile } from '../../src/core/book/pages/pageStore'
import { renameChapter, renamePageFiles } from '../../src/core/book/pages/renamePages'
import { numberChaptersAutomatically, renumberChapters } from '../../src/core/book/pages/renumbering'
import { listSnapshots, takeSnapshot } from '../../src/core/book/pages/snapshots'
import { unfinishedWork } from '../../src/core/book/unfinishedWork'
import type { ProjectRecord } from '../../src/shared/book/project'

const [root = '', prefix = ''] = process.argv.slice(2)
const pick = <T>(choices: readonly T[]) => choices[randomInt(choices.length || 1)]!
const NAMES = ['Chapter 1', 'Chapter 2', 'Chapter 3', 'Chapter 7', 'Dusk', 'Ebb']
const wordIn = (text: string) => /word-\w+-\d+/.exec(text)?.[0]
let count = 0

/** Of a save, or of one that is about to begin. */
export interface Typed {
  begun?: boolean
  word: string
  /** The author's own words that these take the place of. */
  replaced?: string
}

const tell = (typed: Typed) => writeSync(1, `${JSON.stringify(typed)}\n`)

/** Types some time on one page, and chooses between her version and another program's as soon as she is asked. */
async function write(_: ProjectRecord, file: string): Promise<void> {
  let before = wordIn(await readChapterFile(root, file))
  for (let saves = randomInt(1, 4); saves > 0; saves--) {
    const word = `word-${prefix}-${++count}`
    const text = `# Chapter ${randomInt(1, 9)}\n\n${'She wrote on.\n'.repeat(randomInt(50))}${word}\n`
    tell({ begun: true, word, replaced: before })
    const result = await saveChapterFile(root, file, text)
    if (!result.ok && !result.changedElsewhere) return
    // What another program has written over is not replaced by her.
    tell({ word, replaced: result.ok ? before : undefined })
    before = word
    if (result.ok) continue
    if (randomInt(2)) {
      const mine = await saveChapterFile(root, file, text, true)
      if (!mine.ok) return
    } else {
      await inPageTurn(root, file, (page) => takeSnapshot(root, page, text))
      before = wordIn(await readChapterFile(root, file))
    }
  }
}

const newPage = (project: ProjectRecord) => createPage(project, { section: 'book', name: pick(NAMES), text: '# New\n' })

const STEPS: ((project: ProjectRecord, file: string, other: string) => Promise<unknown>)[] = [
  (project, file) => renameChapter(project, file, pick(NAMES)),
  (project, file, other) =>
    renamePageFiles(
      project,
      [file, other].map((file) => ({ file, to: pick(NAMES) })),
    ),
  (project) => renumberChapters(project, true),
  (project) => numberChaptersAutomatically(project, true),
  (project, file) => movePage(project, file, 'notes'),
  (project, file) => deleteChapter(project, file, (path) => rm(path)),
  newPage,
  async (_, file) => {
    const snapshots = await listSnapshots(root, file)
    if (snapshots.length > 0) await restoreSnapshot(root, file, pick(snapshots).id)
  },
]

const opened = await loadProject(root)
const cutOff = await unfinishedWork(root)
if (cutOff) await finishWork(opened, cutOff).catch(() => {})
await clearLeftovers(opened)

for (;;) {
  const project = await loadProject(root)
  const files = project.chapters.map(({ file }) => file)
  const step = files.length < 3 ? newPage : randomInt(3) ? write : pick(STEPS)
  // Any step may fail where another program takes or makes a page meanwhile.
  await step(project, pick(files), pick(files)).catch(() => {})
}
