// What a page has on screen and on paper alike, and an e-book leaves to its reader: where the text starts, how tall a
// picture may be, and the lines and spaces as the author typed them.

import { CLASS, frontClass, PROPERTY } from '../book/markup'
import type { PageSetup } from '../book/paper/pageSetup'
import { PAGE_SIZES } from '../book/paper/pageSizes'
import type { BookStyle } from '../bookStyle/bookStyle'
import { titlePageLine } from '../bookStyle/roles'
import { textHeightOf } from '../print/figures'
import { clamp, decimal } from '../values'
import { afterEpigraphCss, betweenStanzas } from './baseCss'
import { titleSizeCss } from './frontMatterCss'
import { inch, lines, PRIVATE_BETWEEN } from './rules'

const [title, copyright, dedication, epigraph] = ['title', 'copyright', 'dedication', 'epigraph'].map(
  (kind) => `.${frontClass(kind)}`,
)

// Only the e-book's section and the printed one are `section` elements.
const COPYRIGHT_SIZE = `${copyright} { font-size: var(${PROPERTY.copyrightSize}, 0.85em); }`

/** The boxes in the margins of classic lists' lines. On screen the stylesheet writes what is in them. */
const MARKERS = `.${CLASS.marker}, [data-marker]::before`

export const TYPED_CSS = `p, h1, h2, h3, h4, h5, h6, li, td, th { white-space: pre-wrap; }
p.${CLASS.blank} { height: 1lh; }
p.${CLASS.typedIndent}:not(.${CLASS.dropCap}) { text-indent: calc(var(${PROPERTY.tabs}, 1) * 1.5em); }
${MARKERS} { display: inline-block; min-width: 1.3em; text-indent: 0; }
${afterEpigraphCss(PRIVATE_BETWEEN)}
${betweenStanzas('1lh')}
${betweenStanzas('1lh', PRIVATE_BETWEEN)}
.${CLASS.illus} img { display: block; margin-inline: auto; }
.${CLASS.tocList} li { padding-inline-end: 3em; }`

function starts({ size, margins }: PageSetup, { chapterDrop }: BookStyle, between: number): string {
  const { height } = PAGE_SIZES[size]
  const startDepth = `max(0in, var(${PROPERTY.pageStart}, ${decimal(height / 3, 2)}in) - ${margins.top}in)`
  return `.${CLASS.titlePage}, ${title} { box-sizing: border-box; min-height: ${inch(between - 0.02, 2)}; padding-top: ${inch(Math.max(0, height / 3 - margins.top), 2)}; }
${dedication}, ${epigraph} { padding-top: ${startDepth}; }
${titlePageLine(CLASS.bookTitle)}, ${dedication} > :first-child, ${epigraph} > :first-child { margin-top: 0; padding-top: 0; }
${copyright} { display: flex; flex-direction: column; justify-content: flex-end; min-height: ${inch(Math.max(1, between - 0.1), 2)}; }
.${CLASS.bodyPage} { padding-top: ${inch(chapterDrop)}; }
.${CLASS.partPage} { padding-top: ${startDepth}; }`
}

/** A shadow needs room of its own: what reaches over the edge of the text is printed on the neighbouring page. */
function pictures(between: number): string {
  const illus = `.${CLASS.illus}`
  const alone = `.${CLASS.picture}.${CLASS.alone}`
  // Leaves room for a caption.
  const usual = inch(clamp(Math.max(1, between - 0.1) - 0.75, 2, 5), 2)
  return `img { max-height: ${usual}; object-fit: contain; }
${illus} img.${CLASS.frameHairline} { border: 1.5pt solid #000; }
${illus} img.${CLASS.frameMatted} { padding: 5pt 5pt 10pt; border: 1.5pt solid #000; }
${illus}:has(img.${CLASS.shadow}) { margin-top: calc(1em - 9pt); padding-top: 9pt; }
${illus} img.${CLASS.shadow} { box-shadow: 0 3pt 9pt rgba(0, 0, 0, 0.28); }
${illus} img.${CLASS.shadow}:last-child { margin-bottom: 12pt; }
${illus}.${CLASS.full} img, ${alone} img { max-height: ${inch(between - 0.5, 2)}; }
${alone} img { width: 100%; }`
}

/** Where lines are not justified, a Hebrew paragraph of an English book begins on its own side. */
const RAGGED = ':where([dir]) { text-align: start; }'

/** Lies over the base style and under the book's own. */
export function pageCss(setup: PageSetup, style: BookStyle): string {
  const between = textHeightOf(setup)
  return lines(
    TYPED_CSS,
    COPYRIGHT_SIZE,
    titleSizeCss(style),
    !style.justify && RAGGED,
    starts(setup, style, between),
    pictures(between),
  )
}
