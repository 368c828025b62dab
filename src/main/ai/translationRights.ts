import { type AccountStatus, NOBODY_SIGNED_IN } from '../../shared/account/status'
import { signedOutWithAccounts } from '../../shared/account/views'
import type { Host } from '../host'

export interface TranslationRights {
  /** Making a translation. */
  translate: boolean
  /** Comparing one with its original. */
  review: boolean
  /** Filling one through the connector. */
  ai: boolean
}

/** The backend reports no translation permissions, so whoever may write has all three. */
export function translationRightsOf(status: AccountStatus): TranslationRights {
  const granted = !signedOutWithAccounts(status)
  return { translate: granted, review: granted, ai: granted }
}

/** None when the account's status cannot be had. */
export async function translationRightsNow({ accountStatus }: Host): Promise<TranslationRights> {
  return translationRightsOf(await accountStatus().catch(() => NOBODY_SIGNED_IN))
}
