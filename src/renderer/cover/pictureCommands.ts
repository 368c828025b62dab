// The commands that bring pictures onto the cover, change them, or put a finished cover in its place.

import { bookFileUrl, encodePath } from '../../shared/book/pictures/assetUrl'
import type { ImageLayer } from '../../shared/cover/design'
import { geometryOf, type WrapGeometry } from '../../shared/cover/geometry'
import {
  backPhotoOf,
  type CoverPicture,
  echoOnBack,
  frontPictureOf,
  photoLayerOf,
  withoutEcho,
} from '../../shared/cover/photos'
import { coverSizeLines, isPdf, spreadFigures, spreadFor, uploadPictureOf } from '../../shared/cover/printedCover'
import { errorText, refuse } from '../../shared/errors'
import { madeCoverPart } from '../../shared/exportName'
import type { Pixels } from '../../shared/print/survey'
import { pictureSize } from '../editor/pictureAddresses'
import { EditPictureDialog } from '../pictures/EditPictureDialog'
import { pictureEditChanges } from '../pictures/pictureEdit'
import { loadForEditing, saveEditedCopy } from '../pictures/pictureFiles'
import { type Designer, type DesignerState, printedDesign, selectedLayer, sizeOf, viewOf } from './designer'
import { addLayer, type PhotoSide, pictureBox, type Side, withPhoto } from './edits'
import { pdfPageAsCoverPicture, readOrDiscard } from './pdfPicture'
import { isDrawing, softPhotoWarning } from './sharpness'

/** A photo within this share of the wrap's shape counts as made for it. */
const SAME_SHAPE = 0.03

type Measured = CoverPicture & Pixels

export function notePixelWidth(designer: Designer, file: string, width: number): void {
  const { pixelWidths } = designer.state
  if (!isDrawing(file) && pixelWidths[file] !== width) designer.set({ pixelWidths: { ...pixelWidths, [file]: width } })
}

async function measure(designer: Designer, file: string): Promise<Measured> {
  const { width, height } = (await pictureSize(bookFileUrl(file))) ?? refuse('That picture could not be read.')
  notePixelWidth(designer, file, width)
  return { file, ratio: height / width, width, height }
}

/** The book's cover image, when it is a picture of the author's own. */
export function bookPictureFile({ meta: { cover } }: DesignerState): string | undefined {
  return cover && !madeCoverPart(cover) && !isPdf(cover) ? cover : undefined
}

/** The picture for a new layout: the design's front photo, or else the book's own. */
export async function layoutPicture(designer: Designer): Promise<CoverPicture | undefined> {
  const { design } = designer.state
  const file = bookPictureFile(designer.state)
  const picture = (design && photoLayerOf(design)) || (file && (await measure(designer, file).catch(() => {})))
  return picture ? { file: picture.file, ratio: picture.ratio } : undefined
}

function wrapOf(state: DesignerState): WrapGeometry {
  return geometryOf(sizeOf(state), state.design ?? spreadFor({ pages: state.pageCount }), 'wrap')
}

function drawPdf(designer: Designer, file: string): Promise<string> {
  return pdfPageAsCoverPicture(designer.root().api, designer.api, file, wrapOf(designer.state).width)
}

function measureImport(designer: Designer, file: string): Promise<Measured> {
  const read = async () => measure(designer, isPdf(file) ? await drawPdf(designer, file) : file)
  return readOrDiscard(designer.api, file, read())
}

/** Runs a task that asks for a picture and hands it to `place`. */
async function withChosenPicture(designer: Designer, task: string, place: (picture: Measured) => unknown) {
  if (designer.stoppedByLock()) return
  await designer.runTask(task, async () => {
    const file = await designer.api.importImage('cover')
    if (file) await place(await measureImport(designer, file))
  })
}

export function choosePhoto(designer: Designer, side: PhotoSide): Promise<void> {
  return withChosenPicture(designer, 'photo', async (picture) => {
    const { design, id } = withPhoto(designer.design, side, picture)
    if (!designer.commit(design)) return
    const { state } = designer
    designer.select(id)
    designer.set({
      photoSide: side,
      view: side === 'front' ? state.view : 'wrap',
      problem: softPhotoWarning(picture, side, wrapOf(state)),
    })
    if (side === 'whole') designer.say('photo', wholePhotoNote(state, picture))
    if (side !== 'back') await makeMissingCoverImage(designer)
  })
}

