import { CLASS, dropCapLinesClass } from '../book/markup'
import { type Direction, lines, rule, startSide, type Target } from './rules'

const FLOATED_SIZES = { 2: '2.9em', 3: '4.4em' }
// 0.04 of the letter's size. An initial letter's em stays that of the text, however large it is drawn.
const INITIAL_GAPS = { 2: '0.12em', 3: '0.18em' }
// Beside the letter of a short paragraph only another may run on: a list's markers or a picture would stand in it.
const NOT_BESIDE = ['+ :not(p)', `+ p.${CLASS.listItem}`, `+ p.${CLASS.picture}`]

export function dropCapCss(depth: 2 | 3, target: Target, direction: Direction = 'ltr'): string {
  const paragraph = `p.${dropCapLinesClass(depth)}`
  const flush = rule(paragraph, 'text-indent: 0')
  // E-book readers know no initial-letter, so there the letter has a span of its own, which floats.
  if (target === 'ebook') {
    const letter = (selector: string, side: Direction) =>
      rule(
        `${selector} span.${CLASS.dropCap}`,
        `float: ${startSide(side)}; font-size: ${FLOATED_SIZES[depth]}; line-height: 0.8`,
        `margin: ${side === 'rtl' ? '0 0 0 0.05em' : '0 0.05em 0 0'}; padding: 0`,
      )
    return lines(
      flush,
      letter(paragraph, direction),
      // A chapter of a left-to-right book may be in Hebrew.
      direction === 'ltr' && letter(`${paragraph}[dir="rtl"]`, 'rtl'),
      rule(NOT_BESIDE.map((next) => `${paragraph} ${next}`).join(', '), 'clear: both'),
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
    // At a page's end the letter of a short paragraph would reach onto the next page.
    rule(`${paragraph}:is(:last-child, :has(${NOT_BESIDE.join(', ')}))`, `min-height: ${depth}lh`),
    target === 'screen' && rule(`${paragraph} .${CLASS.dropCapSpace}`, 'display: none'),
  )
}
