/*
 * Checks the text that bookStyleCss writes for single settings and for settings that meet, by
 * comparing strings. The helper lays a few changes over the default style and gives back one
 * string per rule. The tables then compare the number of rules, the first rule and the sides for
 * both directions, and the later tests follow settings that act on several rules or depend on the
 * order of rules.
 */
import { expect, test } from 'vitest'
import { type BookStyle, DEFAULT_BOOK_STYLE } from '../bookStyle/bookStyle'
import { bookStyleCss } from './bookStyleCss'
import type { Direction, Target } from './rules'

/**
 * The counts in the table below are compared by position, so this order is part of what they mean.
 */
const TARGETS = ['screen', 'print', 'ebook'] as const

/**
 * The text opens with an empty line and a comment and ends with a line break, which the slice cuts
 * off. The empty text splits into one empty string and so gives an empty list, counted as 0.
 */
function rules(changes: Partial<BookStyle>, target: Target, direction?: Direction): string[] {
  return bookStyleCss({ ...DEFAULT_BOOK_STYLE, ...changes }, target, direction)
    .split('\n')
    .slice(2, -1)
}

test.each(TARGETS)('the default style is no text at all for %s', (target) => {
  expect(bookStyleCss(DEFAULT_BOOK_STYLE, target, 'ltr') + bookStyleCss(DEFAULT_BOOK_STYLE, target, 'rtl')).toBe('')
})

// Chapter numbers take one rule on screen, inside the title, but two elsewhere: the number's own
// and one that removes the title's space above. The title's size counts 0 for the screen because
// bookStyleCss leaves it out there. In the last row the ornament is chosen but not switched on, so
// it writes nothing.
test.each<[Partial<BookStyle>, number[]]>([
  [{ lineSpacing: 1.45, justify: false, hyphenate: true }, [1, 0, 0]],
  [{ chapterNumbers: 'number', chapterNumberPlace: 'inline' }, [1, 0, 0]],
  [{ chapterNumbers: 'number' }, [1, 2, 2]],
  [{ copyrightSize: 'text' }, [2, 1, 1]],
  [{ publisherPlace: 'foot' }, [3, 3, 0]],
  [{ titleSize: 'medium' }, [0, 1, 1]],
  [{ workbook: true }, [22, 24, 24]],
  [{ theme: 'memoir', chapterDrop: 3, runningHeads: false, sceneBreak: 'dots', ornament: 'rule' }, [0, 0, 0]],
])('%j writes %j rules for screen, print and e-book', (changes, counts) => {
  expect(TARGETS.map((target) => rules(changes, target).length)).toEqual(counts)
})

// A space of 0 must still be written, since only undefined means unset. The heading font of a role
// becomes “inherit” while the book has no heading font.
test.each<[Partial<BookStyle>, string]>([
  [{ headingBold: false }, 'h1 { font-weight: normal; }'],
  [{ headingBold: false, headingWeight: 600 }, 'h1 { font-weight: 600; }'],
  [{ headingCase: 'uppercase' }, 'h1 { text-transform: uppercase; letter-spacing: 0.06em; }'],
  [{ headingCase: 'uppercase', headingOrnament: true }, 'h1 { text-transform: uppercase; letter-spacing: 0.08em; }'],
  [{ styles: { quote: { before: 0 } } }, 'blockquote { margin-top: 0em; }'],
  [{ styles: { paragraph: { font: 'heading', bold: false } } }, 'p { font-family: inherit; font-weight: normal; }'],
])('%j begins with %s', (changes, first) => {
  expect(rules(changes, 'print')[0]).toBe(first)
})

