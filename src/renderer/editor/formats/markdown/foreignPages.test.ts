// Pages that other people wrote with other programs: what the reader drops, the next autosave deletes.

import type { Node } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import { tests as examples } from 'commonmark-spec'
import fc from 'fast-check'
import MarkdownIt from 'markdown-it'
import { expect, test } from 'vitest'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../../test/support/propertyRun'
import { MARKDOWN_SIGNS, soupOf } from '../../../../../test/support/randomPages'
import { markdownToHtml } from '../../../../shared/pageHtml/markdownToHtml'
import { schemaFor } from '../../model/schema'
import { htmlToDoc } from '../htmlToDoc'
import { parsePageText, serializePageText } from '../pageText'

/**
 * One schema serves both ways of reading a page, so that their documents can be compared.
 */
const schema = schemaFor('markdown')
/**
 * The examples print a tab as →, so it is turned back into a real one before anything is read.
 */
const pages = examples.map(({ markdown }) => markdown.replaceAll('→', '\t'))
/**
 * Resolves backslash escapes and entities, so that a word counts as kept whether or not the writer
 * escaped it.
 */
const { unescapeAll } = new MarkdownIt().utils
/**
 * No page may contain this letter itself: the check of the second save doubles its first
 * occurrence in the text.
 */
const LETTER = 'ж'

function read(text: string): Node {
  const doc = parsePageText(text, 'markdown', schema)
  // Throws when the reader has built something that the schema does not allow.
  doc.check()
  // Plain blocks take a short cut, which has to arrive at the same document.
  expect(doc.toJSON(), JSON.stringify(text)).toEqual(htmlToDoc(markdownToHtml(text), schema).toJSON())
  return doc
}

/** Types at the end of the page, where the editor always has a paragraph, and saves. */
function typeAndSave(text: string): string {
  const change = new Transform(read(text))
  if (change.doc.lastChild?.type.name !== 'paragraph') change.insert(change.doc.content.size, schema.node('paragraph'))
  // One position before the end of the document is still inside the last paragraph, after its last
  // character. With "Hi" alone the size is 4, and the letter goes in at 3.
  change.insert(change.doc.content.size - 1, schema.text(LETTER))
  return serializePageText(change.doc, 'markdown')
}

/** Without what is only one of several ways to write a thing: list numbers, the tags of marks, references. */
function wordsIn(text: string): string[] {
  // Only the beginning of a tag is taken out. The address in a link or a picture stays, and has to
  // survive like any other word.
  const plain = unescapeAll(
    text.replace(
      /<\/?(a href=|(p|b|i|em|strong|del|code|pre|br|hr|ul|li|h\d|t[rdh]|table)\b)|<img src=|title=|class="language-/gi,
      ' ',
    ),
  )
  // "7. Two cats" gives "Two" and "cats". A page without words gives null here, hence the empty
  // list.
  return plain.replace(/\d+[.)]|&#0;/g, ' ').match(/[\p{L}\p{N}]+/gu) ?? []
}

function rawPiecesIn(doc: Node): string[] {
  const pieces: string[] = []
  // ProseMirror skips the children of a node when the callback returns false, and void rules that
  // out.
  doc.descendants((node) => void (node.attrs.raw && pieces.push(node.attrs.raw)))
  return pieces
}

function expectNothingLost(page: string): void {
  const first = typeAndSave(page)
  const said = JSON.stringify({ page, first })
  const saved = unescapeAll(first)
  // Splitting gives one part more than there are occurrences. A word that the page has twice and
  // the saved text once gives 2 <= 2, and is lost.
  const lost = wordsIn(page).filter(
    (word, _, all) => saved.split(word).length <= all.filter((each) => each === word).length,
  )
  expect(lost, said).toEqual([])
  expect(rawPiecesIn(read(first)), said).toEqual(rawPiecesIn(read(page)))
  // The saved page ends in a paragraph with the letter, so the second typing puts another beside
  // it. Nothing else may differ.
  expect(typeAndSave(first), said).toBe(first.replace(LETTER, LETTER + LETTER))
}

test('no example of the public test suite loses a word or a raw piece, and a second save changes nothing', () => {
  // An empty list of examples would pass without checking anything.
  expect(pages.length).toBeGreaterThan(600)
  pages.forEach(expectNothingLost)
}, 60_000)

test(
  'nor does a page made of several of them',
  () => {
    // A single line feed lets one example run into the next, so that an open paragraph or fence
    // takes in what follows.
    const page = fc.array(fc.constantFrom(...pages), { minLength: 2, maxLength: 4 }).map((parts) => parts.join('\n'))
    fc.assert(fc.property(page, expectNothingLost), PROPERTY_RUN)
  },
  PROPERTY_TIMEOUT,
)

test(
  'any jumble of signs keeps its words in their order, and settles with the first save',
  () => {
    const keepsWords = (page: string) => {
      const first = typeAndSave(page)
      const said = JSON.stringify({ page, first })
      // A Set keeps the order of first appearance, so this compares order but not repetitions.
      const words = (text: string) => [...new Set(text.match(/w\d+w/g))]
      expect(words(first), said).toEqual(words(page))
      expect(typeAndSave(first), said).toBe(first.replace(LETTER, LETTER + LETTER))
    }
    fc.assert(fc.property(soupOf(MARKDOWN_SIGNS), keepsWords), PROPERTY_RUN)
  },
  PROPERTY_TIMEOUT,
)
