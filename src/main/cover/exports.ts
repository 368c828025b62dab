// Names the cover's files, asks where they go and writes them.

import { dirname, isAbsolute, join } from 'node:path'
import { makeBookFolder, realPathInBook } from '../../core/book/bookPaths'
import { setBookMeta } from '../../core/book/settings/bookSettings'
import { loadDesign } from '../../core/cover/coverFile'
import { MAX_NAME_BYTES } from '../../core/files/fitName'
import { makeFolders } from '../../core/files/folders'
import { createNumbered, numberedPath } from '../../core/files/freeName'
import { readPlainFile } from '../../core/files/readPlainFile'
import { writeAtomic } from '../../core/files/writeAtomic'
import type { SaveDialog } from '../../desktop/port'
import { inFolder } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import type { CoverExport } from '../../shared/channels/cover'
import { boundFor } from '../../shared/cover/boundSide'
import { titleCheck } from '../../shared/cover/checks'
import type { CoverDesign } from '../../shared/cover/design'
import { type CoverSpec, targetOf } from '../../shared/cover/geometry'
import { coverNameParts, printerOf, spreadFor } from '../../shared/cover/printedCover'
import { lookFiles } from '../../shared/cover/seriesLooks'
import { templateParts, templateSheet } from '../../shared/cover/template'
import { refuse } from '../../shared/errors'
import { exportName, fileAuthor, madeCoverPart } from '../../shared/exportName'
import { PRINT_TARGETS } from '../../shared/print/targets'
import { cutToBytes, oneOf } from '../../shared/values'
import type { Host } from '../host'
import { lastPageCount } from '../print/pageCount'
import { coverPdf, designForPrint, frontJpeg, NO_COVER } from './outputs'
import { sheetPdf } from './render'

export interface Destination {
  /** One that the author chose. Without it, the book's cover folder. */
  folder?: string | null
  /** Shows a save dialog. */
  ask?: boolean
}

function nameOf({ meta }: ProjectRecord, ...parts: string[]): string {
  return exportName(meta.title, parts, new Date(), fileAuthor(meta))
}

function chosenFolder({ book }: Host, folder: unknown): string | undefined {
  if (typeof folder !== 'string' || !isAbsolute(folder)) return undefined
  return book.approved.has(folder) ? folder : refuse('Please choose that location again.')
}

function makeCoverFolder({ folder, folders }: ProjectRecord): Promise<string> {
  return makeBookFolder(folder, folders.cover)
}

async function makeOutputFolder(project: ProjectRecord, chosen?: string): Promise<string> {
  return chosen ? makeFolders(chosen).then(() => chosen) : makeCoverFolder(project)
}

function askWhere({ shell, window }: Host, dialog: SaveDialog): Promise<string | undefined> {
  return shell.showSaveDialog(dialog, window.get())
}

async function writeAt(path: string, content: Uint8Array): Promise<string> {
  await makeFolders(dirname(path))
  await writeAtomic(path, content)
  return path
}

/** With a `question`, a save dialog of that title asks first. Without one, no file is replaced. */
async function savePdf(host: Host, pdf: Uint8Array, folder: string, name: string, question?: string) {
  if (!question) return createNumbered(folder, name, '.pdf', pdf)
  const filters = [{ name: 'PDF', extensions: ['pdf'] }]
  const chosen = await askWhere(host, { title: question, path: await numberedPath(folder, name, '.pdf'), filters })
  return chosen && writeAt(chosen, pdf)
}

function jpegName(project: ProjectRecord, part: string): string {
  return `${cutToBytes(nameOf(project, part), MAX_NAME_BYTES - 4)}.jpg`
}

async function saveInBook(project: ProjectRecord, name: string, jpeg: Uint8Array) {
  const path = join(await makeCoverFolder(project), name)
  await writeAtomic(path, jpeg)
  return { path, cover: inFolder(project.folders.cover, name) }
}

