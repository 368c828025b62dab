// For trying the screens: accounts made of environment variables. No server is reached, and nothing is stored.

import { WRONG_CODE } from '../../shared/account/accountError'
import { normalAddress } from '../../shared/account/profile'
import { DEVELOPMENT_CODE } from '../../shared/account/signInCode'
import { type AccountKind, type AccountStatus, cleanKind, NOBODY_SIGNED_IN } from '../../shared/account/status'
import { refuse } from '../../shared/errors'
import { asRecord, compact, onlyTrue, parseJson } from '../../shared/values'
import type { Environment } from '../environment'
import type { SettingsStore } from '../settings/settingsStore'
import { enterSlot, refuseNotKept, type SignIns } from './signIns'

/**
 * Methods rather than values, because the account changes while the host runs and a holder must
 * get the present one.
 */
export interface FakeAccount {
  /** Empty when signed out. */
  email(): string
  kind(): AccountKind
}

export function developmentSignIns(
  { switches }: Environment,
  settings: SettingsStore,
): SignIns & { fake: FakeAccount } {
  const kinds = asRecord(parseJson(switches.MRVA_ACCOUNT_FAKE_KINDS ?? ''))
  const owner = onlyTrue(switches.MRVA_ACCOUNT_FAKE_OWNER === '1')
  let current = normalAddress(switches.MRVA_ACCOUNT_FAKE_EMAIL ?? '')
  let kept: string[] = []
  let epoch = 0

  // An entry for the address wins over the common kind: with ada mapped to publisher and editor as
  // the common kind, bo is an editor.
  const kind = () => cleanKind(kinds[current] ?? switches.MRVA_ACCOUNT_FAKE_KIND)

  // Filters by the account in use, so `current` must be set before this is called. Of two equal
  // addresses the first keeps its place.
  function keep(emails: string[]): void {
    kept = [...new Set(emails)].filter((email) => email && email !== current)
  }

  async function statusNow(): Promise<AccountStatus> {
    // Built before the await, so that the answer describes one account even if `current` changes
    // while the slot is entered.
    const status = current
      ? compact({ on: true, signedIn: true, email: current, kind: kind(), owner })
      : NOBODY_SIGNED_IN
    await enterSlot(settings, current)
    return status
  }

  function become(email: string, others: string[]): Promise<AccountStatus> {
    current = email
    keep(others)
    epoch++
    return statusNow()
  }

  keep((switches.MRVA_ACCOUNT_FAKE_OTHERS ?? '').split(',').map(normalAddress))

  return {
    fake: { email: () => current, kind },
    epoch: () => epoch,
    email: async () => current,
    statusNow,
    sendCode: async () => {},
    verifyCode: async (email, code) => (code === DEVELOPMENT_CODE ? become(email, kept) : refuse(WRONG_CODE)),
    // The address in use is not passed on, so it is lost here, whereas `addAnother` keeps it.
    signOut: () => become('', kept),
    keptEmails: async () => kept,
    // The list is made while `current` is still the old account: from ada, with bo and cy kept,
    // switching to cy passes ada, bo and cy, and `keep` leaves ada and bo.
    switchTo: async (email) => (kept.includes(email) ? become(email, [current, ...kept]) : refuseNotKept(email)),
    addAnother: () => become('', [current, ...kept]),
    forget: async (email) => keep(kept.filter((other) => other !== email)),
  }
}
