import { mayPublishCopy } from '../../shared/exchange/reviewCopy'
import type { Account } from '../account/account'
import type { CurrentBook } from '../book/currentBook'

/** Whether printing, proofing and publishing are off: so in a review copy, unless its author allowed them. */
export interface OutputRule {
  outputOff(): Promise<boolean>
  /** The cached result: output in a review copy is off until `outputOff` has allowed it for this folder and account. */
  outputOffNow(): boolean
}

export function makeOutputRule(
  book: CurrentBook,
  account: Pick<Account, 'accountStatus' | 'accountEpoch'>,
): OutputRule {
  let allowedFor: { folder?: string; epoch: number } | undefined

  return {
    async outputOff() {
      const { handoff, folder } = book.get() ?? {}
      const epoch = account.accountEpoch()
      const allowed = !!handoff && mayPublishCopy(handoff, await account.accountStatus())
      allowedFor = allowed ? { folder, epoch } : undefined
      return !!handoff && !allowed
    },
    outputOffNow() {
      const project = book.get()
      if (!project?.handoff) return false
      return allowedFor?.folder !== project.folder || allowedFor.epoch !== account.accountEpoch()
    },
  }
}
