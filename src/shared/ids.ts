import { asText } from './values'

export function isUuid(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(value)
}

/** An id as exchanged records accept it: a UUID's length and characters, with hyphens anywhere. */
export function asId(value: unknown): string | undefined {
  return typeof value === 'string' && /^[0-9a-f-]{36}$/.test(value) ? value : undefined
}

/** A UUID in lower case, however it was written. */
export function cleanUuid(value: unknown): string | undefined {
  const id = asText(value).toLowerCase()
  return isUuid(id) ? id : undefined
}
