/*
 * Turns whatever a form or request holds into a tidy US address or a list of problems to show.
 * `cleanShipTo` normalises every field first and checks afterwards, so the checks see the very
 * values that are returned. `formatUsPhone` works apart from it, on text that may be incomplete.
 */
import { asRecord, asText, keyOf, squeeze } from '../values'

/** A mailing address in the United States. */
export interface ShipTo {
  name: string
  street1: string
  street2: string
  city: string
  state: string
  postcode: string
  /** As typed. */
  phone: string
}

export const EMPTY_SHIP_TO: ShipTo = {
  name: '',
  street1: '',
  street2: '',
  city: '',
  state: '',
  postcode: '',
  phone: '',
}

/**
 * Doubles as the list of accepted codes, so a code missing here, such as PR, is refused.
 */
export const US_STATES = {
  AL: 'Alabama',
  AK: 'Alaska',
  AZ: 'Arizona',
  AR: 'Arkansas',
  CA: 'California',
  CO: 'Colorado',
  CT: 'Connecticut',
  DE: 'Delaware',
  DC: 'District of Columbia',
  FL: 'Florida',
  GA: 'Georgia',
  HI: 'Hawaii',
  ID: 'Idaho',
  IL: 'Illinois',
  IN: 'Indiana',
  IA: 'Iowa',
  KS: 'Kansas',
  KY: 'Kentucky',
  LA: 'Louisiana',
  ME: 'Maine',
  MD: 'Maryland',
  MA: 'Massachusetts',
  MI: 'Michigan',
  MN: 'Minnesota',
  MS: 'Mississippi',
  MO: 'Missouri',
  MT: 'Montana',
  NE: 'Nebraska',
  NV: 'Nevada',
  NH: 'New Hampshire',
  NJ: 'New Jersey',
  NM: 'New Mexico',
  NY: 'New York',
  NC: 'North Carolina',
  ND: 'North Dakota',
  OH: 'Ohio',
  OK: 'Oklahoma',
  OR: 'Oregon',
  PA: 'Pennsylvania',
  RI: 'Rhode Island',
  SC: 'South Carolina',
  SD: 'South Dakota',
  TN: 'Tennessee',
  TX: 'Texas',
  UT: 'Utah',
  VT: 'Vermont',
  VA: 'Virginia',
  WA: 'Washington',
  WV: 'West Virginia',
  WI: 'Wisconsin',
  WY: 'Wyoming',
}

export function cleanShipTo(raw: unknown): { ok: true; shipTo: ShipTo } | { ok: false; problems: string[] } {
  // Squeezing comes before cutting, so that runs of spaces don't use up the length. Input that is
  // no record yields empty fields, not an exception.
  const field = (name: keyof ShipTo, most: number) => squeeze(asText(asRecord(raw)[name])).slice(0, most)
  const shipTo: ShipTo = {
    name: field('name', 100),
    street1: field('street1', 100),
    street2: field('street2', 100),
    city: field('city', 60),
    state: field('state', 2).toUpperCase(),
    postcode: field('postcode', 10),
    phone: field('phone', 20),
  }
  // Collects all problems instead of stopping at the first. The order of the checks is the order
  // shown; `street2` is optional and has none.
  const problems: string[] = []
  if (!shipTo.name) problems.push('Give the name the parcel is addressed to.')
  if (!shipTo.street1) problems.push('Give the street address.')
  if (!shipTo.city) problems.push('Give the city.')
  if (!keyOf(US_STATES, shipTo.state)) problems.push('Choose the state (printed copies ship within the US for now).')
  if (!/^\d{5}(-\d{4})?$/.test(shipTo.postcode))
    problems.push('The ZIP code is five digits (or five, a dash and four).')
  // Counts digits only, so brackets, dots and dashes are free, but a leading country code makes
  // eleven and fails. `formatUsPhone` strips that code.
  if (shipTo.phone.replace(/\D/g, '').length !== 10)
    problems.push('Give a ten-digit US phone number: the carrier asks for one.')
  return problems.length ? { ok: false, problems } : { ok: true, shipTo }
}

/** As far as it has been typed: "(21", "(212) 555", "(212) 555-0188". */
export function formatUsPhone(text: string): string {
  // A leading 1 goes only when ten digits follow it: '+1 212.555.0188' loses it, while a
  // half-typed '1212' keeps it for now.
  const digits = text.replace(/\D/g, '').replace(/^1(?=\d{10})/, '')
  const [area, exchange, line] = [digits.slice(0, 3), digits.slice(3, 6), digits.slice(6, 10)]
  // Each separator waits for the digits behind it. Otherwise deleting the bracket from '(212) '
  // would bring it straight back.
  return (area && `(${area}`) + (exchange && `) ${exchange}`) + (line && `-${line}`)
}
