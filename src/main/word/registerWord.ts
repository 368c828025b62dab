import { basename } from 'node:path'
import { writeAtomic } from '../../core/files/writeAtomic'
import { listEditorReviews } from '../../core/reviews/conversations'
import { reviewWork } from '../../core/word/reviewWork'
import { writeDocx } from '../../core/word/writeDocx'
import { withWorkerIfBuilt, workerFile } from '../../core/workers'
import { refuse } from '../../shared/errors'
import { notYoursToSend, REVIEW_COPY_NO_OUTPUT } from '../../shared/exchange/reviewCopy'
import { shortTitle } from '../../shared/exportName'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'
import { cleanDocxBook } from '../../shared/word/docxBook'
import { askForFile, askWhereToSave, plainFileOk } from '../exchange/plainFiles'
import type { Host } from '../host'
import { takeReview } from '../reviews/registerReviews'

const WORD_FILE = { kind: 'Word document', extension: 'docx' }

/** The way to an editor who works in Word, and back. */
export function registerWord(host: Host): void {
  const { book, handle } = host

  handle('exportDocx', async (sent) => {
    const { journalOnly, meta } = book.current()
    if (await host.outputOff()) refuse(REVIEW_COPY_NO_OUTPUT)
    if (journalOnly) refuse(JOURNAL_PRIVATE)
    if (!(await plainFileOk(host, 'book'))) return null
    const manuscript = cleanDocxBook(sent)
    const name = shortTitle(manuscript.title)
    // The file is made while the author chooses its place.
    const [file, bytes] = await Promise.all([
      askWhereToSave(host, { ...WORD_FILE, title: 'Export as Word', name }),
      writeDocx(manuscript, meta.language),
    ])
    if (!file) return null
    await writeAtomic(file, bytes)
    return file
  })

  handle('openWordReview', async (pages) => {
    const current = book.pin()
    const { handoff } = current()
    if (handoff) refuse(notYoursToSend(handoff))
    const file = await askForFile(host, 'Open an Editor’s Word File', WORD_FILE)
    if (!file) return null
    const { folder, meta, title, sentVersion = 1 } = current()
    const opened = (await listEditorReviews(folder)).filter(({ fromEditor }) => fromEditor.version === sentVersion)
    const about = {
      title: meta.title || title,
      fileName: basename(file),
      version: sentVersion,
      opened: opened.map(({ fromEditor, copy = [] }) => ({ editor: fromEditor.name, copy })),
    }
    const worker = workerFile(host.env.outFolder, 'wordReview')
    const { review, copy } = await withWorkerIfBuilt(worker, reviewWork, (work) =>
      work.reviewInFile(file, pages, about),
    )
    return takeReview(host, current(), review, { fromWord: copy })
  })
}
