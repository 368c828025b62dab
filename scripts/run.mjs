// The scripts in this folder are plain JavaScript, since they run before anything is installed.

import { spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

export const ROOT = fileURLToPath(new URL('..', import.meta.url))

/** Runs a command in the project's folder, in plain view, and tells whether it went well. */
export function run(command, args, env = {}) {
  // On Windows, npm and npx are batch files, which only a shell can start.
  const shell = process.platform === 'win32' && command.startsWith('np')
  return spawnSync(command, args, { cwd: ROOT, stdio: 'inherit', shell, env: { ...process.env, ...env } }).status === 0
}

export function stop(sentence) {
  console.error(sentence)
  process.exit(1)
}

export function vitest(...args) {
  // A build in this process leaves NODE_ENV at "production", under which React cannot be tested.
  return run('npx', ['vitest', 'run', ...args, ...process.argv.slice(2)], { NODE_ENV: 'test' })
}
