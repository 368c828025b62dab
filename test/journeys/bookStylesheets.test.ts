// A browser drops what it cannot parse without a word, and only a browser knows which rule wins.
import { expect, test } from 'vitest'
import { type BookStyle, STYLE_CHOICES } from '../../src/shared/bookStyle/bookStyle'
import { cleanStyle } from '../../src/shared/bookStyle/cleanStyle'
import { RETIRED_THEMES, THEMES } from '../../src/shared/bookStyle/themes'
import { BASE_CSS } from '../../src/shared/bookStyleCss/baseCss'
import { bookStyleCss } from '../../src/shared/bookStyleCss/bookStyleCss'
import { BUNDLED_FONTS } from '../../src/shared/fonts/catalogue'
import { buildWithPage } from '../support/builtApp'
import { BUSY_STYLE } from '../support/busyStyle'
import { launchApp } from '../support/launchApp'

/**
 * The empty style element is the slot that the tests below fill through textContent, after the
 * linked font sheet in document order. The linked sheet is also what puts faces into
 * document.fonts for the test of the fonts.
 */
const EMPTY_PAGE = '<!doctype html><link rel="stylesheet" href="/fonts/fonts.css"><style></style><body></body>'
const emptyPage = async () => (await launchApp({ outFolder: buildWithPage(EMPTY_PAGE) })).page

/** Runs in the page. Returns the rules and declarations that the browser did not take. */
function dropped(sheets: string[]): string[] {
  // Nested rules have to be counted too, because the editing sheets wrap everything in one outer
  // rule: ".editing {p {…}}" holds two braces and counts as 1 + 1. A rule that is no style rule
  // counts 0 while its brace still counts, so an at-rule in a sheet would be reported as lost.
  const count = (rules: CSSRuleList): number =>
    [...rules].reduce((sum, rule) => sum + (rule instanceof CSSStyleRule ? 1 + count(rule.cssRules) : 0), 0)
  return sheets.flatMap((text) => {
    const sheet = new CSSStyleSheet()
    sheet.replaceSync(text)
    const lost = text.split('{').length - 1 - count(sheet.cssRules)
    // The pattern takes innermost blocks, those without a further brace inside, so declarations
    // written directly beside a nested rule are not looked at. The split is at each semicolon,
    // even one within a quoted string.
    const refused = [...text.matchAll(/\{([^{}]*)\}/g)]
      .flatMap(([, block]) => block!.split(';').map((declaration) => declaration.trim()))
      // Prefixed names are there for the readers that know no others.
      .filter((declaration) => declaration && !CSS.supports(declaration.replace(/^-webkit-/, '')))
    // A sheet that lost a rule gives one entry with its whole text, and its refused declarations
    // are left out. Otherwise each refused declaration is an entry of its own, and a sheet that
    // was taken whole adds nothing.
    return lost ? [`${lost} rules of ${text}`] : refused
  })
}

test('no rule and no declaration of any look or setting is dropped', async () => {
  // Retired themes, and retired looks of themes still offered, are tried as well, so they must
  // keep giving CSS that parses. A theme without retired looks has no such list, hence the
  // fallback to an empty one.
  const looks = [...THEMES, ...RETIRED_THEMES].flatMap((theme) => [...theme.looks, ...(theme.retired ?? [])])
  // Each change is laid alone over the busy style, so that a choice is tried while the other
  // settings are in use. The last four carry quotes, a backslash, a closing tag and open brackets,
  // which would end a string or a url() too early if they reached the sheet unescaped.
  const changes = [
    ...Object.entries(STYLE_CHOICES).flatMap(([field, choices]) => choices.map((choice) => ({ [field]: choice }))),
    { chapterNumberStyle: 'title', dropCap: 2 },
    { ornament: 'own', ornamentText: '"\\</style>' },
    { ornament: 'own', ornamentImage: "Art/it's (a) leaf.png" },
    { headingFont: "'Left open, serif" },
    { headingFont: 'Left (open, serif' },
  ]
  // The looks go in as they are, but the changes pass through cleanStyle first, so for odd values
  // it is the two steps together that are tested.
  const styles = [
    ...looks.map((look) => look.style),
    ...changes.map((change) => cleanStyle({ ...BUSY_STYLE, ...change })),
  ]
  // The screen sheet is tried only inside this wrapper, and the print and e-book sheets only at
  // the top level; the base sheet is tried both ways. A selector can be valid in one place and not
  // in the other.
  const nested = (css: string) => `.editing {${css}}`
  const sheetsOf = (style: BookStyle) =>
    (['ltr', 'rtl'] as const).flatMap((direction) => [
      nested(bookStyleCss(style, 'screen', direction)),
      bookStyleCss(style, 'print', direction),
      bookStyleCss(style, 'ebook', direction),
    ])
  // Many styles differ in a setting that one of the media ignores, or not at all between
  // directions. The set lets each distinct text be parsed once.
  const sheets = new Set([BASE_CSS, nested(BASE_CSS), ...styles.flatMap(sheetsOf)])

  const page = await emptyPage()
  // Proves that the check can fail before its empty answer is believed: the first sheet loses its
  // rule (one brace, no rule counted), and the second keeps its rule but has "margin: far"
  // refused. The function is sent to the page as source, so it cannot use anything from this
  // module.
  expect(await page.evaluate(dropped, ['p:nothing { margin: 0 }', 'p { margin: far }'])).toHaveLength(2)
  expect(await page.evaluate(dropped, [...sheets])).toEqual([])
})

