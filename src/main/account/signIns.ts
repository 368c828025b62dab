import type { AccountStatus } from '../../shared/account/status'
import { refuse } from '../../shared/errors'
import { logFailure } from '../logFailure'
import type { SettingsStore } from '../settings/settingsStore'

/**
 * A sign-in provider: the backend, the development stand-in, or none. Inputs arrive cleaned, and changes are
 * serialised.
 */
export interface SignIns {
  epoch(): number
  /** Of the account in use, in lower case; empty when there is none. */
  email(): Promise<string>
  /** Not queued behind changes, so they may call it. Switches to the account's settings. */
  statusNow(fresh?: boolean): Promise<AccountStatus>
  sendCode(email: string): Promise<void>
  verifyCode(email: string, code: string): Promise<AccountStatus>
  signOut(): Promise<AccountStatus>
  /** Newest first. */
  keptEmails(): Promise<string[]>
  switchTo(email: string): Promise<AccountStatus>
  addAnother(): Promise<AccountStatus>
  forget(email: string): Promise<void>
}

export function refuseNotKept(email: string): never {
  refuse(`${email} is not kept signed in on this computer.`)
}

/** The slot changes even when the file can't be written, and a full disk must not keep anyone from their books. */
export function enterSlot(settings: SettingsStore, slot: string, accountId?: string): Promise<void> {
  return settings.useSettingsOf(slot, accountId).catch(logFailure)
}
