/*
 * Puts font zips made in the test through the host's api and checks three things: the answer, the
 * `fonts` folder on disk, and what the `book-font` scheme serves. The `library` helper starts a
 * host for each test and feeds the file dialog, so a zip takes the same way in as one that a user
 * picks. The tests go from one family's whole life to refusals, to names that compete for a
 * folder, and to a damaged list.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fontBytes, fontZip, zipOf } from '../../../test/support/fontZips'
import { tempFolder } from '../../../test/support/tempFolder'
import { type TestHostOptions, testHost } from '../../../test/support/testHost'
import type { UserFontKind } from '../../shared/fonts/userFonts'

async function library(options?: TestHostOptions) {
  const { api, shell, window, dataFolder } = await testHost(options)
  const folder = join(dataFolder, 'fonts')
  return {
    api,
    folder,
    // Queues the dialog's answer just before the call that opens it. The cast lets a test pass a
    // kind that does not exist.
    add(zip: string, kind = 'sans') {
      shell.openAnswers.push([zip])
      return api.addFontZip(kind as UserFontKind)
    },
    serve: async (path: string) => window.options.schemes['book-font']!(`book-font://font/${path}`),
  }
}

// The left-over file stands for an add that was cut short: no list names its folder, so the slug
// is still free and the folder is emptied first.
test('a family is added with its licence, served, refused a second time, and removed with its files', async () => {
  const { api, add, serve, folder } = await library({ data: { 'fonts/low-tide/left-over.ttf': '' } })
  // No answer is queued yet, so the dialog yields no path and the result is null, not an error.
  expect(await api.addFontZip('serif')).toBeNull()
  const italic = fontBytes('Low Tide', { weight: 200, weightMax: 800, fsSelection: 1, signature: 'OTTO' })
  const zip = await zipOf({ 'a.OTF': italic, 'broken.ttf': 'no font', 'docs/License-2.TXT': 'Free' })
  const file = 'low-tide-200-800-italic.otf'
  const font = {
    family: 'Low Tide',
    slug: 'low-tide',
    kind: 'serif',
    faces: [{ file, style: 'italic', weight: 200, weightMax: 800, format: 'opentype' }],
    licence: 'License-2.TXT',
    added: expect.stringMatching(/^\d{4}-.*Z$/),
  }
  expect(await add(zip, 'unknown')).toEqual({ ok: true, font })
  expect(readdirSync(join(folder, 'low-tide')).sort()).toEqual(['licence.txt', file])
  expect(await serve(`low-tide/${file}`)).toEqual({ status: 200, type: 'font/otf', body: italic })
  // A URL keeps `%2F` undecoded, so the third path has the slug `x` and one long file name. The
  // last has no file part at all.
  for (const path of ['low-tide/none.ttf', `LOW-TIDE/${file}`, `x/..%2Flow-tide%2F${file}`, 'fonts.json'])
    expect(await serve(path)).toEqual({ status: 404 })

  const error = 'LOW TIDE is added already. Remove it first to add it again.'
  expect(await add(await fontZip('LOW TIDE'))).toEqual({ ok: false, error })
  // Removal compares the exact spelling, unlike the check for a namesake, so this call changes
  // nothing.
  expect(await api.removeUserFont('low tide')).toEqual([font])
  expect(await api.removeUserFont('Low Tide')).toEqual([])
  expect(readdirSync(folder)).toEqual(['fonts.json'])
})

const GOOD = fontBytes('Tide')
/**
 * With the licence and the font this makes 2001 entries, one above the limit. Both are valid, so
 * only the count can cause the refusal.
 */
const tooMany = Object.fromEntries(Array.from({ length: 1999 }, (_, name) => [name, '']))

test.each([
  ['could not be read as a zip', async () => join(tempFolder({ 'Font.zip': 'text' }), 'Font.zip')],
  ['could not be read as a zip', () => zipOf({ ...tooMany, 'OFL.txt': '', 'a.ttf': GOOD })],
  ['Font.zip has no licence file', () => zipOf({ '__MACOSX/OFL.txt': '', 'README.txt': '', 'a.ttf': GOOD })],
  ['Font.zip has no font files', () => zipOf({ 'OFL.txt': '', 'x/._a.ttf': GOOD, 'a.ttf': 'text' })],
  ['Tide’s licence does not allow', () => fontZip('Tide', { fsType: 2 })],
  ['Lora comes with the app already', () => fontZip('LORA')],
])('the refusal "%s" writes nothing', async (sentence, zip) => {
  const { add, folder } = await library()
  expect(await add(await zip())).toEqual({ ok: false, error: expect.stringContaining(sentence) })
  expect(existsSync(folder)).toBe(false)
})

// The first pair has no Latin letters, so both reduce to `font`. The second differs only in its
// last word, which the cut to the slug's maximum length can drop.
test.each([
  ['明朝', '楷書'],
  [`${'a'.repeat(60)} one`, `${'a'.repeat(60)} two`],
])('%s and %s share no folder, also when they are added at once', async (one, other) => {
  const { api, add, serve } = await library()
  const zips = await Promise.all([fontZip(one), fontZip(other)])
  await Promise.all(zips.map((zip) => add(zip)))
  expect(await api.userFonts()).toHaveLength(2)
  const [kept] = await api.removeUserFont(one)
  expect(await serve(`${kept!.slug}/${kept!.faces[0]!.file}`)).toMatchObject({ body: fontBytes(other) })
})

test('a list that was edited by hand is read as far as it is sound, and a shared folder outlives one family', async () => {
  const entry = (family: string, slug: string) => ({ family, slug, faces: [null, { file: 'a.ttf' }] })
  const list = [entry('One', 'font'), entry('Two', 'font'), entry('Outside', '..'), null]
  const { api, serve } = await library({ data: { 'fonts/fonts.json': JSON.stringify(list), 'fonts/font/a.ttf': 'x' } })
  // The null entry and the one whose slug is `..` are dropped on reading, so two remain although
  // nothing was removed.
  expect(await api.removeUserFont('Outside')).toHaveLength(2)
  expect(await api.removeUserFont('One')).toEqual([{ family: 'Two', slug: 'font', faces: [{ file: 'a.ttf' }] }])
  expect(await serve('font/a.ttf')).toMatchObject({ status: 200 })
})
