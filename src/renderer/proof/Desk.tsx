import type { PDFDocumentProxy } from 'pdfjs-dist'
import {
  type CSSProperties,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { textDirection } from '../../shared/book/languages'
import { type Proof, showsSingle } from '../../shared/print/proof'
import { groupBy } from '../../shared/values'
import { Leaf } from './Leaf'
import { openPdf } from './openPdf'

/** A page counts as in view while more than this many pixels of it are. */
const SLIVER = 8
/** Pages that are painted before and after those in view. */
const AHEAD = 4

export interface DeskHandle {
  scrollTo(page: number): void
}

interface Props {
  ref: Ref<DeskHandle>
  proof: Proof & { stage: 'ready' }
  zoom: number
  /** Where the book lies open at first. */
  page: number
  /** The reader has scrolled to this page. */
  onPage(page: number): void
  onGo(page: number): void
  onFailure(failure: unknown): void
}

/** The number of the first leaf that reaches below `y`, or of the last. */
function pageAt(leaves: HTMLCollection, y: number): number {
  let [first, last] = [1, leaves.length]
  while (first < last) {
    const middle = (first + last) >> 1
    if ((leaves[middle - 1]?.getBoundingClientRect().bottom ?? 0) > y) last = middle
    else first = middle + 1
  }
  return first
}

/** The finished PDF as an open book. */
export function Desk({ ref, proof, zoom, page, onPage, onGo, onFailure }: Props) {
  const { layout, file, cutVars } = proof
  const desk = useRef<HTMLElement>(null)
  const leaves = useRef<HTMLDivElement>(null)
  /** The scroll position that we set last. Its scroll event is not the reader's, and must not change the page. */
  const putAt = useRef<number>(undefined)
  const [pdf, setPdf] = useState<PDFDocumentProxy>()
  const [first, setFirst] = useState(page)
  const [last, setLast] = useState(page)
  const links = useMemo(() => groupBy(layout.links, ({ page }) => page), [layout])

  useEffect(() => {
    let open = true
    const fail = (failure: unknown) => open && onFailure(failure)
    const { document, close } = openPdf(file, fail)
    document.then((opened) => open && setPdf(opened), fail)
    return () => {
      open = false
      close()
    }
  }, [file, onFailure])

  function look(): number {
    if (!desk.current || !leaves.current) return page
    const { top, bottom } = desk.current.getBoundingClientRect()
    const atTop = pageAt(leaves.current.children, top + SLIVER)
    setFirst(atTop)
    setLast(pageAt(leaves.current.children, bottom))
    return atTop
  }

  function scrollTo(to: number): void {
    const leaf = leaves.current?.children[to - 1]
    if (!desk.current || !leaf) return
    const distance = leaf.getBoundingClientRect().top - desk.current.getBoundingClientRect().top
    desk.current.scrollTop = to === 1 ? 0 : desk.current.scrollTop + distance - SLIVER
    putAt.current = desk.current.scrollTop
    look()
  }

  function onScroll(): void {
    if (desk.current?.scrollTop === putAt.current) return
    putAt.current = undefined
    onPage(look())
  }

  useImperativeHandle(ref, () => ({ scrollTo }))
  // Finds the page at first, and again when the zoom has moved it.
  useLayoutEffect(() => scrollTo(page), [zoom])
  useEffect(() => {
    // So that the arrow keys and the space bar scroll.
    if (document.activeElement === document.body) desk.current?.focus()
  }, [])
  useEffect(() => {
    addEventListener('resize', look)
    return () => removeEventListener('resize', look)
  })

  const style = {
    ...cutVars,
    '--zoom': zoom,
    '--page-width': `${layout.sheet.width}in`,
    '--page-height': `${layout.sheet.height}in`,
  }
  const classes = ['leaves', cutVars && 'shows-bleed', showsSingle(proof) && 'one-sided']
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to reach the desk to scroll it
    <section ref={desk} className="desk" aria-label="Pages" tabIndex={0} onScroll={onScroll}>
      <div
        ref={leaves}
        className={classes.filter(Boolean).join(' ')}
        dir={textDirection(proof.language)}
        style={style as CSSProperties}
      >
        {Array.from({ length: layout.pages }, (_, place) => place + 1).map((number) => (
          <Leaf
            key={number}
            page={number}
            pdf={number >= first - AHEAD && number <= last + AHEAD ? pdf : undefined}
            zoom={zoom}
            links={links.get(number)}
            onGo={onGo}
            onFailure={onFailure}
          />
        ))}
      </div>
    </section>
  )
}
