import { asNumber, asRecord } from '../../shared/values'
import type { SecretFile } from './secretFile'
import { ADDRESS, emailOfSession, isEmpty, isMap, type SessionItems } from './sessionItems'

export const KEPT_MOST = 12

interface KeptSession {
  session: SessionItems
  /** When it was put aside. */
  at: number
}

/** By e-mail address in lower case. */
export type Kept = ReadonlyMap<string, KeptSession>

export function cleanKept(raw: unknown): Kept {
  const kept = new Map<string, KeptSession>()
  for (const [email, entry] of Object.entries(asRecord(raw))) {
    const { session, at } = asRecord(entry)
    if (ADDRESS.test(email) && email === email.toLowerCase() && isMap(session) && !isEmpty(session))
      kept.set(email, { session, at: asNumber(at) })
  }
  return kept
}

/** The addresses, newest first. */
export function keptOrder(kept: Kept): string[] {
  return [...kept].sort(([a, first], [b, second]) => second.at - first.at || (a < b ? -1 : 1)).map(([email]) => email)
}

/** A session that is nobody's changes nothing. */
export function putAside(kept: Kept, session: SessionItems, at: number): Kept {
  const email = emailOfSession(session)
  return email ? new Map(kept).set(email, { session, at }) : kept
}

export function without(kept: Kept, email: string): Kept {
  return new Map([...kept].filter(([key]) => key !== email))
}

export function newest(kept: Kept): Kept {
  return new Map([...kept].sort(([, first], [, second]) => second.at - first.at).slice(0, KEPT_MOST))
}

/** The sessions of the accounts that are signed in, but not in use. */
export interface KeptSessions {
  read(): Promise<Kept>
  /** Changes nothing when it fails. */
  write(kept: Kept): Promise<void>
}

export function makeKeptSessions(file: SecretFile): KeptSessions {
  let known: Promise<Kept> | undefined
  return {
    read: () => (known ??= file.read().then(cleanKept)),
    async write(kept) {
      await file.write(Object.fromEntries(kept))
      known = Promise.resolve(kept)
    },
  }
}
