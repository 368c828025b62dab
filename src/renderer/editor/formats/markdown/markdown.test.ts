/*
 * Checks page text in both directions. Documents made from HTML are written as Markdown and read
 * back, while Markdown from elsewhere is read, sorted into blocks and saved, either unchanged or
 * in the editor's own spelling. Most cases are rows of a table that go through the same small
 * helpers, and no case depends on another. The last test uses a schema of its own, to show that
 * the writer follows whatever attributes the schema has.
 */
import { Extension, getSchema } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { describe, expect, test } from 'vitest'
import { docFromHtml } from '../../../../../test/support/docFromHtml'
import { editorExtensions } from '../../editorExtensions'
import { flagAttribute } from '../../model/attributes'
import { schemaFor } from '../../model/schema'
import { inlineHtml } from '../nodeHtml'
import { parsePageText, serializePageText } from '../pageText'
import { markdownFromDoc } from './markdownFromDoc'

const read = (text: string) => parsePageText(text, 'markdown', schemaFor('markdown'))
const write = (doc: Node) => serializePageText(doc, 'markdown')
/**
 * Names the outermost blocks only: a list or a quotation is one word, whatever is in it.
 */
const kinds = (doc: Node) => doc.children.map((block) => block.type.name).join(' ')

describe('what the author makes', () => {
  // Some rows look uneven for a reason. In "word(see)" the bold begins with a bracket right after
  // a letter, where ** cannot open, so it becomes a tag; the same word after a space gets its
  // asterisks. Of two lists in a row the second uses * instead of -, or they would be read as one.
  // The number 9 is indented by a space to line up with 10.
  test.each([
    [
      '<p>A</p><p></p><p>B</p><p style="text-align: center"></p>',
      'A\n\n<p></p>\n\nB\n\n<p style="text-align: center"></p>',
    ],
    [
      '<p style="text-align: center">A <i>b</i>\n[^1]</p>',
      '<p style="text-align: center">A <em>b</em>&#10;&#91;^1]</p>',
    ],
    ['<p>  A </p><p>\t<i>B</i>\t</p>', '&#32;&#32;A&#32;\n\n\t*B*&#9;'],
    ['<ul><li>A</li></ul><p>\tB</p>', '- A\n\n&#9;B'],
    [
      '<p>word<b>(see)</b> <b>(see)</b> <i>No!</i>x un<b>do</b>ne</p>',
      'word<strong>(see)</strong> **(see)** <em>No!</em>x un**do**ne',
    ],
    ['<p>彼は<b>「海」</b>と<i>言った</i>。</p>', '彼は<strong>「海」</strong>と*言った*。'],
    ['<p><b><i>A</i></b> <i><b>B</b> c</i> <s>D</s> <u>E</u></p>', '***A*** ***B** c* ~~D~~ <u>E</u>'],
    [
      '<p>&lt;b> &amp;amp; {{title}} *a* _b_ `c` ~~d~~</p>',
      '\\<b> \\&amp; \\{{title}} \\*a\\* \\_b\\_ \\`c\\` \\~\\~d\\~\\~',
    ],
    ['<p>Name: ________ [sic] R&D a_b 2 * 3 ~5 C:\\Users</p>', 'Name: ________ [sic] R&D a_b 2 * 3 ~5 C:\\Users'],
    ['<p>[a](b)</p><p>[c]: d</p><p>[^1]</p>', '\\[a\\](b)\n\n\\[c\\]: d\n\n\\[^1\\]'],
    [
      '<p>1986. A year</p><p>- A<br># B<br>===</p><p>* * *</p>',
      '1986\\. A year\n\n\\- A\\\n\\# B\\\n\\===\n\n\\* \\* \\*',
    ],
    ['<h1>1. A<br>B #</h1><h2></h2>', '# 1. A<br>B \\#\n\n<h2></h2>'],
    [
      '<p><a href="https://a.b">https://a.b</a> Wow!<a href="/(x)" title=\'"T"\'>c</a></p>',
      '<https://a.b> Wow\\![c](/\\(x\\) "\\"T\\"")',
    ],
    ['<p><code>a`b</code> <a href="/x"><code>c</code></a></p>', '`` a`b `` [`c`](/x)'],
    ['<pre>```</pre><pre><code class="language-js"></code></pre>', '````\n```\n````\n\n```js\n```'],
    [
      '<p><span style="font-size: 9pt"><mark data-color="red">A</mark></span></p>',
      '<span style="font-size: 9pt"><mark data-color="red">A</mark></span>',
    ],
    [
      '<p><img src="a.png" alt="007" data-size="small" data-keep="no" data-alone></p>',
      '<img src="a.png" alt="007" data-size="small" data-keep="no" data-alone="">',
    ],
    ['<ul><li>A<ul><li>B</li></ul></li><li></li></ul><ul><li>C</li></ul>', '- A\n  - B\n- \n\n* C'],
    ['<ol start="9"><li><p>A</p><p>B</p></li><li>C</li></ol>', ' 9. A\n\n    B\n\n10. C'],
    ['<ol type="a"><li>A</li></ol>', '<ol type="a"><li><p>A</p></li></ol>'],
    [
      '<table><tr><th>A|B</th><th></th></tr><tr><td><i>C</i></td><td>D</td></tr></table>',
      '| A\\|B |  |\n| --- | --- |\n| *C* | D |',
    ],
    [
      '<table><tr><th colspan="2">A</th></tr><tr><td>B</td><td>C</td></tr></table>',
      '<table><tbody><tr><th colspan="2" rowspan="1"><p>A</p></th></tr><tr><td><p>B</p></td><td><p>C</p></td></tr></tbody></table>',
    ],
    [
      '<blockquote><div data-md-raw="<!-- a\n\nb -->"></div><div data-note></div></blockquote>',
      '> <!-- a\n>\n> b -->\n>\n> <!-- NOTE:  -->',
    ],
    ['<p style="text-align: left">Ragged</p>', '<p style="text-align: left">Ragged</p>'],
    ['<hr><p>Time: late</p><hr><div data-write-line="____"></div>', '---\n\nTime: late\n\n---\n\n____'],
  ])('%j is written as %j and reads back', (html, text) => {
    const doc = docFromHtml(html)
    // The rows leave out the line feed that ends a saved page.
    expect(write(doc)).toBe(`${text}\n`)
    // Here the text has no final line feed, so the reader has to manage without one too.
    expect(read(text).toJSON()).toEqual(doc.toJSON())
  })

  // These do not come back as the same document, so only the writing is checked. Empty paragraphs
  // and breaks at the end go, and spaces move out of the bold, since ** does not work beside them.
  // An arrow inside a note is broken up, as it would end the comment. In an address "100%" becomes
  // "100%25", but "%20" is already encoded and stays.
  test.each([
    ['<p></p>', ''],
    ['<p>Hello<br></p><p></p><p></p>', 'Hello\n'],
    ['<p>a<b> B </b>c</p>', 'a **B** c\n'],
    ['<p>______</p>', '______\n'],
    ['<div data-note>a --> b </div>', '<!-- NOTE: a - -> b -->\n'],
    ['<p><img src="my (1).png"></p>', '![](my%20%281%29.png)\n'],
    ['<p><img src="a%20b/100% wool.png"></p>', '![](a%20b/100%25%20wool.png)\n'],
  ])('%j is written as %j', (html, text) => {
    expect(write(docFromHtml(html))).toBe(text)
  })
})

