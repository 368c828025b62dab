import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import type { PageGeometry } from '../../shared/print/survey'

/** Reads the page from the `@page` rules themselves, so that nothing is measured against other figures than printed. */
export function pageGeometry(style: HTMLStyleElement): PageGeometry {
  const rules = [...(style.sheet?.cssRules ?? [])].filter((rule) => rule instanceof CSSPageRule)
  const declared = (property: string, selector = '') =>
    rules.find((rule) => rule.selectorText === selector)?.style.getPropertyValue(property) ?? ''
  const margin = (edge: string, selector?: string) => Number.parseFloat(declared(`margin-${edge}`, selector)) || 0

  const inkRoom = Number.parseFloat(getComputedStyle(document.body).paddingTop) / PIXELS_PER_INCH || 0

  // A square is written as one length.
  const [width = 0, height = width] = declared('size').split(' ').map(Number.parseFloat)
  const [recto, verso] = document.dir === 'rtl' ? [':left', ':right'] : [':right', ':left']
  return {
    sheet: { width, height },
    area: {
      top: margin('top') + inkRoom,
      left: { recto: margin('left', recto), verso: margin('left', verso) },
      width: width - margin('left', recto) - margin('right', recto),
      height: height - margin('top') - margin('bottom') - 2 * inkRoom,
    },
    inkRoom,
  }
}
