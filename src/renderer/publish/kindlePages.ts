// The e-book in pages of a reading device. Only the piece in view is in the document, and the others are counted one at
// a time in the background.
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { BookPackage } from '../../shared/publish/bookPackage'
import { clamp } from '../../shared/values'
import { timeSliced } from '../editor/timeSliced'
import { FIRST_PIECE, measurePiece, type Piece, setPiece, type TextArea } from './kindleColumns'

/** The area of a letter with its leading, in squares of the font size. */
const LETTER_AREA = 0.7

/** A section, as far as it is counted. Without `pages`, its last piece is the next to be measured. */
interface Count {
  pieces: Piece[]
  pages?: number
}

const UNCOUNTED: Count = { pieces: [FIRST_PIECE] }

/** `column` holds for the text area that it was turned to in. In another, `share` keeps the reader in place. */
interface Place {
  section: number
  share: number
  column?: number
  area?: TextArea
}

/** Pages count from 0. `shownRef` takes the element that shows the page, `countingRef` a hidden one beside it. */
export function useKindlePages(pkg: BookPackage, area: TextArea) {
  const shownRef = useRef<HTMLDivElement>(null)
  const countingRef = useRef<HTMLDivElement>(null)
  const sections = useMemo(
    () => [...(pkg.titlePage ? [{ title: 'Title page', xhtml: pkg.titlePage }] : []), ...pkg.chapters],
    [pkg],
  )
  const [place, setPlace] = useState<Place>({ section: 0, share: 0 })
  const [counted, setCounted] = useState({ area, counts: [] as Count[] })

  const known = counted.area === area ? counted.counts : []
  const lettersPerPage = (area.width * area.height) / (LETTER_AREA * area.fontSize ** 2)
  const lengths = sections.map(({ xhtml }, at) => known[at]?.pages ?? Math.ceil(xhtml.length / lettersPerPage))
  let pages = 0
  const starts: number[] = []
  for (const length of lengths) {
    starts.push(pages)
    pages += length
  }
  const last = (lengths[place.section] ?? 1) - 1
  // The last page stays the last when the estimate turns out wrong.
  const turnedTo = place.area === area && place.share < 1 ? place.column : undefined
  const column = Math.min(turnedTo ?? Math.round(place.share * last), last)

  const sectionInView = useEffectEvent(() => place.section)
  useEffect(() => {
    const counts = sections.map(() => UNCOUNTED)
    let stopped = false
    function* uncounted() {
      while (!stopped) {
        const at = counts[sectionInView()]?.pages ? counts.findIndex(({ pages }) => !pages) : sectionInView()
        const section = sections[at]
        if (!section) return
        yield { at, section, pieces: counts[at]?.pieces ?? [] }
      }
    }
    async function countAll(host: HTMLElement): Promise<void> {
      for await (const { at, section, pieces } of timeSliced(uncounted())) {
        if (stopped) return
        const piece = pieces.at(-1) ?? FIRST_PIECE
        const next = await measurePiece(setPiece(host, pkg, section, piece, area), piece, area)
        counts[at] = typeof next === 'number' ? { pieces, pages: next } : { pieces: [...pieces, next] }
        if (!stopped) setCounted({ area, counts: [...counts] })
      }
    }
    if (countingRef.current) void countAll(countingRef.current)
    return () => {
      stopped = true
    }
  }, [pkg, sections, area])

  const section = sections[place.section]
  const piece = known[place.section]?.pieces.findLast((one) => one.from === 0 || one.column < column) ?? FIRST_PIECE
  useLayoutEffect(() => {
    if (shownRef.current && section) setPiece(shownRef.current, pkg, section, piece, area)
  }, [pkg, section, piece, area])

  return {
    shownRef,
    countingRef,
    sections,
    section: place.section,
    /** The column in view, among those of the shown element. */
    column: column - piece.column,
    page: (starts[place.section] ?? 0) + column,
    pages,
    /** Until it is false, sections that were not counted yet go by an estimate. */
    counting: sections.some((_, at) => !known[at]?.pages),
    goToSection: (section: number) => setPlace({ section, share: 0 }),
    turnTo(wanted: number): void {
      const page = clamp(wanted, 0, pages - 1)
      const section = starts.findLastIndex((start) => start <= page)
      const column = page - (starts[section] ?? 0)
      setPlace({ section, column, area, share: column / Math.max(1, (lengths[section] ?? 1) - 1) })
    },
  }
}
