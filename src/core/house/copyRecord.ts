// Changes of a house copy's `house.json`. Loading a book only reads it, with `readHouseCopy`.

import { join } from 'node:path'
import { META_DIR } from '../../shared/book/folders'
import { cleanHouseCopy, HOUSE_FILE, type HouseCopy } from '../../shared/house/houseCopy'
import type { HousePart } from '../../shared/house/vocabulary'
import { makeQueues } from '../../shared/queue'
import { readHouseCopy } from '../book/readProject'
import { replaceRecord } from '../book/recordsFolder'
import { recordText } from '../files/recordStore'

const queue = makeQueues()
const pathOf = (root: string) => join(root, META_DIR, HOUSE_FILE)

export function writeHouseCopy(root: string, copy: HouseCopy): Promise<void> {
  return queue(pathOf(root), () => replaceRecord(root, HOUSE_FILE, recordText(copy)))
}

/** Read, change and write in one step. Marks of parts that are no longer held go. Undefined for any other book. */
export function updateHouseCopy(root: string, change: (copy: HouseCopy) => HouseCopy): Promise<HouseCopy | undefined> {
  return queue(pathOf(root), async () => {
    const before = await readHouseCopy(root)
    const after = before && cleanHouseCopy(change(before))
    if (after && recordText(after) !== recordText(before)) await replaceRecord(root, HOUSE_FILE, recordText(after))
    return after
  })
}

/** Notes that an AI app has worked on these parts, as far as the copy holds them. */
export function markAiWork(root: string, parts: readonly HousePart[]): Promise<HouseCopy | undefined> {
  return updateHouseCopy(root, (copy) => ({ ...copy, ai: [...(copy.ai ?? []), ...parts] }))
}
