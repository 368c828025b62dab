import type { AccountStatus } from '../../shared/account/status'
import { refuse } from '../../shared/errors'
import { logFailure } from '../logFailure'
import type { SettingsStore } from '../settings/settingsStore'

/**
 * One way of having accounts: on the backend, in development, or not at all. Addresses and codes come in clean,
 * and changes one at a time.
 */
export interface SignIns {
  epoch(): number
  /** Of the account in use, in lower case; empty when there is none. */
  email(): Promise<string>
  /** Does not wait for changes under way, so they may ask it. Makes the account's settings current. */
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
