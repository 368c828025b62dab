import { PICTURE_KINDS } from './pictureKind'

export const IMAGE_EXTS: readonly string[] = Object.values(PICTURE_KINDS).flatMap(({ extensions }) => extensions)

export function hasPictureName(path: string): boolean {
  return IMAGE_EXTS.some((extension) => path.toLowerCase().endsWith(extension))
}

/** The folder of the pictures on pages, inside the chapters folder. */
export const IMAGES_FOLDER = 'images'

/** Where a picture's path starts: at the chapters folder, the illustrations folder, or for a cover the book folder. */
export type PictureHome = 'page' | 'illustrations' | 'cover'

/** The folder that a picture is copied into. */
export type PictureTarget = 'images' | 'illustrations' | 'cover'

/** What links an edited copy to the picture it was made from. The settings are the picture editor's own affair. */
export interface PictureRecipe {
  from: string
  edit: Record<string, unknown>
}

/** With a recipe, the type is that of the unedited picture. The page loads the picture itself, by its address. */
export interface PictureForEditing extends Partial<PictureRecipe> {
  type: 'image/png' | 'image/jpeg' | 'image/webp'
}

export interface PictureCheck {
  /** How many illustrations the pages name. */
  total: number
  missing: string[]
  lookedIn: string
  /** The name of the folder above the book, when at least half of the missing ones lie there. */
  above: string | null
}