/** From the front and not the bare photo, which has no title. */
async function makeMissingCoverImage(designer: Designer): Promise<void> {
  if (designer.state.meta.cover) return
  await designer.flush()
  await designer.updateDetails({ cover: (await designer.api.coverImage()).cover })
}

function wholePhotoNote(state: DesignerState, { ratio }: CoverPicture): string {
  const note =
    'The picture lies across the back, spine and front as one background, behind everything else: words, lines and other pictures go over it.'
  const figures = spreadFigures(sizeOf(state), spreadFor(state.design))
  const excess = figures.height / ratio / figures.width - 1
  if (Math.abs(excess) <= SAME_SHAPE) return note
  return `${note} It is not quite the cover's shape (${coverSizeLines(figures)[0]}), so a little of it is trimmed at the ${excess > 0 ? 'sides' : 'top and bottom'}: Cover Template…, the ruler beside Whole cover, gives the exact size to make it at.`
}

/** Where a new picture or line goes. */
export function sideInUse(state: DesignerState): Side {
  return viewOf(state) === 'wrap' && selectedLayer(state)?.panel === 'back' ? 'back' : 'front'
}

export function addPictureBox(designer: Designer): Promise<void> {
  return withChosenPicture(designer, 'picture', (picture) => {
    const layer = pictureBox(picture, sideInUse(designer.state), sizeOf(designer.state))
    if (designer.commit(addLayer(designer.design, layer))) designer.select(layer.id)
  })
}

/** With `recentre` the new picture does not inherit the old one's place in its frame. */
export function replacePicture(designer: Designer, id: string, recentre: boolean): Promise<void> {
  return withChosenPicture(designer, 'picture', async ({ file, ratio }) => {
    designer.updateLayer(id, { file, ratio, ...(recentre && { focusX: undefined, focusY: undefined }) })
    if (photoLayerOf(designer.design)?.id === id) await makeMissingCoverImage(designer)
  })
}

/** `gray` only flips black and white, without the dialog. */
export async function editPicture(designer: Designer, layer: ImageLayer, how: 'dialog' | 'gray'): Promise<void> {
  if (designer.stoppedByLock()) return
  await designer.runTask('picture', async () => {
    const { api, ask } = designer.root()
    const source = await loadForEditing(api, encodePath(layer.file), 'cover')
    const { picture, edit: startingEdit } = source
    const { pageSetup } = designer.state.project
    const edit =
      how === 'gray'
        ? { ...startingEdit, gray: !startingEdit.gray }
        : await ask(EditPictureDialog, { picture, startingEdit, pageSetup, how: { ownPage: true } })
    if (!edit) return
    const file = pictureEditChanges(edit) ? await saveEditedCopy(designer.api, source, edit) : source.path
    designer.updateLayer(layer.id, { file, ratio: (await measure(designer, file)).ratio })
  })
}

export function setEcho(designer: Designer, on: boolean): void {
  const { design } = designer
  designer.set({ notice: null })
  if (!designer.update({ layers: (on ? echoOnBack : withoutEcho)(design.layers) }) || !on) return
  const hidden = backPhotoOf(design)
    ? ' The picture that was across the back is turned off in Layers; remove it there if it is not wanted.'
    : ''
  designer.set({ view: 'wrap' })
  designer.say(
    'echo',
    frontPictureOf(design)
      ? `The front photo is echoed across the top of the back, softened, with the back’s color fading over it.${hidden}`
      : 'The echo is in place, but the front has no photo yet to echo: add one above and the back follows.',
  )
}

function reloadUpload(designer: Designer): void {
  designer.set({ uploadTick: designer.state.uploadTick + 1 })
}

export function uploadCover(designer: Designer): Promise<void> {
  return designer.runTask('upload', async () => {
    const file = await designer.api.importCoverFile()
    if (!file) return
    await measureImport(designer, file)
    const { pages, paper } = printedDesign(designer.state)
    reloadUpload(designer)
    await designer.updateDetails({ printCover: file, printCoverFor: { pages, paper } })
  })
}

/** The canvas and the exports show a PDF by its picture, which may never have been drawn or have been deleted. */
export async function drawUploadIfMissing(designer: Designer): Promise<void> {
  const file = designer.state.meta.printCover
  if (!isPdf(file)) return
  if (await measure(designer, uploadPictureOf(file)).catch(() => false)) return
  try {
    await drawPdf(designer, file)
    reloadUpload(designer)
  } catch (failure) {
    designer.set({ problem: errorText(failure) })
  }
}
