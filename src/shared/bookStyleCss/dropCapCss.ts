import { CLASS, dropCapLinesClass } from '../book/markup'
import { type Direction, lines, rule, startSide, type Target } from './rules'

const FLOATED_SIZES = { 2: '2.9em', 3: '4.4em' }
// 0.04 of the letter's size. An initial letter's em stays that of the text, however large it is drawn.
const INITIAL_GAPS = { 2: '0.12em', 3: '0.18em' }

export function dropCapCss(depth: 2 | 3, target: Target, direction: Direction = 'ltr'): string {
  const paragraph = `p.${dropCapLinesClass(depth)}`
  const flush = rule(paragraph, 'text-indent: 0')
  // E-book readers know no initial-letter, so there the letter has a span of its own, which floats.
  if (target === 'ebook') {
    return lines(
      flush,
      rule(
        `${paragraph} span.${CLASS.dropCap}`,
        `float: ${startSide(direction)}; font-size: ${FLOATED_SIZES[depth]}; line-height: 0.8`,
        `margin: ${direction === 'rtl' ? '0 0 0 0.05em' : '0 0.05em 0 0'}; padding: 0`,
      ),
    )
  }
  return lines(
    flush,
    // A page's end between the lines beside the letter would cut it in two.
    rule(paragraph, `orphans: ${depth}`),
    rule(
      `${paragraph}::first-letter`,
      `-webkit-initial-letter: ${depth}; initial-letter: ${depth}`,
      `margin-inline-end: ${INITIAL_GAPS[depth]}`,
    ),
    // Beside the letter of a short paragraph only another may run on: a list's markers or a picture would stand in it,
    // and at a page's end it would reach onto the next page.
    rule(
      `${paragraph}:is(:last-child, :has(+ :not(p), + p.${CLASS.listItem}, + p.${CLASS.picture}))`,
      `min-height: ${depth}lh`,
    ),
    target === 'screen' && rule(`${paragraph} .${CLASS.dropCapSpace}`, 'display: none'),
  )
}
