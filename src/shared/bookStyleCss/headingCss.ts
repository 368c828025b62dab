import { ATTRIBUTE, CLASS, frontClass } from '../book/markup'
import type { BookStyle } from '../bookStyle/bookStyle'
import { numbersOn } from '../bookStyle/chapterNumbers'
import { roleParagraph, titlePageLine, titleSheetLine } from '../bookStyle/roles'
import { HEADING_SIZES, headingWeightOf } from '../bookStyle/sizes'
import { type Direction, fontFamily, lines, rule, SMALL_CAPS, startSide, type Target, UPPERCASE } from './rules'

const SHEET_TITLE_LINES = ['title', 'subtitle', 'author'].map(titleSheetLine).join(', ')
const BOOK_TITLE_LINES = [
  titlePageLine(CLASS.bookTitle),
  titlePageLine(CLASS.bookAuthor),
  `.${frontClass('title')} .${CLASS.bookSubtitle}`,
].join(', ')

export function headingFontCss({ headingFont }: BookStyle, target: Target): string {
  const font = fontFamily(headingFont)
  return lines(
    rule('h1, h2, h3, h4, h5, h6', font),
    rule(target === 'screen' ? SHEET_TITLE_LINES : BOOK_TITLE_LINES, font),
  )
}

export function chapterTitleCss(style: BookStyle): string {
  const place = style.headingAlign !== 'center' && `text-align: ${style.headingAlign}`
  return lines(
    rule(
      'h1',
      place,
      style.headingSize !== 'medium' && `font-size: ${HEADING_SIZES[style.headingSize]}`,
      letterCase(style, style.headingOrnament ? '0.08em' : '0.06em'),
      headingWeightOf(style) !== 700 && titleWeight(style),
    ),
    rule(roleParagraph('chapter_subtitle'), place),
  )
}

export function chapterNumberCss(style: BookStyle, target: Target): string {
  if (!numbersOn(style)) return ''
  if (target === 'screen') return rule(`h1[${ATTRIBUTE.chapterNumber}]::before`, numberOnScreen(style))
  // On the title's line the number is a part of the title, and has its look.
  if (style.chapterNumberPlace === 'inline') return ''
  const number = `p.${CLASS.chapterNumber}`
  return lines(
    rule(
      number,
      style.chapterNumberStyle === 'title' ? titleLook(style) : labelLook(style, '1.5em', '0.9em'),
      fontFamily(style.headingFont),
      'page-break-after: avoid; break-after: avoid',
    ),
    rule(`${number} + h1`, 'margin-top: 0'),
  )
}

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
function numberOnScreen(style: BookStyle): string {
  const content = `content: attr(${ATTRIBUTE.chapterNumber})`
  if (style.chapterNumberPlace === 'inline') return `${content} " "`
  if (style.chapterNumberStyle === 'title') {
    return `${content}; display: block; margin: 0 0 0.3em; text-indent: 0; text-align: ${style.headingAlign}`
  }
  return `${content}; ${labelLook(style, '0', '0.55em')}; font-variant: normal`
}

function labelLook(style: BookStyle, above: string, size: string): string {
  return (
    `display: block; margin: ${above} 0 0.7em; font-size: ${size}; font-weight: normal; font-style: normal; ` +
    `line-height: 1.3; letter-spacing: 0.14em; ${UPPERCASE}; text-indent: 0; text-align: ${style.headingAlign}`
  )
}

function titleLook(style: BookStyle): string {
  const look =
    `display: block; margin: 1.5em 0 0.3em; font-size: ${HEADING_SIZES[style.headingSize]}; ${titleWeight(style)}; ` +
    `font-style: normal; line-height: 1.25; text-indent: 0; text-align: ${style.headingAlign}`
  return style.headingCase === 'normal' ? look : `${look}; ${letterCase(style, '0.06em')}`
}

function titleWeight(style: BookStyle): string {
  const weight = headingWeightOf(style)
  return `font-weight: ${{ 400: 'normal', 700: 'bold' }[weight] ?? weight}`
}

function letterCase({ headingCase }: BookStyle, capitalsSpacing: string): string {
  return {
    normal: '',
    uppercase: `${UPPERCASE}; letter-spacing: ${capitalsSpacing}`,
    smallcaps: SMALL_CAPS,
    titlecase: 'text-transform: capitalize',
  }[headingCase]
}
