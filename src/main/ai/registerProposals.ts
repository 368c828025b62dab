import { dismissDetails, readDetails } from '../../core/ai/keptDetails'
import type { Host } from '../host'

export function registerProposals({ book, handle }: Host): void {
  handle('details-suggested', () => (book.get() ? readDetails(book.current()) : null))
  handle('details-suggested-dismiss', (keys) => dismissDetails(book.current(), keys))
}
