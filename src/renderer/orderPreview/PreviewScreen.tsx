import { useEffect, useEffectEvent, useState } from 'react'
import { type OrderPreviewJob, type OrderPreviewStatus, PREVIEW_TITLE, spreadsOf } from '../../shared/orders/preview'
import { clamp } from '../../shared/values'
import { useStageSize } from '../design/Board'
import { Button, IconButton } from '../design/Button'
import { Check } from '../design/fields'
import { useInterior } from './interior'
import { Results } from './Results'
import { CoverSheet, Spread, Thumbnails } from './sheets'

const TYPING_MS = 450
/** In pixels: the stage's padding on two sides, where the arrows lie, and the least room for a sheet. */
const STAGE = { across: 152, down: 48, least: 300 }

/** View 0 is the cover, which also counts as page 0. The spreads follow. */
const viewOfPage = (page: number) => (page === 0 ? 0 : Math.floor(page / 2) + 1)

function typedPage(text: string, pages: number): number | undefined {
  const typed = text.trim()
  if (/^c/i.test(typed)) return 0
  return /^\d+$/.test(typed) && Number(typed) <= pages ? Number(typed) : undefined
}

interface PageBoxProps {
  shows: string
  pages: number
  onPage(page: number): void
}

/** The pages turn while their number is typed. */
function PageBox({ shows, pages, onPage }: PageBoxProps) {
  const [typed, setTyped] = useState<string>()
  function go(): void {
    const page = typedPage(typed ?? '', pages)
    if (page !== undefined) onPage(page)
  }
  const goLater = useEffectEvent(go)
  useEffect(() => {
    if (typed === undefined) return
    const timer = setTimeout(() => goLater(), TYPING_MS)
    return () => clearTimeout(timer)
  }, [typed])

  return (
    <>
      <label className="count" htmlFor="page">
        Page
      </label>
      <input
        id="page"
        className="input num"
        title="Type a page number: the pages turn to it as you type; “Cover” for the cover"
        value={typed ?? shows}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={() => {
          go()
          setTyped(undefined)
        }}
        onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
      />
      <span className="count">/ {pages}</span>
    </>
  )
}

interface Props {
  job: OrderPreviewJob
  status?: OrderPreviewStatus
  onCheckAgain(): void
}

export function PreviewScreen({ job, status, onCheckAgain }: Props) {
  const { interior, problem } = useInterior(job.interior)
  const { stage, room: stageSize } = useStageSize()
  const [place, setPlace] = useState<{ view: number; found?: number }>({ view: 0 })
  const [thumbnails, showThumbnails] = useState(false)
  const [guides, showGuides] = useState(true)

  const title = `${PREVIEW_TITLE} · ${job.title}`
  const pages = interior?.pages ?? job.pages
  const spreads = spreadsOf(pages)
  const view = Math.min(place.view, spreads.length)
  const spread = spreads[view - 1]
  const room = {
    width: Math.max(STAGE.least, stageSize.width - STAGE.across),
    height: Math.max(STAGE.least, stageSize.height - STAGE.down),
  }

  function go(to: number, found?: number): void {
    setPlace({ view: clamp(to, 0, spreads.length), found })
    showThumbnails(false)
  }
  const goToPage = (page: number) => go(viewOfPage(page))

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const { key, target } = event
    const ownKey = key === ' ' ? 'button, input' : '#page'
    if (thumbnails || (target instanceof Element && target.matches(ownKey))) return
    if (key === 'Escape') return orderPreviewApi.exit()
    const [back, on] = [view - 1, view + 1]
    const to = { ArrowRight: on, PageDown: on, ' ': on, ArrowLeft: back, PageUp: back, Home: 0, End: spreads.length }[
      key
    ]
    if (to === undefined) return
    event.preventDefault()
    go(to)
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKey(event)
    addEventListener('keydown', listener)
    return () => removeEventListener('keydown', listener)
  }, [])

  function figures(): string {
    if (problem) return `The print file could not be opened: ${problem}`
    if (!interior) return 'Loading the print file…'
    if (thumbnails) return `Every page of ${pages}, and the cover`
    if (!spread) return 'The cover: back, spine and front, as one sheet'
    return `${spread.length > 1 ? 'Pages' : 'Page'} ${spread.join('–')} of ${pages}`
  }

  /** At either end a button is only `aria-disabled`: a disabled one would drop the focus. */
  const turn = (to: number) => {
    const off = to === view || to < 0 || to > spreads.length
    return { 'aria-disabled': off || undefined, onClick: () => off || go(to) }
  }
  const step = (sign: string, title: string, to: number) => (
    <button type="button" title={title} aria-label={title} {...turn(to)}>
      {sign}
    </button>
  )

  return (
    <main className="proof order-preview" data-guides={guides}>
      <div className="toolbar" role="toolbar" aria-label={PREVIEW_TITLE}>
        <div className="titles">
          <h1 className="heading cut" title={title}>
            {title}
          </h1>
          <p className="note num cut" role="status" title={figures()}>
            {figures()}
          </p>
        </div>
        <div className="choices">
          <button type="button" aria-pressed={!thumbnails} onClick={() => showThumbnails(false)}>
            Two-Page View
          </button>
          <button type="button" aria-pressed={thumbnails} onClick={() => showThumbnails(true)}>
            Thumbnail View
          </button>
        </div>
        <div className="stepper">
          {step('«', 'To the start: the cover (Home)', 0)}
          {step('‹', 'Previous pages (←)', view - 1)}
          <PageBox shows={spread?.join('-') ?? 'Cover'} pages={pages} onPage={goToPage} />
          {step('›', 'Next pages (→)', view + 1)}
          {step('»', 'To the end: the last pages (End)', spreads.length)}
        </div>
        <Check checked={guides} onChange={showGuides}>
          Guides
        </Check>
        <Button look="quiet" title="Close the preview; nothing is ordered" onClick={() => orderPreviewApi.exit()}>
          Exit Preview
        </Button>
      </div>
      <Results
        job={job}
        status={status}
        opened={!!interior}
        onGo={(page) => go(viewOfPage(page), page)}
        onCheckAgain={onCheckAgain}
      />
      <div className="turning" hidden={thumbnails}>
        <IconButton icon="chevron-right" label="Previous (←)" {...turn(view - 1)} />
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: in a small window the sheet scrolls */}
        <section ref={stage} className="stage" aria-label="Pages" tabIndex={0}>
          {spread ? (
            <Spread job={job} room={room} interior={interior} pages={spread} found={place.found} />
          ) : (
            <CoverSheet job={job} room={room} />
          )}
        </section>
        <IconButton icon="chevron-right" label="Next (→)" {...turn(view + 1)} />
      </div>
      {thumbnails && <Thumbnails job={job} interior={interior} onPick={goToPage} />}
      <p className="foot note">
        The dashed white line is the edge of the bleed, the red line where the book is cut, the grey line the safety
        margin: nothing that matters should cross it.
      </p>
    </main>
  )
}
