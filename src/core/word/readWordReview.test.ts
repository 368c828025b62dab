/*
 * Builds small Word files with tracked changes and comments, reads them, and checks what becomes
 * of each change on the pages of a book. A test gives the pages as they stand now and the Word
 * paragraphs in a short markup: `[-x]` is cut, `[+x]` is added, `+¶` and `-¶` are new and deleted
 * paragraph marks, and `[(1]` to `[)1]` is the range of a comment. `opened` places the changes,
 * merges them with the pages and makes edits of the result, and `said` turns these into lines of
 * text. Their order counts, with the edits before what is left to do by hand. Some tests skip
 * these helpers and look straight at what the reader returns.
 */
import { describe, expect, test } from 'vitest'
import { docx, drawing, PAGE_BREAK, paragraph, run } from '../../../test/support/docx'
import { comments, deleted, inserted, tracked } from '../../../test/support/trackedChanges'
import { pageEditsFromCopy } from '../../shared/reviews/fromCopy/pageEdits'
import { mergedBook } from '../../shared/reviews/merge/mergedBook'
import { cleanReview } from '../../shared/reviews/review'
import { type Piece, pageTexts } from '../../shared/word/asRead'
import { hasChanges } from '../../shared/word/trackedChanges'
import { wordReviewOf } from '../../shared/word/wordReview'
import { readWordReview } from './readWordReview'

/**
 * A string is a paragraph of plain words. An array is one made of pieces, where an object can read
 * differently on the page and in Word. The order of the keys is the order of the pages, which
 * decides a tie between two of them.
 */
type Book = Record<string, (string | Piece[])[]>

/** What the author gets of the file, less what she could not read on any page. */
async function opened(book: Book, paragraphs: string[], remarks: [string, string][] = []) {
  // Text that begins with `<` is taken as finished XML and passed on unchanged. This lets a test
  // mix markup lines with paragraphs it has built itself, but a markup line must not begin with
  // that sign.
  const body = paragraphs.map((text) => (text.startsWith('<') ? text : tracked(text)))
  // The position of a remark in the list is the number its range uses in the markup: the first
  // belongs to `[(1]`, the second to `[(2]`.
  const word = await readWordReview(await docx(body, { more: { 'word/comments.xml': comments(...remarks) } }))
  // `[one].flat()` gives both forms of a paragraph one shape: 'Yes.' becomes ['Yes.'], while an
  // array of pieces comes out as the same list, not nested once more.
  const pages = Object.entries(book).map(([name, list]) => ({ name, paragraphs: list.map((one) => [one].flat()) }))
  const { review, copy } = wordReviewOf(word, pages, { title: '', fileName: '', version: 1 })
  // One paragraph can give several texts, since the cells of a row are compared one by one. Hence
  // `flatMap`, and empty texts are dropped before the merge.
  const hers = pages.map(({ paragraphs }) => paragraphs.flatMap(pageTexts).filter(Boolean))
  // A merge of three versions: `was` is the text the editor started from, `his` the same text with
  // his changes, and `hers` the page today. What cannot be settled comes back in `told` and is
  // shown as LEFT, as when he turns 250 g into 260 g and her cell now says 255 g.
  const both = mergedBook({
    was: copy.pages.map(({ was }) => was),
    his: copy.pages.map(({ now }) => now),
    hers,
  })
  // The default covers an index for which there is no list, which then counts as an empty page.
  const asPage = (lines: readonly string[] = []) => lines.map((text) => ({ text }))
  // Pages are matched by index alone, so `hers` and the merged pages must keep the order of
  // `pages`.
  const changes = pages.map(({ name }, page) => pageEditsFromCopy(name, asPage(hers[page]), asPage(both.pages[page])))
  return {
    edits: [...changes.flatMap(({ edits }) => edits), ...cleanReview(review).edits],
    notPlaceable: [...review.notPlaceable, ...both.told.map(({ was, his }) => `LEFT ${was} → ${his}`)],
  }
}

/** Each edit as "page: find → replace", each remark as "page: find ? text", then what is to do by hand. */
function said({ edits, notPlaceable }: Awaited<ReturnType<typeof opened>>): string[] {
  // The object character U+FFFC, which stands for a field, a line break or a footnote mark, is
  // hard to see in a failed comparison, so it is shown as §. An edit with an empty replacement
  // ends in "→ " with the space, and the expected lines keep that space.
  return [
    ...edits.map(
      ({ page, find, replace, reason, comment }) => `${page}: ${find} ${comment ? `? ${reason}` : `→ ${replace}`}`,
    ),
    ...notPlaceable,
  ].map((line) => line.replaceAll('\ufffc', '§'))
}

async function review(book: Book, paragraphs: string[], ...remarks: [string, string][]): Promise<string[]> {
  return said(await opened(book, paragraphs, remarks))
}

