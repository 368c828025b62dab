// The added fonts on disk: `fonts/fonts.json` in the data folder, and beside it a folder for each family.

import { rm } from 'node:fs/promises'
import { basename, join, posix } from 'node:path'
import { readZip } from '../../core/archive/readZip'
import { makeFolders } from '../../core/files/folders'
import { readPlainFile } from '../../core/files/readPlainFile'
import { recordStore } from '../../core/files/recordStore'
import { writeAtomic } from '../../core/files/writeAtomic'
import type { SchemeHandler } from '../../desktop/port'
import { refuse } from '../../shared/errors'
import { BUNDLED_FONTS } from '../../shared/fonts/catalogue'
import { GOOGLE_FONTS_HOST } from '../../shared/fonts/missingFonts'
import {
  cleanUserFonts,
  cssName,
  FONT_FILE_NAME,
  FONT_SLUG,
  MAX_SLUG,
  type UserFont,
  type UserFontFace,
  type UserFontKind,
} from '../../shared/fonts/userFonts'
import { makeQueue } from '../../shared/queue'
import { chooseFaces, type FontFile, faceKey, readFont } from './fontFiles'

const ZIP_LIMITS = { entries: 2000, bytes: 300 * 1024 ** 2 }
/**
 * Tested on the base name, from its start: `docs/License-2.TXT` counts, `README.txt` does not.
 */
const LICENCE = /^(OFL|LICEN[CS]E|UFL|COPYING).*\.txt$/i
const TYPES: Record<string, string> = { ttf: 'font/ttf', otf: 'font/otf', txt: 'text/plain' }

const fontsPath = (dataFolder: string, ...names: string[]) => join(dataFolder, 'fonts', ...names)
const listIn = (dataFolder: string) => recordStore(fontsPath(dataFolder, 'fonts.json'), { clean: cleanUserFonts })

/** A removal deletes its folder after the list is written, and an add must not take that slug in between. */
const inTurn = makeQueue()

export function userFonts(dataFolder: string): Promise<UserFont[]> {
  return listIn(dataFolder).read()
}

/**
 * Writes nothing and refuses in a fixed order: an unreadable zip, no licence, no fonts, then a
 * licence that forbids embedding.
 */
async function readFontZip(path: string) {
  const zip = basename(path)
  // The catch stands after both steps, so a failed read and a failed unpacking end in the same
  // sentence.
  const all = await readPlainFile(path, 2 * ZIP_LIMITS.bytes)
    .then((bytes) => readZip(bytes, ZIP_LIMITS))
    .catch(() =>
      refuse(
        `${zip} could not be read as a zip. On ${GOOGLE_FONTS_HOST}, open the font, press Get font, then Download all, and choose the zip that downloads.`,
      ),
    )
  // macOS adds `__MACOSX/` and `._` companions to its zips. Their names can end in `.ttf` or match
  // the licence pattern, so they go before either search.
  const entries = all.filter(({ name }) => !name.startsWith('__MACOSX/') && !posix.basename(name).startsWith('.'))
  const licence = entries.find(({ name }) => LICENCE.test(posix.basename(name)))
  if (!licence)
    refuse(
      `${zip} has no licence file in it (OFL.txt), so the font cannot be shown to be free to use in a book you sell. Download it from ${GOOGLE_FONTS_HOST} with Download all: that zip carries its licence.`,
    )
  const faces = chooseFaces(
    entries.flatMap((entry) => {
      // A wrong extension gives false and unreadable bytes give undefined. Both become an empty
      // array, so one broken file does not refuse the whole zip.
      const font = /\.[ot]tf$/i.test(entry.name) && readFont(entry.data)
      return font ? { ...entry, ...font } : []
    }),
  )
  const family = faces[0]?.family ?? refuse(`${zip} has no font files in it (.ttf or .otf).`)
  // Only the chosen faces count: a restricted face that `chooseFaces` left out does not block the
  // family.
  if (faces.some(({ restricted }) => restricted))
    refuse(`${family}’s licence does not allow it to be embedded in a PDF, so it cannot be used in a printed book.`)
  return { family, faces, licence }
}

