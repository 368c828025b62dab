/*
 * Covers the way of a heading from a page's text and back. headingsOf gives the line, level and
 * plain words of each heading outside front matter, comments and fenced code; withHeadingAt takes
 * such a line number and writes new words in the manner of the old heading. Around these stand the
 * choice of the heading that follows a changed name, and the tests that tell classic pages and
 * front matter by their look.
 */
import { describe, expect, test } from 'vitest'
import { frontMatterKindOf } from '../pages/frontMatter'
import { firstH1, headingsOf, withHeadingAt, withTitleLine } from './headings'
import { looksClassic } from './looksClassic'
import { headingForName, renamedHeading } from './renamedHeading'

describe('finding headings', () => {
  // Tags go but entities stay, so `&amp;` is not decoded. A backslash saves the mark behind it, a
  // single underscore is no markup, and a break in the heading becomes one space.
  test.each([
    ['# The Sea', 1, 'The Sea'],
    ['### The Sea ###  ', 3, 'The Sea'],
    [':c: :1.5: ## **The** *Sea*', 2, 'The Sea'],
    ['<h2 style="text-align: center">Tom &amp; <em>Liv</em></h2> ', 2, 'Tom &amp; Liv'],
    ['# Chapter One <br/> The Sea', 1, 'Chapter One The Sea'],
    ['# 2 \\* 3_a \\<b\\> ~~`x`~~', 1, '2 * 3_a <b> x'],
    ['   # C#', 1, 'C'],
    ['# C\\#', 1, 'C#'],
    ['\ufeff# From Windows\r', 1, 'From Windows'],
    ['The *Sea*\n=====\r', 1, 'The Sea'],
    ['The Sea \n  --', 2, 'The Sea'],
  ])('%j', (line, level, heading) => {
    expect(headingsOf(`${line}\nText.`)).toEqual([{ line: 0, level, heading }])
  })

  test('comments, code and look-alikes hold none', () => {
    // Fences are looked for before comments: if the `<!--` inside the fence opened one, nothing
    // below would close it, and Two and One would be lost. The dashes under `two lines` make no
    // heading because text stands directly above that line. `* * *` does follow a blank line, but
    // a line that starts like a list item cannot be underlined.
    const lines = [
      '<!-- NOTE:',
      '# no',
      '-->',
      '```',
      '<!--',
      '# no',
      '```',
      '#no',
      '    # no',
      '####### no',
      '<h1>no</h2>',
      '- no',
      '---',
      '',
      '* * *',
      '---',
      'A paragraph of',
      'two lines',
      '---',
      '## Two',
      '# One',
    ]
    expect(headingsOf(lines.join('\n')).map(({ heading }) => heading)).toEqual(['Two', 'One'])
    // The line is counted in the whole text, skipped lines included, and the earlier heading of
    // level 2 is passed over.
    expect(firstH1(lines.join('\n'))).toMatchObject({ line: 20, heading: 'One' })
  })
})

describe('rewriting a heading', () => {
  // `Chapter Two The Sea` still ends in the old second line, so `Chapter Two` becomes the first
  // line and the break stays. `The Sea` alone leaves nothing for a first line and is written
  // without a break. An underlined heading shrinks from two lines to one with hashes. `$&` must
  // come out as typed, not be expanded as a replacement pattern.
  test.each([
    [':c: ## Old ##', 'A *new* $& one', ':c: ## A \\*new\\* $& one'],
    ['<h1 class="a">Old</h1>', 'Q & <A>', '<h1 class="a">Q &amp; &lt;A></h1>'],
    ['# Chapter One<br>The Sea', 'Chapter Two The Sea', '# Chapter Two<br>The Sea'],
    ['<h1>One<br />The <em>Sea</em></h1>', 'Two The Sea', '<h1>Two<br>The Sea</h1>'],
    ['# One<br>The Sea', 'The Sea', '# The Sea'],
    ['# Old\r', 'New', '# New\r'],
    [' # Old', 'Room #', ' # Room \\#'],
    ['\ufeffOld\r\n===\r', '- $& new', '\ufeff# - $& new\r'],
    ['Old\n---', 'New', '## New'],
    ['No heading', 'New', 'No heading'],
  ])('%j to %j', (line, heading, rewritten) => {
    // With `Before` directly above, headingsOf would not list the underlined headings.
    // withHeadingAt does not look at the line above: it relies on the caller for the right index.
    expect(withHeadingAt(`Before\n${line}\nAfter`, 1, heading)).toBe(`Before\n${rewritten}\nAfter`)
  })

  test('a title line takes the place of leading blank lines, not of an indent', () => {
    expect(withTitleLine('\n \n  Text', 'A_[b]')).toBe('# A\\_\\[b\\]\n\n  Text')
  })

  test.each(['\n', '\r\n'])('front matter holds no heading, and stays above a new title line (%j)', (end) => {
    const matter = ['---', '# private', 'status: draft', '---'].join(end)
    expect(firstH1(`${matter}${end}Text`)).toBeUndefined()
    // The matter keeps its own line ends, while the lines added after it end in `\n` in both
    // cases.
    expect(withTitleLine(`${matter}${end}${end}Text`, 'Sea')).toBe(`${matter}\n\n# Sea\n\nText`)
  })

  test('a classic page has no escapes, and would print the backslashes', () => {
    expect(withHeadingAt('# Old', 0, 'Sea [draft]', 'classic')).toBe('# Sea [draft]')
  })
})

