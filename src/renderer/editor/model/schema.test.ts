/*
 * Checks what the page schema accepts and what the paragraph commands do to it. The first tests
 * parse HTML without an editor and look at the attributes that come out, where an unusable value
 * has to fall back to its default. The last two run commands on a selection of the whole page,
 * which persists from one chain to the next.
 */
import { expect, test } from 'vitest'
import { docFromHtml } from '../../../../test/support/docFromHtml'
import { editorWith } from '../../../../test/support/editorWith'
import { firstTitleHeading } from './firstTitleHeading'
import type {} from './paragraphFormat'
import { schemaFor } from './schema'

test('each format has one schema, with only what its files can hold', () => {
  const names = (format: 'classic' | 'markdown') =>
    Object.keys({ ...schemaFor(format).nodes, ...schemaFor(format).marks })
  // The same object is required, not just an equal one, because nodes of two schemas do not mix.
  expect(schemaFor('classic')).toBe(schemaFor('classic'))
  expect(names('classic').filter((name) => !names('markdown').includes(name))).toEqual(['classicTable'])
  expect(names('classic').sort().join(' ')).toBe(
    'blockquote bold classicTable doc field heading highlight illustration italic note pageBreak paragraph rawBlock strike text textStyle underline writeLine',
  )
})

// Half an inch is one step, so 1.25in is 2.5 steps, rounded to 3, and 5in is 10, cut to 8. Pixels,
// `start` and the role `chapter_title` are not accepted. A note's role is matched by case, so
// "Editor" falls back to `author`, while its colour is put in lower case.
test.each([
  ['<p style="margin-left: 1.25in">', { indent: 3 }],
  ['<p style="margin-left: 5in">', { indent: 8 }],
  [
    '<p style="margin-left: 48px; text-align: start" data-role="chapter_title">',
    { indent: 0, textAlign: null, role: null },
  ],
  ['<div data-note data-role="Editor" data-color="#AABBCC">', { role: 'author', color: '#aabbcc', by: '' }],
  ['<div data-note data-role="editor" data-color="red">', { role: 'editor', color: '' }],
  ['<div data-write-line>', { raw: '_'.repeat(47) }],
])('%s is read as %j', (html, attrs) => {
  expect(docFromHtml(html).child(0).attrs).toMatchObject(attrs)
})

test('a picture takes only sizes that exist, and none that is data', () => {
  const { children } = docFromHtml('<img src="a" data-size="huge" data-keep="yes"><img src="data:,">').child(0)
  // The list has one entry because the second picture, whose source is data, is not parsed at all.
  expect(children.map(({ attrs }) => attrs)).toMatchObject([{ size: null, loose: false }])
})

test.each([
  ['<div data-note>a</div><p></p><h1>Title</h1>', 'Title'],
  ['<p> </p><h1>Title</h1>', undefined],
  ['<h1> </h1><h1>Title</h1>', undefined],
  ['<h2>Title</h2>', undefined],
])('the title heading of %s is %s', (html, title) => {
  expect(firstTitleHeading(docFromHtml(html))?.textContent).toBe(title)
})

test('indents stay between 0 and 8, at any depth', () => {
  const editor = editorWith('<blockquote><h2 style="margin-left: 4in">A</h2></blockquote><p>B</p>')
  // The heading is already at 8 and stays there, while "B" goes from 0 to 1, which is 0.5in.
  expect(editor.chain().selectAll().indent().run()).toBe(true)
  expect(editor.getHTML()).toBe(
    '<blockquote><h2 style="margin-left: 4in;">A</h2></blockquote><p style="margin-left: 0.5in;">B</p>',
  )
  // The second `outdent` finds "B" at 0 again and must not take it below.
  editor.chain().outdent().outdent().setLineHeight('2').run()
  expect(editor.state.doc.lastChild?.attrs).toMatchObject({ indent: 0, lineHeight: '2' })
})

test('a role or an entry makes paragraphs of headings, and leaves a note a note', () => {
  const editor = editorWith('<h2 style="text-align: right">A</h2><div data-note>B</div><p>C</p>')
  editor.chain().selectAll().setParagraphRole('epigraph').run()
  expect(editor.state.doc.toString()).toBe('doc(paragraph("A"), note("B"), paragraph("C"))')
  // The alignment was set on the heading and has to survive its change to a paragraph.
  expect(editor.state.doc.child(0).attrs).toMatchObject({ role: 'epigraph', textAlign: 'right' })
  editor.commands.setEntry(true)
  expect(editor.state.doc.child(0).attrs).toMatchObject({ role: null, hanging: true })
})
