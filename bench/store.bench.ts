/*
 * Times the loading, saving and renumbering of books on disk. Loading and saving are set against
 * the bare file operations in `readPlainly` and `writePlainly`, on the same texts, so the ratio
 * shows what the store adds. Renumbering has no plain counterpart and is set against itself with a
 * tenth of the chapters. Folders are made before the clock starts, so making them doesn't count.
 */
import { open, readFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { loadProject } from '../src/core/book/loadProject'
import { readAllChapters, readChapterFile, saveChapterFile } from '../src/core/book/pages/pageStore'
import { renumberChapters } from '../src/core/book/pages/renumbering'
import { NEW_BOOK_FOLDERS } from '../src/shared/book/folders'
import { tempBook } from '../test/support/tempBook'
import { tempFolder } from '../test/support/tempFolder'
import { compare } from './ratio'

/** 3,000 words. */
const TEXT = 'The tide came in over the flats, and nobody spoke.\n\n'.repeat(300)
const ORDER = Array.from({ length: 100 }, (_, place) => `Chapter ${place + 1}.md`)
const PAGES = Object.fromEntries(ORDER.map((entry) => [`Chapters/${entry}`, TEXT]))
const BOOK = { ...PAGES, 'book.json': JSON.stringify({ format: 'markdown', folders: NEW_BOOK_FOLDERS, order: ORDER }) }

const readPlainly = (root: string) => Promise.all(Object.keys(BOOK).map((file) => readFile(join(root, file), 'utf8')))

/** `loadProject` reads no page text, so the texts are read too to make the comparison fair. */
const loadWithTexts = (root: string) => loadProject(root).then(readAllChapters)

/**
 * Writes beside the target and renames over it, so the old text stays whole until the new one is
 * complete. The flush comes before the rename, so that the name doesn't point to data that has yet
 * to reach the disk.
 */
async function writePlainly(path: string, text: string): Promise<void> {
  const file = await open(`${path}.tmp`, 'w')
  await file.writeFile(text)
  await file.sync()
  await file.close()
  await rename(`${path}.tmp`, path)
}

test('loading a book', async () => {
  const root = tempFolder(BOOK)
  // One folder for each round, since a folder counts as unseen only once. `rounds` is read before
  // the first `pop`, so it is 15 and the folders last to the end.
  const unseen = Array.from({ length: 15 }, () => tempFolder(BOOK))
  await compare('load a book of 100 pages and 300,000 words with every text, against reading its files', {
    ours: () => loadWithTexts(unseen.pop()!),
    yardstick: () => readPlainly(root),
    limit: 3,
    rounds: unseen.length,
  })
  // Loads the folder once untimed, so that even the first round below is a repeated load.
  await loadWithTexts(root)
  await compare('load it again, against reading its files', {
    ours: () => loadWithTexts(root),
    yardstick: () => readPlainly(root),
    limit: 1.5,
    rounds: 51,
  })
})

test('saving a page', async () => {
  const { root } = await tempBook(PAGES)
  const file = 'Chapters/Chapter 1.md'
  let text = await readChapterFile(root, file)
  await compare('save a page, against two plain writes with flush and rename', {
    ours: async () => {
      // The text grows with each round, so every save has something new to write. A failed save
      // throws, as it would otherwise pass for a quick one.
      text += 'More. '
      const result = await saveChapterFile(root, file, text)
      if (!result.ok) throw new Error(result.error)
    },
    yardstick: async () => {
      await writePlainly(join(root, 'copy.txt'), text)
      await writePlainly(join(root, 'Chapters/page.txt'), text)
    },
    limit: 1.8,
    rounds: 201,
  })
})

/** Every name and heading is one too high, as after the first chapter was deleted. */
async function timeToRenumber(chapters: number): Promise<number> {
  // Names run from "Chapter 2" up, so each chapter has to change and most new names are still
  // taken by the next one: 99 chapters are called 2 to 100 and become 1 to 99.
  const names = Array.from({ length: chapters }, (_, place) => `Chapter ${place + 2}`)
  const { project } = await tempBook(Object.fromEntries(names.map((name) => [`Chapters/${name}.md`, `# ${name}\n`])))
  const start = performance.now()
  const { touched } = await renumberChapters(project, true)
  expect(touched).toHaveLength(chapters)
  return performance.now() - start
}

test('renumbering', async () => {
  // Ten times the chapters would take 10 times as long in step with their number and 100 times
  // with its square, so a limit of 15 leaves room for noise only.
  await compare('renumber 990 chapters, against 99', {
    ours: () => timeToRenumber(990),
    yardstick: () => timeToRenumber(99),
    limit: 15,
    rounds: 3,
  })
})
