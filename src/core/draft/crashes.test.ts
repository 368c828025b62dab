// The process dies before each lasting change that making a book or cleaning one up takes.

import { cpSync, existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test, vi } from 'vitest'
import { docx, drawing, heading, paragraph, pngHeader } from '../../../test/support/docx'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { finishWork } from '../book/finishWork'
import { loadProject } from '../book/loadProject'
import { numberChaptersAutomatically, renumberChapters, titleUntitledChapters } from '../book/pages/renumbering'
import { setTranslationKeyDirs } from '../book/translationLink'
import { unfinishedWork } from '../book/unfinishedWork'
import { makeReviewCopy } from '../exchange/arrival'
import { packBook } from '../exchange/packBook'
import { bookEntries } from '../exchange/readPack'
import { finishReplacing, replaceBook } from '../exchange/replaceBook'
import { TEMP_SUFFIX } from '../files/tempName'
import { packTemplate, unpackTemplate } from '../guided/templatePack'
import { journalToBook } from '../shelf/journals'
import { makeTranslation } from '../translation/makeTranslation'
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
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)))
    .filter((path) => !path.startsWith('.'))
    .sort()

async function orderWithDraft() {
  const body = ['Ebb', 'Flood', 'Slack'].flatMap((title) => [heading(title), paragraph(`${title} it was.`)])
  const draft = await docx([...body, paragraph(drawing('map.png'))], { media: { 'map.png': pngHeader(300) } })
  const { inspection } = await draftWork.inspectDraft([join(tempFolder({ 'Tides.docx': draft }), 'Tides.docx')])
  return { meta: { title: 'Tides' }, pages: [{ section: 'journal', name: 'Plan', text: 'Plan' }], draft: inspection }
}

/** Each gives the function that makes the book in a folder, and the file that it writes last. */
const NEW_BOOKS: Record<string, () => Promise<[make: (parent: string) => Promise<unknown>, last: RegExp]>> = {
  'of a draft': async () => {
    const order = await orderWithDraft()
    return [(parent) => createBookIn(draftWork, parent, 'Tides', order), /book\.json$/]
  },
  'of a journal': async () => {
    const files = { 'Journal/Monday.md': '![](../Illustrations/map.png)', 'Illustrations/map.png': 'map' }
    const { project } = await tempBook(files, { format: 'markdown' })
    return [(parent) => journalToBook(project, { parent, shelfTitles: [] }, 'Tides', 'Ada'), /map\.png$/]
  },
  'of a template': async () => {
    const { data } = await packTemplate((await tempBook(chapterFiles('One'))).project, 1, 'Tides')
    const template = { id: '', version: 1, title: 'Tides' }
    return [(parent) => unpackTemplate(data, parent, template, 'Ada', 'Tides'), /template\.json$/]
  },
  'for an editor, with its original': async () => {
    const { project } = await tempBook(chapterFiles('One'), { meta: { title: 'Tides', language: 'en' } })
    setTranslationKeyDirs(tempFolder())
    const translation = await loadProject(await makeTranslation(project, 'es'))
    const pack = await bookEntries((await packBook(translation)).data)
    return [(parent) => makeReviewCopy(pack, parent), /translation\.json$/]
  },
}

test.each(Object.entries(NEW_BOOKS))('a new book %s is there whole or not at all', async (_, prepare) => {
  const [make, last] = await prepare()
  const whole = tempFolder()
  await make(whole)
  expect(visible(whole)).toContainEqual(expect.stringMatching(last))

  for (let count = 0, ended = false; !ended; count++) {
    const parent = tempFolder()
    ended = await dyingAfter(count, () => make(parent))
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

const GIVEN_BACK = {
  'Chapters/Flood.md': 'His.\n',
  'Chapters/Out.md': 'The sea went out and left the boats behind.\n',
  'Chapters/Slack.md': 'Slack.\n',
}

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
  'taking a book back from its editor': {
    files: { 'Chapters/Ebb.md': 'The sea went out and left the boats.\n', 'Chapters/Flood.md': 'Mine.\n' },
    async work(root) {
      const { project } = await tempBook(GIVEN_BACK, { meta: { author: 'M. Ebb' } })
      await replaceBook(await bookEntries((await packBook(project, { given: true })).data), root)
    },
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

async function finishAll(root: string): Promise<boolean> {
  const isReplacing = existsSync(join(root, '.kvlettrow/replacing.kvbook'))
  await finishReplacing(root)
  const cutOff = await unfinishedWork(root)
  if (cutOff) await finishWork(await loadProject(root), cutOff)
  return isReplacing || !!cutOff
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
    const isDone = (await finishAll(copy)) || ended
    expect(await bookIn(copy), `after ${count} changes`).toEqual(isDone ? after : before)
    expect(await finishAll(copy)).toBe(false)
  }
})
