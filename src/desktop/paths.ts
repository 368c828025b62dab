// Where this system keeps things. Known before the shell starts, since the shell needs the data folder.

import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Platform } from '../shared/platformWords'
import { appDataSegments } from '../shared/shell/appData'

export interface SystemPaths {
  platform: Platform
  home: string
  /** The folder in which every application has its data folder. */
  appData: string
  documents: string
  desktop: string
  downloads: string
  pictures: string
}

export const platform: Platform =
  process.platform === 'darwin' ? 'mac' : process.platform === 'win32' ? 'windows' : 'linux'

export function systemPaths(): SystemPaths {
  return {
    platform,
    home: homedir(),
    appData: appData(),
    documents: userFolder('Documents'),
    desktop: userFolder('Desktop'),
    downloads: userFolder('Downloads'),
    pictures: userFolder('Pictures'),
  }
}

function appData(): string {
  return join(...appDataSegments(process.platform, homedir(), process.env))
}

const XDG_KEYS = { Documents: 'DOCUMENTS', Desktop: 'DESKTOP', Downloads: 'DOWNLOAD', Pictures: 'PICTURES' }

/** One of the user's standard folders. Linux desktops name them in the user's language. */
export function userFolder(name: keyof typeof XDG_KEYS): string {
  const named = platform === 'linux' && new RegExp(`^XDG_${XDG_KEYS[name]}_DIR="(.+)"`, 'm').exec(userDirs())?.[1]
  return named ? named.replace('$HOME', homedir) : join(homedir(), name)
}

function userDirs(): string {
  try {
    return readFileSync(join(appData(), 'user-dirs.dirs'), 'utf8')
  } catch {
    return ''
  }
}
