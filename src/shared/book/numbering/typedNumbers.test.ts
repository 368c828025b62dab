/*
 * Pins down how chapter numbers typed by hand are read, rewritten and removed, first in page
 * names, then in the first telling line of a text, and last when a book goes over to automatic
 * numbers. The tables pass one input through several functions, so that reading a number and
 * replacing it cannot drift apart. Replacing uses 7 throughout, which shows whether the new number
 * keeps the old one's style. No state is shared between the tests.
 */
import { describe, expect, test } from 'vitest'
import { DEFAULT_BOOK_STYLE } from '../../bookStyle/bookStyle'
import { numberingSaid, planAutoNumbers } from './autoNumbers'
import { fromRoman, numberFromOrdinal, numberFromWords, numberInWords, toRoman } from './numerals'
import {
  chapterNumberOfName,
  chapterNumberOfText,
  draftNumber,
  isNumberOnlyName,
  withNameNumber,
  withoutNameNumber,
  withoutTextNumber,
  withTextNumber,
} from './typedNumbers'

test('numerals and words read back as the number that they were written from', () => {
  // `toRoman` holds larger numbers at 399, so the round trip cannot go further.
  for (let n = 1; n <= 399; n++) expect(fromRoman(toRoman(n).toLowerCase())).toBe(n)
  for (let n = 1; n <= 999; n++) expect(numberFromWords(numberInWords(n))).toBe(n)
  for (const text of ['', 'IIII', 'IC', 'civil']) expect(fromRoman(text)).toBeUndefined()
  for (const text of ['', 'and', 'hundred', 'eleven hundred', 'two cities'])
    expect(numberFromWords(text)).toBeUndefined()
  const ordinals = ['First', 'ninth', 'twelfth', 'twentieth', 'Forty-Second', 'last']
  expect(ordinals.map(numberFromOrdinal)).toEqual([1, 9, 12, 20, 42, undefined])
})

describe('in a name', () => {
  // The replacement copies the old token's style: "03" is padded to "07", "iii" gives "vii", and
  // NINE gives SEVEN. "Iv" is neither all capitals nor all small letters, so it turns into the
  // figure 7.
  test.each([
    ['03_The_Sea', 3, '07_The_Sea'],
    ['Chapter_3_The_Sea', 3, 'Chapter_7_The_Sea'],
    ['iii. Dusk', 3, 'vii. Dusk'],
    ['V. The Return', 5, 'VII. The Return'],
    ['I. A Storm', 1, 'VII. A Storm'],
    ['X', 10, 'VII'],
    ['Chapter I begins', 1, 'Chapter VII begins'],
    ['Chapter Iv', 4, 'Chapter 7'],
    ['CHAPTER NINE Four Days', 9, 'CHAPTER SEVEN Four Days'],
    ['Chapter_Twenty-one_August', 21, 'Chapter_Seven_August'],
  ])('%s carries %i, and becomes %s', (name, number, seventh) => {
    expect(chapterNumberOfName(`${name}.md`)).toBe(number)
    // The number is found in a copy with spaces for underscores. That copy keeps every position,
    // so the cut is made in the original and its underscores stay.
    expect(withNameNumber(name, 7)).toBe(seventh)
  })

  // Each name fails for its own reason: "1984" has more than three digits, "7:00" is a time,
  // "L.A." begins initials, "Liv" mixes its cases without "Chapter" before it, CIVIL is no valid
  // numeral, and a decimal such as 24.7 is refused even after "Chapter".
  test.each([
    'I Remember',
    'X-Ray',
    'Liv',
    'Vi Comes Home',
    'CIVIL WAR',
    '1984',
    '3rd Time',
    '7:00 AM',
    'L.A. Nights',
    'C. J. Returns',
    '3.1 Methods',
    'Chapter 24.7',
  ])('%s carries none', (name) => {
    expect(chapterNumberOfName(`${name}.md`)).toBeUndefined()
    expect(withNameNumber(name, 7)).toBe(name)
    expect(withTextNumber(`# ${name}\n`, 7)).toBe(`# ${name}\n`)
    expect(withoutTextNumber(`# ${name}\n`)).toBeUndefined()
  })

  // A leading zero or the word "Chapter" makes a number sure. The bare 3 of "3 Wishes" has
  // neither, nor a separator behind it, so its removal is only offered as doubtful.
  test.each([
    ['03 The Sea', { name: 'The Sea', sure: true, word: false, roman: false, spelled: false }],
    ['3 Wishes', { name: 'Wishes', sure: false, word: false, roman: false, spelled: false }],
    ['Chapter XII', { name: '', sure: true, word: true, roman: true, spelled: false }],
  ])('%s without its number', (name, removal) => {
    expect(withoutNameNumber(name)).toEqual(removal)
  })

  // A leading "03 " or "12 " is dropped first as a sorting prefix, and the last 2 of "Chapter 2 2"
  // as a mark that tells two files apart.
  test.each([
    '',
    'Untitled chapter 2',
    '12.',
    'VII',
    'Chapter_vii',
    'Chapter Twenty-One',
    '03 CHAPTER I',
    '12 3',
    'Chapter 2 2',
  ])('%j says only a number', (name) => {
    expect(isNumberOnlyName(name)).toBe(true)
  })

  // Without "Chapter", a numeral must be in capitals and words do not count. After "Chapter 2"
  // only a single digit from 2 to 9 is ignored, so 1984 is part of a title.
  test.each(['vii', 'Liv', 'Twenty-One', 'Chapter One: Home', 'Chapter', '03 Liv', 'Chapter 2 1984'])(
    '%j says more',
    (name) => {
      expect(isNumberOnlyName(name)).toBe(false)
    },
  )

  test.each([
    ['drafts/02_Night.docx', 2],
    ['drafts\\Chapter Three The Storm.txt', 3],
    ['Chapter Three - One Day.md', 3],
    ['Twenty-One.txt', 21],
    ['3.1 Methods.txt', 3],
    ['One Day.txt', undefined],
  ])('the draft %s sorts as %s', (file, number) => {
    // Folder and extension go first, then the ".1" of "3.1", which leaves "3 Methods". A name made
    // up wholly of number words is tried last, so "One Day" gets nothing.
    expect(draftNumber(file)).toBe(number)
  })
})

