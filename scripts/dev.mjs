/*
 * Builds once, runs the application as a child process, and rebuilds when something below `src`
 * changes. The child's exit ends this process too, and the watching with it.
 */
import { spawn } from 'node:child_process'
import { watch } from 'node:fs'
import { join } from 'node:path'
import { build, outFolder } from './bundle.mjs'
import { ROOT } from './run.mjs'
import { setUp } from './setUp.mjs'

const DEBOUNCE_MS = 150

await setUp({ dev: true })
const args = ['--enable-source-maps', join(outFolder(), 'main.cjs'), ...process.argv.slice(2)]
spawn(process.execPath, args, { stdio: 'inherit' }).on('exit', (code) => process.exit(code ?? 1))

let building = Promise.resolve()
let timer

async function rebuild() {
  try {
    await build({ dev: true })
    console.log('Up to date. View > Reload shows a changed page; a changed main process needs a new start.')
  } catch (failure) {
    console.error(failure.message)
  }
}

watch(join(ROOT, 'src'), { recursive: true }, () => {
  clearTimeout(timer)
  timer = setTimeout(() => {
    // Chained, so that two builds never overlap. `rebuild` catches its own failures, which keeps
    // the chain going.
    building = building.then(rebuild)
  }, DEBOUNCE_MS)
})
