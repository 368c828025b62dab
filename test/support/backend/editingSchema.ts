/*
 * Puts the app's own development rules for editing orders behind the shapes that the stub backend
 * expects. One set of rules is made per call and shared by the procedures, the functions and the
 * two helpers, so a request that is sent through one shows up in the others.
 */
import { developmentEditing } from '../../../src/main/orders/developmentEditing'
import type { EditingRequestAsk } from '../../../src/shared/orders/editingRequests'
import type { Schema } from './schema'

export const EDITING_PAYMENT_PAGE = 'https://checkout.stripe.com/c/pay/editing'

/** The maker's editing services for one account, on the rules of the development substitute. */
export function editingServer(switches: Record<string, string> = {}) {
  const rules = developmentEditing({ switches })
  const schema: Schema = {
    procedures: {
      my_review_services: { args: [], run: rules.services },
      my_editorial_requests: { args: [], run: rules.requests },
      review_book_standing: { args: ['book'], run: ({ book }) => rules.standing(String(book)) },
      my_editorial_request_accept: {
        args: ['request', 'version'],
        // Arguments arrive untyped, so they are converted before the rules see them: a version "2"
        // becomes 2.
        run: ({ request, version }) => rules.accept(String(request), Number(version)),
      },
    },
    functions: {
      'review-request': async (ask) => ({ requestId: await rules.send(ask as unknown as EditingRequestAsk) }),
      'review-pay': async () => ({ url: EDITING_PAYMENT_PAGE }),
    },
  }
  /** As the maker's staff see it: change it to quote. */
  const newest = async () => ((await rules.requests()) as { id: string }[])[0]!
  // Asking to pay only returns the page's address. The payment itself comes when the test calls
  // paymentArrives.
  return { schema, newest, paymentArrives: rules.pay }
}
