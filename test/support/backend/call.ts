/** One request to the backend, as the log keeps it. */
export interface Call {
  method: string
  /** Such as "/rest/v1/profiles". */
  path: string
  query: URLSearchParams
  headers: Headers
  /** Parsed when it is JSON, else the bytes. */
  body: unknown
  /** The access token. A request without one carries the publishable key in its place. */
  token?: string
}

/** Every part of the service reads the message from this one key. */
export function failure(status: number, message: string, more: object = {}): Response {
  return Response.json({ message, ...more }, { status })
}

export function noContent(): Response {
  return new Response(null, { status: 204 })
}
