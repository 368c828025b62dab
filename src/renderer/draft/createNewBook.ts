import { nameOrUntitled } from '../../shared/book/names'
import type { NewPage } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import type { Api } from '../../shared/channels/mainWindow'
import { bookNamed, firstLook, type NewBookAnswers, newBookMeta } from '../../shared/draft/newBook'
import { draftPicturesMessage } from '../../shared/draft/pictures'
import { errorText } from '../../shared/errors'
import { bookPlanPage, chapterSkeleton, newBookFrontPages } from '../editor/templates'
import { readBookAgain } from '../pages/actions'
import type { Root } from '../root/store'

function startingPages({ draft, plan, title }: NewBookAnswers): NewPage[] {
  const format = draft?.format ?? 'markdown'
  const chapters = draft ? [] : chapterSkeleton(plan, format)
  return [...newBookFrontPages(plan, format), ...chapters, bookPlanPage(title, plan, format)]
}

function requestBook(api: Api, answers: NewBookAnswers, presetFolder?: string): Promise<ProjectRecord> {
  const { mode, draft, parent, title, coverSource, fixes, importPlan } = answers
  const meta = newBookMeta(answers)
  const pages = startingPages(answers)
  if (mode === 'in-place') return api.setUpBookInPlace(draft?.folder ?? '', meta, pages, coverSource, null, fixes)
  if (presetFolder) return api.setUpBookInPlace(presetFolder, meta, pages, coverSource, draft, fixes, importPlan)
  return api.createBookIn(parent ?? '', nameOrUntitled(title), meta, pages, draft, coverSource, fixes, importPlan)
}

/** Fails only while there is no book yet. Once there is, the dialog closes and what goes wrong becomes a notice. */
export async function createNewBook(root: Root, answers: NewBookAnswers, presetFolder?: string): Promise<void> {
  const problems: string[] = []
  await root.bookSession.open(async () => {
    let project = await requestBook(root.api, answers, presetFolder)
    // The open book can be its own draft, and then the fixes have rewritten its pages.
    if (project.folder === root.project?.folder) await readBookAgain(root)
    // At once: drawing the book takes longer than making it, and a crash meanwhile would cost the author her choices.
    try {
      const book = root.api.forBook(project.folder)
      const { pageSetup, style } = firstLook(answers, project.style)
      project = await book.setBookSettings(pageSetup, style)
      if (answers.draft) project = await book.setBookNamed(bookNamed(answers, project.folder))
    } catch (failure) {
      problems.push(`The book was made, but its look may not be set: see Book Settings. ${errorText(failure)}`)
    }
    root.closeDialog()
    root.leaveArea()
    return project
  })
  const pictures = draftPicturesMessage(await root.api.draftPicturesReport().catch(() => null))
  if (pictures) problems.push(pictures)
  if (problems.length > 0) root.showRefusal(problems.join(' '))
}
