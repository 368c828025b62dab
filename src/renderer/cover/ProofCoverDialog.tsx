/*
 * Shows the cover at reading size and at thumbnail size, with the warnings for its format, above
 * the panel for the book's cover image. The dialog decides by the presence of a design whether to
 * mount Proof; the image panel is there in both cases. Proof keeps its own choice of front or
 * whole cover and hands it to CoverPreview, which reads the design from the shared state and draws
 * it.
 */
import { useState } from 'react'
import { type CoverView, targetOf } from '../../shared/cover/geometry'
import { printedCoverNote } from '../../shared/cover/printedCover'
import { Button } from '../design/Button'
import { DrawnCover } from '../design/DrawnCover'
import { ModalDialog } from '../design/ModalDialog'
import { Choices } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { CoverImagesPanel } from './CoverImagesPanel'
import { designOf, hasWrap, sizeOf, uploadUrl } from './designer'
import { formatWarnings, templateSpec } from './fileCommands'
import { NO_WRAP } from './parts'
import { useCover } from './useDesigner'

/** The cover as a reader sees it, and the book's cover image. Without a design, only the latter. */
export function ProofCoverDialog({ onClose }: { onClose(): void }) {
  const state = useCover((state) => state)
  // Proof reads the design through designOf, so it is mounted only when there is one. The title
  // and width follow the same test.
  const hasDesign = state.design !== null
  const footer = (
    <Button look="primary" onClick={onClose}>
      Done
    </Button>
  )
  return (
    <ModalDialog
      title={hasDesign ? 'Proof Cover' : 'A Finished Cover'}
      width={hasDesign ? 920 : 640}
      tall
      closeX
      footer={footer}
      onClose={onClose}
    >
      {hasDesign && <Proof />}
      <CoverImagesPanel spec={templateSpec(state)} counted={state.pageCount !== null} />
    </ModalDialog>
  )
}

function Proof() {
  // Local to the dialog: switching here leaves the designer's own view untouched, and the dialog
  // opens on the front each time it is mounted.
  const [view, setView] = useState<CoverView>('front')
  const design = useCover(designOf)
  // Without a wrap the second choice stays visible but disabled, and its title gives the reason.
  const wraps = useCover(hasWrap)
  const checks = useCover(formatWarnings)
  // Only the wording depends on this; the drawing takes its shape from the design and size.
  const kind = targetOf(design).binding === 'hardcover' ? 'hardback' : 'paperback'
  return (
    <>
      <div className="inline">
        <Choices
          label="What is shown"
          options={[
            { value: 'front', children: 'Front' },
            {
              value: 'wrap',
              children: 'Whole Cover',
              disabled: !wraps,
              title: wraps ? `The ${kind} cover: back, spine and front` : NO_WRAP,
            },
          ]}
          value={view}
          onChange={setView}
        />
        <p className="note">
          {view === 'front' ? `The eBook cover, and the front of the ${kind}.` : printedCoverNote(design)}
        </p>
      </div>
      <div className="cover-proof">
        <CoverPreview view={view} width={view === 'front' ? 420 : 760} height={390} />
        {view === 'front' && (
          <figure className="stack">
            <CoverPreview view="front" width={110} height={150} />
            <figcaption className="note">As small as a shop’s list shows it. Can you still read the title?</figcaption>
          </figure>
        )}
      </div>
      {checks.map((check) => (
        <Problem key={check} tone="warning" says={check} />
      ))}
      <h3 className="heading">The book’s cover image</h3>
    </>
  )
}

/**
 * Both previews come through here, so the large one and the thumbnail differ only in view and in
 * the width and height passed on.
 */
function CoverPreview(shown: { view: CoverView; width: number; height: number }) {
  // The hooks run unconditionally and in a fixed order, including the one inside the JSX below, as
  // React requires.
  const [design, size, upload] = [useCover(designOf), useCover(sizeOf), useCover(uploadUrl)]
  return <DrawnCover {...shown} design={design} meta={useCover(({ meta }) => meta)} size={size} upload={upload} />
}
