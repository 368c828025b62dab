import { bookId } from '../../core/book/settings/bookSettings'
import { exportName, fileAuthor } from '../../shared/exportName'
import { cleanKindleJob, type KindleJob, type PublishResult } from '../../shared/publish/bookPackage'
import type { Host } from '../host'
import { publishOpenBook } from '../print/jobBook'
import { writePublishFile } from '../print/publishFile'
import { buildEpub } from './buildEpub'

async function publishKindle(job: KindleJob): Promise<PublishResult> {
  const { folder, meta } = job
  const now = new Date()
  const { data, warnings } = await buildEpub(folder, job, await bookId(folder), now)
  const file = await writePublishFile(folder, exportName(meta.title, ['epub'], now, fileAuthor(meta)), '.epub', data)
  return { ok: true, file, warnings }
}

export function registerEbook(host: Host): void {
  host.handle('publishKindle', async (given) => {
    const job = cleanKindleJob(given)
    return { warnings: [], ...(await publishOpenBook(host, job.folder, () => publishKindle(job))) }
  })
}
