import { readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { dataFolder, SETTINGS_FILE } from '../core/files/dataFolder'
import type { SystemPaths } from '../desktop/paths'
import type { ThemeSource, WindowLook } from '../desktop/port'
import { refuse } from '../shared/errors'
import { cleanAppTheme } from '../shared/settings/theme'
import { accountsOn, type Server, serverOf } from '../shared/shell/backend'
import { type Build, editionOfBuild } from '../shared/shell/build'
import { APP_NAMES } from '../shared/shell/site'
import { UPDATE_TEST_APP_ID } from '../shared/updates/feed'
import { asRecord, isWhole, parseJson } from '../shared/values'

type Variables = Record<string, string | undefined>

export interface Launch {
  build: Build
  paths: SystemPaths
  /** Of the process's environment. */
  variables: Variables
  outFolder: string
  /** The identifier of the macOS bundle, when the application runs from one. */
  appId?: string
}

/** What is fixed for the life of the process. */
export interface Environment {
  packaged: boolean
  version: string
  /** Empty outside a macOS bundle. */
  appId: string
  edition: 'penmark' | 'typhane'
  /** The main window's title without a book. */
  title: string
  server: Server
  accountsOn: boolean
  /** The `MRVA_` variables of a development build. A packaged one has none. */
  switches: Variables
  /** Windows take no focus. */
  quiet: boolean
  managesHouses: boolean
  paths: SystemPaths
  /** The build's output, with the pages and their pictures. */
  outFolder: string
  dataFolder: string
  /** Folders from which a new data folder may be filled. */
  inherits: { packaged?: string; legacy: string[] }
  journalsRoot: string
  /** Where the development account's stand-ins for the backend keep their files. */
  fakeServerFolder: string
  /** The settings file of the AI app that the connector can be added to. */
  claudeConfig: string
}

const LEGACY_NAMES = ['Folvane', 'PellowPressLettrow']

export function makeEnvironment({ build, paths, variables, outFolder, appId = '' }: Launch): Environment {
  const { packaged, version } = build
  const edition = editionOfBuild(build)
  const appName = APP_NAMES[edition]
  const server = serverOf(build)
  const staging = server.name === 'staging'
  const switches = packaged
    ? {}
    : Object.fromEntries(Object.entries(variables).filter(([name]) => name.startsWith('MRVA_')))
  const dataName = appId === UPDATE_TEST_APP_ID ? `${appName} Update Test` : appName
  const data = resolve(dataFolder(paths.appData, dataName, packaged, server.name, switches.MRVA_USER_DATA))
  // Whoever names a data folder wants none of their real data, even from a build that does not take the name.
  const startsEmpty = variables.MRVA_USER_DATA || (packaged && staging)
  const claudeHome = paths.platform === 'linux' ? join(paths.home, '.config') : paths.appData

  return {
    packaged,
    version,
    appId,
    edition,
    title: staging ? `${appName} (staging)` : appName,
    server,
    accountsOn: accountsOn(server),
    switches,
    quiet: switches.MRVA_QUIET === '1',
    managesHouses: edition === 'typhane' || switches.MRVA_MANAGES_HOUSES === '1',
    paths,
    outFolder,
    dataFolder: data,
    inherits: {
      packaged: startsEmpty || packaged ? undefined : join(paths.appData, dataName),
      legacy: startsEmpty ? [] : LEGACY_NAMES.map((name) => join(paths.appData, name)),
    },
    journalsRoot: resolve(switches.MRVA_JOURNALS_DIR || join(paths.documents, 'Folvane', 'Journals')),
    fakeServerFolder: switches.MRVA_EXCHANGE_DIR || join(data, 'fake-server'),
    // Not a switch: a packaged build takes it too.
    claudeConfig: resolve(variables.MRVA_CLAUDE_CONFIG || join(claudeHome, 'Claude', 'claude_desktop_config.json')),
  }
}

/** What a development build takes from its command line. Other arguments are ignored. */
export function developmentOptions(args: string[]): { screenshot?: string; debugPort?: number } {
  const options = { screenshot: { type: 'string' }, 'debug-port': { type: 'string' } } as const
  const { screenshot, 'debug-port': port } = parseArgs({ args, options, strict: false }).values
  if (typeof screenshot === 'boolean' || screenshot === '') refuse('Name the file to write: --screenshot window.png')
  if (typeof port === 'boolean' || (port !== undefined && !isWhole(Number(port), 1, 65_535)))
    refuse('Name a port from 1 to 65535: --debug-port 9222')
  return { screenshot: screenshot && resolve(screenshot), debugPort: port ? Number(port) : undefined }
}

/**
 * The main window's initial look. Not in `mainWindow.ts`, since the shell needs it before that module has loaded.
 */
export function firstLook(env: Environment): WindowLook {
  return { title: env.title, size: { width: 1360, height: 860 }, background: { light: '#e7e3db', dark: '#1c1b18' } }
}

/** The author's choice, for the window that opens before the settings' own module has loaded. */
export function firstTheme({ dataFolder }: Environment): ThemeSource {
  try {
    return cleanAppTheme(asRecord(parseJson(readFileSync(join(dataFolder, SETTINGS_FILE), 'utf8'))).theme)
  } catch {
    return 'system'
  }
}