describe('reading', () => {
  // The change within the box shows whether the reader keeps the two versions of its text apart
  // there too: 'In a box' before, 'In the box' after.
  const textBox = `<w:txbxContent>${tracked('In [-a][+the] box')}</w:txbxContent>`
  // Word can store the same content twice, once for programs that know a feature and once for the
  // others. Reading both branches would double a text box, and reading just the first would lose
  // an emoji whose plain character is in the fallback.
  const either = (choice: string, fallback: string) =>
    `<w:r><mc:AlternateContent><mc:Choice>${choice}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent></w:r>`

  // Expected lines are "before|after" for each paragraph. Words that were inserted and then
  // deleted belong to neither side, so 'b' is missing from 'a|a'. A self-closing insertion has no
  // end tag: if it opened a level, the text behind it would count as new and be missing from the
  // left side. The paragraph within a text box is listed ahead of the one that holds the box.
  test.each([
    ['a page break adds no space, a tab does', `${run('a')}${PAGE_BREAK}${run('b')}<w:tab/>${run('c')}`, ['ab c|ab c']],
    ['words inserted and deleted again', `${run('a')}<w:ins>${deleted('b')}</w:ins>`, ['a|a']],
    ['a move', `<w:moveFrom>${run('a')}</w:moveFrom><w:moveTo>${run('b')}</w:moveTo>`, ['a|b']],
    ['a self-closing insertion opens no level', `<w:ins w:author="Eve"/>${run('a &amp; b')}`, ['a & b|a & b']],
    ['a text box comes once', run('a') + either(textBox, textBox) + run('b'), ['In a box|In the box', 'ab|ab']],
    ['an emoji is only in the fallback', either('<w16se:symEx/>', '<w:t>😀</w:t>'), ['😀|😀']],
  ])('%s', async (_, content, expected) => {
    // The main part has an unusual name here, so the reader cannot count on `document.xml`.
    const { paragraphs } = await readWordReview(await docx(paragraph(content), { main: 'document22.xml' }))
    expect(paragraphs.map(({ was, now }) => `${was}|${now}`)).toEqual(expected)
  })

  test('the most active author comes first, and a new footnote is a comment where its mark stands', async () => {
    // Bo has two changes, both in the footnote, and Eve has one in the body. Bo can come first
    // only if changes in notes are counted too.
    const note = `<w:footnote w:id="1">${paragraph(inserted('b', 'Bo') + deleted('c', 'Bo'))}</w:footnote>`
    const mark = `${run('One')}<w:r><w:footnoteReference w:id="1"/></w:r>`
    const more = { 'word/footnotes.xml': `<w:footnotes>${note}</w:footnotes>` }
    const word = await readWordReview(await docx(tracked('[+a]') + paragraph(mark), { more }))
    // The text holds what the note says after the changes, so the deleted 'c' is missing. The
    // paragraph index counts from zero: 'a' is 0, and 'One' with the mark is 1.
    const comment = { author: '', text: 'Footnote: b', anchor: '', paragraph: 1 }
    expect([word.authors, word.comments]).toEqual([['Bo', 'Eve'], [comment]])
  })

  // A new or deleted paragraph mark counts although no word differs. Deleting 'two' and typing it
  // again leaves the text equal, so that does not. In the last two rows a `w:ins` lies inside a
  // record of old formatting and inside numbering, where it says nothing about the paragraph mark
  // itself.
  test.each([
    [tracked('One-¶') + tracked('Two'), true],
    [tracked('One+¶') + tracked('Two'), true],
    [tracked('One [-two][+two]'), false],
    [paragraph('One', '<w:rPr><w:rPrChange><w:rPr><w:ins/></w:rPr></w:rPrChange></w:rPr>'), false],
    [paragraph('One', '<w:numPr><w:ins/></w:numPr>'), false],
  ])('marks are changes, and formatting is not: %#', async (body, changed) => {
    expect(hasChanges(await readWordReview(await docx(body)))).toBe(changed)
  })

  // Fifty thousand opened paragraphs that are never closed must end in the same plain message as
  // bytes that are no archive, not in an error from running too deep.
  test('a file that is no archive, or nests without end, is no Word document', async () => {
    for (const bytes of [Buffer.from('Dear Ada'), await docx('<w:p>'.repeat(50_000))])
      await expect(readWordReview(bytes)).rejects.toThrow('This file is not a Word document (.docx).')
  })
})

