/*
 * Compares two ways of cutting a page's text into blocks: `pageBlocks`, which takes the text
 * alone, and the parser with `textBlocksOf`, which goes through an editor document. Both results
 * are reduced to words and a string of looks, which must be equal. The pages are the CommonMark
 * examples, random Markdown signs, and random documents of both formats, first written out as
 * text.
 */
import type { Node } from '@tiptap/pm/model'
import { tests as examples } from 'commonmark-spec'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import { classicPages, MARKDOWN_SIGNS, markdownPages, soupOf } from '../../../../test/support/randomPages'
import type { BookFormat } from '../../../shared/book/formats'
import { LOOKS, pageBlocks } from '../../../shared/pageHtml/pageBlocks'
import { parsePageText, serializePageText } from '../formats/pageText'
import { schemaFor } from '../model/schema'
import { textBlocksOf } from './textBlocks'

function looksOf(block: Node): string {
  return block.children
    .map((child) => {
      // The dot matches no line feed, so breaks outlast the first replacement and get their own
      // look from the second.
      if (block.type.spec.code) return child.text?.replace(/./g, LOOKS.code).replaceAll('\n', LOOKS.lineBreak)
      if (child.type.name === 'hardBreak') return LOOKS.lineBreak
      if (child.attrs.raw?.startsWith('[^')) return LOOKS.footnote
      const isItalic = child.text && child.marks.some(({ type }) => type.name === 'italic')
      // A text node's size is its length and a leaf's is 1, which gives one look for each
      // position.
      return (isItalic ? LOOKS.italic : LOOKS.plain).repeat(child.nodeSize)
    })
    .join('')
}

/** An AI app's changes are looked for in the one, and placed in the other. */
function expectSameWords(text: string, format: BookFormat): void {
  const onPage = textBlocksOf(parsePageText(text, format, schemaFor(format)))
    .filter(({ note }) => !note)
    .map(({ text, node }) => ({ text, looks: looksOf(node) }))
  // Blocks without text are dropped, so the two sides may differ in empty paragraphs.
  const words = (blocks: { text: string; looks: string }[]) =>
    blocks.flatMap(({ text, looks }) => (text ? { text, looks } : []))
  expect(words(pageBlocks(text, format)), JSON.stringify(text)).toEqual(words(onPage))
}

test(
  'without an editor, a page has the words that the editor shows, and their look',
  () => {
    // The specification's examples show a tab as an arrow.
    for (const { markdown } of examples) expectSameWords(markdown.replaceAll('→', '\t'), 'markdown')
    fc.assert(
      fc.property(soupOf(MARKDOWN_SIGNS), (text) => expectSameWords(text, 'markdown')),
      PROPERTY_RUN,
    )
    for (const [format, pages] of [['markdown', markdownPages()] as const, ['classic', classicPages()] as const]) {
      const same = fc.property(pages, (doc) => expectSameWords(serializePageText(doc, format), format))
      fc.assert(same, PROPERTY_RUN)
    }
  },
  PROPERTY_TIMEOUT,
)