describe('in a text', () => {
  // The columns are the text, the text renumbered to 7, and the text without its number. A line
  // left empty goes together with its underline and the blank line below, while front matter and
  // comments above it stay as they are.
  test.each([
    ['# Chapter 3\n\nText', '# Chapter 7\n\nText', 'Text'],
    ['<!-- WORK:\n# 1\n-->\n\n# III. Dusk', '<!-- WORK:\n# 1\n-->\n\n# VII. Dusk', '<!-- WORK:\n# 1\n-->\n\n# Dusk'],
    [':c: **CHAPTER 3**\nText', ':c: **CHAPTER 7**\nText', 'Text'],
    ['# **Chapter 3** — Dusk', '# **Chapter 7** — Dusk', '# Dusk'],
    ['# **3. Dusk**', '# **7. Dusk**', '# **Dusk**'],
    ['<h1 class="c">Chapter 03: Dusk</h1>', '<h1 class="c">Chapter 07: Dusk</h1>', '<h1 class="c">Dusk</h1>'],
    ['Chapter 3\n=====\n\nText', 'Chapter 7\n=====\n\nText', 'Text'],
    ['---\nid: 1\n---\n# 3. Dusk', '---\nid: 1\n---\n# 7. Dusk', '---\nid: 1\n---\n# Dusk'],
    ['# 3\r\n\r\nText\r\n', '# 7\r\n\r\nText\r\n', 'Text\r\n'],
    ['# CHAPTER THREE\n\nText', '# CHAPTER SEVEN\n\nText', 'Text'],
    ['# **Chapter three**: One Day', '# **Chapter seven**: One Day', '# One Day'],
  ])('%j', (text, seventh, without) => {
    expect(chapterNumberOfText(text)).toBe(3)
    expect(withTextNumber(text, 7)).toBe(seventh)
    expect(withoutTextNumber(text)?.text).toBe(without)
  })

  // The pattern for a bare spelled title is used by `withoutTextNumber` alone, so reading finds no
  // number where removal does.
  test.each([
    ['# **Twenty-One.**\n\nText', 'Text'],
    ['# One Hundred and Two', ''],
    ['# One Day', undefined],
    ['# Chapter Onerous', undefined],
    ['Chapter one was over.', undefined],
  ])('a number in words without “Chapter” can only be taken out: %j', (text, without) => {
    expect([chapterNumberOfText(text), withoutTextNumber(text)?.text]).toEqual([undefined, without])
  })

  test('only the first line that says anything counts', () => {
    expect(chapterNumberOfText('Dusk\n# Chapter 3')).toBeUndefined()
    // Outside a heading, a number needs "Chapter" before it.
    expect(chapterNumberOfText('3 men came.')).toBeUndefined()
  })
})

