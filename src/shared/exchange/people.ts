// The people with whom a book is shared, and how far each has been let in.

export interface Person {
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

const SHARED_STATE_LABELS = {
  pending: 'Invited · no account yet',
  invited: 'Invited · has not answered',
  accepted: 'Said yes · waiting for your OK',
  confirmed: 'Can open what you send',
}

/** Everyone but the author, earliest first. Those without a date come last. */
export function sharedPeople(people: readonly Person[]): Person[] {
  const since = (person: Person) => person.since ?? Number.MAX_SAFE_INTEGER
  return people.filter(({ role }) => role !== 'author').sort((a, b) => since(a) - since(b))
}

export function sharedStateLabel({ pending, state = 'confirmed' }: Person): string {
  return SHARED_STATE_LABELS[pending ? 'pending' : state]
}
