// A proof is mostly published as it is, and then need not be laid out again.

import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { statStamp } from '../../core/files/statStamp'
import { ASSET_SCHEME } from '../../shared/book/pictures/assetUrl'
import type { PrintJob } from '../../shared/print/job'
import { assetHandler } from '../shell/assetScheme'
import type { Renderer } from './hiddenPage'
import { type LaidOutBook, layOut } from './layout'

const ASSET = new RegExp(`${ASSET_SCHEME}:[^"&]+`, 'g')

/** Differs when the job or one of its pictures has changed. */
async function fingerprint({ noPublish: _, ...job }: PrintJob): Promise<string> {
  const serve = assetHandler(() => job.folder)
  const hash = createHash('sha256').update(JSON.stringify(job))
  for (const address of new Set(`${job.html} ${job.css}`.match(ASSET))) {
    const picture = await serve(address)
    const found = 'file' in picture && (await stat(picture.file).catch(() => undefined))
    hash.update(found ? statStamp(found) : 'missing')
  }
  return hash.digest('hex')
}

/** As `layOut`, but returns the last book when the same is asked for again. `forget` frees its memory. */
export function keepingLastLayout(host: Renderer) {
  let last: { inputs: string; book: LaidOutBook } | undefined
  return {
    async layOut(job: PrintJob, signal: AbortSignal): Promise<LaidOutBook> {
      const inputs = await fingerprint(job)
      if (last?.inputs === inputs) return last.book
      last = undefined
      const book = await layOut(host, job, signal)
      // What was wrong may be mended outside, such as a disk that was slow to give its pictures.
      if (book.problems.length === 0) last = { inputs, book }
      return book
    },
    forget() {
      last = undefined
    },
  }
}
