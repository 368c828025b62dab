// All that the connector's process knows of the author's wishes and rights. The main process writes the file, and seals
// the rights and the house copies under a key beside it: an edited or outdated file opens neither.

import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { join } from 'node:path'
import { asList, asRecord, asText, onlyTrue } from '../../shared/values'
import { readPlainFile } from '../files/readPlainFile'
import { parseRecord } from '../files/recordStore'
import { writeAtomic } from '../files/writeAtomic'

export const CONNECTOR_FILE = 'connector.json'
const CONNECTOR_KEY_FILE = 'connector-key'

const SEAL_VERSION = 1
const MAX_BOOKS = 500
const MAX_HOUSE_FOLDERS = 200
const MAX_FOLDER_LENGTH = 999

export interface ConnectorRights {
  /** Editor view: received copies, longer reviews and no hourly limit. */
  editor: boolean
  /** The account may make or compare translations. */
  translate: boolean
  /** It may fill them with AI. */
  translateAi: boolean
  /** It may make them through the connector. Only together with `translateAi`. */
  translateMake: boolean
}

export interface ConnectorPrefs extends ConnectorRights {
  /** The folders on the shelf. */
  books: string[]
  privatePages: boolean
  /** As stored: `hourLimit` validates it. */
  perHour?: unknown
  /** The house copies that this account's AI may work on. */
  houseAi: string[]
}

function rightsIn(record: Partial<Record<keyof ConnectorRights, unknown>>): ConnectorRights {
  return {
    editor: record.editor === true,
    translate: record.translate === true,
    translateAi: record.translateAi === true,
    translateMake: record.translateAi === true && record.translateMake === true,
  }
}

const NO_RIGHTS = rightsIn({})

const grantsAny = (rights: ConnectorRights) => Object.values(rights).includes(true)

export function isFolderText(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && value.length <= MAX_FOLDER_LENGTH
}

/** Both sides seal the cleaned list, so one folder too many or too long does not cost all the others. */
function cleanHouseFolders(value: unknown): string[] {
  return [...new Set(asList(value).filter(isFolderText))].slice(0, MAX_HOUSE_FOLDERS)
}

const readDataFile = (dataFolder: string, name: string) => readPlainFile(join(dataFolder, name)).catch(() => undefined)
const bytesOfHex = (text: string) => (/^[\da-f]{64}$/.test(text) ? Buffer.from(text, 'hex') : undefined)

export async function readConnectorKey(dataFolder: string): Promise<Buffer | undefined> {
  return bytesOfHex((await readDataFile(dataFolder, CONNECTOR_KEY_FILE))?.toString().trim() ?? '')
}

/** Breaks every seal made so far. Undefined when the key could not be written. */
export function newConnectorKey(dataFolder: string): Promise<Buffer | undefined> {
  const key = randomBytes(32)
  return writeAtomic(join(dataFolder, CONNECTOR_KEY_FILE), key.toString('hex'), 0o600).then(
    () => key,
    () => undefined,
  )
}

function seal(key: Buffer, what: string, content: object): Buffer {
  return createHmac('sha256', key)
    .update(JSON.stringify({ seal: SEAL_VERSION, what, ...content }))
    .digest()
}

const sealRights = (key: Buffer, rights: ConnectorRights) => seal(key, 'connector rights', rights)
const sealHouseAi = (key: Buffer, folders: string[]) => seal(key, 'house copies', { folders: folders.toSorted() })

function holds(stored: unknown, expected: Buffer): boolean {
  const given = bytesOfHex(asText(stored))
  return !!given && timingSafeEqual(given, expected)
}

/** Without a key nothing is sealed, and the connector gets the shelf alone. */
export function connectorFileText(prefs: ConnectorPrefs, key: Buffer | undefined): string {
  const rights = rightsIn(prefs)
  const houseAi = cleanHouseFolders(prefs.houseAi)
  const record = {
    books: prefs.books,
    privatePages: onlyTrue(prefs.privatePages),
    perHour: prefs.perHour,
    ...Object.fromEntries(Object.entries(rights).filter(([, granted]) => granted)),
    ...(key && grantsAny(rights) && { rightsSeal: sealRights(key, rights).toString('hex') }),
    ...(key && houseAi.length > 0 && { houseAi, houseAiSeal: sealHouseAi(key, houseAi).toString('hex') }),
  }
  return JSON.stringify(record, null, 2)
}

/** Never throws: an unreadable file grants nothing, and a broken seal drops all that it covers. */
export async function connectorPrefs(dataFolder: string): Promise<ConnectorPrefs> {
  const [bytes, key] = await Promise.all([readDataFile(dataFolder, CONNECTOR_FILE), readConnectorKey(dataFolder)])
  const stored = asRecord(parseRecord(bytes))
  const rights = rightsIn(stored)
  const houseAi = cleanHouseFolders(stored.houseAi)
  return {
    books: asList(stored.books).filter(isFolderText).slice(0, MAX_BOOKS),
    privatePages: stored.privatePages === true,
    perHour: stored.perHour,
    ...(key && holds(stored.rightsSeal, sealRights(key, rights)) ? rights : NO_RIGHTS),
    houseAi: key && holds(stored.houseAiSeal, sealHouseAi(key, houseAi)) ? houseAi : [],
  }
}
