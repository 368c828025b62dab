// The covers that were made elsewhere: the Kindle picture and the printed spread.

import { useState } from 'react'
import { MAX_LENGTHS } from '../../shared/book/details/cleanMeta'
import { fileNameOf } from '../../shared/book/folders'
import { sizeName } from '../../shared/book/paper/pageSizes'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import type { ProjectRecord } from '../../shared/book/project'
import type { CoverSpec } from '../../shared/cover/geometry'
import { coverSizeLines, isPdf, kindleSizeCheck, spreadFigures } from '../../shared/cover/printedCover'
import { isReadOnly } from '../../shared/house/houseCopy'
import { madeFileName } from '../../shared/publish/bookPackage'
import { Button, LinkButton } from '../design/Button'
import { Field, Input } from '../design/fields'
import { Problem } from '../design/Problem'
import { forPlatform } from '../design/platform'
import { useAttempt } from '../design/useAttempt'
import { SaveProblem } from '../details/rows'
import { useDetails } from '../details/state'
import { ReadOnlyNote } from '../root/readOnly'
import { useRoot } from '../root/useRoot'
import { pdfPageAsCoverPicture, readOrDiscard } from './pdfPicture'
import './coverImages.css'

/**
 * `CoverImagesPanel` draws its parts only when a project is open, so they take it as a prop and
 * need no test for a missing one.
 */
interface Props {
  project: ProjectRecord
}

interface SpreadProps {
  /** The designer's, so that both give one size. */
  spec: CoverSpec
  /** Whether its pages are the book's, and no guess. */
  counted: boolean
}

/**
 * The `key` is the book's folder, so opening another book discards the local state below: the size
 * of the loaded picture, the problems shown and the path of a template just made. With no project
 * open, nothing is drawn.
 */
export function CoverImagesPanel(spread: SpreadProps) {
  const project = useRoot((root) => root.project)
  return (
    project && (
      <div className="stack cover-images" key={project.folder}>
        <SaveProblem />
        <ReadOnlyNote part="cover" />
        <KindleCover project={project} />
        <PrintedCover project={project} {...spread} />
      </div>
    )
  )
}

/**
 * Two separate locks apply here. The picture buttons follow the lock on the cover, while the
 * tagline and the back cover line are book details and follow the lock on those, so one half can
 * be open to change while the other is not.
 */
function KindleCover({ project }: Props) {
  const { folder, folders } = project
  const disabled = isReadOnly(project, 'cover')
  const readOnly = isReadOnly(project, 'details')
  const api = useRoot((root) => root.api)
  const [{ cover, tagline, backLine }, updateDetails] = useDetails()
  const { problem, attempt } = useAttempt()
  // Without a size, the picture could not be shown.
  const [loaded, setLoaded] = useState<{ cover: string; size?: [number, number] }>()
  // The size counts only for the cover it was measured on. If `loaded` holds `a.jpg` at 625 × 1000
  // and the cover is now `b.jpg`, this is undefined, and no verdict shows until `b.jpg` has
  // loaded.
  const size = loaded?.cover === cover ? loaded.size : undefined
  const check = size && kindleSizeCheck(...size)
  // A PDF is refused at once, by its name. Any other file is refused only after its own load has
  // failed, which leaves an entry in `loaded` without a size. Before either event the entry is for
  // another cover or missing, so the image is drawn and gets its chance to load. After a failure
  // the image is taken away, and the path counts as unusable for as long as it is the cover.
  const unusable = isPdf(cover) || (loaded?.cover === cover && !size)

  // The inner `cover` is the newly imported path and hides the outer one. If the import gives
  // nothing, the present cover stays.
  async function choose(): Promise<void> {
    const cover = await api.forBook(folder).importImage('cover')
    if (cover) updateDetails({ cover })
  }

  return (
    <>
      <p className="note">
        This image goes into the Kindle file, and KDP asks for it when you upload. Create Thumbnail in the cover
        designer sets it from the cover you design (so does Export eBook); or choose a finished cover made elsewhere.
        Kept in the book’s {folders.cover} folder.
      </p>
      <div className="kindle-cover">
        {cover && !unusable ? (
          <img
            src={bookFileUrl(cover)}
            alt="Front cover"
            onLoad={({ currentTarget: image }) => setLoaded({ cover, size: [image.naturalWidth, image.naturalHeight] })}
            onError={() => setLoaded({ cover })}
          />
        ) : (
          <p className="card note">No cover yet</p>
        )}
        <div className="stack">
          <div className="actions">
            <Button disabled={disabled} onClick={() => attempt(choose)}>
              {cover ? 'Replace Cover…' : 'Choose Cover Image…'}
            </Button>
            {cover && (
              <Button look="quiet" disabled={disabled} onClick={() => updateDetails({ cover: '' })}>
                Remove from Book
              </Button>
            )}
          </div>
          <Problem says={problem} />
          {check && <Problem tone={check.good ? 'good' : 'warning'} says={check.says} />}
          {unusable && (
            <Problem
              tone="warning"
              says={`“${fileNameOf(cover)}” cannot be used as the Kindle cover. Choose a picture.`}
            />
          )}
          <Field label="Tagline">
            <Input
              value={tagline}
              readOnly={readOnly}
              maxLength={MAX_LENGTHS.tagline}
              placeholder="A line for the cover"
              onChange={(tagline) => updateDetails({ tagline })}
            />
          </Field>
          <Field label="Back cover line">
            <Input
              value={backLine}
              readOnly={readOnly}
              maxLength={MAX_LENGTHS.backLine}
              placeholder="A short line at the foot of the back cover, apart from the back cover description"
              onChange={(backLine) => updateDetails({ backLine })}
            />
          </Field>
          <p className="note">
            JPEG is best for KDP. The picture file itself stays in the Cover folder even if you remove it here.
          </p>
        </div>
      </div>
    </>
  )
}