// Sides chosen for a role or meant as the start of a line are mirrored for right to left. The last
// row holds the exception: headingAlign is taken as it stands.
test.each<[Partial<BookStyle>, Target, string, string]>([
  [{ justify: false }, 'screen', 'text-align: left', 'text-align: right'],
  [{ epigraphAlign: 'left' }, 'print', 'text-align: left', 'text-align: right'],
  [{ sectionCaps: true }, 'print', 'text-align: left', 'text-align: right'],
  [{ styles: { author: { align: 'right' } } }, 'print', 'text-align: right', 'text-align: left'],
  [{ dropCap: 3 }, 'ebook', 'float: left; font-size: 4.4em', 'float: right; font-size: 4.4em'],
  [{ headingAlign: 'left' }, 'print', 'text-align: left', 'text-align: left'],
])('%j for %s has “%s”, and right to left “%s”', (changes, target, ltr, rtl) => {
  expect(rules(changes, target, 'ltr').join()).toContain(ltr)
  expect(rules(changes, target, 'rtl').join()).toContain(rtl)
})

test('an ornament of the author’s own cannot end its string, and its picture is found from each target', () => {
  const own = { headingOrnament: true, ornament: 'own' } as const
  expect(rules(own, 'print')).toEqual(rules({ headingOrnament: true }, 'print'))
  // The last character is a surrogate pair in the string, and must come out as one escape, 1d11e,
  // not two.
  expect(rules({ ...own, ornamentText: '"\\𝄞' }, 'print')[0]).toContain('content: "\\22 \\5c \\1d11e ";')
  // The picture wins over the text. The name holds a percent sign of its own, so its “%20” must
  // become “%2520”, or it would be read as a space.
  const picture = { ...own, ornamentText: '*', ornamentImage: 'Art/leaf #1%20.png' }
  expect(rules(picture, 'ebook')[0]).toContain('url("../Art/leaf%20%231%2520.png")')
  expect(rules(picture, 'screen')[0]).toContain('url("book-asset://book/Art/leaf%20%231%2520.png?')
})

test('a number, a subtitle and an ornament go where the author moved the titles, and the number looks like them', () => {
  const chapterTitle = { size: 2.5, bold: false, italic: true, caps: 'smallcaps', align: 'left' } as const
  const style = { chapterNumbers: 'roman', headingOrnament: true, styles: { chapterTitle } } as const
  const all = rules({ ...style, chapterNumberStyle: 'title' }, 'print')
  // The brace after the selector keeps out longer ones, such as the rule for a title that follows
  // a number.
  const ruleOf = (selector: string) => all.find((rule) => rule.startsWith(`${selector} {`))
  for (const line of ['p.chapter-number', 'p[data-role="chapter_subtitle"]'])
    expect(ruleOf(line)).toContain('text-align: left')
  expect(ruleOf('h1::after')).toContain('margin-left: 0;')
  for (const look of ['font-size: 2.5em', 'font-weight: normal', 'font-style: italic', 'small-caps'])
    expect(ruleOf('p.chapter-number')).toContain(look)
  // On screen a quiet number stands inside the title, and must not grow with it.
  expect(rules(style, 'screen').find((rule) => rule.includes('::before'))).toContain('font-size: 0.36em')
})

test('section capitals come before the workbook, and the author’s overrides last', () => {
  const all = rules({ sectionCaps: true, workbook: true, styles: { sectionHeading: { size: 2 } } }, 'print')
  // The pattern also takes in the shared rule for h2 and h3. A rule without a font size gives
  // null, which becomes no entry.
  const sizes = all.filter((rule) => /^h2\b/.test(rule)).flatMap((rule) => rule.match(/font-size: [^;]+/) ?? [])
  expect(sizes).toEqual(['font-size: 1em', 'font-size: 1.25em', 'font-size: 2em'])
  expect(all.at(-1)).toBe('h2 { font-size: 2em; }')
})

test('a workbook’s labels are in the titles’ font, else in Helvetica', () => {
  // The last rule is the workbook's only because no role has an override here; those would follow
  // it.
  expect(rules({ workbook: true }, 'screen').at(-1)).toContain('th { font-family: Helvetica,')
  expect(rules({ workbook: true, headingFont: 'Lora' }, 'screen').at(-1)).toContain('th { font-family: Lora;')
})
