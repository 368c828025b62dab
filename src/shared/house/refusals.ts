// Refusals that the backend, the main process and the screens have in common.

import { type HousePart, PART_LABELS } from './vocabulary'

export const HOUSE_OWN_NOT_YET =
  'The server does not take a book with no author yet: an update to it is waiting to be run. Until then, give the author’s email.'
export const PLANS_NOT_YET = 'The server does not plan a book part by part yet: an update to it is waiting to be run.'
export const COVER_WAITS_SAID =
  'The cover goes for review once Book Details is done. Until then it can be drafted; a project manager can move it on.'

/** Matches the server's refusal to let an account without two-step sign-in join a team. */
export const TWO_STEP_REFUSAL = /two-step sign-in/i

export function notHeld(part: HousePart): string {
  return `You are not editing the ${PART_LABELS[part]} of this house book, so it can’t be changed here. Press Start Editing on it in the House Library first (if your role allows it), or send your changes as a suggestion.`
}

/** `parts` is the id of one, or a list of several. */
export function takenBackSaid(parts: string, holder?: string): string {
  return `A project manager took the ${parts} of this book back${holder ? ` (${holder} has it now)` : ''}. Nothing you did is lost: when you next open the book from the House Library, your copy as it is now is set aside in a folder of its own.`
}

/** By the same person's check-in from another computer, for one. */
export function checkoutEndedSaid(parts: string): string {
  return `Your check-out of the ${parts} has ended, so what you write there now cannot be checked in. Nothing you did is lost: when you next open the book from the House Library, work that the house does not have is set aside in a folder of its own.`
}

/** For work on a part by somebody who has been taken off the book, and so cannot open it from the House Library. */
export function offBookSaid(parts: string): string {
  return `You are not on this book anymore, so your work on the ${parts} can no longer be checked in. Nothing you did is lost: this copy stays on your computer as it is.`
}

const REWORDED = new Map([
  ['a version is kept as it was checked in', 'A version is kept as it was saved.'],
  ['someone has that part checked out', 'Someone is editing that part now.'],
  ['that check-out is not yours, or has ended', 'You are not editing that part, or your editing of it has ended.'],
  ['that check-out is not yours', 'You are not the one editing that part.'],
  ['that check-out has ended', 'Your editing of that part has ended.'],
  ['nobody has that part checked out', 'Nobody is editing that part now.'],
])

/** The backend's message in the screens' words. Only whole sentences match: other refusals begin the same way. */
export function houseServerSaid(message: string): string {
  const lacksSetAuthor = message.includes('house_set_author') && /not find|does not exist/i.test(message)
  if (lacksSetAuthor || /null value in column "author_email"/i.test(message)) return HOUSE_OWN_NOT_YET
  return REWORDED.get(message.trim().toLowerCase().replace(/\.$/, '')) ?? message
}
