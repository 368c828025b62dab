import { ACCOUNTS_OFF, type AccountStatus } from '../../../shared/account/status'
import { currentView, signedOutWithAccounts, type View } from '../../../shared/account/views'
import { accountsOn, type Build, serverOf } from '../../../shared/shell/backend'
import type { Root, SliceTools } from './store'

declare const __BUILD__: Build

export interface AccountSlice {
  account: AccountStatus
  /** The first answer about the account has come, or failed. */
  accountKnown: boolean
  /** Asks for the status that is kept on this computer, then for the server's. */
  loadAccount(): Promise<void>
  takeAccount(status: AccountStatus): void
}

export function accountSlice({ api, set }: SliceTools): AccountSlice {
  // Rises with every status that is taken, so that a slow answer from the start cannot undo a sign-in.
  let accountEpoch = 0

  return {
    account: ACCOUNTS_OFF,
    accountKnown: false,
    async loadAccount() {
      const epoch = accountEpoch
      const take = (account: AccountStatus) => epoch === accountEpoch && set({ account })
      take(await api.accountStatus(false).catch(() => ({ ...ACCOUNTS_OFF, on: accountsOn(serverOf(__BUILD__)) })))
      set({ accountKnown: true })
      await api.accountStatus(true).then(take, () => {})
    },
    takeAccount(account) {
      accountEpoch++
      set({ account })
    },
  }
}

export function viewOf({ account, settings, api }: Root): View {
  return currentView(account, settings.edition, api.managesHouses)
}

/** While blocked, the window takes no input and no menu commands. */
export function isBlocked({ account, accountKnown }: Root): boolean {
  return !accountKnown || signedOutWithAccounts(account)
}
