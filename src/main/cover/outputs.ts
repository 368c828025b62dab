// A book's cover as the eBook's picture, the printer's PDF and an order's preview, all in memory. A finished cover
// that the author uploaded takes the design's place; the design then only gives the wrap's size.

import { loadDesign } from '../../core/cover/coverFile'
import { inCoverFolder } from '../../core/cover/uploadedCover'
import { exists } from '../../core/files/exists'
import { readPlainFile } from '../../core/files/readPlainFile'
import type { Size } from '../../desktop/port'
import { isSpiral } from '../../shared/book/paper/bindings'
import { pictureKindOf } from '../../shared/book/pictures/pictureKind'
import type { ProjectRecord } from '../../shared/book/project'
import { boundByLanguage } from '../../shared/cover/boundSide'
import { withoutRefusedSpineWords, wrapNotes } from '../../shared/cover/checks'
import type { CoverDesign } from '../../shared/cover/design'
import { type CoverSpec, geometryOf } from '../../shared/cover/geometry'
import { isPdf, spreadFigures, spreadFor, uploadPictureOf } from '../../shared/cover/printedCover'
import { designSheet, type Sheet, uploadedSheet } from '../../shared/cover/sheet'
import { refuse } from '../../shared/errors'
import type { PlacedImage } from '../../shared/orders/findings'
import { isWhole } from '../../shared/values'
import type { Renderer } from '../print/hiddenPage'
import { lastPageCount } from '../print/pageCount'
import { picturePath, sheetJpeg, sheetPdf } from './render'

const EBOOK_HEIGHT = 3000
const EBOOK_QUALITY = 92
const PREVIEW_WIDTH = 1600
const PREVIEW_QUALITY = 86

export const NO_COVER = 'Start a cover first.'

/** Null when the book has neither a design nor an uploaded cover. */
export async function designForPrint(project: ProjectRecord): Promise<CoverDesign | null> {
  const { printCover, printCoverFor, language } = project.meta
  const design = await loadDesign(project)
  if (design || !printCover) return design
  const { pages, paper } = spreadFor(printCoverFor ?? { paper: 'white' }, await lastPageCount(project.folder))
  return boundByLanguage({ version: 1, background: '#ffffff', paper, pages, layers: [] }, language)
}

/** `spec` changes what sizes the wrap. */
async function designFor(project: ProjectRecord, spec: Partial<CoverSpec>): Promise<CoverDesign> {
  const design = (await designForPrint(project)) ?? refuse(NO_COVER)
  const sized = { ...design, ...spec, pages: isWhole(spec.pages, 1) ? spec.pages : design.pages }
  // Ordered copies are printed as they are sent. An exported file is the author's own to mend.
  return spec.target === 'copies-paperback' ? withoutRefusedSpineWords(sized) : sized
}

async function uploadedPicture(host: Renderer, project: ProjectRecord): Promise<{ bytes: Buffer; size: Size }> {
  const { printCover } = project.meta
  const file = uploadPictureOf(printCover)
  const path =
    (await inCoverFolder(project, file)) ??
    refuse("The uploaded cover is not in this book's Cover folder: upload it again from Cover > Upload.")
  const bytes = (await exists(path)) && (await readPlainFile(await picturePath(project.folder, file)))
  const size = bytes && (await host.shell.pictures.size(bytes))
  if (size) return { bytes, size }
  return refuse(
    file === printCover
      ? 'The uploaded cover could not be read as a picture. Upload it again.'
      : 'The uploaded cover PDF has not been read yet: open Cover > Upload once (it is read there), then try again.',
  )
}

/** Cut where the upload has its front: at the spine that it was made for. */
async function uploadedFront(host: Renderer, project: ProjectRecord, design: CoverDesign): Promise<Uint8Array> {
  const { bytes, size } = await uploadedPicture(host, project)
  const wrap = geometryOf(project.pageSetup.size, { ...design, ...project.meta.printCoverFor }, 'wrap')
  const across = (inches: number) => Math.round((inches / wrap.width) * size.width)
  const down = (inches: number) => Math.round((inches / wrap.height) * size.height)
  const { x, y, w, h } = wrap.panels.front
  const crop = { x: across(x), y: down(y), width: across(w), height: down(h) }
  if (crop.width < 10 || crop.height < 10) refuse('The uploaded cover is too small to take its front from.')
  const width = Math.round((EBOOK_HEIGHT * crop.width) / crop.height)
  return host.shell.pictures.toJpeg(bytes, { crop, size: { width, height: EBOOK_HEIGHT }, quality: EBOOK_QUALITY })
}

export function frontJpeg(host: Renderer, project: ProjectRecord, design: CoverDesign): Promise<Uint8Array> {
  const { meta, pageSetup } = project
  if (meta.printCover) return uploadedFront(host, project, design)
  const sheet = designSheet(design, meta, pageSetup.size, 'front')
  return sheetJpeg(host, project, sheet, { height: EBOOK_HEIGHT }, EBOOK_QUALITY)
}

async function wrapSheet(host: Renderer, project: ProjectRecord, design: CoverDesign): Promise<Sheet> {
  const { meta, pageSetup } = project
  if (!meta.printCover) return designSheet(design, meta, pageSetup.size, 'wrap')
  await uploadedPicture(host, project)
  return uploadedSheet(design, meta.printCover, pageSetup.size)
}

/** `design` is the design as it was printed. */
export async function coverPdf(
  host: Renderer,
  project: ProjectRecord,
  spec: Partial<CoverSpec>,
): Promise<{ pdf: Uint8Array; notes: string[]; design: CoverDesign }> {
  const design = await designFor(project, spec)
  if (isSpiral(project.pageSetup))
    refuse('A spiral-bound book has no wrap-around cover: its covers are printed as sheets with the pages.')
  const pdf = await sheetPdf(host, project, await wrapSheet(host, project, design))
  return { pdf, notes: wrapNotes(design, project.meta, project.pageSetup.size), design }
}

/**
 * The wrap's pictures with the pixels of their own files. Its PDF does not tell these of a picture under a filter, which
 * was drawn anew for print, however blurred it is. Without drawings and softened pictures, which print well at any size,
 * and an uploaded PDF, whose picture was made at the printer's sharpness.
 */
export async function wrapPictures(
  host: Renderer,
  project: ProjectRecord,
  spec: Partial<CoverSpec>,
): Promise<PlacedImage[]> {
  if (isPdf(project.meta.printCover)) return []
  const { blocks } = await wrapSheet(host, project, await designFor(project, spec))
  const placed = blocks.map(async ({ picture }): Promise<PlacedImage[]> => {
    if (!picture || picture.softened) return []
    const bytes = await readPlainFile(await picturePath(project.folder, picture.file))
    const size = pictureKindOf(bytes) !== 'svg' && (await host.shell.pictures.size(bytes))
    if (!size) return []
    const { x: left, y: top, w: inchesWide, h: inchesHigh } = picture.place
    return [{ pixelsWide: size.width, pixelsHigh: size.height, inchesWide, inchesHigh, left, top }]
  })
  return (await Promise.all(placed)).flat()
}

/** The figures are in inches. */
export async function coverWrapJpeg(host: Renderer, project: ProjectRecord, spec: Partial<CoverSpec>) {
  const design = await designFor(project, spec)
  const sheet = await wrapSheet(host, project, design)
  const jpeg = await sheetJpeg(host, project, sheet, { width: PREVIEW_WIDTH }, PREVIEW_QUALITY)
  const { width, height, bleed, spine } = spreadFigures(project.pageSetup.size, design)
  return { jpeg, width, height, bleed, spine }
}
