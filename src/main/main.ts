// The entry of the main process: the only module that reads the process.

import { writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { inspect } from 'node:util'
import { errorCode } from '../core/files/errorCode'
import { startChromiumShell } from '../desktop/chromium/shell'
import { systemPaths } from '../desktop/paths'
import { Refusal } from '../shared/errors'
import { BUILD } from '../shared/shell/build'
import { developmentOptions } from './shell/commandLine'
import { makeEnvironment } from './shell/environment'
import { prepareDataFolder } from './shell/prepareDataFolder'
import { startApp } from './startApp'
import { builtInAppId } from './updates/bundle'

/** Past the streams, since their own failures end here too. */
function tell(failure: unknown): void {
  try {
    writeSync(2, `${failure instanceof Refusal ? failure.message : inspect(failure)}\n`)
  } catch {}
}

async function main(): Promise<void> {
  const options = BUILD.packaged ? {} : developmentOptions(process.argv.slice(2))
  const outFolder = dirname(fileURLToPath(import.meta.url))
  const paths = systemPaths()
  const appId = BUILD.packaged && paths.platform === 'mac' ? builtInAppId(process.execPath) : ''
  const env = makeEnvironment({ build: BUILD, paths, variables: process.env, outFolder, appId })
  prepareDataFolder(env)
  await startApp(await startChromiumShell({ dataFolder: env.dataFolder, outFolder, ...options }), env)
}

for (const stream of [process.stdout, process.stderr])
  stream.on('error', (failure) => {
    if (errorCode(failure) !== 'EPIPE') throw failure
  })

// The window would end with this process, and with it words that are not saved yet.
process.on('uncaughtException', tell)

main().catch((failure) => {
  tell(failure)
  process.exit(1)
})
