/*
 * Answers the commands that change settings of the whole book. A handler passes the window's
 * values to a core function that writes them, then gives the resulting project to `adopt`, so that
 * the open book and the answer agree.
 */
import { bookWords } from '../../core/book/bookWords'
import { loadProject } from '../../core/book/loadProject'
import { adoptPartFolders } from '../../core/book/pages/adoptParts'
import {
  declinePartFolders,
  setBookMeta,
  setBookNamed,
  setChallenge,
  setFormat,
  setPageSetup,
} from '../../core/book/settings/bookSettings'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { Host } from '../host'
import { logFailure } from '../logFailure'

/** What book.json says about the book as a whole. */
export function registerSettingCommands({ book, handle, settings }: Host): void {
  // Taken off `book` and called bare, so they must work without `this`. `folder` and `current` are
  // called per request, as the open book can change.
  const { current, folder, adoptIfCurrent: adopt } = book

  async function changeSetup(setup: unknown, style?: unknown): Promise<ProjectRecord> {
    const project = adopt(await setPageSetup(folder(), setup, style))
    const { fontFamily } = project.pageSetup
    // The next new book starts with this font. The book itself is changed already, whatever becomes of that.
    if (fontFamily) await settings.update({ lastBookFont: fontFamily }).catch(logFailure)
    return project
  }

  // Passes on the setup alone, so that a second argument is not taken for a style.
  handle('setPageSetup', (setup) => changeSetup(setup))
  handle('setBookSettings', changeSetup)
  handle('setFormat', (format) => setFormat(folder(), format).then(adopt))
  handle('setBookMeta', (meta, edited) => setBookMeta(folder(), meta, edited).then(adopt))
  handle('adoptPartFolders', () => adoptPartFolders(current()).then(adopt))
  handle('declinePartFolders', () => declinePartFolders(current()).then(adopt))

  handle('setChallenge', async (challenge) => {
    const project = current()
    // The words are counted before the challenge is set, and serve as its baseline.
    return adopt(await setChallenge(project, challenge, await bookWords(project)))
  })

  handle('setBookNamed', async (named) => {
    const project = current()
    if (project.house || project.handoff) refuse("This copy's name is kept by whoever sent it.")
    await setBookNamed(project.folder, named)
    // Read again from disk, as the name may change more than one field of the record.
    return adopt(await loadProject(project.folder))
  })
}
