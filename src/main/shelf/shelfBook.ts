import { bookWords } from '../../core/book/bookWords'
import { loadProject } from '../../core/book/loadProject'
import { peekBookJson } from '../../core/book/settings/bookJsonFile'
import { isSetUp } from '../../core/book/setUp'
import { readLog } from '../../core/shelf/progressLog'
import { cleanBookJson } from '../../shared/book/cleanBookJson'
import { NOT_SET_UP } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { ShelfInfo } from '../../shared/shelf/shelf'
import type { SettingsStore } from '../settings/settingsStore'
import { assertOnShelf } from '../settings/shelfList'

/** Ask before loading a book that is not open: loading would set the folder up, and only opening may do that. */
async function isSetUpFolder(folder: string): Promise<boolean> {
  return isSetUp(cleanBookJson(await peekBookJson(folder)))
}

export async function assertSetUpOnShelf(settings: SettingsStore, folder: string): Promise<void> {
  await assertOnShelf(settings, folder)
  if (!(await isSetUpFolder(folder))) refuse(NOT_SET_UP)
}

/** A book of the shelf, read without being opened. */
export async function shelfBook(settings: SettingsStore, folder: string): Promise<ProjectRecord> {
  await assertSetUpOnShelf(settings, folder)
  return loadProject(folder)
}

export async function shelfInfo(settings: SettingsStore, folder: string): Promise<ShelfInfo> {
  await assertOnShelf(settings, folder)
  if (!(await isSetUpFolder(folder)))
    return { folder, opened: false, words: null, challenge: null, progress: null, sentVersion: 0, bookId: null }
  const project = await loadProject(folder)
  const [words, log] = await Promise.all([bookWords(project), readLog(folder)])
  const { challenge = null, sentVersion = 0, bookId = null } = project
  return { folder, opened: true, words, challenge, progress: { total: words, log }, sentVersion, bookId }
}
