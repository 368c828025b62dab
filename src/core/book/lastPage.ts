import { join } from 'node:path'
import { asRecord, asText } from '../../shared/values'
import { writeAtomic } from '../files/writeAtomic'
import { inBookTurn } from './bookTurn'
import { ownDir, peekRecord } from './recordsFolder'

const LAST_PAGE_FILE = 'last-page.json'

/** A convenience that must never stand in the author's way, so it never fails. */
export async function rememberPage(root: string, file: string): Promise<void> {
  await inBookTurn(root, async () => {
    await writeAtomic(join(await ownDir(root), LAST_PAGE_FILE), JSON.stringify({ file }))
  }).catch(() => {})
}

export async function lastPage(root: string): Promise<string | undefined> {
  const file = asText(asRecord(await peekRecord(root, LAST_PAGE_FILE)).file)
  return file && !file.split(/[\\/]/).includes('..') ? file : undefined
}
