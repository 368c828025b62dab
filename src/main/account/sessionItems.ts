import { asNumber, asRecord, asText, isRecord, parseJson } from '../../shared/values'

/** A session as the backend's client stores it. The names and texts are its own. */
export type SessionItems = Readonly<Record<string, string>>

export interface SessionUser {
  id: string
  email: string
  /** When the access token runs out, in seconds since 1970. Every refresh makes it later. */
  expiresAt: number
}

export const ADDRESS = /^[^\s@]+@[^\s@]+$/

export function isMap(value: unknown): value is SessionItems {
  return isRecord(value) && Object.values(value).every((item) => typeof item === 'string')
}

export function isEmpty(session: SessionItems): boolean {
  return Object.keys(session).length === 0
}

export function userOfSession(session: SessionItems): SessionUser | undefined {
  return Object.values(session)
    .map((item) => asRecord(parseJson(item)))
    .map((tokens) => ({ user: asRecord(tokens.user), expiresAt: asNumber(tokens.expires_at) }))
    .map(({ user, expiresAt }) => ({ id: asText(user.id), email: asText(user.email), expiresAt }))
    .find((user) => ADDRESS.test(user.email))
}

/** In lower case; empty when the session is nobody's. */
export function emailOfSession(session: SessionItems): string {
  return userOfSession(session)?.email.toLowerCase() ?? ''
}

/** Whether `later` is the same user's session with newer tokens. */
export function isRefreshOf(session: SessionItems, later: SessionItems): boolean {
  const [own, other] = [userOfSession(session), userOfSession(later)]
  return !!own && own.id === other?.id && own.expiresAt < other.expiresAt
}
