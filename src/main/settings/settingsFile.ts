import { mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { SETTINGS_FILE } from '../../core/files/dataFolder'
import { ifThere } from '../../core/files/errorCode'
import { shortDigest } from '../../core/files/fitName'
import { parseToReplace } from '../../core/files/recordStore'
import { statStamp } from '../../core/files/statStamp'
import { writeAtomic } from '../../core/files/writeAtomic'
import { refuse } from '../../shared/errors'
import { isRecord } from '../../shared/values'
import type { Keys } from './slots'

export interface SettingsFile {
  /** Undefined when the file is unchanged since our last read or write. Throws when replacing it would be unsafe. */
  readIfChanged(): Promise<Keys | undefined>
  write(content: Keys): Promise<void>
  /** Backs up a slot before it passes to another account. */
  keepAccount(email: string, accountId: string, keys: Keys): Promise<void>
}

const UNREADABLE = 'Your settings could not be read just now, so nothing in them was changed. Please try again.'

export function settingsFile(dataFolder: string): SettingsFile {
  const path = join(dataFolder, SETTINGS_FILE)
  let knownStamp: string | undefined

  async function stampNow(): Promise<string> {
    const status = await ifThere(stat(path))
    return status ? statStamp(status) : 'none'
  }

  async function read(): Promise<Keys> {
    const bytes = await ifThere(readFile(path)).catch(() => refuse(UNREADABLE))
    return (await parseToReplace(path, bytes, isRecord)) ?? {}
  }

  return {
    async readIfChanged() {
      const stamp = await stampNow().catch(() => refuse(UNREADABLE))
      if (stamp === knownStamp) return undefined
      const content = await read()
      knownStamp = stamp
      return content
    },

    async write(content) {
      try {
        await mkdir(dataFolder, { recursive: true })
        await writeAtomic(path, JSON.stringify(content, null, 2))
      } catch {
        refuse(
          `Your settings could not be saved. Check that the disk is not full and that ${dataFolder} is not read-only.`,
        )
      }
      knownStamp = await stampNow().catch(() => undefined)
    },

    async keepAccount(email, accountId, keys) {
      const name = `settings.account-${shortDigest(`${email}\n${accountId}`)}.json`
      const text = JSON.stringify({ email, accountId, keptAt: new Date().toISOString(), ...keys }, null, 2)
      await writeFile(join(dataFolder, name), text, { flag: 'wx' }).catch(() => {})
    },
  }
}
