// An editor's copy of someone else's book: whose changes it shows, and which pages the author changed.
import type { ProjectRecord } from '../../shared/book/project'
import type { BookApi } from '../../shared/channels/mainWindow'
import { areaState, perBook } from '../root/areaState'
import { loadedState } from '../root/keepLoaded'
import type { Root } from '../root/store'

export const authorChangesOf = loadedState(({ api }) => api.authorChanges(), perBook)

export const copyViewOf = areaState<{ authorChangesShown: boolean; showAuthorChanges(shown: boolean): void }>(
  ({ set }) => ({ authorChangesShown: true, showAuthorChanges: (authorChangesShown) => set({ authorChangesShown }) }),
)

export const myChangesShown = ({ settings }: Root) => settings.showChanges !== false

/** The pages that the author changed since the version before, without those that they removed. */
export function changedByAuthor({ project }: Root): string[] {
  return project?.handoff?.changed?.filter(({ kind }) => kind !== 'removed').map(({ file }) => file) ?? []
}

export async function markAuthorChangesSeen(root: Root, files: string[] | '*'): Promise<void> {
  const { reload } = authorChangesOf(root)
  root.bookSession.adoptProject(await root.bookSession.api.authorChangesSeen(files))
  await reload()
}

/** The texts of its pages and production notes, by file. */
export async function readPagesNow(api: BookApi, { notes }: ProjectRecord): Promise<Record<string, string>> {
  const readNote = async ({ file }: { file: string }) => ({ file, text: await api.readChapter(file, false) })
  const pages = await Promise.all([api.readAllChapters(), ...notes.map(readNote)])
  return Object.fromEntries(pages.flat().map(({ file, text }) => [file, text]))
}
