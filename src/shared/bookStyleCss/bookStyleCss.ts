import { CLASS, PROPERTY } from '../book/markup'
import { type BookStyle, DEFAULT_BOOK_STYLE } from '../bookStyle/bookStyle'
import { SPACED_GAP } from '../bookStyle/sizes'
import { dropCapCss } from './dropCapCss'
import { frontMatterCss, titleSizeCss } from './frontMatterCss'
import { chapterNumberCss, chapterTitleCss, headingFontCss, sectionCapsCss } from './headingCss'
import { ornamentCss } from './ornamentCss'
import { roleStylesCss } from './roleStylesCss'
import { type Direction, lines, rule, startSide, type Target } from './rules'
import { workbookCss } from './workbookCss'

const SPACED = `text-indent: 0; margin: 0 0 ${SPACED_GAP}`

/**
 * Where a book departs from `BASE_CSS`, which every caller puts first; so the default style gives the empty text.
 * For the screen, the rules are to be nested in the rule of the editing area, which they call `&`.
 *
 * Their order is a contract: of two rules the later wins, and the author's own overrides come last.
 */
export function bookStyleCss(style: BookStyle, target: Target, direction: Direction = 'ltr'): string {
  const css = lines(
    target === 'screen' && bodyTextCss(style, direction),
    style.paragraphs === 'spaced' && rule('p', SPACED),
    headingFontCss(style),
    chapterTitleCss(style, direction),
    style.headingOrnament && ornamentCss(style, target, direction),
    chapterNumberCss(style, target, direction),
    style.dropCap && dropCapCss(style.dropCap, target, direction),
    frontMatterCss(style, target, direction),
    contentsCss(style, target),
    style.sectionCaps && sectionCapsCss(direction),
    target !== 'screen' && titleSizeCss(style),
    style.workbook && workbookCss(style, target).trimStart(),
    roleStylesCss(style.styles, style.headingFont, direction),
  )
  return css && `\n/* This book's settings */\n${css}\n`
}

/** Print sets these with its pages, and an e-book leaves them to its reader. */
function bodyTextCss({ lineSpacing, justify, hyphenate }: BookStyle, direction: Direction): string {
  return rule(
    '&',
    lineSpacing !== DEFAULT_BOOK_STYLE.lineSpacing && `line-height: ${lineSpacing}`,
    !justify && `text-align: ${startSide(direction)}`,
    hyphenate && 'hyphens: auto; -webkit-hyphens: auto',
  )
}

function contentsCss({ contentsSpacing, contentsSize }: BookStyle, target: Target): string {
  const list = `.${CLASS.tocList}`
  return lines(
    contentsSpacing === 'tight' && rule(`${list} li`, 'margin: 0.12em 0'),
    contentsSpacing === 'open' && rule(`${list} li`, 'margin: 0.9em 0'),
    contentsSize === 'small' && rule(list, 'font-size: 0.88em'),
    contentsSize === 'small' && target === 'screen' && rule('&', `${PROPERTY.contentsSize}: 0.88`),
  )
}
