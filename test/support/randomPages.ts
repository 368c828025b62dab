// Random documents for the tests of the page formats.

import { Fragment, type Mark, type Node, type Schema } from '@tiptap/pm/model'
import fc, { type Arbitrary } from 'fast-check'
import { schemaFor } from '../../src/renderer/editor/model/schema'
import { PARAGRAPH_ROLES } from '../../src/shared/book/text/paragraphRoles'

const WORDS = [
  'a',
  'word',
  'The sea',
  'é',
  'море',
  '海',
  '。',
  'ים',
  '😀',
  '“',
  '”',
  '—',
  '…',
  ' ',
  ' ',
  '  ',
  '\t',
  '\u00a0',
]
const PUNCTUATION = [...'.,;!?()\'"&<=/%$@^']
const SIGNS = [
  ...'*_~`[]{}\\|#>+-:',
  ...['**', '___', '~~', '```', '---', '===', '1.', '1) ', '1986. ', '- ', '# ', ' * ', '](x)', '![', '[ref]', ']: x'],
  ...['[^1]', '{{title}}', '&amp;', '&#32;', '<b>', '</p>', '<!--', '-->', '<https://a.b>', 'snake_case', '\u3000'],
]

function textOf(pieces: string[], least = 1): Arbitrary<string> {
  return fc.array(fc.constantFrom(...pieces), { minLength: least, maxLength: 5 }).map((parts) => parts.join(''))
}

const anyText = fc.oneof(textOf(WORDS), textOf([...WORDS, ...PUNCTUATION, ...SIGNS]), textOf([' ', 'a', ...SIGNS]))
const lines = fc.array(fc.oneof(anyText, fc.constant('')), { maxLength: 3 }).map((parts) => parts.join('\n'))
const rarely = <T>(...values: T[]) =>
  fc.oneof({ arbitrary: fc.constant(undefined), weight: 8 }, fc.constantFrom(...values))
const some = <T>(item: Arbitrary<T>, maxLength: number) => fc.array(item, { minLength: 1, maxLength })

function markSets(marks: Mark[]): Arbitrary<readonly Mark[]> {
  return fc
    .oneof(fc.constant([]), fc.subarray(marks.slice(0, 3)), fc.array(fc.constantFrom(...marks), { maxLength: 3 }))
    .map((chosen) => chosen.reduce<readonly Mark[]>((set, mark) => mark.addToSet(set), []))
}

function commonMarks(schema: Schema): Mark[] {
  return [
    ...['bold', 'italic', 'strike', 'underline', 'highlight'].map((name) => schema.mark(name)),
    schema.mark('highlight', { color: '#ffee00' }),
    schema.mark('textStyle', { fontFamily: "'EB Garamond', serif" }),
  ]
}

function specialBlocks(schema: Schema): Arbitrary<Node> {
  const author = fc.constantFrom({}, { by: 'Ada L.' }, { by: 'Bo', role: 'editor', color: '#aa3355' })
  return fc.oneof(
    fc
      .tuple(author, lines)
      .map(([attrs, text]) =>
        schema.node('note', attrs, schema.text(`x${text.replaceAll('-->', '')}x`.replace(/-->/g, ''))),
      ),
    fc.constantFrom(
      schema.node('rawBlock', { raw: '<!-- WORK: draft -->' }),
      schema.node('rawBlock', { raw: '<!-- SPREAD: {\n\t"a": "<b> & *c*"\n\n  }\n-->' }),
      schema.node('illustration', { raw: '<!-- ILLUS: a b.png | "Sea" // & sky | w=50 -->' }),
      schema.node('pageBreak', { raw: '<!-- PAGEBREAK: recto -->' }),
    ),
  )
}