describe('what another program wrote', () => {
  // The second string lists the blocks expected. Tables with outsize spans or rows of nothing stay
  // whole as a rawBlock instead of becoming cells. "1986." at the start of a wrapped line needs no
  // escape, because only a list that begins with 1 can interrupt a paragraph.
  test.each([
    ['---\ntitle: A\ntags:\n  - b\n\n---\n\nText', 'rawBlock paragraph'],
    ['+++\ntitle = "A"\n+++', 'rawBlock'],
    ['It was *a dark\nand stormy* night in\n1986. The\n**end**.\n\n> So\n> it goes', 'paragraph blockquote'],
    ['\tOne\n\t“Two,” she\nsaid.\n\n\t\t*Three*', 'paragraph paragraph paragraph'],
    ['A <!-- b *c*\nd --> <kbd>E</kbd> <span lang="fr">*f*</span> <b>g', 'paragraph'],
    ['<!-- a --> B', 'paragraph'],
    ['She left. <!-- cut:\n\n- He did it.\n--> So <!-- b\n\nc --> it\ngoes.\n\nD', 'paragraph paragraph'],
    ['> A <!-- b\n>\n> c -->', 'blockquote'],
    ['- A <!-- b\n\n  c -->\n- D', 'bulletList'],
    ['A `<!--`\n\nB \\<!--\n\nC -->', 'paragraph paragraph paragraph'],
    ['<table><tr><td colspan="999999999">A</td></tr></table>', 'rawBlock'],
    [`<table><tr>${'<td colspan="999">A</td>'.repeat(3)}</tr></table>`, 'rawBlock'],
    [`<table>${'<tr><td rowspan="999">A</td></tr>'.repeat(20)}</table>`, 'rawBlock'],
    [`<table>${'<td>A</td>'.repeat(30)}${'<tr></tr>'.repeat(30)}</table>`, 'rawBlock'],
    ['<table><tr><td rowspan="1e9">A</td></tr></table>', 'rawBlock'],
    ['A[^1] b![^n]\n\n[^1]: One\ntwo\n[^n]: Three\n\n    four\n\nC', 'paragraph rawBlock paragraph'],
    ['<div class="poem">\n  A\n</div>\n\n<p id="b">C</p>\n\n<script>\n\nd()\n</script>', 'rawBlock paragraph rawBlock'],
    ['<h2 class="a" style="text-align: center; color: red">B</h2>\n\n<p hidden>C</p>', 'heading rawBlock'],
    ['<p style="text-align: center">A<!-- b -->[^1] <sup>2</sup></p>', 'paragraph'],
    ['[A][b], [c] and ![D][b]\n\n[b]: /b "B"\n[c]: /c', 'paragraph rawBlock'],
    ['[A](obsidian://b) ![](data:image/png;base64,AAAA) [](/c) <irc://d*e> [F](/море)', 'paragraph'],
    ['- [ ] A [[B]] [@c] \\newpage\n\n> [!note] $x_1$', 'bulletList blockquote'],
    ['- # A\n\n- ```js title="b"\n  c\n  ```', 'bulletList'],
    ['| A | B |\n| :--- | ---: |\n| c | d |\n\n| E |\n|-|\n| f | g |', 'table rawBlock'],
    [
      '<!-- ILLUS: a.png -->\n\n<!-- pagebreak -->\n\n<!-- NOTE: b -->\n\n<!-- note: c -->',
      'illustration pageBreak note rawBlock',
    ],
  ])('%j stays as it is', (text, blocks) => {
    const doc = read(text)
    // Without this, a page kept entirely as raw text would pass the next check as well.
    expect(kinds(doc)).toBe(blocks)
    expect(write(doc)).toBe(`${text}\n`)
  })

  // Here the spelling changes but the words do not. The years 1826, 1827, 1832 and 1833 would be
  // one list, counted on from 1826, so 1832 would turn into 1828; they become paragraphs with
  // escaped dots. With a paragraph between them there are two lists, each with its own start, and
  // the numbers hold. A comment that is not closed before the next one opens is text, and gets a
  // backslash.
  test.each([
    ['\ufeffA\r\n===\r\n\r\n_b_  \r\nc\r\n', '# A\n\n*b*\\\nc\n'],
    ['She left.\n<!-- cut:\n\nHe did it.\n-->', 'She left.\n\n<!-- cut:\n\nHe did it.\n-->\n'],
    ['A\n<!-- NOTE: b\n\tc\n\nd -->\nE', 'A\n\n<!-- NOTE: b\n\tc\n\nd -->\n\nE\n'],
    ['- A\n<!-- b\n\nc -->', '- A\n\n<!-- b\n\nc -->\n'],
    ['> A\n<!-- b\n\nc -->', '> A\n\n<!-- b\n\nc -->\n'],
    ['A\n<style>\n\nb {}\n</style>', 'A\n\n<style>\n\nb {}\n</style>\n'],
    ['A <!-- b\n\nC\n\n<!-- d -->', 'A \\<!-- b\n\nC\n\n<!-- d -->\n'],
    ['<!-- never closed\n\nA', '\\<!-- never closed\n\nA\n'],
    ['1826. A\n1827. B\n\n1832. C\n\n1833. D', '1826\\. A\n\n1827\\. B\n\n1832\\. C\n\n1833\\. D\n'],
    ['1826. A\n1827. B\n\nC\n\n1832. D', '1826. A\n1827. B\n\nC\n\n1832. D\n'],
    ['<ul>\n  <li><b>A</b> <i>b</i></li>\n</ul>\n<p>\n  C\n  d\n</p>', '- **A** *b*\n\nC\nd\n'],
  ])('%j is saved as %j', (text, saved) => {
    // Nothing is edited in between, so this is what the first save alone does to a file.
    expect(write(read(text))).toBe(saved)
  })

  test('the end of a line is a space, and a raw piece is no text', () => {
    // In the document a soft line break is a space with a mark, and becomes a line feed only when
    // written. Words on both sides of it therefore stay apart for whatever uses the plain text.
    expect(read('One\ntwo<!-- three -->[^4]').textContent).toBe('One two')
  })

  test('a link whose definition was deleted keeps its address', () => {
    const doc = read('[A][b]\n\n[b]: /c')
    // Cuts away the raw block with the definition. Written as [A][b], the link would no longer be
    // read as one, so the writer goes on to its tries without references, and the address that the
    // mark carries is used.
    expect(write(doc.cut(0, doc.child(0).nodeSize))).toBe('[A](/c)\n')
  })

  test('attributes that we do not know reach the file and nothing else', () => {
    const doc = read('<p onclick="a()" style="color: red">B</p>')
    // The first value is the HTML without the foreign attributes, the second the file, into which
    // the writer merges them again.
    expect([inlineHtml(doc), write(doc)]).toEqual(['<p>B</p>', '<p onclick="a()" style="color: red">B</p>\n'])
  })

  test('front matter stays at the top when the author writes above it, and is never read as words', () => {
    const { children } = read('---\na: b\n---\n\nC')
    // Builds a page from given blocks, and throws when the schema does not allow them there.
    const page = (blocks: readonly Node[]) => schemaFor('markdown').node('doc', null, blocks)
    // The blocks are handed over in reverse, with the paragraph first.
    expect(write(page(children.toReversed()))).toBe('---\na: b\n---\n\nC\n')
    // The second front matter now stands in the middle of the page. Read as ordinary Markdown, its
    // "a: b" above a line of dashes would be a heading.
    expect(kinds(read(write(page([...children, ...children]))))).toBe('rawBlock paragraph rawBlock paragraph')
  })

  test('words at any depth are kept', () => {
    // Three hundred quotations inside each other. The check asks only that the word is there, and
    // leaves open how the signs before it are read.
    expect(read(`${'> '.repeat(300)}deep`).textContent).toContain('deep')
  })

  test('a script in an address or an attribute reaches neither link nor picture', () => {
    const doc = read('[a](javascript:b()) <img src="c" onerror="d()">')
    // Text with a link would be printed as link("a"). Here the signs around it are raw pieces and
    // "a" is plain, and the picture is raw as a whole.
    expect(doc.toString()).toBe('doc(paragraph(rawInline, "a", rawInline, " ", rawInline))')
  })
})

test('a new setting of paragraphs and headings is saved without being listed anywhere', () => {
  // The attribute is made up for this test, so the writer cannot know its name.
  const attributes = flagAttribute('framed', 'data-framed')
  const framed = Extension.create({ addGlobalAttributes: () => [{ types: ['paragraph', 'heading'], attributes }] })
  const { nodes } = getSchema([...editorExtensions(), framed])
  // Text and blocks have to come from the same schema, hence the detour through the type.
  const blocks = [nodes.paragraph!, nodes.heading!].map((type) => type.create({ framed: true }, type.schema.text('A')))
  // Both blocks become HTML because an attribute differs from its default, which is all that the
  // writer looks at. It is called directly, as the page has a schema of its own.
  expect(markdownFromDoc(nodes.doc!.create(null, blocks))).toBe(
    '<p data-framed="">A</p>\n\n<h1 data-framed="">A</h1>\n',
  )
})
