/*
 * Checks the three outcomes `layoutPatch` has for a key: absent when nothing changes, a value to
 * store, or present as undefined to remove it.
 */
import { expect, test } from 'vitest'
import { layoutPatch } from './layout'

test.each([
  null,
  { shelf: ['/a'], lastFolder: '/a', profiles: {}, theme: 'dark' },
  { sidebarWidth: '400', aiPerHour: 200.5, scheme: 'pink', edition: null, aiPrivate: 1, watermark: 'off' },
  { tourVersion: 2, aiPerHour: -1, dashboardHidden: 'challenge' },
  { tourSeen: false, tourVersion: 2 },
])('%j changes nothing', (layout) => {
  // Must be strict: a key holding undefined would mean removal, not "no change".
  expect(layoutPatch(layout)).toStrictEqual({})
})

test('good values are taken beside bad ones', () => {
  const good = {
    tourSeen: true,
    tourVersion: 2,
    curlyQuotes: false,
    showChanges: false,
    aiPrivate: true,
    aiPerHour: 0,
    scheme: 'sage',
    clubSeen: '2025-03',
  }
  // Width 0 is a number and is raised to 160, while 'yes' is no flag and is ignored.
  expect(layoutPatch({ ...good, sidebarWidth: 0, layoutMode: 'yes' })).toStrictEqual({ ...good, sidebarWidth: 160 })
})

test.each(
  Object.entries({
    aiPerHour: 200,
    scheme: 'warm',
    curlyQuotes: true,
    lightSides: false,
    outsideBold: false,
    dashboardHidden: ['weather'],
  }),
)('%s %j removes its key', (key, value) => {
  // `toEqual` would also accept a missing key here.
  expect(layoutPatch({ [key]: value })).toStrictEqual({ [key]: undefined })
})
