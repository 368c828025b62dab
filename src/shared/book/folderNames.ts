// What the name of a folder says about it, for books that were not made by us.

import { spacedName } from './names'

export const NOT_CHAPTER_DIRS =
  /^(journal|notes|production[ _-]?notes|illustrations|images|cover|publish|node_modules)$/i
export const NOT_EXTRA_DIRS = /^(images|publish|node_modules)$/i

/** How authors name the folders that stand beside the chapters. */
export const SIDE_FOLDER_NAMES = {
  journal: /^journal$/i,
  notes: /^production[ _-]?notes$/i,
  illustrations: /^illustrations$/i,
  cover: /^cover$/i,
}

const NUMBERED = /^\d{1,3}($|[ _.-])/
const NAMED_PART = /^part[ _-]?(\d{1,3}|[ivxlc]{1,7}|one|two|three|four|five|six|seven|eight|nine|ten)\b/i
const FRONT_FOLDER = /(^|[ _-])(front[ _-]?matter|preliminary|preliminaries|prelims)$/i

export function looksLikePart(name: string): boolean {
  return NUMBERED.test(name) || NAMED_PART.test(name)
}

export function isFrontFolder(name: string): boolean {
  return FRONT_FOLDER.test(name) || FRONT_FOLDER.test(name.replace(/^\d{1,3}[ _.-]*/, ''))
}

export function partTitle(name: string): string {
  const spaced = spacedName(name)
  return spaced.replace(/^\d{1,3}(?!\d)[ .-]*/, '') || spaced
}

/** A folder with such a name is called after the folder that holds it. */
export function saysNoTitle(name: string): boolean {
  return /^(manuscript|book|draft|chapters)$/i.test(name)
}

const VAGUE_FOLDER_NAMES =
  /^(manuscripts?|drafts?|chapters|(e-?)?books?|texts?|files|(my )?documents|downloads?|desktop|folder|imports?|te?mp|new folder(\s*(\d+|\(\d+\)))?|untitled( folder)?(\s*\d+)?)$/i

/** Such a name is never offered as a book's title. */
export function isVagueFolderName(name: string): boolean {
  return VAGUE_FOLDER_NAMES.test(name.trim())
}
