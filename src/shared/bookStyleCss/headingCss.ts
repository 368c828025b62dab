/*
 * Writes the look of chapter titles, their numbers and the section headings. The title, its
 * subtitle and its number take their side from titleAlign, so they move together. On screen the
 * number is generated inside the h1 and inherits from it; in print and e-book it is a paragraph
 * before the title, which needs its full look spelled out. The helpers at the end turn weights and
 * letter cases into declarations for both.
 */
import { ATTRIBUTE, CLASS, frontClass } from '../book/markup'
import type { BookStyle } from '../bookStyle/bookStyle'
import { numbersOn } from '../bookStyle/chapterNumbers'
import { chapterTitleLook } from '../bookStyle/chapterTitle'
import { roleParagraph, titlePageLine } from '../bookStyle/roles'
import { HEADING_SIZES, headingWeightOf } from '../bookStyle/sizes'
import { twoDecimals } from '../bookStyle/styleValues'
import { titleAlign } from './roleStylesCss'
import { type Direction, fontFamily, lines, rule, SMALL_CAPS, startSide, type Target, UPPERCASE } from './rules'

const BOOK_TITLE_LINES = [
  titlePageLine(CLASS.bookTitle),
  titlePageLine(CLASS.bookAuthor),
  `.${frontClass('title')} .${CLASS.bookSubtitle}`,
].join(', ')

/**
 * An empty heading font gives no declaration, so both rules disappear and the base fonts stay.
 */
export function headingFontCss({ headingFont }: BookStyle): string {
  const font = fontFamily(headingFont)
  return lines(rule('h1, h2, h3, h4, h5, h6', font), rule(BOOK_TITLE_LINES, font))
}

/**
 * Only departures are written: centred, medium and a weight of 700 leave nothing. Capitals are
 * spaced wider when an ornament stands below them.
 */
export function chapterTitleCss(style: BookStyle, direction: Direction): string {
  const align = titleAlign(style, direction)
  const place = align !== 'center' && `text-align: ${align}`
  return lines(
    rule(
      'h1',
      place,
      style.headingSize !== 'medium' && `font-size: ${HEADING_SIZES[style.headingSize]}`,
      letterCase(style.headingCase, style.headingOrnament ? '0.08em' : '0.06em'),
      headingWeightOf(style) !== 700 && fontWeight(headingWeightOf(style)),
    ),
    rule(roleParagraph('chapter_subtitle'), place),
  )
}

export function chapterNumberCss(style: BookStyle, target: Target, direction: Direction): string {
  if (!numbersOn(style)) return ''
  const align = titleAlign(style, direction)
  if (target === 'screen') return rule(`h1[${ATTRIBUTE.chapterNumber}]::before`, numberOnScreen(style, align))
  // On the title's line the number is a part of the title, and has its look.
  if (style.chapterNumberPlace === 'inline') return ''
  const number = `p.${CLASS.chapterNumber}`
  // The number brings the space above with it, so the title after it gives up its own; otherwise
  // that space would part the two. The number must also not be left alone at the foot of a page.
  return lines(
    rule(
      number,
      style.chapterNumberStyle === 'title' ? titleLook(style, align) : quietNumber(style, align),
      fontFamily(chapterTitleLook(style).font),
      'page-break-after: avoid; break-after: avoid',
    ),
    rule(`${number} + h1`, 'margin-top: 0'),
  )
}

/**
 * The h3 rule has to come second: it is as specific as the shared one and replaces its letter
 * spacing of 0.12em.
 */
export function sectionCapsCss(direction: Direction): string {
  return lines(
    rule(
      'h2, h3',
      'margin: 1.8em 0 0.8em; font-size: 1em; font-weight: normal; line-height: 1.3',
      `text-align: ${startSide(direction)}; ${UPPERCASE}; letter-spacing: 0.12em`,
    ),
    rule('h3', 'letter-spacing: 0.08em; font-style: italic'),
  )
}

/** Here the number stands inside the title, and inherits its size, weight and case. */
function numberOnScreen(style: BookStyle, align: string): string {
  const content = `content: attr(${ATTRIBUTE.chapterNumber})`
  if (style.chapterNumberPlace === 'inline') return `${content} " "`
  if (style.chapterNumberStyle === 'title') {
    return `${content}; display: block; margin: 0 0 0.3em; text-indent: 0; text-align: ${align}`
  }
  // The em here is the title's, so the label's size is divided by it: in a title of 2.5em, 0.9 /
  // 2.5 gives 0.36em, which is again 0.9em of the text. Small capitals would be inherited too, and
  // are switched off.
  const size = twoDecimals(LABEL_SIZE / chapterTitleLook(style).size)
  return `${content}; ${labelLook(align, 0, size)}; font-variant: normal`
}

/** With as much room above as the title has on screen, where the number stands inside it. */
function quietNumber(style: BookStyle, align: string): string {
  const { size, above } = chapterTitleLook(style)
  // The title's space is in em of the title, and the label's margin in em of the label. With a
  // title of 2em and 1.8em above it, 1.8 × 2 / 0.9 gives 4em.
  return labelLook(align, twoDecimals((above * size) / LABEL_SIZE), LABEL_SIZE)
}

/** In em of the text. */
const LABEL_SIZE = 0.9

function labelLook(align: string, above: number, size: number): string {
  return (
    `display: block; margin: ${above}em 0 0.7em; font-size: ${size}em; font-weight: normal; font-style: normal; ` +
    `line-height: 1.3; letter-spacing: 0.14em; ${UPPERCASE}; text-indent: 0; text-align: ${align}`
  )
}

/**
 * The space above needs no conversion here, since the number is as large as the title.
 */
function titleLook(style: BookStyle, align: string): string {
  const { size, above, weight, italic, letters } = chapterTitleLook(style)
  const look =
    `display: block; margin: ${above}em 0 0.3em; font-size: ${size}em; ${fontWeight(weight)}; ` +
    `font-style: ${italic ? 'italic' : 'normal'}; line-height: 1.25; text-indent: 0; text-align: ${align}`
  return letters === 'normal' ? look : `${look}; ${letterCase(letters, '0.06em')}`
}

/**
 * Weights without a keyword stay numbers: 600 gives “font-weight: 600”.
 */
function fontWeight(weight: number): string {
  return `font-weight: ${{ 400: 'normal', 700: 'bold' }[weight] ?? weight}`
}

/**
 * The spacing passed in is for capitals only; small capitals bring their own. “normal” gives the
 * empty text, which rule skips.
 */
function letterCase(letters: BookStyle['headingCase'], capitalsSpacing: string): string {
  return {
    normal: '',
    uppercase: `${UPPERCASE}; letter-spacing: ${capitalsSpacing}`,
    smallcaps: SMALL_CAPS,
    titlecase: 'text-transform: capitalize',
  }[letters]
}
