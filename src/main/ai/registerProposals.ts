/*
 * Lets the window read the details suggestions kept for the open book, and dismiss some by key.
 */
import { dismissDetails, readDetails } from '../../core/ai/keptDetails'
import type { Host } from '../host'

export function registerProposals({ book, handle }: Host): void {
  handle('detailsSuggested', () => (book.get() ? readDetails(book.current()) : null))
  handle('dismissDetailsSuggested', (keys) => dismissDetails(book.current(), keys))
}