describe('a changed paragraph goes to its own page', () => {
  // 'Yes.' stands on both pages, and 'No.' is a paragraph of Two but also a part of 'She lived at
  // No. 7.' on One. A search for the bare words would therefore stop on the wrong page.
  const BOOK = {
    One: ['First.', 'She lived at No. 7.', 'Yes.', 'End of one.'],
    Two: ['Second.', 'No.', 'Yes.', 'End of two.'],
  }

  // A whole paragraph wins over a part of one, so 'No.' goes to Two. 'Yes.' alone fits both pages
  // equally and goes to the first, but with 'Second.' and 'No.' before it, it goes to Two.
  test.each([
    ['where it is a whole paragraph', ['[-No][+Never].'], 'Two: No. → Never.'],
    ['the first, when nothing tells two apart', ['Yes[+, sir].'], 'One: Yes. → Yes, sir.'],
    ['where its neighbours are', ['Second.', 'No.', 'Yes[+, sir].'], 'Two: Yes. → Yes, sir.'],
    [
      'also as a part of a paragraph that has grown',
      ['She [-lived][+died]'],
      'One: She lived at No. 7. → She died at No. 7.',
    ],
  ])('%s', async (_, paragraphs, edit) => {
    expect(await review(BOOK, paragraphs)).toEqual([edit])
  })

  // The headings mislead on purpose. In the Word file the cut line follows 'Chapter 2', which is
  // now the heading of page One, and One has a 'He nodded.' too. The line behind it, 'Second.', is
  // what leads to page Two.
  test('also where a new chapter has since changed the numbers of the others', async () => {
    const book = {
      New: ['Chapter 1', 'Once.'],
      One: ['Chapter 2', 'He nodded.', 'First.'],
      Two: ['Chapter 3', 'He nodded.', 'Second.'],
    }
    const paragraphs = ['Chapter 1', 'He nodded.', 'First.', 'Chapter 2', '[-He nodded.]-¶', 'Second.']
    expect(await review(book, paragraphs)).toEqual(['Two: He nodded. → '])
  })

  // Both lines before the change have moved away, so the nearest neighbours point to the wrong
  // place. 'Yes.' occurs once in the book, and that decides.
  test.each<[string, Book]>([
    ['to another chapter', { One: ['First.', 'Yes.'], Two: ['Second.', 'It rained.', 'We stayed.'] }],
    ['down its own one', { One: ['First.', 'Yes.', 'It rained.', 'We stayed.'], Two: ['Second.'] }],
  ])('also a short one, when the author has moved what stood before it %s', async (_, book) => {
    const paragraphs = ['First.', 'It rained.', 'We stayed.', '[-Yes][+No].', 'Second.']
    expect(await review(book, paragraphs)).toEqual(['One: Yes. → No.'])
  })

  // An edit finds its place by its words, so they must occur once on the page. 'Yes.' stands there
  // twice; with the line before it, 'Sure?\n\nYes.' fits only the second and 'Ready?\n\nYes.' only
  // the first.
  test('a line that stands twice on its page takes in a neighbour, and so does a comment on it', async () => {
    const book = { P: ['Ready?', 'Yes.', 'Sure?', 'Yes.', 'Good.'] }
    const paragraphs = ['Ready?', '[(1]Yes.[)1]', 'Sure?', '[-Yes][+No].', 'Good.']
    expect(await review(book, paragraphs, ['Eve', 'Curt'])).toEqual([
      'P: Sure?\n\nYes. → Sure?\n\nNo.',
      'P: Ready?\n\nYes. ? Curt',
    ])
  })

  // A long line that differs from its variants by a word or so, which makes the wrong one look
  // like a close match.
  const REFRAIN = 'said the bell, and the tide went out over the bar.'

  // The author has already cut the 'No.' in question, and what is left on the page is another line
  // with the same words. An empty result means neither an edit nor a line to do by hand.
  test.each([
    ['an equal line further up', ['Ready?', 'No.', 'Sure?', 'Good.'], ['Ready?', 'No.', 'Sure?', '[-No.]-¶', 'Good.']],
    ['the equal line beside it', ['Ready?', 'No.', 'Good.'], ['Ready?', '[-No.]-¶', 'No.', 'Good.']],
    ['a line that holds its words', ['Ready?', 'At No. 7', 'Good.'], ['Ready?', '[-No.]-¶', 'At No. 7', 'Good.']],
  ])('a change that is made already does not go to %s', async (_, page, paragraphs) => {
    expect(await review({ P: page }, paragraphs)).toEqual([])
  })

  test('nor to a refrain, and a long one that stands there is nothing to do by hand', async () => {
    const paragraphs = [`Yes, ${REFRAIN}`, 'Ready?', `[-Yes][+No], ${REFRAIN}`]
    expect(await review({ P: [`Yes, ${REFRAIN}`, 'Ready?', `No, ${REFRAIN}`] }, paragraphs)).toEqual([])
  })

  // His change starts from the plain refrain. On One the author has made the bell red, on Two the
  // line is unchanged, so Two gets the edit although One comes first and is nearly equal.
  test('a change of a refrain goes to its own chapter, also where the author has changed it in another', async () => {
    const withBell = (bell: string) => REFRAIN.replace('bell', bell)
    const toBlue = withBell('[+blue ]bell')
    const book = { One: ['First.', withBell('red bell')], Two: ['Second.', REFRAIN] }
    expect(await review(book, ['First.', REFRAIN, 'Second.', toBlue])).toEqual([
      `Two: ${REFRAIN} → ${withBell('blue bell')}`,
    ])

    // Here the refrain of One is gone, and the line on Two already has the blue bell. The change
    // to 'bars' belongs to One and must be told as LEFT, not put into the similar line on Two.
    const accepted = { One: ['First.'], Two: ['Second.', withBell('blue bell')] }
    expect(await review(accepted, ['First.', REFRAIN.replace('bar', 'bar[+s]'), 'Second.', toBlue])).toEqual([
      expect.stringMatching(/^LEFT .* bars\.$/),
    ])
  })

  // The one refrain in the book is taken by the first change, which puts 'So' before it. The added
  // copy therefore has no line of its own there and has to be told.
  test('a copy of a line is told, though the book has the line, which he changed where it stood', async () => {
    expect(await review({ P: [REFRAIN] }, [`[+So ]${REFRAIN}`, `[+${REFRAIN}]`])).toEqual([
      `P: ${REFRAIN} → So ${REFRAIN}`,
      `After “So ${REFRAIN}”, Eve added a paragraph: “${REFRAIN}”`,
    ])
  })

  test('nor does a cut at the end of a chapter go to the next one', async () => {
    const book = { One: ['First.', 'The end.'], Two: ['Second.', 'Yes.', 'Third.'] }
    expect(await review(book, ['First.', 'The end.', '[-Yes.]-¶', 'Second.', 'Yes.', 'Third.'])).toEqual([])
  })

  // Three outcomes on one rewritten line. 'At dusk' is not on the page, so its replacement is
  // LEFT. 'Came' is there, so it becomes 'crept' and her 'Slowly' stays. In the last call 'came'
  // is the wanted word already and 'Gulls cried.' is gone, so nothing remains to be done.
  test('also where the author has written in it since, unless it is made there', async () => {
    const book = { ...BOOK, Two: ['Second.', 'Slowly the old boat came in, at last.', 'End of two.'] }
    expect(await review(book, ['Second.', 'The old boat came in [-at dusk][+at dawn], at last.'])).toEqual([
      'LEFT The old boat came in at dusk, at last. → The old boat came in at dawn, at last.',
    ])
    expect(await review(book, ['Second.', 'The old boat [-came][+crept] in, at last.'])).toEqual([
      'Two: Slowly the old boat came in, at last. → Slowly the old boat crept in, at last.',
    ])
    expect(
      await review(book, ['Second.', 'The old boat [-crept][+came] in, at last.', '[-Gulls cried.]-¶', 'End of two.']),
    ).toEqual([])
  })

  // Part of a change may be on the page already. With 'Then he sat.' the added 'Then' is not added
  // again and only 'sat' changes. In 'Now the sea...' it is unclear which of his words have been
  // taken over, so the whole change is left to the author. The number of a list item belongs to
  // Word's line but not to the page, so it stays out of the edit.
  test.each([
    [
      'accepted words beside them once',
      ['Then he sat.'],
      ['[+Then ]he [-sat][+lay].'],
      'P: Then he sat. → Then he lay.',
    ],
    [
      'accepted words behind one that goes now',
      ['And then he sat.'],
      ['[-And ][+then ]he sat.'],
      'P: And then he sat. → then he sat.',
    ],
    [
      'accepted words that cannot be told from new ones, by hand',
      ['Now the sea...'],
      ['[+Now the red the ]sea.[+.]'],
      'LEFT sea. → Now the red the sea..',
    ],
    [
      'her own words around a short line',
      ['Oh. Yes.', 'So?', 'Yes.'],
      ['[-Yes][+No].', 'So?', 'Yes.'],
      'P: Oh. Yes. → Oh. No.',
    ],
    [
      'the words of a list item',
      ['The old boat sank.'],
      ['1. The boat [-sank][+rose].'],
      'P: The old boat sank. → The old boat rose.',
    ],
  ])('with %s', async (_, page, paragraphs, edit) => {
    expect(await review({ P: page }, paragraphs)).toEqual([edit])
  })

  // A piece that is one object character on the page and the given word in the Word file.
  const object = (word: string) => ({ page: '\ufffc', word })
  // Each text is followed by the end of its cell, which is '\0' on the page and a space in Word.
  const cells = (...texts: string[]) => texts.flatMap((text) => [text, { page: '\0', word: ' ' }])

  // Changes by both sides clash only where they meet. Her 'red' and his 'a' lie in different lines
  // of the verse and are both kept. Her 255 g does not hinder a change of 'milk' in another cell,
  // but it does hinder his change of 250 g in the same one.
  test.each<[string, Piece[], string, string[]]>([
    [
      'a verse, whose line breaks stay',
      ['The red gulls sit,', object('\n'), 'the tide comes in.'],
      'The gulls sit,\n[-the][+a] tide comes in.',
      ['P: The red gulls sit,§the tide comes in. → The red gulls sit,§a tide comes in.'],
    ],
    ['a row, in another cell', cells('two', '255 g', 'milk'), 'two    250 g    [-milk][+oil]', ['P: milk → oil']],
    ['a row, in the same cell', cells('two', '255 g', 'milk'), 'two    [-250][+260] g    milk', ['LEFT 250 g → 260 g']],
  ])('where she has changed %s', async (_, page, paragraph, expected) => {
    expect(await review({ P: [page] }, [paragraph])).toEqual(expected)
  })

  // 'The old boat' also occurs within 'He saw the old boat and slept.', but the paragraph he split
  // read 'the old boat sank.', and that one is gone. The split and the changed words are told
  // separately, with both halves joined again in the LEFT line.
  test('and not where the first words of a paragraph stand that he has split, and that the author has cut', async () => {
    const book = { P: ['He saw the old boat and slept.', 'It rained.'] }
    expect(await review(book, ['[-the old boat ][+a ship ]+¶', 'sank[+ fast].', 'It rained.'])).toEqual([
      'Eve split a paragraph after “…a ship”.',
      'LEFT the old boat sank. → a ship sank fast.',
    ])
  })
})

