// The author's own cover templates. Their records are in the account's settings.

import { loadDesign } from '../../core/cover/coverFile'
import {
  placeInBook,
  readBookPictures,
  readLookPictures,
  removeLookPictures,
  storeLookPictures,
} from '../../core/cover/lookPictures'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { type ProjectRecord, titleOf } from '../../shared/book/project'
import { turnedFromBarcode } from '../../shared/cover/barcode'
import { cleanDesign } from '../../shared/cover/cleanDesign'
import { isBookPath } from '../../shared/cover/cleanLayer'
import { withLettersFor } from '../../shared/cover/coverLanguage'
import type { CoverDesign } from '../../shared/cover/design'
import { lookName, seriesLookKey } from '../../shared/cover/lookName'
import type { CoverPicture } from '../../shared/cover/photos'
import {
  fromLook,
  type LookEntry,
  lookFiles,
  lookOf,
  MAX_SERIES_LOOKS,
  type SeriesLook,
  withFilesMoved,
} from '../../shared/cover/seriesLooks'
import { refuse } from '../../shared/errors'
import type { Settings } from '../../shared/settings/settings'
import { asRecord, compact } from '../../shared/values'
import type { Host } from '../host'
import { lastPageCount } from '../print/pageCount'

export const LOOK_GONE = 'That cover template is no longer saved.'

/**
 * Keyed by what seriesLookKey makes of a name, so names that give the same key share one entry.
 */
type Looks = Map<string, SeriesLook>

/** A map, since a look may be called "constructor". */
function looksIn({ seriesLooks = {} }: Settings): Looks {
  return new Map(Object.entries(seriesLooks))
}

/** `change` runs inside the settings' write queue. Returns what it returned. */
async function changeLooks<T>({ settings }: Host, change: (looks: Looks) => T): Promise<T> {
  let result: T | undefined
  await settings.update((stored) => {
    const looks = looksIn(stored)
    result = change(looks)
    const seriesLooks = Object.fromEntries(looks)
    // Unchanged looks give an empty patch. The comparison is by text, so the order of keys counts
    // as well: a look that is deleted and set again moves to the end, and that is a change.
    return JSON.stringify(seriesLooks) === JSON.stringify(stored.seriesLooks ?? {}) ? {} : { seriesLooks }
  })
  return result as T
}

export async function findLook({ settings }: Host, name: unknown): Promise<SeriesLook | null> {
  return looksIn(await settings.get()).get(seriesLookKey(name)) ?? null
}

export async function listLooks({ settings }: Host): Promise<LookEntry[]> {
  return [...looksIn(await settings.get())]
    .map(([key, { name, from, at, forSeries }]) => compact({ key, name, from, at, forSeries }))
    .sort((a, b) => a.name.localeCompare(b.name))
}

/** Writes a look whose pictures were just stored. They are removed again when `change` refuses it. */
async function withNewFolder<T>(host: Host, folder: string, change: (looks: Looks) => T): Promise<T> {
  let accepted = false
  try {
    return await changeLooks(host, (looks) => {
      const result = change(looks)
      // Even if the file can't be written now: the settings keep the change, and store it with the next.
      accepted = true
      return result
    })
  } finally {
    if (!accepted) await removeLookPictures(host.env.dataFolder, { folder })
  }
}

/**
 * The pictures are stored first, in a new folder, then the record is swapped inside the write
 * queue, and the replaced look's pictures go last. A step that fails before the swap therefore
 * leaves an earlier look of this name with its record and its pictures.
 */
export async function saveLook(
  host: Host,
  project: ProjectRecord,
  name: unknown,
  value: unknown,
  forSeries: unknown,
): Promise<SeriesLook> {
  const { dataFolder } = host.env
  const key = seriesLookKey(name)
  const cover = cleanDesign(value)
  if (!key || !cover) refuse('Give the look a name first.')
  const design = lookOf(cover)
  const pictures = await readBookPictures(project.folder, lookFiles(design))
  const { folder, places } = await storeLookPictures(dataFolder, pictures, project.folders.cover)
  const look: SeriesLook = compact({
    design: withFilesMoved(design, places),
    name: lookName(name),
    from: titleOf(project),
    at: Date.now(),
    forSeries: typeof forSeries === 'string' ? lookName(forSeries) : undefined,
    folder,
  })
  const replaced = await withNewFolder(host, folder, (looks) => {
    const before = looks.get(key)
    // Counted inside the queue, so that two saves at once can't both take the last place. Only a
    // new key counts: with 200 looks, saving over "7" passes and a new "More" is refused.
    if (!before && looks.size >= MAX_SERIES_LOOKS)
      refuse(
        `There are ${MAX_SERIES_LOOKS} cover templates already, which is the most. Remove one, then save this again.`,
      )
    looks.set(key, look)
    return before
  })
  await removeLookPictures(dataFolder, replaced)
  return look
}

