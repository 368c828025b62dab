/*
 * Builds the shared stylesheet once, as one string, from blocks of rules joined in a fixed order.
 * Class names, role selectors and sizes come from the modules that define them, so a renamed class
 * changes here too. The order matters: where two rules are equally specific the later one wins,
 * and the right-to-left block relies on that by coming last. The exported helpers build single
 * rules, two of them with room for something between the neighbours.
 */
import { ATTRIBUTE, CLASS, depthClass, fieldClass, frontClass, NAV_ID, sizeClass } from '../book/markup'
import { PICTURE_SIZES } from '../book/pictures/pictureSizes'
import { roleParagraph, titlePageLine } from '../bookStyle/roles'
import { ABOVE_TITLE, HEADING_SIZES, SPACED_GAP, SUBTITLE_SIZES, TITLE_SIZES } from '../bookStyle/sizes'
import { lines, rule } from './rules'

/**
 * Depths 1 to 4, in steps of 1.4em. The first line hangs back by 1.3em, so depth 1 starts at 2.7 -
 * 1.3 = 1.4em and depth 2 at 2.8em.
 */
const LIST_PADDINGS = ['2.7em', '4.1em', '5.5em', '6.9em']

const listItem = `p.${CLASS.listItem}`
const entry = `p.${CLASS.entry}`
/**
 * Skips paragraphs with a role, so an attribution right under an epigraph keeps its own small gap.
 */
const plainParagraph = `p:not([${ATTRIBUTE.role}])`
const illus = `.${CLASS.illus}`
const ownTitlePage = `.${frontClass('title')}`
const copyrightPage = `.${frontClass('copyright')}`
const tocList = `.${CLASS.tocList}`
/**
 * Needs an ancestor with this attribute; the element's own dir does not count.
 */
const rtl = '[dir="rtl"]'

/**
 * The left padding of a depth is exactly as specific as the right-to-left rule that resets it to
 * 0. That reset works only because it comes later in the sheet.
 */
const listDepths = (within: string, side: string) =>
  lines(...LIST_PADDINGS.map((padding, at) => `${within}.${depthClass(at + 1)} { padding-${side}: ${padding}; }`))

export const WRITE_LINE_CSS = `.${CLASS.writeLine} { height: 2em; margin: 0; border-bottom: 0.6pt solid #777; }`

/** Without it, the stanzas of a poem would run together. */
export function betweenStanzas(gap: string, between = ''): string {
  // Only a stanza that follows another gets the gap, so three stanzas have two gaps and none above
  // the first. The text in between must bring its own combinator, since it is pasted straight
  // after the first selector.
  const stanza = `p.${CLASS.verse}`
  return rule(`${stanza}${between} + ${stanza}`, `margin-top: ${gap}`)
}

/**
 * The exceptions outrank the plain p rule, so first paragraphs lose their indent. The two style
 * selectors match the attribute's literal text: an inline "text-align:center" without the space
 * would be missed. Blank paragraphs need a height, or they would collapse to nothing.
 */
const PARAGRAPHS = `p { margin: 0; text-indent: 1.5em; }
h1 + p, h2 + p, h3 + p, h4 + p, h5 + p, h6 + p, hr + p,
p[style*="text-align: center"] + p, p[style*="text-align: right"] + p,
blockquote p, li p, td p, th p, p.${CLASS.blank}, p.${CLASS.noIndent}, p.${CLASS.verse} { text-indent: 0; }
${betweenStanzas('1em')}
p.${CLASS.picture} { text-indent: 0; text-align: center; margin: 1em 0; }
p.${CLASS.picture} + p { text-indent: 0; }
p.${CLASS.blank} { height: 1em; }
${WRITE_LINE_CSS}`

/**
 * ABOVE_TITLE must be a bare number, because the unit is added here, while the heading sizes bring
 * their own. Readers that don't know text-wrap drop only that declaration.
 */
const HEADINGS = `h1, h2, h3, h4, h5, h6 { font-weight: bold; line-height: 1.25; text-indent: 0; page-break-after: avoid; }
h1, h2, h3, h4, h5, h6, ${titlePageLine(CLASS.bookTitle)}, .${CLASS.bookSubtitle}, ${roleParagraph('chapter_subtitle')} { text-wrap: balance; }
h1 { font-size: ${HEADING_SIZES.medium}; text-align: center; margin: ${ABOVE_TITLE}em 0 1.2em; }
h2 { font-size: 1.3em; margin: 1.4em 0 0.7em; }
h3 { font-size: 1.15em; margin: 1.2em 0 0.6em; }
h4, h5, h6 { font-size: 1em; margin: 1em 0 0.5em; }
h2, h3, h4, h5, h6, pre, ${tocList} { text-align: start; }`

