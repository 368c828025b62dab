import { execFile } from 'node:child_process'

/** Long enough for a user to unlock a key ring. */
const LIMIT = 60_000

/** Runs a program without a shell, and returns its output. */
export function run(program: string, args: string[], input = ''): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = execFile(program, args, { timeout: LIMIT, windowsHide: true }, (failure, output, complaint) =>
      failure ? reject(Object.assign(failure, { complaint })) : resolve(output),
    )
    child.stdin?.on('error', () => {}).end(input)
  })
}

/** The script finds the input in `$text`. It travels as data, so nothing in it can change what the script does. */
export function runPowerShell(script: string, input: string): Promise<string> {
  const read = '$text = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String([Console]::In.ReadToEnd()))'
  const args = ['-NoProfile', '-NonInteractive', '-Command', `$ErrorActionPreference = 'Stop'; ${read}; ${script}`]
  return run('powershell.exe', args, Buffer.from(input).toString('base64'))
}
