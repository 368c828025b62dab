import { normalAddress } from '../account/profile'
import type { ProjectRecord } from '../book/project'
import { isAuthorsHouseCopy } from '../house/houseHandoff'
import { handedBackClosedSays, houseSaid } from '../house/houseName'
import { type HousePart, PART_LABELS } from '../house/vocabulary'
import type { Handoff } from './handoff'

export const REVIEW_COPY_NO_OUTPUT =
  'This is a copy sent to you for review, so Print, Proof Book, the Kindle preview, Publish and cover exports are switched off in it: printing and publishing the book are its author’s to do.'

const REVIEW_COPY_NO_COVER =
  'This is a copy sent to you for review, so its cover can’t be designed or changed here: the cover is its author’s. If the book is yours, open your own copy from the Bookshelf, not the one in “editor’s copies”.'

export const EDITOR_COPY_SAYS =
  'You work in a copy of your own: change words and add Notes there, then Return to Author sends them back as suggestions the author accepts or rejects one by one. You cannot change their book, send it on, or see their journal.'

/** Why a copy's cover can't be designed in it. */
export function noCoverSays(handoff: Handoff | undefined): string {
  if (!handoff?.house) return REVIEW_COPY_NO_COVER
  return `${houseSaid(handoff.house.houseName)} designs this book’s cover, so it can’t be designed or changed in your copy.`
}

/** What a house's author should know before she changes a part that is never returned. */
export function notReturnedSays(handoff: Handoff, part: HousePart): string {
  const name = houseSaid(handoff.house?.houseName)
  return `${name} looks after the ${PART_LABELS[part]} of this book. What you change here is not sent to the house, and its next version may replace it.`
}

/** What is said at the top of a copy. A house's author works in a copy too, and reads this about her own book. */
export function copySays({ house }: Handoff): string {
  if (!house) return EDITOR_COPY_SAYS
  const name = houseSaid(house.houseName)
  return `You work in a copy of your own: change words and add Notes there, then Return to ${name} sends the house what it takes of them, as suggestions. Nothing in the house’s book changes until a project manager accepts it.`
}

/** Why nothing more is returned from a copy whose book its house has handed back. */
export function copyClosedSays(handoff: Handoff): string {
  const name = handoff.house?.houseName
  return isAuthorsHouseCopy({ handoff })
    ? `${houseSaid(name)} has handed this book back to you, so this copy is closed. Nothing more is returned from it.`
    : handedBackClosedSays(name)
}

/** Whose changes come into a book, as its author reads it. */
export interface ChangesFrom {
  noun: 'editor' | 'house'
  /** "your editor" and "an editor". */
  yours: string
  any: string
  /** The button that opens the letter. */
  feedback: string
}

export const FROM_EDITOR: ChangesFrom = {
  noun: 'editor',
  yours: 'your editor',
  any: 'an editor',
  feedback: 'Editor’s Feedback',
}
const FROM_HOUSE: ChangesFrom = {
  noun: 'house',
  yours: 'the house',
  any: 'the house',
  feedback: 'House’s Feedback',
}

export function changesFrom(project: Pick<ProjectRecord, 'handoff'> | null): ChangesFrom {
  return isAuthorsHouseCopy(project) ? FROM_HOUSE : FROM_EDITOR
}

/** Who has sent a copy, and gets the work on it. */
export function senderSaid({ house }: Handoff): string {
  return house ? 'the house' : 'the author'
}

/** The same, by name. */
export function returnsToWhom({ house, author }: Handoff): string {
  return house ? houseSaid(house.houseName) : author || 'the author'
}

export function publishAllowedNote(author: string): string {
  return `${author || 'The author'} has let you print and publish from this copy. It is still their book: what you change goes back to them with Return to Author.`
}

/** Whether the author of a review copy lets this account print and publish from it. A house never does. */
export function mayPublishCopy(
  handoff: Handoff | undefined,
  account: { signedIn?: boolean; email?: string | null },
): boolean {
  const email = normalAddress(account.email ?? '')
  if (!handoff || handoff.house || !email || account.signedIn === false) return false
  return handoff.publishBy?.some((person) => person.email === email) ?? false
}

export function returnLabel({ house }: Handoff): string {
  return house ? `Return to ${houseSaid(house.houseName)}` : 'Return to Author'
}

export function notYoursToSend(handoff: Handoff): string {
  const { title, author, house } = handoff
  const where = '(in the card at the top of the sidebar, or Editing)'
  if (house)
    return `“${title}” is with ${houseSaid(house.houseName)}, so Send to Editor is not for it. Your changes and Notes go back with ${returnLabel(handoff)} ${where}.`
  const who = author.trim() || 'the author'
  return `“${title}” is ${who}’s book, sent to you for review, so Send to Editor is not for it. Your suggestions and Notes go back to ${who} with Return to Author ${where}.`
}

/** A text file at the top of every review copy, for whoever comes across the folder. */
export const REVIEW_COPY_NOTE = 'REVIEW COPY - NOT FOR SHARING.txt'

export function reviewCopyNote({ title, author, version, sentAt, watermark, publishBy }: Handoff): string {
  const paragraphs = [
    `“${title}” by ${author || 'its author'}, version ${version}, sent ${new Date(sentAt).toDateString()} for review only.`,
    'This copy is the author’s work, lent for a review. Do not share it, publish it, or keep it once the review is done. Changes and Notes go back to the author as suggestions, with Return to Author in Folvane.',
    ...(watermark ? [`Watermark: ${watermark}`] : []),
  ]
  const note = `${paragraphs.join('\n\n')}\n`
  if (!publishBy) return note
  const who = publishBy.length === 1 ? 'one person' : `${publishBy.length} people`
  return `${note}\nThe author has let ${who} on this book print and publish from their own copy of this version. For anyone else it is for review only.`
}
