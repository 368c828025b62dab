// The stylesheets for paper: the printed book's, and that of a reading copy printed at home. Each lies between the
// e-book's structure and the book's own style, and sets only what paper needs.

import type { BookMeta } from '../book/details/details'
import { textDirection } from '../book/languages'
import { CLASS, frontClass, PROPERTY, sizeClass } from '../book/markup'
import { isOneSidedSpiral } from '../book/paper/bindings'
import { DEFAULT_TEXT_SIZE, type PageSetup, textSizeOf } from '../book/paper/pageSetup'
import { PAGE_SIZES, PIXELS_PER_INCH, POINTS_PER_INCH } from '../book/paper/pageSizes'
import { PRINTER_PAPER } from '../book/paper/printLimits'
import { type BookStyle, DEFAULT_BOOK_STYLE } from '../bookStyle/bookStyle'
import { BASE_CSS } from '../bookStyleCss/baseCss'
import { bookStyleCss } from '../bookStyleCss/bookStyleCss'
import { pageCss, TYPED_CSS } from '../bookStyleCss/pageCss'
import { cssString, fontFamily, inch, lines } from '../bookStyleCss/rules'
import { FONT_STACKS } from '../fonts/fontList'
import { clamp, clipText, decimal } from '../values'
import { bleedCuts, leftAndRight, oversizePage, textHeightOf, textWidthOf } from './figures'
import type { HomePaper } from './homePrint'
import type { PodSpec } from './podSpec'
import { leastMargin } from './printerChecks'

/** The names that the sheet shares with the page that lays the book out. */
export const PAPER = {
  /** Counter styles with one symbol for each page of the book. */
  heads: 'book-heads',
  folios: 'book-folios',
  /** A box with a running head's look and room, in which to try its length. */
  headRuler: 'head-ruler',
  filledPage: 'filled-page',
  filledWords: 'filled-words',
  /** A filled page that is half of a spread, and a box of words on it. */
  spreadPage: 'spread-page',
  spreadText: 'spread-text',
  /** Where such a page keeps what runs to its edges. */
  toEdge: 'data-to-edge',
  /** An empty box, by which the words are measured. */
  spreadWordsArea: 'spread-words-area',
  onVerso: 'on-verso',
  /** Around a block that is wider than the page. */
  clipped: 'clipped',
  /** Where a link keeps its address: paper has no live links. */
  address: 'data-href',
} as const

const PRINT_DEFAULTS = { headSize: '8.5pt', folioSize: '9pt' }

/** In inches, the height of a running head's or a folio's line, and what it takes with the least space to the text. */
const MARGIN_LINE = 0.12
export const MARGIN_LINE_ROOM = 0.15

const perPage = (symbols: string) => `counter(page, ${symbols})`

/** Whether a stylesheet shows the heads or the folios at all. */
export function printsInMargin(css: string, symbols: string): boolean {
  return css.includes(perPage(symbols))
}

