import { NEW_BOOK_FOLDERS } from '../../src/shared/book/folders'
import type { BookFormat } from '../../src/shared/book/formats'
import { fontValue } from '../../src/shared/fonts/fontList'
import { greyPng } from './printedBook'
import type { FileTree } from './tempFolder'

// "@" becomes a word that comes nowhere else: w1x, w2x… "secret" stands where nothing may be printed.

const BOTH_FORMATS = [
  'Once @ **@** *@* ~~@~~ <u>@</u> <mark>@</mark> & @ < @ "@"\v@\x01 {{author}} {{unknown}} @',
  '## @ @',
  '> **NOTE:** @',
  '<!-- NOTE (Ada, editor): secret -->',
  '<!-- secret -->',
  '<!-- ILLUS: the harbour.png | @ // @ | w=60 | frame=matted | shadow -->',
  '- @',
  '1. @',
  '| @ | **@** |\n|---|---|\n| *@* | @ |',
  '<!-- PAGEBREAK: recto -->',
  '@ @',
  '<!-- ILLUS: map.png | @ | full -->',
  Array(700).fill('@').join(' '),
]

const ONLY_IN = {
  markdown: [
    '@ <!-- secret --> @[^secret] <kbd>@</kbd> <sup>@</sup> `@`  \n@\n@',
    '[@](https://example.com/a|b%zz "A title") [@](<https://example.com/a b>) [@](Other.md) [@](#there)',
    '<p style="text-align: center; line-height: 2; margin-left: 0.5in">@ <span style="font-size: 14pt; color: #aa3355">@</span></p>',
    '<p data-entry>@ @</p>',
    '<p data-role="epigraph">@</p>',
    '- ☐ @\n  - @\n\n3. @\n4. @',
    '```js two words\n@ <b>\n  @\n```',
    '---',
    '<table><tr><td colspan="2" colwidth="90,90">@</td></tr><tr><td align="right">@</td><td>@</td></tr></table>',
    '![A "boat"](images/b%C3%A5t.png)',
    '@ <img src="../Illustrations/map.png" width="20%" height="auto"> @',
    '<img src="images/båt.png" data-size="small" data-keep="no">',
    '![](https://example.com/secret.png)',
    '**@ @**',
    '_'.repeat(47),
    '_'.repeat(47),
    '[^secret]: secret',
  ],
  classic: ['\t@ @', '', ':c: :2: @', ': @ @', '    - @ {{year}}', '| **@ *@** @* |', ':c: * * *', ':epigraph: @'],
}

const CENTRED_FIELD = {
  markdown: (name: string) => `<p style="text-align: center"><span data-field="${name}"></span></p>`,
  classic: (name: string) => `:c: {{${name}}}`,
}

export interface RichBook {
  files: FileTree
  /** Every numbered word that must come out, in order. */
  words: string[]
  /** What the contents list. */
  titles: string[]
}

/** A book with every kind of page and of block, and with pages that must be left out between the others. */
export function richBook(format: BookFormat, { meta, style }: { meta?: object; style?: object } = {}): RichBook {
  const pages: Record<string, string[]> = {
    Title: ['title', 'subtitle', 'author', 'publisherMark', 'publisher'].map(CENTRED_FIELD[format]),
    Copyright: ['{{copyright}}', '{{rights}}', '{{translation}}', 'secret {{ebookIsbn}}', 'Cover design by …', '@'],
    Dedication: ['For …'],
    Epigraph: ['@ @'],
    Contents: ['# Contents', '@ {{contents}} @'],
    Prologue: ['# Before', 'Then @ @'],
    'Part One': ['# Ebb & Flow', '@'],
    Empty: [],
    Sea: ['# The Sea < Sky', ...BOTH_FORMATS, ...ONLY_IN[format]],
    Cut: ['# secret', 'secret'],
    Blank: [],
    'Chapter 9': ['Then @ @'],
    Thanks: ['# Thanks', '@'],
  }
  const words: string[] = []
  const nextWord = () => words[words.push(`w${words.length + 1}x`) - 1]!
  const texts = Object.entries(pages).map(([name, blocks]) => [
    `Chapters/${name}.md`,
    blocks.join(format === 'classic' ? '\n' : '\n\n').replaceAll('@', nextWord),
  ])
  const front = ['Title', 'Copyright', 'Dedication', 'Epigraph', 'Contents', 'Prologue']
  const bookJson = {
    format,
    folders: NEW_BOOK_FOLDERS,
    order: Object.keys(pages).map((name) => `${name}.md`),
    frontMatter: Object.fromEntries(front.map((name) => [`${name}.md`, name.toLowerCase()])),
    parts: ['Part One.md'],
    plain: ['Blank.md', 'Thanks.md'],
    leftOut: ['Chapters/Cut.md'],
    pageSetup: { fontFamily: fontValue('EB Garamond') },
    style: {
      chapterNumbers: 'number',
      dropCap: 3,
      workbook: true,
      headingOrnament: true,
      ornament: 'own',
      ornamentImage: 'Illustrations/an ornament.png',
      ...style,
    },
    meta: {
      title: 'Tides & <Times>',
      author: 'Marian Thorne',
      publisher: 'Harbour Press',
      publisherMark: 'Cover/mark.png',
      cover: 'Cover/front.png',
      translator: 'T. Name',
      description: 'A "novel" of <tides>.\ufffe',
      year: '2025',
      ...meta,
    },
  }
  const pictures = [
    ...['map', 'the harbour', 'an ornament'].map((name) => `Illustrations/${name}.png`),
    'Chapters/images/båt.png',
    'Cover/mark.png',
    'Cover/front.png',
  ]
  return {
    files: {
      'book.json': JSON.stringify(bookJson),
      'Journal/Monday.md': 'secret',
      ...Object.fromEntries(texts),
      ...Object.fromEntries(pictures.map((path) => [path, greyPng(300, 200)])),
    },
    words,
    titles: ['Before', 'Ebb & Flow', 'Chapter 2: The Sea < Sky', 'Chapter 3'],
  }
}
