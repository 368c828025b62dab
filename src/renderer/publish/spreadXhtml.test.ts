import { expect, test } from 'vitest'
import { builtBook } from '../../../test/support/builtBook'

const PICTURE = { panel: 'spread', kind: 'image', file: 'Illustrations/a.png' }
const spread = (...layers: object[]) => `<!-- SPREAD: ${JSON.stringify({ layers })} -->\n\n`
const words = (para: number, to?: number) => ({ panel: 'left', kind: 'text', para, to })

function placeIn(xhtml = '') {
  const section = new DOMParser().parseFromString(xhtml, 'text/html').querySelector('section.opens-left')
  return JSON.parse(section?.querySelector('.spread-design')?.getAttribute('data-spread') ?? 'null')
}

test.each(['chapter', 'plain'] as const)('a wordless spread is in both books, as a %s page', async (kind) => {
  const pages = [{ kind, text: spread(PICTURE) }]
  const [print, ebook] = [await builtBook(pages, { print: true }), await builtBook(pages)]
  expect([print.warnings, ebook.warnings]).toEqual([[], []])
  expect(Object.keys(placeIn(print.pkg.chapters[0]?.xhtml).src)).toEqual([PICTURE.file])
  expect(ebook.pkg.images).toEqual([PICTURE.file])
})

test('the e-book has the pictures that show, then all the words', async () => {
  const text = `${spread(PICTURE, { ...PICTURE, panel: 'left', file: 'b.png', hidden: true })}One`
  const { pkg, warnings } = await builtBook([{ text }])
  expect(pkg.chapters[0]?.xhtml).toContain(
    '<p class="picture"><img class="size-full" src="../Illustrations/a.png" alt=""/></p><p>One</p>',
  )
  expect(warnings).toEqual([])
})

test('a default spread keeps line breaks and fills in fields, in print only', async () => {
  const pages = [{ text: '![](../a.png)\n\n1 < 2 \\& "two"\\\nthree\n\n{{title}}' }]
  const meta = { bookType: 'children', title: 'Tides' } as const
  const { pkg, warnings } = await builtBook(pages, { print: true, meta })
  expect(placeIn(pkg.chapters[0]?.xhtml).words).toEqual({ 1: '1 < 2 & "two"\nthree', 2: 'Tides' })
  expect(warnings).toEqual([])
  expect((await builtBook(pages, { meta })).pkg.chapters[0]?.xhtml).not.toContain('size-full')
})

test.each([
  [`${spread(words(1, 3))}One`, /^“Page”: the spread places paragraph 2, 3, but the page has 1\.$/],
  [`${spread(words(2))}One\n\nTwo\n\nThree`, /2 of the page’s 3 paragraphs are not placed/],
  [`${spread(words(1))}One\n\n## Two`, /a heading, list, picture or other block .* will not be printed/],
  [`${spread(words(1))}One ![](a.png)`, /a heading, list, picture or other block/],
])('what print leaves out is warned of: %j', async (text, warning) => {
  expect((await builtBook([{ text }], { print: true })).warnings).toEqual([expect.stringMatching(warning)])
})
