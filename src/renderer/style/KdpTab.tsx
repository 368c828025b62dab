/*
 * Shows what the printer will make of the book at its present length: pages, spine, inside margin
 * and warnings. The page count comes from `useBookPages`, which is given the word count of the
 * open document, and `PrinterFigures` works out the rest from that count and the page setup. The
 * same count therefore stands behind every figure and check, whether it is exact or estimated.
 */
import { isSpiral } from '../../shared/book/paper/bindings'
import { kdpInsideMargin, kdpSpines } from '../../shared/print/figures'
import { printChecks } from '../../shared/print/printerChecks'
import { Button } from '../design/Button'
import { Problem } from '../design/Problem'
import { wordCount } from '../editor/wordCount'
import { useBookPages } from '../progress/state'
import { publishingOf } from '../publish/state'
import { useEditorValue } from '../root/useEditorValue'
import { useRoot } from '../root/useRoot'
import { useBookSettings } from './BookSettings'

export function KdpTab() {
  const { setup } = useBookSettings()
  // May be empty before the first save, and then a note takes the place of the figures.
  const count = useBookPages(useEditorValue((state) => wordCount(state.doc)))
  const { openProof, openPublish } = useRoot(publishingOf)
  // A project without chapters gets neither button, as does no project at all.
  const hasPages = useRoot((root) => !!root.project?.chapters.length)
  return (
    <>
      <h2 className="heading">{isSpiral(setup) ? 'Spiral-bound book' : 'Amazon KDP'}</h2>
      {count ? (
        <PrinterFigures {...count} />
      ) : (
        <p className="note">The page count comes with the first save. Proof Book counts it exactly.</p>
      )}
      {hasPages && (
        <div className="actions">
          <Button onClick={() => openProof()}>Proof Book</Button>
          <Button look="primary" onClick={() => openPublish()}>
            Publish…
          </Button>
        </div>
      )}
    </>
  )
}

/**
 * `exact` changes only the wording: 212 pages read as “212 pages” or “About 212 pages”. Spiral
 * books show no spine or inside margin, but their checks still run.
 */
function PrinterFigures({ pages, exact }: { pages: number; exact: boolean }) {
  const { setup } = useBookSettings()
  // Each warning's text is also its key in the list, so the texts must differ. An empty list shows
  // the good news instead.
  const checks = printChecks(pages, setup)
  return (
    <div className="stack">
      <div>
        <p>
          <b className="strong">{exact ? pages : `About ${pages}`} pages</b>{' '}
          <span className="quiet">
            {exact ? '(counted in the last proof)' : '(an estimate: Proof Book counts them)'}
          </span>
        </p>
        {!isSpiral(setup) && (
          <>
            <p>Spine: {kdpSpines(pages)}</p>
            <p>
              Inside margin: {setup.margins.left} in (KDP asks at least {kdpInsideMargin(pages)} in)
            </p>
          </>
        )}
      </div>
      {checks.length === 0 ? (
        <Problem tone="good" says="Nothing KDP would flag at this page count." />
      ) : (
        <ul className="stack">
          {checks.map((says) => (
            <li key={says}>
              <Problem tone="warning" says={says} />
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
