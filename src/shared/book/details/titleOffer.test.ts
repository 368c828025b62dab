/*
 * Checks which rename, if any, is offered for a title, with the record's folder name held fixed
 * while the recorded names and the title vary.
 */
import { expect, test } from 'vitest'
import { titleOffer } from './titleOffer'

// “What If...?” loses its question mark first and its closing dots after that. “?” leaves no name
// at all, so nothing is offered.
test.each([
  [{ folder: 'ms', draft: 'Tides' }, 'River', { draftTitle: 'Tides' }],
  [{ folder: 'ms', draft: 'Tides' }, ' Tides ', { folderName: 'Tides' }],
  [{ folder: 'ms' }, 'River: A Story?', { folderName: 'River A Story' }],
  [{ folder: 'ms' }, 'What If...?', { folderName: 'What If' }],
  [{ folder: 'ms' }, 'Drafts', undefined],
  [{ folder: 'ms' }, 'New Folder (2)', undefined],
  [{ folder: 'ms' }, 'ms', undefined],
  [{ folder: 'ms' }, '?', undefined],
  [{ folder: 'renamed since' }, 'River', undefined],
  [undefined, 'River', undefined],
])('in the folder “ms”, named %j, the title “%s”', (named, title, offer) => {
  expect(titleOffer({ named, title: 'ms' }, title)).toEqual(offer)
})

// After “Tides ” only the digit 2 remains, which marks the folder as numbered.
test('a folder that was numbered because its name was taken is not offered that name', () => {
  expect(titleOffer({ named: { folder: 'Tides 2' }, title: 'Tides 2' }, 'Tides')).toBeUndefined()
})
