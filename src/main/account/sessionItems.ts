import { asRecord, asText, isRecord, parseJson } from '../../shared/values'

/** A session as the backend's client stores it. The names and texts are its own. */
export type SessionItems = Readonly<Record<string, string>>

export interface SessionUser {
  id: string
  email: string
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
    .map((tokens) => asRecord(tokens.user))
    .map((user) => ({ id: asText(user.id), email: asText(user.email) }))
    .find((user) => ADDRESS.test(user.email))
}

/** In lower case; empty when the session is nobody's. */
export function emailOfSession(session: SessionItems): string {
  return userOfSession(session)?.email.toLowerCase() ?? ''
}
