import { expect, test } from 'vitest'
import { bundleOf, moveQuestion, runningFrom } from './place'

test('the bundle is the innermost one around the executable', () => {
  expect(bundleOf('/A.app/Contents/MacOS/B.app/Contents/MacOS/b')).toBe('/A.app/Contents/MacOS/B.app')
  expect(bundleOf('/usr/bin/node')).toBe('')
})

const OUTSIDE = 'Folvane is running from outside Applications.'

test.each([
  ['/Applications/Writing/F.app', 'applications', undefined],
  ['/Users/m/Applications/F.app', 'applications', undefined],
  ['/Volumes/F/AppTranslocation/F.app', 'disk-image', 'Folvane is running from its disk image.'],
  ['/private/AppTranslocation/1/F.app', 'elsewhere', 'Folvane was opened without being moved to Applications.'],
  ['/Applications (old)/F.app', 'elsewhere', OUTSIDE],
  ['/Users/other/Applications/F.app', 'elsewhere', OUTSIDE],
] as const)('%s runs from %s', (bundle, place, message) => {
  expect(runningFrom(bundle, '/Users/m/')).toBe(place)
  expect(moveQuestion(place, bundle)?.message).toBe(message)
})
