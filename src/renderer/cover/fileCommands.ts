// The commands that make the cover's files, and the checks that are shown beside them.
import { fileNameOf } from '../../shared/book/folders'
import { shelfOf } from '../../shared/book/shelves'
import { frontChecks, wrapNotes } from '../../shared/cover/checks'
import { type CoverSpec, geometryOf, targetOf } from '../../shared/cover/geometry'
import { type CoverKind, coverSizeSaid, printerOf, spreadFigures, spreadFor } from '../../shared/cover/printedCover'
import { refuse } from '../../shared/errors'
import { cleanTarget } from '../../shared/print/targets'
import {
  type Designer,
  type DesignerState,
  designOf,
  type Format,
  isLocked,
  isNotHeld,
  isSetAside,
  printedDesign,
  sizeOf,
} from './designer'
import { ebookSharpnessWarnings, printSharpnessWarnings } from './sharpness'

const isPublished = ({ project }: DesignerState) => shelfOf(project.shelf) === 'completed'

/** Follows the design's printer until the author picks one. */
export function formatOf(state: DesignerState): Format {
  // The choice is kept apart from the design, so looking at another format doesn't change the
  // design's target.
  return state.chosenFormat ?? targetOf(designOf(state)).binding
}

export function formatWarnings(state: DesignerState): string[] {
  const { meta, pixelWidths } = state
  const [design, size] = [printedDesign(state), sizeOf(state)]
  const isEbook = formatOf(state) === 'ebook'
  // A cover that is set aside gets no sharpness warnings: nothing at all for the eBook, and just
  // the notes on the wrap for print.
  if (isSetAside(state)) return isEbook ? [] : wrapNotes(design, meta, size)
  const warnings = isEbook
    ? [frontChecks(design, meta), ebookSharpnessWarnings(design, geometryOf(size, design, 'front'), pixelWidths)]
    : [wrapNotes(design, meta, size), printSharpnessWarnings(design, geometryOf(size, design, 'wrap'), pixelWidths)]
  // The checks return separate lists that can hold the same sentence, so each sentence is shown
  // once.
  return [...new Set(warnings.flat())]
}

export function countPages(designer: Designer): Promise<void> {
  return designer.runTask('count', async () => {
    // The job code is loaded when a count is asked for, not together with the designer.
    const { makePrintJob } = await import('../publish/jobs')
    const { job } = await makePrintJob(designer.root(), designer.state.project)
    const pages = await designer.root().api.countPages(job)
    // Written as a negation so that NaN is refused along with zero; `pages <= 0` would let NaN
    // through to `setPageCount`.
    if (!(pages > 0)) refuse('The pages could not be counted: open Proof Book to see why.')
    designer.setPageCount(pages)
  })
}

/** Without a design, for the known page count on cream paper. */
export function templateSpec(state: DesignerState): CoverSpec {
  return spreadFor(state.design ? printedDesign(state) : { pages: state.pageCount })
}

export function makeTemplateFile(designer: Designer): Promise<void> {
  return designer.runTask('template', async () => {
    // One spec serves both the file and the size in the message, so the two agree even if the
    // design changes while the save dialog is open.
    const spec = templateSpec(designer.state)
    const made = await designer.api.coverTemplate(spec, true)
    if (!made) return designer.say('template', 'No template made: no place was chosen.')
    const size = coverSizeSaid(spreadFigures(sizeOf(designer.state), spec))
    designer.say(
      'template',
      `The cover template is made: ${size}, with the trim, fold and safe lines and the barcode box. Lay it under your design, design over it, hide it, and export at the same size.`,
      made,
    )
  })
}

export async function createThumbnail(designer: Designer): Promise<void> {
  const says =
    'This book is published. The front as it is now becomes its cover image on the Dashboard, in Book Details and in the Kindle file.'
  // The question comes before the task starts, so a refusal leaves no trace. An unpublished book
  // is not asked about.
  if (isPublished(designer.state) && !(await designer.ask('Make a new thumbnail?', says, 'Make It'))) return
  await designer.runTask('image', async () => {
    // `coverImage` is given no design, so edits that are still waiting have to be flushed first or
    // the picture could miss them. The details are updated only once the image is made.
    await designer.flush()
    const made = await designer.api.coverImage()
    await designer.updateDetails({ cover: made.cover })
    const notes = made.notes.length ? ` (${made.notes.join(' ')})` : ''
    designer.set({ mode: 'design' })
    designer.say(
      'files',
      `The thumbnail is made from the front: ${fileNameOf(made.cover)} in the Cover folder, and now the book’s cover image on the Dashboard and in Book Details.${notes}`,
      made,
    )
  })
}

/** With `askWhere` a save dialog comes first. */
export async function exportCover(designer: Designer, kind: CoverKind, askWhere: boolean): Promise<void> {
  const image = kind === 'kindle' ? ' The new eBook cover also becomes the book’s cover image.' : ''
  const says = `This book is published. New cover files are made beside the ones made before, which are kept.${image}`
  if (isPublished(designer.state) && !(await designer.ask('Make the files again?', says, 'Make Them'))) return
  await designer.runTask(kind, async () => {
    const locked = isLocked(designer.state)
    // A print export makes its kind the design's target, so the flush below must follow it. An
    // eBook export never touches the target, and neither does an export of a locked cover. The
    // stored target is cleaned before it is compared, so a mere difference in how it is written
    // causes no update.
    if (kind !== 'kindle' && !locked && kind !== cleanTarget(designer.design.target)) designer.update({ target: kind })
    await designer.flush()
    // Only the kind, the folder and `askWhere` are passed, not the design, which is why the flush
    // comes first. An empty answer means that the author closed the save dialog.
    const made = await designer.api.coverMake(kind, designer.state.exportFolder, askWhere)
    if (!made) return designer.say('files', 'Not exported: no place was chosen.')
    // What the printer would object to stands there.
    if (made.notes.length > 0) designer.set({ mode: 'finish' })
    // The cover image belongs to the house book's cover, so the file is only a file.
    if (made.cover && isNotHeld(designer.state))
      return designer.say('files', 'The eBook cover (the front alone) is made.', made)
    // Print exports come here as well, but without a `cover` they leave the book's details alone.
    if (made.cover) await designer.updateDetails({ cover: made.cover })
    designer.say('files', exportNote(kind, designer.design), made)
  })
}

function exportNote(kind: CoverKind, design: CoverSpec): string {
  if (kind === 'kindle')
    return 'The eBook cover (the front alone) is made, and is now this book’s cover image: it goes into the Kindle file, and it is the cover file every eBook store asks for.'
  // The kind that was exported is put over the design's own target, because a locked design keeps
  // its old one. Without this the note could name a different printer or binding from that of the
  // file just made.
  const spec = { ...design, target: kind }
  const { binding, printer } = targetOf(spec)
  // All the sentences are built and the printer's name picks one. A new printer needs its own
  // entry here, or the note has no next step to give.
  const nextStep = {
    KDP: `Upload it at KDP under ${binding === 'hardcover' ? 'Hardcover' : 'Paperback'} Content > Cover > “Upload a cover you already have”.`,
    Lulu: 'Upload it at Lulu as the cover of the print book.',
    Other: 'Send it to the printer with the interior.',
  }[printer]
  return `The ${binding} cover for ${printerOf(spec)} (the full cover: back, spine and front, in one PDF) is made. ${nextStep}`
}
