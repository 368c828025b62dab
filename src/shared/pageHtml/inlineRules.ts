// Our rules for the inside of a Markdown paragraph.

import MarkdownIt, { type MarkdownIt as Parser, type StateInline } from 'markdown-it'
import { FIELD_RE } from '../book/details/fields'
import { FOOTNOTE_MARK } from '../book/text/footnoteMark'
import { rawInlineHtml } from './htmlBlock'
import { isKnownAddress } from './knownTags'
import { fieldHtml } from './specialBlocks'

type Rule = (state: StateInline, silent: boolean) => boolean

/**
 * The scheme has 2 to 32 characters, and white space or an angle bracket ends the match. The first
 * group is the address without its brackets.
 */
export const AUTOLINK = /<([a-zA-Z][a-zA-Z\d+.-]{1,31}:[^<>\0- ]*)>/
export const REFERENCE = 'data-md-reference'

const REFERENCES = new RegExp(`(<(?:a|img) [^>]*) ${REFERENCE}="[^"]*"`, 'g')

/** The HTML that the same links and pictures would give with their addresses written out. */
export function withoutReferences(html: string): string {
  return html.replace(REFERENCES, '$1')
}

export function addInlineRules(parser: Parser): void {
  const { ruler } = parser.inline
  const field = atom('{{', FIELD_RE, ([, name = '']) => fieldHtml(name))
  const footnoteMark = atom('[^', FOOTNOTE_MARK, ([mark]) => rawInlineHtml(mark))
  // For a known address this returns undefined, so the atom declines and the standard autolink
  // rule, which comes after it, makes the link.
  const unknownAddress = atom('<', AUTOLINK, ([link, href]) => (isKnownAddress(href) ? undefined : rawInlineHtml(link)))
  ruler.before('link', 'field', field)
  ruler.before('link', 'footnote_mark', footnoteMark)
  ruler.before('autolink', 'unknown_address', unknownAddress)
  ruler.at('link', keepingReference('link'))
  ruler.at('image', keepingReference('image'))
}

function atom(opening: string, pattern: RegExp, html: (match: RegExpExecArray) => string | undefined): Rule {
  // Sticky, so it matches at the parser's position or not at all. Flags of the given pattern are
  // dropped.
  const here = new RegExp(pattern.source, 'y')
  return (state, silent) => {
    if (!state.src.startsWith(opening, state.pos)) return false
    here.lastIndex = state.pos
    const match = here.exec(state.src)
    // The source can run on behind the part being parsed, so a match that ends beyond posMax is
    // refused.
    const content = match && here.lastIndex <= state.posMax && html(match)
    if (!content) return false
    // A silent call only asks whether the rule matches: the position still moves, but no token is
    // added.
    if (!silent) state.push('atom', '', 0).content = content
    state.pos = here.lastIndex
    return true
  }
}

/** The standard rule, which also notes how a link or picture that goes by a definition ends: "][name]", or "]". */
function keepingReference(name: 'link' | 'image'): Rule {
  const { ruler } = new MarkdownIt().inline
  ruler.enableOnly(name)
  const standard = ruler.getRules('')[0] as Rule
  return (state, silent) => {
    const { pos, tokens } = state
    const before = tokens.length
    if (!standard(state, silent)) return false
    // Words waiting before the link are pushed as a text token first, so that one is skipped. A
    // silent call adds no tokens and finds none.
    const token = tokens.slice(before).find(({ type }) => type !== 'text')
    if (token?.meta?.label) {
      // The search for the bracket steps over the "!" of a picture: "![a][b]" has its label's end
      // at 3, which leaves "][b]".
      const closing = state.md.helpers.parseLinkLabel(state, state.src.indexOf('[', pos))
      token.attrSet(REFERENCE, state.src.slice(closing, state.pos))
    }
    return true
  }
}
