import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { type Environment, type Launch, makeEnvironment } from '../../src/main/environment'
import { prepareDataFolder } from '../../src/main/shell/prepareDataFolder'
import { startApp } from '../../src/main/startApp'
import { makeApiWithBooks } from '../../src/shared/channels/api'
import { MAIN_CHANNELS } from '../../src/shared/channels/mainWindow'
import type { Platform } from '../../src/shared/platformWords'
import type { Build } from '../../src/shared/shell/build'
import { MemoryShell } from './memoryShell'
import { type FileTree, tempFolder, writeFiles } from './tempFolder'

export interface TestLaunch extends Partial<Pick<Launch, 'variables' | 'appId'>> {
  build?: Partial<Build>
  platform?: Platform
  /** The user's home folder. Give that of an earlier host to start the application again. */
  home?: string
}

export interface TestHostOptions extends TestLaunch {
  /** What the data folder holds at the start. */
  data?: FileTree
  /** What `settings.json` holds at the start. */
  settings?: object
  /** One that is scripted already, for what start-up itself asks. */
  shell?: MemoryShell
  /** Without it there is no network. */
  fetch?: typeof fetch
}

/** The environment of a user whose home is a temporary folder. */
export function testEnvironment({
  build,
  platform = 'linux',
  home = tempFolder(),
  variables = {},
  appId,
}: TestLaunch = {}): Environment {
  return makeEnvironment({
    build: { packaged: false, version: '1.2.3', env: {}, ...build },
    paths: {
      platform,
      home,
      appData: join(home, 'AppData'),
      documents: join(home, 'Documents'),
      desktop: join(home, 'Desktop'),
      downloads: join(home, 'Downloads'),
      pictures: join(home, 'Pictures'),
    },
    outFolder: join(home, 'out'),
    variables,
    appId,
  })
}

const noNetwork: typeof fetch = () => Promise.reject(new TypeError('fetch failed'))

/** The real application on a shell in memory. `api` is what the main window's page has. */
export async function testHost({ data, settings, shell, fetch = noNetwork, ...launch }: TestHostOptions = {}) {
  shell ??= new MemoryShell(launch.platform)
  const env = testEnvironment(launch)
  prepareDataFolder(env)
  mkdirSync(env.paths.documents, { recursive: true })
  writeFiles(env.dataFolder, { ...data, ...(settings && { 'settings.json': JSON.stringify(settings) }) })

  const host = await startApp(shell, env, fetch)
  onTestFinished(async () => {
    // Whatever follows the open book lets go of it before the folders are removed.
    host.book.set(undefined)
    await host.settings.written()
  })
  const window = shell.windows[0]!
  return {
    host,
    shell,
    window,
    api: makeApiWithBooks(MAIN_CHANNELS, window.transport),
    dataFolder: env.dataFolder,
    home: env.paths.home,
  }
}

export type TestHost = Awaited<ReturnType<typeof testHost>>