/**
 * Old and new break properties stand side by side for engines that know only one. The last
 * paragraph of a cell loses its bottom margin even when it is a spaced one, because that selector
 * is more specific.
 */
const BLOCKS = `.${CLASS.chapter} { page-break-before: always; break-before: page; }
blockquote { margin: 1em 1.5em; }
hr { width: 30%; margin: 1.5em auto; border: 0; border-top: 1px solid; }
hr, .${CLASS.keepNext} { page-break-after: avoid; }
ul, ol { margin: 0.6em 0; padding-left: 1.6em; }
table { border-collapse: collapse; width: 100%; margin: 1em 0; }
td, th { border: 1px solid; padding: 0.2em 0.4em; vertical-align: top; text-align: left; }
td > p:last-child, th > p:last-child { margin-bottom: 0; }
li p[dir], td p[dir], th p[dir] { text-align: left; }
pre, code { font-family: monospace; }
pre { white-space: pre-wrap; margin: 1em 0; }
mark { color: inherit; }
sup, sub { line-height: 0; }`

/**
 * Frames use border-box so that they stay within the picture's width: a matted picture 300px wide
 * keeps 300 - 2 × (6 + 2) = 284px for the image itself.
 */
const PICTURES = `img { max-width: 100%; height: auto; }
${lines(...PICTURE_SIZES.map(({ id, percent }) => `img.${sizeClass(id)} { width: ${percent}%; }`))}
${illus} { margin: 1em 0; text-align: center; page-break-inside: avoid; }
${illus}.${CLASS.full} img { max-height: 90vh; object-fit: contain; }
${illus} img.${CLASS.frameHairline} { box-sizing: border-box; border: 2px solid #000; }
${illus} img.${CLASS.frameMatted} { box-sizing: border-box; padding: 6px 6px 12px; border: 2px solid #000; background: #fff; }
${illus} img.${CLASS.shadow} { box-shadow: 0 4px 14px rgba(0, 0, 0, 0.28); }
p.${CLASS.caption} { margin-top: 0.3em; text-indent: 0; text-align: center; font-style: italic; font-size: 0.9em; }`

// Repeats the hanging indent with higher specificity. Otherwise the rules that remove an indent on plain pages and
// under centred lines would remove it from a glossary too.
const HANGING_LINES = `${listItem} { text-align: left; text-indent: -1.3em; padding-left: 1.3em; margin: 0.15em 0; }
${listDepths(listItem, 'left')}
${entry} { padding-left: 1.6em; text-indent: -1.6em; }
.${CLASS.chapter} ${listItem} { text-indent: -1.3em; }
.${CLASS.chapter} ${entry} { text-indent: -1.6em; }
p.${CLASS.spaced} { text-indent: 0; margin: 0 0 ${SPACED_GAP}; }`

// 45% of the width is about a third of a reader's height. As padding it adds to the author's space above. An e-book's
// body has its section's class too, and a size given to both would apply twice.
const FRONT_MATTER = `.${CLASS.frontMatter} p { text-indent: 0; }
.${CLASS.plainPage} p { text-indent: 0; }
.${CLASS.partPage} { text-align: center; padding-top: 30%; }
.${CLASS.partPage} h1 { margin: 0 0 0.6em; font-size: 2.2em; text-align: center; }
.${CLASS.partPage} p, .${CLASS.partPage} h2, .${CLASS.partPage} h3 { text-indent: 0; text-align: center; }
${titlePageLine(CLASS.bookTitle)} { margin: 0 0 0.5em; padding-top: 45%; font-size: ${TITLE_SIZES.large}; font-weight: bold; line-height: 1.2; text-align: center; text-indent: 0; }
${ownTitlePage} .${CLASS.bookSubtitle} { margin-bottom: 0.4em; font-size: ${SUBTITLE_SIZES.medium}; line-height: 1.3; text-indent: 0; }
${titlePageLine(CLASS.bookAuthor)} { font-size: 1.2em; text-align: center; text-indent: 0; }
img.${CLASS.bookMark}, .${fieldClass('publisherMark')} img { display: inline-block; height: 2.6em; max-height: 0.5in; width: auto; vertical-align: middle; }
${ownTitlePage} .${CLASS.bookPublisher}, .${CLASS.bookColophon} p { text-align: center; text-indent: 0; }
.${frontClass('dedication')} > :first-child, .${frontClass('epigraph')} > :first-child { padding-top: 45%; }
section${copyrightPage} { font-size: 0.85em; }
${copyrightPage} p { text-align: left; }`

