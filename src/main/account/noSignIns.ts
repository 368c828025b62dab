/*
 * Stands in for the sign-in service where accounts are off: what would need a backend is refused
 * with one error, while status and sign-out settle on the signed-out state.
 */
import { ACCOUNTS_OFF } from '../../shared/account/accountError'
import { SIGNED_OUT_STATUS } from '../../shared/account/status'
import { refuse } from '../../shared/errors'
import type { SettingsStore } from '../settings/settingsStore'
import { LOCAL_SLOT } from '../settings/slots'
import { enterSlot, type SignIns } from './signIns'

export async function refuseAccountsOff(): Promise<never> {
  refuse(ACCOUNTS_OFF)
}

/** For a build without a backend. */
export function noSignIns(settings: SettingsStore): SignIns {
  async function statusNow() {
    // Awaited first, so the signed-out status is not returned before the local slot has been
    // entered.
    await enterSlot(settings, LOCAL_SLOT)
    return SIGNED_OUT_STATUS
  }

  return {
    epoch: () => 0,
    email: async () => '',
    statusNow,
    sendCode: refuseAccountsOff,
    verifyCode: refuseAccountsOff,
    signOut: statusNow,
    keptEmails: async () => [],
    switchTo: refuseAccountsOff,
    addAnother: refuseAccountsOff,
    forget: async () => {},
  }
}
