// Draws a sheet in the hidden page `cover`, and prints or captures it. Nothing is written here.

import { stat } from 'node:fs/promises'
import { realPathInside } from '../../core/files/insideFolder'
import { readPlainFile } from '../../core/files/readPlainFile'
import { type HiddenPage, LARGEST_RESOURCE, type Size } from '../../desktop/port'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { pictureKindOf } from '../../shared/book/pictures/pictureKind'
import type { ProjectRecord } from '../../shared/book/project'
import { type CoverPage, coverHtml, type PhotoLimit, type Sheet } from '../../shared/cover/sheet'
import { refuse } from '../../shared/errors'
import { userFontFaces } from '../../shared/fonts/userFonts'
import { PHOTO_DPI } from '../../shared/print/sharpness'
import { titleOrUntitled } from '../../shared/publish/bookPackage'
import { withTime } from '../answerWithin'
import { userFonts } from '../fonts/userFonts'
import { jpegHead } from '../jpegHead'
import { logFailure } from '../logFailure'
import { finishPdf } from '../print/finish'
import { openHiddenPage, type Renderer } from '../print/hiddenPage'
import { assetHandler } from '../shell/assetScheme'

const RENDER_LIMIT = 120_000
/** Only a JPEG goes into a PDF as it is. A PNG of this size is a photo, and would be as large there. */
const LARGEST_LOSSLESS = 8_000_000

/** The real path of a picture that the page can be served. */
export async function picturePath(bookFolder: string, file: string): Promise<string> {
  // A path that cannot be resolved inside the folder becomes undefined, and so does a failed
  // `stat`. Both end in the same refusal as a path that is not a plain file.
  const path = await realPathInside(bookFolder, file).catch(() => undefined)
  const found = path ? await stat(path).catch(() => undefined) : undefined
  if (!path || !found?.isFile())
    refuse(`A picture on the cover is missing from the book folder: ${file}. Put it back, or remove it from the cover.`)
  if (found.size > LARGEST_RESOURCE)
    refuse(`A picture on the cover is over ${LARGEST_RESOURCE / 1e6} MB: ${file}. Use a smaller copy of it.`)
  return path
}

function needsUprightCopy(jpeg: Buffer): boolean {
  // A head that cannot be parsed counts as needing no copy. Whether the picture can be shown at
  // all is settled later, by `missingPictures` in `drawn`.
  try {
    return !!jpegHead(jpeg)?.needsCopy
  } catch {
    return false
  }
}

async function photoLimit(path: string, inches: number): Promise<PhotoLimit | null> {
  const bytes = await readPlainFile(path)
  const kind = pictureKindOf(bytes)
  // An SVG has no pixels to limit.
  if (kind === 'svg') return null
  // A JPEG is repacked when its head asks for it, whatever its size, and a WebP in any case. Other
  // kinds go by size: a PNG of 9,000,000 bytes is repacked, one of 8,000,000 is not.
  const repack = kind === 'jpeg' ? needsUprightCopy(bytes) : kind === 'webp' || bytes.length > LARGEST_LOSSLESS
  // Rounded up, so the limit does not fall below `PHOTO_DPI` at the placed width.
  return { pixels: Math.ceil(inches * PHOTO_DPI), repack }
}

/** The pictures come from this book's folder, whichever book is open by then. Without a `zoom` it is for print. */
async function drawn<T>(
  host: Renderer,
  { folder, meta }: ProjectRecord,
  sheet: Sheet,
  zoom: number | undefined,
  take: (page: HiddenPage) => Promise<T>,
): Promise<T> {
  // Holds one entry for each block with a picture, in block order. Blocks of picture, text,
  // picture give two entries, so the second belongs to the third block.
  const limits: (PhotoLimit | null)[] = []
  for (const { picture } of sheet.blocks) {
    if (!picture) continue
    const path = await picturePath(folder, picture.file)
    limits.push(zoom ? null : await photoLimit(path, picture.place.w))
  }
  // Opened after the pictures are checked, so a refusal above leaves no hidden page behind.
  const page = await openHiddenPage(
    host,
    'cover',
    assetHandler(() => folder),
  )

  async function draw(): Promise<T> {
    const fontCss = userFontFaces(await userFonts(host.env.dataFolder))
    const args: Parameters<CoverPage['loadCover']> = [
      titleOrUntitled(meta),
      coverHtml(sheet, zoom),
      fontCss,
      limits,
      sheet.blocks,
    ]
    // `take` runs after both checks on this answer. A sheet that lacks a picture or its fonts is
    // refused before it is printed or captured.
    const loaded = await page.call<Awaited<ReturnType<CoverPage['loadCover']>>>('loadCover', ...args)
    if (loaded.missingPictures.length)
      refuse(
        `A picture on the cover could not be read: ${loaded.missingPictures.join(', ')}. It may be damaged or too large: use another copy of it, or remove it from the cover.`,
      )
    if (loaded.fontsMissing)
      refuse(
        'Folvane could not find the fonts that come with it, so the cover was not made (it would print in other fonts). Install Folvane again, or tell us.',
      )
    return take(page)
  }

  try {
    return await withTime(RENDER_LIMIT, draw(), 'Drawing the cover took too long.')
  } finally {
    // Runs on success, failure and timeout alike. It is not awaited, and its own failure is
    // logged, so it cannot delay or replace the result.
    page.close().catch(logFailure)
  }
}

/** One page of exactly the sheet's size. */
export function sheetPdf(host: Renderer, project: ProjectRecord, sheet: Sheet): Promise<Uint8Array> {
  return drawn(host, project, sheet, undefined, async (page) => {
    const pdf = await page.printToPdf()
    // If this throws, the caller gets the error and no PDF.
    finishPdf(pdf, { pages: 1, sheet })
    return pdf
  })
}

/** `size` gives the pixels of one side. */
export function sheetJpeg(
  host: Renderer,
  project: ProjectRecord,
  sheet: Sheet,
  size: Pick<Size, 'width'> | Pick<Size, 'height'>,
  quality: number,
): Promise<Uint8Array> {
  // The given side sets the scale and the other follows. A sheet of 12 by 9 inches at a width of
  // 2400 has 200 pixels to the inch, so the height is 1800.
  const perInch = 'width' in size ? size.width / sheet.width : size.height / sheet.height
  const pixels = { width: Math.round(sheet.width * perInch), height: Math.round(sheet.height * perInch) }
  return drawn(host, project, sheet, perInch / PIXELS_PER_INCH, (page) => page.captureJpeg(pixels, quality))
}
