// Operations on the numbers and titles typed into chapters. Each runs twice: as a dry run for the confirmation, then
// for real, planning again from the current pages.

import { fileNameOf } from '../../../shared/book/folders'
import { displayName, withoutMd } from '../../../shared/book/names'
import { type AutoNumberPlan, numberingAfter, planAutoNumbers } from '../../../shared/book/numbering/autoNumbers'
import {
  chapterNumberOfName,
  chapterNumberOfText,
  paddedDigits,
  withNameNumber,
  withoutTextNumber,
  withTextNumber,
} from '../../../shared/book/numbering/typedNumbers'
import { fileAfter } from '../../../shared/book/pages/pageRecords'
import type { PageEntry, PageMove, PageWithText } from '../../../shared/book/pages/pages'
import type { ProjectRecord } from '../../../shared/book/project'
import { firstH1, withTitleLine } from '../../../shared/book/text/headings'
import { headingForName } from '../../../shared/book/text/renamedHeading'
import { chapterNumberMap, numbersOn } from '../../../shared/bookStyle/chapterNumbers'
import { readsAsSpread } from '../../../shared/spread/spreadText'
import { shortDigest } from '../../files/fitName'
import { changePages } from '../loadProject'
import { readProject } from '../readProject'
import { updateBookJson } from '../settings/bookJsonFile'
import { type Unnumbering, writtenDown } from '../unfinishedWork'
import type { WantedName } from './movePlan'
import { ChangedElsewhere, notChanged, readPageText, rewritePage } from './pageStore'
import { renameInPlace } from './renamePages'

export interface RenumberChange {
  file: string
  /** The shown names; they are equal when only the heading changes. */
  from: string
  to: string
  number: number
}

export interface RenumberPlan {
  changes: RenumberChange[]
  /** How many chapters carry a number, and how many none. */
  numbered: number
  unnumbered: number
}

interface Outcome<Plan> {
  plan: Plan
  project: ProjectRecord
  /** Every page that was changed, so that the window can follow the open one. */
  touched: PageMove[]
}

function readChapters(
  { folder, chapters }: ProjectRecord,
  counts: (page: PageEntry) => boolean,
): Promise<PageWithText[]> {
  const pages = chapters.filter((page) => page.kind === 'chapter' && counts(page))
  return Promise.all(pages.map(async (page) => ({ ...page, text: await readPageText(folder, page.file) })))
}

const isWrong = (typed: number | undefined, number: number) => typed !== undefined && typed !== number

async function planRenumbering(project: ProjectRecord): Promise<{ plan: RenumberPlan; names: WantedName[] }> {
  const plan: RenumberPlan = { changes: [], numbered: 0, unnumbered: 0 }
  const names: WantedName[] = []
  const pages = await readChapters(project, () => true)
  const digits = paddedDigits(pages.map(({ name }) => name))
  const printed = numbersOn(project.style) ? chapterNumberMap(project.chapters) : undefined
  for (const { file, name, text } of pages) {
    const [inName, inText] = [chapterNumberOfName(fileNameOf(file)), chapterNumberOfText(text)]
    const isNumbered = printed ? printed.has(file) : inName !== undefined || inText !== undefined
    if (!isNumbered) {
      plan.unnumbered++
      continue
    }
    plan.numbered++
    const number = printed?.get(file) ?? plan.numbered
    const oldStem = withoutMd(fileNameOf(file))
    const stem = isWrong(inName, number) ? withNameNumber(oldStem, number, digits) : oldStem
    if (stem !== oldStem) names.push({ file, stem })
    if (stem !== oldStem || isWrong(inText, number))
      plan.changes.push({ file, from: name, to: displayName(`${stem}.md`), number })
  }
  return { plan, names }
}

/**
 * Gives the chapters that carry a number, in name or heading, the number of their place among those; in a book that
 * numbers its chapters, the one that is printed.
 */
export async function renumberChapters(project: ProjectRecord, go: boolean): Promise<Outcome<RenumberPlan>> {
  if (!go) return { plan: (await planRenumbering(project)).plan, project, touched: [] }
  const root = project.folder
  return changePages(root, async (project) => {
    const { plan, names } = await planRenumbering(project)
    if (plan.changes.length === 0) return { plan, project, touched: [] }
    const moves = await writtenDown(root, { is: 'renumbering' }, async () => {
      for (const { file, from, number } of plan.changes) {
        const renumber = (text: string) =>
          isWrong(chapterNumberOfText(text), number) ? withTextNumber(text, number) : text
        await rewritePage(root, file, renumber, notChanged(from))
      }
      return renameInPlace(project, names, { tempPrefix: '~renumbering-' })
    })
    const touched = plan.changes.map(({ file }) => ({ from: file, to: fileAfter(moves, file) }))
    return { plan, project: await readProject(root), touched }
  })
}

