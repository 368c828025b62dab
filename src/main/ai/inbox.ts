// Takes the suggestions that wait in the open book's inbox, oldest first, and files each under `opened` or `failed`.

import { lstat, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { ownDir, ownDirIfThere } from '../../core/book/recordsFolder'
import { errorCode } from '../../core/files/errorCode'
import { fitName, MAX_NAME_BYTES } from '../../core/files/fitName'
import { namesIn } from '../../core/files/freeName'
import { renameOver } from '../../core/files/rename'
import { Unreachable } from '../../shared/account/accountError'
import {
  FAILED_DIR,
  fileStampNow,
  hourLimit,
  INBOX_DIR,
  inboxKindOf,
  OPENED_DIR,
  olderThanKept,
  oldestFirst,
  takenLately,
} from '../../shared/ai/inbox'
import type { ProjectRecord } from '../../shared/book/project'
import { errorText } from '../../shared/errors'
import { makeQueue } from '../../shared/queue'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import type { HouseAiAllowed } from './openInboxFile'

/** The window needs this long to show a book that was just opened. */
const FIRST_LOOK_MS = 1500
const GATHER_MS = 400
/** For the files that the hourly limit, the disk or a house that cannot be reached has left waiting. */
const LOOK_AGAIN_MS = 60_000
/** After these a file waits: it is not at fault, and in `failed` it would be lost without a word. */
const DISK_TROUBLES: unknown[] = ['ENOSPC', 'EDQUOT', 'EROFS']

interface Needs {
  houseAiAllowed: HouseAiAllowed
  hasEditorRight(): boolean
  onInboxChange(follower: () => void): void
}

/** Nothing is listed through a link, since what is listed gets moved or deleted. */
async function listed(root: string, ...folders: string[]): Promise<{ name: string; path: string }[]> {
  const folder = await ownDirIfThere(root, INBOX_DIR, ...folders)
  if (!folder) return []
  return (await namesIn(folder).catch(() => [])).map((name) => ({ name, path: join(folder, name) }))
}

async function waitingFiles(root: string) {
  const files = (await listed(root)).filter(({ name }) => inboxKindOf(name))
  const timeOf = async (path: string) => (await lstat(path).catch(() => undefined))?.mtimeMs ?? 0
  const timed = await Promise.all(files.map(async (file) => ({ ...file, mtimeMs: await timeOf(file.path) })))
  return timed.sort(oldestFirst)
}

/** Deletes the old files, and returns how many were taken in the last hour. */
async function pruneOpened(root: string): Promise<number> {
  const opened = await listed(root, OPENED_DIR)
  const now = Date.now()
  for (const { name, path } of opened) if (olderThanKept(name, now)) await rm(path).catch(() => {})
  return takenLately(
    opened.map(({ name }) => name),
    now,
  )
}

async function fileAway(root: string, name: string, path: string, destination: string): Promise<void> {
  const folder = await ownDir(root, INBOX_DIR, destination)
  await renameOver(path, join(folder, fitName(`${fileStampNow()} ${name}`, MAX_NAME_BYTES)))
}

export function registerInbox(host: Host, needs: Needs): void {
  const inTurn = makeQueue()
  /** The destinations of files that were taken but could not be moved. Opening them again would double their changes. */
  const unmoved = new Map<string, string>()
  let timer: NodeJS.Timeout | undefined

  /** Returns the file's destination, or undefined when it must wait. */
  async function open(project: ProjectRecord, name: string, path: string): Promise<string | undefined> {
    const { openInboxFile } = await import('./openInboxFile')
    try {
      await openInboxFile(host, project, path, needs.houseAiAllowed)
      return OPENED_DIR
    } catch (failure) {
      if (failure instanceof Unreachable || DISK_TROUBLES.includes(errorCode(failure))) return undefined
      console.error(`inbox: ${name} could not be opened:`, errorText(failure))
      return FAILED_DIR
    }
  }

  async function takeInbox(): Promise<void> {
    const root = host.book.get()?.folder
    if (!root || !host.window.get()) return
    const waiting = await waitingFiles(root)
    const { aiPerHour, edition } = await host.settings.get()
    let room = hourLimit(aiPerHour, edition === 'editor' || needs.hasEditorRight()) - (await pruneOpened(root))

    for (const { name, path } of waiting) {
      const entry = await lstat(path).catch(() => undefined)
      const project = host.book.get()
      if (project?.folder !== root || !host.window.get()) return
      if (!entry) continue
      // Not by the path, which changes with the book folder's name and may be used again for a new file.
      const identity = `${name} ${entry.ino} ${entry.mtimeMs}`
      let destination = unmoved.get(identity)
      if (!destination) {
        destination = room-- > 0 ? await open(project, name, path) : undefined
        if (!destination) {
          if (!timer) takeIn(LOOK_AGAIN_MS)
          return
        }
        unmoved.set(identity, destination)
      }
      await fileAway(root, name, path, destination).then(
        () => unmoved.delete(identity),
        () => {},
      )
    }
  }

  function takeIn(wait: number): void {
    clearTimeout(timer)
    timer = host.book.get() && setTimeout(takeNow, wait)
  }

  /** Queued behind a run under way, which has listed the inbox already. */
  function takeNow(): void {
    timer = undefined
    inTurn(takeInbox).catch(logFailure)
  }

  // A file that was opened but not yet filed away would be opened again at the next start.
  host.beforeQuit(() => inTurn(() => {}))
  host.book.onChange(() => takeIn(FIRST_LOOK_MS))
  needs.onInboxChange(() => takeIn(GATHER_MS))
}
