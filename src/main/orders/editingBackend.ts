import { isSentence } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import type { EditingRequestAsk } from '../../shared/orders/editingRequests'
import { asText } from '../../shared/values'
import type { Host } from '../host'
import { invoke, logForDevelopers, stripeUrl } from './serverCalls'

/** The maker's side of editing requests. What it returns is not cleaned yet. */
export interface EditingBackend {
  services(): Promise<unknown>
  requests(): Promise<unknown>
  /** Whose book this is, as far as the server knows. */
  standing(bookId: string): Promise<unknown>
  /** Returns the new request's id. */
  send(ask: EditingRequestAsk): Promise<string>
  accept(request: string, version: number): Promise<void>
  /** Resolves once the author has the payment page. The payment itself is seen in a later `requests`. */
  pay(request: string): Promise<void>
}

export function hostedEditing(host: Host): EditingBackend {
  const rpc = async (name: string, args?: object) => (await host.account.server()).rpc(name, args)

  async function list(procedure: string, what: string): Promise<unknown> {
    const { data, error } = await rpc(procedure)
    return error ? refuse(`${what} could not be read. Check your internet connection and try again.`) : data
  }

  return {
    services: () => list('my_review_services', 'The list of services'),
    requests: () => list('my_editorial_requests', 'Your editing requests'),
    standing: async (book) => (await rpc('review_book_standing', { book })).data,

    async send(ask) {
      return (
        asText((await invoke(host, 'review-request', ask)).requestId) ||
        refuse(
          'The server did not say the request arrived. Look in Dashboard > Editing Requests before sending it again.',
        )
      )
    },

    async accept(request, version) {
      const { error } = await rpc('my_editorial_request_accept', { request, version })
      if (!error) return
      refuse(
        isSentence(error.message)
          ? error.message
          : 'The quote could not be accepted just now. Check your internet connection and try again.',
      )
    },

    async pay(request) {
      const url = stripeUrl((await invoke(host, 'review-pay', { request })).url)
      logForDevelopers(host, 'review-pay', url)
      if ((await host.openInBrowser(url, host.window.get())) === 'not-opened')
        refuse('The payment page did not open. Try again in a moment.')
    },
  }
}
