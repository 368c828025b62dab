import { CLASS } from '../book/markup'
import type { BookStyle } from '../bookStyle/bookStyle'
import { FONT_STACKS } from '../fonts/fontList'
import { WRITE_LINE_CSS } from './baseCss'
import { fontFamily, PRIVATE_BETWEEN, type Target } from './rules'

const callout = `blockquote.${CLASS.callout}`
const label = `p.${CLASS.label}`
const capsLabel = `p.${CLASS.labelCaps}`
const writeLine = `.${CLASS.writeLine}`
const afterWriteLine = (between = '') =>
  ['p', 'blockquote', 'ul', 'ol', 'table', 'h3'].map((tag) => `${writeLine}${between} + ${tag}`).join(', ')

/** The bold words that a callout opens with. */
const lead = (kind: string) => `blockquote.${kind} > p:first-child > strong:first-child`

const ON_PAPER = { rule: '#222', head: '#444', quiet: '#555', band: '#ececea', tint: '#f2f2f0' }

// The page on screen may be dark, and its light ink would be lost on those tints.
const ON_EITHER_PAGE = {
  rule: `light-dark(${ON_PAPER.rule}, #ddd)`,
  head: `light-dark(${ON_PAPER.head}, #ccc)`,
  quiet: `light-dark(${ON_PAPER.quiet}, #c4c4c4)`,
  band: `light-dark(${ON_PAPER.band}, #ffffff1a)`,
  tint: `light-dark(${ON_PAPER.tint}, #ffffff0f)`,
}

// An e-book's page may be dark too, but readers do not know `light-dark`. This grey can be read on either ground.
const IN_READER = { ...ON_PAPER, rule: '#6f6f6f', quiet: '#6f6f6f' }

// The box's padding of 0.55em and 0.8em, in the band's own type of 0.72em.
const BAND_TO_THE_EDGES = 'margin: -0.764em -1.111em 0.45em; padding: 0.3em 1.111em'

const BREAKS = `
${label}, ${capsLabel} { break-after: avoid; }
${callout}, table, li, tr, div.${CLASS.keep} { break-inside: avoid; }`

/** A reader's light text would be lost on the tint. */
const INK = `
${callout} { color: #000; }
blockquote.${CLASS.calloutDefinition} { color: inherit; }`

/** Ruled section headings, callout boxes, labels, lines to write on, check lists and lightly ruled tables. */
export function workbookCss(style: BookStyle, target: Target): string {
  const font = fontFamily(style.headingFont || FONT_STACKS.helvetica)
  const { rule, quiet, head, band, tint } = { screen: ON_EITHER_PAGE, print: ON_PAPER, ebook: IN_READER }[target]
  // The space after the label ends its line. After a block it would begin the next one, where spaces are kept.
  const ownLine = target === 'ebook' ? 'display: block' : 'display: inline-block; width: 100%; vertical-align: top'
  return `
h2 { margin: 1.8em 0 0.7em; padding-bottom: 0.18em; border-bottom: 1.5pt solid; font-size: 1.25em; line-height: 1.2; }
h3 { margin: 1.3em 0 0.35em; font-size: 1.05em; }
${callout} { margin: 1em 0; padding: 0.55em 0.8em 0.6em; border-inline-start: 2.5pt solid ${quiet}; background: ${tint}; font-style: normal; }
blockquote.${CLASS.calloutDefinition} { border: 0.75pt solid ${rule}; border-top-width: 1.5pt; background: transparent; }
${callout} > p { margin: 0 0 0.45em; text-indent: 0; }
${callout} > :last-child { margin-bottom: 0; }
${lead(CLASS.calloutLead)} { ${font}; font-size: 0.92em; }
${lead(CLASS.calloutDefinition)}, ${lead(CLASS.calloutNote)} { ${ownLine}; margin-bottom: 0.3em; ${font}; font-size: 0.72em; font-weight: bold; letter-spacing: 0.06em; color: ${quiet}; }
${lead(CLASS.calloutDefinition)} { ${BAND_TO_THE_EDGES}; background: ${band}; border-bottom: 0.75pt solid ${rule}; }
${callout} ul, ${callout} ol { margin: 0.2em 0; }
${callout} li { margin: 0.2em 0; }
${label}, ${capsLabel} { margin: 1.1em 0 0.35em; text-indent: 0; ${font}; }
${capsLabel} { font-size: 0.78em; letter-spacing: 0.06em; color: ${quiet}; }
${label} + p, ${capsLabel} + p { text-indent: 0; }
${WRITE_LINE_CSS}
${afterWriteLine()}${target === 'screen' ? `, ${afterWriteLine(PRIVATE_BETWEEN)}` : ''} { margin-top: 1.3em; }
li.${CLASS.check} { list-style: none; margin-inline-start: -1.25em; }
li > ${writeLine}:last-child, blockquote > ${writeLine}:last-child { margin-bottom: 0.5em; }
ol > li, ul > li { margin: 0.35em 0; }
table { margin: 0.8em 0 1.1em; font-size: 0.95em; }
td, th { padding: 0.45em 0.55em; border: 0.6pt solid #999; }
th { ${font}; font-size: 0.78em; letter-spacing: 0.05em; text-transform: uppercase; color: ${head}; background: ${tint}; }${{ screen: '', print: BREAKS, ebook: INK }[target]}`
}
