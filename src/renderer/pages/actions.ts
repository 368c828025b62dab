// Adding pages to the book, and the commands that rewrite pages on disk.
import { chapterNumberOfName } from '../../shared/book/numbering/typedNumbers'
import { fileAfter } from '../../shared/book/pages/pageRecords'
import type { FrontKind, NewPage, PageEntry, PageKind } from '../../shared/book/pages/pages'
import type { PageSetup } from '../../shared/book/paper/pageSetup'
import type { ProjectRecord } from '../../shared/book/project'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { numbersOn } from '../../shared/bookStyle/chapterNumbers'
import { errorText, refuse } from '../../shared/errors'
import { keysWaitFor } from '../design/keysWait'
import { caretBelowTitle } from '../editor/session/caret'
import {
  frontPageTemplate,
  journalEntryTemplate,
  type NotesTemplateId,
  notesPageTemplate,
  numberedChapterTemplate,
  partPageTemplate,
  plainPageTemplate,
  untitledChapterTemplate,
} from '../editor/templates'
import { areaState, perBook } from '../root/areaState'
import { sidebarShows } from '../root/panes'
import { latest, type Root } from '../root/store'
import { namesOf, openBookPage } from './state'

type Make = (project: ProjectRecord, open: PageEntry | undefined) => NewPage

/** Returns the new page's file once that page is in the editor. */
function addPage(root: Root, make: Make): Promise<string | null> {
  return keysWaitFor(() => makeAndOpen(root, make))
}

async function makeAndOpen(root: Root, make: Make): Promise<string | null> {
  await namesOf(root).syncNameToHeading()
  const now = latest(root)
  if (!now.project || now.project.folder !== root.project?.folder) return null
  const page = make(now.project, openBookPage(now))
  now.leaveArea()
  const file = await now.bookSession.createPage(page)
  await now.pageSession.shown
  const { editor, current } = latest(root)
  if (file === current) caretBelowTitle(editor)
  return file
}

function ofKind(page: PageEntry | undefined, ...kinds: PageKind[]): string | undefined {
  return page && kinds.includes(page.kind) ? page.file : undefined
}

/** The `after` of a new page that is to stand right before this one. */
export function placeBefore({ chapters }: ProjectRecord, file: string): string {
  return chapters[chapters.findIndex((page) => page.file === file) - 1]?.file ?? ''
}

/** Returns the place's number, or the next that no chapter has in its name: two of one number can't be told apart. */
function freeNumber(chapters: PageEntry[], place: number): number {
  const taken = new Set(chapters.map(({ name }) => chapterNumberOfName(name)))
  let number = place
  while (taken.has(number)) number++
  return number
}

/** `place` is the page that it follows, or '' for first. Without it: after the open page, else at the end. */
export async function addChapter(root: Root, place?: string) {
  let outOfOrder = ''
  const make: Make = ({ chapters, style, format }, open) => {
    const after = place ?? ofKind(open, 'chapter', 'prologue', 'part', 'plain')
    const end = after === undefined ? undefined : chapters.findIndex(({ file }) => file === after) + 1
    if (numbersOn(style)) return { ...untitledChapterTemplate(), after }
    const number = chapters.slice(0, end).filter(({ kind }) => kind === 'chapter').length + 1
    const free = freeNumber(chapters, number)
    const page = numberedChapterTemplate(free, format)
    if (free !== number) outOfOrder = page.name
    return { ...page, after }
  }
  const file = await addPage(root, make)
  if (file && outOfOrder)
    latest(root).showGoodNews(
      `“${outOfOrder}” has the first number that was free. File > Renumber Chapters… puts all chapters in order.`,
    )
}

export async function addSection(root: Root): Promise<void> {
  const file = await addPage(root, (project, open) => {
    const first = ofKind(open, 'chapter', 'part', 'plain')
    return { ...partPageTemplate('New Section', project.format), after: first && placeBefore(project, first) }
  })
  if (file && sidebarShows(latest(root))) namesOf(latest(root)).setRenaming(file)
}

export function addPlainPage(root: Root) {
  return addPage(root, (_, open) => ({ ...plainPageTemplate(), after: open?.file }))
}

