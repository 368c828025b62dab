import { loadProject } from '../../core/book/loadProject'
import { readBookFile } from '../../core/book/settings/bookJsonFile'
import { parseRecord } from '../../core/files/recordStore'
import { settledBookJson } from '../../shared/book/cleanBookJson'
import { NOT_SET_UP } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { SettingsStore } from '../settings/settingsStore'

/** A book of the shelf, read without being opened. */
export async function shelfBook(settings: SettingsStore, folder: string): Promise<ProjectRecord> {
  if (!(await settings.get()).shelf.includes(folder)) refuse('That book is not on your shelf.')
  // Loading would set the folder up, and only opening it may do that.
  const stored = await readBookFile(folder).then(parseRecord, () => undefined)
  return settledBookJson(stored) ? loadProject(folder) : refuse(NOT_SET_UP)
}
