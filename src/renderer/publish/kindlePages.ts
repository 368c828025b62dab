// The e-book in pages of a reading device. Every section begins a page, so each is set in columns by itself: only the
// one in view is in the document, and the others are counted one at a time. A whole book in one box takes seconds.
import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { pageLanguage, textDirection } from '../../shared/book/languages'
import { CLASS } from '../../shared/book/markup'
import type { BookPackage } from '../../shared/publish/bookPackage'
import { clamp } from '../../shared/values'
import { timeSliced } from '../editor/timeSliced'

/** In pixels. */
export interface TextArea {
  width: number
  height: number
  gap: number
  fontSize: number
}

/** The area of a letter with its leading, in squares of the font size. */
const LETTER_AREA = 0.7

function readerCss({ width, height, gap, fontSize }: TextArea): string {
  return `:host > div {
  width: ${width}px; height: ${height}px; column-width: ${width}px; column-gap: ${gap}px; column-fill: auto;
  font: ${fontSize}px/1.5 Bookerly, Georgia, "Times New Roman", serif; text-align: justify; hyphens: auto; overflow-wrap: break-word;
}
section { break-before: auto !important; }
div.${CLASS.pageBreak}:not(:last-child) { break-after: column !important; }
div.${CLASS.pageBreak} + * { break-before: column !important; }
img { max-height: ${height}px; object-fit: contain; break-inside: avoid; }
.${CLASS.illus}.${CLASS.full} img { max-height: calc(${height}px - 2em); }
a { color: inherit; pointer-events: none; }`
}

/** Returns the box of columns. It is in a shadow tree, which keeps the book's styles and the window's apart. */
function setSection(host: HTMLElement, { css, meta }: BookPackage, xhtml: string, area: TextArea): HTMLElement {
  const style = document.createElement('style')
  style.textContent = css + readerCss(area)
  const columns = document.createElement('div')
  columns.lang = pageLanguage(meta.language)
  columns.dir = textDirection(meta.language)
  columns.innerHTML = xhtml
  for (const link of columns.querySelectorAll('a')) link.tabIndex = -1
  const shadow = host.shadowRoot ?? host.attachShadow({ mode: 'open' })
  shadow.replaceChildren(style, columns)
  return columns
}

async function countPages(columns: HTMLElement, { width, gap }: TextArea): Promise<number> {
  await Promise.allSettled([...columns.querySelectorAll('img')].map((picture) => picture.decode()))
  // Fonts are only asked for by a layout.
  columns.getBoundingClientRect()
  await document.fonts.ready
  return Math.max(1, Math.round((columns.scrollWidth + gap) / (width + gap)))
}

/** Pages count from 0. `shownRef` takes the element that shows the page, `countingRef` a hidden one beside it. */
export function useKindlePages(pkg: BookPackage, area: TextArea) {
  const shownRef = useRef<HTMLDivElement>(null)
  const countingRef = useRef<HTMLDivElement>(null)
  const sections = useMemo(
    () => [...(pkg.titlePage ? [{ title: 'Title page', xhtml: pkg.titlePage }] : []), ...pkg.chapters],
    [pkg],
  )
  // A share of its section rather than a page, so that the reader stays in place when the text reflows.
  const [place, setPlace] = useState({ section: 0, share: 0 })
  const [counted, setCounted] = useState({ area, pages: new Map<number, number>() })

  const known = counted.area === area ? counted.pages : undefined
  const lettersPerPage = (area.width * area.height) / (LETTER_AREA * area.fontSize ** 2)
  const counts = sections.map(({ xhtml }, at) => known?.get(at) ?? Math.ceil(xhtml.length / lettersPerPage))
  let pages = 0
  const starts: number[] = []
  for (const count of counts) {
    starts.push(pages)
    pages += count
  }
  const column = Math.round(place.share * ((counts[place.section] ?? 1) - 1))

  const sectionInView = useEffectEvent(() => place.section)
  useEffect(() => {
    const host = countingRef.current
    let stopped = false
    async function countAll(host: HTMLElement): Promise<void> {
      const pages = new Map<number, number>()
      for await (const _ of timeSliced(sections)) {
        if (stopped) return
        const at = pages.has(sectionInView()) ? sections.findIndex((_, at) => !pages.has(at)) : sectionInView()
        pages.set(at, await countPages(setSection(host, pkg, sections[at]?.xhtml ?? '', area), area))
        if (!stopped) setCounted({ area, pages })
      }
    }
    if (host) void countAll(host)
    return () => {
      stopped = true
    }
  }, [pkg, sections, area])

  const xhtml = sections[place.section]?.xhtml ?? ''
  useLayoutEffect(() => {
    if (shownRef.current) setSection(shownRef.current, pkg, xhtml, area)
  }, [pkg, xhtml, area])

  return {
    shownRef,
    countingRef,
    sections,
    section: place.section,
    column,
    page: (starts[place.section] ?? 0) + column,
    pages,
    /** Until it is false, sections that were not counted yet go by an estimate. */
    counting: known?.size !== sections.length,
    goToSection: (section: number) => setPlace({ section, share: 0 }),
    turnTo(wanted: number): void {
      const page = clamp(wanted, 0, pages - 1)
      const section = starts.findLastIndex((start) => start <= page)
      setPlace({ section, share: (page - (starts[section] ?? 0)) / Math.max(1, (counts[section] ?? 1) - 1) })
    },
  }
}