/** A design for the book, with the look's pictures copied into it. `current` is the design on the screen. */
export async function layLook(
  { env }: Host,
  project: ProjectRecord,
  [key, look]: [string, SeriesLook],
  picture: unknown,
  current: CoverDesign | null,
): Promise<CoverDesign> {
  // Copied before the design is laid, because `places` says where each picture landed in the book
  // and the layers must name those files.
  const places = await placeInBook(project, await readLookPictures(env.dataFolder, key, look))
  // What sizes the cover comes from the design on the screen, else from the saved one, else from
  // the last page count. A book with none of these gets 200 pages on white paper.
  const spec = current ??
    (await loadDesign(project)) ?? { pages: (await lastPageCount(project.folder)) ?? 200, paper: 'white' }
  const laid = cleanDesign(fromLook(withFilesMoved(look.design, places), spec, photoOf(picture), current))
  if (!laid) return refuse(LOOK_GONE)
  const design = withLettersFor(laid, project.meta.language)
  // A look is laid out bound on the left.
  return design.bound === 'right' ? turnedFromBarcode(design, project.pageSetup.size, project.meta) : design
}

/**
 * The value arrives unchecked. Without a path inside the book there is no picture; a ratio that is
 * zero, negative or not a number becomes 1, while "1.5" becomes 1.5.
 */
function photoOf(picture: unknown): CoverPicture | undefined {
  const { file, ratio } = asRecord(picture)
  return isBookPath(file) ? { file, ratio: Number(ratio) > 0 ? Number(ratio) : 1 } : undefined
}

/**
 * The record goes before its pictures, so no saved look names a folder that was already removed.
 * An unknown name changes nothing in the settings.
 */
export async function removeLook(host: Host, name: unknown): Promise<void> {
  const key = seriesLookKey(name)
  const removed = await changeLooks(host, (looks) => {
    const look = looks.get(key)
    looks.delete(key)
    return look
  })
  await removeLookPictures(host.env.dataFolder, removed)
}

export async function renameLook(host: Host, from: unknown, to: unknown): Promise<void> {
  const [was, now, name] = [seriesLookKey(from), seriesLookKey(to), lookName(to)]
  // An empty new name, or an old one that isn't saved, ends here without an error.
  const found = now && (await findLook(host, from))
  if (!found) return
  const rename = (own?: Pick<SeriesLook, 'design' | 'folder'>) => (looks: Looks) => {
    // Read again inside the queue, since the look may have been removed or changed after findLook.
    const look = looks.get(was) ?? refuse(LOOK_GONE)
    if (was !== now && looks.has(now)) refuse(`A template is already called “${name}”. Choose another name.`)
    looks.delete(was)
    // `own` comes after `look` so that the copied folder and design win. A look without a series
    // keeps its old name as one, so it still belongs to the series it was named after.
    looks.set(now, { ...look, ...own, name, forSeries: look.forSeries ?? look.name })
  }
  // The pictures can stay where they are if the look has its own folder, or if its key stays the
  // same, as when only the capitals change.
  if (found.folder || was === now) return changeLooks(host, rename())
  // An older look finds its pictures by its key, so it needs copies of its own before the key changes.
  const pictures = await readLookPictures(host.env.dataFolder, was, found)
  const { folder, places } = await storeLookPictures(host.env.dataFolder, pictures, NEW_BOOK_FOLDERS.cover)
  return withNewFolder(host, folder, rename({ folder, design: withFilesMoved(found.design, places) }))
}

export function suggestLook(host: Host, name: unknown, series: unknown): Promise<void> {
  const key = seriesLookKey(name)
  return changeLooks(host, (looks) => {
    // Setting a key that exists keeps its place in the map, and the other fields stay as they
    // were.
    looks.set(key, { ...(looks.get(key) ?? refuse(LOOK_GONE)), forSeries: lookName(series) })
  })
}

/** Returns how many looks followed the series to its new name. */
export async function retagSeries(host: Host, from: unknown, to: unknown): Promise<number> {
  const [was, forSeries] = [seriesLookKey(from), lookName(to)]
  if (!was || !forSeries) return 0
  return changeLooks(host, (looks) => {
    // A look without a series counts as made for the series of its own name. Keys are compared, so
    // "the sea?" finds a look for "The Sea?".
    const following = [...looks].filter(([, look]) => seriesLookKey(look.forSeries ?? look.name) === was)
    for (const [key, look] of following) looks.set(key, { ...look, forSeries })
    return following.length
  })
}
