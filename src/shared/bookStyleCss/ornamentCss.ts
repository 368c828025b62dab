/*
 * Draws the ornament as generated content after each h1, then takes it away again from the book's
 * title and the part pages. The drawing is either one of the fixed ones or the author's own
 * picture or text, and all of them go into the same box. That box is moved by its margins to the
 * side where the title stands, while its content stays centred inside it.
 */
import { CLASS } from '../book/markup'
import { bookAssetUrl, encodePath } from '../book/pictures/assetUrl'
import type { BookStyle } from '../bookStyle/bookStyle'
import { titleAlign } from './roleStylesCss'
import { cssString, type Direction, lines, rule, type Target } from './rules'

const NO_BREAK_SPACE = '\u00a0'

const SIDE_MARGINS = {
  center: 'margin-left: auto; margin-right: auto',
  right: 'margin-left: auto; margin-right: 0',
  left: 'margin-left: 0; margin-right: 0',
  justify: 'margin-left: 0; margin-right: 0',
}

/**
 * A gradient from one colour to the same colour is a plain line, here in the title's own colour.
 */
const hairline = (place: string, length: string) =>
  `linear-gradient(currentColor, currentColor) ${place} center / ${length} 0.5pt no-repeat`

/**
 * The two lines of the diamond take 1.2in of the box's 1.62in, which leaves 0.42in for the sign
 * between them. The rule has only a space as content, since without content there would be no box
 * to carry the background.
 */
const DRAWINGS = {
  diamond: `${content('◇')}; background: ${hairline('left', '0.6in')}, ${hairline('right', '0.6in')}`,
  rule: `${content(NO_BREAK_SPACE)}; background: ${hairline('center', '1.2in')}`,
  asterisks: content('*\u2002*\u2002*'),
  fleuron: content('❦'),
}

/** The ornament under every chapter's title. The book's title and a part's carry none. */
export function ornamentCss(style: BookStyle, target: Target, direction: Direction): string {
  // These selectors are more specific than the plain h1, so “content: none” wins over the drawing.
  const bare = [`h1.${CLASS.bookTitle}`, `.${CLASS.titlePage} h1`, `.${CLASS.partPage} h1`]
  return lines(
    rule(
      'h1::after',
      style.ornament === 'own' ? ownDrawing(style, target) : DRAWINGS[style.ornament],
      `display: block; width: 1.62in; margin-top: 0.55em; margin-bottom: 0; ${SIDE_MARGINS[titleAlign(style, direction)]}`,
      'font-size: 0.85em; font-weight: normal; font-style: normal; line-height: 1',
      `letter-spacing: ${style.ornament === 'asterisks' ? '0.1em' : '0'}`,
      'text-align: center; text-indent: 0; text-transform: none',
    ),
    rule(bare.map((title) => `${title}::after`).join(', '), 'content: none'),
  )
}

/**
 * A picture comes before a text, and with neither the diamond stands in.
 */
function ownDrawing({ ornamentImage, ornamentText }: BookStyle, target: Target): string {
  if (!ornamentImage) return ornamentText ? content(ornamentText) : DRAWINGS.diamond
  // A bare # in a file name would cut the address short, as the start of a fragment.
  const path = encodePath(ornamentImage)
  // The e-book keeps pictures under their paths in the book, one folder above its stylesheet.
  const address = target === 'ebook' ? `../${path}` : bookAssetUrl(path)
  // The height is fixed, and “contain” fits a picture of any shape into the box without cropping
  // it.
  return `${content(NO_BREAK_SPACE)}; height: 1.6em; background: url("${address}") center / contain no-repeat`
}

function content(text: string): string {
  return `content: ${cssString(text)}`
}
