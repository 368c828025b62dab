/*
 * Readies a checkout in a fixed order: Node's version, packages, browser, build. The build imports
 * esbuild and vite, so the packages must be there before it.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { ensureBrowser } from './browser.mjs'
import { build } from './bundle.mjs'
import { ROOT, run, stop } from './run.mjs'
import { whenChanged } from './stamp.mjs'

function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  // 20.18 is refused; 20.19 and 22.0 pass.
  if (major < 20 || (major === 20 && minor < 19))
    stop(`Please install Node.js 20.19 or newer (this is ${process.versions.node}), then start again.`)
}

function installPackages() {
  // The stamp lies inside `node_modules`, so deleting that folder brings a new install. A failed
  // install exits before the stamp is written.
  return whenChanged(join(ROOT, 'node_modules/.installed'), readFileSync(join(ROOT, 'package-lock.json')), () => {
    console.log('Installing packages…')
    if (!run('npm', ['ci', '--include=dev', '--ignore-scripts', '--no-audit', '--no-fund', '--loglevel=error']))
      stop('The packages could not be installed. Check the connection to the internet, then start again.')
  })
}

/** Installs what is missing and builds what changed. */
export async function setUp(buildOptions) {
  checkNode()
  await installPackages()
  ensureBrowser()
  await build(buildOptions)
}