describe('only what the editor changed is changed', () => {
  const object = (word: string) => ({ page: '\ufffc', word })
  const cellEnd = { page: '\0', word: ' ' }
  const FOOTNOTE = { ...object(''), isFootnote: true }
  const VERSE = ['low tide', object('\n'), 'high moon']

  // The page keeps what Word shows differently: the no-break space and the double space survive a
  // change of 'd' to 'e'. An object without words in Word outlasts a cut of the text around it,
  // whereas a footnote mark goes when the paragraph is emptied and stays when words are left.
  // Typing inside a field turns it into plain words. '12.' is dropped as a list number if the page
  // lacks it, and changed if the page has it.
  test.each<[string, Piece[], string, string[]]>([
    ['spaces', ['\tA\xa0b  c d'], 'A b c [-d][+e]', ['P: A\xa0b  c d → A\xa0b  c e']],
    ['a word before a line break', VERSE, 'low[- tide]\nhigh moon', ['P: low tide§high moon → low§high moon']],
    ['a field', ['By ', object('Ada Lane'), ' now'], 'By Ada Lane[- now]', ['P: By § now → By §']],
    ['inside a field', ['By ', object('Ada Lane')], 'By Ada [+B. ]Lane', ['P: By § → By Ada B. Lane']],
    ['hidden text outlasts a cut', ['Gone ', object(''), ' now'], '[-Gone now]', ['P: Gone § now → §']],
    ['the mark of a footnote does not', ['Gone.', FOOTNOTE, ' Now.'], '[-Gone. Now.]', ['P: Gone.§ Now. → ']],
    ['but outlasts its last words', ['Gone now', FOOTNOTE, '.'], 'Gone[- now].', ['P: Gone now§. → Gone§.']],
    ['a list item', ['salt'], '12. [+sea ]salt', ['P: salt → sea salt']],
    ['one with a bracket', ['salt'], '12) [+sea ]salt', ['P: salt → sea salt']],
    ['a number of the author’s own', ['12. salt'], '[-12][+13]. salt', ['P: 12. salt → 13. salt']],
    ['a row', ['ab', cellEnd, 'cd', cellEnd], 'ab[+ x]    [-cd][+y]', ['P: ab → ab x', 'P: cd → y']],
    [
      'a picture’s line',
      [{ page: '', word: 'Picture: a boat' }],
      'Picture: a [-boat][+ship]',
      ['Eve changed “Picture: a boat” to “Picture: a ship”, and Folvane could not find those words on any page.'],
    ],
  ])('%s', async (_, pieces, text, expected) => {
    expect(await review({ P: [pieces] }, [text])).toEqual(expected)
  })

  // Only the second sentence leaves, so the mark stays behind 'It rained.' and does not appear in
  // the paragraph that receives the words.
  test('and the mark of a footnote is not lost where he puts its words into another paragraph', async () => {
    const page = [['It rained. He slept all day.', FOOTNOTE], 'She left.']
    expect(await review({ P: page }, ['It rained.[- He slept all day.]', 'She left.[+ He slept all day.]'])).toEqual([
      'P: It rained. He slept all day.§ → It rained.§',
      'P: She left. → She left. He slept all day.',
    ])
    // With all of them, it goes along.
    const lines = [['He slept all day.', FOOTNOTE], 'It rained.', 'She left.']
    // Here the whole paragraph is emptied. Only the edit that cuts it is checked, because it shows
    // the mark as part of what goes.
    const edits = await review({ P: lines }, ['[-He slept all day.]', 'It rained.', 'She left.[+ He slept all day.]'])
    expect(edits).toContain('P: He slept all day.§ → ')
  })

  // On the page each of these lines is one object character, so all three look the same and an
  // edit could not say which it means. The changes are told by their Word text instead.
  test('never a line that only holds a field, which a review cannot tell from the next one', async () => {
    const titlePage = ['Ebb', 'Ada', 'Harbour Press'].map((word) => [object(word)])
    expect(await review({ P: titlePage }, ['[-Ebb]-¶', 'Ada[+ Lane]', '[-Harbour][+Quay] Press'])).toEqual([
      'Eve changed “Ebb” to “”, and Folvane could not find those words on any page.',
      'Eve changed “Ada” to “Ada Lane”, and Folvane could not find those words on any page.',
      'Eve changed “Harbour Press” to “Quay Press”, and Folvane could not find those words on any page.',
    ])
  })
})

