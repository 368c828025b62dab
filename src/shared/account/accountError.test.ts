import { expect, test } from 'vitest'
import { accountError, EMAIL_NOT_SENT, NOT_AN_EMAIL, UNREACHABLE, WRONG_CODE } from './accountError'

test.each([
  ['getaddrinfo ENOTFOUND', UNREACHABLE],
  ['OTP is invalid', WRONG_CODE],
  ['Email link is invalid or has expired', NOT_AN_EMAIL],
  ['Error sending confirmation email', EMAIL_NOT_SENT],
  [
    'Request rate limit reached',
    'Too many sign-ins from this network in a short time. Wait five minutes, then try again.',
  ],
  ['“The Network” is checked out.', '“The Network” is checked out.'],
])('"%s" has its sentence, which a second mapping leaves alone', (text, sentence) => {
  expect(accountError(text)).toBe(sentence)
  expect(accountError(sentence)).toBe(sentence)
})
