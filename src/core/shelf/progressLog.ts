// Each book's day-by-day log of how many words it holds.

import { join } from 'node:path'
import type { ProjectRecord } from '../../shared/book/project'
import { dayString } from '../../shared/days'
import { makeQueues } from '../../shared/queue'
import { cleanProgressLog, type Progress, type ProgressLog, totalsOf, withCount } from '../../shared/shelf/progress'
import { oneOf } from '../../shared/values'
import { measurePages } from '../book/bookWords'
import { ownDir, peekRecord } from '../book/recordsFolder'
import { errorCode } from '../files/errorCode'
import { recordStore } from '../files/recordStore'

const PROGRESS_FILE = 'progress.json'
const READ_ONLY = ['EACCES', 'EPERM', 'EROFS']

/** Or a slow count could be logged after a later one. */
const inTurn = makeQueues()

/** For display: a log that cannot be read is empty. */
export async function readLog(folder: string): Promise<ProgressLog> {
  return cleanProgressLog(await peekRecord(folder, PROGRESS_FILE))
}

/** Counts the book's words and logs them. Fails rather than replace a log that cannot be read just now. */
export function recordProgress(project: ProjectRecord, now = new Date()): Promise<Omit<Progress, 'pages'>> {
  const { folder, chapters } = project
  const today = dayString(now)
  return inTurn(folder, async () => {
    const [{ words: total, complete }, log] = await Promise.all([measurePages(project), readLog(folder)])
    // A journal has no chapters, and neither has a folder that was only opened by mistake.
    if (log.days[today] === total || chapters.length === 0) return { total, log }
    // The words of a page that a sync program holds would be logged as deleted, and later as newly written.
    if (!complete && total < (totalsOf(log)(today) ?? 0)) return { total, log }
    try {
      const store = recordStore(join(await ownDir(folder), PROGRESS_FILE), { clean: cleanProgressLog })
      return { total, log: await store.update((stored) => withCount(stored, today, total)) }
    } catch (failure) {
      // A book that can only be read still has a length.
      if (oneOf(READ_ONLY, errorCode(failure))) return { total, log }
      throw failure
    }
  })
}
