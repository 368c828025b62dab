import type { AccountStatus } from '../../shared/account/status'
import { mayPublishCopy } from '../../shared/exchange/reviewCopy'
import type { CurrentBook } from '../book/currentBook'

/** Whether printing, proofing and publishing are off: so in a review copy, unless its author allowed them. */
export interface OutputRule {
  outputOff(): Promise<boolean>
  /** Without asking for the account: a review copy is off until `outputOff` has said otherwise of its folder. */
  outputOffNow(): boolean
}

export function makeOutputRule(book: CurrentBook, accountStatus: () => Promise<AccountStatus>): OutputRule {
  let allowedFolder: string | undefined

  return {
    async outputOff() {
      const { handoff, folder } = book.get() ?? {}
      const allowed = !!handoff && mayPublishCopy(handoff, await accountStatus())
      allowedFolder = allowed ? folder : undefined
      return !!handoff && !allowed
    },
    outputOffNow() {
      const project = book.get()
      return !!project?.handoff && project.folder !== allowedFolder
    },
  }
}
