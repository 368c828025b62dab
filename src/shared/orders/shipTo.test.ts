/*
 * Covers the check of a whole address and the formatting of a phone number while it is being
 * typed. The refusals start from one valid address and change a single field, so exactly one
 * problem may come back.
 */
import { expect, test } from 'vitest'
import { cleanShipTo, formatUsPhone } from './shipTo'

const address = {
  name: 'Ada Quill',
  street1: '12 Elm St',
  street2: '',
  city: 'Albany',
  state: 'NY',
  postcode: '12207-1234',
  phone: '(212) 555-0188',
}

test('tidies an address and keeps the phone as typed', () => {
  // Whitespace is squeezed, a number in a text field becomes empty, and the state is put in
  // capitals.
  expect(cleanShipTo({ ...address, street1: '12  Elm\nSt ', street2: 4, state: 'ny' })).toEqual({
    ok: true,
    shipTo: address,
  })
})

test('names everything that is missing, in the order of the form', () => {
  expect(cleanShipTo(null)).toEqual({
    ok: false,
    problems: [
      'Give the name the parcel is addressed to.',
      'Give the street address.',
      'Give the city.',
      'Choose the state (printed copies ship within the US for now).',
      'The ZIP code is five digits (or five, a dash and four).',
      'Give a ten-digit US phone number: the carrier asks for one.',
    ],
  })
})

test.each([
  [{ state: 'PR' }, 'state'],
  [{ postcode: '12207-123' }, 'ZIP'],
  [{ phone: '+1 (212) 555-0188' }, 'phone'],
])('refuses %j', (change, about) => {
  expect(cleanShipTo({ ...address, ...change })).toEqual({ ok: false, problems: [expect.stringContaining(about)] })
})

// The closing bracket appears only with the fourth digit, and digits beyond the tenth are dropped.
test.each([
  ['', ''],
  ['21', '(21'],
  ['(212) ', '(212'],
  ['2125', '(212) 5'],
  ['+1 212.555.0188', '(212) 555-0188'],
  ['(212) 555-01889', '(212) 555-0188'],
])('shows the phone number %j as %j', (typed, shown) => {
  expect(formatUsPhone(typed)).toBe(shown)
})
