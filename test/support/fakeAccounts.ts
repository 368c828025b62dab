import { WRONG_CODE } from '../../src/shared/account/accountError'
import { cleanProfile, type Profile } from '../../src/shared/account/profile'
import { type AccountKind, type AccountStatus, NOBODY_SIGNED_IN } from '../../src/shared/account/status'
import { refuse } from '../../src/shared/errors'
import { BUILT_IN_LIST } from '../../src/shared/news/news'
import type { PageSettings } from '../../src/shared/settings/settings'
import { fakeBook, pageSettings } from './fakeBooks'

export const MARIAN = 'marian@thorne.example'
export const PRESS = 'hello@saltmarsh.example'
export const MAILED_CODE = '246810'

export function signedIn(email: string, kind: AccountKind = 'publisher'): AccountStatus {
  return { on: true, signedIn: true, email, kind }
}

/** The `variables` that start the real main process signed in, without a backend. */
export function developmentAccount(email: string, kind: AccountKind) {
  return { MRVA_ACCOUNT_FAKE: '1', MRVA_ACCOUNT_FAKE_EMAIL: email, MRVA_ACCOUNT_FAKE_KIND: kind }
}

/** `fakeBook` with accounts. Only Marian has a last book; an empty `email` is nobody signed in. */
export function fakeAccounts({ email = MARIAN, kind = 'publisher' as AccountKind, kept = [PRESS] } = {}) {
  const main = fakeBook({ 'Ebb.md': 'Low water\n' })
  const state = { email, kind, kept }
  const slots: Record<string, Partial<PageSettings>> = {}
  const profiles: Record<string, Partial<Profile>> = {
    [MARIAN]: { name: 'Marian Thorne', email: MARIAN },
    [PRESS]: { name: 'Saltmarsh Press', email: PRESS },
  }
  const status = () => (state.email ? signedIn(state.email, state.kind) : NOBODY_SIGNED_IN)
  const keptList = () => state.kept.map((email) => ({ email, name: profiles[email]?.name ?? '', picture: null }))

  function become(email: string, keeping = ''): AccountStatus {
    state.kept = [keeping, ...state.kept].filter((other) => other && other !== email)
    state.email = email
    return status()
  }

  main.answer({
    'account-status': status,
    'account-send-code': () => {},
    'account-verify': (email, code) => (code === MAILED_CODE ? become(email) : refuse(WRONG_CODE)),
    'account-sign-out': () => become(''),
    'account-switch': (email) => become(email, state.email),
    'account-add': () => become('', state.email),
    'accounts-kept': keptList,
    'account-forget'(email) {
      state.kept = state.kept.filter((other) => other !== email)
      return keptList()
    },
    'get-profile': () => cleanProfile(profiles[state.email]),
    'set-profile': (profile) => (profiles[state.email] = profile),
    'get-settings': () => pageSettings(slots[state.email]),
    'set-layout'({ edition }) {
      slots[state.email] = { edition }
    },
    'reopen-last-folder': () => (state.email === MARIAN ? main.project() : null),
    'close-book': () => {},
    'product-news': () => BUILT_IN_LIST,
  })
  return { ...main, state, slots, profiles }
}
