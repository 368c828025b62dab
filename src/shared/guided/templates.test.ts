/*
 * Checks which backend rows survive cleaning, in what order, and which file paths are emptied.
 */
import { expect, test } from 'vitest'
import { cleanTemplate, cleanTemplates } from './templates'

const idOf = (number: number) => `a0000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const row = (number: number, more: object = {}) => ({
  id: idOf(number),
  title: 'Days',
  version: 1,
  published_at: number,
  ...more,
})

test('the list is the newest hundred whole rows', () => {
  const broken = [row(200, { version: 0 }), row(201, { title: ' ' }), row(202, { id: idOf(202).toUpperCase() }), null]
  // These 155 rows stay under the cut of 200 made before cleaning. The second row 149 is dropped
  // as a duplicate, leaving 149 down to 50.
  const list = cleanTemplates([...broken, ...Array.from({ length: 150 }, (_, number) => row(number)), row(149)])
  expect(list.map(({ publishedAt }) => publishedAt)).toEqual(Array.from({ length: 100 }, (_, place) => 149 - place))
})

// A bad path empties only filePath; the template itself is kept.
test.each([`${idOf(2)}/v1.kvbook`, `${idOf(1)}/../v1.kvbook`, `${idOf(1)}/.kvbook`, `${idOf(1)}/v1.zip`])(
  '%s is no file of this template',
  (file_path) => expect(cleanTemplate(row(1, { file_path }))?.filePath).toBe(''),
)
