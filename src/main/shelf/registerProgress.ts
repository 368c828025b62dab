/*
 * Answers getProgress with the open book's counted progress and its last page count, null if there
 * is none; without an open book, with null.
 */
import { recordProgress } from '../../core/shelf/progressLog'
import type { Host } from '../host'
import { lastPageCount } from '../print/pageCount'

export function registerProgress({ book, handle }: Host): void {
  handle('getProgress', async () => {
    const project = book.get()
    if (!project) return null
    const [counted, pages = null] = await Promise.all([recordProgress(project), lastPageCount(project.folder)])
    return { ...counted, pages }
  })
}
