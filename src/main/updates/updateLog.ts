/*
 * Appends update messages to one text file in the data folder, each as a line with time and level,
 * and drops the older part when the file passes its limit.
 */
import { appendFileSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { UpdateLog } from '../../desktop/updater'
import { errorText } from '../../shared/errors'

export const LOG_MAX = 200 * 1024
const MESSAGE_MAX = 2000

/** Never throws. Writes synchronously, since the last lines before a restart matter most. */
export function updateLog(dataFolder: string): UpdateLog {
  const path = join(dataFolder, 'updates.log')

  const writer = (level: keyof UpdateLog) => (message: unknown) => {
    try {
      const text = errorText(message).replace(/[\r\n]+/g, ' ')
      appendFileSync(path, `${new Date().toISOString()} ${level} ${text.slice(0, MESSAGE_MAX)}\n`)
      // The cut goes by length, so the first line that is left may be a fragment.
      if (statSync(path).size > LOG_MAX) writeFileSync(path, readFileSync(path, 'utf8').slice(-LOG_MAX / 2))
    } catch {}
  }

  return { info: writer('info'), warn: writer('warn'), error: writer('error') }
}