export function headText(title: string): string {
  return title.replace(/["\\]/g, '') || 'Untitled'
}

const ONE_LINE = `line-height: ${MARGIN_LINE}in; white-space: nowrap`
const HEAD_LOOK = `font-size: ${PRINT_DEFAULTS.headSize}; letter-spacing: 0.08em; text-transform: uppercase`

/**
 * The printer of copies wants the lines in the margins so far from the trim that a running head would stand on the text
 * like its first line. A full page leaves the rest of a line empty at its foot, so half of that goes above the text:
 * every page still ends with the same word as in the book's other files.
 */
function marginsForCopies(setup: PageSetup, { lineSpacing }: BookStyle, pod: PodSpec): PageSetup['margins'] {
  const { top, bottom } = setup.margins
  const rest = textHeightOf(setup) % ((textSizeOf(setup) * lineSpacing) / POINTS_PER_INCH)
  const room = bottom - leastMargin(setup, pod) - MARGIN_LINE_ROOM
  const moved = decimal(clamp(rest / 2, 0, Math.max(0, room)), 2)
  return { ...setup.margins, top: top + moved, bottom: bottom - moved }
}

/** In inches. Added to the side margins, so that no noise in the figures makes the page area a pixel wider. */
const ROUNDING = 0.0005

/**
 * In inches. What rises above a page's first line, as accents do in close lines, Chromium cuts off and prints at the foot
 * of the page before. So the page area extends this far into the upper and the lower margin, and each page pads it back.
 */
const INK_ROOM = 0.125

/**
 * Chromium clips what leaves the page area. So the area extends this far into both side margins, and the sections pad it
 * back: content that is too wide then visibly runs into the margin. Chromium also widens the area to whole pixels. It is
 * given as many as there is room for, or lines would take in words that do not fit on them on screen.
 */
function overhangOf(textWidth: number, narrowest: number): number {
  const pixels = Math.floor(decimal((textWidth + 2 * narrowest) * PIXELS_PER_INCH))
  return Math.max(0, (pixels / PIXELS_PER_INCH - textWidth) / 2)
}

function measuresOf(setup: PageSetup, style: BookStyle, language: string, pod?: PodSpec) {
  const trim = PAGE_SIZES[setup.size]
  const margins = pod ? marginsForCopies(setup, style, pod) : setup.margins
  const cuts = bleedCuts(setup, pod)
  const sides = { inside: margins.left + cuts.inside, outside: margins.right + cuts.outside }
  // A line stands in the middle of its margin, or as much nearer to the text as keeps it where the printer wants it.
  const clearance = (margin: number) =>
    Math.max(0, Math.min(2 * leastMargin(setup, pod) + MARGIN_LINE - margin, margin - MARGIN_LINE))
  return {
    aboveHead: cuts.top + clearance(margins.top),
    belowFolio: cuts.bottom + clearance(margins.bottom),
    width: trim.width + cuts.inside + cuts.outside,
    height: trim.height + cuts.top + cuts.bottom,
    top: margins.top + cuts.top,
    bottom: margins.bottom + cuts.bottom,
    odd: leftAndRight(sides, 'odd', setup, language),
    even: leftAndRight(sides, 'even', setup, language),
    overhang: overhangOf(textWidthOf(setup), Math.min(sides.inside, sides.outside)),
    textWidth: textWidthOf(setup),
  }
}

type Measures = ReturnType<typeof measuresOf>

function padOverhang(overhang: number): string {
  return `section, .${PAPER.clipped} { padding-inline: ${inch(overhang)}; }
.${PAPER.clipped} { margin-inline: ${inch(-overhang)}; overflow-x: clip; }`
}

function pages(m: Measures, style: BookStyle, rtl: boolean): string {
  const margins = ([left, right]: [number, number]) =>
    `margin-left: ${inch(left - m.overhang + ROUNDING)}; margin-right: ${inch(right - m.overhang + ROUNDING)};`
  const content = (shown: boolean, symbols: string) => `content: ${shown ? perPage(symbols) : 'none'}; ${ONE_LINE}`
  // In a book that reads right to left, the browser calls page 1 a left page.
  const [left, right] = rtl ? [m.odd, m.even] : [m.even, m.odd]
  return `@page {
  size: ${inch(m.width)} ${inch(m.height)}; margin-top: ${inch(m.top - INK_ROOM)}; margin-bottom: ${inch(m.bottom - INK_ROOM)};
  @top-center { ${content(style.runningHeads, PAPER.heads)}; margin-bottom: ${inch(-INK_ROOM)}; padding: ${inch(m.aboveHead)} ${inch(m.overhang)} 0; ${HEAD_LOOK}; }
  @bottom-center { ${content(style.pageNumbers, PAPER.folios)}; margin-top: ${inch(-INK_ROOM)}; padding-bottom: ${inch(m.belowFolio)}; font-size: ${PRINT_DEFAULTS.folioSize}; }
}
body { padding-block: ${inch(INK_ROOM)}; box-decoration-break: clone; }
@page :left { ${margins(left)} }
@page :right { ${margins(right)} }
.${PAPER.headRuler} { width: ${inch(m.textWidth)}; ${ONE_LINE}; ${HEAD_LOOK}; }
${padOverhang(m.overhang)}`
}

/** The space that keeps an empty paragraph open would make its column wider than on screen. */
const EMPTY_CELL = `:is(td, th) > p.${CLASS.blank} { width: 0; }`

function text(setup: PageSetup, style: Pick<BookStyle, 'lineSpacing' | 'justify' | 'hyphenate'>): string {
  const size = setup.fontSize || DEFAULT_TEXT_SIZE
  // The heads and the folios take their font from `html`.
  return `html { ${fontFamily(setup.fontFamily || FONT_STACKS.georgia)}; font-size: ${size}; ${PROPERTY.bookText}: ${size}; }
body { margin: 0; line-height: ${style.lineSpacing}; text-align: ${style.justify ? 'justify' : 'start'}; hyphens: ${style.hyphenate ? 'auto' : 'manual'}; overflow-wrap: break-word; orphans: 2; widows: 2; }
h1, h2, h3, h4, h5, h6 { break-inside: avoid; }
.${CLASS.runningTitle} { display: none; }
[${PAPER.address}] { color: LinkText; text-decoration: underline; }
${EMPTY_CELL}`
}

/** A heading may leave a picture. Were all of a page bound together, the browser would leave the heading at its foot. */
const KEPT_WITH_NEXT = `.${CLASS.tocPart} { break-after: avoid; }
.${CLASS.keepNext}:has(+ :is(h1, h2, h3, h4, h5, h6)) { break-after: auto; }`

/** A later rule wins over an earlier one for the same section. */
function breaks(style: BookStyle, oneSided: boolean): string {
  const [recto, verso] = oneSided ? ['page', 'page'] : ['recto', 'verso']
  const ontoRecto = ['title', 'dedication', 'epigraph', 'contents'].map((kind) => `.${frontClass(kind)}`).join(', ')
  return `.${CLASS.titlePage}, ${ontoRecto} { break-before: ${recto}; }
.${frontClass('copyright')} { break-before: ${verso}; }
.${CLASS.bodyPage} { break-before: ${style.chapterStart === 'right' ? recto : 'page'}; }
.${CLASS.partPage} { break-before: ${recto}; break-after: page; }
.${CLASS.opensRight} { break-before: ${recto}; }
.${CLASS.opensLeft} { break-before: ${verso}; }
.${CLASS.opensNext} { break-before: page; }
.${CLASS.breakNext} { break-after: page; }
.${CLASS.breakRecto} { break-after: recto; }
.${CLASS.breakVerso} { break-after: verso; }
${KEPT_WITH_NEXT}
.${CLASS.illus}.${CLASS.full}, .${CLASS.picture}.${CLASS.alone} { break-before: page; break-after: page; }`
}

// The number hangs beside the entry's last line, in the room that the list keeps free: writing the numbers in must not
// move a line. Both are positioned so that the PDF has each number after its title.
const CONTENTS = `.${CLASS.tocList} a, .${CLASS.tocPage} { position: relative; }
.${CLASS.tocList} a { display: block; break-inside: avoid; color: inherit; text-decoration: none; }
.${CLASS.tocPage} { float: inline-end; width: 3em; margin-inline-end: -3em; text-align: end; white-space: nowrap; }`

/**
 * A picture can reach the sheet's edges only on a page that has no margins. The border takes up what `finishPdf` cuts
 * off that page. The white shadow keeps the picture from showing along the edges of the words' band.
 */
function filledPages(m: Measures): string {
  const filled = `.${PAPER.filledPage}`
  const padding = ([left, right]: [number, number]) => `padding: 0.5em ${inch(right)} ${inch(m.bottom)} ${inch(left)};`
  const pixels = (length: number) => Math.ceil(decimal(length * PIXELS_PER_INCH))
  const page = oversizePage(m)
  const [width, height] = [pixels(page.width), pixels(page.height)]
  const excess = `${height - pixels(m.height)}px ${width - pixels(m.width)}px 0 0`
  return `@page whole-sheet { size: ${width}px ${height}px; margin: ${inch(-INK_ROOM)} 0; @top-center { content: none; } @bottom-center { content: none; } }
${filled} { page: whole-sheet; break-before: page; break-after: page; position: relative; box-sizing: border-box; width: ${width}px; height: ${height}px; border: solid transparent; border-width: ${excess}; margin-inline: ${inch(-m.overhang)}; contain: strict; }
section:has(> ${filled}:first-child, > .${CLASS.runningTitle} + ${filled}) { padding-top: 0; }
${filled} > p.${CLASS.picture} { height: 0; margin: 0; line-height: 0; }
${filled} img.${sizeClass('page')} { position: absolute; inset: 0; height: 100%; max-height: none; object-fit: cover; }
.${PAPER.filledWords} { position: absolute; inset: auto 0 0; ${padding(m.odd)} background: #fff; box-shadow: 0 1in 0 1in #fff; }
.${PAPER.onVerso} > .${PAPER.filledWords} { ${padding(m.even)} }
.${PAPER.filledWords} > :first-child { margin-top: 0; }
.${PAPER.filledWords} > :last-child { margin-bottom: 0; }
.${PAPER.spreadPage} { text-indent: 0; hyphens: manual; print-color-adjust: exact; }
.${PAPER.spreadPage} img { max-height: none; object-fit: fill; }`
}

export function printBookCss(
  setup: PageSetup,
  { language }: Pick<BookMeta, 'language'>,
  style: BookStyle = DEFAULT_BOOK_STYLE,
  pod?: PodSpec,
): string {
  const direction = textDirection(language)
  const measures = measuresOf(setup, style, language, pod)
  return lines(
    BASE_CSS,
    pages(measures, style, direction === 'rtl'),
    text(setup, style),
    pageCss(setup, style),
    breaks(style, isOneSidedSpiral(setup)),
    CONTENTS,
    filledPages(measures),
    bookStyleCss(style, 'print', direction),
  )
}

const READING_NOTES_MARGIN = 2.2
const READING_OTHER_MARGIN = 0.9
const READING = { top: 0.85, bottom: 0.9, overhang: 0.25 }
const READING_TEXT = { lineSpacing: 1.8, justify: false, hyphenate: false }

/** What fits on two lines beside the chapter's title. More would reach the edge, where a printer cannot print. */
const DRAFT_TITLE_LETTERS = 48

function draftHead(title: string): string {
  return `${clipText(headText(title), DRAFT_TITLE_LETTERS)} · draft`
}

function draftPages(paper: HomePaper, title: string, date: string, [left, right]: [number, number]): string {
  const { width, height } = PRINTER_PAPER[paper]
  const { top, bottom, overhang } = READING
  const box = (edge: string, side: string, content: string) =>
    `@${edge}-${side} { content: ${content}; padding-${side}: ${inch(overhang)}; font-size: ${PRINT_DEFAULTS.headSize}; color: #555; }`
  const margins = `margin-left: ${inch(left - overhang)}; margin-right: ${inch(right - overhang)};`
  return `@page {
  size: ${inch(width)} ${inch(height)}; margin-top: ${inch(top)}; margin-bottom: ${inch(bottom)};
  ${box('top', 'left', `${cssString(draftHead(title))}; letter-spacing: 0.06em; text-transform: uppercase`)}
  ${box('top', 'right', `${perPage(PAPER.heads)}; padding-left: 1em; white-space: nowrap`)}
  ${box('bottom', 'left', cssString(`Printed ${date}`))}
  ${box('bottom', 'right', '"Page " counter(page) " of " counter(pages)')}
}
@page :left { ${margins} }
@page :right { ${margins} }
${padOverhang(overhang)}
.${PAPER.headRuler} { width: ${inch((width - left - right) / 2)}; white-space: nowrap; font-size: ${PRINT_DEFAULTS.headSize}; }
img { max-height: ${inch(height - top - bottom - 0.5)}; object-fit: contain; }`
}

// The contents' numbers would be the book's, and the title page is not as tall as its sheet.
const DRAFT_BLOCKS = `${KEPT_WITH_NEXT}
.${CLASS.keep} { break-inside: avoid; }
.${CLASS.tocPage} { display: none; }
.${CLASS.tocList} a { color: inherit; text-decoration: none; }
.${CLASS.partPage}, .${CLASS.frontMatter} { padding-top: 0; }
.${frontClass('title')} .${CLASS.bookColophon} { position: static; }
.${CLASS.bookNote} { margin: 0.8em 0; padding: 0.4em 0.8em; border-inline-start: 3px solid #999; color: #333; font-size: 0.9em; font-style: italic; white-space: pre-wrap; break-inside: avoid; }
.${CLASS.bookNote}::before { content: "NOTE  "; font-style: normal; font-weight: bold; font-size: 0.8em; letter-spacing: 0.08em; }`

/** Open lines on ordinary paper. Page breaks and the sides that pages open on are ignored. */
export function draftPrintCss(
  paper: HomePaper,
  { title, language }: Pick<BookMeta, 'title' | 'language'>,
  setup: PageSetup,
  style: BookStyle,
  date: string,
  notesMargin = true,
): string {
  const direction = textDirection(language)
  const even = (READING_NOTES_MARGIN + READING_OTHER_MARGIN) / 2
  const [start, end] = notesMargin ? [READING_OTHER_MARGIN, READING_NOTES_MARGIN] : [even, even]
  return lines(
    BASE_CSS,
    draftPages(paper, title.trim(), date, direction === 'rtl' ? [end, start] : [start, end]),
    text({ ...setup, fontSize: '12pt' }, READING_TEXT),
    TYPED_CSS,
    bookStyleCss(style, 'print', direction),
    DRAFT_BLOCKS,
  )
}
