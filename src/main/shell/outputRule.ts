import type { AccountStatus } from '../../shared/account/status'
import { mayPublishCopy } from '../../shared/exchange/reviewCopy'
import type { Account } from '../account/account'
import type { CurrentBook } from '../book/currentBook'

/** Whether printing, proofing and publishing are off: so in a review copy, unless its author allowed them. */
export interface OutputRule {
  outputOff(): Promise<boolean>
  /** Goes by the last known status: in a review copy, output is off until the current account's is known. */
  outputOffNow(): boolean
}

export function makeOutputRule(
  book: CurrentBook,
  account: Pick<Account, 'accountStatus' | 'accountEpoch' | 'onStatus'>,
): OutputRule {
  let known: { status: AccountStatus; epoch: number } | undefined

  account.onStatus(async (status) => {
    known = { status, epoch: account.accountEpoch() }
  })

  return {
    async outputOff() {
      const handoff = book.get()?.handoff
      return !!handoff && !mayPublishCopy(handoff, await account.accountStatus())
    },
    outputOffNow() {
      const handoff = book.get()?.handoff
      return !!handoff && !(known?.epoch === account.accountEpoch() && mayPublishCopy(handoff, known.status))
    },
  }
}
