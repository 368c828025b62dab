import { errorText, Refusal } from '../errors'
import { SUPPORT_EMAIL } from '../shell/site'

export const UNREACHABLE = 'The accounts server could not be reached. Check your internet connection and try again.'
export const WRONG_CODE =
  'That code is not right, or it has run out (codes work for 15 minutes). Check it, or ask for a new one.'
export const EMAIL_NOT_SENT = `The sign-in email could not be sent just now. Please try again in a little while. If it keeps happening, write to ${SUPPORT_EMAIL}.`
export const NOT_AN_EMAIL = 'That does not look like an email address.'
export const ACCOUNTS_OFF = 'Accounts are not switched on in this copy of the app.'
export const SIGN_IN_FIRST = 'Sign in first (click your name at the top of the sidebar).'

const TRY_AGAIN = 'The server could not do that just now. Please try again in a moment.'

/** The server could not be asked, so this says nothing about what it would have answered. */
export class Unreachable extends Refusal {
  constructor() {
    super(UNREACHABLE)
  }
}

/** The first that matches holds. */
const RULES: [RegExp, string][] = [
  [/fetch failed|network|enotfound|econn|etimedout|getaddrinfo/, UNREACHABLE],
  [/^(?=.*(?:expired|invalid)).*(?:token|otp|code)/s, WRONG_CODE],
  [
    /email rate limit|over_email_send_rate_limit/,
    'So many people are signing in just now that sign-in emails are paused for a little while. Please try again in about half an hour.',
  ],
  [/error sending.*email/s, EMAIL_NOT_SENT],
  [/request rate limit/, 'Too many sign-ins from this network in a short time. Wait five minutes, then try again.'],
  [
    /rate limit|too many|only request this after|security purposes/,
    'Too many tries in a short time. Wait a minute, then ask for a new code.',
  ],
  [/not allowed/, 'New accounts are not being taken just now.'],
  [/invalid.*email|email.*invalid|validate email/s, NOT_AN_EMAIL],
]

/** What a server means for people is a whole sentence. Its own errors are not: "Internal", or a piece of JSON. */
export function isSentence(text: string): boolean {
  return /^["“\p{Lu}].*[.!?]["”]?$/su.test(text)
}

/** Maps a backend error message to a sentence for the author. One that is unknown, and no sentence, becomes `otherwise`. */
export function accountError(message: string, offline = false, otherwise = TRY_AGAIN): string {
  if (RULES.some(([, sentence]) => sentence === message)) return message
  if (offline) return UNREACHABLE
  // A server's refusal may quote a book, and “The Network” is no outage.
  const ownWords = message.replace(/“[^”]*”/g, '').toLowerCase()
  const known = RULES.find(([pattern]) => pattern.test(ownWords))?.[1]
  return known ?? (isSentence(message) ? message : otherwise)
}

export function say(failure: unknown, offline = false): Refusal {
  return new Refusal(accountError(errorText(failure), offline))
}