test('an author’s override wins wherever its line stands, and an entry hangs on every page', async () => {
  const page = await emptyPage()
  const book = `
    <section class="chapter front-matter front-title">
      <p class="book-title">a</p><p class="book-subtitle" data-role="subtitle">a</p>
      <p class="book-author" data-role="author">a</p>
    </section>
    <section class="chapter front-matter front-copyright"><p data-role="copyright">a</p></section>
    <section class="chapter front-matter front-dedication"><p data-role="dedication">a</p></section>
    <section class="chapter front-matter front-epigraph"><p data-role="epigraph">a</p></section>
    <section class="chapter"><h1>a</h1><p data-role="chapter_subtitle">a</p><h2>a</h2><h3>a</h3></section>
    <section class="chapter plain-page"><p class="entry">a</p></section>`
  for (const direction of ['ltr', 'rtl'] as const) {
    const css = BASE_CSS + bookStyleCss(BUSY_STYLE, 'ebook', direction)
    const lines = await page.evaluate(
      ({ book, css, direction }) => {
        document.dir = direction
        document.querySelector('style')!.textContent = css
        document.body.innerHTML = book
        // The direct children of the sections are 3 + 1 + 1 + 1 + 4 + 1 = 11 lines, which is the
        // length that the expected array must have. A line added to the book above changes that
        // number.
        return [...document.querySelectorAll('section > *')].map((line) => {
          const { fontFamily, fontSize, textAlign, marginTop, marginBottom, textIndent } = getComputedStyle(line)
          return { set: [fontFamily, fontSize, textAlign, marginTop, marginBottom].join(' '), textIndent }
        })
      },
      { book, css, direction },
    )
    // Both directions must give the same values. At a size of 48px the margins are 2 and 4 times
    // the size, and the hanging indent of the entry is 1.6 times the size, 76.8px, to the negative
    // side.
    expect(lines.map((line) => line.set)).toEqual(Array(11).fill('Overridden 48px justify 96px 192px'))
    expect(lines.at(-1)!.textIndent).toBe('-76.8px')
  }
})

test('the settings reach the lines of the front pages, which their templates format by hand', async () => {
  const page = await emptyPage()
  // An inline style outranks a normal declaration of a sheet, so the settings can change these
  // lines only through declarations marked important.
  const centred = 'style="text-align: center; text-indent: 0"'
  const book = `<section class="chapter front-matter front-title">
    <p ${centred} class="book-title"><strong>a</strong></p>
    <p ${centred} data-role="subtitle"><em>a</em></p>
    <p ${centred} data-role="epigraph"><em>a</em></p>
    <p ${centred} data-role="dedication"><em>a</em></p>
    <p style="text-align: right" data-role="attribution">a</p>
    <p style="text-align: right" data-role="epigraph">aligned by the author</p></section>`
  const style = cleanStyle({
    epigraphAlign: 'left',
    attributionAlign: 'center',
    styles: { title: { align: 'left', bold: false }, subtitle: { italic: false }, dedication: { align: 'right' } },
  })
  const lines = await page.evaluate(
    ({ book, css }) => {
      document.querySelector('style')!.textContent = css
      document.body.innerHTML = book
      // Weight and slant are read from the inner strong or em, since that element would still show
      // bold or italic if only its paragraph were reset. Alignment is inherited, so it can be read
      // there as well.
      return [...document.querySelectorAll('p')].map((line) => {
        const { textAlign, fontWeight, fontStyle } = getComputedStyle(line.firstElementChild ?? line)
        return `${textAlign} ${fontWeight} ${fontStyle}`
      })
    },
    { book, css: BASE_CSS + bookStyleCss(style, 'ebook') },
  )
  // The subtitle has no alignment set and stays centred. The last line keeps the author's own
  // right alignment although epigraphs are set to the left, while the template's centred epigraph
  // gives way.
  expect(lines).toEqual([
    'left 400 normal',
    'center 400 normal',
    'left 400 italic',
    'right 400 italic',
    'center 400 normal',
    'right 400 italic',
  ])
})

