// A Markdown page is defined by its HTML (`markdownToHtml`), but going through the DOM is several times slower than
// parsing. So common blocks are built straight from markdown-it's tokens. A test checks that both paths agree.

import { Mark, type Node, type Schema } from '@tiptap/pm/model'
import type { Token } from 'markdown-it'
import { isKnownAddress } from '../../../../shared/pageHtml/knownTags'
import { markdownTokens, tokensToHtml } from '../../../../shared/pageHtml/markdownToHtml'
import { htmlToDoc } from '../htmlToDoc'

const BLOCKS: Readonly<Record<string, string>> = {
  p: 'paragraph',
  blockquote: 'blockquote',
  ul: 'bulletList',
  ol: 'orderedList',
  li: 'listItem',
}
const MARKS: Readonly<Record<string, string>> = { strong: 'bold', em: 'italic', s: 'strike' }

/**
 * Cuts the flat token list into top-level blocks and picks the direct or the HTML path for each
 * one by itself, so a table in the page does not send the paragraphs round it through the DOM.
 */
export function markdownToDoc(text: string, schema: Schema): Node {
  const tokens = markdownTokens(text)
  const blocks: Node[] = []
  let start = 0
  for (const [index, token] of tokens.entries()) {
    // A block ends at a token of level 0 that opens nothing. `# A` gives one slice of three tokens
    // (open, inline, close), and a code fence is a slice of one.
    if (token.level > 0 || token.nesting > 0) continue
    const own = tokens.slice(start, index + 1)
    const block = plainBlock(own, schema)
    blocks.push(...(block ? [block] : htmlToDoc(tokensToHtml(own), schema).children))
    start = index + 1
  }
  return schema.topNodeType.create(null, blocks.length > 0 ? blocks : schema.node('paragraph'))
}

/** Undefined when the block holds anything but prose, in paragraphs, headings, quotations and lists. */
function plainBlock(tokens: readonly Token[], schema: Schema): Node | undefined {
  const open: { token: Token; content: Node[] }[] = []
  let block: Node | undefined
  for (const token of tokens) {
    if (token.nesting > 0) {
      open.push({ token, content: [] })
      continue
    }
    // A closing token takes the innermost block off the stack; other tokens belong to the block
    // that is still open. A top-level rule or fence finds the stack empty and so goes through
    // HTML.
    const top = token.nesting < 0 ? open.pop() : open.at(-1)
    if (!top) return undefined
    if (token.nesting < 0) {
      block = closeBlock(top.token, top.content, schema)
      if (!block) return undefined
      open.at(-1)?.content.push(block)
    } else {
      const content = token.children && plainInline(token.children, schema)
      if (!content) return undefined
      top.content = content
    }
  }
  return block
}

/**
 * Gets the opening token, since that one carries the attributes. A list that starts at 3 has a
 * `start` attribute, which this path does not read, so it is left to the HTML path.
 */
function closeBlock({ type, tag, attrs }: Token, content: Node[], schema: Schema): Node | undefined {
  if (type === 'heading_open') return schema.nodes.heading?.create({ level: Number(tag[1]) }, content)
  const node = attrs ? undefined : schema.nodes[BLOCKS[tag] ?? '']?.create(null, content)
  return node?.isTextblock || node?.type.validContent(node.content) ? node : undefined
}

function plainInline(tokens: readonly Token[], schema: Schema): Node[] | undefined {
  const nodes: Node[] = []
  // The marks that held before each opening token. Closing restores them instead of removing one,
  // so the c in `**a **b** c**` stays bold.
  const outerMarks: (readonly Mark[])[] = []
  let marks = Mark.none
  for (const [index, token] of tokens.entries()) {
    if (token.type === 'text') {
      if (token.content.includes('\r')) return undefined
      // markdown-it can leave empty text tokens beside emphasis, and ProseMirror throws on an
      // empty text node.
      if (token.content) nodes.push(schema.text(token.content, marks))
    } else if (token.type === 'softbreak') {
      nodes.push(schema.text(' ', schema.mark('lineWrap').addToSet(marks)))
    } else if (token.nesting < 0) {
      marks = outerMarks.pop() ?? Mark.none
    } else {
      // Code, pictures, hard breaks and raw tags do not open a mark, so one of them sends the
      // whole top-level block through HTML.
      const mark = token.nesting > 0 && openMark(token, tokens[index + 1], schema)
      if (!mark) return undefined
      outerMarks.push(marks)
      marks = mark.addToSet(marks)
    }
  }
  return nodes
}

function openMark(token: Token, next: Token | undefined, schema: Schema): Mark | undefined {
  if (token.type !== 'link_open') return schema.marks[MARKS[token.tag] ?? '']?.create()
  const href = token.attrGet('href')?.toString()
  // Only an address and words: no title and no definition.
  const isPlain = token.attrs?.length === 1 && token.markup !== 'autolink' && next?.type !== 'link_close'
  return isPlain && isKnownAddress(href) ? schema.mark('link', { href }) : undefined
}
