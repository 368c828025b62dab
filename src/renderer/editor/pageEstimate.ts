// How many printed pages the open page fills, told from its height on screen. Lengths are pixels before the zoom.

import { type RefObject, useEffect, useRef, useState } from 'react'
import { shallow } from 'zustand/shallow'
import { CLASS } from '../../shared/book/markup'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'

interface ForcedBreak {
  top: number
  bottom: number
}

/** Where printed pages would end. After a forced break a page starts again. */
export function pageBreakPositions(textHeight: number, pageHeight: number, forced: readonly ForcedBreak[]): number[] {
  const breaks: number[] = []
  let start = 0
  const fillUpTo = (limit: number) => {
    for (let at = start + pageHeight; at < limit - 1; at += pageHeight) breaks.push(at)
  }
  for (const { top, bottom } of forced.toSorted((a, b) => a.top - b.top)) {
    fillUpTo(top)
    breaks.push(bottom)
    start = bottom
  }
  fillUpTo(textHeight)
  return breaks
}

/** Measures the element that gets the returned ref, now and on every edit or resize. */
export function usePageEstimate(
  inchesOfText: number,
  drawBreaks: boolean,
  tell?: (pages: number) => void,
): { ref: RefObject<HTMLDivElement | null>; breaks: number[] } {
  const ref = useRef<HTMLDivElement>(null)
  const [breaks, setBreaks] = useState<number[]>([])
  useEffect(() => {
    const text = ref.current
    if (!text || !(tell || drawBreaks)) return
    const pageHeight = Math.max(1, inchesOfText) * PIXELS_PER_INCH
    const watcher = new ResizeObserver(() => {
      const found = pageBreakPositions(text.scrollHeight, pageHeight, forcedBreaks(text))
      tell?.(found.length + 1)
      if (drawBreaks) setBreaks((old) => (shallow(old, found) ? old : found))
    })
    watcher.observe(text)
    // A short page keeps its minimum height whatever is put in it. Observing anew measures after the next layout.
    const edits = new MutationObserver(() => {
      watcher.unobserve(text)
      watcher.observe(text)
    })
    edits.observe(text, { childList: true, characterData: true, subtree: true })
    return () => {
      watcher.disconnect()
      edits.disconnect()
    }
  }, [inchesOfText, drawBreaks, tell])
  return { ref, breaks: drawBreaks ? breaks : [] }
}

function forcedBreaks(text: HTMLElement): ForcedBreak[] {
  const origin = text.getBoundingClientRect()
  const zoom = origin.width / text.offsetWidth || 1
  // A picture book's page that shows one side at a time hides its page break.
  const shown = [...text.getElementsByClassName(CLASS.pageBreakLine)].filter((block) => block.getClientRects().length)
  return shown.map((block) => {
    const { top, bottom } = block.getBoundingClientRect()
    return { top: (top - origin.top) / zoom, bottom: (bottom - origin.top) / zoom }
  })
}