/** Names in another script all reduce to "font", so a slug that is in use gets a number. */
function freeSlug(family: string, fonts: readonly UserFont[]): string {
  // "Low Tide" gives `low-tide`; a name without Latin letters or digits has no match and gives
  // `font`.
  const words = family.toLowerCase().match(/[a-z0-9]+/g) ?? ['font']
  for (let number = 1; ; number++) {
    const suffix = number === 1 ? '' : `-${number}`
    // The cut comes before the suffix and leaves room for it. Cutting afterwards could drop the
    // number, and a long name would then produce the same taken slug for ever.
    const slug = words.join('-').slice(0, MAX_SLUG - suffix.length) + suffix
    if (!fonts.some((font) => font.slug === slug)) return slug
  }
}

/**
 * Called once to name the file on disk and once for the list, so the result must depend on nothing
 * but its arguments. An OpenType italic of 200 to 800 in `low-tide` becomes
 * `low-tide-200-800-italic.otf`.
 */
function faceEntry(slug: string, face: FontFile): UserFontFace {
  const { style, weight, weightMax, format } = face
  const file = `${slug}-${faceKey(face)}.${format === 'opentype' ? 'otf' : 'ttf'}`
  return { file, style, weight, ...(weightMax && { weightMax }), format }
}

/** Every refusal comes before the first write. */
export async function addFontZipFile(dataFolder: string, path: string, kind: UserFontKind): Promise<UserFont> {
  // Reading the zip happens outside the queue, so a large one does not hold up other adds and
  // removals.
  const { family, faces, licence } = await readFontZip(path)
  const isNamesake = (font: { family: string }) => cssName(font.family).toLowerCase() === cssName(family).toLowerCase()
  const bundled = BUNDLED_FONTS.find(isNamesake)
  if (bundled) refuse(`${bundled.family} comes with the app already: choose it from any Font box.`)

  // `addTo` sets this before the update can succeed. If the update fails, the await below throws
  // and the unset value is never returned.
  let added!: UserFont
  async function addTo(fonts: UserFont[]): Promise<UserFont[]> {
    // Checked against the list that the update hands over, because another add of the same family
    // may have finished while this zip was being read.
    if (fonts.some(isNamesake)) refuse(`${family} is added already. Remove it first to add it again.`)
    const slug = freeSlug(family, fonts)
    const folder = fontsPath(dataFolder, slug)
    // An add that was cut short may have left one.
    await rm(folder, { recursive: true, force: true })
    await makeFolders(folder)
    // The files come before the list entry: a write that fails here leaves a folder that no entry
    // names, not an entry without its files.
    for (const face of faces) await writeAtomic(join(folder, faceEntry(slug, face).file), face.data)
    await writeAtomic(join(folder, 'licence.txt'), licence.data)
    added = {
      family,
      slug,
      kind,
      faces: faces.map((face) => faceEntry(slug, face)),
      licence: posix.basename(licence.name),
      added: new Date().toISOString(),
    }
    return [...fonts, added].sort((one, other) => one.family.localeCompare(other.family))
  }
  await inTurn(() => listIn(dataFolder).update(addTo))
  return added
}

/** Returns the fonts that remain. */
export function removeUserFont(dataFolder: string, family: string): Promise<UserFont[]> {
  return inTurn(async () => {
    const fonts = await userFonts(dataFolder)
    // The name must match exactly. Without a match nothing is written and the list comes back as
    // it was read.
    const slug = fonts.find((font) => font.family === family)?.slug
    if (!slug) return fonts
    // The entry goes before the folder, so a deletion that fails leaves unused files and not a
    // listed font that cannot be served.
    const rest = await listIn(dataFolder).update((stored) => stored.filter((font) => font.family !== family))
    // An older list may give two families one folder.
    if (!rest.some((font) => font.slug === slug))
      await rm(fontsPath(dataFolder, slug), { recursive: true, force: true })
    return rest
  })
}

/** Serves `book-font://font/{slug}/{file}`. Every page that sets a book's text needs it. */
export function userFontHandler(dataFolder: string): SchemeHandler {
  return async (address) => {
    // Only the first two segments count, and a missing one becomes an empty string. Percent
    // escapes stay as they are.
    const [slug = '', file = ''] = new URL(address).pathname.replace(/^\/+/, '').split('/')
    // Both parts must match their patterns before they are joined to a disk path. The captured
    // extension then picks the media type.
    const extension = FONT_SLUG.test(slug) && FONT_FILE_NAME.exec(file)?.[1]
    if (!extension) return { status: 404 }
    return readPlainFile(fontsPath(dataFolder, slug, file)).then(
      (body) => ({ status: 200, type: TYPES[extension], body }),
      () => ({ status: 404 }),
    )
  }
}
