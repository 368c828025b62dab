import { coverSizeSaid, spreadFigures } from '../../shared/cover/printedCover'
import { Button } from '../design/Button'
import { isLocked, isNotHeld, sizeOf } from './designer'
import { templateSpec } from './fileCommands'
import { LockedBar, NoticeLine, ProblemLine, TemplateFileButton } from './parts'
import { useBusy, useCover, useDesigner } from './useDesigner'

/** What a book without a cover design shows. */
export function StartScreen() {
  const designer = useDesigner()
  const busy = useBusy()
  const { locked, published, looks, pageCount, size } = useCover((state) => ({
    locked: isLocked(state),
    published: state.publishedLock && !isNotHeld(state),
    looks: state.looks,
    pageCount: state.pageCount,
    size: coverSizeSaid(spreadFigures(sizeOf(state), templateSpec(state))).toLowerCase(),
  }))

  async function chooseTemplate(): Promise<void> {
    if (!locked || (await designer.askToUnlock())) designer.set({ dialog: { id: 'start' } })
  }

  return (
    <section className="screen" aria-label="Cover Designer">
      <LockedBar />
      <div className="pad stack cover-start">
        <h1 className="title">Design the cover here</h1>
        <p className="quiet">
          Three ways to begin. Whichever you choose, one design makes both the eBook cover (the front alone) and the
          paperback cover (back, spine and front).
        </p>
        <ul className="entries">
          <li>
            <Button
              look="primary"
              title={published ? 'The cover is locked while the book is published: Edit Anyway first' : undefined}
              disabled={busy}
              onClick={chooseTemplate}
            >
              Start from a Template…
            </Button>
            <p className="note">
              One of three themes, laid out from Book Details in your manuscript’s fonts
              {looks.length > 0 && ', or a template saved from another cover'}: every box in place, to fill in and
              restyle.
            </p>
          </li>
          <li>
            <Button disabled={busy} onClick={() => designer.set({ dialog: { id: 'proof' } })}>
              Upload a Finished Cover File…
            </Button>
            <p className="note">
              A cover made elsewhere: the front as the book’s cover image, or the whole printed cover as one file.
            </p>
          </li>
          <li>
            <TemplateFileButton />
            <p className="note">
              Designing elsewhere? A PDF guide at this book’s exact spread size ({size}), with the trim, folds, safe
              zone and barcode box.{pageCount === null && ' Open Proof Book once first for the true page count.'}
            </p>
          </li>
        </ul>
        <NoticeLine at="template" link="Show the file" />
        <ProblemLine />
      </div>
    </section>
  )
}
