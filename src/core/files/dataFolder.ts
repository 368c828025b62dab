// Each kind of build has a data folder of its own, so that trying one out never touches the settings of another.

import { join } from 'node:path'
import type { ServerName } from '../../shared/shell/backend'

export const SETTINGS_FILE = 'settings.json'

const PACKAGED = { production: '', staging: ' (beta)' }
const UNPACKAGED = { staging: ' (staging)', production: ' (dev)' }

export function dataFolder(
  appData: string,
  name: string,
  packaged: boolean,
  server: ServerName,
  override?: string,
): string {
  if (packaged) return join(appData, name + PACKAGED[server])
  return override || join(appData, name + UNPACKAGED[server])
}

/** Where the other kinds of build keep theirs. */
export function otherDataFolders(appData: string, name: string, own: string): string[] {
  return [...Object.values(PACKAGED), ...Object.values(UNPACKAGED)]
    .map((ending) => join(appData, name + ending))
    .filter((folder) => folder !== own)
}
