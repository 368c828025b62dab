// The cover, the pages and their thumbnails, with the guides and the findings' marks on them.
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import type { PrintFinding } from '../../shared/orders/findings'
import {
  type Box,
  interiorPageSize,
  type OrderPreviewJob,
  pageGuides,
  shareOf,
  wrapGuides,
} from '../../shared/orders/preview'
import type { Interior } from './interior'

const THUMBNAIL_WIDTH = 150
const REDRAW_MS = 150
const LEAST_PIXELS_PER_INCH = 40
/** In inches, for the dashed edges of two pages. */
const SPREAD_SLACK = 0.2

type Size = Pick<Box, 'width' | 'height'>

function placed({ left, top, width, height }: Box): CSSProperties {
  return { left: `${left}%`, top: `${top}%`, width: `${width}%`, height: `${height}%` }
}

function scaled({ width, height }: Size, scale: number): Size {
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** A picture that fills its page reaches past it. */
function withinSheet({ left, top, width, height }: Box, sheet: Size): Box {
  const [x, y] = [Math.max(0, left), Math.max(0, top)]
  return {
    left: x,
    top: y,
    width: Math.min(left + width, sheet.width) - x,
    height: Math.min(top + height, sheet.height) - y,
  }
}

function Marks({ findings, page, sheet }: { findings: PrintFinding[]; page: number; sheet: Size }) {
  return findings.flatMap(({ kind, marks }) =>
    marks
      .filter((mark) => mark.page === page)
      .map((mark) => (
        <div
          key={`${kind} ${mark.left} ${mark.top} ${mark.note}`}
          className={`finding-mark ${kind === 'problem' ? 'failed' : 'warning'}`}
          title={mark.note}
          style={placed(shareOf(withinSheet(mark, sheet), sheet))}
        >
          <span>{mark.note}</span>
        </div>
      )),
  )
}

function Print({ interior, page, width }: { interior: Interior; page: number; width: number }) {
  const holder = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const drawing = new AbortController()
    async function draw(): Promise<void> {
      const canvas = await interior.draw(page, width, drawing.signal)
      if (canvas && !drawing.signal.aborted) holder.current?.replaceChildren(canvas)
    }
    // While the window is resized, the old canvas is stretched.
    const timer = setTimeout(draw, holder.current?.firstChild ? REDRAW_MS : 0)
    return () => {
      clearTimeout(timer)
      drawing.abort()
    }
  }, [interior, page, width])
  return <div ref={holder} className="print" role="img" aria-label={`Page ${page}`} />
}

interface Shown {
  job: OrderPreviewJob
  /** In pixels. */
  room: Size
}

export function CoverSheet({ job: { wrap, coverPreview, findings }, room }: Shown) {
  const [broken, setBroken] = useState(false)
  if (broken) return <p>The cover could not be drawn here. Its PDF is in the book’s Cover folder.</p>
  const { trim, spine } = wrapGuides(wrap)
  const names = wrap.frontOnLeft ? ['Front', 'Spine', 'Back'] : ['Back', 'Spine', 'Front']
  const panelMiddle = (trim.left + spine.left) / 2
  return (
    <div className="print-sheet" style={scaled(wrap, Math.min(room.width / wrap.width, room.height / wrap.height))}>
      <img src={coverPreview} alt="The cover: back, spine and front" onError={() => setBroken(true)} />
      <div className="guides">
        <i className="trim" style={placed(trim)} />
        <i className="folds" style={placed(spine)} />
        {[panelMiddle, 50, 100 - panelMiddle].map((left, index) => (
          <span key={left} className="panel-name label" style={{ left: `${left}%` }}>
            {names[index]}
          </span>
        ))}
      </div>
      <Marks findings={findings.filter(({ what }) => what === 'cover')} page={1} sheet={wrap} />
    </div>
  )
}

interface SpreadProps extends Shown {
  interior?: Interior
  pages: number[]
  /** A finding has led to this page. */
  found?: number
}

export function Spread({ job, room, interior, pages, found }: SpreadProps) {
  const sheet = interiorPageSize(job.trim, job.bleed)
  const fitting = Math.min(room.height / sheet.height, room.width / (2 * sheet.width + SPREAD_SLACK))
  const size = scaled(sheet, Math.max(LEAST_PIXELS_PER_INCH, fitting))
  const guides = pageGuides(job.trim, job.bleed, job.safety)
  const findings = job.findings.filter(({ what }) => what === 'interior')
  const inside = (name: string) => (
    <div className="print-sheet inside note" style={size}>
      {name}
    </div>
  )
  return (
    <div className="facing-pages" dir={job.rightToLeft ? 'rtl' : 'ltr'}>
      {pages[0] === 1 && inside('Inside front cover')}
      {pages.map((page) => (
        <div key={page} className="print-sheet" dir="ltr" data-found={page === found || undefined} style={size}>
          {interior && <Print interior={interior} page={page} width={size.width} />}
          <div className="guides">
            <i className="trim" style={placed(guides.trim)} />
            <i className="safety" style={placed(guides.safety)} />
            <span className="page-number num">{page}</span>
          </div>
          <Marks findings={findings} page={page} sheet={sheet} />
        </div>
      ))}
      {pages.length === 1 && pages[0] !== 1 && inside('Inside back cover')}
    </div>
  )
}

interface ThumbnailsProps {
  job: OrderPreviewJob
  interior?: Interior
  /** 0 is the cover. */
  onPick(page: number): void
}

export function Thumbnails({ job, interior, onPick }: ThumbnailsProps) {
  const grid = useRef<HTMLElement>(null)
  const [near, setNear] = useState<ReadonlySet<number>>(new Set())
  const sheet = interiorPageSize(job.trim, job.bleed)
  const size = scaled(sheet, THUMBNAIL_WIDTH / sheet.width)
  const count = interior?.pages ?? 0

  // Only what is near the view is drawn, and held: a book's worth of canvases would fill the memory.
  useEffect(() => {
    if (!grid.current || count === 0) return
    const pages = new Set<number>()
    function look(entries: IntersectionObserverEntry[]): void {
      for (const { target, isIntersecting } of entries)
        pages[isIntersecting ? 'add' : 'delete'](Number(target.getAttribute('data-page')))
      setNear(new Set(pages))
    }
    const observer = new IntersectionObserver(look, { root: grid.current, rootMargin: '400px' })
    for (const button of grid.current.querySelectorAll('[data-page]')) observer.observe(button)
    return () => observer.disconnect()
  }, [count])

  return (
    <section ref={grid} className="thumbnails" aria-label="Every page">
      <button type="button" className="whole-cover" onClick={() => onPick(0)}>
        <img src={job.coverPreview} alt="" style={{ height: size.height }} />
        <span className="note">Cover</span>
      </button>
      {Array.from({ length: count }, (_, index) => index + 1).map((page) => (
        <button key={page} type="button" data-page={page} aria-label={`Page ${page}`} onClick={() => onPick(page)}>
          <div className="print-sheet" style={size}>
            {interior && near.has(page) && <Print interior={interior} page={page} width={THUMBNAIL_WIDTH} />}
          </div>
          <span className="note num">{page}</span>
        </button>
      ))}
    </section>
  )
}
