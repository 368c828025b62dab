/*
 * Answers `publishKindle` by building an EPUB of the open book and writing it as a publish file.
 * The handler cleans the given job, and `publishOpenBook` supplies the project that the cover is
 * drawn from.
 */
import { bookId } from '../../core/book/settings/bookSettings'
import type { ProjectRecord } from '../../shared/book/project'
import { errorText } from '../../shared/errors'
import { exportName, fileAuthor } from '../../shared/exportName'
import { cleanKindleJob, type KindleJob, type PublishResult } from '../../shared/publish/bookPackage'
import { currentCoverImage } from '../cover/exports'
import type { Host } from '../host'
import { publishOpenBook } from '../print/jobBook'
import { writePublishFile } from '../print/publishFile'
import { buildEpub } from './buildEpub'

async function publishKindle(host: Host, job: KindleJob, project: ProjectRecord): Promise<PublishResult> {
  const { folder, meta } = job
  const old: string[] = []
  // A cover that cannot be drawn does not stop the book: the job's own cover is used, and the
  // failure becomes the first warning.
  const cover = await currentCoverImage(host, project).catch((failure) => {
    old.push(`The cover image is the one made before, since the cover could not be drawn: ${errorText(failure)}`)
    return meta.cover
  })
  const now = new Date()
  const { data, warnings } = await buildEpub(folder, { ...job, meta: { ...meta, cover } }, await bookId(folder), now)
  const file = await writePublishFile(folder, exportName(meta.title, ['epub'], now, fileAuthor(meta)), '.epub', data)
  return { ok: true, file, warnings: [...old, ...warnings] }
}

export function registerEbook(host: Host): void {
  host.handle('publishKindle', async (given) => {
    const job = cleanKindleJob(given)
    // The empty list comes before the spread, so it fills in for results without warnings and
    // never replaces those of a finished file.
    return {
      warnings: [],
      ...(await publishOpenBook(host, job.folder, (project) => publishKindle(host, job, project))),
    }
  })
}
