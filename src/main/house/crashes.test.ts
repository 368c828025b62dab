// The process dies, or the disk fills, at each step of setting a copy aside and in a check-in.

import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { AUTHOR, computerOf, EDITOR, importedBook } from '../../../test/support/house'
import { readHouseCopy } from '../../core/book/readProject'
import { cleanReview } from '../../shared/reviews/review'

const ONE = 'Chapters/One.md'

/** Every lasting change ends in a rename. From the one that `left` counts down to, all of them fail. */
const renames = vi.hoisted(() => ({ left: Infinity, done: (_to: string) => {} }))

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  const rename: typeof fs.rename = async (from, to) => {
    if (renames.left-- <= 0) throw Object.assign(new Error('full'), { code: 'ENOSPC' })
    await fs.rename(from, to)
    renames.done(String(to))
  }
  return { ...fs, rename }
})

test('the next opening has the work that is still held, and tells of the rest', { timeout: 60_000 }, async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { house, maya, id } = await importedBook({ [ONE]: 'The tide went out.' })
  const eli = await computerOf(house, EDITOR)
  for (let done = 0, broke = true; broke; done++) {
    const { folder, meta } = (await eli.api.houseOpenBook(id)).project
    await eli.write(ONE, `Text ${done}`)
    await eli.open().setBookMeta({ ...meta, tagline: `Tagline ${done}` })
    await maya.api.houseTakeBack(id, 'details')

    renames.left = done
    await eli.api.houseOpen(id).catch(() => {})
    broke = renames.left < 0
    renames.left = Infinity

    expect([(await eli.api.houseOpen(id)).folder, eli.read(ONE)]).toEqual([folder, `Text ${done}`])
    const note = await eli.api.houseSetAside(id)
    expect(note?.parts, `after ${done} renames`).toEqual(['details'])
    expect(readFileSync(join(note!.folder, 'book.json'), 'utf8')).toContain(`Tagline ${done}`)
    expect((await readHouseCopy(note!.folder))?.held).toEqual({})
    rmSync(note!.folder, { recursive: true })
    expect(readdirSync(dirname(folder))).toEqual([basename(folder)])
  }
})

test('a check-in that arrived from a full disk is followed by what was written once there was room', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { house, id, savedText } = await importedBook({ [ONE]: 'The tide went out.' })
  const eli = await computerOf(house, EDITOR)
  await eli.api.houseOpenBook(id)
  await eli.write(ONE, 'An afternoon’s work.')
  renames.left = 0
  await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow('full')
  renames.left = Infinity
  expect(await savedText()).toEqual({ [ONE]: 'An afternoon’s work.' })

  await eli.write(ONE, 'And an evening’s.')
  expect(await eli.open().houseCheckIn('text', '')).toMatchObject({ version: 3 })
  expect(await savedText()).toEqual({ [ONE]: 'And an evening’s.' })
})

test('the copy that a house sends its author is the house’s from the moment it is there', async () => {
  const { house, maya, id } = await importedBook()
  await maya.api.houseSend(
    id,
    'built_in',
    cleanReview({ format: 2, editor: 'Maya', letter: 'Dear Ada', edits: [] }),
    '',
  )
  const ada = await computerOf(house, AUTHOR)
  const kept: boolean[] = []
  renames.done = (to) => {
    if (to.endsWith('(Gull Books)')) kept.push(existsSync(join(to, '.kvlettrow/handoff/handoff.json')))
  }
  await ada.api.houseOpenSend(house.state.sends.at(-1)!.id, id)
  expect(kept).toEqual([true])
})
