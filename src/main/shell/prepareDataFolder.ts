import { accessSync, constants, cpSync, existsSync, mkdirSync, realpathSync, renameSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { SETTINGS_FILE } from '../../core/files/dataFolder'
import { TEMP_SUFFIX, tempPathFor } from '../../core/files/tempName'
import { refuse } from '../../shared/errors'
import type { Environment } from '../environment'

const CACHES = ['Cache', 'Code Cache', 'GPUCache', 'DawnGraphiteCache', 'DawnWebGPUCache', 'DevToolsActivePort']

/** Makes the data folder, and fills a new one from the packaged application's or from an older version's. */
export function prepareDataFolder({ dataFolder, inherits }: Environment): void {
  if (!hasSettings(dataFolder)) {
    const legacy = inherits.legacy.find(hasSettings)
    // Two builds that refresh one session would sign each other out.
    if (inherits.packaged && hasSettings(inherits.packaged))
      fill(dataFolder, inherits.packaged, { merge: true, leaveOut: ['account.session'] })
    else if (legacy) fill(dataFolder, legacy)
  }
  try {
    mkdirSync(dataFolder, { recursive: true, mode: 0o700 })
    accessSync(dataFolder, constants.W_OK)
  } catch {
    refuse(`Your settings cannot be kept in ${dataFolder}: make that a folder you may write to, then start again.`)
  }
}

function hasSettings(folder: string): boolean {
  return existsSync(join(folder, SETTINGS_FILE))
}

/** A folder with settings counts as filled, so the copy is renamed into place only when it is complete. */
function fill(target: string, source: string, { merge = false, leaveOut = [] as string[] } = {}): void {
  const temp = tempPathFor(target)
  try {
    mkdirSync(temp, { mode: 0o700 })
    if (merge && existsSync(target)) copy(target, temp, [])
    copy(source, temp, leaveOut)
    // Another copy of the application, started meanwhile, has filled it and works in it.
    if (hasSettings(target)) return
    if (existsSync(target)) renameSync(target, `${target}.unused-${Date.now()}`)
    renameSync(temp, target)
  } catch {
    // Continuing would write new settings, and the old ones would never be copied.
    refuse(
      `Your settings could not be copied from ${source} to ${target}: check that the disk is not full and that both can be opened, then start again.`,
    )
  } finally {
    rmSync(temp, { recursive: true, force: true })
  }
}

function copy(from: string, to: string, leaveOut: string[]): void {
  // The `Singleton` entries would hand our windows to the browser that runs on the other folder.
  const wanted = (name: string) =>
    !CACHES.includes(name) && !leaveOut.includes(name) && !name.startsWith('Singleton') && !name.endsWith(TEMP_SUFFIX)
  cpSync(realpathSync(from), to, { recursive: true, verbatimSymlinks: true, filter: (path) => wanted(basename(path)) })
}
