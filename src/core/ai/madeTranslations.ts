// The translations that the connector has made. It can reach them at once; the application shelves them later.

import { isAbsolute, join } from 'node:path'
import { HOUR_MS } from '../../shared/days'
import { refuse } from '../../shared/errors'
import { asList, asRecord, isNumber } from '../../shared/values'
import { withFileLock } from '../files/fileLock'
import { readPlainFile } from '../files/readPlainFile'
import { parseRecord, recordStore } from '../files/recordStore'
import { isFolderText } from './connectorFile'

export const MADE_FILE = 'connector-made.json'

const MAKE_LOG = 'connector-make-log.json'
const MAX_MADE = 50
const MAKES_AN_HOUR = 6

/** Oldest first. Undefined when the list is missing or malformed. */
export async function madeFolders(dataFolder: string): Promise<string[] | undefined> {
  const stored = await readPlainFile(join(dataFolder, MADE_FILE)).then(parseRecord, () => undefined)
  if (stored === undefined) return undefined
  const folders = asList(stored).map((entry) => asRecord(entry).folder)
  return folders.filter(isFolderText).filter(isAbsolute).slice(-MAX_MADE)
}

const listIn = (dataFolder: string, name: string, format: (list: unknown[]) => string) =>
  recordStore(join(dataFolder, name), { clean: asList, format })

async function noteMade(dataFolder: string, folder: string, at: number): Promise<void> {
  await listIn(dataFolder, MADE_FILE, (list) => JSON.stringify(list, null, 2)).update((list) =>
    [...list.filter((entry) => asRecord(entry).folder !== folder), { folder, at }].slice(-MAX_MADE),
  )
}

/** Refuses beyond the hourly limit. It counts attempts, so that a loop of failing ones stops too. */
async function logMaking(dataFolder: string, now: number): Promise<void> {
  await listIn(dataFolder, MAKE_LOG, JSON.stringify).update((list) => {
    const lastHour = list.filter((at) => isNumber(at) && at <= now && now - at < HOUR_MS)
    if (lastHour.length >= MAKES_AN_HOUR)
      refuse(
        `Folvane has made ${MAKES_AN_HOUR} new translations through your AI app in the last hour, as many as it makes in an hour. Make more in Folvane (File > Make a Translation), or ask again later. Nothing was made.`,
      )
    return [...lastHour, now]
  })
}

interface Maker {
  find(): Promise<string | undefined>
  make(): Promise<string>
}

/** Returns the translation's folder, and lists it. Locked, since each AI app runs a connector process of its own. */
export function findOrMake(dataFolder: string, now: number, { find, make }: Maker) {
  return withFileLock(join(dataFolder, MADE_FILE), async () => {
    const existing = await find()
    if (!existing) await logMaking(dataFolder, now)
    const folder = existing ?? (await make())
    await noteMade(dataFolder, folder, now)
    return { made: !existing, folder }
  })
}
