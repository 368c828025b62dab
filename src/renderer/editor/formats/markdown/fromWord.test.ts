/*
 * Checks with random paragraphs that the Markdown made from Word's spans means the same to the
 * editor. Spans are put together from text and signs that Markdown could take for its own, written
 * by the converter, parsed as a page and turned back into spans. Two measures are then compared:
 * the joined words, and the emphasis of each visible sign.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../../test/support/propertyRun'
import type { Span } from '../../../../core/word/paragraphs'
import { headingMarkdown, spansToMarkdown } from '../../../../core/word/spansToMarkdown'
import { squeeze } from '../../../../shared/values'
import { schemaFor } from '../../model/schema'
import { parsePageText } from '../pageText'

/**
 * Single signs come from spreading a string. The longer pieces are there because they mean
 * something only as a whole, which random single signs would seldom form.
 */
const PIECES = [
  ...['a', 'word', 'é', '海', '😀', ' ', ' ', '\n', ...'“”—.,!?()\'"&<>=/$^%*_~`[]{}\\|#+-:'],
  ...['**', '___', '~~~~~~~~', '```', '---', '1. ', '- ', '# ', ' * ', '](x)', '[^1]', '{{title}}', '&copy;', '<b>'],
  ...['<!--', '-->', '$$', ':::', 'https://a.b'],
]
const text = fc.array(fc.constantFrom(...PIECES), { minLength: 1, maxLength: 4 }).map((pieces) => pieces.join(''))
const spans = fc.array(fc.record({ text, bold: fc.boolean(), italic: fc.boolean() }), { minLength: 1, maxLength: 5 })

function readBack(markdown: string): { blocks: string[]; spans: Span[] } {
  // The second paragraph is a trap: a fence or comment left open by the first would swallow it,
  // and the list of blocks would show that.
  const doc = parsePageText(`${markdown}\n\nAfter.\n`, 'markdown', schemaFor('markdown'))
  // A node without text, such as a hard break, counts as a line feed.
  const spans = doc.child(0).children.map(({ text = '\n', marks }) => {
    const has = (name: string) => marks.some((mark) => mark.type.name === name)
    return { text, bold: has('bold'), italic: has('italic') }
  })
  return { blocks: doc.children.map((block) => block.type.name), spans }
}

/** A line to write on, of which a part is bold. */
const WRITE_IN = ['Name', '___', '___'].map((text, at) => ({ text, bold: at === 1, italic: false }))

const words = (spans: Span[]) => squeeze(spans.map((span) => span.text).join(''))
/**
 * One entry for each visible sign, so it does not matter where spans are divided: a bold "a b"
 * gives "10" twice. White space is left out, as its emphasis cannot be seen.
 */
const emphasis = (spans: Span[]) =>
  spans.flatMap(({ text, bold, italic }) => [...text.replace(/\s/g, '')].map(() => `${+bold}${+italic}`))

test('the editor reads a Word paragraph back with the same signs and emphasis', { timeout: PROPERTY_TIMEOUT }, () => {
  fc.assert(
    fc.property(
      spans.filter((spans) => words(spans) !== ''),
      (spans) => {
        const read = readBack(spansToMarkdown(spans))
        // The two paragraphs are the converted one and the "After." that readBack adds.
        expect([read.blocks, words(read.spans)]).toEqual([['paragraph', 'paragraph'], words(spans)])
        expect(emphasis(read.spans)).toEqual(emphasis(spans))
        // A heading takes the words alone, so only they are compared.
        expect(words(readBack(headingMarkdown(1, words(spans))).spans)).toBe(words(spans))
      },
    ),
    { ...PROPERTY_RUN, examples: [[WRITE_IN]] },
  )
})
