/*
 * Writes random documents in both book formats and reads them back. The result must fit the
 * schema, equal the first document and give the same text when it is written again.
 */
import type { Node } from '@tiptap/pm/model'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import { classicPages, markdownPages, withBareSpaces } from '../../../../test/support/randomPages'
import type { BookFormat } from '../../../shared/book/formats'
import { parsePageText, serializePageText } from './pageText'

test.each([
  // Markdown has no emphasis on the spaces at its edges; a classic line cannot begin with an italic space.
  { format: 'markdown', pages: markdownPages(), notOnSpaces: ['bold', 'italic', 'strike', 'lineWrap'] },
  { format: 'classic', pages: classicPages(), notOnSpaces: ['bold', 'italic'] },
] as { format: BookFormat; pages: fc.Arbitrary<Node>; notOnSpaces: string[] }[])(
  'a $format page reads back as the document it was written from',
  ({ format, pages, notOnSpaces }) => {
    // Applied to both sides, so a difference in the listed marks on spaces does not count.
    const comparable = (doc: Node) => withBareSpaces(doc, notOnSpaces).toJSON()
    const readsBack = (doc: Node) => {
      const text = serializePageText(doc, format)
      const read = parsePageText(text, format, doc.type.schema)
      read.check()
      expect(comparable(read), JSON.stringify(text)).toEqual(comparable(doc))
      // Compares the text without that allowance: a second save must not change the file.
      expect(serializePageText(read, format)).toBe(text)
    }
    fc.assert(fc.property(pages, readsBack), PROPERTY_RUN)
  },
  PROPERTY_TIMEOUT,
)
