/*
 * Builds whole e-books from small packages, unpacks them and checks their documents as text.
 * `build` fills in a minimal package around what a test cares about, runs `buildEpub` with a fixed
 * id and time, and hands back the data, the warnings, the files and a matcher. The tests follow
 * the reading order and the navigation, the books that are refused, and the pictures that are
 * carried, renamed or left out. Many also expect `epubFaults` to find nothing in the result.
 */
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { greyPng } from '../../../test/support/printedBook'
import { epubFaults, readEpub } from '../../../test/support/readEpub'
import { tempFolder } from '../../../test/support/tempFolder'
import { type BookMeta, EMPTY_META } from '../../shared/book/details/details'
import type { PageKind } from '../../shared/book/pages/pages'
import type { BookPackage } from '../../shared/publish/bookPackage'
import { buildEpub } from './buildEpub'

const ID = '0f8fad5b-d9cb-469f-a165-70867728950e'
const PNG = greyPng(2, 2)

type More = Partial<Omit<BookPackage, 'meta'>> & { meta?: Partial<BookMeta> }

/**
 * `more` replaces the title page, chapters, stylesheet or images as a whole, but `meta` is merged
 * field by field over the empty details. A 'title' kind stands for a book with its own title page,
 * so no made one is supplied. The default folder is a new one for each call.
 */
async function build(kinds: PageKind[], more: More = {}, folder = tempFolder()) {
  const pkg: BookPackage = {
    titlePage: kinds.includes('title') ? null : '<p>Tides</p>',
    chapters: kinds.map((kind) => ({ kind, title: `A ${kind}`, xhtml: `<p>${kind}</p>` })),
    css: '',
    images: [],
    ...more,
    meta: { ...EMPTY_META, ...more.meta },
  }
  const { data, warnings } = await buildEpub(folder, pkg, ID, new Date('2026-03-04T05:06:07.890Z'))
  const files = await readEpub(data)
  // Gives the first captured group of every match. `matchAll` throws on a pattern without the g
  // flag, so each pattern needs one.
  const all = (file: string, pattern: RegExp) => Array.from(files[file]!.matchAll(pattern), ([, found]) => found)
  return { data, warnings, files, all }
}

test('a book with next to no details is a valid e-book, and the author is told what it lacks', async () => {
  // The .tiff cover counts as no cover, which brings the second warning.
  const { data, warnings, files, all } = await build(['prologue', 'part', 'chapter', 'plain'], {
    meta: { language: '', cover: 'cover.tiff' },
  })
  expect(await epubFaults(data)).toEqual([])
  expect(warnings).toEqual([expect.stringMatching(/^No author name/), expect.stringMatching(/^No cover image/)])
  // Empty details such as author and publisher write no element, so only the four values every
  // book has remain. The milliseconds of the build time are gone.
  expect(all('content.opf', /^<(?:dc|meta ).*>(.+)</gm)).toEqual([
    `urn:uuid:${ID}`,
    'Untitled',
    'en',
    '2026-03-04T05:06:07Z',
  ])
  // The made title page comes first, then the navigation, then the sections by place. The plain
  // page is ch004 here but is missing from the contents below.
  expect(all('content.opf', /idref="(\w+)"/g)).toEqual(['title', 'nav', 'ch001', 'ch002', 'ch003', 'ch004'])
  expect(all('toc.ncx', /<navLabel><text>(.+?)</g)).toEqual(['A prologue', 'A part', 'A chapter'])
  // Only landmarks have an href straight after their type. The contents landmark falls back to the
  // navigation itself, and the text starts at the first listed section.
  expect(all('nav.xhtml', /type="\w+" href="(.+?)"/g)).toEqual(['text/title.xhtml', 'nav.xhtml', 'text/ch001.xhtml'])
  expect(files['text/ch001.xhtml']).toContain('<body>')
})

test('a Hebrew translation with its own title and contents pages', async () => {
  const { data, files, all } = await build(['title', 'contents', 'chapter'], {
    meta: { language: 'he', title: 'A\x01 <B>', translator: 'T', description: 'Back', kindleDescription: 'Store' },
  })
  expect(await epubFaults(data)).toEqual([])
  // `slice(1)` drops the identifier, and the pattern passes over the date. The control character
  // has gone from the title, and the store description wins over the one for the back cover.
  expect(all('content.opf', /^<(?:dc|meta ref).*>(.+)</gm).slice(1)).toEqual(['A &lt;B&gt;', 'T', 'trl', 'he', 'Store'])
  // The contents page is ch002, so the navigation is not read as a page as well.
  expect(all('content.opf', /idref="(\w+)"/g)).toEqual(['ch001', 'ch002', 'ch003'])
  expect(files['content.opf']).toContain('page-progression-direction="rtl"')
  expect(files['text/ch002.xhtml']).toMatch(/ dir="rtl">.*<body class="front-contents">/s)
  expect(files['nav.xhtml']).toContain('<a epub:type="toc" href="text/ch002.xhtml">תוכן העניינים</a>')
})

test('the navigation is read after the book’s own title page, where the book has no contents', async () => {
  const { all } = await build(['plain', 'title', 'copyright', 'chapter'])
  // The title page is the second section, so the navigation stands after ch002 and not at the
  // front.
  expect(all('content.opf', /idref="(\w+)"/g)).toEqual(['ch001', 'ch002', 'nav', 'ch003', 'ch004'])
})

test('a book of plain pages is listed as one piece', async () => {
  const { all } = await build(['copyright', 'plain', 'plain'], { meta: { title: 'Tides' } })
  // Neither kind belongs in the contents. The first plain page, ch002, stands for the book and
  // takes its title in place of 'A plain'.
  expect(all('nav.xhtml', /<li><a href=(.+)<\/a>/g)).toEqual(['"text/ch002.xhtml">Tides'])
})