/** Lets the book number its chapters, and then takes the typed numbers out: no chapter is ever without one. */
async function unnumber({ folder: root, chapters }: ProjectRecord, task: Unnumbering, isCutOff = false): Promise<void> {
  await updateBookJson(root, ({ style, unnumbered = [], ...book }) => ({
    ...book,
    unnumbered: [...new Set([...unnumbered, ...task.unnumbered])],
    style: { ...style, ...numberingAfter(task.form, style) },
  }))
  for (const { file, name } of chapters) {
    // What counts as a number depends on all the chapters together, so one page can't be planned again alone.
    const withoutNumber = (text: string) => {
      if (shortDigest(text) === task.chapters[file]) return withoutTextNumber(text)?.text ?? text
      if (isCutOff) return text
      throw new ChangedElsewhere()
    }
    if (task.chapters[file]) await rewritePage(root, file, withoutNumber, notChanged(name))
  }
}

const takesNumber = (page: PageEntry) => !page.leftOut && !page.unnumbered

/** Takes typed numbers out of the texts and lets the book number its chapters. */
export async function numberChaptersAutomatically(
  project: ProjectRecord,
  go: boolean,
): Promise<Outcome<AutoNumberPlan>> {
  if (!go) return { plan: planAutoNumbers(await readChapters(project, takesNumber)), project, touched: [] }
  const root = project.folder
  return changePages(root, async (project) => {
    const pages = await readChapters(project, takesNumber)
    const plan = planAutoNumbers(pages)
    const digestOf = (file: string) => shortDigest(pages.find((page) => page.file === file)?.text ?? '')
    const task: Unnumbering = {
      is: 'unnumbering',
      chapters: Object.fromEntries(plan.changes.map(({ file }) => [file, digestOf(file)])),
      unnumbered: plan.unnumbered,
      form: { roman: plan.roman, word: plan.word, spelled: plan.spelled },
    }
    await writtenDown(root, task, () => unnumber(project, task))
    return {
      plan,
      project: await readProject(root),
      touched: plan.changes.map(({ file }) => ({ from: file, to: file })),
    }
  })
}

/** Ends an automatic numbering that was cut off. Chapters that are done, or were changed since, stay as they are. */
export function finishUnnumbering(root: string, task: Unnumbering): Promise<void> {
  return changePages(root, (project) => unnumber(project, task, true))
}

type NamedPage = Pick<PageEntry, 'file' | 'name'>

async function untitledChapters({ folder, format, chapters, meta }: ProjectRecord): Promise<NamedPage[]> {
  if (format === 'classic') return []
  const named = chapters.filter((page) => page.kind === 'chapter' && !page.leftOut && !/^untitled\b/i.test(page.name))
  const lacksTitle = await Promise.all(
    named.map(({ file }) =>
      readPageText(folder, file).then(
        (text) => !firstH1(text) && !readsAsSpread(text, meta),
        () => false,
      ),
    ),
  )
  return named.filter((_, place) => lacksTitle[place]).map(({ file, name }) => ({ file, name }))
}

/** Writes its name in as the title of each chapter that has none. */
export async function titleUntitledChapters(
  project: ProjectRecord,
  apply: boolean,
): Promise<{ pages: NamedPage[]; project: ProjectRecord }> {
  if (!apply) return { pages: await untitledChapters(project), project }
  const root = project.folder
  return changePages(root, async (project) => {
    const untitled = await untitledChapters(project)
    if (untitled.length === 0) return { pages: untitled, project }
    const pages: NamedPage[] = []
    await writtenDown(root, { is: 'titling' }, async () => {
      for (const page of untitled) {
        const title = (text: string) => (firstH1(text) ? text : withTitleLine(text, headingForName(page.name)))
        if (await rewritePage(root, page.file, title, `“${page.name}” could not be given its title: `)) pages.push(page)
      }
    })
    return { pages, project: await readProject(root) }
  })
}
