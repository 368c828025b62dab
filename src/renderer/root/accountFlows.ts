// Signing in and out, and going from one account to another: what each saves, closes and opens.
import type { KeptAccount } from '../../shared/account/profile'
import type { AccountStatus } from '../../shared/account/status'
import { errorText } from '../../shared/errors'
import type { AccountFlowsSlice, SignInReason, SliceTools } from './store'

export function accountFlowsSlice({ api, get, set }: SliceTools): AccountFlowsSlice {
  const takeKept = (keptAccounts: KeptAccount[]) => set({ keptAccounts })

  async function closeBook(): Promise<void> {
    await api.closeBook()
    get().bookSession.closeBook()
    get().leaveArea()
  }

  function become(request: () => Promise<AccountStatus>, signInReason: SignInReason = 'start'): Promise<void> {
    return get().changeAccount(async () => {
      // Or the last account's book would open in the next.
      await get().bookSession.opening
      const status = await request()
      set({ signInReason, keptAccounts: get().keptAccounts.filter(({ email }) => email !== status.email) })
      return status
    })
  }

  /** All work is saved before the request is sent, and the page takes no more words until its book is closed. */
  function leavingBook(request: () => Promise<AccountStatus>) {
    return () =>
      get().leaveBook(async () => {
        const status = await request()
        await closeBook()
        return status
      })
  }

  function reopenLastBook(): void {
    const { bookSession, showNotice } = get()
    bookSession
      .open(async () => {
        // A session that the server ended has left its book open behind the sign-in screen.
        if (get().project) await closeBook()
        return api.reopenLastFolder()
      })
      .catch((failure) => showNotice(errorText(failure)))
  }

  return {
    signInReason: 'start',
    keptAccounts: [],

    reloadKeptAccounts: () =>
      get()
        .forThisAccount(api.accountsKept(), takeKept)
        .catch(() => {}),

    // No `leavePage` here: a page that cannot be saved must not lock its author out.
    async signIn(email, code) {
      await become(() => api.accountVerify(email, code))
      reopenLastBook()
    },

    signOut: () => become(leavingBook(api.accountSignOut), 'signed-out'),

    addAccount: () => become(leavingBook(api.accountAdd), 'adding'),

    async switchAccount(email) {
      try {
        await become(leavingBook(() => api.accountSwitch(email)))
      } catch (failure) {
        // An account whose session was found ended is kept no longer.
        void get().reloadKeptAccounts()
        throw failure
      }
      reopenLastBook()
    },

    forgetAccount: (email) => get().forThisAccount(api.accountForget(email), takeKept),
  }
}