describe('what a page cannot show is said', () => {
  const BOOK = { P: ['It rained. We stayed.', 'Then it cleared.'] }
  const [RAIN, CLEAR] = BOOK.P as [string, string]
  // The same line is expected whether Enter was pressed behind the old paragraph or behind the new
  // one, although the file marks a different paragraph mark as inserted in each case.
  const ADDED = `After “${RAIN}”, Eve added a paragraph: “New.”`

  // Edits carry only what can be done on the page, and the rest becomes a sentence. A moved
  // paragraph is not cut, since its words would then be lost until the author puts them back. In
  // the title case the new copy of CLEAR stands before RAIN, but RAIN goes, so the order ends up
  // the same and only that cut remains. A split is one edit with both halves, because the page
  // still has one paragraph. When a long paragraph is gone, just the words new at its ends,
  // 'First. Last.', are put on the page.
  test.each([
    ['a paragraph added after Enter', [`${RAIN}+¶`, '[+New.]', CLEAR], [ADDED]],
    [
      'a long one, to its last word',
      [`[+${'On and on. '.repeat(99)}End.]`],
      [expect.stringMatching(/On and on\. End\.”$/)],
    ],
    [
      'one with a few words from elsewhere, to its last word',
      ['It rained.[- We stayed.]', CLEAR, `[+We stayed. ${'On and on. '.repeat(9)}End.]`],
      [
        `P: ${RAIN} → It rained.`,
        expect.stringMatching(/^After “Then it cleared\.”, Eve added a paragraph: “We stayed\..* End\.”$/),
      ],
    ],
    [
      'one that begins like one that he has cut, which goes as a whole',
      [`[-${RAIN}]-¶`, CLEAR, '[+It rained. She left.]'],
      [`P: ${RAIN} → `, `After “${CLEAR}”, Eve added a paragraph: “It rained. She left.”`],
    ],
    ['a paragraph added before Enter', [RAIN, '', '[+New.]+¶', CLEAR], [ADDED]],
    ['a deleted paragraph is no join', [`[-${RAIN}]-¶`, CLEAR], [`P: ${RAIN} → `]],
    ['nor is one deleted backwards', [`${RAIN}-¶`, `[-${CLEAR}]`], [`P: ${CLEAR} → `]],
    [
      'a move, whose cut alone would lose the words',
      [`[-${RAIN}]-¶`, `${CLEAR}+¶`, `[+${RAIN}]`],
      [`After “${CLEAR}”, Eve put a paragraph from elsewhere: “${RAIN}”. Move it yourself if you agree.`],
    ],
    [
      'a move of a paragraph into which a picture was put',
      [`[-${RAIN}]-¶`, `${CLEAR}+¶`, paragraph(`<w:ins w:author="Eve">${run(RAIN)}${drawing('a.png')}</w:ins>`)],
      [
        `After “${CLEAR}”, Eve put a paragraph from elsewhere: “${RAIN}”. Move it yourself if you agree.`,
        `On “P”, after “${RAIN}”, Eve added a picture (“a.png”).`,
      ],
    ],
    [
      'the title of a chapter that was moved to another',
      [`[+${CLEAR}]+¶`, `[-${RAIN}]-¶`, `[-${CLEAR}]-¶`],
      [`P: ${RAIN} → `],
    ],
    ['a join', [`${RAIN}-¶`, CLEAR], [`Eve joined the paragraph ending “…${RAIN}” to the one after it.`]],
    [
      'a split, whose changes are one edit',
      ['It [-rained][+poured]. +¶', 'We stayed[+ in].'],
      [`P: ${RAIN} → It poured. We stayed in.`, 'Eve split a paragraph after “…It poured.”.'],
    ],
    [
      'a new line break',
      ['Then [+\n]it cleared.'],
      [expect.stringContaining('in “Then it cleared.”, your editor added a line break, a field,')],
    ],
    [
      'a deleted picture, and page breaks',
      [
        paragraph(
          `<w:del w:author="Eve">${drawing('a.png')}${PAGE_BREAK}</w:del><w:ins>${PAGE_BREAK.repeat(2)}</w:ins>`,
        ),
      ],
      ['deleted 1 picture', 'inserted 2 page breaks', 'deleted 1 page break'].map((did) =>
        expect.stringContaining(did),
      ),
    ],
    [
      'a change far into words that are gone',
      [`${'Long ago. '.repeat(20)}It was [-dark][+light${' and warm'.repeat(20)}].`],
      [expect.stringMatching(/^LEFT It was dark\. → It was light( and warm){20}\.$/)],
    ],
    [
      'words that he cut there, far behind another change',
      [`[-Long][+Not long] ago. ${'On and on. '.repeat(9)}It was dark[- and cold].`],
      ['LEFT Long ago. → Not long ago.', 'LEFT It was dark and cold. → It was dark.'],
    ],
    [
      'a long paragraph that is gone, changed at both ends',
      [`[+First. ]${'Long ago. '.repeat(300)}[+Last.]`],
      [`P: ${RAIN} → First. Last.\n\n${RAIN}`],
    ],
    [
      'formatting',
      [paragraph(run(RAIN, '<w:rPrChange/>'), '<w:pPrChange><w:pPr/></w:pPrChange>')],
      [expect.stringMatching(/^2 formatting changes \(bold, italics, styles\) are in the Word file\./)],
    ],
  ])('%s', async (_, paragraphs, expected) => {
    expect(await review(BOOK, paragraphs)).toEqual(expected)
  })

  // Pairs that differ by one word, so that a corrected paragraph can be recognised by likeness
  // while a second one nearly like it stands close by.
  const [CLICK, PRESS] = ['click', 'press'].map((word) => `When you ${word} Online Video.`) as [string, string]
  const [OAR, SAIL] = ['oar', 'sail'].map((word) => `Mary took the old ${word} up to the chapel.`) as [string, string]
  // RED is the sail line and BLUE the oar line, each with another colour. In the case with two
  // corrections OAR still becomes RED and SAIL becomes BLUE: cuts and additions are paired in
  // their order, not by the nearest words.
  const [RED, BLUE] = [SAIL.replace('old', 'red'), OAR.replace('old', 'blue')]
  // Holds the whole of OAR, as a wrong place where those words could be found.
  const LONG = `Then ${OAR}`
  // Both helpers include the paragraph mark, so the paragraph goes or comes as a whole and leaves
  // no empty line.
  const cut = (text: string) => `[-${text}]-¶`
  const added = (text: string) => `[+${text}]+¶`

  /** With the changes on the page, and what the author is told to move. */
  test.each([
    ['corrected', [cut(CLICK), RAIN, added(PRESS)], [`${CLICK} → ${PRESS}`], [PRESS]],
    [
      'corrected, and another one like it',
      [cut(OAR), cut(SAIL), RAIN, added(RED), added(BLUE)],
      [`${OAR} → ${RED}`, `${SAIL} → ${BLUE}`],
      [RED, BLUE],
    ],
    [
      'between two equal ones',
      [...['* * *', OAR, '* * *'].map(cut), RAIN, ...['* * *', OAR, '* * *'].map(added)],
      [],
      ['* * *', OAR, '* * *'],
    ],
    [
      'split',
      [cut(OAR), RAIN, added('Mary took the old oar.'), added('She went up to the chapel.')],
      [`${OAR} → Mary took the old oar. She went up to the chapel.`],
      ['Mary took the old oar.', 'She went up to the chapel.'],
    ],
    [
      'as in another chapter, from which the same line was cut',
      [cut(OAR), RAIN, CLEAR, cut(OAR), LONG, added(BLUE)],
      [`${OAR}\n\n${RAIN} → ${BLUE}\n\n${RAIN}`, `${CLEAR}\n\n${OAR} → ${CLEAR}`],
      [BLUE],
    ],
    [
      'on two pages, on both with the same correction, and on a third without it',
      [
        cut(OAR),
        RAIN,
        added(BLUE),
        CLICK,
        PRESS,
        cut(OAR),
        CLEAR,
        added(BLUE),
        LONG,
        'One.',
        cut(OAR),
        'Two.',
        added(OAR),
      ],
      [`${OAR}\n\n${RAIN} → ${BLUE}\n\n${RAIN}`, `${PRESS}\n\n${OAR} → ${PRESS}\n\n${BLUE}`],
      [BLUE, BLUE, OAR],
    ],
    [
      'on two pages, each with another correction',
      [cut(OAR), RAIN, added(BLUE), CLICK, PRESS, cut(OAR), CLEAR, added(SAIL)],
      [`${OAR}\n\n${RAIN} → ${BLUE}\n\n${RAIN}`, `${PRESS}\n\n${OAR} → ${PRESS}\n\n${SAIL}`],
      [BLUE, SAIL],
    ],
    [
      'with other words before and behind what is left of it',
      [cut(`${CLICK} ${OAR}`), RAIN, added(`Nobody came. ${OAR} She sang.`)],
      [`${CLICK} ${OAR} → Nobody came. ${OAR} She sang.`],
      [`Nobody came. ${OAR} She sang.`],
    ],
    [
      'with one sentence made of two',
      [
        cut('Mary took the old oar. The chapel was far.'),
        RAIN,
        added('Mary took the old oar, for the chapel was far.'),
      ],
      ['Mary took the old oar. The chapel was far. → Mary took the old oar, for the chapel was far.'],
      ['Mary took the old oar, for the chapel was far.'],
    ],
    [
      'while another was written in its place',
      [`[-${LONG}][+Gone.]`, RAIN, added(LONG)],
      [`${LONG} → ${LONG} Gone.`],
      [LONG],
    ],
    [
      'nowhere, but written anew',
      [cut(OAR), cut(CLICK), added(BLUE), added(PRESS), RAIN],
      [`${OAR} → ${BLUE}`, `${CLICK} → ${PRESS}`],
      [],
    ],
    [
      'nowhere, but written anew as one with the next',
      [cut(OAR), cut(CLICK), added(`${OAR} ${CLICK}`), RAIN],
      [`${OAR}\n\n${CLICK} → ${OAR} ${CLICK}`],
      [],
    ],
    [
      'over a line that says the same words',
      [cut('“Yes, sir, at once,” she said.'), 'So she said to him.', added('“No, sir, at once,” she said.')],
      ['“Yes, sir, at once,” she said. → “No, sir, at once,” she said.'],
      ['“No, sir, at once,” she said.'],
    ],
  ])('a paragraph that was moved, %s', async (_, paragraphs, changes, moves) => {
    // Rebuilds the page as it was before the changes. Added paragraphs are dropped, and from the
    // others the leading `[-` and everything from the first `]` on are removed: '[-One.]-¶' gives
    // 'One.', and a line without markup stays as it is.
    const page = paragraphs.flatMap((text) => (text.startsWith('[+') ? [] : text.replace(/^\[-|\].*/g, '')))
    const said = await review({ P: page }, paragraphs)
    // The `s` flag lets the dot cross line breaks, which an edit contains once it takes in a
    // neighbour to be unique. A correction is made where the paragraph stood before.
    expect(said.flatMap((line) => /^P: (.*)/s.exec(line)?.[1] ?? [])).toEqual(changes)
    // The move itself stays with the author, who is told the corrected words. Where a paragraph
    // was cut and written anew in the same place, this list is empty.
    expect(said.flatMap((line) => /put a paragraph from elsewhere: “(.*)”\. Move/.exec(line)?.[1] ?? [])).toEqual(moves)
  })

  // The place is named by the words in front of the picture, or by those behind it when only a
  // list number stands in front. At the start of the file no earlier paragraph shows which page is
  // meant, so the last row replaces the default for `on`. In these rows § marks where the picture
  // goes in, unlike in the lines from `said`.
  test.each([
    ['between words', ['It rained.§ We stayed.'], 'after “It rained.”'],
    ['with a space of its own', ['It[+ ]§ rained. We stayed.'], 'after “It”'],
    ['in a word', ['It rai§ned. We stayed.'], 'after “It rai”'],
    ['before a sign', ['It rained§. We stayed.'], 'after “It rained”'],
    ['before a list item’s words', [`1. §${RAIN}`], `before “${RAIN}”`],
    ['in a paragraph of its own', [RAIN, '§+¶', CLEAR], `after “${RAIN}”`],
    ['at the start of the file', ['§+¶', RAIN], 'at the start', 'In the Word file'],
  ])('a new picture %s, by its name, and no words change', async (_, paragraphs, where, on = 'On “P”') => {
    // Closes the run that is open at this point, inserts the picture and opens a new run, so the
    // XML stays well formed even in the middle of a word.
    const picture = `</w:t></w:r><w:ins w:author="Eve">${drawing('a.png', 1, 'A boat')}</w:ins><w:r><w:t>`
    const body = paragraphs.map((text) => tracked(text).replace('§', picture))
    expect(await review(BOOK, body)).toEqual([`${on}, ${where}, Eve added a picture (“a.png: A boat”).`])
  })

  // The old header has the same words as the title on the page. Its change has to count as one,
  // yet `was` and `now` of the page must stay equal, or the title itself would become 'Flood
  // Tide'.
  test('a changed running head is told, and never lands on the title page', async () => {
    const more = {
      'word/_rels/document.xml.rels': '<Relationship Id="h" Type="x/header" Target="header2.xml"/>',
      'word/header2.xml': tracked('[-Ebb][+Flood] Tide'),
    }
    const word = await readWordReview(await docx(tracked('Ebb Tide'), { more }))
    const pages = [{ name: 'Title', paragraphs: [['Ebb Tide']] }]
    expect(hasChanges(word)).toBe(true)
    expect(wordReviewOf(word, pages, { title: '', fileName: '', version: 1 })).toMatchObject({
      copy: { pages: [{ was: ['Ebb Tide'], now: ['Ebb Tide'] }] },
      review: { notPlaceable: ['In a header or footer, Eve changed “Ebb Tide” to “Flood Tide”.'] },
    })
  })

  // Of 600 added paragraphs 499 are told one by one, and the last of the 500 lines stands for the
  // other 101. The hand lines come from the review before `cleanReview`, so the limit already
  // holds when they are made.
  test('also when there is more than a review holds', async () => {
    const said = await review(BOOK, Array(600).fill('[+New.]'))
    expect([said.length, said.at(-1)]).toEqual([500, expect.stringMatching(/^101 more changes/)])
  })
})

