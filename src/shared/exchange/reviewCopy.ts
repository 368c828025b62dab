import type { Handoff } from './handoff'

export const REVIEW_COPY_NO_OUTPUT =
  'This is a copy sent to you for review, so Print, Proof Book, the Kindle preview, Publish and cover exports are switched off in it: printing and publishing the book are its author’s to do.'

export const REVIEW_COPY_NO_COVER =
  'This is a copy sent to you for review, so its cover can’t be designed or changed here: the cover is its author’s. If the book is yours, open your own copy from the Bookshelf, not the one in “editor’s copies”.'

/** Whether the author of a review copy lets this account print and publish from it. A house never does. */
export function mayPublishCopy(
  handoff: Handoff | undefined,
  account: { signedIn?: boolean; email?: string | null },
): boolean {
  const email = account.email?.trim().toLowerCase()
  if (!handoff || handoff.house || !email || account.signedIn === false) return false
  return handoff.publishBy?.some((person) => person.email === email) ?? false
}
