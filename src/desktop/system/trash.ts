import { lstat, mkdir, realpath, rename, rm, stat, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, relative, resolve } from 'node:path'
import { refuse } from '../../shared/errors'
import { cutToBytes } from '../../shared/values'
import { platform } from '../paths'
import { run, runPowerShell } from './run'

const MAC_SCRIPT = `function run([path]) {
  if (!$.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError($.NSURL.fileURLWithPath(path), null, null))
    throw new Error('refused')
}`

const WINDOWS_SCRIPT = `Add-Type -AssemblyName Microsoft.VisualBasic
$files = [Microsoft.VisualBasic.FileIO.FileSystem]
if (Test-Path -LiteralPath $text -PathType Container) { $files::DeleteDirectory($text, 'OnlyErrorDialogs', 'SendToRecycleBin') }
else { $files::DeleteFile($text, 'OnlyErrorDialogs', 'SendToRecycleBin') }`

/** Leaves room within 255 bytes for a number and for the ending of the note, which has the whole name. */
const MOST_NAME_BYTES = 240

/** Never deletes: what cannot be moved to the trash stays where it is. */
export async function trash(given: string): Promise<void> {
  const path = resolve(given)
  try {
    if (platform === 'mac') await run('osascript', ['-l', 'JavaScript', '-e', MAC_SCRIPT, path])
    else if (platform === 'windows') await runPowerShell(WINDOWS_SCRIPT, path)
    else await trashAsFreedesktop(join(await realpath(dirname(path)), basename(path)))
  } catch {
    refuse(`“${basename(path)}” could not be moved to the Trash.`)
  }
}

/** By the freedesktop.org rules, which need no desktop installed and which every file manager can restore from. */
async function trashAsFreedesktop(path: string): Promise<void> {
  const { can, top } = await canFor(path)
  // A disk may be elsewhere by the time that the file is restored.
  const origin = top ? relative(top, path) : path
  for (const folder of ['files', 'info']) await mkdir(join(can, folder), { recursive: true, mode: 0o700 })
  const localTime = new Date(Date.now() - new Date().getTimezoneOffset() * 60_000).toISOString().slice(0, 19)
  const note = `[Trash Info]\nPath=${origin.split('/').map(encodeURIComponent).join('/')}\nDeletionDate=${localTime}\n`

  const called = cutToBytes(basename(path), MOST_NAME_BYTES)
  for (let count = 1; ; count++) {
    const name = count === 1 ? called : `${basename(called, extname(called))}.${count}${extname(called)}`
    const [target, noteFile] = [join(can, 'files', name), join(can, 'info', `${name}.trashinfo`)]
    if ((await lstat(target).catch(() => undefined)) || !(await writeNew(noteFile, note))) continue
    return rename(path, target).catch(async (failure) => {
      await rm(noteFile)
      throw failure
    })
  }
}

/** The user's own trash, or the one at the `top` of the disk that the file is on. */
async function canFor(path: string): Promise<{ can: string; top?: string }> {
  const { dev: disk } = await stat(dirname(path))
  const own = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'Trash')
  await mkdir(own, { recursive: true, mode: 0o700 })
  if ((await stat(own)).dev === disk) return { can: own }

  let top = dirname(path)
  while (top !== dirname(top) && (await stat(dirname(top))).dev === disk) top = dirname(top)
  const can = join(top, `.Trash-${process.getuid?.()}`)
  await mkdir(can, { recursive: true, mode: 0o700 })
  // On a shared disk another user may have created it.
  const found = await lstat(can)
  if (!found.isDirectory() || found.uid !== process.getuid?.()) throw new Error('Not our trash')
  return { can, top }
}

/** Creating the info file exclusively is what reserves a name in the trash. */
function writeNew(file: string, text: string): Promise<boolean> {
  return writeFile(file, text, { flag: 'wx' }).then(
    () => true,
    (failure: NodeJS.ErrnoException) => (failure.code === 'EEXIST' ? false : Promise.reject(failure)),
  )
}