describe('what the editor moved is made at both ends or at neither', () => {
  const [TIDE, SLEPT, RAIN] = ['The tide went out.', 'He slept all day.', 'It rained.']
  const NELL = 'Nell waited on the quay for the last boat.'
  // Nell's line is cut from its own paragraph and takes the place of the next one.
  const instead = [TIDE, `[-${NELL}]-¶`, `[-${SLEPT}][+${NELL}]`, RAIN]
  // The same cut, but here her line is added behind the words of the next paragraph, which stay.
  const joined = [TIDE, `[-${NELL}]-¶`, `${SLEPT}[+ ${NELL}]`, RAIN]

  // Cutting without adding would lose words, and adding without cutting would double them. A
  // sentence that is to become a paragraph therefore stays where it is and is told. If the author
  // has corrected the moved line, her version travels: 'next boat' arrives, not his 'last boat'.
  // If she has cut it, nothing is added at the other end, and if the move is already made, nothing
  // is left to do.
  test.each<[string, Book, string[], string[]]>([
    [
      'a sentence that becomes a paragraph, which only the author can add',
      { P: [TIDE, `${SLEPT} ${NELL}`, RAIN] },
      [TIDE, `[-${SLEPT} ]${NELL}`, 'It [-rained][+poured].', `[+${SLEPT}]`],
      [
        `P: ${RAIN} → It poured.`,
        `After “It poured.”, Eve put a paragraph from elsewhere: “${SLEPT}”. Move it yourself if you agree.`,
      ],
    ],
    [
      'a paragraph that was joined to another, and that the author has corrected',
      { Ebb: [TIDE, NELL.replace('last', 'next')], Flood: [SLEPT, RAIN] },
      joined,
      [`Ebb: ${NELL.replace('last', 'next')} → `, `Flood: ${SLEPT} → ${SLEPT} ${NELL.replace('last', 'next')}`],
    ],
    [
      'a sentence that goes to another paragraph, of which he has also added a copy',
      { P: [`${SLEPT} ${NELL}`, RAIN] },
      [`[-${SLEPT} ]${NELL}`, `${RAIN}[+ ${SLEPT}]`, `[+${RAIN} ${SLEPT}]`],
      [
        `P: ${SLEPT} ${NELL} → ${NELL}`,
        `P: ${RAIN} → ${RAIN} ${SLEPT}`,
        `After “${RAIN} ${SLEPT}”, Eve added a paragraph: “${RAIN} ${SLEPT}”`,
      ],
    ],
    [
      'a paragraph that he has moved with another one, joined to it, and that the author has cut',
      { P: [TIDE, NELL, RAIN] },
      [TIDE, `[-${SLEPT}]-¶`, `[-${NELL}]-¶`, RAIN, `[+${SLEPT} ${NELL}]`],
      [`After “${RAIN}”, Eve put a paragraph from elsewhere: “${SLEPT} ${NELL}”. Move it yourself if you agree.`],
    ],
    [
      'a sentence that goes to another paragraph, and that the author has cut',
      { P: [TIDE, SLEPT, RAIN] },
      [TIDE, `${SLEPT}[- ${NELL}]`, `${RAIN}[+ ${NELL}]`],
      [],
    ],
    ['made already, in the place of another', { Ebb: [TIDE], Flood: [NELL, RAIN] }, instead, []],
    ['made already, and joined to another', { Ebb: [TIDE], Flood: [`${SLEPT} ${NELL}`, RAIN] }, joined, []],
    [
      'made already, from a paragraph of which little is left',
      { P: [TIDE, SLEPT, `${RAIN} ${NELL}`] },
      [TIDE, `${SLEPT}[- ${NELL}]`, `${RAIN}[+ ${NELL}]`],
      [],
    ],
  ])('%s', async (_, book, paragraphs, expected) => {
    expect(await review(book, paragraphs)).toEqual(expected)
  })
})

