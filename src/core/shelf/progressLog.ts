import { cleanProgressLog, type ProgressLog } from '../../shared/shelf/progress'
import { peekRecord } from '../book/recordsFolder'

const PROGRESS_FILE = 'progress.json'

/** For display: a log that cannot be read is empty. */
export async function readLog(folder: string): Promise<ProgressLog> {
  return cleanProgressLog(await peekRecord(folder, PROGRESS_FILE))
}