describe('the heading that follows a name', () => {
  // The old heading decides whether a number is carried over: `2 The Sea` under `The Sea` leads to
  // `The Ocean`, under `2. The Sea` to `2 The Ocean`.
  test.each([
    ['01_The_Sea', '', '', 'The Sea'],
    ['1. The Sea', '', '', '1. The Sea'],
    ['2 The Ocean', '2 The Sea', 'The Sea', 'The Ocean'],
    ['2 The Ocean', '2 The Sea', '2. The Sea', '2 The Ocean'],
    ['012', '', '', '012'],
    ['24.7 Hours', '2 Noon', 'Noon', '24.7 Hours'],
  ])('%j, once %j under %j', (name, oldName, oldHeading, heading) => {
    expect(headingForName(name, oldName, oldHeading)).toBe(heading)
  })

  // The number expected is an index into the headings, not a line. A heading with the old name is
  // found despite its case, punctuation or lower level; failing that, the one of level 1 changes,
  // unless another already has the new name. Undefined means that no heading is touched.
  test.each<[string[], string, string, [number, string] | undefined]>([
    [['# Chapter 3', '## the sea!'], '03 The Sea', '03 The Ocean', [1, 'The Ocean']],
    [['# Chapter 3: The Sea'], 'The Sea', 'The Ocean', [0, 'Chapter 3: The Ocean']],
    [['## Dawn', '# Something Else'], 'The Sea', 'The Ocean', [1, 'The Ocean']],
    [['# Something Else', '## The Ocean'], 'The Sea', 'The Ocean', undefined],
    [['# XII.'], 'The Sea', 'The Ocean', undefined],
    [['# The Sea'], '01 The Sea', '02 The Sea', undefined],
    [['## * * *'], '!', 'The Ocean', undefined],
  ])('%j, from %j to %j', (lines, oldName, newName, change) => {
    const headings = headingsOf(lines.join('\n')).map(({ heading, level }) => ({ text: heading, level }))
    expect(renamedHeading(headings, oldName, newName)).toEqual(change && { index: change[0], heading: change[1] })
  })
})

const PROSE = 'The lighthouse keeper climbed the stairs once more that night.'

// Prose on adjoining lines speaks for a classic page, but list items and the inside of a comment
// do not count as such. In the third case one page of each kind is not enough. The last two cases
// differ in their blank lines and in the backslash at the line break.
test.each<[string[], boolean]>([
  [[], false],
  [[`${PROSE}\n${PROSE}`], true],
  [[`${PROSE}\r\n\r\n${PROSE}`, `${PROSE}\n${PROSE}`], false],
  [[`- ${PROSE}\n- ${PROSE}\n1. ${PROSE}\n2. ${PROSE}`], false],
  [[`<!--\n${PROSE}\n${PROSE}\n-->`], false],
  [[`${PROSE}\n\n${PROSE}`, 'Text\n:c: Centred'], true],
  [['<!-- NOTE (Liv): why? -->'], true],
  [[`# Dusk\n${PROSE}\n<!-- NOTE: why? -->\n\nNo.\nYes.`], true],
  [[`# Dusk\n\n${PROSE}\n\n<!-- NOTE: why? -->\n\nNo.\\\nYes.\n`], false],
])('looksClassic %#', (texts, classic) => {
  expect(looksClassic(texts)).toBe(classic)
})

// The kind must be a word of its own, so `discontents` and `Rededication` give none.
test.each([
  ['00_Title-Page.MD', 'title'],
  ['Copyright and dedication.md', 'copyright'],
  ['003_Contents.md', 'contents'],
  ['Table-of-Contents.md', 'contents'],
  ['Contents Page.md', 'contents'],
  ['Epigraphs.md', 'epigraph'],
  ['List of Contents.md', undefined],
  ['discontents.md', undefined],
  ['Rededication.md', undefined],
])('the file %s is front matter of kind %s', (name, kind) => {
  expect(frontMatterKindOf(name)).toBe(kind)
})
