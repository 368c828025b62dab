import type { ChosenPhoto, KeptAccount, Profile } from '../account/profile'
import type { AccountStatus } from '../account/status'
import { request } from './kinds'

export const requests = {
  /** Asks the backend for the account's kind again, unless `fresh` is false. */
  accountStatus: request<(fresh?: boolean) => AccountStatus>(),
  accountSendCode: request<(email: string) => void>(),
  accountVerify: request<(email: string, code: string) => AccountStatus>(),
  accountSignOut: request<() => AccountStatus>(),
  accountsKept: request<() => KeptAccount[]>(),
  accountSwitch: request<(email: string) => AccountStatus>(),
  /** Puts the account in use aside, and leaves nobody signed in. */
  accountAdd: request<() => AccountStatus>(),
  accountForget: request<(email: string) => KeptAccount[]>(),
  getProfile: request<() => Profile>(),
  setProfile: request<(profile: Profile) => Profile>(),
  /** Null when the dialog was cancelled. */
  profilePhotoChoose: request<() => ChosenPhoto | null>(),
  /** The photo as a data URL. */
  profilePhoto: request<(id: string) => string | null>(),
}
