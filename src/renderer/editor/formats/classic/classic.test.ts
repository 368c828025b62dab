import type { Node } from '@tiptap/pm/model'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { docFromHtml } from '../../../../../test/support/docFromHtml'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../../test/support/propertyRun'
import { soupOf } from '../../../../../test/support/randomPages'
import { schemaFor } from '../../model/schema'
import { inlineHtml } from '../nodeHtml'
import { parsePageText, serializePageText } from '../pageText'

const read = (text: string) => parsePageText(text, 'classic', schemaFor('classic'))
const write = (doc: Node) => serializePageText(doc, 'classic')

test.each([
  ['', '<p></p>'],
  ['\tOne  two \n\n', '<p>\tOne  two </p><p></p><p></p>'],
  [':subtitle: :c: :1.5: A', '<p style="text-align: center; line-height: 1.5" data-role="subtitle">A</p>'],
  [':c: :subtitle: A', '<p style="text-align: center">:subtitle: A</p>'],
  [':10: A\n####### B\n_____', '<p>:10: A</p><p>####### B</p><p>_____</p>'],
  [':r: ## A\n# ', '<h2 style="text-align: right">A</h2><h1></h1>'],
  [': - A', '<p data-entry="">- A</p>'],
  ['> A\n> # B\nC', '<blockquote><p>A</p><p># B</p></blockquote><p>C</p>'],
  ['\t\t12)  A', '<p data-marker="\t\t12)  " data-label="12)" data-depth="2">A</p>'],
  [':c: * * *\n***\n* * *', '<p style="text-align: center">* * *</p><p>***</p><p>* * *</p>'],
  ['\t* * *\n- * *', '<p>\t* * *</p><p data-marker="- " data-label="•" data-depth="0">* *</p>'],
  ['***A*** ~~B~~ <u>C</u>', '<p><strong><em>A</em></strong> <s>B</s> <u>C</u></p>'],
  ['**{{title}}** {{a b}}', '<p><strong><span data-field="title">{{title}}</span></strong> {{a b}}</p>'],
  ['<span style="font-family: Söhne">A</span>', '<p><span style="font-family: Söhne">A</span></p>'],
  ['<img src=x> &amp; 2 * 3', '<p>&lt;img src=x&gt; &amp;amp; 2 * 3</p>'],
  ['<!-- a --> <!-- b -->\n<!-- c', '<p>&lt;!-- a --&gt; &lt;!-- b --&gt;</p><p>&lt;!-- c</p>'],
  ['A <!-- b\nc --> D', '<p>A &lt;!-- b\nc --&gt; D</p>'],
  ['|a\n|b\n\n|c\n |d', '<div data-table="|a&#10;|b"></div><p></p><div data-table="|c"></div><p> |d</p>'],
  ['<!-- NOTE: a\n\n<b> -->', '<div data-note="" class="book-note" data-role="author">a\n\n&lt;b&gt;</div>'],
])('%j is read, and written back as it was', (text, html) => {
  const doc = read(`${text}\n`)
  expect(inlineHtml(doc)).toBe(html)
  expect(write(doc)).toBe(`${text}\n`)
})

test.each([
  ['\ufeff# A\r\n\r\nB\r\n', '# A\n\nB\n'],
  [':c: \n  > A\n <!-- b --> ', '\n> A\n<!-- b -->\n'],
  [':author: # A\u200b', '# A\n'],
  ['<!--NOTE (#AA3355, editor, Ada, Bo):  Why?-->', '<!-- NOTE (Ada, editor, #aa3355): Why? -->\n'],
])('%j is saved as %j', (text, saved) => {
  expect(write(read(text))).toBe(saved)
})

test.each([
  ['<blockquote><p data-entry>A</p><p></p><blockquote><h2>B</h2></blockquote></blockquote>', '> A\n\n> ## B'],
  ['<blockquote><p>A</p><div data-note>B</div><div data-note> </div></blockquote>', '> A\n<!-- NOTE: B -->\n'],
  [`<p style="margin-left: 1in; line-height: 20px"><span style='font-family: "A"'>B</span></p>`, 'B'],
  ['<p><i>A <b>B</b> C</i></p>', '*A **B** C*'],
  ['<p><b>A<i>B</i></b><i>C</i></p>', '**A*B****C*'],
  // Written the usual way, these would read back as something else: misplaced bold, a bullet, seven asterisks.
  ['<p><b>A<i>B</i></b><i>C</i> <b>D</b></p>', '**A*****B**C* **D**'],
  ['<p><i> A</i></p>', ' *A*'],
  ['<p><b>* * *</b></p>', '* * *'],
])('%s from the editor is written as %j', (html, text) => {
  expect(write(docFromHtml(html, 'classic'))).toBe(`${text}\n`)
})

test(
  'any jumble of markers keeps its words',
  () => {
    const markers = [
      '*',
      '**',
      '~~',
      '<u>',
      '</u>',
      '<mark>',
      '<mark data-color="',
      '">',
      '</mark>',
      '{{',
      '}}',
      '|',
      '&',
    ]
    const others = [
      '<span style="font-family: A">',
      '</span>',
      '<!--',
      '-->',
      '<!-- NOTE: ',
      ':c: ',
      '> ',
      ': ',
      '# ',
      '- ',
    ]
    const words = (text: string) => [...new Set(text.match(/w\d+w/g))]
    const keepsWords = (page: string) => {
      expect(words(write(read(page)))).toEqual(words(page))
    }
    fc.assert(fc.property(soupOf([...markers, ...others]), keepsWords), PROPERTY_RUN)
  },
  PROPERTY_TIMEOUT,
)
