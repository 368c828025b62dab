import { expect, test } from 'vitest'
import { ACCOUNT_SITE } from '../shell/site'
import { accountSiteLink } from './accountSite'

const ID = '0b1e7c52-6a0f-4c1e-9d53-2f6f7e3f4a5a'

test.each([
  [true, ID, 'houses', `houses&for=${ID}&server=staging`],
  [true, 'x&server=production', undefined, 'server=staging'],
  [false, ID, undefined, 'server=staging'],
])('the link for signed in %s with the id %s', (signedIn, id, page, rest) => {
  const status = { on: true, signedIn, email: '', kind: 'author', id } as const
  expect(accountSiteLink(status, 'staging', page)).toBe(`${ACCOUNT_SITE}/#${rest}`)
})
