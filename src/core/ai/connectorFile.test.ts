/*
 * Checks that rights and house copies survive reading only while their seals match, whereas the
 * shelf needs none. The tests take a folder from `grant`, some then change its file or key, and
 * all read it back through `connectorPrefs`.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { grant } from '../../../test/support/connector'
import { writeFiles } from '../../../test/support/tempFolder'
import { CONNECTOR_FILE, connectorPrefs, newConnectorKey } from './connectorFile'

type Stored = Record<string, unknown> & { rightsSeal: string; houseAiSeal: string }

const GRANTED = { books: ['/Tides'], translate: true, houseAi: ['/House/B', '/House/A'] }
const NO_RIGHTS = { editor: false, translate: false, translateAi: false, translateMake: false }

// The last column is laid over GRANTED, so each row also checks what must survive. Making without
// AI is dropped before the seal is computed, so that seal still matches and `translate` stays.
test.each<[string, (stored: Stored) => object, object]>([
  ['nothing', () => ({}), {}],
  ['a right added', () => ({ editor: true }), NO_RIGHTS],
  ['no seal', () => ({ rightsSeal: undefined }), NO_RIGHTS],
  ['a seal in upper case', ({ rightsSeal }) => ({ rightsSeal: rightsSeal.toUpperCase() }), NO_RIGHTS],
  ['the other seal', ({ houseAiSeal }) => ({ rightsSeal: houseAiSeal }), NO_RIGHTS],
  ['making without AI', () => ({ translateMake: true }), { translateMake: false }],
  ['a house copy added', () => ({ houseAi: [...GRANTED.houseAi, '/House/C'] }), { houseAi: [] }],
])('a file edited with %s', async (_, edit, lost) => {
  const folder = await grant(GRANTED)
  const stored = JSON.parse(readFileSync(join(folder, CONNECTOR_FILE), 'utf8'))
  // An undefined value is left out by JSON.stringify, which removes the seal.
  writeFiles(folder, { [CONNECTOR_FILE]: JSON.stringify({ ...stored, ...edit(stored) }) })
  expect(await connectorPrefs(folder)).toMatchObject({ ...GRANTED, ...lost })
})

test('a new key leaves an older file its shelf alone', async () => {
  const folder = await grant(GRANTED)
  await newConnectorKey(folder)
  expect(await connectorPrefs(folder)).toMatchObject({ books: ['/Tides'], houseAi: [], ...NO_RIGHTS })
})

test('too many house copies, or one with too long a path, do not cost the others', async () => {
  const folders = Array.from({ length: 201 }, (_, number) => `/House/${number}`)
  // At 1000 characters the path is one over the limit and is filtered out before the cut to 200,
  // so only `/House/200` is lost.
  const folder = await grant({ houseAi: ['/'.padEnd(1000, 'x'), ...folders] })
  expect((await connectorPrefs(folder)).houseAi).toEqual(folders.slice(0, 200))
})