function markdownInline(schema: Schema): Arbitrary<Node[]> {
  const marks = markSets([
    ...commonMarks(schema),
    ...['sup', 'sub', 'code'].map((name) => schema.mark(name)),
    schema.mark('textStyle', { fontFamily: '"A & B"', fontSize: '14pt', color: '#112233' }),
    schema.mark('link', { href: 'https://a.b' }),
    schema.mark('link', { href: 'https://a.b/море (1)?x&amp;y|\\', title: 'A "b" \\' }),
  ])
  const picture = fc.record({
    src: fc.constantFrom('images/a.png', 'images/%20море&amp;.png'),
    alt: fc.option(anyText),
    title: rarely('007', 'A "b"'),
    width: rarely(120),
    size: rarely('small'),
    loose: rarely(true),
    alone: rarely(true),
  })
  const raw = fc.constantFrom(
    '<!-- a *b* -->',
    '[^note]',
    '<kbd class="a">',
    '</kbd>',
    '<div>',
    '</p>',
    '<irc:x>',
    '<?x y?>',
  )
  const node = fc.oneof(
    { arbitrary: anyText.map((text) => schema.text(text)), weight: 12 },
    fc.constant(schema.text('https://a.b')),
    fc.constant(schema.text(' ', [schema.mark('lineWrap')])),
    fc.constant(schema.node('hardBreak')),
    fc.constant(schema.node('field', { name: 'author' })),
    picture.map((attrs) => schema.node('image', attrs)),
    raw.map((text) => schema.node('rawInline', { raw: text })),
  )
  const marked = fc
    .tuple(node, marks)
    .map(([each, set]) => each.mark(each.marks.reduce((all, own) => own.addToSet(all), set)))
  // A break at a paragraph's end is not written.
  return fc
    .array(marked, { maxLength: 6 })
    .map((nodes) => nodes.slice(0, nodes.findLastIndex((each) => each.type.name !== 'hardBreak') + 1))
}

export function markdownPages(): Arbitrary<Node> {
  const schema = schemaFor('markdown')
  const inline = markdownInline(schema)
  const format = fc.oneof(
    { arbitrary: fc.constant({}), weight: 3 },
    fc.record({
      textAlign: rarely('left', 'center', 'justify'),
      lineHeight: rarely('1.5'),
      indent: rarely(1, 8),
      hanging: rarely(true),
      role: rarely(...PARAGRAPH_ROLES),
    }),
  )
  const paragraph = fc.tuple(format, inline).map(([attrs, nodes]) => schema.node('paragraph', attrs, nodes))
  const heading = fc
    .tuple(format, fc.integer({ min: 1, max: 6 }), inline)
    .map(([attrs, level, nodes]) => schema.node('heading', { ...attrs, level }, nodes))
  const code = fc
    .tuple(rarely('js', 'js title="a"'), lines)
    .map(([language, text]) => schema.node('codeBlock', { language }, text ? schema.text(text) : []))
  const atom = fc.constantFrom(
    schema.node('horizontalRule'),
    schema.node('writeLine'),
    schema.node('rawBlock', { raw: '<section class="a">\n  *b*\n</section>' }),
    schema.node('rawBlock', { raw: '[ref]: https://c.d "E"' }),
    schema.node('rawBlock', { raw: '[^note]: First\n\n    second' }),
  )
  const leaf = fc.oneof({ arbitrary: paragraph, weight: 6 }, heading, code, atom, specialBlocks(schema))

  function blocks(depth: number): Arbitrary<Node> {
    if (depth === 0) return leaf
    const inner = blocks(depth - 1)
    const items = some(
      fc
        .tuple(paragraph, fc.array(inner, { maxLength: 2 }))
        .map(([first, rest]) => schema.node('listItem', null, [first, ...rest])),
      3,
    )
    const numbering = fc.record({ start: rarely(0, 9, 99), type: rarely('a') })
    const cell = fc.tuple(
      fc.record({ colspan: fc.oneof({ arbitrary: fc.constant(1), weight: 20 }, fc.constant(2)) }),
      fc.oneof(
        { arbitrary: inline.map((nodes) => [schema.node('paragraph', null, nodes)]), weight: 10 },
        some(inner, 2),
      ),
    )
    const table = fc.tuple(rarely('right'), some(fc.tuple(cell, cell), 2)).map(([align, rows]) => {
      const row = (cells: (typeof rows)[number], index: number) =>
        cells.map(([attrs, content]) => schema.node(index ? 'tableCell' : 'tableHeader', { ...attrs, align }, content))
      return schema.node(
        'table',
        null,
        rows.map((cells, index) => schema.node('tableRow', null, row(cells, index))),
      )
    })
    return fc.oneof(
      { arbitrary: leaf, weight: 5 },
      some(inner, 3).map((content) => schema.node('blockquote', null, content)),
      items.map((content) => schema.node('bulletList', null, content)),
      fc.tuple(numbering, items).map(([attrs, content]) => schema.node('orderedList', attrs, content)),
      table,
    )
  }

  // Empty paragraphs at a page's end are not written.
  const end = schema.node('paragraph', null, schema.text('End'))
  // Underscores alone become a line to write on.
  const block = blocks(2).filter((each) => !/^_{3,}$/.test(each.textContent))
  return some(block, 4).map((content) => schema.node('doc', null, [...content, end]))
}