test('a quotation has the size that the author gave it, once', async () => {
  const page = await emptyPage()
  const styles = { paragraph: { size: 2 }, quote: { size: 0.75 } }
  const sizes = await page.evaluate(
    (css) => {
      document.querySelector('style')!.textContent = css
      document.body.innerHTML = '<blockquote><p>a</p><h4>a</h4><blockquote><p>a</p></blockquote></blockquote>'
      return [...document.querySelectorAll('p, h4')].map((line) => getComputedStyle(line).fontSize)
    },
    BASE_CSS + bookStyleCss(cleanStyle({ styles }), 'ebook'),
  )
  // The base of 16px times 0.75 is 12px. Relative sizes multiply when they nest, so a size set on
  // both quotations would give 9px in the inner one, and the paragraph size of 2 must not count
  // inside a quotation either.
  expect(sizes).toEqual(['12px', '12px', '12px'])
})

test('the settings for captions reach the centred line under a picture, but none of a title page', async () => {
  const page = await emptyPage()
  const lines = '<p class="picture">a</p><p style="text-align: center">a</p><p style="text-align: center">a</p>'
  const filled = '<p class="picture">a</p><div><p style="text-align: center">a</p></div>'
  const looks = await page.evaluate(
    ({ lines, filled, css }) => {
      document.querySelector('style')!.textContent = css
      document.body.innerHTML = `<section class="body-page">${lines}${filled}</section><section class="front-title">${lines}</section>`
      return Array.from(document.querySelectorAll('p:not(.picture)'), (line) => {
        const { fontSize, textAlign } = getComputedStyle(line)
        return `${fontSize} ${textAlign}`
      })
    },
    {
      lines,
      filled,
      css: BASE_CSS + bookStyleCss(cleanStyle({ styles: { caption: { size: 0.5, align: 'left' } } }), 'ebook'),
    },
  )
  // In the body, the line right after a picture is a caption at half of 16px, also when a div
  // wraps it, and the next centred line is not. On the title page the same markup stays at 16px
  // and centred.
  expect(looks).toEqual(['8px left', '16px center', '8px left', '16px center', '16px center'])
})

test('every face of every bundled font loads', async () => {
  const page = await emptyPage()
  const families = await page.evaluate(async () => {
    // Georgia's faces without a range name only the installed font, which this computer may lack.
    const shipped = [...document.fonts].filter(({ unicodeRange }) => unicodeRange !== 'U+0-10FFFF')
    // One face that fails to load rejects the whole promise and so fails the test.
    const faces = await Promise.all(shipped.map((face) => face.load()))
    return [...new Set(faces.map((face) => face.family.replaceAll('"', '')))]
  })
  // The order counts too: the catalogue and the font sheet must list the families in the same
  // sequence, with these two last.
  expect(families).toEqual([...BUNDLED_FONTS.map((font) => font.family), 'Georgia', 'DejaVu Sans'])
})

test('in an e-book, a large first letter begins its line, also in Hebrew, and no list stands in it', async () => {
  const page = await emptyPage()
  const places = await page.evaluate(
    (css) => {
      document.querySelector('style')!.textContent = css
      const opening = (letter: string, dir: string) =>
        `<p class="drop-cap drop-cap-3" dir="${dir}"><span class="drop-cap">${letter}</span> a</p><ul><li>b</li></ul>`
      document.body.innerHTML = opening('Y', 'ltr') + opening('ה', 'rtl')
      // The letter must lie in the half of the window where its line starts, left or right by
      // direction. The list after the short paragraph must begin at or below the letter's lower
      // edge, which fails if it flows beside a floated letter.
      return [...document.querySelectorAll('span')].map((letter) => {
        const { left, bottom } = letter.getBoundingClientRect()
        const list = letter.parentElement!.nextElementSibling!.getBoundingClientRect()
        return [left < innerWidth / 2 ? 'left' : 'right', list.top >= bottom]
      })
    },
    BASE_CSS + bookStyleCss(cleanStyle({ dropCap: 3 }), 'ebook'),
  )
  expect(places).toEqual([
    ['left', true],
    ['right', true],
  ])
})
