import { expect, test } from 'vitest'
import { type AccountStatus, SIGNED_OUT_STATUS } from './status'
import { currentView, translationRights } from './views'

const signedIn = (kind: AccountStatus['kind']): AccountStatus => ({ on: true, signedIn: true, email: 'a@b.c', kind })
const ACCOUNTS = {
  off: SIGNED_OUT_STATUS,
  signedOut: { ...signedIn('publisher'), signedIn: false },
  author: signedIn('author'),
  editor: signedIn('editor'),
  publisher: signedIn('publisher'),
  owner: { ...signedIn('author'), owner: true },
} as const

test.each([
  ['off', undefined, true, 'author'],
  ['off', 'publisher', false, 'editor'],
  ['off', 'publisher', true, 'publisher'],
  ['signedOut', 'editor', true, 'author'],
  ['author', 'editor', true, 'author'],
  ['editor', 'author', true, 'editor'],
  ['publisher', undefined, false, 'editor'],
  ['publisher', undefined, true, 'publisher'],
  ['publisher', 'author', true, 'author'],
  ['publisher', 'publisher', false, 'editor'],
  ['owner', 'publisher', false, 'publisher'],
] as const)('account %s, chosen %s, manages houses %s: the %s view', (account, chosen, managesHouses, view) => {
  expect(currentView(ACCOUNTS[account], chosen, managesHouses)).toBe(view)
})

test.each([
  ['off', 'author', true, true],
  ['author', 'author', true, true],
  ['publisher', 'author', false, false],
  ['publisher', 'editor', false, true],
  ['publisher', 'editor', true, false],
  ['owner', 'editor', false, false],
  ['owner', 'publisher', false, true],
] as const)('account %s in the %s view, manages houses %s: translations %s', (account, view, managesHouses, shown) => {
  expect(translationRights(ACCOUNTS[account], view, managesHouses).translate).toBe(shown)
})
