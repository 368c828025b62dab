/*
 * Plays a main process that knows accounts, by laying account answers over those of a fake book.
 * The answers share one `state`, so a sign-in, a switch or a sign-out shows at once in the status,
 * the profile, the settings and the last book. Profiles and settings are kept by address and
 * outlive a sign-out. `state`, `slots` and `profiles` are handed back live, so a test can change
 * them between requests.
 */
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
    // The address that signs in leaves the kept list, the one in `keeping` goes to its front, and
    // empty ones are dropped. When Marian is signed in and the press is kept, a switch to the
    // press leaves only Marian in the list.
    state.kept = [keeping, ...state.kept].filter((other) => other && other !== email)
    state.email = email
    return status()
  }

  main.answer({
    accountStatus: status,
    accountSendCode: () => {},
    // Without an `accountAdd` before it, the account that was signed in is replaced and not kept.
    accountVerify: (email, code) => (code === MAILED_CODE ? become(email) : refuse(WRONG_CODE)),
    accountSignOut: () => become(''),
    accountSwitch: (email) => become(email, state.email),
    accountAdd: () => become('', state.email),
    accountsKept: keptList,
    accountForget(email) {
      state.kept = state.kept.filter((other) => other !== email)
      return keptList()
    },
    getProfile: () => cleanProfile(profiles[state.email]),
    setProfile: (profile) => (profiles[state.email] = profile),
    getSettings: () => pageSettings(slots[state.email]),
    setLayout({ edition }) {
      // The slot is replaced whole, so anything else in it falls back to the defaults.
      slots[state.email] = { edition }
    },
    reopenLastFolder: () => (state.email === MARIAN ? main.project() : null),
    closeBook: () => {},
    productNews: () => BUILT_IN_LIST,
  })
  return { ...main, state, slots, profiles }
}
