// What printed copies and editing services ask of the server alike.

import { isSentence } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import { onHosts, PAYMENT_HOST } from '../../shared/shell/site'
import { asRecord, asText } from '../../shared/values'
import type { Host } from '../host'

/** Calls a server function, and refuses with the server's own sentence when it gave one. */
export async function invoke(
  { account }: Pick<Host, 'account'>,
  name: string,
  body: object,
  timeout?: number,
): Promise<Record<string, unknown>> {
  const { data, error, response } = await (await account.server()).functions.invoke(name, { body, timeout })
  if (!error) return asRecord(data)
  const answer = await response?.json().catch(() => undefined)
  const said = asText(asRecord(answer).error)
  return refuse(isSentence(said) ? said : 'The server could not be reached. Try again in a moment.')
}

/** The address of a payment page. No other address from the server may be opened as one. */
export function stripeUrl(url: unknown): string {
  const address = asText(url)
  return onHosts(address, [PAYMENT_HOST]) ? new URL(address).href : refuse('That is not a Stripe address.')
}

/** Only in an unpackaged build. */
export function logForDevelopers({ env }: Pick<Host, 'env'>, prefix: string, ...words: unknown[]): void {
  if (!env.packaged) console.log(`[${prefix}]`, ...words)
}
