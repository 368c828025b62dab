import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync, statSync, symlinkSync, utimesSync } from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { spyOnSync } from '../../../test/support/spyOnSync'
import { chapterFiles, historyOf, tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { clearLeftovers } from './leftovers'
import { saveChapterFile } from './pages/pageStore'

const DEAD = `${spawnSync(process.execPath, ['-v']).pid}-0123abcd.kvl-tmp`
const LIVE = `${process.pid}-0123abcd.kvl-tmp`

const tempsIn = (root: string) =>
  readdirSync(root, { recursive: true, encoding: 'utf8' }).filter((path) => path.endsWith('.kvl-tmp'))

test('what a crash left is cleared away, and the words of a save that was cut off go to History', async () => {
  const { root, project, read } = await tempBook({
    ...chapterFiles('One', 'Two'),
    [`Chapters/One.md.${DEAD}`]: 'the last words',
    [`Chapters/Two.md.${DEAD}`]: '',
    [`Chapters/images/sea.png.${DEAD}`]: 'half a picture',
    [`book.json.${DEAD}`]: '{',
    [`pages.lock-${DEAD}`]: '',
    [`.kvlettrow/recovery/Chapters - One.md.${DEAD}`]: 'text of',
    [`Publish/Book.pdf.${LIVE}`]: 'from before a restart',
    '.kvlettrow/snapshots/Chapters - One/2025-03-04T09-15-02-117.md': 'the words before them',
  })
  utimesSync(join(root, `Chapters/One.md.${DEAD}`), 1000, new Date('2025-03-04T09:15:02.114Z'))
  utimesSync(join(root, `Publish/Book.pdf.${LIVE}`), 1000, 1000)
  await clearLeftovers(project)
  expect(tempsIn(root)).toEqual([])
  expect([read('Chapters/One.md'), await historyOf(root, 'Chapters/One.md')]).toEqual([
    'text of One',
    ['the last words', 'the words before them'],
  ])
  expect(await historyOf(root, 'Chapters/Two.md')).toEqual([])
})

test('a write under way, a name that we never give, what lies outside and words with nowhere to go all stay', async () => {
  const staying = [`book.json.${LIVE}`, 'mine.kvl-tmp', `Chapters/One.md.${DEAD}`]
  const { root, project, read } = await tempBook({
    ...Object.fromEntries(staying.map((file) => [file, 'words'])),
    '.kvlettrow': 'not a folder',
  })
  const outside = tempFolder({ [`a.png.${DEAD}`]: 'words' })
  symlinkSync(outside, join(root, 'Cover'), 'junction')
  await clearLeftovers(project)
  for (const file of [...staying, `Cover/a.png.${DEAD}`]) expect(read(file)).toBe('words')
})

/** The files of a book as a crash leaves them that cuts off one write, given by the number of its file. */
function filesWithHalfOf(root: string, written: number): FileTree {
  const files: FileTree = {}
  for (const name of readdirSync(root, { recursive: true, encoding: 'utf8' })) {
    try {
      const [{ ino }, content] = [statSync(join(root, name)), readFileSync(join(root, name))]
      files[name.replace(/\d+-\w+\.kvl-tmp$/, DEAD)] = ino === written ? content.subarray(content.length / 2) : content
    } catch {
      // A folder, or a file that was just renamed.
    }
  }
  return files
}

test('a crash during a save leaves no half text in History', async () => {
  const texts = ['text of One', 'one, two, three', 'four, five, six']
  const { root } = await tempBook(chapterFiles('One'))
  const crashes: FileTree[] = []
  const sync = await spyOnSync()
  sync.mockImplementation(async function (this: FileHandle) {
    crashes.push(filesWithHalfOf(root, (await this.stat()).ino))
  })
  for (const text of texts.slice(1)) await saveChapterFile(root, 'Chapters/One.md', text)
  sync.mockRestore()
  // The page, its recovery copy and its second copy, and once the snapshot.
  expect(crashes).toHaveLength(7)
  for (const files of crashes) {
    const { root, project } = await tempBook(files)
    await clearLeftovers(project)
    const history = await historyOf(root, 'Chapters/One.md')
    expect(history).toEqual(texts.toReversed().filter((text) => history.includes(text)))
    expect(tempsIn(root)).toEqual([])
  }
})