test('of the pieces without a title, only the one that opens the book is listed', async () => {
  const piece = (kind: PageKind, title: string) => ({ kind, title, xhtml: `<p>${kind}</p>` })
  const chapters = [piece('prologue', ''), piece('chapter', 'Ebb'), piece('chapter', '')]
  const { data, all } = await build([], { chapters, meta: { title: 'Tides' } })
  // The untitled prologue opens the book and borrows its title; the untitled last chapter is
  // dropped.
  expect(all('nav.xhtml', /<li><a href=(.+)<\/a>/g)).toEqual(['"text/ch001.xhtml">Tides', '"text/ch002.xhtml">Ebb'])
  expect(await epubFaults(data)).toEqual([])
})

// `toThrow` looks for the sentence inside the message, so the full stop after 'publish' keeps the
// first row apart from the longer message. The last row shows that a prologue alone does not make
// a book.
test.each<[PageKind[], string]>([
  [[], 'This book has no chapters to publish.'],
  [['title', 'contents'], 'This book has no chapters to publish (only front matter).'],
  [['prologue'], 'This book has no chapters to publish (only front matter).'],
])('%j is refused', async (kinds, sentence) => {
  await expect(build(kinds)).rejects.toThrow(sentence)
})

test('only pictures that really lie in the book are carried, the cover once', async () => {
  const above = tempFolder({
    'out.png': PNG,
    'B/a.png': PNG,
    'B/b.webp': 'RIFF....WEBP',
    'B/c.tiff': PNG,
    'B/.hidden/x.png': PNG,
  })
  // The link lies in the book folder but leads out of it, so it must be skipped like '../out.png'.
  symlinkSync(join(above, 'out.png'), join(above, 'B/link.png'))
  const skipped = ['../out.png', 'link.png', '.hidden/x.png', 'c.tiff']
  const more = { images: ['a.png', ...skipped, 'gone.png', 'b.webp'], meta: { author: 'A', cover: 'a.png' } }
  const { warnings, all } = await build(['chapter'], more, join(above, 'B'))
  // The cover is named twice, in `images` and in `meta`, yet appears once. Numbers count the
  // cover's place too, so the next picture is img2.
  expect(all('content.opf', /<item (.+) media-type="image/g)).toEqual([
    'id="cover-image" href="a.png"',
    'id="img2" href="b.webp"',
  ])
  expect(warnings).toEqual([
    ...skipped.map((path) => `Skipped picture ${path} (not a supported image inside the book folder).`),
    'Picture not found: gone.png',
    'b.webp is a WebP picture; older Kindles may not show it. PNG or JPEG is safest.',
  ])
})

test('a picture whose name an e-book may not hold gets another, wherever it is used', async () => {
  const images = ["Ann's Art/a#b.png", "Ann's Art/a_b.png"]
  const xhtml = `<p><img src="../Ann's%20Art/a%23b.png" alt=""/><img alt="" src="../Ann's%20Art/a_b.png"/></p>`
  const css = `h1 { background: url("../Ann's%20Art/a%23b.png"); }`
  const folder = tempFolder(Object.fromEntries(images.map((path) => [path, PNG])))
  const { data, all } = await build([], { images, css, chapters: [{ kind: 'chapter', title: 'A', xhtml }] }, folder)
  // 'a#b.png' becomes 'a_b.png' first, so the file that really has that name has to move on to
  // 'a_b_2.png'.
  expect(all('text/ch001.xhtml', /src="(.+?)"/g)).toEqual(['../Ann_s_Art/a_b.png', '../Ann_s_Art/a_b_2.png'])
  expect(await epubFaults(data)).toEqual([])
})

test('nothing points to a picture that was left out, and the words around it stay', async () => {
  // Looks like a stylesheet address but is text in the page, so it must survive although the same
  // address in `css` does not.
  const words = 'url("../gone.png")'
  const xhtml = `<p>Before <img src="../gone.png" alt="A map"/><img src="../a.png" alt=""/> ${words}</p>`
  const css = 'h1 { background: url("../gone.png") center; }'
  const more = { images: ['gone.png', 'a.png'], css, chapters: [{ kind: 'chapter' as const, title: 'A', xhtml }] }
  const { data, all } = await build([], more, tempFolder({ 'a.png': PNG }))
  expect(all('text/ch001.xhtml', /<p>(.+)<\/p>/g)).toEqual([`Before <img src="../a.png" alt=""/> ${words}`])
  expect(await epubFaults(data)).toEqual([])
})

test('a picture is what its bytes are: a linked private page and a drawing with a script stay at home', async () => {
  const svg = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`
  const folder = tempFolder({
    'Journal/Day.md': 'Dear diary',
    'active.svg': svg('<script>go()</script>'),
    'calm.svg': svg('<g/>'),
    'misnamed.jpg': PNG,
  })
  // The link stays inside the book and has a picture's name, so only its content can give it away.
  symlinkSync('Journal/Day.md', join(folder, 'map.png'))
  const images = ['map.png', 'active.svg', 'calm.svg', 'misnamed.jpg']
  const { warnings, all } = await build(['chapter'], { images }, folder)
  expect(all('content.opf', /href="(\S+" media-type="image.+?)"/g)).toEqual([
    'calm.svg" media-type="image/svg+xml',
    'misnamed.png" media-type="image/png',
  ])
  // Takes the path out of each skip warning and ignores the others, such as the one about the
  // author.
  expect(warnings.flatMap((warning) => /^Skipped picture (\S+)/.exec(warning)?.[1] ?? [])).toEqual(images.slice(0, 2))
})
