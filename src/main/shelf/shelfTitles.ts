import { basename } from 'node:path'
import { readBookFile } from '../../core/book/settings/bookJsonFile'
import { parseRecord } from '../../core/files/recordStore'
import { asRecord, isRecord, plainText } from '../../shared/values'
import type { SettingsStore } from '../settings/settingsStore'

/** The title in a book's details, else its folder's name. Undefined when its book.json cannot be read. */
export async function storedTitle(folder: string): Promise<string | undefined> {
  const book = await readBookFile(folder).then(parseRecord, () => undefined)
  return isRecord(book) ? plainText(asRecord(book.meta).title).slice(0, 200) || basename(folder) : undefined
}

export async function shelfTitles(settings: SettingsStore): Promise<string[]> {
  const { shelf } = await settings.get()
  return Promise.all(shelf.map(async (folder) => (await storedTitle(folder)) ?? basename(folder)))
}
