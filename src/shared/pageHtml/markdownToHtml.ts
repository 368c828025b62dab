import MarkdownIt, { type Env, type Token } from 'markdown-it'
import { linkTarget, pictureMarkdown } from '../book/text/markdownEscapes'
import { attributesHtml, elementHtml } from '../elementHtml'
import { escapeHtml } from '../escapeHtml'
import { addBlockRules } from './blockRules'
import { LINE_WRAP_HTML, rawInlineHtml, readableTagHtml } from './htmlBlock'
import { addInlineRules, REFERENCE } from './inlineRules'
import { isKnownAddress, isKnownPicture, readableTags, readTag } from './knownTags'

/** The page's link definitions, which decide whether words in brackets are a link. */
export type Definitions = Env['references']

const parser = new MarkdownIt({ html: true })
addBlockRules(parser)
addInlineRules(parser)
// Addresses stay as they were written. One that the schema refuses is kept as raw text, and never followed.
parser.validateLink = () => true
parser.normalizeLink = (address) => address
parser.normalizeLinkText = (address) => address

/** HTML for the Markdown schema's parser. All white space in it is text: none stands between its blocks. */
export function markdownToHtml(text: string, references?: Definitions): string {
  return tokensToHtml(markdownTokens(text, references))
}

export function markdownTokens(text: string, references?: Definitions): Token[] {
  // markdown-it adds the definitions that it finds, so pass it a copy.
  return parser.parse(text, { references: references && Object.create(references) })
}

export function tokensToHtml(tokens: readonly Token[]): string {
  return tokens.map((token, index) => blockHtml(token, tokens[index + 1])).join('')
}

/** The HTML of the inside of a heading or a cell. */
export function inlineMarkdownToHtml(text: string, references?: Definitions): string {
  return inlineHtml(parser.parseInline(text, { references })[0]?.children ?? [])
}

/** The text that stands for this HTML between two tags. */
export function decodeReferences(html: string): string {
  // The library takes Markdown's escapes out as well.
  return html.includes('&') ? parser.utils.unescapeAll(html.replaceAll('\\', '\\\\')) : html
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
      return elementHtml(
        'pre',
        { 'data-language': token.info.trim() },
        `<code>${escapeHtml(token.content.replace(/\n$/, ''))}</code>`,
      )
    case 'list_item_open':
      // An item begins with a paragraph. Any other first block would be moved out of the list.
      return next?.type === 'paragraph_open' || /^<p[\s>]/i.test(next?.content ?? '') ? '<li>' : '<li><p></p>'
    // Without a paragraph, a cell of white space would be read as empty.
    case 'th_open':
    case 'td_open':
      return `${tagHtml(token)}<p>`
    case 'th_close':
    case 'td_close':
      return `</p>${tagHtml(token)}`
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
  const ending = attribute(token, REFERENCE) ?? `]${linkTarget(href, attribute(token, 'title'))}`
  return [rawInlineHtml('['), rawInlineHtml(ending)]
}

function pictureHtml(token: Token): string {
  const picture = {
    src: attribute(token, 'src'),
    alt: parser.utils.unescapeAll(token.content),
    title: attribute(token, 'title'),
  }
  const reference = attribute(token, REFERENCE)
  if (!isKnownPicture(picture.src)) return rawInlineHtml(pictureMarkdown(picture, reference))
  return elementHtml('img', { ...picture, [REFERENCE]: reference })
}
