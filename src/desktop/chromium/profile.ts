// A browser that is started on a profile in use joins the running one, so each running copy needs its own.

import { createHash } from 'node:crypto'
import { constants, existsSync, mkdirSync, mkdtempSync, openSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { refuse } from '../../shared/errors'
import { platform } from '../paths'

/** The window's ground and title bar in GTK's colors, which follow `GTK_THEME`. The browser's own would flash white. */
const FIRST_PREFERENCES = { extensions: { theme: { system_theme: 1 } } }

/** The first instance gets the persistent profile, which holds local storage; any other gets a temporary one. */
export async function claimProfile(dataFolder: string): Promise<string> {
  const lasting = writableFolder(dataFolder, 'Browser')
  if (!(await claim(lasting))) return passingProfile().folder
  // Left by a crash. Under another host name the browser would take them for a copy running elsewhere.
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie'])
    rmSync(join(lasting, name), { force: true })
  return lasting
}

export interface PassingProfile {
  folder: string
  /** Happens by itself when the process ends. */
  remove(): void
}

export function passingProfile(): PassingProfile {
  const folder = mkdtempSync(join(tmpdir(), 'browser-profile-'))
  function remove() {
    process.off('exit', remove)
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
    } catch {
      // The system clears its temporary folder by itself.
    }
  }
  process.on('exit', remove)
  return { folder, remove }
}

function writableFolder(dataFolder: string, name: string): string {
  const folder = join(dataFolder, name)
  try {
    mkdirSync(folder, { recursive: true })
    // Only a write detects a read-only disk. This file name also suppresses the browser's first-run screen.
    writeFileSync(join(folder, 'First Run'), '')
    const preferences = join(folder, 'Default', 'Preferences')
    if (!existsSync(preferences)) {
      mkdirSync(dirname(preferences), { recursive: true })
      writeFileSync(preferences, JSON.stringify(FIRST_PREFERENCES))
    }
    return realpathSync(folder)
  } catch {
    refuse(`The data folder ${dataFolder} cannot be written to: give your account the right to write there.`)
  }
}

const MAC_EXCLUSIVE_LOCK = 0x20

/** Takes a lock that the operating system releases when this process ends, even on a crash. */
async function claim(folder: string): Promise<boolean> {
  if (platform === 'mac') {
    try {
      openSync(folder, constants.O_RDONLY | constants.O_NONBLOCK | MAC_EXCLUSIVE_LOCK)
      return true
    } catch {
      return false
    }
  }
  const name = `browser-profile-${createHash('sha256').update(folder).digest('hex')}`
  return new Promise((resolve) =>
    createServer((socket) => socket.destroy())
      .on('error', () => resolve(false))
      .listen(platform === 'windows' ? `\\\\.\\pipe\\${name}` : `\0${name}`, () => resolve(true))
      .unref(),
  )
}
