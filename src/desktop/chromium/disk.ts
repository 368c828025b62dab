/*
 * Lets the file dialogs look at this computer's folders and add new ones. Lookups go through
 * `entryAt`, whose undefined for an unreadable path makes `list` drop the entry and `find` answer
 * 'nothing'. Failures to list or make a folder go to `refuse` with a sentence for the user.
 */
import { existsSync } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { refuse } from '../../shared/errors'
import { platform, userFolder } from '../paths'
import type { Disk, FolderEntry, FolderListing } from './frameView'

export const disk: Disk = {
  async places() {
    const folders = (['Documents', 'Desktop', 'Downloads', 'Pictures'] as const).map(userFolder)
    const drives = platform === 'windows' ? [...'CDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`) : []
    // Home is put first below, so a user folder that is set to the home folder would appear twice.
    const others = [...new Set([...folders, ...drives])].filter((path) => path !== homedir() && existsSync(path))
    return [{ name: 'Home', path: homedir() }, ...others.map(named)]
  },

  async list(folder) {
    const names = await readdir(folder).catch(() => refuse(`The folder “${named(folder).name}” could not be read.`))
    const entries = await Promise.all(
      names.filter((name) => name[0] !== '.').map((name) => entryAt(join(folder, name))),
    )
    return { trail: trailTo(resolve(folder)), entries: entries.filter((entry) => entry !== undefined) }
  },

  async find(folder, typed) {
    // A tilde counts only alone or before a slash: "~/a" lies in the home folder, "~a" in
    // `folder`. An absolute path ignores `folder`.
    const path = resolve(folder, typed.replace(/^~(?=$|[/\\])/, homedir))
    const entry = await entryAt(path)
    const is = entry ? (entry.isFolder ? 'folder' : 'file') : 'nothing'
    return { path, parent: dirname(path), name: basename(path), is }
  },

  async makeFolder(parent, name) {
    if (!/^[^./\\][^/\\]*$/.test(name)) refuse('A folder’s name cannot be empty, begin with a dot or hold a slash.')
    const path = join(parent, name)
    if (existsSync(path)) refuse(`There is already something named “${name}” here.`)
    await mkdir(path).catch(() => refuse(`The folder “${name}” could not be made here.`))
    return path
  },
}

/** A dialog that is told to start in a folder which is not there starts in the nearest one above it. */
export function nearestFolder(path: string): string {
  // A root is its own parent, which ends the recursion even for a drive that is absent.
  return existsSync(path) || dirname(path) === path ? path : nearestFolder(dirname(path))
}

function named(path: string) {
  // A root such as "/" has no base name and is shown by its path.
  return { name: basename(path) || path, path }
}

function trailTo(folder: string): FolderListing['trail'] {
  // From the root down: "/a/b" gives "/", "a" and "b".
  return dirname(folder) === folder ? [named(folder)] : [...trailTo(dirname(folder)), named(folder)]
}

/** Nothing for a broken link, or for what went away while the folder was read. */
async function entryAt(path: string): Promise<FolderEntry | undefined> {
  // `stat` follows links, so a link to a folder counts as a folder.
  const found = await stat(path).catch(() => undefined)
  return found && { ...named(path), isFolder: found.isDirectory(), modified: found.mtimeMs, bytes: found.size }
}