export function addFrontPage(root: Root, kind: FrontKind) {
  return addPage(root, ({ format, meta }) => frontPageTemplate(kind, format, meta.bookType))
}

export async function addFrontPages(root: Root, kinds: FrontKind[]): Promise<void> {
  const files = []
  for (const kind of kinds) files.push(await addFrontPage(root, kind))
  if (files[0]) await root.selectPage(files[0])
}

export function addProductionNote(root: Root, id: NotesTemplateId) {
  return addPage(root, ({ format }) => notesPageTemplate(id, format))
}

export function addJournalEntry(root: Root) {
  return addPage(root, () => journalEntryTemplate())
}

/** A command that failed half-way may have moved or rewritten any page, so nothing cached can be trusted. */
export async function readBookAgain({ api, bookSession, pageSession, project: before }: Root): Promise<void> {
  const project = await api.refreshProject().catch(() => null)
  if (!before || bookSession.state.project?.folder !== before.folder) return
  for (const { file } of before.chapters) await pageSession.rewritten(file).catch(() => pageSession.forget(file))
  bookSession.adoptProject(project)
}

export function runChapterNumbering(root: Root, id: 'renumber-chapters' | 'auto-number-chapters'): Promise<void> {
  const { bookSession, pageSession } = root
  const { api } = bookSession
  return root.leavePage(async () => {
    const command = id === 'renumber-chapters' ? api.renumberChapters() : api.autoNumberChapters()
    const result = await command.catch((failure) => readBookAgain(root).then(() => Promise.reject(failure)))
    const { project, current } = bookSession.state
    if (result.done && result.project.folder === project?.folder) {
      pageSession.renamed(result.touched.filter(({ from, to }) => from !== to))
      bookSession.adoptProject(result.project, current && fileAfter(result.touched, current))
      for (const { to } of result.touched) await pageSession.rewritten(to)
    }
    if (result.said) root.showGoodNews(result.said)
  })
}

function titleUntitledChapters(root: Root): Promise<void> {
  const { api } = root.bookSession
  return root.leavePage(async () => {
    const files = await api.titleUntitledChapters().catch(async (failure) => {
      await readBookAgain(root)
      root.showRefusal(errorText(failure))
      return []
    })
    for (const file of files) await root.pageSession.rewritten(file)
    if (files.length === 0) return
    const took =
      files.length === 1
        ? 'One chapter took its name as its title'
        : `${files.length} chapters took their names as their titles`
    root.showGoodNews(`${took}; each page as it was is in History.`)
  })
}

const titlingOf = areaState((): { question?: Promise<void> } => ({}), perBook)

/** Without their numbers, chapters that have no title would have no head at all, so it first offers to title them. */
export async function applyBookSettings(root: Root, setup: PageSetup, style: BookStyle): Promise<void> {
  const { project, bookSession } = root
  const { api } = bookSession
  const titling = titlingOf(root)
  if (numbersOn(project?.style) && !numbersOn(style)) titling.question ??= titleUntitledChapters(root)
  try {
    // Later changes wait for the same question, so that they are written in their order and do not ask again.
    await titling.question
    bookSession.adoptProject(await api.setBookSettings(setup, style))
  } finally {
    titling.question = undefined
  }
}

function isTypedNotice(text: string): boolean {
  return !text.includes('{{copyright}}') && /Copyright ©|All rights reserved/.test(text)
}

export async function rewriteCopyrightPage(root: Root, onlyOverTypedNotice = false): Promise<void> {
  const { project, pageSession } = root
  const { api } = root.bookSession
  const file = project?.chapters.find(({ kind }) => kind === 'copyright')?.file
  if (!project || !file) return
  await root.leavePage(async () => {
    const old = await api.readChapter(file, false)
    if (onlyOverTypedNotice && !isTypedNotice(old)) return
    if (old.trim()) await api.keepCopy(file, old)
    const { text } = frontPageTemplate('copyright', project.format, project.meta.bookType)
    const result = await api.saveChapter(file, text, true)
    if (!result.ok) refuse(result.error)
    await pageSession.rewritten(file)
    root.showGoodNews(
      'The copyright page was written again from the template; the page as it was is in History. Its lines follow Book Details from now on.',
    )
  })
}
