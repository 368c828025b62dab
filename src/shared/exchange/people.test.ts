/*
 * Runs a shuffled list through sharedPeople and labels whoever is left, so order, filtering and
 * wording are checked together.
 */
import { expect, test } from 'vitest'
import { type ExchangePerson, sharedPeople, sharedStateLabel } from './people'

const person = (id: string, more: Partial<ExchangePerson>): ExchangePerson => ({
  id,
  name: id,
  email: id,
  role: 'editor',
  ...more,
})

test('the people come in the order of their dates, without the author, each with where they stand', () => {
  const people = [
    person('undated', {}),
    person('later', { since: 10, state: 'accepted', pending: true }),
    person('author', { since: 1, role: 'author' }),
    person('earlier', { since: 9, state: 'accepted' }),
  ]
  // `pending` outranks `state`: "later" is marked accepted, yet reads as having no account. A
  // missing state counts as confirmed.
  expect(sharedPeople(people).map((one) => [one.id, sharedStateLabel(one)])).toEqual([
    ['earlier', 'Said yes · waiting for your OK'],
    ['later', 'Invited · no account yet'],
    ['undated', 'Can open what you send'],
  ])
})
