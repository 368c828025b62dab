// The people with whom a book is shared, and how far each has been let in.

import type { AccountKind } from '../account/status'

export interface ExchangePerson {
  /** A user id. Empty for a pending invitation. */
  id: string
  name: string
  email: string
  role: 'author' | 'editor'
  /** Invited by an address that has no account yet. */
  pending?: boolean
  /** Missing counts as confirmed. */
  state?: 'invited' | 'accepted' | 'confirmed'
  since?: number
}

/** `asked` has an account and `invited` has none yet. Older servers put an editor on the book at once: `added`. */
export type InviteResult = 'added' | 'asked' | 'invited'
/** `accepted` still waits for the author. */
export type InviteAnswer = 'confirmed' | 'declined' | 'accepted'
export type AddressKind = AccountKind | 'none'

export interface BookPublisher {
  name: string
  email: string
  /** This publisher gave the author the book. */
  gave: boolean
}

export function inviteStateOf({ pending, state = 'confirmed' }: ExchangePerson) {
  return pending ? 'pending' : state
}

export function isConfirmedEditor(person: ExchangePerson): boolean {
  return person.role === 'editor' && inviteStateOf(person) === 'confirmed'
}

const SHARED_STATE_LABELS = {
  pending: 'Invited · no account yet',
  invited: 'Invited · has not answered',
  accepted: 'Said yes · waiting for your OK',
  confirmed: 'Can open what you send',
}

/** Everyone but the author, earliest first. Those without a date come last. */
export function sharedPeople(people: readonly ExchangePerson[]): ExchangePerson[] {
  const since = (person: ExchangePerson) => person.since ?? Number.MAX_SAFE_INTEGER
  return people.filter(({ role }) => role !== 'author').sort((a, b) => since(a) - since(b))
}

export function sharedStateLabel(person: ExchangePerson): string {
  return SHARED_STATE_LABELS[inviteStateOf(person)]
}