/**
 * Changing the file and making a template are separate tasks, each with its own busy flag, so that
 * one running does not disable the other's button. The figures worked out here serve twice: as the
 * size lines at the foot, and as the width at which a PDF's page is drawn.
 */
function PrintedCover({ project, spec, counted }: Props & SpreadProps) {
  const { folder, pageSetup } = project
  const disabled = isReadOnly(project, 'cover')
  const api = useRoot((root) => root.api)
  const [{ printCover }, updateDetails] = useDetails()
  const choosing = useAttempt()
  const making = useAttempt()
  const [template, setTemplate] = useState<string>()
  const figures = spreadFigures(pageSetup.size, spec)

  // Both choosing and removing go through here, so `printCoverFor` is dropped with every change.
  // It records the pages and paper of the earlier file and would be false for the next one.
  const setPrintCover = (printCover: string) => updateDetails({ printCover, printCoverFor: undefined })
  const showLink = (path: string) => (
    <LinkButton onClick={() => api.showInFolder(path)}>{forPlatform('Show in Finder')}</LinkButton>
  )

  // The order matters: import the file, draw a picture of it if it is a PDF, and only then name it
  // as the cover. An error thrown from the drawing ends the function before the last step, so the
  // earlier cover stays in force and `attempt` receives the error.
  async function choose(): Promise<void> {
    const book = api.forBook(folder)
    const file = await book.importCoverFile()
    // With no file back there is nothing to set, and the present cover stays.
    if (!file) return
    // Exports use a PDF's picture, which only a window can draw.
    if (isPdf(file)) await readOrDiscard(book, file, pdfPageAsCoverPicture(api, book, file, figures.width))
    setPrintCover(file)
  }

  // If no template comes back, the path becomes undefined, which also takes away the message about
  // one made earlier.
  async function makeTemplate(): Promise<void> {
    setTemplate((await api.forBook(folder).coverTemplate(spec, true))?.path)
  }

  // There is one line for problems: when both tasks have failed, the one from choosing shows and
  // hides the other. The size lines use their own text as the `key`, so no two of them may be
  // alike.
  return (
    <section className="stack">
      <h3 className="heading">Printed cover of your own</h3>
      <p className="note">
        A cover spread you made elsewhere, for the paperback or hardcover: the back, spine and front in one PDF (or a
        picture of it), sized for this book. It goes to the printer with the interior, and the cover designer is not
        needed for print.
      </p>
      {printCover ? (
        <p>
          <b>{fileNameOf(printCover)}</b> in the Cover folder. {showLink(`${folder}/${printCover}`)}
        </p>
      ) : (
        <p>None chosen: the printed cover is the one the cover designer makes.</p>
      )}
      <div className="actions">
        <Button disabled={disabled || choosing.busy} onClick={() => choosing.attempt(choose)}>
          {printCover ? 'Replace Printed Cover…' : 'Choose Printed Cover File…'}
        </Button>
        <Button
          title="A PDF guide at this book's exact spread size, with the trim, spine folds, safe zone, barcode box and every measurement: lay it under a cover you design elsewhere."
          disabled={disabled || making.busy}
          onClick={() => making.attempt(makeTemplate)}
        >
          {making.busy ? 'Making…' : 'Cover Template…'}
        </Button>
        {printCover && (
          <Button look="quiet" disabled={disabled} onClick={() => setPrintCover('')}>
            Remove as Cover Image
          </Button>
        )}
      </div>
      <Problem says={choosing.problem ?? making.problem} />
      {template && (
        <p role="status">
          The template is made: {madeFileName(template)}. {showLink(template)}
        </p>
      )}
      <p className="spread-figures num">
        {coverSizeLines(figures).map((line) => (
          <span key={line}>{line}</span>
        ))}
        {!counted && <span className="quiet">(the page count is a guess until Proof Book has run)</span>}
      </p>
      <p className="note">
        Check it against the printer’s template for this trim size ({sizeName(pageSetup.size)}) and page count: the
        spine width depends on the pages. The file stays in the Cover folder even if you stop using it here.
      </p>
    </section>
  )
}
