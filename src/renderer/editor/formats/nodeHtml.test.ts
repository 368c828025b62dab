/*
 * Checks the HTML text that is written for documents and single render specs, with each option
 * that changes it. The documents are themselves read from HTML, so a row shows the input, the
 * options and the expected output.
 */
import { expect, test } from 'vitest'
import { docFromHtml } from '../../../../test/support/docFromHtml'
import { domSpecHtml, type HtmlOptions, inlineHtml } from './nodeHtml'

// The rows also fix the order of steps: a text is changed before it is escaped, and marks still
// wrap a node that `render` replaces.
test.each<[string, HtmlOptions, string]>([
  ['<p>a<br>b</p>', { xhtml: true }, '<p>a<br/>b</p>'],
  ['<p></p><hr>', { emptyTextblock: '&#160;' }, '<p>&#160;</p><hr>'],
  ['<p>a</p><hr>', { skip: (node) => node.isAtom && node.isBlock, text: (text) => `<${text}` }, '<p>&lt;a</p>'],
  [
    '<p><b><i>a</i></b></p>',
    { render: (node) => (node.isText ? '<x/>' : null) },
    '<p><strong><em><x/></em></strong></p>',
  ],
  ['<p><i>a<span data-md-wrap> </span>b</i></p>', {}, '<p><em>a b</em></p>'],
  [
    '<table><tr><td>a</td></tr></table>',
    { dropTags: ['colgroup'], attrs: (tag) => ({ class: tag === 'p' && '', id: null }) },
    '<table><tbody><tr><td><p class="">a</p></td></tr></tbody></table>',
  ],
])('%s with %o', (html, options, written) => {
  expect(inlineHtml(docFromHtml(html), options)).toBe(written)
})

test('a namespace is left out, and a ready-made element is refused', () => {
  expect(domSpecHtml(['http://www.w3.org/2000/svg svg', { id: '"\n' }, 0], 'a')).toBe('<svg id="&quot;&#10;">a</svg>')
  expect(() => domSpecHtml(document.createElement('p'))).toThrow('Unsupported render spec')
})
