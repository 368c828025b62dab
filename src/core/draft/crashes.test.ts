// The process dies before each lasting change that making a book or cleaning one up takes.

import { cpSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { docx, drawing, heading, paragraph, pngHeader } from '../../../test/support/docx'
import { tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { finishWork } from '../book/finishWork'
import { loadProject } from '../book/loadProject'
import { numberChaptersAutomatically, renumberChapters, titleUntitledChapters } from '../book/pages/renumbering'
import { unfinishedWork } from '../book/unfinishedWork'
import { TEMP_SUFFIX } from '../files/tempName'
import { cleanBook } from './cleanBook'
import { createBookIn, setUpBookInPlace } from './createBook'
import { draftWork } from './draftWork'

const changes = vi.hoisted(() => ({ left: Infinity, died: () => {} }))

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  function untilDeath<Args extends unknown[], Result>(change: (...args: Args) => Promise<Result>) {
    return (...args: Args): Promise<Result> => {
      if (changes.left-- > 0) return change(...args)
      changes.died()
      return new Promise(() => {})
    }
  }
  const [mkdir, link, rename] = [untilDeath(fs.mkdir), untilDeath(fs.link), untilDeath(fs.rename)]
  return { ...fs, mkdir, link, rename, copyFile: untilDeath(fs.copyFile) }
})

/** Returns whether `work` got to its end. */
async function dyingAfter(count: number, work: () => Promise<unknown>): Promise<boolean> {
  const death = new Promise<void>((resolve) => {
    changes.died = resolve
  })
  changes.left = count
  const ended = await Promise.race([work().then(() => true), death.then(() => false)])
  changes.left = Infinity
  return ended
}

const visible = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) => !name.startsWith('.'))

async function orderWithDraft() {
  const body = ['Ebb', 'Flood', 'Slack'].flatMap((title) => [heading(title), paragraph(`${title} it was.`)])
  const draft = await docx([...body, paragraph(drawing('map.png'))], { media: { 'map.png': pngHeader(300) } })
  const { inspection } = await draftWork.inspectDraft([join(tempFolder({ 'Tides.docx': draft }), 'Tides.docx')])
  return { meta: { title: 'Tides' }, pages: [{ section: 'journal', name: 'Plan', text: 'Plan' }], draft: inspection }
}

test('a new book is there whole or not at all', async () => {
  const order = await orderWithDraft()
  const whole = tempFolder()
  await createBookIn(draftWork, whole, 'Tides', order)
  expect(visible(whole).filter((name) => /\.(md|png)$/.test(name))).toHaveLength(5)

  for (let count = 0, ended = false; !ended; count++) {
    const parent = tempFolder()
    ended = await dyingAfter(count, () => createBookIn(draftWork, parent, 'Tides', order))
    expect([[], visible(whole)]).toContainEqual(visible(parent))
  }
})

test('an empty folder that is set up stays empty until every chapter is there', async () => {
  const order = await orderWithDraft()
  for (let count = 0, ended = false; !ended; count++) {
    const root = join(tempFolder({ 'Tides/letter.pdf': '' }), 'Tides')
    ended = await dyingAfter(count, () => setUpBookInPlace(draftWork, root, order))
    const { chapters, journal } = await loadProject(root)
    if (chapters.length + journal.length === 0) await setUpBookInPlace(draftWork, root, order)
    expect((await loadProject(root)).chapters.map(({ name }) => name)).toEqual(['Ebb', 'Flood', 'Slack'])
  }
})

test('a clean-up that was cut off is finished by the next, with every chapter once and in its place', async () => {
  const chapters = ['One', 'Two', 'Three'].map((title) => `# ${title}\n\nWords.\n`)
  const files = { 'Chapters/a.md': chapters.join('\n'), 'Chapters/b.md': '# Last\n' }
  for (let count = 0, ended = false; !ended; count++) {
    const { root, project } = await tempBook(files, { order: ['a.md', 'b.md'] })
    ended = await dyingAfter(count, () => cleanBook(draftWork, project, ['split']))
    // In another folder, since the dead process still has the turn and the locks of its own.
    const copy = tempFolder()
    cpSync(root, copy, { recursive: true, filter: (path) => !path.endsWith(TEMP_SUFFIX) })
    const { project: cleaned } = await cleanBook(draftWork, await loadProject(copy), ['split'])
    const texts = cleaned.chapters.map(({ file }) => readFileSync(join(copy, file), 'utf8'))
    expect(texts, `after ${count} changes`).toEqual([...chapters, '# Last\n'])
  }
})

const WORK: Record<string, { files: FileTree; work(root: string): Promise<unknown> }> = {
  'a renumbering': {
    files: { 'Chapters/Chapter 2.md': '# Chapter 2\n', 'Chapters/Chapter 3.md': '# Chapter 3\n' },
    work: async (root) => renumberChapters(await loadProject(root), true),
  },
  'an automatic numbering': {
    files: { 'Chapters/A.md': '# 1. 1984\n', 'Chapters/B.md': '# 2. Dusk\n', 'Chapters/C.md': '# 3 Wishes\n' },
    work: async (root) => numberChaptersAutomatically(await loadProject(root), true),
  },
  'a titling': {
    files: { 'Chapters/A.md': 'Words.\n', 'Chapters/B.md': 'Words.\n' },
    work: async (root) => titleUntitledChapters(await loadProject(root), true),
  },
  'setting up a folder of pages': {
    files: {
      'book.json': '',
      'Chapters/Chapter Three.md': 'Three -- no, two.\n',
      'Chapters/Chapter Two.md': 'Two -- no, one.\n',
    },
    work: (root) =>
      setUpBookInPlace(draftWork, root, {
        meta: { author: 'M. Ebb' },
        fixes: { titles: [], unindent: [], cleanup: ['dashes'] },
        pages: [
          { section: 'book', kind: 'title', name: 'Title Page', text: 'TIDES' },
          { section: 'book', kind: 'dedication', name: 'Dedication', text: 'For M.' },
          { section: 'journal', name: 'Plan', text: 'Plan' },
        ],
      }),
  },
}

test.each(Object.entries(WORK))('%s that was cut off is ended when the book is next opened', async (_, given) => {
  async function bookIn(root: string) {
    const { chapters, journal, style, meta } = await loadProject(root)
    const texts = [...chapters, ...journal].map(({ file }) => [file, readFileSync(join(root, file), 'utf8')])
    return { texts, kinds: chapters.map(({ kind }) => kind), numbers: style?.chapterNumbers, author: meta.author }
  }
  const whole = await tempBook(given.files)
  const before = await bookIn(whole.root)
  await given.work(whole.root)
  const after = await bookIn(whole.root)

  for (let count = 0, ended = false; !ended; count++) {
    const { root } = await tempBook(given.files)
    ended = await dyingAfter(count, () => given.work(root))
    const copy = join(tempFolder(), 'Book')
    cpSync(root, copy, { recursive: true, filter: (path) => !path.endsWith(TEMP_SUFFIX) })
    const cutOff = await unfinishedWork(copy)
    if (cutOff) await finishWork(await loadProject(copy), cutOff)
    expect(await bookIn(copy), `after ${count} changes`).toEqual(cutOff || ended ? after : before)
    expect(await unfinishedWork(copy)).toBeUndefined()
  }
})