/** The text that follows an opening quotation, with what may stand between them. */
export function afterEpigraphCss(between = ''): string {
  const quotations = [roleParagraph('epigraph'), roleParagraph('attribution')]
  // Each quotation needs the full selector. Joining only the names would put the margin on the
  // epigraph itself.
  return rule(quotations.map((line) => `${line}${between} + ${plainParagraph}`).join(', '), 'margin-top: 1.5em')
}

const ROLES = `${roleParagraph('subtitle')} { font-size: ${SUBTITLE_SIZES.medium}; font-style: italic; font-weight: normal; line-height: 1.3; margin-bottom: 0.4em; text-align: center; text-indent: 0; }
${roleParagraph('chapter_subtitle')} { font-size: 1.1em; font-style: italic; font-weight: normal; line-height: 1.3; margin: 0 0 1.5em; text-align: center; text-indent: 0; break-after: avoid; page-break-after: avoid; }
h1 + ${roleParagraph('chapter_subtitle')} { margin-top: -0.6em; }
${roleParagraph('chapter_subtitle')} + p { text-indent: 0; }
${roleParagraph('author')} { font-size: 1.2em; text-align: center; text-indent: 0; }
${roleParagraph('epigraph')}, ${roleParagraph('dedication')} { font-style: italic; text-align: center; text-indent: 0; }
${roleParagraph('attribution')} { margin-top: 0.4em; font-style: normal; text-align: right; text-indent: 0; }
${afterEpigraphCss()}
${roleParagraph('copyright')} { font-size: 0.85em; line-height: 1.35; text-align: left; text-indent: 0; }
${copyrightPage} ${roleParagraph('copyright')} { font-size: 1em; }
${roleParagraph('contents_heading')} { margin-bottom: 1em; font-weight: bold; text-align: center; text-indent: 0; }`

/**
 * The doubled backslash leaves one for CSS, which reads a dash. CSS swallows the first space after
 * the code, so two are written to keep one, and pre-wrap preserves the space before the dash. A
 * part that opens the list gets the normal 0.45em instead of 1.3em.
 */
const CONTENTS = `${tocList} { list-style: none; padding-left: 0; margin: 1em 0; }
${tocList} li { margin: 0.45em 0; }
${tocList} li.${CLASS.tocPart} { margin-top: 1.3em; font-weight: bold; letter-spacing: 0.04em; }
${tocList} li.${CLASS.tocPart}:first-child { margin-top: 0.45em; }
nav#${NAV_ID} ol { list-style: none; padding-left: 0; }
nav#${NAV_ID} li { margin: 0.4em 0; }
${tocList} .${CLASS.tocByline} { font-style: italic; white-space: pre-wrap; }
${tocList} .${CLASS.tocByline}::before { content: " \\2014  "; font-style: normal; }`

// E-book readers know no logical sides.
const RIGHT_TO_LEFT = `${rtl} ul, ${rtl} ol { padding-left: 0; padding-right: 1.6em; }
${rtl} td, ${rtl} th { text-align: right; }
${rtl} ${listItem} { text-align: right; padding-left: 0; padding-right: 1.3em; }
${listDepths(`${rtl} ${listItem}`, 'right')}
${rtl} ${entry} { padding-left: 0; padding-right: 1.6em; }
${rtl} ${copyrightPage} p, ${rtl} ${roleParagraph('copyright')} { text-align: right; }
${rtl} ${tocList} { padding-right: 0; }`

/**
 * The structure of every book, under its own style on screen, in print and in the e-book. It names no font and no
 * text size: in an e-book those are the reader's to choose.
 */
export const BASE_CSS = `${lines(PARAGRAPHS, HEADINGS, BLOCKS, PICTURES, HANGING_LINES, FRONT_MATTER, ROLES, CONTENTS, RIGHT_TO_LEFT)}\n`
