/*
 * Draws the people sharedPeople picks out of those handed in, with their state and the time of
 * sharing where known; when it picks nobody, the caller’s `empty` text stands instead.
 */
import { formatDateTime } from '../../shared/days'
import { type ExchangePerson, sharedPeople, sharedStateLabel } from '../../shared/exchange/people'

export function SharedWithList({ people, empty }: { people: ExchangePerson[]; empty: string }) {
  const others = sharedPeople(people)
  if (others.length === 0) return <p className="quiet">{empty}</p>
  return (
    <ul aria-label="Shared with">
      {others.map((person) => (
        <li key={person.email}>
          <b>{person.email}</b>{' '}
          {person.name && person.name !== person.email && <span className="quiet">({person.name}) </span>}
          {sharedStateLabel(person)}
          {!!person.since && <span className="quiet"> shared {formatDateTime(person.since)}</span>}
        </li>
      ))}
    </ul>
  )
}
