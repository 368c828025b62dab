import type { ProjectRecord } from '../../shared/book/project'
import { houseBadge } from '../../shared/house/houseName'
import { dotted } from '../../shared/values'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { tellingFolderOf } from '../settings/shelfList'

/** `among` tells the book's folder from those of other copies. The title is the folder's own name. */
function windowTitle(project: ProjectRecord, handedBack: string[], among?: string): string {
  const { title, house, handoff } = project
  // Renaming a journal leaves its folder.
  if (project.journalOnly) return project.meta.title || title
  const managed = house ?? handoff?.house
  // The folder of a house's copy also has the book's id in its name.
  if (managed) return dotted(house?.title || title, houseBadge(managed.houseName, handedBack.includes(managed.bookId)))
  return dotted(title, among && among !== title && `in ${among}`)
}

/** Takes the ids of the houses' books that are their authors' again. Their copies say so in the title. */
export type HandedBackTold = (bookIds: string[]) => void

/** Keeps the name of the open book in the window's title. */
export function registerWindowTitle({ book, settings, window }: Host): HandedBackTold {
  let handedBack: string[] = []

  function showTitle(project: ProjectRecord, among?: string): void {
    window.setTitle({ title: windowTitle(project, handedBack, among), folder: project.folder })
  }

  async function tellApart(project: ProjectRecord): Promise<void> {
    const among = await tellingFolderOf(settings, project.folder)
    if (among && book.get()?.folder === project.folder) showTitle(project, among)
  }

  book.onChange((project) => {
    if (!project) return window.setTitle()
    showTitle(project)
    tellApart(project).catch(logFailure)
  })

  return (ids) => {
    handedBack = ids
    const open = book.get()
    if (open?.house || open?.handoff?.house) showTitle(open)
  }
}
