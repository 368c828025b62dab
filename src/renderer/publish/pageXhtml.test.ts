import { expect, test } from 'vitest'
import { type BookOptions, builtBook } from '../../../test/support/builtBook'
import type { InputPage } from './includedPages'

type Options = BookOptions & Partial<InputPage>

async function written(text: string, options: Options = {}): Promise<string> {
  const xhtml = (await builtBook([{ text, ...options }], options)).pkg.chapters[0]!.xhtml
  return xhtml.replace(/^.*\n(<span class="running-title">.*?<\/span>)?|\n<\/section>$/g, '')
}

const BREAK = '<!-- PAGEBREAK: recto -->'
const LINE = '_'.repeat(47)
const SIZED = '<p style="text-align: center; margin-left: 0.5in"><span style="font-size: 14pt">a</span></p>'
const picture = (attributes: string) => `<img src="a.png" ${attributes}>`
const printed = (classes: string, more = '') =>
  `<p class="${classes}"><img src="book-asset://book/Chapters/a.png?0" alt=""${more}/></p>`
const print = true
const format = 'classic'

test.each<[string, string, Options, string]>([
  ['notes and raw text', 'a<!-- x -->[^1]\n\n<!-- NOTE: x -->\n\n<!-- x -->\n\n[^1]: x', {}, '<p>a</p>'],
  ['what XML forbids', 'a\vb\x01\ufffe\ud800 😀 &', {}, '<p>a b 😀 &amp;</p>'],
  ['a line whose fields are empty', 'a\n\nISBN {{isbn}}', {}, '<p>a</p>'],
  ['a field', 'ISBN {{isbn}}{{year}}', { meta: { isbn: '<1>' } }, '<p>ISBN &lt;1&gt;</p>'],
  ['braces that name no field', 'Dear {{name}},', {}, '<p>Dear {{name}},</p>'],
  [
    'a page break, but none before the text',
    `${BREAK}\n\na\n\n${BREAK}`,
    { print },
    '<p>a</p><div class="pagebreak pb-recto"></div>',
  ],
  [
    'a page break after a picture',
    `<!-- ILLUS: a.png -->\n\n${BREAK}\n\nb`,
    {},
    '<div class="illus"><img src="../Illustrations/a.png" alt=""/></div><div class="pagebreak pb-next"></div><p>b</p>',
  ],
  [
    'an illustration',
    '<!-- ILLUS: a b.png | One // <Two> | frame=hairline | shadow | full -->',
    {},
    '<div class="illus full"><img src="../Illustrations/a%20b.png" alt="One &lt;Two&gt;" class="frame-hairline shadow" style="width:100%"/><p class="caption">One<br/>&lt;Two&gt;</p></div>',
  ],
  [
    'lengths for the e-book',
    SIZED,
    {},
    '<p style="text-align: center; margin-left: 3em; text-indent: 0"><span style="font-size: 1.16667em">a</span></p>',
  ],
  [
    'lengths for print',
    SIZED,
    { print },
    '<p style="text-align: center; margin-left: 3em; text-indent: 0"><span style="font-size: calc(var(--book-text, 1em) * 1.16667)">a</span></p>',
  ],
  [
    'headings for the e-book, sized by hand and in part',
    '<h2><span style="font-size: 18pt">a</span></h2><h2><span style="font-size: 18pt">a</span>b</h2>',
    {},
    '<h2 style="font-size: 1em"><span style="font-size: 1.5em">a</span></h2><h2><span style="font-size: 1.5em">a</span>b</h2>',
  ],
  [
    'the indent of an entry whose style has a size of its own',
    '<p style="margin-left: 0.5in" data-entry>a</p>',
    { print, style: { styles: { entry: { size: 1.2 } } } },
    '<p style="margin-left: calc(var(--book-text, 1em) * 3)" class="entry">a</p>',
  ],
  [
    'the indent on a page that is set smaller',
    '<p style="margin-left: 0.5in">a</p>',
    { print, kind: 'copyright' },
    '<p style="margin-left: calc(var(--book-text, 1em) * 3)">a</p>',
  ],
  [
    'links',
    '[a](<https://example.com/a b|c>) [b](Other.md) [c](<https://[::1]/a[1]?b[]=2#c#d>) [d](mailto:)',
    {},
    '<p><a href="https://example.com/a%20b%7Cc">a</a> <a>b</a> <a href="https://[::1]/a%5B1%5D?b%5B%5D=2#c%23d">c</a> <a>d</a></p>',
  ],
  ['a table', '| **a** |\n|---|', {}, '<table><tbody><tr><th><p><strong>a</strong></p></th></tr></tbody></table>'],
  ['a picture', picture(''), { print }, printed('picture keep-next')],
  ['a picture that may part', picture('data-keep="no"'), { print }, printed('picture')],
  ['a picture alone', picture('data-alone'), { print }, printed('picture alone keep-next')],
  ['a filling picture', picture('data-size="page"'), { print }, printed('picture fills-page', ' class="size-page"')],
  [
    'a picture that begins a paragraph',
    '![](a.png)b ![](a.png)',
    {},
    '<p><wbr/><img src="../Chapters/a.png" alt=""/>b <img src="../Chapters/a.png" alt=""/></p>',
  ],
  ['a scene break', '\\* * *', { print }, '<p class="keep-next">* * *</p>'],
  [
    'a picture as a scene break',
    picture('data-size="mark" data-keep="no"'),
    { print },
    printed('picture keep-next', ' class="size-mark"'),
  ],
  ['a stanza, and a line with nothing under it', 'a  \nb\n\nc<br>', {}, '<p class="verse">a<br/>b</p><p>c<br/></p>'],
  [
    'a prompt with its lines',
    `a\n\nb\n\n${LINE}\n\n${LINE}`,
    { print },
    '<p>a</p><div class="keep"><p class="keep-next">b</p><div class="write-line keep-next"></div><div class="write-line"></div></div>',
  ],
  [
    'a spaced page',
    'a\n\n<p data-entry>b</p>\n\n<p data-role="epigraph">c</p>',
    { spaced: true },
    '<p class="spaced">a</p><p class="entry">b</p><p data-role="epigraph">c</p>',
  ],
  [
    'the e-book’s drop cap',
    '\t*“Arthur* left',
    { format, style: { dropCap: 2 } },
    '<p class="drop-cap drop-cap-2"><em><span class="drop-cap">“A</span>rthur</em> left</p>',
  ],
  ['the printed drop cap', '“Arthur', { print, style: { dropCap: 3 } }, '<p class="drop-cap drop-cap-3">“Arthur</p>'],
  ['no drop cap on a plain page', 'Arthur', { kind: 'plain', style: { dropCap: 3 } }, '<p>Arthur</p>'],
  ['classic indents', '\ta\nb\n: c', { format }, '<p>a</p><p class="no-indent">b</p><p class="entry">c</p>'],
  [
    'the tabs that indent a line in print',
    '\ta\n\t\tb',
    { format, print },
    '<p class="typed-indent">a</p><p style="--tabs: 2" class="typed-indent">b</p>',
  ],
  [
    'a classic list line',
    '  2. a {{year}}',
    { format, meta: { year: '2025' } },
    '<p class="list-item depth-1"><span class="marker">2.</span> a 2025</p>',
  ],
  [
    'a page that is only a classic table',
    '| **a** | *b* |\n|--|--|\n| ***c*** | *d **e** f* |\n| **g *h** i* | < |',
    { format },
    '<table><tr><th><strong>a</strong></th><th><em>b</em></th></tr><tr><td><strong><em>c</em></strong></td><td><em>d <strong>e</strong> f</em></td></tr><tr><td><strong>g &#42;h</strong> i*</td><td>&lt;</td></tr></table>',
  ],
  [
    'empty lines at a copyright page’s edges',
    '\n\n\ta\n\n\tb\n\n\n',
    { format, kind: 'copyright' },
    '<p>a</p><p class="blank">&#160;</p><p>b</p>',
  ],
  [
    'the empty lines around what a copyright page leaves out',
    '\ta\n\n\tISBN {{isbn}}\n\tISBN {{ebookIsbn}}\n\n\tCover design by …\n\n\tb\n\n\n\tc',
    { format, kind: 'copyright' },
    '<p>a</p><p class="blank">&#160;</p><p>b</p><p class="blank">&#160;</p><p class="blank">&#160;</p><p>c</p>',
  ],
  [
    'a title page',
    '<!-- NOTE: x -->\n\n# {{title}}\n\n{{subtitle}}\n\nby {{author}}\n\n{{publisherMark}}\n\n{{publisher}}',
    { kind: 'title', meta: { title: 'T', author: 'A', publisher: 'P', publisherMark: 'Cover/m.png' } },
    '<h1 class="book-title">T</h1><p class="book-author">by A</p><div class="book-colophon"><p class="book-publisher"><img class="book-mark" src="../Cover/m.png" alt="P"/></p><p class="book-publisher">P</p></div>',
  ],
  [
    'the contents amid words',
    'a **{{contents}}** b',
    { kind: 'contents' },
    '<p>a </p><ol class="toc-list"></ol><p> b</p>',
  ],
  [
    'a number above the title',
    '# Sea',
    { number: 3, style: { chapterNumbers: 'roman' } },
    '<p class="chapter-number">Chapter III</p><h1 class="chapter-title">Sea</h1>',
  ],
  [
    'a number on the title’s line',
    '# Sea',
    { number: 3, style: { chapterNumbers: 'number', chapterNumberLabel: false, chapterNumberPlace: 'inline' } },
    '<h1 class="chapter-title"><span class="chapter-number">3.</span> Sea</h1>',
  ],
  [
    'a number without a title',
    'a',
    { number: 3, style: { chapterNumbers: 'number' } },
    '<h1 class="chapter-title chapter-number-only">Chapter 3</h1><p>a</p>',
  ],
  ['a Hebrew paragraph in an English book', 'a\n\nשלום!', {}, '<p>a</p><p dir="rtl">שלום!</p>'],
  [
    'English in a Hebrew book',
    '# What *now?*\n\nשלום!\n\nISBN {{isbn}} (paper)',
    { number: 3, style: { chapterNumbers: 'number' }, meta: { language: 'he', isbn: '1' } },
    '<p class="chapter-number">Chapter 3</p><h1 class="chapter-title"><span dir="ltr">What <em>now?</em></span></h1><p>שלום!</p><p><span dir="ltr">ISBN 1 (paper)</span></p>',
  ],
])('%s', async (_, text, options, xhtml) => {
  expect(await written(text, options)).toBe(xhtml)
})

test('pictures are listed once by their paths in the book, and one from the internet is left out with a warning', async () => {
  const sources = ['../Illustrations/a%20b.png', './x/../c.png', 'c.png', '../../d.png', 'https://example.com/e.png']
  const style = { headingOrnament: true, ornament: 'own', ornamentImage: 'Cover/o.png' } as const
  const { pkg, warnings } = await builtBook([{ text: sources.map((src) => `![](${src})`).join('\n\n') }], { style })
  expect(pkg.images).toEqual(['Cover/o.png', 'Illustrations/a b.png', 'Chapters/c.png', 'd.png'])
  expect(pkg.chapters[0]!.xhtml).not.toContain('example.com')
  expect(warnings).toEqual([
    '“Page”: a picture from the internet was left out (https://example.com/e.png). Insert it from a file instead.',
  ])
})