// 'Red door' is also on page One, but the paragraph of the comment leads to Two. 'Lamp' occurs
// twice on that page, so the remark is put on its whole paragraph, as is the one on the short
// 'at'. 'Gone.' is on no page and the fifth remark has no range, so both are told by hand.
test('a comment is about its words in its own paragraph, or else about that paragraph', async () => {
  const book = { One: ['The red door.'], Two: ['A red door, a lamp.', 'No lamp at all.'] }
  const paragraphs = ['A [(1]red door[)1], a [(2]lamp[)2].', 'No lamp [(3]at[)3] all.', '[(4]Gone.[)4]']
  // The line break in the first remark comes out as a space. That remark is also the only one by
  // Bo, and the only one whose author is named in the result.
  const remarks = ['Which?\nSay.', 'Twice', 'Short', 'Lost', 'Loose'].map((text, index): [string, string] => [
    index === 0 ? 'Bo' : 'Eve',
    text,
  ])
  expect(await review(book, paragraphs, ...remarks)).toEqual([
    'Two: red door ? Bo: Which? Say.',
    'Two: A red door, a lamp. ? Twice',
    'Two: No lamp at all. ? Short',
    'A comment on “Gone.”: Lost',
    'A comment: Loose',
  ])
  // The remark has 2505 characters (500 times 5, and 5 more) and is told in two numbered parts.
  // The second must end in 'Well.', which shows that nothing was cut off.
  const long = await review(book, ['[(1]Gone.[)1]'], ['Eve', `${'Why? '.repeat(500)}Well.`])
  expect(long).toEqual(
    [/^A comment on “Gone\.”: \(1 of 2\) Why/, /: \(2 of 2\) .* Well\.$/].map((part) => expect.stringMatching(part)),
  )
})
