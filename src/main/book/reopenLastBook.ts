import { rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { bookName } from '../../core/book/readProject'
import { isRunning } from '../../core/files/fileLock'
import { refuse } from '../../shared/errors'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { openPrepared, prepareBook } from './openBook'

/** A file names the book that a start is reopening until its page is drawn, so one that hangs the window does so once. */
export function registerReopening(host: Host): void {
  const file = join(host.env.dataFolder, 'reopening-book')
  let begun = false

  /** Synchronous, since the process ends right after its window. */
  function mark(folder: string | undefined): void {
    try {
      if (folder) writeFileSync(file, `${process.pid} ${folder}`)
      else rmSync(file, { force: true })
    } catch (failure) {
      logFailure(failure)
    }
  }

  /** Another running copy may be opening the same book at this moment, after a double click on the application. */
  async function hungLastTime(folder: string): Promise<boolean> {
    const [, pid, marked] = /^(\d+) (.*)$/s.exec(await readFile(file, 'utf8').catch(() => '')) ?? []
    return marked === folder && (Number(pid) === process.pid || !isRunning(Number(pid)))
  }

  host.handle('reopenLastFolder', async () => {
    const openFolder = () => host.book.get()?.folder
    const before = openFolder()
    // The settings are those of the account that is signed in only once its status is known.
    await host.accountStatus()
    const { lastFolder } = await host.settings.get()
    if (!lastFolder) return null
    if (await hungLastTime(lastFolder))
      refuse(
        `“${bookName(lastFolder)}” did not finish opening last time, so it was left closed. File > Open Book… tries again.`,
      )
    if (!host.window.get()) return null
    begun = true
    mark(lastFolder)
    try {
      const project = await prepareBook(lastFolder)
      // The author may have been quicker with another book, whose saves would be refused from now on.
      if (openFolder() === before) return await openPrepared(host, project)
    } catch {}
    mark(undefined)
    return null
  })

  host.on('bookDrawn', () => mark(undefined))
  // No hang: the author only left before the page was drawn.
  host.window.onClosed((responsive) => begun && responsive && mark(undefined))
}
