import type { ChosenPhoto, KeptAccount, Profile } from '../account/profile'
import type { AccountStatus } from '../account/status'
import { request } from './kinds'

export const requests = {
  /** Asks the backend for the account's kind again, unless `fresh` is false. */
  'account-status': request<(fresh?: boolean) => AccountStatus>(),
  'account-send-code': request<(email: string) => void>(),
  'account-verify': request<(email: string, code: string) => AccountStatus>(),
  'account-sign-out': request<() => AccountStatus>(),
  'accounts-kept': request<() => KeptAccount[]>(),
  'account-switch': request<(email: string) => AccountStatus>(),
  /** Puts the account in use aside, and leaves nobody signed in. */
  'account-add': request<() => AccountStatus>(),
  'account-forget': request<(email: string) => KeptAccount[]>(),
  'get-profile': request<() => Profile>(),
  'set-profile': request<(profile: Profile) => Profile>(),
  /** Null when the dialog was cancelled. */
  'profile-photo-choose': request<() => ChosenPhoto | null>(),
  /** The photo as a data URL. */
  'profile-photo': request<(id: string) => string | null>(),
}
