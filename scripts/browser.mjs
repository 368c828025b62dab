/*
 * Finds an installed browser, or installs Chromium through apt where that is possible, and leaves
 * its path in the environment. The search runs again after the attempt, whose outcome is not
 * looked at: a failed or skipped install ends in the request to install one by hand.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import { ROOT, run, stop } from './run.mjs'

function onPath(name) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  // `resolve` drops the folder when the name is an absolute path, so such a name is found whatever
  // PATH holds.
  return folders.map((folder) => resolve(folder, name)).find((path) => existsSync(path))
}

function findBrowser() {
  const known = JSON.parse(readFileSync(join(ROOT, 'src/desktop/chromium/browsers.json'), 'utf8'))
  // The list's order is the order of preference; a platform without a list takes Linux's.
  return (known[process.platform] ?? known.linux).map(onPath).find(Boolean)
}

/** Only as root or with passwordless sudo, so that nothing prompts. */
function installBrowser() {
  if (!onPath('apt-get')) return
  const asRoot = process.getuid() === 0 ? [] : ['sudo', '-n']
  if (asRoot.length > 0 && spawnSync('sudo', ['-n', 'true']).status !== 0) return
  const [command, ...apt] = [...asRoot, 'env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', '-qq']
  console.log('Installing Chromium…')
  run(command, [...apt, 'update'])
  run(command, [...apt, 'install', '-y', '--no-install-recommends', 'chromium', 'fonts-dejavu-core', 'xdg-utils'])
}

/** Leaves the browser's path in CHROMIUM, where the application and the tests look first. */
export function ensureBrowser() {
  if (process.env.CHROMIUM) return
  if (!findBrowser()) installBrowser()
  process.env.CHROMIUM =
    findBrowser() ??
    stop('Please install Chromium or Google Chrome (on Debian: sudo apt-get install chromium), then start again.')
}
