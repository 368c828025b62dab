import { bookWords } from '../../core/shelf/bookWords'
import type { Host } from '../host'
import { lastPageCount } from '../print/pageCount'

export function registerProgress({ book, handle }: Host): void {
  handle('get-progress', async () => {
    const project = book.get()
    if (!project) return null
    const [total, pages = null] = await Promise.all([bookWords(project), lastPageCount(project.folder)])
    return { total, pages }
  })
}
