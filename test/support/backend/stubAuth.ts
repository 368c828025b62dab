import { randomBytes, randomInt } from 'node:crypto'
import { asRecord, asText } from '../../../src/shared/values'
import { type Call, failure, noContent } from './call'

export interface User {
  id: string
  email: string
}

export interface Session {
  user: User
  /** Oldest first. They stay good for rows and objects after the session has ended, as signed tokens do. */
  accessTokens: string[]
  /** Oldest first. Only the last one is taken. */
  refreshTokens: string[]
  ended: boolean
}

const newToken = (kind: string) => `${kind}-${randomBytes(12).toString('hex')}`

/** Users, mailed codes and sessions. */
export class StubAuth {
  readonly users = new Map<string, User>()
  /** By address: the code that was mailed last and is not used yet. */
  readonly codes = new Map<string, string>()
  readonly sessions: Session[] = []
  /** For how long new access tokens are good. */
  tokenSeconds = 3600
  /** Access tokens that have run out by the service's clock, whatever the application's says. */
  private readonly ranOut = new Set<string>()

  constructor(private readonly onNewUser: (user: User) => void) {}

  /** Made at first mention. */
  user(email: string): User {
    let user = this.users.get(email)
    if (!user) {
      user = { id: crypto.randomUUID(), email }
      this.users.set(email, user)
      this.onNewUser(user)
    }
    return user
  }

  sessionsOf(email: string): Session[] {
    return this.sessions.filter(({ user }) => user.email === email)
  }

  runTokensOut(): void {
    for (const token of this.sessions.flatMap(({ accessTokens }) => accessTokens)) this.ranOut.add(token)
  }

  /** Each part of the service words it in its own way. */
  refusalOf({ path, token = '' }: Call): Response | undefined {
    if (!this.ranOut.has(token) || path.endsWith('/token')) return undefined
    if (path.startsWith('/rest/')) return failure(401, 'JWT expired', { code: 'PGRST303' })
    if (path.startsWith('/storage/'))
      return failure(400, '"exp" claim timestamp check failed', { statusCode: '403', error: 'Unauthorized' })
    if (path.startsWith('/functions/')) return failure(401, 'Invalid JWT', { code: 401 })
    return failure(403, 'invalid JWT: token has invalid claims: token is expired', { error_code: 'bad_jwt' })
  }

  sessionOf({ token = '' }: Call): Session | undefined {
    return this.sessions.find(({ accessTokens }) => accessTokens.includes(token))
  }

  answer(call: Call, action: string): Response | undefined {
    const body = asRecord(call.body)
    if (action === 'otp') return this.mailCode(asText(body.email), body.create_user === true)
    if (action === 'verify' && body.type === 'email') return this.verify(asText(body.email), asText(body.token))
    if (action === 'token') return this.refresh(asText(body.refresh_token))

    const session = this.sessionOf(call)
    if (!session || session.ended) return failure(403, 'Session does not exist', { error_code: 'session_not_found' })
    if (action === 'user') return Response.json(session.user)
    if (action !== 'logout') return undefined
    for (const ended of call.query.get('scope') === 'local' ? [session] : this.sessionsOf(session.user.email))
      ended.ended = true
    return noContent()
  }

  private mailCode(email: string, mayCreate: boolean): Response {
    if (!mayCreate && !this.users.has(email)) return failure(422, 'Signups not allowed for otp')
    this.codes.set(this.user(email).email, String(randomInt(200_000, 1_000_000)))
    return Response.json({})
  }

  private verify(email: string, code: string): Response {
    if (this.codes.get(email) !== code) return failure(403, 'Token has expired or is invalid')
    this.codes.delete(email)
    const session = { user: this.user(email), accessTokens: [], refreshTokens: [], ended: false }
    this.sessions.push(session)
    return this.newTokens(session)
  }

  private refresh(token: string): Response {
    const session = this.sessions.find(({ refreshTokens, ended }) => !ended && refreshTokens.at(-1) === token)
    return session ? this.newTokens(session) : failure(400, 'Invalid Refresh Token: Refresh Token Not Found')
  }

  private newTokens({ user, accessTokens, refreshTokens }: Session): Response {
    accessTokens.push(newToken('access'))
    refreshTokens.push(newToken('refresh'))
    return Response.json({
      access_token: accessTokens.at(-1),
      refresh_token: refreshTokens.at(-1),
      token_type: 'bearer',
      expires_in: this.tokenSeconds,
      user,
    })
  }
}
