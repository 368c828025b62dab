import { join } from 'node:path'
import { INBOX, inboxKindOf } from '../../shared/ai/inbox'
import type { ProjectRecord } from '../../shared/book/project'
import { namesIn } from '../files/freeName'
import { readPlainFile } from '../files/readPlainFile'
import { parseRecord } from '../files/recordStore'

const MAX_FILES = 50
const MAX_BYTES = 1024 ** 2

/** What the application has not taken yet, since the book is closed. A file that is none of its kind is passed over. */
export async function waitingInInbox<T>(
  { folder }: ProjectRecord,
  kind: ReturnType<typeof inboxKindOf>,
  clean: (stored: unknown) => T | null,
): Promise<T[]> {
  const inbox = join(folder, INBOX)
  const names = (await namesIn(inbox).catch(() => [])).filter((name) => inboxKindOf(name) === kind)
  const read = async (name: string) => clean(parseRecord(await readPlainFile(join(inbox, name), MAX_BYTES)))
  const all = await Promise.all(names.slice(0, MAX_FILES).map((name) => read(name).catch(() => null)))
  return all.filter((suggestion) => suggestion !== null)
}
