// The entry of the AI connector: a process without windows, started by the author's AI app.

import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { dataFolder } from '../core/files/dataFolder'
import { appDataSegments } from '../shared/shell/appData'
import { serverOf } from '../shared/shell/backend'
import { BUILD } from '../shared/shell/build'
import { APP_NAME } from '../shared/shell/site'
import { makeConnector } from './connector'
import { serve } from './jsonRpc'

function findDataFolder(): string {
  const { env, platform } = process
  const appData = join(...appDataSegments(platform, homedir(), env))
  const own = dataFolder(appData, APP_NAME, BUILD.packaged, serverOf(BUILD).name, env.MRVA_USER_DATA)
  return resolve(env.FOLVANE_DATA_DIR?.trim() || own)
}

async function main(): Promise<void> {
  // Standard output carries the protocol and nothing else.
  console.log = console.info = console.debug = console.error
  // The AI app has gone. Calls that have arrived still finish, and the input ends too.
  process.stdout.on('error', () => {})
  await serve(process.stdin, process.stdout, makeConnector(findDataFolder()))
}

main().then(
  () => process.exit(0),
  (failure) => {
    console.error('Folvane connector:', failure)
    process.exit(1)
  },
)
