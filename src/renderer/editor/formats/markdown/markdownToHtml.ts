import MarkdownIt, { type Env, type StateInline, type Token } from 'markdown-it'
import { FIELD_RE } from '../../../../shared/book/fields'
import { escapeHtml } from '../../../../shared/escapeHtml'
import { attributesHtml, domSpecHtml } from '../nodeHtml'
import { fieldHtml } from '../specialBlocks'
import { addBlockRules } from './blockRules'
import { linkTarget, pictureMarkdown } from './escapes'
import { FOOTNOTE_MARK, LINE_WRAP_HTML, rawInlineHtml, readableTagHtml } from './htmlBlock'
import { isKnownAddress, isKnownPicture, readableTags, readTag } from './knownTags'

/** The page's link definitions, which decide whether words in brackets are a link. */
export type Definitions = Env['references']

const parser = new MarkdownIt({ html: true })
addBlockRules(parser)
parser.inline.ruler.before(
  'link',
  'field',
  atomRule('{{', FIELD_RE, ([, name = '']) => fieldHtml(name)),
)
parser.inline.ruler.before(
  'link',
  'footnote',
  atomRule('[^', FOOTNOTE_MARK, ([mark]) => rawInlineHtml(mark)),
)
// Addresses stay as they were written. One that the schema refuses is kept as raw text, and never followed.
parser.validateLink = () => true
parser.normalizeLink = (address) => address
parser.normalizeLinkText = (address) => address

function atomRule(opening: string, pattern: RegExp, html: (match: RegExpExecArray) => string) {
  const here = new RegExp(pattern.source, 'y')
  return (state: StateInline, silent: boolean): boolean => {
    if (!state.src.startsWith(opening, state.pos)) return false
    here.lastIndex = state.pos
    const match = here.exec(state.src)
    if (!match || here.lastIndex > state.posMax) return false
    if (!silent) state.push('atom', '', 0).content = html(match)
    state.pos = here.lastIndex
    return true
  }
}

/** HTML for the Markdown schema's parser. All white space in it is text: none stands between its blocks. */
export function markdownToHtml(text: string, references?: Definitions): string {
  const tokens = parser.parse(text, { references })
  return tokens.map((token, index) => blockHtml(token, tokens[index + 1])).join('')
}

/** The same for the inside of a heading or a cell. */
export function inlineMarkdownToHtml(text: string, references?: Definitions): string {
  return inlineHtml(parser.parseInline(text, { references })[0]?.children ?? [])
}

export function definitionsIn(text: string): Definitions {
  const env: Env = {}
  parser.parse(text, env)
  return env.references
}

function blockHtml(token: Token, next: Token | undefined): string {
  switch (token.type) {
    case 'inline':
      return inlineHtml(token.children ?? [])
    case 'html_block':
      return token.content
    case 'fence':
    case 'code_block':
      return domSpecHtml(['pre', { 'data-language': token.info.trim() }, ['code', token.content.replace(/\n$/, '')]])
    case 'list_item_open':
      // An item begins with a paragraph. Any other first block would be moved out of the list.
      return next?.type === 'paragraph_open' || /^<p[\s>]/i.test(next?.content ?? '') ? '<li>' : '<li><p></p>'
    default:
      return tagHtml(token)
  }
}

function tagHtml({ tag, nesting, attrs }: Token): string {
  return nesting < 0 ? `</${tag}>` : `<${tag}${attrs ? attributesHtml(Object.fromEntries(attrs)) : ''}>`
}

function inlineHtml(tokens: readonly Token[]): string {
  const tags = tokens.map((token) => (token.type === 'html_inline' ? readTag(token.content) : undefined))
  const readable = readableTags(tags)
  const linkClosings: string[] = []
  let html = ''
  for (const [index, token] of tokens.entries()) {
    switch (token.type) {
      case 'text':
        html += escapeHtml(token.content)
        break
      case 'atom':
        html += token.content
        break
      case 'softbreak':
        if (tags[index - 1]?.name !== 'br') html += LINE_WRAP_HTML
        break
      case 'code_inline':
        html += `<code>${escapeHtml(token.content)}</code>`
        break
      case 'html_inline':
        html += readable.has(index) ? readableTagHtml(token.content) : rawInlineHtml(token.content)
        break
      case 'image':
        html += pictureHtml(token)
        break
      case 'link_open': {
        const [opening, closing] = linkHtml(token, tokens[index + 1]?.type === 'link_close')
        html += opening
        linkClosings.push(closing)
        break
      }
      case 'link_close':
        html += linkClosings.pop()
        break
      default:
        html += tagHtml(token)
    }
  }
  return html
}

function attribute(token: Token, name: string): string | undefined {
  return token.attrGet(name)?.toString()
}

/** Of a link that the schema cannot hold, the words stay words and the rest is kept raw round them. */
function linkHtml(token: Token, isEmpty: boolean): [string, string] {
  const href = attribute(token, 'href') ?? ''
  if (isKnownAddress(href) && !isEmpty) return [tagHtml(token), '</a>']
  if (token.markup === 'autolink') return [rawInlineHtml('<'), rawInlineHtml('>')]
  return [rawInlineHtml('['), rawInlineHtml(`]${linkTarget(href, attribute(token, 'title'))}`)]
}

function pictureHtml(token: Token): string {
  const picture = {
    src: attribute(token, 'src'),
    alt: parser.utils.unescapeAll(token.content),
    title: attribute(token, 'title'),
  }
  return isKnownPicture(picture.src) ? domSpecHtml(['img', picture]) : rawInlineHtml(pictureMarkdown(picture))
}