async function makeEbookCover(host: Host, project: ProjectRecord, { folder, ask }: Destination) {
  const chosen = chosenFolder(host, folder)
  const jpeg = await frontJpeg(host, project, (await designForPrint(project)) ?? refuse(NO_COVER))
  const name = jpegName(project, 'ebook')
  const proposed = join(await makeOutputFolder(project, chosen), name)
  const filters = [{ name: 'JPEG image', extensions: ['jpg', 'jpeg'] }]
  const path = ask ? await askWhere(host, { title: 'Export the eBook cover', path: proposed, filters }) : proposed
  if (!path) return null
  // The book gets a copy in any case: it becomes its cover image.
  const own = await saveInBook(project, name, jpeg)
  if (path !== own.path) await writeAt(path, jpeg)
  return { path, cover: own.cover, notes: [] }
}

/** Null when the save dialog was cancelled. `spec` changes what sizes a printed cover. */
export async function makeCover(
  host: Host,
  project: ProjectRecord,
  kind: unknown,
  to: Destination,
  spec?: Partial<CoverSpec>,
): Promise<CoverExport | null> {
  if (kind === 'kindle') return makeEbookCover(host, project, to)
  const target = oneOf(PRINT_TARGETS, kind) ?? refuse('Unknown kind of cover')
  const chosen = chosenFolder(host, to.folder)
  const { pdf, notes, design } = await coverPdf(host, project, { ...spec, target })
  const { binding, printerName: printer = printerOf(design) } = targetOf(design)
  const name = nameOf(project, ...coverNameParts(design))
  const question = to.ask ? `Export the ${binding} cover for ${printer}` : undefined
  const path = await savePdf(host, pdf, await makeOutputFolder(project, chosen), name, question)
  return path ? { path, notes } : null
}

async function saveCoverImage(host: Host, project: ProjectRecord, design: CoverDesign, jpeg: Uint8Array) {
  const { folder, meta } = project
  const made = await saveInBook(project, jpegName(project, 'cover'), jpeg)
  // First of all, or after a crash the book might name a picture that is in the trash.
  await setBookMeta(folder, { ...meta, cover: made.cover }, ['cover'])
  // A theme starts from the book's cover image, so the earlier one may be a picture on this very cover. An exported eBook
  // cover is a file of the author's own.
  if (meta.cover !== made.cover && madeCoverPart(meta.cover) === 'cover' && !lookFiles(design).includes(meta.cover))
    await realPathInBook(folder, meta.cover)
      .then(() => host.shell.trash(join(folder, meta.cover)))
      .catch(() => {})
  return made
}

/** Makes the front the book's cover image. */
export async function makeCoverImage(host: Host, project: ProjectRecord): Promise<CoverExport & { cover: string }> {
  const design = (await loadDesign(project)) ?? refuse(NO_COVER)
  const made = await saveCoverImage(host, project, design, await frontJpeg(host, project, design))
  const noTitle = !project.meta.printCover && titleCheck(design, project.meta)
  return { ...made, notes: noTitle ? [noTitle] : [] }
}

/** The book's cover image. One that was made here follows the design, and a picture that the author chose stays. */
export async function currentCoverImage(host: Host, project: ProjectRecord): Promise<string> {
  const { folder, meta, house } = project
  const design = madeCoverPart(meta.cover) && (!house || house.held.cover) ? await loadDesign(project) : null
  if (!design) return meta.cover
  const [jpeg, stored] = await Promise.all([
    frontJpeg(host, project, design),
    realPathInBook(folder, meta.cover).then(readPlainFile, () => undefined),
  ])
  return stored?.equals(jpeg) ? meta.cover : (await saveCoverImage(host, project, design, jpeg)).cover
}

export async function makeCoverTemplate(
  host: Host,
  project: ProjectRecord,
  request: unknown,
  ask: boolean,
): Promise<CoverExport | null> {
  const { folder, meta, pageSetup } = project
  const spec = { bound: boundFor(meta.language), ...spreadFor(request, await lastPageCount(folder)) }
  const pdf = await sheetPdf(host, project, templateSheet(meta.title, pageSetup.size, spec))
  const name = nameOf(project, ...templateParts(spec))
  const path = await savePdf(
    host,
    pdf,
    await makeCoverFolder(project),
    name,
    ask ? 'Save the cover template' : undefined,
  )
  return path ? { path, notes: [] } : null
}
