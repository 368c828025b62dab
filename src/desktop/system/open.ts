import { spawn } from 'node:child_process'
import { access } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { platform } from '../paths'
import { run, runPowerShell } from './run'

/** An opener that is still running by then has exec'd the program that it opened. */
const OPENER_WAIT = 2000

export async function openAddress(address: string): Promise<void> {
  // Parsed, so that what the opener gets is an address and never one of its options.
  await open(new URL(address).href)
}

export async function openPath(path: string): Promise<void> {
  await access(path)
  await open(resolve(path))
}

export async function showInFolder(given: string): Promise<void> {
  const path = resolve(given)
  if (platform === 'mac') await run('open', ['-R', path])
  else if (platform === 'windows')
    await runPowerShell(`Start-Process explorer.exe ('/select,' + [char]34 + $text + [char]34)`, path)
  else await askFileManager(path).catch(() => openPath(dirname(path)))
}

function askFileManager(path: string): Promise<string> {
  const service = 'org.freedesktop.FileManager1'
  // A comma would begin the list's next address.
  const address = pathToFileURL(path).href.replaceAll(',', '%2C')
  const call = ['/org/freedesktop/FileManager1', `${service}.ShowItems`, `array:string:${address}`, 'string:']
  return run('dbus-send', ['--session', '--print-reply', '--reply-timeout=5000', `--dest=${service}`, ...call])
}

function open(target: string): Promise<unknown> {
  if (platform === 'mac') return run('open', [target])
  if (platform === 'windows') return runPowerShell('Start-Process -FilePath $text', target)
  return new Promise<void>((opened, reject) => {
    const fail = () => reject(new Error('No program on this computer opened it.'))
    spawn('xdg-open', [target], { stdio: 'ignore', detached: true })
      .on('error', fail)
      .on('exit', (code) => (code === 0 ? opened() : fail()))
      .unref()
    setTimeout(opened, OPENER_WAIT).unref()
  })
}
