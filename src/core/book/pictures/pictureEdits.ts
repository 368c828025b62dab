// An edit never changes a picture. It is a new copy beside it, with a recipe that leads back to the unedited one.

import { lstat, readFile, rm, stat } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { folderOf, inFolder } from '../../../shared/book/folders'
import {
  hasPictureName,
  type PictureForEditing,
  type PictureHome,
  type PictureRecipe,
} from '../../../shared/book/pictures/pictures'
import type { ProjectRecord } from '../../../shared/book/project'
import { refuse } from '../../../shared/errors'
import { asRecord, isRecord } from '../../../shared/values'
import { freeName, namesIn } from '../../files/freeName'
import { isInnerPath, realPathInside } from '../../files/insideFolder'
import { createAtomic, writeAtomic } from '../../files/writeAtomic'
import { assertBookIsThere, makeBookFolder } from '../bookPaths'
import { inBookTurn } from '../bookTurn'

export const RECIPE_MAX = 5 * 1024
const MAX_READ_BYTES = 60 * 1024 * 1024
const MAX_SAVED_BYTES = 80 * 1024 * 1024
const LEAST_SAVED_BYTES = 8

const EDITABLE: Record<string, PictureForEditing['type']> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
}

function extensionOf(path: string): string {
  return posix.extname(path).toLowerCase()
}

function withExtension(path: string, extension: string): string {
  return path.slice(0, path.length - extensionOf(path).length) + extension
}

function fromBookFolder({ folders }: ProjectRecord, src: string, home: PictureHome): string {
  return home === 'cover' ? src : inFolder(home === 'page' ? folders.chapters : folders.illustrations, src)
}

/** The absolute path of a picture that a page names. */
async function pagePicturePath(project: ProjectRecord, src: string, home: PictureHome = 'page'): Promise<string> {
  const isAtHome = isInnerPath(src) && (home !== 'cover' || src.startsWith(`${project.folders.cover}/`))
  const path =
    isAtHome && hasPictureName(src) && (await realPathInside(project.folder, fromBookFolder(project, src, home)))
  return path || refuse('That picture is not one of this book’s.')
}

/** The file that says how an edited picture was made. */
export function recipePath(picture: string): string {
  return withExtension(picture, '.edit.json')
}

/** A malformed recipe, or one whose original is gone, is ignored. */
async function readRecipe(project: ProjectRecord, src: string, home: PictureHome): Promise<PictureRecipe | undefined> {
  const path = recipePath(await pagePicturePath(project, src, home))
  try {
    const entry = await lstat(path)
    if (!entry.isFile() || entry.size > RECIPE_MAX) return undefined
    const { from, edit } = asRecord(JSON.parse(await readFile(path, 'utf8')))
    if (typeof from !== 'string' || !isRecord(edit)) return undefined
    return (await stat(await pagePicturePath(project, from, home))).isFile() ? { from, edit } : undefined
  } catch {
    return undefined
  }
}

export async function readPagePicture(
  project: ProjectRecord,
  src: string,
  home: PictureHome = 'page',
): Promise<PictureForEditing> {
  const recipe = await readRecipe(project, src, home)
  const unedited = recipe?.from ?? src
  const type =
    EDITABLE[extensionOf(unedited)] ??
    refuse('Only a photo (JPEG, PNG or WebP) can be edited here; a drawing (SVG) or an animation (GIF) stays as it is.')
  const path = await pagePicturePath(project, unedited, home)
  if ((await stat(path)).size > MAX_READ_BYTES) refuse('That picture is too large to edit here.')
  return { type, ...recipe }
}

async function editedName(folder: string, unedited: string, extension: string): Promise<string> {
  const stem = posix.parse(unedited).name.replace(/-edited(-\d+)?$/, '')
  // A PNG and a JPEG with one stem would share a recipe file, so the stem must be free for both.
  const taken = (await namesIn(folder)).map((name) => (hasPictureName(name) ? withExtension(name, extension) : name))
  return freeName(taken, `${stem}-edited`, extension, '-')
}

/** Returns the copy's path in the same home. An edit of a copy is another copy of the unedited picture. */
export async function savePagePicture(
  project: ProjectRecord,
  src: string,
  bytes: Uint8Array,
  kind: 'png' | 'jpg',
  home: PictureHome = 'page',
  edit?: unknown,
): Promise<string> {
  await assertBookIsThere(project.folder)
  const from = (await readRecipe(project, src, home))?.from ?? src
  if (!(bytes instanceof Uint8Array) || bytes.length < LEAST_SAVED_BYTES || bytes.length > MAX_SAVED_BYTES)
    refuse('The edited picture could not be saved.')
  const recipe = JSON.stringify({ from, edit })

  return inBookTurn(project.folder, async () => {
    const folder = await makeBookFolder(project.folder, folderOf(fromBookFolder(project, from, home)))
    const name = await editedName(folder, from, `.${kind}`)
    const path = join(folder, name)
    // A deleted copy may have left a stale recipe under this name.
    await rm(recipePath(path), { force: true })
    await createAtomic(path, bytes)
    if (isRecord(edit) && Buffer.byteLength(recipe) <= RECIPE_MAX) await writeAtomic(recipePath(path), recipe)
    return inFolder(folderOf(from), name)
  })
}
