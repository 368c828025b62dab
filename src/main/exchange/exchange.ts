// What one exchange request works with. It is tied to the account that was signed in when the request began.

import { errorCode } from '../../core/files/errorCode'
import { NOT_AN_EMAIL, say } from '../../shared/account/accountError'
import { cleanEmail } from '../../shared/account/profile'
import type { ProjectRecord } from '../../shared/book/project'
import { Refusal, refuse } from '../../shared/errors'
import { BOOK_STAGES, type BookStage } from '../../shared/exchange/dashboard'
import { assertStorable, HANDOFF_EXT } from '../../shared/exchange/pack'
import { isUuid } from '../../shared/ids'
import { oneOf } from '../../shared/values'
import { openProject } from '../book/openBook'
import type { Host } from '../host'
import type { ExchangeBackend } from './backend'
import { fakeBackend } from './developmentExchange'
import { supabaseBackend } from './hostedExchange'
import { type KnownFolders, knownFolders } from './knownFolders'

export const NOT_KNOWN = 'That is not something the server knows.'

export interface Exchange {
  host: Host
  /** Refuses every call once the account has changed. */
  backend: ExchangeBackend
  known: KnownFolders
  /** Call it between a wait and any step that would show in the next account. */
  assertSameAccount(): void
  /** Makes a folder the open book, and so puts it on the account's shelf. */
  open(folder: string): Promise<ProjectRecord>
}

function makeExchange(host: Host): Exchange {
  const { account, env } = host
  const epoch = account.accountEpoch()

  function assertSameAccount(): void {
    if (account.accountEpoch() !== epoch) refuse('The account was changed before the server answered.')
  }

  function checked<T>(value: T): T {
    assertSameAccount()
    return value
  }

  const server = () => account.server().then(checked)

  async function me() {
    // It refuses in a build without accounts.
    await server()
    const [id, email] = checked(await Promise.all([account.userId(), account.profileKey()]))
    return id && email ? { id, email } : null
  }

  const fake = account.fakeAccount()
  const backend = fake
    ? fakeBackend(env.fakeServerFolder, () => checked({ email: fake.email(), kind: fake.kind() }))
    : supabaseBackend(server, me)
  return {
    host,
    backend,
    known: knownFolders(host),
    assertSameAccount,
    open: (folder) => openProject(host, checked(folder)),
  }
}

/** Runs one request. Neither its result nor its failure reaches another account. */
export async function inExchange<T>(host: Host, work: (exchange: Exchange) => T | Promise<T>): Promise<T> {
  const exchange = makeExchange(host)
  try {
    return await work(exchange)
  } catch (failure) {
    // Our own sentences and file errors quote titles and paths, in which `say` could find "network" or "not allowed".
    throw failure instanceof Refusal || errorCode(failure) ? failure : say(failure)
  } finally {
    exchange.assertSameAccount()
  }
}

export function checkId(id: unknown): string {
  return isUuid(id) ? id : refuse(NOT_KNOWN)
}

export function checkAddress(address: unknown): string {
  return cleanEmail(address) || refuse(NOT_AN_EMAIL)
}

export function checkStage(stage: unknown): BookStage {
  return oneOf(BOOK_STAGES, stage) ?? refuse('That is not a stage a book can be at.')
}

/** A pack as a file of the bucket. `advice` ends the refusal of one that is too large. */
export function packFile(bookId: string, id: string, data: Buffer, advice: string) {
  assertStorable(data, advice)
  return { path: `${bookId}/${id}.${HANDOFF_EXT}`, data, type: 'application/zip' }
}
