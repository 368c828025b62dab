import { CLASS, frontClass, PROPERTY } from '../book/markup'
import type { BookStyle } from '../bookStyle/bookStyle'
import { type RoleId, roleParagraph, titlePageLine } from '../bookStyle/roles'
import { SUBTITLE_SIZES, TITLE_SIZES } from '../bookStyle/sizes'
import { overTemplateAlign } from './roleStylesCss'
import { type Direction, lines, rule, SMALL_CAPS, startSide, type Target } from './rules'

const UPRIGHT = 'font-style: normal'
/**
 * This needs a positioned title page around it, hence TITLE_PAGE beside each use; otherwise
 * “bottom” would be measured from some box further out. Left and right at 0 stretch the line, so
 * that it is centred over the full width.
 */
const AT_THE_FOOT = 'position: absolute; left: 0; right: 0; bottom: 0; margin: 0; text-align: center'
const titlePage = `.${frontClass('title')}`
const publisher = `${titlePage} .${CLASS.bookPublisher}`
const colophon = `${titlePage} .${CLASS.bookColophon}`

// `pageCss` makes this section as tall as its page.
const TITLE_PAGE = rule(titlePage, 'position: relative')

/**
 * On screen each publisher line is placed by itself, so two in a row would lie on each other; the
 * first is raised by one line. In print the colophon is placed as one block, and its paragraphs
 * keep their normal flow.
 */
const PUBLISHER_AT_THE_FOOT: Record<Target, string> = {
  // The editor has nothing around the mark and the name.
  screen: lines(
    TITLE_PAGE,
    rule(publisher, AT_THE_FOOT, 'text-indent: 0'),
    rule(`${publisher}:has(+ .${CLASS.bookPublisher})`, 'bottom: 1lh'),
  ),
  print: lines(
    TITLE_PAGE,
    // The print sheet makes the section wider than the text by its padding.
    rule(colophon, AT_THE_FOOT, 'padding-inline: inherit'),
    rule(`${colophon} p`, 'margin: 0; text-indent: 0; text-align: center'),
  ),
  // An e-book's page has no foot.
  ebook: '',
}

/** Such lines are often typed in italics as well, and must stand upright all the same. */
const withEmphasis = (...selectors: string[]) => selectors.map((selector) => `${selector}, ${selector} em`).join(', ')

/**
 * The first rule reaches lines without formatting by hand. The others add !important for lines
 * that still carry their template's alignment: a centred epigraph moves to the start side, while
 * one set to the right by hand stays there.
 */
function aligned(roles: RoleId[], align: string): string {
  return lines(
    rule(roles.map(roleParagraph).join(', '), `text-align: ${align}`),
    ...roles.map((id) => overTemplateAlign(id, roleParagraph(id), align)),
  )
}

export function frontMatterCss(style: BookStyle, target: Target, direction: Direction): string {
  const subtitles = [roleParagraph('subtitle'), `${titlePage} .${CLASS.bookSubtitle}`]
  const [dedication, epigraph] = [roleParagraph('dedication'), roleParagraph('epigraph')]
  // On screen the size also goes into a property, because the rule in pageCss reads it from there
  // and falls back to 0.85em.
  const fullSizeCopyright = style.copyrightSize === 'text'
  return lines(
    style.subtitleSize !== 'medium' && rule(subtitles.join(', '), `font-size: ${SUBTITLE_SIZES[style.subtitleSize]}`),
    style.subtitleStyle === 'plain' && rule(withEmphasis(...subtitles), UPRIGHT),
    style.subtitleStyle === 'smallcaps' && rule(withEmphasis(...subtitles), UPRIGHT, SMALL_CAPS),
    style.dedicationStyle === 'plain' && rule(withEmphasis(dedication), UPRIGHT),
    style.epigraphStyle === 'plain' && rule(withEmphasis(epigraph), UPRIGHT),
    style.epigraphAlign === 'left' && aligned(['epigraph', 'dedication'], startSide(direction)),
    style.attributionAlign === 'center' && aligned(['attribution'], 'center'),
    fullSizeCopyright && rule(`${roleParagraph('copyright')}, section.${frontClass('copyright')}`, 'font-size: 1em'),
    fullSizeCopyright && target === 'screen' && rule('&', `${PROPERTY.copyrightSize}: 1em`),
    style.publisherPlace === 'foot' && PUBLISHER_AT_THE_FOOT[target],
  )
}

/**
 * For “large” no declaration is left, and so no rule.
 */
export function titleSizeCss({ titleSize }: BookStyle): string {
  return rule(titlePageLine(CLASS.bookTitle), titleSize !== 'large' && `font-size: ${TITLE_SIZES[titleSize]}`)
}
