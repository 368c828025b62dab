/*
 * Checks that `cleanStartedFrom` tidies a stored record, ignores its `folder`, and refuses a bad
 * version or id.
 */
import { expect, test } from 'vitest'
import { cleanStartedFrom } from './startedFrom'

/**
 * Its letters matter: `toUpperCase` would leave an id of digits alone unchanged, and that case
 * below would pass as valid.
 */
const templateId = '0a1b2c3d-0000-4000-8000-000000000001'

test('the title is one line, and the time may be a date', () => {
  const stored = { templateId, version: 2, title: ' A\0\nYear ', startedAt: '1970-01-01T00:00:01Z', folder: '/x' }
  expect(cleanStartedFrom(stored)).toEqual({ templateId, version: 2, title: 'A Year', startedAt: 1000, folder: '' })
})

test.each([{ version: 0 }, { version: 10_000 }, { templateId: templateId.toUpperCase() }])(
  '%j is no record',
  (change) => {
    expect(cleanStartedFrom({ templateId, version: 1, ...change })).toBeUndefined()
  },
)
