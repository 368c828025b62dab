/*
 * Shows one page of the proof: its painted canvas, if a PDF is given, and over it a button for
 * each link. The desk gives and withdraws the PDF as the reader scrolls, which mounts and unmounts
 * Print and its canvas, while the leaf and its links stay in place.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { memo, useEffect, useRef } from 'react'
import { PIXELS_PER_INCH, POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import type { PageLink } from '../../shared/print/job'
import { paintPage } from './openPdf'

const PIXELS_PER_POINT = PIXELS_PER_INCH / POINTS_PER_INCH

interface Props {
  page: number
  /** Given only while the page is near the desk's view: a book's worth of canvases would fill the memory. */
  pdf?: PDFDocumentProxy
  zoom: number
  links?: PageLink[]
  onGo(page: number): void
  onFailure(failure: unknown): void
}

function Print({ page, pdf, zoom, onFailure }: Pick<Required<Props>, 'page' | 'pdf' | 'zoom' | 'onFailure'>) {
  const holder = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Each painting has its own signal. After a zoom or an unmount, a late canvas cannot replace a
    // newer one, and a late failure is not reported.
    const painting = new AbortController()
    const { signal } = painting
    // The old canvas stays until the new one is ready, so zooming does not flash.
    paintPage(pdf, page, () => zoom * PIXELS_PER_POINT, signal).then(
      (canvas) => signal.aborted || holder.current?.replaceChildren(canvas),
      (failure) => signal.aborted || onFailure(failure),
    )
    return () => painting.abort()
  }, [pdf, page, zoom, onFailure])
  // React is given no children here, so it does not disturb the canvas that the effect puts in.
  return <div ref={holder} className="print" role="img" aria-label={`Page ${page}`} />
}

/**
 * The desk renders again as the pages in view change, and memo spares the leaves whose props
 * stayed the same.
 */
export const Leaf = memo(function Leaf({ page, pdf, zoom, links, onGo, onFailure }: Props) {
  return (
    <div className="leaf">
      {pdf && <Print page={page} pdf={pdf} zoom={zoom} onFailure={onFailure} />}
      {links?.map(({ box, text, to }) => (
        <button
          key={`${box.left} ${box.top}`}
          type="button"
          className="leads"
          aria-label={text}
          style={{ left: `${box.left}in`, top: `${box.top}in`, width: `${box.width}in`, height: `${box.height}in` }}
          onClick={() => onGo(to)}
        />
      ))}
    </div>
  )
})
