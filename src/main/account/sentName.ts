// The name is the one part of a profile that leaves this computer: the people one works with see it.

import type { BackendClient } from './backendClient'

export interface NameOptions {
  /** A name that the backend has already stays. */
  onlyIfMissing?: boolean
}

export async function writeName(
  client: BackendClient,
  userId: string,
  name: string,
  options: NameOptions,
): Promise<void> {
  const row = client.from('profiles').update({ name }).eq('id', userId)
  await (options.onlyIfMissing ? row.eq('name', '') : row.neq('name', name))
}

/** Only into the row of the account with this address, whoever may be signed in by now. */
export async function sendName(client: BackendClient, key: string, name: string, options: NameOptions): Promise<void> {
  const { user } = (await client.auth.getUser()).data
  if (user?.email?.toLowerCase() === key) await writeName(client, user.id, name, options)
}
