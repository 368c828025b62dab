// The translations that the connector has made. It can reach them at once; the application shelves them later.

import { isAbsolute, join } from 'node:path'
import { asList, asRecord } from '../../shared/values'
import { readPlainFile } from '../files/readPlainFile'
import { parseRecord } from '../files/recordStore'
import { isFolderText } from './connectorFile'

export const MADE_FILE = 'connector-made.json'

const MAX_MADE = 50

/** Oldest first. Undefined when the list is missing or malformed. */
export async function madeFolders(dataFolder: string): Promise<string[] | undefined> {
  const stored = await readPlainFile(join(dataFolder, MADE_FILE)).then(parseRecord, () => undefined)
  if (stored === undefined) return undefined
  const folders = asList(stored).map((entry) => asRecord(entry).folder)
  return folders.filter(isFolderText).filter(isAbsolute).slice(-MAX_MADE)
}
