// A process that changes a book until it is killed. Before each step it tells what the book should be after it.
// Arguments: the book folder, the letter that its pages' ids begin with, and "alone", "shared" or "full-disk".

import { randomBytes, randomInt } from 'node:crypto'
import { writeSync } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { basename } from 'node:path'
import { loadProject } from '../../src/core/book/loadProject'
import { reorderChapters } from '../../src/core/book/pages/pageOperations'
import { saveChapterFile } from '../../src/core/book/pages/pageStore'
import { renameChapter, renamePageFiles } from '../../src/core/book/pages/renamePages'
import { renumberChapters } from '../../src/core/book/pages/renumbering'
import { updateBookJson } from '../../src/core/book/settings/bookJsonFile'
import { setPageLeftOut, setPageStatus } from '../../src/core/book/settings/pageMarks'
import { type BookState, type PageState, pageBody, type Report, stateOf } from './bookState'

const [root = '', author = '', mode] = process.argv.slice(2)
/**
 * Written synchronously, so the line has left the process before the next step begins and a kill
 * can't lose it in a buffer.
 */
const tell = (report: Report) => writeSync(1, `${JSON.stringify(report)}\n`)
const stemOf = (page: PageState) => basename(page.file, '.md')

tell({ started: true })
const project = await loadProject(root)

/** Changes the state to what is expected, and returns the work that should bring that about. */
type Step = (state: BookState, page: PageState, other: PageState) => () => Promise<unknown>

const ownSteps: Step[] = [
  function save(_, page) {
    // The version goes up now, while the save runs later, so the state is ahead of the disk until
    // the work is done.
    const text = `# ${stemOf(page)}\n\n${pageBody(page.id, ++page.version)}`
    return async () => {
      const result = await saveChapterFile(root, page.file, text)
      // A failed save comes back as a result. Thrown, it reaches the loop's `catch` like the
      // failures of other steps.
      if (!result.ok) throw new Error(result.error)
    }
  },
  function rename(_, page) {
    // The old name is kept for the work, which runs when `page.file` already holds the new one.
    const { file } = page
    // Keeps the number and replaces all behind it: "07 Sea.md" may become "07 1a2b3c4d.md".
    page.file = file.replace(/(\d+).*/, `$1 ${randomBytes(4).toString('hex')}.md`)
    return () => renameChapter(project, file, stemOf(page))
  },
  function tradeNames(_, page, other) {
    // Built before the swap below, since they need the old names. Both go in one call because each
    // target is still taken by the other page.
    const requests = [
      { file: page.file, to: stemOf(other) },
      { file: other.file, to: stemOf(page) },
    ]
    ;[page.file, other.file] = [other.file, page.file]
    return () => renamePageFiles(project, requests)
  },
  function leaveOut(_, page) {
    page.leftOut = !page.leftOut
    return () => setPageLeftOut(project, page.file, page.leftOut)
  },
  function approve(_, page) {
    page.done = !page.done
    return () => setPageStatus(project, page.file, page.done ? 'done' : null)
  },
  function count(state) {
    state.count++
    // The key carries the author's letter, so processes that share a book count separately.
    return () => updateBookJson(root, (book) => ({ ...book, meta: { ...book.meta, [`count-${author}`]: state.count } }))
  },
]

const wholeBookSteps: Step[] = [
  function reorder(state, page) {
    // The picked page moves to the front: a, b, c with c picked gives c, a, b.
    state.pages = [page, ...state.pages.filter((other) => other !== page)]
    return () =>
      reorderChapters(
        project,
        state.pages.map(({ file }) => file),
      )
  },
  function renumber(state) {
    // Places count from 1 without padding, so "07 Sea.md" in third place becomes "3 Sea.md".
    for (const [place, page] of state.pages.entries()) page.file = page.file.replace(/\d+/, String(place + 1))
    return () => renumberChapters(project, true)
  },
]

let writesUntilFull = Infinity

/** From some write on, half of the bytes arrive and then the disk is full. */
async function letDiskFill(): Promise<void> {
  // Any readable file would do: the handle is opened only to reach the prototype that all file
  // handles share.
  const file = await open(process.execPath)
  const handles: FileHandle = Object.getPrototypeOf(file)
  await file.close()
  const { writeFile } = handles
  handles.writeFile = async function (content: string | Uint8Array) {
    // With 2, two writes pass and the third fails. The count then stays below zero, so later ones
    // fail too.
    if (writesUntilFull-- > 0) return writeFile.call(this, content)
    await writeFile.call(this, content.slice(0, content.length >> 1))
    throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
  }
}

if (mode === 'full-disk') await letDiskFill()
/**
 * Reordering and renumbering touch every page, so they are left out when the book is shared.
 */
const steps = mode === 'shared' ? ownSteps : [...ownSteps, ...wholeBookSteps]
const pick = <T>(choices: T[]) => choices[randomInt(choices.length)]!

for (;;) {
  // Read anew after a failure, because the step had already changed the old state to a result that
  // may not have come about.
  const state = await stateOf(root, author)
  tell({ found: state })
  try {
    for (;;) {
      const page = pick(state.pages)
      // Needs two pages or more: with a single one, the list of others is empty and `randomInt(0)`
      // throws.
      const work = pick(steps)(state, page, pick(state.pages.filter((other) => other !== page)))
      tell({ trying: state })
      // From 0, where the first write fails, to 7. A step with no more writes than this succeeds.
      // It has an effect only in "full-disk" mode.
      writesUntilFull = randomInt(8)
      await work()
      tell({ done: true })
    }
  } catch (failure) {
    // A full disk is the one failure expected here; anything else ends the process.
    if (!/no space left/.test(String(failure))) throw failure
    tell({ failed: true })
    writesUntilFull = Infinity
  }
}
