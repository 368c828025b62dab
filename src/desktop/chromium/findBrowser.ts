/*
 * Locates the browser's executable through the environment and a list of known names for each
 * platform.
 */
import { existsSync } from 'node:fs'
import { delimiter, resolve } from 'node:path'
import { refuse } from '../../shared/errors'
import known from './browsers.json'

/** The one named in CHROMIUM, else the first known one that is installed. */
export function findBrowser(): string {
  const folders = (process.env.PATH ?? '').split(delimiter)
  const names = process.platform === 'darwin' || process.platform === 'win32' ? known[process.platform] : known.linux
  // Names go before folders: an earlier name in the last folder beats a later name in the first.
  return (
    process.env.CHROMIUM ||
    names.flatMap((name) => folders.map((folder) => resolve(folder, name))).find((path) => existsSync(path)) ||
    refuse('Please install Chromium or Google Chrome (on Debian: sudo apt-get install chromium), then start again.')
  )
}
