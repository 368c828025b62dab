// The first lines of a draft file as plain blocks, and what in them will print unexpectedly.

import type { BookFormat } from '../../shared/book/formats'

export interface PreviewBlock {
  /** Verse has lines that are broken on purpose, and begins flush. */
  kind: 'heading' | 'center' | 'right' | 'quote' | 'para' | 'verse' | 'gap'
  /** With "\n" where a line is broken on purpose. */
  text: string
  /** Of a paragraph: it has no indent, or one that is typed in on top of the theme's. */
  indent?: 'none' | 'typed'
}

const GAP: PreviewBlock = { kind: 'gap', text: '' }
const PARAGRAPH_MARKS = /^(:[a-z_]+:\s+)+/

function cleanDraftLine(line: string): string {
  return line
    .replace(PARAGRAPH_MARKS, '')
    .replace(/\*\*|__/g, '')
    .replace(/(?<!\\)\*(?!\s)([^*]*[^*\s\\])\*/g, '$1')
    .replace(/(?<![\p{L}\p{N}\\])_(?!\s)([^_]+)_(?![\p{L}\p{N}])/gu, '$1')
    .trim()
}

/** Word chapters come with tags, escapes and picture lines, none of which print as they are written. Pages of ours have spaces as signs. */
function withoutMarkup(text: string): string {
  return text
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/!\[[^\]]*\]\([^)]*\)|<img\b[^>]*>/g, '[picture]')
    .replace(/(?<!\\)\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/<!--.*?-->|(?<!\\)<\/?[a-z][a-z\d]*(\s[^<>]*)?>/g, '')
    .replace(/\\([!-/:-@[-`{-~ ])/g, '$1')
    .replace(/&#32;/g, '')
}

function specialBlock(line: string): PreviewBlock | undefined {
  const text = line.trim()
  if (text === '<p></p>') return GAP
  if (/^#{1,6}\s/.test(text)) return { kind: 'heading', text: cleanDraftLine(text.replace(/^#+\s/, '')) }
  if (PARAGRAPH_MARKS.test(text))
    return { kind: text.startsWith(':r:') ? 'right' : 'center', text: cleanDraftLine(text) }
  const [, align, words = ''] = /^<p style="text-align: (center|right)">(.*)<\/p>$/.exec(text) ?? []
  if (align) return { kind: align as 'center' | 'right', text: cleanDraftLine(words) }
  return text.startsWith('>') ? { kind: 'quote', text: cleanDraftLine(text.slice(1)) } : undefined
}

function classicBlock(line: string): PreviewBlock {
  if (!line.trim()) return GAP
  const indent = line.startsWith('\t') ? undefined : 'none'
  return specialBlock(line) ?? { kind: 'para', text: cleanDraftLine(line), indent }
}

function markdownBlocks(lines: readonly string[]): PreviewBlock[] {
  const blocks: PreviewBlock[] = []
  let gathered: string[] = []
  for (const line of [...lines, '']) {
    const special = gathered.length === 0 && specialBlock(line)
    if (special) blocks.push(special)
    else if (line.trim()) gathered.push(line)
    else if (gathered[0]) {
      const whole = gathered.map((line) => line.trim()).join('\n')
      const text = cleanDraftLine(whole.replace(/(\\?)\n/g, (_, hardBreak) => (hardBreak ? '\n' : ' ')))
      blocks.push({ kind: 'para', text, indent: /^(\t| {2})/.test(gathered[0]) ? 'typed' : undefined })
      gathered = []
    }
  }
  return blocks.map((block) => {
    const text = withoutMarkup(block.text)
    return { ...block, kind: block.kind === 'para' && text.includes('\n') ? 'verse' : block.kind, text }
  })
}

export function draftPreviewBlocks(lines: readonly string[], format: BookFormat): PreviewBlock[] {
  return format === 'classic' ? lines.map(classicBlock) : markdownBlocks(lines)
}

/** Empty when there is nothing to warn of. */
export function previewWarning(blocks: readonly PreviewBlock[]): string {
  const flush = blocks.filter(({ indent }) => indent === 'none').length
  const gaps = blocks.filter(({ kind }) => kind === 'gap').length
  const typed = blocks.filter(({ indent }) => indent === 'typed').length
  const sentences = [
    flush > 0 &&
      `${flush} ${flush === 1 ? 'paragraph starts' : 'paragraphs start'} with no indent: in this format only a tab at the start of a line indents it.`,
    gaps > 0 && `${gaps} empty ${gaps === 1 ? 'line prints as a gap' : 'lines print as gaps'} between paragraphs.`,
    typed > 0 &&
      `${typed} ${typed === 1 ? 'paragraph has' : 'paragraphs have'} an indent typed in, added to the theme's.`,
  ]
  return sentences.filter(Boolean).join(' ')
}
