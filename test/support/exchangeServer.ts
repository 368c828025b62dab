// Several accounts on one exchange server, each with an application of its own.

import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { AccountKind } from '../../src/shared/account/status'
import { addExchange } from './backend/exchangeSchema'
import { onlineHost } from './backend/onlineHost'
import { StubBackend } from './backend/stubBackend'
import { developmentAccount } from './fakeAccounts'
import { tempFolder } from './tempFolder'
import { type TestHost, testHost } from './testHost'

export interface ExchangeServer {
  signIn(email: string, kind?: AccountKind): Promise<TestHost>
  /** The paths in the bucket that belong to a book. */
  files(bookId: string): string[]
}

export function substituteServer(): ExchangeServer {
  const home = tempFolder()
  return {
    async signIn(email, kind = 'author') {
      const account = developmentAccount(email, kind)
      const app = await testHost({ variables: { ...account, MRVA_EXCHANGE_DIR: home } })
      await app.api.accountStatus()
      // This makes the account known to the substitute.
      await app.api.exchangeDashboard()
      return app
    },
    files: (bookId) =>
      existsSync(join(home, bookId)) ? readdirSync(join(home, bookId)).map((name) => `${bookId}/${name}`) : [],
  }
}

/** The real client against the stub. */
export function stubServer() {
  const backend = new StubBackend()
  return {
    backend,
    record: addExchange(backend),
    async signIn(email: string, kind: AccountKind = 'author') {
      backend.profileOf(email).kind = kind
      const app = await onlineHost({ backend })
      await app.signIn(email)
      return app
    },
    files: (bookId: string) =>
      [...backend.objects.keys()].map((key) => key.replace('exchange/', '')).filter((path) => path.startsWith(bookId)),
  }
}

/** For `describe.each`. */
export const EXCHANGE_SERVERS: [name: string, start: () => ExchangeServer][] = [
  ['the substitute', substituteServer],
  ['the real client and the stub', stubServer],
]
