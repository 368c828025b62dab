/*
 * Reads the list of club ebooks and their files from the account's server, behind an interface
 * that development data can also fill.
 */
import { accountError } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import type { Account } from '../account/account'
import { downloadFrom } from '../account/backendAnswers'

export interface EbookBackend {
  signedIn(): Promise<boolean>
  /** Unchecked. */
  list(): Promise<unknown>
  download(path: string): Promise<Buffer>
}

export function supabaseEbooks(account: Account): EbookBackend {
  return {
    signedIn: async () => (await account.userId()) !== null,
    async list() {
      const { data, error } = await (await account.server()).rpc('my_club_ebooks')
      // An error from the server becomes a refusal, so it can't pass for an empty list.
      return error ? refuse(accountError(error.message)) : data
    },
    async download(path) {
      const { data, error } = await downloadFrom(await account.server(), 'ebooks', path)
      // `refuse` throws, so the data is there below.
      if (!data) refuse(accountError(error.message, false, 'Could not download the ebook.'))
      return Buffer.from(await data.arrayBuffer())
    },
  }
}
