// Each book's day-by-day log of how many words it holds.

import { join } from 'node:path'
import type { ProjectRecord } from '../../shared/book/project'
import { dayString } from '../../shared/days'
import { makeQueues } from '../../shared/queue'
import { cleanProgressLog, type Progress, type ProgressLog, totalsOf, withCount } from '../../shared/shelf/progress'
import { oneOf } from '../../shared/values'
import { measurePages } from '../book/bookWords'
import { changesHere } from '../book/pages/pageMemory'
import { ownDir, peekRecord } from '../book/recordsFolder'
import { errorCode } from '../files/errorCode'
import { recordStore } from '../files/recordStore'

const PROGRESS_FILE = 'progress.json'
const READ_ONLY = ['EACCES', 'EPERM', 'EROFS']

/** Or a slow count could be logged after a later one. */
const inTurn = makeQueues()

interface Count {
  total: number
  /** `changesHere` before the count. */
  changes: number
}

/** The last count of each book, whether it was logged or not. */
const lastCounts = new Map<string, Count>()

/** For display: a log that cannot be read is empty. */
export async function readLog(folder: string): Promise<ProgressLog> {
  return cleanProgressLog(await peekRecord(folder, PROGRESS_FILE))
}

async function logCount(folder: string, today: string, total: number, before = total): Promise<ProgressLog> {
  const store = recordStore(join(await ownDir(folder), PROGRESS_FILE), { clean: cleanProgressLog })
  return store.update((stored) => withCount(withCount(stored, today, before), today, total))
}

/**
 * Counts the book's words, and logs them when its pages were changed here. Were every open book logged, two computers
 * would change one log each day, and a sync service keeps only one of the two. Fails rather than replace a log that
 * cannot be read just now.
 */
export function recordProgress(project: ProjectRecord, now = new Date()): Promise<Omit<Progress, 'pages'>> {
  const { folder, chapters } = project
  const today = dayString(now)
  return inTurn(folder, async () => {
    const changes = changesHere(folder)
    const [{ words: total, complete }, log] = await Promise.all([measurePages(project), readLog(folder)])
    // A journal has no chapters, and neither has a folder that was only opened by mistake.
    if (chapters.length === 0) return { total, log }
    const last = lastCounts.get(folder)
    // The words of a page that a sync program holds would be logged as deleted, and later as newly written.
    if (!complete && total < Math.max(last?.total ?? 0, totalsOf(log)(today) ?? 0)) return { total, log }
    const isNews = changes !== (last?.changes ?? 0) && log.days[today] !== total
    try {
      const newest = isNews ? await logCount(folder, today, total, last?.total) : log
      lastCounts.set(folder, { total, changes })
      return { total, log: newest }
    } catch (failure) {
      // A book that can only be read still has a length.
      if (oneOf(READ_ONLY, errorCode(failure))) return { total, log }
      throw failure
    }
  })
}
