/*
 * Lists, downloads, opens and reveals the club's ebooks. The backend says what is offered, and
 * `clubBooks` knows what is saved, so saved ebooks can be listed and opened offline. A download is
 * held in memory and checked against its listing before it reaches the disk.
 */
import { createHash } from 'node:crypto'
import { type ClubEbook, cleanEbookList } from '../../shared/club/ebooks'
import { refuse } from '../../shared/errors'
import { isUuid } from '../../shared/ids'
import { SUPPORT_EMAIL } from '../../shared/shell/site'
import { answerWithin, withTime } from '../answerWithin'
import type { Host } from '../host'
import { FEED_LIMIT_MS } from '../news/feed'
import { clubBooks } from './clubBooks'
import { fakeEbooks } from './developmentClub'
import { supabaseEbooks } from './ebookBackend'

const DOWNLOAD_LIMIT_MS = 120_000

/** An EPUB is a ZIP whose first entry is its media type, uncompressed. */
function isEpub(bytes: Buffer): boolean {
  // The 30-byte header comes first, then the name "mimetype" (8 bytes) and its content (20), which
  // end at byte 58.
  return (
    bytes.toString('latin1', 0, 4) === 'PK\x03\x04' &&
    bytes.toString('latin1', 30, 58) === 'mimetypeapplication/epub+zip'
  )
}

function isAsPublished(bytes: Buffer, { sizeBytes, sha256 }: ClubEbook): boolean {
  return bytes.length === sizeBytes && createHash('sha256').update(bytes).digest('hex') === sha256 && isEpub(bytes)
}

export function registerEbooks({ env, account, shell, handle }: Host): void {
  const isFake = env.switches.MRVA_EBOOKS_FAKE === '1'
  const backend = isFake ? fakeEbooks() : supabaseEbooks(account)
  const saved = clubBooks(env, isFake)
  let offered: ClubEbook[] = []

  async function readOffered(): Promise<ClubEbook[]> {
    // Someone signed out gets an empty list, which is an answer and not a sign of being offline.
    return (isFake || env.accountsOn) && (await backend.signedIn()) ? cleanEbookList(await backend.list()) : []
  }

  async function list() {
    const ebooks = await answerWithin(FEED_LIMIT_MS, readOffered())
    // With no answer nothing is offered, and the list shows only what is saved.
    offered = ebooks ?? []
    return { ebooks: await saved.joinedWith(offered), offline: !ebooks }
  }

  handle('ebooksList', list)

  handle('ebookDownload', async (id) => {
    if (!isUuid(id)) refuse('That is not a club ebook.')
    const find = () => offered.find((ebook) => ebook.id === id && ebook.filePath)
    // An ebook missing from the last list gets one fresh reading before it is refused. `find` then
    // looks in the new `offered`.
    const ebook = find() ?? (await list().then(find)) ?? refuse('That ebook is not offered now.')
    const tooLong = 'The download took too long. Check the internet connection and try again.'
    const bytes = await withTime(DOWNLOAD_LIMIT_MS, backend.download(ebook.filePath), tooLong)
    if (!isAsPublished(bytes, ebook))
      refuse(
        `The ebook that arrived is not the one Pellow Press published (it may be damaged). Nothing was saved. Try again, or write to ${SUPPORT_EMAIL}.`,
      )
    await saved.save(ebook, bytes)
    return { title: ebook.title, folder: saved.folder }
  })

  handle('ebookOpen', async (id) => {
    if (!isUuid(id)) return
    // The path is awaited before `openPath` is called, so the refusal for a missing file reaches
    // the page and is not replaced by the advice about reader apps.
    await shell
      .openPath(await saved.pathOf(id))
      .catch(() =>
        refuse(
          'No app on this computer opens EPUB files. Install a free ebook reader (Calibre or Thorium Reader, for example), then press Open the ebook again.',
        ),
      )
  })

  handle('ebookReveal', async (id) => {
    if (isUuid(id)) await shell.showInFolder(await saved.pathOf(id))
  })
}
