import { expect, test } from 'vitest'
import { builtBook } from '../../../test/support/builtBook'
import type { InputPage } from './includedPages'

const PAGES: Partial<InputPage>[] = [
  { name: 'Dedication', kind: 'dedication', text: 'For …' },
  { name: 'Copyright', kind: 'copyright', text: 'Mine.\n\nCover design by …', side: 'right' },
  { name: 'Contents', kind: 'contents', text: '{{contents}}' },
  { name: 'Blank', kind: 'plain' },
  { name: 'Part', kind: 'part', text: '# Ebb\n\n<p data-role="chapter_subtitle">Out</p>', start: 2 },
  { name: 'Empty', text: '<!-- only a comment -->' },
  { text: '# Sea\n\n<p data-role="chapter_subtitle">At<br>dawn</p>\n\nType the quotation here.', side: 'left' },
]
const SAMPLE_WARNINGS = [
  '“Dedication” has only its sample text, so it was left out. Write the page, or delete it if the book doesn’t need it.',
  '“Copyright” still has a line of its sample text, which was left out.',
]
const style = { contentsBylines: true } as const
const openingTag = ({ xhtml }: { xhtml: string }) => xhtml.split('\n')[0]

test('in print only the kept pages take an id, a blank page among them', async () => {
  const { pkg, warnings, words } = await builtBook(PAGES, { print: true, style })
  expect(warnings).toEqual([...SAMPLE_WARNINGS, '“Empty” is empty and was left out.'])
  expect(pkg.chapters.map(openingTag)).toEqual([
    '<section id="ch001" epub:type="copyright" class="chapter front-matter front-copyright opens-right">',
    '<section id="ch002" epub:type="toc" class="chapter front-matter front-contents">',
    '<section id="ch003" epub:type="chapter" class="chapter plain-page">',
    '<section id="ch004" style="--page-start: 2in" epub:type="part" role="doc-part" class="chapter body-page part-page first-chapter">',
    '<section id="ch005" epub:type="chapter" role="doc-chapter" class="chapter body-page opens-left">',
  ])
  const [, contents, blank, , sea] = pkg.chapters.map(({ xhtml }) => xhtml.split('\n')[1])
  expect(contents).toBe(
    '<ol class="toc-list"><li class="toc-part"><a href="#ch004">Ebb<span class="toc-page">000</span></a></li><li><a href="#ch005">Sea<span class="toc-byline">At dawn</span><span class="toc-page">000</span></a></li></ol>',
  )
  expect(blank).toBe('<p class="blank"></p>')
  expect(sea).toMatch(/^<span class="running-title">Sea<\/span><h1>.*Type the quotation here/)
  expect(words).toBe(10)
})

test('the e-book has no blank page, and its contents count without it', async () => {
  const { pkg, warnings } = await builtBook(PAGES)
  expect(warnings).toContain('“Blank” is a blank page: it is one in print, and is left out of the Kindle file.')
  expect(pkg.chapters[1]!.xhtml).toContain('<a href="ch003.xhtml">Ebb</a></li><li><a href="ch004.xhtml">Sea</a>')
  expect(openingTag(pkg.chapters[3]!)).toBe(
    '<section epub:type="chapter" role="doc-chapter" class="chapter body-page">',
  )
})

test('a title page is made for a book that keeps none of its own', async () => {
  expect((await builtBook([{ kind: 'title' }], { meta: { author: ' A & B ' } })).pkg).toMatchObject({
    chapters: [],
    titlePage:
      '<section class="title-page" epub:type="titlepage">\n<p class="book-title">Untitled</p>\n<p class="book-author">A &amp; B</p>\n</section>',
  })
  expect((await builtBook([{ kind: 'title', text: '{{title}}' }])).pkg.titlePage).toBeNull()
})

test('the rules for page breaks go only into an e-book that has one', async () => {
  expect((await builtBook([{ text: 'a\n\n<!-- PAGEBREAK -->\n\nb' }])).pkg.css).toContain('div.pagebreak + *')
  expect((await builtBook([{ text: 'a' }])).pkg.css).not.toContain('div.pagebreak')
})

test.each([
  ['Page', 'a\n> b\n### The   Sea', undefined, 'The Sea', 'The Sea'],
  ['Page', '# About {{author}}', undefined, 'About Ada', 'About Ada'],
  ['Page', ':c: Chapter One\n:c: ~\n:c: The Sea\na', undefined, 'The Sea', 'The Sea'],
  ['03b_The_Sea', 'a\n:c: Not a title', undefined, 'The Sea', 'The Sea'],
  ['1984', 'a', undefined, '1984', '1984'],
  ['24.7 Hours', 'a', undefined, '24.7 Hours', '24.7 Hours'],
  ['2026-12-28 144545', 'a', undefined, '2026-12-28 144545', '2026-12-28 144545'],
  ['Page', '# The Sea', 3, 'Chapter 3: The Sea', 'The Sea'],
  ['Chapter 7', 'a\n## Later', 3, 'Chapter 3', 'Chapter 3'],
  ['Chapter 7 The Sea', 'a', 3, 'Chapter 3: The Sea', 'The Sea'],
])('the page "%s" with the text %j has its title', async (name, text, number, title, runningTitle) => {
  const options = {
    format: 'classic',
    print: true,
    meta: { author: 'Ada' },
    style: { chapterNumbers: 'number' },
  } as const
  const [section] = (await builtBook([{ name, text, number }], options)).pkg.chapters
  expect(section!.title).toBe(title)
  expect(section!.xhtml).toContain(`<span class="running-title">${runningTitle}</span>`)
})

test('the name that the app gave a page is never printed', async () => {
  const pages = [{ name: 'Untitled 2', text: 'a' }, { text: '# Sea' }]
  const { pkg, warnings } = await builtBook([...pages, { kind: 'contents', text: '{{contents}}' }], { print: true })
  expect(pkg.chapters.map(({ xhtml }) => xhtml).join()).not.toContain('Untitled')
  expect(pkg.chapters[0]!.xhtml).toContain('first-chapter')
  expect(pkg.chapters[2]!.xhtml.match(/<li>/g)).toHaveLength(1)
  expect(warnings).toEqual(['“Untitled 2” has no title, so the contents leave it out.'])
})

test('words in another program’s HTML are in the book, or the author is told that they are not', async () => {
  const { pkg, warnings } = await builtBook([
    { name: 'Tide', text: '<p class="x">High</p>\n\n<div class="y">Low</div>' },
  ])
  expect(pkg.chapters[0]!.xhtml).toContain('\n<p>High</p>\n')
  expect(warnings).toEqual([
    '“Tide” has words in hidden Markdown, which were left out (“Low”). Type the words into the page to have them in the book.',
  ])
})

test('an e-book’s copyright page is made smaller once, though its body and its section have the same class', async () => {
  const { pkg } = await builtBook([{ name: 'Copyright', kind: 'copyright', text: 'Mine.' }])
  const page = new DOMParser().parseFromString(`<body class="front-copyright">${pkg.chapters[0]!.xhtml}`, 'text/html')
  const smaller = Array.from(pkg.css.matchAll(/^(.+) \{ font-size: 0\.85em;/gm), ([, selector]) => selector!)
  expect(Array.from(page.querySelectorAll(smaller.join()), ({ localName }) => localName)).toEqual(['section'])
})
