/*
 * Sets the work of the shelf against plain reading of the same files, or against a fixed figure.
 * It covers the search for books in a wide tree, a save while that search runs, a repeated
 * listing, and a word count after one page has changed. The page store is spied on, so its
 * functions do their real work while their calls are counted. Each test that relies on such a
 * count clears it after the set-up, so that only the calls of the work in question remain.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { bookWords } from '../src/core/book/bookWords'
import { readChapterFile, readPageText, saveChapterFile } from '../src/core/book/pages/pageStore'
import { findBooks } from '../src/core/shelf/findBooks'
import { writeBooks } from '../test/support/shelvedBooks'
import { tempBook } from '../test/support/tempBook'
import { tempFolder } from '../test/support/tempFolder'
import { testHost } from '../test/support/testHost'
import { compare, report } from './ratio'

vi.mock('../src/core/book/pages/pageStore', { spy: true })

const TEXT = 'The tide came in over the flats, and nobody spoke.\n\n'.repeat(100)
const pages = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, n) => [`Chapters/${n}.md`, TEXT]))

/** 19,890 folders, four levels deep. */
function wideTree(): string {
  const root = tempFolder()
  // Each number is the width of one level: 18 + 216 + 2,808 + 16,848 = 19,890 folders. When the
  // list runs out, the width falls to 0 and the recursion ends.
  function grow(folder: string, [width = 0, ...below]: number[]): void {
    for (let n = 0; n < width; n++) {
      mkdirSync(join(folder, `folder ${n}`))
      grow(join(folder, `folder ${n}`), below)
    }
  }
  grow(root, [18, 12, 13, 6])
  writeBooks({ 'folder 9/folder 3/Tides': {} }, root)
  return root
}

// `find` on Windows is a different program, which doesn't take these arguments.
test.skipIf(process.platform === 'win32')('searching for books', async () => {
  const root = wideTree()
  // Files in the deepest folders lie five levels below the root, hence the depth for `find`. The
  // tree holds one book, so a search that skips it fails instead of looking fast.
  await compare('search 20,000 folders, against find', {
    ours: async () => expect(await findBooks([root])).toHaveLength(1),
    yardstick: () => execFileSync('find', [root, '-maxdepth', '5', '-name', 'book.json']),
    limit: 2,
  })

  const book = await tempBook(pages(1))
  let text = await readChapterFile(book.root, 'Chapters/0.md')
  const times: number[] = []
  for (let round = 0; round < 7; round++) {
    const start = performance.now()
    // Not awaited yet, so that the save competes with the running search. It is awaited only after
    // the time is taken, which keeps the searches of two rounds apart.
    const search = findBooks([root])
    text += 'More. '
    await saveChapterFile(book.root, 'Chapters/0.md', text)
    times.push(performance.now() - start)
    await search
  }
  // Index 3 of the seven sorted times is their median, so the index has to follow the number of
  // rounds.
  report('a save during that search, against a pause that an author notices', times.sort((a, b) => a - b)[3]!, 100, 1)
})

test('listing the shelf again', async () => {
  const book = { meta: { cover: 'front.jpg' }, files: { ...pages(20), 'front.jpg': 'picture' } }
  const shelf = Object.values(
    writeBooks(Object.fromEntries(Array.from({ length: 200 }, (_, n) => [`Book ${n}`, book]))),
  )
  const { api, shell } = await testHost({ settings: { shelf } })
  const toJpeg = vi.fn(async () => new Uint8Array(25_000))
  shell.pictures = { size: async () => ({ width: 1600, height: 2560 }), toJpeg }
  // The first listings have to finish their covers before the measurement. The calls of
  // `readPageText` are cleared after that but those of `toJpeg` are not, so the 200 at the end
  // means one per book and none for the repeated listings.
  await vi.waitUntil(async () => (await api.shelfList()).every(({ cover }) => cover), 60_000)
  vi.mocked(readPageText).mockClear()

  const files = ['Chapters/One.md', ...Object.keys(pages(20))]
  await compare('list 200 books with covers again, against reading each book.json and each page’s time', {
    ours: () => api.shelfList(),
    yardstick: () =>
      Promise.all(
        shelf.flatMap((root) => [readFile(join(root, 'book.json')), ...files.map((file) => stat(join(root, file)))]),
      ),
    limit: 3,
  })
  expect(readPageText).not.toHaveBeenCalled()
  expect(toJpeg).toHaveBeenCalledTimes(200)
})

test('counting words after a save', async () => {
  const { root, project } = await tempBook(pages(100))
  const before = await bookWords(project)
  // The added word is the difference of 1 expected below. The calls are cleared after the save, so
  // pages read by the save itself don't count.
  await saveChapterFile(root, 'Chapters/7.md', `${TEXT}More.`)
  vi.mocked(readPageText).mockClear()
  expect(await bookWords(project)).toBe(before + 1)
  report('pages read to count 100 chapters after one save', vi.mocked(readPageText).mock.calls.length, 1, 1, 'pages')
})
