import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { errorText } from '../../shared/errors'
import type { SavePdfResult } from '../../shared/print/homePrint'
import { checksForAuthor } from '../../shared/print/printerChecks'
import { type Proof, showsSingle } from '../../shared/print/proof'
import { clamp, decimal } from '../../shared/values'
import { Button } from '../design/Button'
import { Bar, Empty, Waiting } from '../design/messages'
import { PageJump } from '../design/PageJump'
import { useAttempt } from '../design/useAttempt'
import { Desk, type DeskHandle } from './Desk'

const ZOOM = { first: 0.7, least: 0.3, most: 2, step: 0.1 }

/** The desk's padding and scroll bar, in pixels. */
const BESIDE_PAGES = 64

/** Until the reader chooses a zoom, it is small enough for a whole spread to show. */
function fittingZoom(proof: Proof & { stage: 'ready' }, windowWidth: number): number {
  const spread = proof.layout.sheet.width * PIXELS_PER_INCH * (showsSingle(proof) ? 1 : 2)
  return clamp(Math.floor(((windowWidth - BESIDE_PAGES) / spread) * 20) / 20, ZOOM.least, ZOOM.first)
}

/** The first page of the next spread, or of the one before. Page 1 lies alone. */
function spreadBeside(page: number, step: 1 | -1): number {
  const first = 2 * ((page >> 1) + step)
  return first === 0 && page > 1 ? 1 : first
}

function onResize(listener: () => void): () => void {
  addEventListener('resize', listener)
  return () => removeEventListener('resize', listener)
}

function checksOf(proof: Proof | undefined): { grave: boolean; sentences: string[] } {
  if (proof?.stage !== 'ready') return { grave: false, sentences: [] }
  const { problems, warnings } = proof.layout
  const sentences = [...problems, ...warnings]
  return { grave: problems.length > 0, sentences: proof.noPublish ? checksForAuthor(sentences) : sentences }
}

function HomeButtons({ ready, onSaved }: { ready: boolean; onSaved(result: SavePdfResult): void }) {
  const { busy, attempt } = useAttempt()
  const save = () =>
    printApi.printSavePdf().then(onSaved, (failure) => onSaved({ ok: false, error: errorText(failure) }))
  return (
    <>
      <Button
        title="Save these sheets as a PDF, for example to take to a copy shop"
        disabled={!ready || busy}
        onClick={() => attempt(save)}
      >
        Save PDF…
      </Button>
      <Button
        look="primary"
        title="Print these sheets on your printer"
        disabled={!ready}
        onClick={() => printApi.printNow()}
      >
        Print…
      </Button>
    </>
  )
}

export function ProofScreen() {
  const [proof, setProof] = useState<Proof>()
  const [chosenZoom, setZoom] = useState<number>()
  const windowWidth = useSyncExternalStore(onResize, () => innerWidth)
  const [wanted, setWanted] = useState(1)
  const [saved, setSaved] = useState<SavePdfResult>()
  const desk = useRef<DeskHandle>(null)

  useEffect(() => {
    const stop = printApi.onPrintJob((next) => {
      setProof(next)
      setSaved(undefined)
      if (!next.refresh) setWanted(1)
    })
    printApi.printReady()
    return stop
  }, [])

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => event.key === 'Escape' && printApi.printExit()
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [])

  const ready = proof?.stage === 'ready' ? proof : undefined
  const zoom = chosenZoom ?? (ready ? fittingZoom(ready, windowWidth) : ZOOM.first)
  const layingOut = !proof || proof.stage === 'laying-out'
  const pages = ready?.layout.pages ?? 0
  // A refresh may have made the book shorter.
  const page = Math.min(wanted, pages)
  const turned = (step: 1 | -1) => (ready && !showsSingle(ready) ? spreadBeside(page, step) : page + step)
  const [previous, next] = [turned(-1), turned(1)]
  const stats = ready?.stats
  const title = proof?.local ? `Print · ${proof.local.what}` : 'Print Proof'
  const checks = checksOf(proof)

  const goTo = useCallback(
    (asked: number) => {
      const to = clamp(Math.round(asked) || 1, 1, pages)
      setWanted(to)
      desk.current?.scrollTo(to)
    },
    [pages],
  )

  useEffect(() => {
    if (pages === 0) return
    const keys: Record<string, number> = { Home: 1, End: pages, PageUp: previous, PageDown: next }
    function onKey(event: KeyboardEvent) {
      const to = keys[event.key]
      if (to === undefined || event.target instanceof HTMLInputElement) return
      event.preventDefault()
      goTo(to)
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [pages, previous, next, goTo])

  const fail = useCallback((failure: unknown) => {
    const error = `The pages could not be shown. ${errorText(failure)}`
    setProof((shown) => shown && { ...shown, stage: 'failed', error })
  }, [])

  const zoomButton = (sign: string, title: string, step: number) => (
    <button
      type="button"
      title={title}
      aria-label={title}
      disabled={!ready}
      onClick={() => setZoom(clamp(decimal(zoom + step, 2), ZOOM.least, ZOOM.most))}
    >
      {sign}
    </button>
  )

  return (
    <main className="proof">
      <div className="toolbar" role="toolbar" aria-label={title}>
        <h1 className="heading cut">{title}</h1>
        <p className="say note num" role="status" title={stats}>
          {layingOut ? 'Laying out pages…' : stats}
        </p>
        {ready && <PageJump page={page} pages={pages} previous={previous} next={next} onGo={goTo} />}
        <div className="stepper">
          {zoomButton('−', 'Smaller', -ZOOM.step)}
          <span className="num">{Math.round(zoom * 100)}%</span>
          {zoomButton('+', 'Larger', ZOOM.step)}
        </div>
        {proof?.local && <HomeButtons ready={!!ready} onSaved={setSaved} />}
        {proof && !proof.local && <Button onClick={() => printApi.printKindleView()}>Kindle eBook View</Button>}
        {proof && !proof.local && !proof.noPublish && (
          <Button
            look="primary"
            title="Create the book PDF from these pages, in the Publish folder inside your book folder"
            onClick={() => printApi.printPublish()}
          >
            Publish
          </Button>
        )}
        <Button look="quiet" title="Close Print Proof and go back to writing" onClick={() => printApi.printExit()}>
          Exit
        </Button>
      </div>
      {checks.sentences.length > 0 && (
        <Bar tone={checks.grave ? 'failed' : 'warning'} says={checks.sentences.join('  ')} />
      )}
      {saved?.ok === false && <Bar tone="failed" says={`The PDF could not be saved: ${saved.error}`} />}
      {saved?.ok && saved.file && <Bar tone="good" says={`Saved: ${saved.file}`} />}
      {ready ? (
        <Desk
          key={ready.file.address}
          ref={desk}
          proof={ready}
          zoom={zoom}
          page={page}
          onPage={setWanted}
          onGo={goTo}
          onFailure={fail}
        />
      ) : (
        <div className="desk">
          {proof?.stage === 'failed' ? (
            <Empty icon="warning" says={<span role="alert">{proof.error}</span>}>
              <Button onClick={() => printApi.printAgain()}>Try Again</Button>
            </Empty>
          ) : (
            <Waiting says="Laying out the pages…" />
          )}
        </div>
      )}
    </main>
  )
}
