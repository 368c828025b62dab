/** The steps in which a picture on a page is sized, in per cent of the text's width. */
export const PICTURE_SIZES = [
  { id: 'mark', label: 'Scene break', percent: 20 },
  { id: 'small', label: 'Small', percent: 40 },
  { id: 'medium', label: 'Medium', percent: 60 },
  { id: 'large', label: 'Large', percent: 80 },
  { id: 'full', label: 'Full width', percent: 100 },
  { id: 'page', label: 'Fill the page', percent: 100 },
] as const

export type PictureSize = (typeof PICTURE_SIZES)[number]

export function pictureSizeOf(id: unknown): PictureSize | undefined {
  return PICTURE_SIZES.find((size) => size.id === id)
}

/** Filling the page is for picture books, and for a picture that does so already. */
export function offeredPictureSizes(pictureBooks: boolean, current: unknown): PictureSize[] {
  return PICTURE_SIZES.filter(({ id }) => id !== 'page' || pictureBooks || id === current)
}
