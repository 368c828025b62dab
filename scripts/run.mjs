// The scripts in this folder are plain JavaScript, since they run before anything is installed.

import { spawn, spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

export const ROOT = fileURLToPath(new URL('..', import.meta.url))

function spawnOptions(command, env) {
  // On Windows, npm and npx are batch files, which only a shell can start.
  const shell = process.platform === 'win32' && command.startsWith('np')
  return { cwd: ROOT, stdio: 'inherit', shell, env: { ...process.env, ...env } }
}

/** Runs a command in the project's folder with its output shown. Returns whether it succeeded. */
export function run(command, args, env) {
  return spawnSync(command, args, spawnOptions(command, env)).status === 0
}

/** Like `run`, but returns a promise at once. */
export function runInBackground(command, args) {
  return new Promise((resolve) => {
    spawn(command, args, spawnOptions(command))
      .on('error', () => resolve(false))
      .on('exit', (code) => resolve(code === 0))
  })
}

export function stop(sentence) {
  console.error(sentence)
  process.exit(1)
}

export function vitest(...args) {
  // A build in this process leaves NODE_ENV at "production", under which React cannot be tested.
  return run('npx', ['vitest', 'run', ...args, ...process.argv.slice(2)], { NODE_ENV: 'test' })
}
