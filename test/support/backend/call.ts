/** One request to the backend, as the log keeps it. */
export interface Call {
  method: string
  /** Such as "/rest/v1/profiles". */
  path: string
  query: URLSearchParams
  headers: Headers
  /** Parsed when it is JSON, else the bytes. */
  body: unknown
  bytes: Buffer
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

/** An error with the service's own status and code. Any other error that a rule throws is a refusal: 400, P0001. */
export class ServerError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

export function rowSecurityError(): ServerError {
  return new ServerError(403, '42501', 'new row violates row-level security policy')
}

export function duplicateKeyError(): ServerError {
  return new ServerError(409, '23505', 'duplicate key value violates unique constraint')
}

export function errorResponse(error: unknown): Response {
  const { status, code } = error instanceof ServerError ? error : { status: 400, code: 'P0001' }
  return failure(status, (error as Error).message, { code })
}
