/*
 * Pins down the limits in the cleaners of editing services and requests: what is offered, which
 * amounts survive, and which sentence refuses an author's request. The tables sit on both sides of
 * each boundary, so changing a limit by one should fail a case here.
 */
import { expect, test } from 'vitest'
import { addDays } from '../days'
import { cleanRequestAsk, cleanRequests, cleanServices, servicesForApp } from './editingRequests'

/**
 * Capital letters on purpose: `cleanUuid` must accept them and lower them.
 */
const ID = '0A1B2C3D-0000-4000-8000-000000000000'
const TODAY = '2026-02-20'

test('only services that this version can ask for are offered, each once', () => {
  const service = (id: string, more = {}) => ({ id, kind: 'request', name: id, ...more })
  // "Again" loses to the earlier row with its id. 1.10.0 is later than 1.9.0 although it sorts
  // before it as text. The minimum "soon" is no version, so it sets no limit.
  const rows = [
    service('edit'),
    service('edit', { name: 'Again' }),
    service('at_once', { kind: 'pay' }),
    service('later', { min_app_version: '1.10.0' }),
    service('now', { min_app_version: '1.9.0' }),
    service('odd', { min_app_version: 'soon' }),
    service('nameless', { name: ' \x07' }),
    null,
  ]
  expect(servicesForApp(cleanServices(rows), '1.9.0').map(({ name }) => name)).toEqual(['edit', 'now', 'odd'])
})

test.each([
  [{}, { quote: { cents: 50_000, depositCents: 0 } }],
  [{ deposit_cents: 49_900 }, { quote: { depositCents: 49_900 } }],
  [{ deposit_cents: 49_901 }, { quote: null }],
  [{ quote_cents: 99 }, { quote: null }],
  [{ quote_cents: 2_500_001 }, { quote: null }],
  [{ quote_version: '1' }, { quote: null }],
  [{ due_part: 'full', due_cents: 50_000 }, { due: { part: 'full', cents: 50_000 } }],
  [{ due_part: 'full', due_cents: 0 }, { due: null }],
  [
    { due_part: 'full', due_cents: 2_500_001, paid_cents: -1 },
    { due: null, paidCents: 0 },
  ],
])('no amount is shown that cannot be right: %j', (columns, expected) => {
  // The quote is 50,000 cents, so a deposit of 49,900 leaves exactly the 100 that are required,
  // and 49,901 leaves 99.
  const row = { id: ID, status: 'quoted', created_at: TODAY, quote_cents: 50_000, quote_version: 1, quoted_at: TODAY }
  expect(cleanRequests([{ ...row, ...columns }])).toMatchObject([expected])
})

test.each([
  [{ wants: 'x'.repeat(4000), deadline: addDays(TODAY, -1) }, ''],
  [{ deadline: addDays(TODAY, 1098) }, ''],
  [{ wants: 'x'.repeat(4001) }, 'Keep it under 4,000 characters.'],
  [{ wants: ' \n\0' }, 'Say what you would like from the editor.'],
  [{ deadline: '2026-02-30' }, 'The deadline is not a day.'],
  [{ deadline: addDays(TODAY, -2) }, 'The deadline has passed.'],
  [{ deadline: addDays(TODAY, 1099) }, 'The deadline is more than three years away.'],
])('the limits of a request, case %#', (fields, sentence) => {
  // Wrapped in a function because `toThrow` has to make the call itself.
  const clean = () => cleanRequestAsk({ serviceId: 'edit', bookId: ID, wants: 'Help.', ...fields }, TODAY)
  if (sentence) expect(clean).toThrow(sentence)
  else expect(clean()).toMatchObject(fields)
})
