import { makeQueue } from '../../shared/queue'
import { asRecord, asText } from '../../shared/values'
import { peekRecord, replaceRecord } from './recordsFolder'

const LAST_PAGE_FILE = 'last-page.json'

/** A queue of its own: in the book's queue, reading the page that is being opened would wait for this write. */
const inOrder = makeQueue()

/** Only a convenience, so it never throws. */
export async function rememberPage(root: string, file: string): Promise<void> {
  await inOrder(async () => {
    // Every opening comes here, and a file that two computers write each day ends in a sync service's conflicts.
    if ((await lastPage(root)) !== file) await replaceRecord(root, LAST_PAGE_FILE, JSON.stringify({ file }))
  }).catch(() => {})
}

export async function lastPage(root: string): Promise<string | undefined> {
  const file = asText(asRecord(await peekRecord(root, LAST_PAGE_FILE)).file)
  return file && !file.split(/[\\/]/).includes('..') ? file : undefined
}
