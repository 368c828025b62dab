import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { UpdateLog } from '../../desktop/updater'
import { errorText } from '../../shared/errors'
import { asRecord, asText, parseJson } from '../../shared/values'

/** When the feed was last asked, in this run or an earlier one. */
export interface LastCheck {
  time(): number | undefined
  /** Never throws: a time that can't be written still counts in this run. */
  note(time: number): Promise<void>
}

export async function readLastCheck(dataFolder: string, log: UpdateLog): Promise<LastCheck> {
  const path = join(dataFolder, 'update-check.json')
  const stored = asRecord(parseJson(await readFile(path, 'utf8').catch(() => '')))
  let last = Date.parse(asText(stored.lastCheck))

  return {
    time: () => (Number.isNaN(last) ? undefined : last),
    async note(time) {
      last = time
      await writeFile(path, `${JSON.stringify({ lastCheck: new Date(time).toISOString() })}\n`).catch((failure) =>
        log.warn(`could not keep the last check's time: ${errorText(failure)}`),
      )
    },
  }
}
