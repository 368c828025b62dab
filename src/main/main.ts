// The entry of the main process: the only module there that reads the arguments and the environment.

import { writeSync } from 'node:fs'
import { inspect } from 'node:util'
import { startChromiumShell } from '../desktop/chromium/start'
import { systemPaths } from '../desktop/paths'
import { BUILD } from '../shared/shell/build'
import { developmentOptions, firstLook, firstTheme, makeEnvironment } from './environment'
import { ignoreBrokenPipe } from './shell/brokenPipe'
import { prepareDataFolder } from './shell/prepareDataFolder'
import { builtInAppId } from './updates/bundle'

/** Bypasses `process.stderr`, whose own errors end up here too. */
function tell(failure: unknown): void {
  try {
    // By name: what is loaded later is bundled apart, with a class of its own.
    const refused = failure instanceof Error && failure.name === 'Refusal'
    writeSync(2, `${refused ? failure.message : inspect(failure)}\n`)
  } catch {}
}

async function main(): Promise<void> {
  const options = BUILD.packaged ? {} : developmentOptions(process.argv.slice(2))
  const outFolder = import.meta.dirname
  const paths = systemPaths()
  const appId = BUILD.packaged && paths.platform === 'mac' ? builtInAppId(process.execPath) : ''
  const env = makeEnvironment({ build: BUILD, paths, variables: process.env, outFolder, appId })
  prepareDataFolder(env)
  const shell = await startChromiumShell({
    dataFolder: env.dataFolder,
    outFolder,
    firstWindow: { ...firstLook(env), theme: firstTheme(env) },
    ...options,
  })
  // Imported late, so that the application's code loads while the browser opens its window.
  const { startApp } = await import('./startApp')
  await startApp(shell, env)
}

// Node keeps the time zone that it began in. A laptop that travels would log its words on another day than it shows.
if (!process.env.TZ) setInterval(() => delete process.env.TZ, 60_000).unref()

ignoreBrokenPipe(process.stdout)
ignoreBrokenPipe(process.stderr)

// The window would end with this process, and with it words that are not saved yet.
process.on('uncaughtException', tell)

main().catch((failure) => {
  tell(failure)
  process.exit(1)
})