describe('going over to automatic numbers', () => {
  const plan = (...pages: [name: string, text?: string][]) =>
    planAutoNumbers(pages.map(([name, text = '']) => ({ file: `${name}.md`, name, text })))

  test('numbers that were spelled out will be spelled out again', () => {
    const { changes, ...form } = plan(['A', '# Chapter One\n\nText'], ['B', '# Chapter Two: Dusk'])
    expect(changes.map(({ text }) => text)).toEqual(['Text', '# Dusk'])
    expect(form).toMatchObject({ typed: 2, roman: false, word: true, spelled: true })
  })

  test('a title that is only a number in words counts where most chapters have one', () => {
    // Two of three titles are number words, which is most of them. One of two, as in the next
    // plan, is not.
    const words = plan(['A', '# One\n\nText'], ['B', '# Two'], ['C', '# Interlude'])
    expect(words).toMatchObject({ typed: 2, spelled: true, word: false, unnumbered: ['C.md'] })
    expect(plan(['A', '# Seven'], ['B', '# Dusk'])).toMatchObject({ typed: 0, changes: [] })
    expect(plan(['1 Dawn', '# Dawn'], ['2 Seven', '# Seven'])).toMatchObject({ typed: 2, changes: [] })
  })

  test('where the texts carry numbers they are taken out, and a chapter without one takes none', () => {
    // The names all have figures, but the texts decide: the form is roman, and "3 Interlude" stays
    // unnumbered despite its 3.
    expect(plan(['1 A', '# I. Dawn\n'], ['2 B', '# II\n\nText'], ['3 Interlude', '# Interlude'])).toEqual({
      changes: [
        { file: '1 A.md', from: '1 A', text: '# Dawn\n', said: '1 A: its heading becomes “Dawn”' },
        { file: '2 B.md', from: '2 B', text: 'Text', said: '2 B: its number line is taken out of the text' },
      ],
      unnumbered: ['3 Interlude.md'],
      numbered: 2,
      typed: 2,
      roman: true,
      word: false,
      spelled: false,
    })
  })

  test('a doubtful number counts only when most chapters have one', () => {
    // Two doubtful numbers among five chapters are too few, so nothing changes; a third one below
    // tips the balance.
    expect(plan(['A', '# 3 Wishes'], ['4 Dawn'], ['Noon'], ['D'], ['E'])).toMatchObject({
      changes: [],
      typed: 0,
      numbered: 5,
    })
    expect(plan(['A', '# 3 Wishes'], ['4 Dawn'], ['5 Noon'], ['D'], ['E'])).toMatchObject({
      changes: [{ text: '# Wishes' }],
      unnumbered: ['D.md', 'E.md'],
    })
  })

  test('a tie, or no number at all, reads as "Chapter 1"', () => {
    // One chapter is roman with the word, the other has a figure without it, so each question is
    // tied one to one.
    expect(plan(['Chapter I'], ['2. B'])).toMatchObject({ roman: false, word: true })
    expect(plan()).toMatchObject({ numbered: 0, roman: false, word: true })
  })

  test('the choice is said with its first labels', () => {
    expect(numberingSaid({ ...DEFAULT_BOOK_STYLE, chapterNumbers: 'roman' })).toMatch(
      'book (Chapter I, Chapter II, Chapter III…)',
    )
    expect(numberingSaid(DEFAULT_BOOK_STYLE)).toMatch('none of the app’s own')
  })
})
