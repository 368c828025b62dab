/*
 * Runs a small counter record through reads and updates of sound, damaged and unreadable files.
 * The damaged cases turn on the order within `update`: the old bytes are set aside before the new
 * record is written, so a failed backup stops the write.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { asRecord } from '../../shared/values'
import { shortDigest } from './fitName'
import { recordStore } from './recordStore'

const counter = (folder: string) =>
  recordStore(join(folder, 'log.json'), { clean: (stored) => ({ count: Number(asRecord(stored).count ?? 0) }) })
const oneMore = ({ count }: { count: number }) => ({ count: count + 1 })

test('changes that overlap all arrive, also through different stores of one file', async () => {
  const folder = tempFolder()
  // Twenty separate stores share one queue, keyed by the resolved path; without it two could read
  // the same count, and a step would be lost.
  await Promise.all(Array.from({ length: 20 }, () => counter(folder).update(oneMore)))
  expect(readFileSync(join(folder, 'log.json'), 'utf8')).toBe('{\n  "count": 20\n}\n')
})

test('a damaged file is kept aside before it is replaced', async () => {
  const folder = tempFolder({ 'log.json': '{"count": 4' })
  // Malformed text reaches `clean` as undefined, so counting starts at 0 and gives 1, not 5.
  expect(await counter(folder).update(oneMore)).toEqual({ count: 1 })
  expect(readFileSync(join(folder, `log.unreadable-${shortDigest('{"count": 4')}.json`), 'utf8')).toBe('{"count": 4')
})

test('a damaged file stays when no copy of it can be kept', async () => {
  const folder = tempFolder({ 'log.json': '{' })
  // A folder in the copy's place makes the backup fail at its rename.
  mkdirSync(join(folder, `log.unreadable-${shortDigest('{')}.json`))
  await expect(counter(folder).update(oneMore)).rejects.toThrow('no copy of it could be kept')
  expect(readFileSync(join(folder, 'log.json'), 'utf8')).toBe('{')
})

test('a file that cannot be read shows as empty, but is never replaced', async () => {
  const folder = tempFolder()
  // A link to itself exists but cannot be resolved, so the read fails instead of finding nothing.
  symlinkSync('log.json', join(folder, 'log.json'))
  expect(await counter(folder).read()).toEqual({ count: 0 })
  await expect(counter(folder).update(oneMore)).rejects.toThrow('could not be read just now')
  expect(readdirSync(folder, { withFileTypes: true }).map((entry) => entry.isSymbolicLink())).toEqual([true])
})