export function classicPages(): Arbitrary<Node> {
  const schema = schemaFor('classic')
  const marks = markSets(commonMarks(schema))
  // The format has no escapes, so its text is free of markup.
  const text = textOf([...WORDS, ...PUNCTUATION, '&amp;', '<b>', '_', '\\', '[', '`'])
  const node = fc.oneof(
    { arbitrary: text.map((each) => schema.text(each)), weight: 6 },
    fc.constant(schema.node('field')),
  )
  const inline = some(
    fc.tuple(node, marks).map(([each, set]) => each.mark(set)),
    8,
  )
  const look = { textAlign: rarely('center', 'right', 'justify'), lineHeight: rarely('2', '1.15') }
  const paragraph = (more: Arbitrary<object>) =>
    fc
      .tuple(fc.record({ ...look, role: rarely(...PARAGRAPH_ROLES) }), more, inline)
      .map(([attrs, own, nodes]) => schema.node('paragraph', { ...attrs, ...own }, nodes))
  const listLine = fc
    .tuple(fc.constantFrom('- ', '* ', '\t+  ', '  12) '), inline)
    .map(([marker, nodes]) => schema.node('paragraph', { marker }, [schema.text('x'), ...nodes]))
  const heading = fc
    .tuple(fc.record({ ...look, level: fc.integer({ min: 1, max: 6 }) }), inline)
    .map(([attrs, nodes]) => schema.node('heading', attrs, nodes))
  // Two quotations in a row would be one, and two tables too.
  const apart = (block: Node) => [block, schema.node('paragraph')]
  const blocks = fc.oneof(
    { arbitrary: paragraph(fc.record({ hanging: rarely(true) })), weight: 6 },
    listLine,
    heading,
    specialBlocks(schema),
    some(paragraph(fc.constant({})), 3).map((content) => apart(schema.node('blockquote', null, content))),
    fc.constant(apart(schema.node('classicTable', { raw: '| a | **b** |\n|--|--|\n| <c> | "d" & e |' }))),
  )
  return some(blocks, 5).map((content) => schema.node('doc', null, content.flat()))
}

/** Signs in any order, with numbered words between them: w0w, w1w and so on. */
export function soupOf(signs: string[]): Arbitrary<string> {
  const piece = fc.oneof(
    { arbitrary: fc.constantFrom(...signs), weight: 3 },
    fc.constantFrom('\n', ' '),
    fc.constant(''),
  )
  return fc
    .array(piece, { maxLength: 16, size: 'max' })
    .map((pieces) => pieces.map((each, at) => each || `w${at}w`).join(''))
}

export const MARKDOWN_SIGNS = [
  ...SIGNS,
  ...[
    '\n\n',
    '\n\t',
    '\n    ',
    '  \n',
    '\n> ',
    '\n- ',
    '\n1. ',
    '\n|-|-|\n',
    '| ',
    '](',
    ')',
    '"',
    '\n[ref]: ',
    '\n[^1]: ',
  ],
  ...[
    '<p>',
    '<div>',
    '</div>',
    '<u>',
    '</u>',
    '</b>',
    '<br>',
    '<span>',
    '</span>',
    '<x y="',
    '">',
    '<a href="',
    '</a>',
  ],
  ...['<img src="', '<pre>', '</pre>', '<table><tr><td>', '</td></tr></table>', '<ul><li>', '</li></ul>', '<script>'],
  ...['<!-- NOTE: ', '<irc:', '<h1>', '</h1>', '&nbsp;', '\r\n'],
]

/** The document with these marks taken off its white space and its breaks, where they do not show. */
export function withBareSpaces(node: Node, marks: string[]): Node {
  const bare = (each: Node) => each.mark(each.marks.filter((mark) => !marks.includes(mark.type.name)))
  const children = node.children.flatMap((child) => {
    if (!child.text) return child.type.name === 'hardBreak' ? bare(child) : withBareSpaces(child, marks)
    return [...child.text].map((char) => child.type.schema.text(char, char.trim() ? child.marks : bare(child).marks))
  })
  return node.copy(Fragment.fromArray(children))
}
