/*
 * Checks how suggested changes are placed on a page, drawn, kept up with while the author writes,
 * and accepted, rejected or undone. Tests of a closed page apply edits to a parsed document with
 * `acceptInDoc`. Those of an open page go through `pageWith`, where dispatched transactions stand
 * for the author's typing and the decision comes afterwards. Pages go in and come out as short
 * strings, so what is expected reads like what was given. The last tests turn remarks into Notes,
 * compare a page with an earlier text, and put a page back.
 */
import { fireEvent } from '@testing-library/dom'
import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { describe, expect, test } from 'vitest'
import { clipboard } from '../../../../test/support/clipboards'
import { editorWith } from '../../../../test/support/editorWith'
import type { BookFormat } from '../../../shared/book/formats'
import { PAGE_BREAK } from '../../../shared/book/text/pageBreaks'
import { reasonsOf } from '../../../shared/reviews/fromCopy/remarks'
import type { SuggestedEdit } from '../../../shared/reviews/review'
import { parsePageText, replaceEditorText, serializePageText } from '../formats/pageText'
import { schemaFor } from '../model/schema'
import { earlierWithout, rewritePage } from './accepting/putBack'
import { changeMarksBy, setChangesView } from './changesView'
import { pauseWriting, restoreRejectedSuggestion, suggestionItems } from './liveSuggestions'
import { acceptInDoc, insertNoteBlocks, placeOnOpenPage } from './placing'
import { rebasedEdits } from './rebasedEdits'
import {
  acceptSuggestions,
  endWithLastChange,
  rejectSuggestions,
  showSuggestion,
  withdrawSuggestions,
} from './suggestions'

/** In these tests `|` is a paragraph break and `@` an inline object. */
const expand = (text: string) => text.replaceAll('|', '\n\n').replaceAll('@', '\ufffc')
/**
 * Goes through the real page parser, so a page in a row may have any markup of its format beside
 * the two short signs.
 */
const parse = (text: string, format: BookFormat = 'markdown') => parsePageText(expand(text), format, schemaFor(format))
/**
 * The reverse of `expand` for paragraph breaks only. A single line break stays as it is, which is
 * why lists, verse and classic pages show `\n` in the expected texts.
 */
const saved = (doc: Editor['state']['doc'], format: BookFormat = 'markdown') =>
  serializePageText(doc, format).trim().replaceAll('\n\n', '|')

/**
 * The quoted words serve as the id, so outcomes read like “cat accepted”. Two edits with the same
 * quotation in one test need ids of their own, given in `more`, which also overrides any other
 * field.
 */
function edit(find: string, replace: string, more: Partial<SuggestedEdit> = {}): SuggestedEdit {
  return { id: find, page: 'P', find: expand(find), replace: expand(replace), reason: '', ...more }
}

/**
 * Opens a page with its suggestions. The listener is attached before they are placed, and
 * `outcomes` then grows with each decision, undo or redo, so a test may empty it by setting its
 * length to 0. `shown` and `text` read the page at the moment of the call.
 */
function pageWith(text: string, ...edits: SuggestedEdit[]) {
  const editor = editorWith('')
  replaceEditorText(editor, expand(text), 'markdown')
  const outcomes: string[] = []
  editor.on('suggestionOutcomes', (news) => outcomes.push(...news.map(({ id, outcome }) => `${id} ${outcome}`)))
  const statuses = placeOnOpenPage(editor, edits)
  const shown = (selector: string) => [...editor.view.dom.querySelectorAll(selector)].map((node) => node.textContent)
  return { editor, outcomes, statuses, shown, text: () => saved(editor.state.doc) }
}

/** Selects the words and writes others, letter by letter. */
function typeOver({ state, view }: Editor, was: string, now: string, then = (_index: number) => {}): void {
  // The index in the saved text plus one for the opening of the paragraph is the position in the
  // document. That holds in the first paragraph, as long as no markup stands before the words.
  const at = saved(state.doc).indexOf(was) + 1
  for (const [index, letter] of [...now].entries()) {
    // The first letter replaces all the old words, the later ones are only inserted. For “cat” to
    // “dog” at 5 the ranges are 5 to 8, then 6 to 6 and 7 to 7. `then` runs after each, so a test
    // can look at the half-written word.
    view.dispatch(view.state.tr.insertText(letter, at + index, at + (index || was.length)))
    then(index)
  }
}

/**
 * `~` is where a test puts the text of the centred line.
 */
const CENTRED = '<p style="text-align: center">~</p>'
/**
 * It quotes a question that pages may also have in their own text, so a search that went into
 * Notes would find it twice.
 */
const NOTE = '<!-- NOTE: Why? -->'

describe('accepting', () => {
  // Each row has a page, the quoted words, their replacement and the page after accepting, with
  // the format if it is not Markdown. Many quotations deliberately differ from the page, as the
  // author may have gone on writing: “A.” is cut from “A. B.” and leaves “B.”, and “It's A.” is
  // still found where she has curled the apostrophe.
  test.each<[string, string, string, string, string, BookFormat?]>([
    [
      'a word keeps the marks around it',
      'A *big red* **cat**.',
      'A big red cat.',
      'A big blue cat.',
      'A *big blue* **cat**.',
    ],
    ['words after italics are upright', 'The *Swan* sank.', 'Swan', 'Swan nearly', 'The *Swan* nearly sank.'],
    [
      'a sentence parted after italics',
      '*Now.* It rains so it is wet.',
      'rains so',
      'rains. So',
      '*Now.* It rains. So it is wet.',
    ],
    ['a cut leaves no hole', 'A|B|C', 'B', '', 'A|C'],
    ['a cut of the only paragraph', 'A', 'A', '', ''],
    ['a cut of all that is left of a page, its title', '# Elm', 'Elm', '', ''],
    ['a cut of the only line, in a list', '- A', 'A', '', ''],
    ['a cut of a paragraph that the author has continued', 'A. B.', 'A.', '', 'B.'],
    ['a cut between empty lines', 'A\n\nB\n\nC', 'B', '', 'A|C', 'classic'],
    ['a cut takes its list item along', '- A\n- B\n- C', 'A|B', 'A', '- A\n- C'],
    ['a cut takes its quotation along', 'A|> B|C', 'B|C', 'C', 'A|C'],
    ['a cut spares what lies before it', `A|${PAGE_BREAK}|${NOTE}|B`, 'A|B', 'A', `A|${PAGE_BREAK}|${NOTE}`],
    ['a paragraph after a heading', '# A', 'A', 'A|B', '# A|B'],
    ['a paragraph before a heading', '# The End', 'The End', 'The dog.|The End', 'The dog.|# The End'],
    ['words for a scene break', `A|${CENTRED}|C`, '~', 'B', 'A|B|C'],
    ['a paragraph below a scene break that becomes one', `A|${CENTRED}|D`, '~', 'B|C', 'A|B|C|D'],
    ['a paragraph after a centred line', CENTRED, '~', '~|B', `${CENTRED}|B`],
    ['a scene break like the others', `A|${CENTRED}|B`, 'B', 'B|~', `A|${CENTRED}|B|${CENTRED}`],
    ['the first scene break', 'A|B', 'B', '* * *|B', `A|${CENTRED.replace('~', '* * *')}|B`],
    ['a scene break for a line', 'A\n\tB', 'B', '◇', 'A\n:c: ◇', 'classic'],
    ['a paragraph after a Note', `A|${NOTE}`, 'A', 'A|B', `A|${NOTE}|B`],
    ['a sentence and a paragraph', 'A.|C', 'A.', 'A. More.|B', 'A. More.|B|C'],
    ['a paragraph after one that the author has continued', 'A. More.|C', 'A.', 'A.|B', 'A. More.|B|C'],
    ['a paragraph before one that she begins otherwise', 'C|So A.', 'A.', 'X|B|A.', 'C|X|B|So A.'],
    ['a paragraph after a line that she has corrected', 'It’s A. So.', "It's A.", "It's A.|C", 'It’s A. So.|C'],
    ['a paragraph after two, one of them corrected', 'It’s A.\\*|B', "It's A.|B", "It's A.|B|C", 'It’s A.\\*|B|C'],
    [
      'a rewrite that keeps three words',
      '*Ann wrote that the old red house stood there.*',
      'Ann wrote that the old red house stood there.',
      'Now the old red barn is gone for good, she says.',
      '*Now the old red barn is gone for good, she says.*',
    ],
    ['an item in a list', '- A\n- B', 'A|B', 'A|X|B', '- A\n- X\n- B'],
    [
      'a paragraph and a split below a typed indent',
      '\tA.\n\tB. C.',
      'A.|B. C.',
      'A.|X|B.|C.',
      'A.\n\tX\n\tB.\n\tC.',
      'classic',
    ],
    ['an item in a classic list', '1. A', 'A', 'A|B', '1. A\n2. B', 'classic'],
    ['a paragraph between a list and the next one', '- A\n- B|C', 'B|C', 'B|X|C', '- A\n- B|X|C'],
    ['a paragraph between a classic list and the next one', '1. A\nC', 'A|C', 'A|X|C', '1. A\nX\nC', 'classic'],
    ['a paragraph between a quotation and a list', '> A|- B', 'A|B', 'A|X|B', '> A|X|- B'],
    ['a split', 'One two. *Three* four.', 'two. Three', 'two.|Three', 'One two.|*Three* four.'],
    ['a merge', 'One two.|*Three* four.', 'two.|Three', 'two. Three', 'One two. *Three* four.'],
    ['a merge over a Note', `One two.|${NOTE}|Three four.`, 'two.|Three', 'two. Three', `One two. Three four.|${NOTE}`],
    ['italics, but no bold', 'a b c', 'a b c', 'a *x* **y**|*z* c', 'a *x* y|*z* c'],
    ['words in italics, with an upright dash', 'So: *No*—*never*.', 'No—never', 'Never', 'So: *Never*.'],
    ['italics alone', 'a b c', 'b c', 'b *c*', 'a b *c*'],
    ['a scene break is centred, and no italics', 'A\n\tB', 'B', 'B|* * *|C', 'A\n\tB\n:c: * * *\n\tC', 'classic'],
    [
      'the page’s own asterisks',
      'D\\*mn this d\\*mn sea',
      'D*mn this d*mn sea',
      'D*mn that d*mn sea',
      'D\\*mn that d\\*mn sea',
    ],
    [
      'a heading and the paragraph below, of which it takes a word',
      '# Ledger|Marta kept the ledger in a tin. Nobody had asked.',
      'Ledger|Marta kept the ledger in a tin. Nobody had asked.',
      'The Tin|Nobody had asked.',
      '# The Tin|Nobody had asked.',
    ],
    ['a heading quoted with its marker', '## Old', '## Old', '## New', '## New'],
    ['a word beside a field', 'In {{title}} we sail', 'In @ we sail', 'In @ we row', 'In {{title}} we row'],
    [
      'rewritten verse keeps its lines',
      'a b c d\\\ne f g h',
      'a b c d@e f g h',
      's t u v@w x y z',
      's t u v\\\nw x y z',
    ],
    ['a new line break is a space', 'a b', 'a b', 'a b@c', 'a b c'],
    ['a sentence that the author has parted from the next', 'The cat sat.|C d.', 'The cat sat. C d.', 'C d.', 'C d.'],
    ['a sentence, which leaves no second space', 'A b. C d. E f.', 'C d.', '', 'A b. E f.'],
    ['the last sentence', 'A b. C d.', 'C d.', '', 'A b.'],
    ['a paragraph that the author has joined to the next', '# A|Bo. C.', 'A|Bo.', 'A', '# A|C.'],
    ['a word behind a dash, behind which she has written, too', 'No —so', 'No —', 'No —why', 'No —why so'],
    [
      'a cut scene break below a line that she has corrected',
      'The cat sat so.|◇|B',
      'The cat sat.|◇',
      'The cat sat.',
      'The cat sat so.|B',
    ],
    [
      'a word in a paragraph from which she has cut the longer sentence',
      'The cat sat on the mat.',
      'The cat sat on the mat. Nobody saw it there until the lamp was lit.',
      'The dog sat on the mat. Nobody saw it there until the lamp was lit.',
      'The dog sat on the mat.',
    ],
    [
      'a split inside a word that she has written on behind',
      'A seaside. B.',
      'A seaside.',
      'A sea|side.',
      'A sea|side. B.',
    ],
  ])('%s', (_, page, find, replace, expected, format) => {
    // Find and replacement are quotations in plain text with a few emphasis signs, so the markup
    // of the expected page has to come from the page itself.
    const edits = [edit(find, replace)]
    const { doc } = acceptInDoc(parse(page, format), edits)
    // `check` throws if a node has content that the schema forbids, for instance a list item that
    // a cut has left without a paragraph. The text alone would not always show that.
    doc.check()
    expect(saved(doc, format)).toBe(expected)
    // The edit may be applied to a page that already has it, so it must recognize its own result.
    // Otherwise “A|B” for “A” would add a second “B” here.
    expect(acceptInDoc(doc, edits).applied).toEqual([])
  })

  // Two edits make a move: one cuts “One two.” and the other brings it behind or before a
  // paragraph. The rows show where it lands when source or goal is in a list, quotation or table,
  // and that a quotation, a heading or code keeps its kind. Behind “> A” it stands outside the
  // quotation, as it came from outside.
  test.each<[string, string, string, string, BookFormat?]>([
    ['behind it', '- A|One two.|C', 'A|X|…|One two.|Z', '- A\n- X|…|One two.|Z|C'],
    ['behind an inner one', '- A\n  - B|C|One two.', 'B|One two.', '- A\n  - B|One two.|C'],
    ['into it', '- A\n- B|One two.', 'A|One two.', '- A\n- One two.\n- B'],
    ['from another', '- A|C|- One two.\n- D', 'A|One two.', '- A\n- One two.|C|- D'],
    ['behind a classic one', '1. A\nC\nOne two.', 'A|One two.', '1. A\nOne two.\nC', 'classic'],
    ['behind a quotation', '> A|C|One two.', 'A|One two.', '> A|One two.|C'],
    ['behind a quotation, as a list', '> A|C|- One two.', 'A|One two.', '> A|- One two.|C'],
    ['behind a table', '<table><tr><th>A</th></tr></table>|C|One two.', 'A|One two.', '| A |\n| --- ||One two.|C'],
    ['as a quotation', 'A|C|> One two.\n>\n> D', 'A|One two.', 'A|> One two.|C|> D'],
    ['as code', 'A|C|```\nOne two.\n```', 'A|One two.', 'A|```\nOne two.\n```|C'],
    ['as a heading', 'A|C|## One two.', 'A|One two.', 'A|## One two.|C'],
  ])('a paragraph is moved into a list or past it, or as what it was: %s', (_, page, replace, expected, format) => {
    // The anchor is the first letter of the replacement, a paragraph of one letter. In “B|One
    // two.” the edit quotes “B” and puts the moved paragraph behind it.
    const find = replace[0] ?? ''
    const { doc } = acceptInDoc(parse(page, format), [edit('One two.', ''), edit(find, replace)])
    doc.check()
    expect(saved(doc, format)).toBe(expected)
  })

  // A change of style quotes words and replaces them by the same ones, so only the kind of block
  // changes. A heading made from “**A**” loses the bold, and “> # A” as body text leaves both the
  // quotation and the heading.
  test.each([
    ['heading', '**A**', '## A'],
    ['quote', 'A', '> A'],
    ['body', '> # A', 'A'],
    ['centered', 'A', CENTRED.replace('~', 'A')],
    ['epigraph', '# A', expect.stringContaining('epigraph')],
  ])('the style %s', (style, page, expected) => {
    const edits = [edit('A', 'A', { style })]
    const { doc } = acceptInDoc(parse(page), edits)
    expect(saved(doc)).toEqual(expected)
    // Since its words are the same before and after, a repeated style can only be recognized by
    // the look of the paragraph. It then counts as accepted though nothing was applied.
    expect(acceptInDoc(doc, edits)).toMatchObject({ applied: [], statuses: { A: 'accepted' } })
  })

  test('on a closed page, twins and overlaps do not garble it, and repeated words are not forced', () => {
    // The edits are applied one after another. “big cat” stands once although two edits ask for
    // it, and “cat lay” still fits behind the new “big”. “B” is found only because the edit before
    // has just turned “A” into it, so the last paragraph ends as “C”.
    const { doc, statuses } = acceptInDoc(parse('The cat sat down.|No.|No.|A'), [
      edit('cat', 'big cat'),
      edit('cat', 'big cat', { id: 'twin' }),
      edit('cat sat', 'cat lay'),
      edit('No.', 'Yes.'),
      edit('No.', 'Maybe.', { id: 'second' }),
      edit('A', 'B'),
      edit('B', 'C'),
    ])
    expect(saved(doc)).toBe('The big cat lay down.|No.|No.|C')
    // “No.” stands twice and neither edit says which is meant, so both are reported as ambiguous
    // and both paragraphs stay. The twin counts as accepted, because its result is already there.
    expect(statuses).toMatchObject({ twin: 'accepted', 'No.': 'ambiguous', second: 'ambiguous' })
  })

  test.each([
    ['A|B|C|D', 'A'],
    ['A|- B\n- C\n- D', 'A'],
    ['A|> B|> C|> D|E', 'A|E'],
  ])('a paragraph is cut, and those on both sides of it, between which the author has put it: %s', (page, left) => {
    // The quotation has “B” and “D” side by side, but “C” now stands between them. `rebased` holds
    // the passage as it is on the page, and what is to remain of it: “C”, which the other edit
    // cuts.
    const around = edit('B|D', '', { rebased: { find: expand('B|C|D'), replace: 'C' } })
    expect(saved(acceptInDoc(parse(page), [edit('C', ''), around]).doc)).toBe(left)
  })

  test('a scene break that the author has cut already is not cut where the editor brings another', () => {
    // The last edit would cut a scene break that is not on the page. The first two bring one each,
    // and the cut must not take either of these for the one it was meant for, so both stay.
    const edits = [edit('A', 'A|◇'), edit('B', 'B|◇'), edit('◇', '')]
    expect(saved(acceptInDoc(parse('A|B|C'), edits).doc)).toBe(
      `A|${CENTRED.replace('~', '◇')}|B|${CENTRED.replace('~', '◇')}|C`,
    )
  })

  test('what stands on a new page is cut, whatever becomes of an addition that has a word of it', () => {
    // “C” is nowhere on the page, so this addition has no place. It shares the word “harbour” with
    // the paragraph that is cut, which by itself must not tie the two together.
    const addition = edit('C', 'C|The harbour froze.')
    const cut = edit('Nell saw the harbour.', '', { standsOn: 'New' })
    expect(saved(acceptInDoc(parse('Nell saw the harbour.|B'), [cut, addition]).doc)).toBe('B')
    // Here the cut names the addition as the place where its words go. As that cannot be placed,
    // cutting would lose them, so neither is applied.
    const moved = { ...cut, movesTo: [addition.id] }
    expect(acceptInDoc(parse('Nell saw the harbour.|B'), [moved, addition]).applied).toEqual([])
  })

  test('two paragraphs that an editor moves stay where they are if the author has joined them', () => {
    const [ann, ben] = ['Ann counted all the boats in the harbour.', 'Ben mended his nets by the wall.']
    // One cut quotes the first paragraph by itself, the other the second with the one below. On
    // the page the two are one paragraph, and the addition would bring them as two. Nothing is
    // changed rather than half of the move.
    const cuts = [edit(ann, ''), edit(`${ben}|A bell rang.`, 'A bell rang.')]
    const addition = edit('It rained.', `${ann}|${ben}|It rained.`)
    const page = `${ann} ${ben}|A bell rang.|It rained.`
    expect(saved(acceptInDoc(parse(page), [...cuts, addition]).doc)).toBe(page)
  })

  test('a Note that quotes the words neither hides them nor is changed in their place', () => {
    // The words stand on the page and in a Note. The first pass must change the paragraph without
    // calling the quotation ambiguous, and the second, when only the Note has them, must leave
    // that alone.
    const edits = [edit('Why?', 'How?')]
    const { doc } = acceptInDoc(parse(`Why?|${NOTE}`), edits)
    expect(saved(acceptInDoc(doc, edits).doc)).toBe(`How?|${NOTE}`)
  })

  test('in bold: added words go in at once, and a cut still waits', () => {
    const { editor, text } = pageWith('The cat sat.|It purred loudly.')
    // The function in the third place asks for bold. “old cat” only adds a word, so it goes in at
    // once and is marked by its weight. A cut has no words that could be bold, so it stays a
    // suggestion and the text keeps “loudly”.
    const statuses = placeOnOpenPage(editor, [edit('cat', 'old cat'), edit('purred loudly', 'purred')], () => true)
    expect(statuses).toEqual({ cat: 'accepted', 'purred loudly': 'placed' })
    expect(text()).toBe('The **old** cat sat.|It purred loudly.')
  })
})

describe('on the open page', () => {
  test('a stranger’s words, name and colour are drawn as text, and the buttons decide', () => {
    // The name has markup and a part in brackets. The label shows only the short name, with its
    // angle brackets as plain characters.
    const by = '<b>Ed</b> (through an app)'
    const { editor, shown, outcomes, text } = pageWith(
      'The cat sat.|It purred.',
      edit('cat', '<img src=x>', { by, color: 'red; display: none', reason: 'Why not' }),
      edit('purred', 'slept'),
    )
    expect([shown('.sugg-del'), shown('.sugg-ins'), shown('.sugg-by')]).toEqual([
      ['cat', 'purred'],
      ['<img src=x>', 'slept'],
      ['<b>Ed</b>'],
    ])
    // The colour has a second declaration behind a semicolon. It must not get into a `style`
    // attribute at all, and with no other suggestion coloured, none may be on the page.
    expect(editor.view.dom.querySelector('[style]')).toBeNull()
    // The buttons answer to `mousedown`, not to `click`, so that is the event to send.
    const press = (selector: string) =>
      editor.view.dom.querySelector(selector)?.dispatchEvent(new MouseEvent('mousedown'))
    // While the page cannot be edited, the button must do nothing: the first outcome below is a
    // rejection, not this acceptance. Its title also shows how the reason is put behind the verb.
    editor.setEditable(false)
    press('[title="Accept: Why not"]')
    editor.setEditable(true)
    // Each press takes the first button of its kind. The first rejects “cat”, which removes its
    // buttons, so the first one to accept is then that of “purred”.
    press('.sugg-reject')
    press('.sugg-accept')
    expect([outcomes, text(), shown('[data-sugg]')]).toEqual([
      ['cat rejected', 'purred accepted'],
      'The cat sat.|It slept.',
      [],
    ])
  })

  // The numbers are positions in “The cat sat.”, where “cat” goes from 5 to 8. Writing at 1 or at
  // 8 only touches the surroundings, an “x” at 6 makes “cxat” and ends the change, and “dog” typed
  // over it counts as accepting.
  test.each<[string, number, number, string, string[]]>([
    ['before its words', 1, 1, 'x', []],
    ['right after its words', 8, 8, ' x', []],
    ['inside its words', 6, 6, 'x', ['cat gone']],
    ['the suggested words over its own', 5, 8, 'dog', ['cat accepted']],
  ])('typing %s', (_, from, to, typed, expected) => {
    const { editor, outcomes, shown } = pageWith('The cat sat.', edit('cat', 'dog'))
    editor.view.dispatch(editor.state.tr.insertText(typed, from, to))
    pauseWriting(editor)
    // The deletion mark must be there exactly as long as there is something to decide. After the
    // undo below it is back in all four cases.
    expect([outcomes, shown('.sugg-del')]).toEqual([expected, expected.length > 0 ? [] : ['cat']])
    editor.commands.undo()
    expect(shown('.sugg-del')).toEqual(['cat'])
  })

  test.each([
    ['a word', edit('B', 'X')],
    ['a cut', edit('B', '')],
    ['an added paragraph', edit('B', 'B|X')],
    ['a style', edit('B', 'B', { style: 'quote' })],
    ['italics', edit('B', '*B*')],
  ])('undo brings back %s, and redo accepts it again', (_, suggested) => {
    const { editor, outcomes } = pageWith('A|B|C', suggested)
    acceptSuggestions(editor)
    // Typing after the acceptance gives the history a later step. The first undo must take back
    // only that, with no outcome, and the second the acceptance itself.
    editor.commands.insertContentAt(1, 'typed ')
    editor.commands.undo()
    expect(outcomes).toEqual(['B accepted'])
    editor.commands.undo()
    // In “A|B|C” the second paragraph opens at 3, so its letter goes from 4 to 5. The suggestion
    // must be back at exactly that range, whatever kind it is.
    expect(suggestionItems(editor.state)).toMatchObject([{ from: 4, to: 5 }])
    editor.commands.redo()
    // Undo and redo report news of their own, so whoever listens can keep the decision in step
    // with the text. Nothing is left to decide at the end.
    expect([outcomes, suggestionItems(editor.state)]).toEqual([['B accepted', 'B placed', 'B accepted'], []])
  })

  const [CAT, DOG] = ['The cat sat down slowly.', 'The dog sat down slowly.']

  test('words that a change leaves as they are can be edited beside it', () => {
    const { editor, outcomes, text } = pageWith(`${CAT}|B`, edit(CAT, `${DOG}|A`))
    // Positions 9 to 12 hold “sat”, which both the page and the replacement have. The suggestion
    // quotes the whole paragraph, but only “cat” and the new paragraph are really its changes, so
    // this word is free.
    editor.view.dispatch(editor.state.tr.insertText('lay', 9, 12))
    // Each letter goes to the end of the first paragraph, which is one position before its
    // closing. The new paragraph has to come behind these words, not between them and the rest.
    for (const letter of ' More.')
      editor.view.dispatch(editor.state.tr.insertText(letter, editor.state.doc.child(0).nodeSize - 1))
    expect(outcomes).toEqual([])
    acceptSuggestions(editor)
    expect(text()).toBe('The dog lay down slowly. More.|A|B')
    editor.commands.undo()
    // Undo takes back the acceptance alone. What the author has written since the suggestion was
    // placed stays, and the suggestion waits again.
    expect([text(), suggestionItems(editor.state).length]).toEqual(['The cat lay down slowly. More.|B', 1])
  })

  test.each([
    [
      'behind it',
      'The cat sat.|B',
      edit('The cat sat.', 'The dog sat.'),
      'The cat sat. Hers.|Own.|B',
      'The dog sat.|B',
    ],
    [
      'among its paragraphs',
      'One cat.|Two cats.',
      edit('One cat.|Two cats.', 'One dog.|Two dogs.'),
      'One cat.|Own.|Two cats.',
      'One dog.|Two dogs.',
    ],
  ])(
    'a paragraph of the author’s own that comes and goes %s leaves it on the page',
    (_, page, suggested, hers, accepted) => {
      const { editor, outcomes, text } = pageWith(page, suggested)
      // The author's own paragraph comes in and goes out again by rewriting the whole page. The
      // suggestion has to survive both, with no outcome in between, and then apply as if nothing
      // had happened.
      rewritePage(editor, parsePageText(expand(hers), 'markdown', editor.schema))
      rewritePage(editor, parsePageText(expand(page), 'markdown', editor.schema))
      expect([text(), outcomes]).toEqual([page, []])
      acceptSuggestions(editor)
      expect(text()).toBe(accepted)
    },
  )

  test.each([
    ['at once', undefined],
    ['the italics first', 'italics'],
    ['the word first', 'word'],
  ])('italics within the passage of another change stand beside it, accepted %s', (_, first) => {
    const page = 'The old Swan sank in the dark.'
    // The other change is tried behind the italic word, before it, and as a cut that ends right
    // where the italics begin. Italics are a change of their own range, so the two share a passage
    // without clashing.
    for (const [was, now] of [
      ['dark', 'night'],
      ['old', 'tired'],
      ['old ', ''],
    ] as const) {
      const word = edit(page, page.replace(was, now), { id: 'word' })
      const { editor, text } = pageWith(page, word, edit('Swan', '*Swan*', { id: 'italics' }))
      expect(suggestionItems(editor.state)).toHaveLength(2)
      // Once the first is accepted, the positions or the words around the other are no longer
      // those it was placed with. The result must be the same as for both at once.
      if (first) acceptSuggestions(editor, [first])
      acceptSuggestions(editor)
      expect(text()).toBe(page.replace(was, now).replace('Swan', '*Swan*'))
    }
  })

  test('new paragraphs still come, and in order, once the author has emptied the page', () => {
    const page = 'Nell waited.|Tom slept.'
    const { editor, text } = pageWith(
      page,
      edit('Nell waited.', 'Nell waited.|It rained.', { id: 'a' }),
      edit('Tom slept.', 'Tom slept.|It snowed.', { id: 'b' }),
    )
    // Both quoted paragraphs are gone, so neither addition has the words left beside which it was
    // to stand. They still have to come, in the order of the page and not in the one in which they
    // happen to be inserted.
    editor.chain().selectAll().deleteSelection().run()
    acceptSuggestions(editor)
    expect(text()).toBe('It rained.|It snowed.')
  })

  test.each(['', '# Elm|', '- Elm|'])(
    'a paragraph that comes in the place of the last one of “%s” leaves no empty line there, whichever is decided first',
    (above) => {
      // If the cut comes first, the paragraph is the last of its page, list or section and may
      // leave an empty one. If the addition comes first, the cut has a neighbour. Both orders must
      // end with “It rained.” alone in that place.
      for (const order of [
        ['cut', 'new'],
        ['new', 'cut'],
      ]) {
        const added = edit('Nell waited.', 'It rained.|Nell waited.', { id: 'new' })
        const { editor, text } = pageWith(`${above}Nell waited.`, added, edit('Nell waited.', '', { id: 'cut' }))
        for (const id of order) acceptSuggestions(editor, [id])
        expect(text()).toBe(`${above}It rained.`)
      }
    },
  )

  test('two editors’ corrections of one paragraph both stand, and each is decided by itself', () => {
    // Both quote the whole paragraph, yet each changes one word only. The marks below are “dog”
    // and “quietly”, so the two do not overlap and can be accepted separately.
    const second = edit(CAT, 'The cat sat down quietly.', { id: 'second', by: 'Eve' })
    const { editor, outcomes, text, shown } = pageWith(CAT, edit(CAT, DOG, { by: 'Ed' }), second)
    expect(shown('.sugg-ins')).toEqual(['dog', 'quietly'])
    acceptSuggestions(editor, ['second'])
    // The remaining suggestion still shows its word, although the paragraph it quotes no longer
    // stands like that on the page.
    expect([text(), outcomes, shown('.sugg-ins')]).toEqual(['The cat sat down quietly.', ['second accepted'], ['dog']])
    // As after a restart.
    replaceEditorText(editor, text(), 'markdown')
    // Placed anew, the edit has only its old quotation, which ends in “slowly”. It must find the
    // paragraph with “quietly” in it and change just the one word there.
    placeOnOpenPage(editor, [edit(CAT, DOG)])
    acceptSuggestions(editor)
    expect(text()).toBe('The dog sat down quietly.')
  })

  const [LAMPS, BOOTS] = ['No one had cared to light the lamps.', 'Her brother came without his boots.']
  // One editor's edits move a paragraph, the other's adds a sentence to it. The sentence has to
  // travel along, also where the cut was saved with the words as they stood on the page, or where
  // two paragraphs change places.
  test.each<[string, string, SuggestedEdit[], string]>([
    [
      'moves, among words that were saved',
      `A.|${LAMPS}|${BOOTS}`,
      [edit(`A.|${LAMPS}`, 'A.', { rebased: { find: LAMPS, replace: '' } }), edit(BOOTS, `${BOOTS}|${LAMPS}`)],
      `A.|${BOOTS}|${LAMPS}`,
    ],
    [
      'exchanges for another',
      `A.|${BOOTS}|B.|${LAMPS}`,
      [edit(`A.|${BOOTS}`, `A.|${LAMPS}`), edit(`B.|${LAMPS}`, `B.|${BOOTS}`)],
      `A.|${LAMPS}|B.|${BOOTS}`,
    ],
  ])('what one editor adds to a paragraph goes along with it where another %s', (_, page, moves, moved) => {
    const both = `${LAMPS} Nell slept.`
    // The moves are marked as whole suggestions by “Ed”, the addition comes from “Eve”. Different
    // names matter, as clashes between a moved paragraph and another change are judged by who made
    // them.
    const edits = [
      ...moves.map((move) => ({ ...move, by: 'Ed', isWhole: true as const })),
      edit(LAMPS, both, { by: 'Eve' }),
    ]
    // The addition may be applied before the paragraph moves or after it. The expected page is
    // that of the move alone, with the longer paragraph in place of the shorter.
    for (const ordered of [edits, edits.toReversed()])
      expect(saved(acceptInDoc(parse(page), ordered).doc)).toBe(moved.replace(LAMPS, both))
  })

  test.each([
    ['A long sad song began.', 'A long and sad song began.', 'A long and sad song began.'],
    ['It was a bleak empty town.', 'It was a bleak, empty town.', 'It was a bleak, empty town.'],
    ['A long sad song began.', 'A long and sad song began.', 'A sad song began.'],
    ['It was a bleak empty town.', 'It was a bleak, empty town.', 'It was a bleak town.'],
  ])(
    'of “%s”, one editor makes “%s” and another “%s”, and one of these stands once both are accepted',
    (page, added, cut) => {
      const edits = [edit(page, added, { id: 'added', by: 'Ed' }), edit(page, cut, { id: 'cut', by: 'Eve' })]
      // The two changes meet at the same gap or word, so they cannot both be made. Either result
      // is fine, in either order. A blend such as “A and song began.” is not.
      for (const ordered of [edits, edits.toReversed()])
        expect([added, cut]).toContain(saved(acceptInDoc(parse(page), ordered).doc))
    },
  )

  test.each([
    ['It rained.', 'It rained. Ann ran.|New.', 'It rained. Ann ran.✓✕¶New.✓✕', 'It rained.|New.'],
    [
      'It rained. Ann ran. So?',
      'It rained. Ann ran.|New.',
      'It rained. Ann ran. So?✓✕¶New.✓✕',
      'It rained. Ann ran. So?|New.',
    ],
    [
      'So? It rained. Ann ran.',
      'New.|It rained. Ann ran.',
      'New.✓✕¶So?✓✕ It rained. Ann ran.',
      'New.|So? It rained. Ann ran.',
    ],
  ])('“%s” and the new paragraph of “%s” can be accepted at once or one by one', (corrected, added, marks, both) => {
    // One suggestion corrects the line by adding a sentence before or behind it, the other adds a
    // paragraph on the same side. Both insert at the same position, so their order there has to be
    // settled by what they are.
    const line = 'It rained. Ann ran.'
    const edits = [edit(line, corrected, { id: 'corrected' }), edit(line, added, { id: 'added' })]
    for (const ordered of [edits, edits.toReversed()])
      for (const first of [undefined, 'corrected', 'added']) {
        const { editor, text } = pageWith(line, ...ordered)
        // The marks must look the same whichever of the two was placed first. The correction has
        // its own buttons, and the new paragraph stands apart from it with another pair.
        expect(editor.view.dom.textContent).toBe(marks)
        // Nothing first means both in one step. With three choices and two orders, each row is
        // tried on six fresh pages.
        if (first) acceptSuggestions(editor, [first])
        acceptSuggestions(editor)
        expect(text()).toBe(both)
      }
  })

  // A paragraph gets a break and a short new sentence on one side of it, and independently a word
  // is changed. Some rows have Japanese text, where sentences follow each other without a space to
  // go by.
  test.each([
    ['He slept. Rain fell. It was late.', 'He slept.|Why? Rain fell. It was late.', 'late', 'dark'],
    ['He slept. Rain fell. It was late.', 'He slept. Why?|Rain fell. It was late.', 'late', 'dark'],
    ['Alas! when he slept, it was late.', 'Alas!|Why? when he slept, it was late.', 'late', 'dark'],
    ['彼は寝た。雨だ。夜は長い。', '彼は寝た。|何故。雨だ。夜は長い。', '長い', '短い'],
    ['彼は寝た。雨だ。夜は長い。', '彼は寝た。何故。|雨だ。夜は長い。', '長い', '短い'],
    ['He slept. Rain fell. It was late.', 'He slept. Why?|Rain fell. It was late.', 'Rain', 'Snow'],
    ['He slept. Rain fell. It was late.', 'He slept. Why?|Rain fell. It was late.', 'slept.', 'woke!'],
  ])('“%s” is parted as in “%s”, be “%s” made “%s” before or after, or by the author', (page, parted, was, now) => {
    const edits = [edit(page, page.replace(was, now), { id: 'word' }), edit(page, parted, { id: 'parted' })]
    for (const first of [undefined, 'word', 'parted', 'author']) {
      // When the author types the word herself, its suggestion is left out, and only the one that
      // parts the paragraph is on the page. It has to put up with the changed word.
      const { editor, text } = pageWith(page, ...edits.slice(first === 'author' ? 1 : 0))
      if (first === 'author') typeOver(editor, was, now)
      else if (first) acceptSuggestions(editor, [first])
      acceptSuggestions(editor)
      // The word stands after, at or before the break, depending on the row. In each case the page
      // must be the parted one with that word in it.
      expect(text()).toBe(parted.replace(was, now))
    }
  })

  test.each([
    [['Salt on rope', ', salt on hand', ', salt on bread.']],
    [['Salt on rope, ', 'salt on hand, ', 'salt on bread.']],
    [['The servant looked up', ' and went.']],
  ])('the last piece of %j can still be cut once the others are', (pieces) => {
    for (const ordered of [pieces, pieces.toReversed()]) {
      // The pieces make up the whole first paragraph, and each is a cut of its own. Several begin
      // or end with a comma and a space, and what they quote changes as their neighbours go.
      const { editor, text } = pageWith(`${pieces.join('')}|So?`, ...pieces.map((piece) => edit(piece, '')))
      // Accepted one at a time from either end. The last piece must still be found, and with it
      // the paragraph has to go, leaving no empty line above “So?”.
      for (const piece of ordered) acceptSuggestions(editor, [piece])
      expect(text()).toBe('So?')
    }
  })

  test('two lines that go are both marked, and go at once or one by one, though the cut of one quotes the other', () => {
    // The first cut takes out the second line but quotes the first one as well, which the other
    // cut removes. Sharing quoted words must not count as changing the same words, so both are
    // offered.
    const cuts = [edit('So?|“Yes.”', 'So?'), edit('So?', '')]
    for (const ordered of [cuts, cuts.toReversed()])
      for (const first of [undefined, ...cuts]) {
        const { editor, text } = pageWith('So?|“Yes.”|No.', ...ordered)
        expect(suggestionItems(editor.state)).toHaveLength(2)
        if (first) acceptSuggestions(editor, [first.id])
        acceptSuggestions(editor)
        // If “So?” goes first, the cut of the second line has lost the paragraph before it in its
        // quotation, and still must work.
        expect(text()).toBe('No.')
      }
  })

  // New paragraphs are drawn as blocks of their own between the real ones, so each row lists the
  // text of the page's direct children. The paragraph sign stands where a break will come, and the
  // buttons behind the last words that are new.
  test.each([
    ['It rained.', 'It rained.|New.|Newer.', ['It rained.¶', 'New.¶', 'Newer.✓✕']],
    ['It rained.', 'New.|Newer.|It rained.', ['New.¶', 'Newer.✓✕¶', 'It rained.']],
    // What follows belongs to the second paragraph.
    ['It rained. Ann ran.', 'It rained.|New. Ann ran.', ['It rained.¶New.✓✕ Ann ran.']],
  ])('the new paragraphs that make “%s” “%s” stand among the others, with their buttons', (page, replace, shown) => {
    const { editor } = pageWith(page, edit(page, replace))
    // In the third row the second new line is followed by words of the old paragraph. Drawing it
    // as a separate block would tear these off, so all of it stays within one child.
    expect([...editor.view.dom.children].map(({ textContent }) => textContent)).toEqual(shown)
  })

  test('on a classic page they are indented as the one beside them', () => {
    const editor = editorWith('', 'classic')
    replaceEditorText(editor, '\tIt rained. Ann ran.', 'classic')
    placeOnOpenPage(editor, [edit('It rained. Ann ran.', 'It rained.|Ann ran.|New.')])
    // The drawn indents are empty elements, unlike a tab that was typed and has text in it. One
    // stands inside the paragraph that is parted, the other in the new block below, and each must
    // come right before its words.
    const [parted, added] = [...editor.view.dom.querySelectorAll('.typed-tab:empty')]
    expect([parted?.nextSibling?.textContent, added?.nextSibling?.textContent]).toEqual(['Ann ran.', 'New.'])
  })

  // One suggestion changes words in two paragraphs, so a pair of buttons stands behind the last
  // change in each. In the second row the break goes as well as a word on either side of it.
  test.each([
    [
      'A dog sat.|It slept now.',
      'The cat sat down.|It purred now.',
      ['The catA dog sat down✓✕.', 'It purredslept✓✕ now.'],
    ],
    [
      'The girl lay by the fire. Her cat had a mind of rare mould.',
      'The girl sat by the fire.|Her cat had a mind of unusual mould.',
      ['The girl satlay✓✕ by the fire.¶', ' Her cat had a mind of unusualrare✓✕ mould.'],
    ],
  ])('a correction that goes over two paragraphs has its buttons in both: “%s”', (replace, page, shown) => {
    const { editor, text } = pageWith(page, edit(page, replace))
    expect([...editor.view.dom.children].map(({ textContent }) => textContent)).toEqual(shown)
    // Just the first pair is used. Both pairs belong to the same suggestion, so the paragraph
    // below changes as well.
    editor.view.dom.querySelector('.sugg-accept')?.dispatchEvent(new MouseEvent('mousedown'))
    expect(text()).toBe(replace)
  })

  test.each(['A cat sat.', '◇ ◇ ◇'])('both ends of a move of “%s” are one decision', (line) => {
    // A cut and an addition with the same line are recognized as a move. This also has to work for
    // a line without any letters, such as a scene break.
    const move = [edit(line, ''), edit('B', `B|${line}`)]
    const { editor, outcomes, text } = pageWith(`${line}|B|C`, ...move)
    // Only the addition is named, yet both ends are reported. Otherwise the line would for a
    // moment, or for good, stand on the page twice.
    acceptSuggestions(editor, ['B'])
    expect([text(), outcomes]).toEqual([`B|${line}|C`, [`${line} accepted`, 'B accepted']])
    editor.commands.undo()
    expect(suggestionItems(editor.state)).toHaveLength(2)
    // The undo has brought both ends back. Now the author writes over the line that was to move,
    // so the cut has nothing to take and the addition must not bring the old line either.
    editor.view.dispatch(editor.state.tr.insertText('Rain fell.', 1, 1 + line.length))
    pauseWriting(editor)
    expect([suggestionItems(editor.state), outcomes.slice(-2)]).toEqual([[], [`${line} gone`, 'B gone']])
    // Placing the same edits again must not revive half of the move. The anchor “B” is on the
    // page, but the line that was to come there is not.
    expect(placeOnOpenPage(editor, move)).toEqual({ [line]: 'not_found', B: 'not_found' })
  })

  test('two paragraphs that the author joins are moved as one', () => {
    const [was, page] = ['A cat sat.|A dog ran.', 'A cat sat. A dog ran.|B|C']
    const move = [edit(was, ''), edit('B', `B|${was}`)]
    // The suggestions know two paragraphs and the page has one. It moves as it stands, joined, and
    // the break that the author removed does not come back.
    expect(saved(acceptInDoc(parse(page), move).doc)).toBe('B|A cat sat. A dog ran.|C')
    // When the words go to another page, this one only has to lose them, whether they are one
    // paragraph or two.
    const toOtherPage = edit(was, '', { movesTo: ['There'] })
    expect(saved(acceptInDoc(parse(page), [toOtherPage]).doc)).toBe('B|C')
    // The cut may be one suggestion over both paragraphs or one for each. Either way the addition
    // brings both.
    for (const cuts of [[edit(was, '')], [edit('A cat sat.', ''), edit('A dog ran.', '')]]) {
      const { editor, text } = pageWith(`${was}|B|C`, ...cuts, edit('B', `B|${was}`))
      // The boundary between the paragraphs is at 12: ten letters, the opening and the closing.
      // After joining there, the space goes in at 11, where the first one ended.
      editor.view.dispatch(editor.state.tr.join(12).insertText(' ', 11))
      pauseWriting(editor)
      // The three values are read in this order: the page before, whether anything was accepted,
      // and the page after. A break between the two sentences is allowed in the result, so it is
      // replaced by a space first.
      expect([text(), acceptSuggestions(editor), text().replace('sat.|', 'sat. ')]).toEqual([
        page,
        true,
        'B|A cat sat. A dog ran.|C',
      ])
    }
  })

  const SCENE = 'Nell saw the harbour. It rained.'
  // The scene has 32 characters and its second sentence begins at 22, so these are the offsets of
  // its end and of the gap before “It”.
  const [END, MIDDLE] = [SCENE.length, SCENE.indexOf('It')]

  // A paragraph is cut because it has gone to a new page. If the author writes a sentence in it,
  // it stays whole. If she starts a paragraph of her own beside it, the old one still goes and
  // hers stays, and typing that she takes back changes nothing.
  test.each([
    ['a sentence behind it', END, ' Ann ran.', `${SCENE} Ann ran.|`],
    ['one before it', 0, 'Ann ran. ', `Ann ran. ${SCENE}|`],
    ['one between its own', MIDDLE, 'Ann ran. ', 'Nell saw the harbour. Ann ran. It rained.|'],
    ['a paragraph behind it', END, '|Ann ran.', 'Ann ran.|'],
    ['a paragraph before it', 0, 'Ann ran.|', 'Ann ran.|'],
    ['what she takes back at once', END, ' An<<<', ''],
    ['a paragraph break', MIDDLE, '|', ''],
  ])('a paragraph that stands on a new page stays whole where the author writes in it: %s', (_, place, typed, left) => {
    const { editor, text } = pageWith(`A|${SCENE}|C`, edit(SCENE, '', { standsOn: 'New' }))
    // Behind “A” and the ends of two paragraphs.
    editor.commands.setTextSelection(4 + place)
    // Each sign is a separate transaction at the cursor, which moves along. `|` splits the
    // paragraph there and `<` deletes the character before, like the two keys; anything else is
    // typed.
    for (const key of typed) {
      const { tr, selection } = editor.state
      const { from } = selection
      const write = { '|': () => tr.split(from), '<': () => tr.delete(from - 1, from) }[key]
      editor.view.dispatch(write?.() ?? tr.insertText(key))
    }
    pauseWriting(editor)
    acceptSuggestions(editor)
    // What is left ends with its own `|`, or is empty if the whole paragraph goes. “C” below must
    // stay a paragraph by itself.
    expect(text()).toBe(`A|${left}C`)
  })

  test('an added sentence and its buttons stay in sight, and in their place, when the author parts or joins paragraphs there', () => {
    const { editor, shown } = pageWith('It rained.|Ann ran.|B', edit('It rained.', 'It rained. Nobody came.'))
    const { view } = editor
    // Counts the marked elements in each paragraph, so it shows not only that the suggestion is
    // drawn but also where.
    const marks = () => [...view.dom.children].map((node) => node.querySelectorAll('[data-sugg]').length)
    const [before] = marks()
    // Position 11 is the end of “It rained.”, so Enter there leaves an empty paragraph below. The
    // marks must stay with the sentence and not slip into the new line, hence the three zeros.
    view.dispatch(view.state.tr.split(11))
    expect(marks()).toEqual([before, 0, 0, 0])
    // From the empty paragraph at 13 to the end of “Ann ran.” at 23, which leaves one empty
    // paragraph. The next deletion, from 11 to 13, joins that to the first, so two paragraphs are
    // left.
    view.dispatch(view.state.tr.delete(13, 23))
    view.dispatch(view.state.tr.delete(11, 13))
    expect([marks(), shown('[data-sugg]').join()]).toEqual([[before, 0], expect.stringContaining('Nobody came.')])
  })

  const HERON = 'A heron came at dawn.'
  // The cut quotes the paragraph above, and the addition has a new paragraph before the moved one.
  // So neither edit consists of the moved words alone.
  const MOVE = [edit(`It rained.|${HERON}`, 'It rained.'), edit('B', `B|New.|${HERON}`)]

  // The joined words say which breaks the author removes: the heron's for joining it to the
  // paragraph above, “Ann” for joining the next one to it. Only the heron may leave, and the
  // sentence that shared its paragraph must stay behind with its neighbours intact.
  test.each<[string, SuggestedEdit[], string[], string, string]>([
    ['to the one before', MOVE, [HERON], 'dawn', 'It rained.|Ann ran.|B|New.|A heron came at dawn.'],
    ['the next one', MOVE, ['Ann'], 'dawn', 'It rained.|Ann ran.|B|New.|A heron came at dawn.'],
    ['both', MOVE, [HERON, 'Ann'], 'dawn', 'It rained. Ann ran.|B|New.|A heron came at dawn.'],
    ['one, and corrects it', MOVE, [HERON], 'noon', 'It rained.|Ann ran.|B|New.|A heron came at noon.'],
    [
      'one that he corrects',
      [edit(`It rained.|${HERON}`, 'It poured.'), edit('B', `B|New.|${HERON}`)],
      [HERON],
      'noon',
      'It poured.|Ann ran.|B|New.|A heron came at noon.',
    ],
    [
      'the one past which it goes',
      [edit(`${HERON}|Ann ran.`, `Ann ran.|${HERON}`)],
      ['Ann'],
      'dawn',
      'It rained.|Ann ran.|A heron came at dawn.|B',
    ],
    [
      'that one to the next',
      [edit(`${HERON}|Ann ran.`, `Ann ran.|${HERON}`)],
      ['B'],
      'dawn',
      'It rained.|Ann ran.|A heron came at dawn.|B',
    ],
  ])(
    'a paragraph still moves, and what the author has joined to it stays, when she joins it: %s',
    (_, edits, joined, time, expected) => {
      const { editor, shown, text } = pageWith(`It rained.|${HERON}|Ann ran.|B`, ...edits)
      const { view } = editor
      const marks = shown('[data-sugg]')
      for (const words of joined) {
        // With two characters between the paragraphs, an index in this string runs in step with
        // the positions, since a closing and an opening also count two. One is added for the
        // opening of the first paragraph.
        const at = view.state.doc.textBetween(0, view.state.doc.content.size, '  ').indexOf(words) + 1
        // Deletes just the boundary before the words. The pause comes before the space is typed,
        // so the suggestion also has to hold where the sentences touch, as in “rained.A heron”.
        view.dispatch(view.state.tr.delete(at - 2, at))
        pauseWriting(editor)
        view.dispatch(view.state.tr.insertText(' ', at - 2))
      }
      if (time !== 'dawn') typeOver(editor, 'dawn', time)
      pauseWriting(editor)
      // The edits as they would be saved now, with the words of the page as it is. The second page
      // gets them with the same text, as if it were closed and opened again, and must come to the
      // same result.
      const rebased = rebasedEdits(editor.state)
      const anew = pageWith(text(), ...edits.map((one) => ({ ...one, rebased: rebased.get(one.id) })))
      for (const opened of [editor, anew.editor]) acceptSuggestions(opened)
      expect([text(), anew.text()]).toEqual([expected, expected])
      // The empty loop undoes step by step until the history is exhausted. The marks must then be
      // those of the very beginning.
      while (editor.commands.undo());
      expect(shown('[data-sugg]')).toEqual(marks)
    },
  )

  test('a paragraph that is to move stays once the author has made one sentence of it and the one before', () => {
    const { editor, text } = pageWith('It rained.|Ann ran.|B', edit('Ann ran.', ''), edit('B', 'B|Ann ran.'))
    // Positions 10 to 13 hold the full stop and the boundary of the paragraphs. With “ and ” in
    // their place there is a single sentence, whose second half can no longer be taken out as a
    // paragraph of its own.
    editor.view.dispatch(editor.state.tr.insertText(' and ', 10, 13))
    pauseWriting(editor)
    acceptSuggestions(editor)
    expect(text()).toBe('It rained and Ann ran.|B')
  })

  // The editor moves the line and in some rows corrects a word too. If the author's words and his
  // do not collide, both changes arrive. If she splits the paragraph, both parts go along, and in
  // each row the look of “pond” and the field behind it survive.
  test.each([
    ['corrects a word', '', '', 'dawn', 'noon', 'At noon a heron came to teh pond.'],
    ['corrects a word as he does', 'teh', 'the', 'teh', 'the', 'At dawn a heron came to the pond.'],
    ['writes beside his word', 'came', 'came down', 'to', 'again to', 'At dawn a heron came again to teh pond.'],
    ['begins it otherwise', 'dawn', 'noon', 'At', 'It rained. At', 'It rained. At noon a heron came to teh pond.'],
    ['parts it', 'dawn', 'noon', 'came', 'came.|It went', 'At noon a heron came.|It went to teh pond.'],
  ])('a paragraph that the editor moves comes as the author has it when she %s', (_, old, his, was, now, comes) => {
    const heron = 'At dawn a heron came to teh pond.'
    // Adds what a quotation in plain text does not have: italics and a field. The cut quotes the
    // field as an object sign, while the addition does not mention it at all.
    const withLook = (words: string) => words.replace('pond', '*pond*{{title}}')
    const move = [edit(`${heron.replace('pond', 'pond@')}|A`, 'A'), edit('B', `B|${heron.replace(old, his)}`)]
    const { editor, shown, text } = pageWith(`${withLook(heron)}|A|B|C`, ...move)
    const marks = shown('[data-sugg]')
    const [start, end] = now.split('|')
    typeOver(editor, was, start ?? '')
    const at = text().indexOf(start ?? '') + 1 + (start ?? '').length
    // For the row that splits: the break goes behind the words just typed, and the new paragraph's
    // text begins two positions later, after a closing and an opening.
    if (end) editor.view.dispatch(editor.state.tr.split(at).insertText(end, at + 2))
    pauseWriting(editor)
    const hers = text()
    const rebased = rebasedEdits(editor.state)
    // Both ends of the move are saved in their present form and placed on a page that starts out
    // with the author's words. It must not matter on which of the two the decision is made.
    const anew = pageWith(hers, ...move.map((edit) => ({ ...edit, rebased: rebased.get(edit.id) })))
    for (const opened of [editor, anew.editor]) acceptSuggestions(opened)
    const expected = `A|B|${withLook(comes)}|C`
    expect([text(), anew.text()]).toEqual([expected, expected])
    // The first undo takes back the acceptance and leaves her words. The second takes back her
    // typing, after which the marks are the original ones again.
    editor.commands.undo()
    expect(text()).toBe(hers)
    editor.commands.undo()
    expect(shown('[data-sugg]')).toEqual(marks)
  })

  test.each([
    ['Ann told the old lady of the heron.', 'lady, smiling,'],
    ['Ann told the old lady of the heron.', 'woman'],
  ])(
    'two paragraphs that the editor moves and corrects both go, the first in her words, when in “%s” the author makes “lady” “%s”',
    (was, now) => {
      // The editor's version of the first paragraph has “Mamma” in place of just those words among
      // which the author is going to write.
      const his = was.replace('the old lady', 'Mamma')
      const { editor, shown, text } = pageWith(
        `${was}|The snow hid the tracks.|B`,
        edit(was, ''),
        edit('The snow hid the tracks.', ''),
        edit('B', `B|${his}|The snow hid all tracks.`),
      )
      const marks = shown('[data-sugg]')
      typeOver(editor, 'lady', now)
      // While she writes in one paragraph, the other that moves along with it must keep its mark.
      expect(shown('[data-sugg]')).toContain('The snow hid the tracks.')
      pauseWriting(editor)
      acceptSuggestions(editor)
      // Her change and his meet in the same phrase, and hers wins, so that paragraph arrives
      // without his correction. The second one, which she has not touched, arrives corrected.
      expect(text()).toBe(`B|${was.replace('lady', now)}|The snow hid all tracks.`)
      while (editor.commands.undo());
      expect(shown('[data-sugg]')).toEqual(marks)
    },
  )

  // “Ann ran.” is quoted only to say where the other paragraph stands. Each row does something to
  // it: text before 9 is the line itself, and 0 to 10 the whole paragraph with its opening and
  // closing.
  test.each<[string, (tr: Transaction) => Transaction, string]>([
    ['writes a new one between', (tr) => tr.split(9).insertText('So.', 11), 'Ann ran.|So.|B|It rained on the hills.'],
    ['takes that out', (tr) => tr.delete(0, 10), 'B|It rained on the hills.'],
    ['rewrites that', (tr) => tr.insertText('So.', 1, 9), 'So.|B|It rained on the hills.'],
    [
      'moves that',
      (tr) => tr.insert(tr.doc.content.size, tr.doc.child(0)).delete(0, 10),
      'B|It rained on the hills.|Ann ran.',
    ],
  ])(
    'a paragraph quoted with the one before moves where the author %s, before or while it is offered',
    (_, change, now) => {
      const move = [edit('Ann ran.|It rained on the hills.', 'Ann ran.'), edit('B', 'B|It rained on the hills.')]
      const { editor, text } = pageWith('Ann ran.|It rained on the hills.|B', ...move)
      const own = change(editor.state.tr)
      // Her change is first taken as already made, on a closed page. The same transaction is then
      // dispatched with the suggestions in place, and both ways must end alike.
      const { doc } = acceptInDoc(own.doc, move)
      expect([saved(doc), acceptInDoc(doc, move).applied]).toEqual([now, []])
      editor.view.dispatch(own)
      acceptSuggestions(editor)
      expect(text()).toBe(now)
    },
  )

  test.each([0, 1, 2])('of paragraphs that move, those go that the author has not cut (%i)', (index) => {
    const lines = ['He ran to the harbour.', 'Snow fell on the hills.', 'The boats had all come in.']
    const [first, second, last] = lines
    // Three paragraphs go to one place. Two are cut by an edit that quotes “A” above them, the
    // third by one that quotes “B” below, and a single addition names all three. The last edit has
    // nothing to do with the move.
    const move = [
      edit(`A|${first}|${second}`, 'A'),
      edit(`${last}|B`, 'B'),
      edit('C', ['C', ...lines].join('|')),
      edit('D', 'D.'),
    ]
    const left = lines.toSpliced(index, 1).join('|')
    const { doc } = acceptInDoc(parse(`A|${left}|B|C|D`), move)
    // The paragraph that the author had already cut must not return with the addition. The other
    // two come in their order, and the unrelated full stop is added as well.
    expect(saved(doc)).toBe(`A|B|C|${left}|D.`)
    expect(acceptInDoc(doc, move).applied).toEqual([])
    // The open page has to agree with the closed one, whatever the reason for which a paragraph is
    // missing.
    const { editor, text } = pageWith(`A|${left}|B|C|D`, ...move)
    acceptSuggestions(editor)
    expect(text()).toBe(saved(doc))
  })

  // Read the name together with the row: something of the author's stands in a paragraph that an
  // editor moves, cuts or renames. It goes along if it continues that paragraph, and stays if it
  // belongs to the place. “said Ann.” even keeps the speech before it from being cut.
  test.each<[string, string, [string, string][], string]>([
    [
      'goes with the paragraph that he moves',
      'A cat sat. It purred.|B|C',
      [
        ['A cat sat.', ''],
        ['B', 'B|A cat sat.'],
      ],
      'B|A cat sat. It purred.|C',
    ],
    [
      'stays when it is another paragraph, which she has joined to that one',
      'A cat sat. B|C',
      [
        ['A cat sat.', ''],
        ['B', 'B|A cat sat.'],
      ],
      'B|A cat sat.|C',
    ],
    [
      'goes with it, be it a corrected word, from a place where others are to stand',
      'A|B|Nobody saw him go that evening.',
      [
        ['A', 'A|Nobody saw him go that night.'],
        ['Nobody saw him go that night.', 'It purred.'],
      ],
      'A|Nobody saw him go that evening.|B|It purred.',
    ],
    [
      'goes with it, be it a corrected word in a script without spaces',
      '夜の底が白くなった。|信号所に列車が止まった。',
      [
        ['夜の底が白くなった。', '信号所に汽車が止まった。|夜の底が白くなった。'],
        ['信号所に汽車が止まった。', ''],
      ],
      '信号所に列車が止まった。|夜の底が白くなった。',
    ],
    ['keeps the speech that it tells of', '“Who?” said Ann.|B', [['“Who?”', '']], '“Who?” said Ann.|B'],
    ['title does not come twice if his new one has it too', '# The Ledger|B', [['Ledger', 'The Tin']], '# The Tin|B'],
    ['title keeps it from a new one that does not fit', '# Old Ledger|B', [['Ledger', 'The Tin']], '# Old Ledger|B'],
  ])('what the author has added to a paragraph of an editor’s %s', (_, page, changes, expected) => {
    // `isWhole` is set on each edit, and the rows have one or two of them. They are made by
    // quoting paragraphs in full, so extra words on the page are the author's.
    const edits = changes.map(([find, replace]) => edit(find, replace, { isWhole: true }))
    expect(saved(acceptInDoc(parse(page), edits).doc)).toBe(expected)
  })

  test.each([
    [
      'joined to the place where they are to go',
      'One|two. Three four.|Five. Six. Seven.',
      [edit('One two. Three four.|Five.', 'One two. Three four. Five. Six.'), edit('Six. Seven.', 'Seven.')],
      'One|two. Three four.|Five. Six.|Seven.',
    ],
    [
      'taken out, beside another that is to change',
      'The cat sat. It was late.|B',
      [edit('The cat sat. Rain fell. It was late.', 'The dog sat. It was late.'), edit('B', 'B|Rain fell.')],
      'The dog sat. It was late.|B',
    ],
  ])('words that are to move do not come twice once the author has %s', (_, page, edits, expected) => {
    // In the first row the sentence “Six.” is to move up, while the author has already joined and
    // parted lines around it. In the second, “Rain fell.” is gone from the page, so only the
    // corrected word is applied and no copy comes behind “B”.
    expect(saved(acceptInDoc(parse(page), edits).doc)).toBe(expected)
  })

  test('a paragraph without a full stop goes while another comes in its place with its last words', () => {
    const line = 'Nell waited by the harbour wall. She could have gone deeper if she had known—'
    // The new line ends with the same words as the old one. So after the addition most of the old
    // line's words stand there twice, and the cut must take the old line and not the new.
    const now = line.replace('Nell waited by the harbour wall.', 'Nobody had seen the boat.')
    const edits = [edit(line, `${now}|${line}`, { id: 'comes' }), edit(line, '', { id: 'goes' })]
    const { editor, statuses, text } = pageWith(`A cat sat.|${line}`, ...edits)
    expect(statuses).toEqual({ comes: 'placed', goes: 'placed' })
    // Only the addition is accepted by name. The result has no second line with the same ending,
    // so the cut has gone through with it.
    acceptSuggestions(editor, ['comes'])
    expect(text()).toBe(`A cat sat.|${now}`)
  })

  test('a new paragraph stands before one that is cut, once the author has taken out all between them', () => {
    const edits = [edit('Ann woke.', 'A new day.|Ann woke.'), edit('Bob left.|Rain fell.', 'Rain fell.')]
    const { editor, text } = pageWith('- Ann woke.\n- Bob left.|Rain fell.', ...edits)
    // In the list, 3 is the start of the first item's text and 16 that of the second's. The
    // deletion leaves one item, “Bob left.”, which is itself to be cut and beside which the new
    // paragraph has to come.
    editor.view.dispatch(editor.state.tr.delete(3, 16))
    acceptSuggestions(editor)
    expect(text()).toBe('- A new day.|Rain fell.')
  })

  test('accepting changes above and below another, which joins two paragraphs, leaves that to decide', () => {
    const cut = edit('A cat sat here.', '')
    // The middle edit replaces two paragraphs by one with entirely different words. It has little
    // to recognize it by if its surroundings change.
    const joined = edit('It rained.|Black dogs, barking loudly.', 'Nobody painted boats, seven altogether?')
    const page = pageWith(
      'A cat sat here.|It rained.|Black dogs, barking loudly.|So?',
      cut,
      joined,
      edit('So?', 'A cat sat here. So?'),
    )
    acceptSuggestions(page.editor, [cut.id])
    // The cut and the last edit share their sentence and are one decision. The middle one must not
    // be drawn in or end, although the page has changed on both sides of it.
    expect(page.outcomes).toEqual([`${cut.id} accepted`, 'So? accepted'])
    acceptSuggestions(page.editor)
    expect(page.text()).toBe('Nobody painted boats, seven altogether?|A cat sat here. So?')
  })

  test('a cut and an addition that only share a short word are two decisions', () => {
    // Both have the word “it”, which is no reason to treat the addition as the goal of the cut.
    // Accepting the one therefore leaves the other paragraph on the page.
    const { editor, text } = pageWith('He saw it.|B', edit('He saw it.', ''), edit('B', 'B|Then it rained.'))
    acceptSuggestions(editor, ['B'])
    expect(text()).toBe('He saw it.|B|Then it rained.')
  })

  // Here the author has done something with the very words that were to move: put them elsewhere
  // or taken them out. The addition would bring them once more, so it must not, and where her text
  // already serves the purpose it is left as she has it.
  test.each<[string, string, SuggestedEdit[], (state: Editor['state']) => Transaction, string]>([
    [
      'has put them elsewhere',
      'A|B|C|D',
      [edit('A|B', 'A'), edit('D', 'D|B')],
      ({ tr, doc }) => tr.insert(9, doc.child(1)).delete(3, 6),
      'A|C|B|D',
    ],
    [
      'has taken them out beside another that is to change',
      'The cat sat. Rain fell.|B',
      [edit('The cat sat. Rain fell.', 'The dog sat.'), edit('B', 'B|Rain fell.')],
      ({ tr }) => tr.delete(13, 24),
      'The cat sat.|B',
    ],
    [
      'has taken them out, and they are to be corrected as well',
      'Then a cat sat by us. It rained on the old roof all night.|B',
      [
        edit(
          'Then a cat sat by us. It rained on the old roof all night.',
          'It rained on the old roof all night.|Once a cat sat by us.',
        ),
      ],
      ({ tr }) => tr.delete(1, 23),
      'It rained on the old roof all night.|B',
    ],
    [
      'has taken out a paragraph that only the book tells from others',
      'He is home.|Was home far?|Go home now.|B',
      [edit('He is home.', '', { movesTo: ['B'] }), edit('B', 'B|He’s home.')],
      ({ tr }) => tr.delete(0, 13),
      'Was home far?|Go home now.|B',
    ],
    [
      'has put that paragraph elsewhere',
      'Ann woke.|Bob left.|Rain fell.',
      [edit('Ann woke.', ''), edit('Rain fell.', 'Rain fell. Ann rose.')],
      ({ tr, doc }) => tr.delete(22, 34).insert(0, doc.child(2)),
      'Rain fell. Ann rose.|Bob left.',
    ],
  ])('words that are to move do not come twice once the author %s', (_, page, edits, change, now) => {
    const { editor, text } = pageWith(page, ...edits)
    // The change is made from the live state, after the suggestions were placed. The last row, for
    // instance, takes out the third paragraph, at 22 to 34, and puts it at the top.
    editor.view.dispatch(change(editor.state))
    acceptSuggestions(editor)
    expect(text()).toBe(now)
  })

  const DAY = 'Ann woke.|Bob left.|Rain fell.|Cy slept.'
  // The new paragraph is attached to “Rain fell.”, the third in `DAY`, whose text goes from 23 to
  // 33.
  const NEW = edit('Rain fell.', 'Rain fell.|New.', { by: 'Ed' })

  // The paragraph beside which “New.” was to stand vanishes in various ways, or moves. In the
  // first two rows that takes two steps: the text is emptied or run into the next, then the
  // remains are removed. “New.” must come where the lost one stood, and follow it if it reappears.
  test.each<[string, string, SuggestedEdit[], ((tr: Transaction) => Transaction)[], string]>([
    [
      'the author takes that out below one that is then cut',
      DAY,
      [edit('Bob left.', ''), NEW],
      [(tr) => tr.delete(23, 33), (tr) => tr.delete(21, 23)],
      'Ann woke.|New.|Cy slept.',
    ],
    [
      'she takes out that one and then the next',
      DAY,
      [NEW],
      [(tr) => tr.delete(23, 35), (tr) => tr.delete(22, 33)],
      'Ann woke.|Bob left.|New.',
    ],
    [
      'another editor’s cut of that is accepted',
      DAY,
      [edit('Rain fell.', '', { id: 'cut', by: 'Eve' }), NEW],
      [],
      'Ann woke.|Bob left.|New.|Cy slept.',
    ],
    ['that was all of the page', 'Rain fell.', [edit('Rain fell.', '', { id: 'cut', by: 'Eve' }), NEW], [], 'New.'],
    [
      'she takes that out where a sentence was to come, corrected',
      'Ann woke.|Rain fell.',
      [edit('Ann woke.', ''), edit('Rain fell.', 'Rain fell.|Ann rose.')],
      [(tr) => tr.delete(11, 23)],
      'Ann rose.',
    ],
    [
      'that was the first item of a list',
      'Ann woke.|- Rain fell.\n- Cy slept.',
      [NEW],
      [(tr) => tr.delete(12, 26)],
      'Ann woke.|New.|- Cy slept.',
    ],
    [
      'that stood below a list',
      '- Ann woke.\n- Bob left.|Rain fell.|Cy slept.',
      [NEW],
      [(tr) => tr.delete(28, 40)],
      '- Ann woke.\n- Bob left.|New.|Cy slept.',
    ],
    [
      'she moves that, and it goes along',
      DAY,
      [NEW],
      [
        (tr) => tr.delete(22, 34),
        (tr) => tr.insert(0, tr.doc.type.schema.node('paragraph', null, tr.doc.type.schema.text('Rain fell.'))),
      ],
      'Rain fell.|New.|Ann woke.|Bob left.|Cy slept.',
    ],
  ])('a new paragraph is not lost with the one beside it when %s', (_, page, edits, changes, expected) => {
    const { editor, text } = pageWith(page, ...edits)
    // Each step is built on the state that the one before has left, so its positions count from
    // there.
    for (const change of changes) editor.view.dispatch(change(editor.state.tr))
    const anew = pageWith(text(), ...edits.map((one) => ({ ...one, rebased: rebasedEdits(editor.state).get(one.id) })))
    // The decisions are taken one by one in the order of the edits, on the live page and on one
    // opened anew with the saved state. An earlier cut may therefore remove the anchor just before
    // the addition is accepted.
    for (const { id } of edits) for (const page of [editor, anew.editor]) acceptSuggestions(page, [id])
    expect([text(), anew.text()]).toEqual([expected, expected])
  })

  test('undo takes back a whole rejection, however many changes it decided', () => {
    const { editor } = pageWith('A cat sat.|B|C|D', edit('A cat sat.', ''), edit('B', 'B|A cat sat.'), edit('D', 'X'))
    rejectSuggestions(editor, ['D'])
    // The cut and the addition are a move, so this one call rejects two suggestions. The restore
    // below must bring both back and leave the earlier rejection of “D” alone.
    rejectSuggestions(editor, ['B'])
    restoreRejectedSuggestion(editor)
    expect(suggestionItems(editor.state)).toHaveLength(2)
    rejectSuggestions(editor)
    // The rejections are taken back from the latest: first the two that were rejected together,
    // then “D”, which makes three.
    for (const count of [2, 3]) {
      restoreRejectedSuggestion(editor)
      expect(suggestionItems(editor.state)).toHaveLength(count)
    }
  })

  test('undo brings back what was accepted last, not an earlier change of the same words', () => {
    const { editor, outcomes } = pageWith('A|B', edit('B', 'C'))
    // Puts an equal paragraph before “B” and deletes the old one, so the text is the same but the
    // first suggestion has ended. The second quotes the same letter.
    editor.view.dispatch(editor.state.tr.insert(3, editor.state.doc.child(1)).delete(6, 9))
    placeOnOpenPage(editor, [edit('B', 'D', { id: 'second' })])
    acceptSuggestions(editor)
    editor.commands.undo()
    // Undo must bring back the suggestion whose acceptance it reverses. The first, “gone” before
    // that, has the same words on the page and still stays away.
    expect(outcomes).toEqual(['B gone', 'second accepted', 'second placed'])
  })

  test.each([
    ['a cut', edit('A.|b.', 'A.'), 'A.|C.'],
    ['a paragraph after the first', edit('b.', 'b.|X.'), 'A.|b. C.|X.'],
    ['a paragraph before the second', edit('C.', 'X.|C.'), 'A.|b. C.|X.'],
    ['a speech’s new first mark', edit('C.', '“C.”'), 'A.|b. “C.”'],
    ['words that were to come between the two', edit('b.|C.', 'b. x. C.'), 'A.|b. x. C.'],
  ])('%s keeps its place when the author joins its paragraph to another', (_, suggested, expected) => {
    const { editor, text } = pageWith('A.|b.|C.', suggested)
    // Replaces the boundary between the second and the third paragraph, 7 to 9, by a space, which
    // gives “b. C.”. New paragraphs that were to stand between the two now come behind the joined
    // one.
    editor.view.dispatch(editor.state.tr.insertText(' ', 7, 9))
    acceptSuggestions(editor)
    expect(text()).toBe(expected)
  })

  test('a cut keeps its space when its line is broken beside it and joined again', () => {
    const { editor, text } = pageWith('One five two.', edit('five ', ''))
    const { doc } = editor.state
    // “five ” ends at 10, so the line breaks exactly at the edge of the cut. Joining the parts
    // again gives an equal document, as the next check confirms.
    editor.view.dispatch(editor.state.tr.split(10))
    editor.view.dispatch(editor.state.tr.delete(10, 12))
    expect(editor.state.doc.eq(doc)).toBe(true)
    acceptSuggestions(editor)
    // If the mark had lost its last character at the break, a second space would be left between
    // the words.
    expect(text()).toBe('One two.')
  })

  test.each([
    ['It was late they slept.', 'It was late. They slept.', 13],
    ['It was late and they slept.', 'It was late. They slept.', 13],
    ['Ann left and Bob slept.', 'Ann left. Bob slept.', 10],
  ])('no sign comes before “%s”, made “%s”, where the author has begun a paragraph there', (page, becomes, at) => {
    const { editor, text } = pageWith(page, edit(page, becomes))
    // The new paragraph begins right where a full stop and a capital were to come. A paragraph
    // that starts with “. They” would be wrong, and the break already parts the sentences, so
    // accepting changes nothing.
    editor.view.dispatch(editor.state.tr.split(at))
    const parted = text()
    acceptSuggestions(editor)
    expect(text()).toBe(parted)
    // Removes the boundary again. The same suggestion must now work in full, so it may only have
    // waited in the meantime.
    editor.view.dispatch(editor.state.tr.delete(at, at + 2))
    acceptSuggestions(editor)
    expect(text()).toBe(becomes)
  })

  test('writing on behind words does not put them in italics', () => {
    const { editor, outcomes, text } = pageWith('The Swan', edit('Swan', '*Swan*'))
    // Three separate letters at the end of the last paragraph, where the quoted word ends too. The
    // range for the italics must not grow with them.
    for (const letter of ' x ')
      editor.view.dispatch(editor.state.tr.insertText(letter, editor.state.doc.content.size - 1))
    expect(outcomes).toEqual([])
    acceptSuggestions(editor)
    // The space at the end is saved as a character reference, since Markdown would drop it at the
    // end of a line.
    expect(text()).toBe('The *Swan* x&#32;')
  })

  test('a suggestion comes back with its words', () => {
    const { editor, outcomes } = pageWith('The cat sat.', edit('cat', 'dog'))
    editor.view.dispatch(editor.state.tr.insertText('x', 6))
    pauseWriting(editor)
    editor.view.dispatch(editor.state.tr.delete(6, 7))
    // “cxat” ends the change after the pause. Taking the letter out again restores the quoted
    // word, and with it the suggestion, without any undo.
    expect(outcomes).toEqual(['cat gone', 'cat placed'])
  })

  const SWORE = 'Aunt Damson swore in Welsh at the gulls.'

  // The first two rows quote the whole sentence, the others only the words that are cut. Each is
  // tried as a cut with a later paste and as one drag.
  test.each([
    [SWORE, SWORE.replace('Welsh', 'Latin'), false],
    [SWORE, SWORE.replace('Welsh', 'Latin'), true],
    ['in Welsh ', '', false],
    ['in Welsh ', '', true],
  ])(
    'the change of “%s” to “%s” goes along with a paragraph that is cut and pasted, or dragged: %s',
    (...suggested) => {
      const [find, replace, isDragged] = suggested
      const { editor, outcomes, shown, text } = pageWith(`${SWORE}|B|C`, edit(find, replace))
      const marked = shown('.sugg-del')
      const { state, schema, view } = editor
      const paragraph = schema.node('paragraph', null, schema.text(SWORE))
      const cut = state.tr.delete(0, SWORE.length + 2)
      // A drag takes out and puts in within a single transaction. For cut and paste the deletion
      // is dispatched by itself, and the pause lets the change end before the words return.
      if (!isDragged) view.dispatch(cut)
      pauseWriting(editor)
      const move = isDragged ? cut : view.state.tr
      view.dispatch(move.insert(3, paragraph))
      // After the deletion “B” fills 0 to 3, so the paragraph lands behind it. A drag must pass
      // without any outcome, while the paste reports that the suggestion is placed again.
      expect([shown('.sugg-del'), outcomes.at(-1)]).toEqual([marked, isDragged ? undefined : `${find} placed`])
      if (isDragged) return
      // A second paste of the same words adds a copy at the top. The suggestion stays with the
      // first one it has gone to, and once it is accepted, a third copy brings nothing back.
      view.dispatch(view.state.tr.insert(0, paragraph))
      acceptSuggestions(editor)
      expect(text()).toBe(`${SWORE}|B|${SWORE.replace(find, replace)}|C`)
      view.dispatch(view.state.tr.insert(0, paragraph))
      expect(suggestionItems(editor.state)).toEqual([])
    },
  )

  // A style belongs to a paragraph and not to words, so it must be clear which one that is after
  // the change. If it is parted, the first part gets the heading; if another is joined to it, all
  // of it does.
  test.each<[string, (tr: Transaction) => Transaction, string]>([
    ['corrects a word', (tr) => tr.insertText('poured', 8, 14), 'A.|## It poured. Ann ran.|B'],
    ['parts it', (tr) => tr.delete(15, 16).split(15), 'A.|## It rained.|Ann ran.|B'],
    ['joins another to it', (tr) => tr.insertText(' ', 3, 5), '## A. It rained. Ann ran.|B'],
  ])('a paragraph still gets its new style when the author %s', (_, change, expected) => {
    const line = 'It rained. Ann ran.'
    const suggested = edit(line, line, { style: 'heading' })
    const { editor, text } = pageWith(`A.|${line}|B`, suggested)
    editor.view.dispatch(change(editor.state.tr))
    // The saved state must say enough to find the same paragraph on a page that opens with her
    // words.
    const anew = pageWith(text(), { ...suggested, rebased: rebasedEdits(editor.state).get(line) })
    for (const opened of [editor, anew.editor]) acceptSuggestions(opened)
    expect([text(), anew.text()]).toEqual([expected, expected])
  })

  test('a cut is not taken for made where the author corrects its paragraph, and then cuts and pastes that', () => {
    const { editor, outcomes, text } = pageWith('A|She sold her boat.', edit('She sold her boat.', ''))
    const { view } = editor
    // The paragraph was to be cut and now says something else. When it is then taken out, that
    // might look like the cut itself being made.
    view.dispatch(view.state.tr.insertText('house', 17, 21))
    const paragraph = view.state.doc.child(1)
    view.dispatch(view.state.tr.delete(3, 3 + paragraph.nodeSize))
    view.dispatch(view.state.tr.insert(0, paragraph))
    pauseWriting(editor)
    // The paragraph is back at the top with her correction. The suggestion must have ended as
    // “gone” and not as “accepted”, and must be reported just once.
    expect([text(), outcomes]).toEqual(['She sold her house.|A', ['She sold her boat. gone']])
  })

  test('a new style goes along with a paragraph that is cut and pasted', () => {
    const { editor, text } = pageWith(`${SWORE}|B`, edit(SWORE, SWORE, { style: 'quote' }))
    const paragraph = editor.state.doc.child(0)
    editor.view.dispatch(editor.state.tr.delete(0, paragraph.nodeSize))
    // Deletes the paragraph and puts the same node behind “B”. With no changed words to look for,
    // the style has to be recognized by the paragraph as a whole.
    editor.view.dispatch(editor.state.tr.insert(3, paragraph))
    acceptSuggestions(editor)
    expect(text()).toBe(`B|> ${SWORE}`)
  })

  test('a mark does not blink when the author types a space beside it', () => {
    const { editor, shown } = pageWith('She went home at last.', edit('home', 'away'))
    // The space goes in at 9, right before the one that stands between “went” and “home”. The mark
    // is checked at once, with no pause, and trimmed because the space may be drawn as a part of
    // it.
    editor.view.dispatch(editor.state.tr.insertText(' ', 9))
    expect(shown('.sugg-ins').join('').trim()).toBe('away')
  })

  test('a new sentence comes before one that goes, both in the words that the author had around them', () => {
    const [page, come] = ['He sat. It rained.', 'He sat. Nobody came.']
    // Both edits were saved with the full paragraph as their quotation. The first adds “Nobody
    // came.” after “He sat.”, the second takes “It rained.” from the same place, so the two meet
    // between the sentences.
    const edits = [
      edit('He sat.', come, { rebased: { find: page, replace: `${come} It rained.` } }),
      edit('It rained.', '', { rebased: { find: page, replace: 'He sat.' } }),
    ]
    const { editor, text } = pageWith(`${page}|B`, ...edits)
    acceptSuggestions(editor)
    expect(text()).toBe(`${come}|B`)
  })

  test('a paragraph is still parted after its first word, and continued, once another has come above it', () => {
    // The edit parts the paragraph after a single word and adds a sentence at its end. The only
    // text between the two changes is what the page already has.
    const [was, wanted] = ['Nobody saw the boat?', 'Nobody|saw the boat? Marta slept through it all!']
    const move = [edit('Night', 'Night|It rained.'), edit('A cat sat.|It rained.', 'A cat sat.')]
    const { editor, text } = pageWith(`Night|${was}|A cat sat.|> It rained.`, ...move, edit(was, wanted))
    // Accepting the move first puts the quotation right above the paragraph, which shifts its
    // position. The paragraph still to be parted must not be joined to it or lose its break.
    acceptSuggestions(editor, ['Night'])
    acceptSuggestions(editor)
    expect(text()).toBe(`Night|> It rained.|${wanted}|A cat sat.`)
  })

  test('a sentence that is to go to the corrected paragraph above is not lost when that is cut and pasted back', () => {
    // The sentence about the lamps goes up to the paragraph above, whose cat becomes a dog. So the
    // edit changes a word there and also inserts at its end.
    const [page, wanted] = ['A cat sat.|The lamps burned. It was late.', 'A dog sat. The lamps burned.|It was late.']
    const { editor, text } = pageWith(`X|${page}`, edit(page, wanted))
    const paragraph = editor.state.doc.child(1)
    // The upper paragraph is taken out and put back at the same position. In between, the place to
    // which the sentence was to go does not exist.
    editor.view.dispatch(editor.state.tr.delete(3, 3 + paragraph.nodeSize))
    editor.view.dispatch(editor.state.tr.insert(3, paragraph))
    acceptSuggestions(editor)
    expect(text()).toBe(`X|${wanted}`)
  })

  test('several corrections go along with a paragraph whose words are cut and pasted into a new one', () => {
    const line = 'He had a wooden leg. He sang. Nobody minded. It rained for days.'
    const corrected = 'He had a golden leg. He sang. It rained for days on end.'
    const { editor, text } = pageWith(`${line}|B`, edit(line, corrected))
    const { view, schema } = editor
    // Only the text goes, so an empty paragraph stays at the top. “B” then stands from 2 to 5, the
    // split at 4 opens a new paragraph behind it, and 6 is the inside of that.
    view.dispatch(view.state.tr.delete(1, 1 + line.length))
    view.dispatch(view.state.tr.split(4))
    view.dispatch(view.state.tr.replaceWith(6, 6, schema.text(line)))
    acceptSuggestions(editor)
    // The sentence has a changed word, a dropped sentence and an added ending. All three must
    // follow, and the emptied paragraph is saved as an empty tag.
    expect(text()).toBe(`<p></p>|B|${corrected}`)
  })

  test.each([
    ['It rained.', 0],
    ['It rained.', 2],
    ['It *rained*.', 2],
  ])(
    '“%s” comes behind the same words of a list that is cut up to %i before the page’s end, and pasted in another order',
    (added, left) => {
      const [find, page] = ['A cat sat.|Nell ran.', '- A cat sat.\n- Nell ran.']
      const { editor, text } = pageWith(page, edit(find, `${find}|${added}`))
      const { view } = editor
      const list = view.state.doc.child(0)
      // Deletes from behind the first item up to the end of the page. With 2 spared, the range
      // stops inside the last item, before its closing and that of the list, so the structure is
      // cut open in a different way.
      view.dispatch(view.state.tr.delete(1 + list.child(0).nodeSize, view.state.doc.content.size - left))
      const turned = list.type.create(null, list.children.toReversed())
      // The whole page is replaced by the same items in reverse order. The quotation “A cat
      // sat.|Nell ran.” no longer matches as a whole, so the addition must go by the item right
      // before it.
      view.dispatch(view.state.tr.replaceWith(0, view.state.doc.content.size, turned))
      acceptSuggestions(editor)
      expect(text()).toBe(`- Nell ran.\n- ${added}\n- A cat sat.`)
    },
  )

  const [ONE, TWO, THREE] = ['One went home early.', 'Two came back late.', 'Three stayed for years.']

  test.each<[string, SuggestedEdit[], string]>([
    ['a correction and a cut', [edit('home', 'away'), edit(TWO, '')], `One went away early.|${THREE}`],
    ['a new paragraph', [edit(TWO, `${TWO}|Ann slept.`)], `${ONE}|${TWO}|Ann slept.|${THREE}`],
    ['a move', [edit(ONE, ''), edit(THREE, `${THREE}|${ONE}`)], `${TWO}|${THREE}|${ONE}`],
  ])('%s goes along with paragraphs that are cut and pasted on another page, but only once', (_, edits, expected) => {
    const { editor, text } = pageWith(`It rained.|${ONE}|${TWO}|${THREE}`, ...edits)
    const { doc } = editor.state
    const from = doc.child(0).nodeSize
    // Takes out all but the first paragraph at once, together with the suggestions in it.
    editor.view.dispatch(editor.state.tr.delete(from, doc.content.size))
    // Loads another page in the same editor and puts the paragraphs behind its text. `doc` is the
    // document from before the cut, so the same slice can be pasted several times.
    const pasteOn = (page: string) => {
      replaceEditorText(editor, page, 'markdown')
      const { tr } = editor.state
      editor.view.dispatch(tr.insert(tr.doc.content.size, doc.slice(from).content))
    }
    pasteOn('A')
    acceptSuggestions(editor)
    expect(text()).toBe(`A|${expected}`)
    // The suggestions have been accepted on the first page where the paragraphs arrived. Pasting
    // them again elsewhere must bring the words alone.
    pasteOn('B')
    expect(suggestionItems(editor.state)).toEqual([])
  })

  test.each([
    ['She had never liked gulls. ', 13, ' '],
    ['Bob left. ', 13, ' '],
    [' She had never liked gulls.', 15, ' '],
    [' She had never liked gulls.', 18, ' '],
    ['She had never liked gulls. ', 16, '|'],
  ])('“%s”, which the editor cuts, is still to be cut where the author pastes it: at %i', (sentence, at, gap) => {
    // What is removed is the sentence with the gap before it. If the gap is a paragraph break,
    // `expand` makes it two characters, which is just what a boundary counts in positions.
    const [page, cut] = [`It rained.${gap}${sentence.trim()}`, expand(gap) + sentence.trim()]
    const suggested = gap === '|' ? edit(sentence.trim(), '', { id: 'x' }) : edit(page, 'It rained.', { id: 'x' })
    const { editor, outcomes, text } = pageWith(`${page}|B. C.`, suggested)
    editor.view.dispatch(editor.state.tr.delete(11, 11 + cut.length))
    // After the deletion the second paragraph has “B. C.” from 13 to 18. So the sentence is pasted
    // at its start, behind “B.”, before “C.” or at its end, with its space on the side that fits.
    editor.view.dispatch(editor.state.tr.insertText(sentence, at))
    // Taking the sentence out is what the suggestion wants, hence “accepted”. Its return elsewhere
    // makes the suggestion open again.
    expect(outcomes).toEqual(['x accepted', 'x placed'])
    acceptSuggestions(editor)
    expect(text()).toBe('It rained.|B. C.')
  })

  test.each([
    ['It rained. She left.', 'It rained.|B. She left. C.'],
    ['It rained. She then left, by bus.', 'It rained.|B. She then left, by bus. C.'],
    ['It poured. She left, by bus.', 'It poured.|B. She left, by bus. C.'],
    ['It poured. She left by train.', 'It poured.|B. She left by train. C.'],
  ])('what the editor changes to “%s” goes along with the sentence that the author moves', (becomes, expected) => {
    const page = 'It rained. She left, by train.'
    const { editor, text } = pageWith(`${page}|B. C.`, edit(page, becomes))
    // Removes 11 to 31, the second sentence with the space before it. It then goes in at 15,
    // behind “B.” in the next paragraph.
    editor.view.dispatch(editor.state.tr.delete(11, 31))
    editor.view.dispatch(editor.state.tr.insertText(' She left, by train.', 15))
    acceptSuggestions(editor)
    // The rows change words in the sentence that moved, in the one that stayed, or in both. Each
    // change must follow its own sentence, from one suggestion to two paragraphs.
    expect(text()).toBe(expected)
    // Three steps are to be taken back: the acceptance, the paste and the deletion. Accepting then
    // must work as on the untouched page.
    for (let steps = 0; steps < 3; steps++) editor.commands.undo()
    acceptSuggestions(editor)
    expect(text()).toBe(`${becomes}|B. C.`)
  })

  test.each([
    ['second', 'Ann left the house. ', 'cut and pasted'],
    ['last', ' It rained.', 'cut and pasted'],
    ['first and second', 'No. Ann left the house. ', 'dragged'],
  ])('of three sentences that the editor cuts, the %s “%s” that the author has %s go, too', (_, words, how) => {
    const page = 'No. Ann left the house. It rained.'
    // The cut covers the whole paragraph, and the author moves only a part of it. Afterwards the
    // suggestion has to mark two places, which the deletion marks below confirm.
    const { editor, outcomes, shown, text } = pageWith(`${page}|B. C.|D`, edit(page, '', { id: 'x' }))
    const from = page.indexOf(words) + 1
    const cut = editor.state.tr.delete(from, from + words.length)
    if (how === 'cut and pasted') editor.view.dispatch(cut)
    const move = how === 'dragged' ? cut : editor.state.tr
    // Behind “B.” in the next paragraph: its opening and two characters after the end of the
    // first. A drag takes its sizes from the transaction, as the deletion is already in it.
    editor.view.dispatch(move.insertText(` ${words.trim()}`, move.doc.child(0).nodeSize + 3))
    const rest = page.replace(words, '')
    expect(text()).toBe(`${rest}|B. ${words.trim()} C.|D`)
    expect(shown('.sugg-del:not(.sugg-para)').map((part) => part?.trim())).toEqual([rest, words.trim()])
    acceptSuggestions(editor)
    // Both parts go with one decision, and the paragraph “B. C.” is left as if nothing had been
    // pasted into it.
    expect([text(), outcomes.at(-1)]).toEqual(['B. C.|D', 'x accepted'])
    while (editor.commands.undo());
    acceptSuggestions(editor)
    expect(text()).toBe('B. C.|D')
  })

  test('where the author takes out one of the sentences that the editor cuts, what she writes there stays', () => {
    const { editor, text } = pageWith(
      'A|The End|Ann left. It rained. So?|D',
      edit('A|The End|Ann left. It rained. So?|D', 'A|D'),
    )
    // As in the string the paragraphs are two characters apart, the index plus one is the position
    // of “It rained.”, which is ten characters long.
    const at = editor.state.doc.textBetween(0, editor.state.doc.content.size, '  ').indexOf('It') + 1
    editor.view.dispatch(editor.state.tr.delete(at, at + 10))
    // Her sentence is written letter by letter exactly where one of the cut sentences stood, with
    // other cut ones on both sides. It must not count as part of what goes.
    for (const [index, letter] of [...'She sang. '].entries())
      editor.view.dispatch(editor.state.tr.insertText(letter, at + index))
    editor.view.dispatch(editor.state.tr.insertText('!', 2))
    acceptSuggestions(editor)
    // The rest of the two paragraphs is cut, and hers remains as a paragraph. The sign at “A”
    // shows that a later change elsewhere does not undo this.
    expect(text()).toBe('A!|She sang.|D')
  })

  test('two sentences that the editor has rewritten as one stay the author’s where she has swapped them', () => {
    const { editor, outcomes, text } = pageWith(
      '“Come in.” “Sit down!”|D',
      edit('“Come in.” “Sit down!”', '“Stay away, all of you!” said Ann.'),
    )
    // The second speech with its space, 11 to 23, goes to the front. The suggestion had one new
    // speech for both, so there is no sensible place left for it: the page stays and one outcome
    // is reported.
    editor.view.dispatch(editor.state.tr.delete(11, 23))
    editor.view.dispatch(editor.state.tr.insertText('“Sit down!” ', 1))
    acceptSuggestions(editor)
    expect([text(), outcomes.length]).toEqual(['“Sit down!” “Come in.”|D', 1])
  })

  test('corrections go along with a paragraph in which the author writes, and which she moves twice', () => {
    const line = 'Nell sat by the sea all day, and it never came.'
    const { editor, text } = pageWith(`${line}|B|C`, edit(line, 'Nell sat by a sea all day, and none ever came.'))
    const dispatch = (change: (state: Editor['state']) => Transaction) => editor.view.dispatch(change(editor.state))
    for (const name of ['Ann', 'Sue']) {
      // Looks the name up afresh in each round, since the paragraph stands elsewhere by then. The
      // first name has four letters and its successor three.
      const from = editor.state.doc.textBetween(0, editor.state.doc.content.size, '  ').search(/Nell|Ann/) + 1
      dispatch(({ tr }) => tr.insertText(name, from, from + (name === 'Ann' ? 4 : 3)))
      // The paragraph is taken after the name was typed, so the pasted node has her word in it.
      // The page never had this text when the suggestion was placed.
      const paragraph = editor.state.doc.resolve(from).parent
      dispatch(({ tr }) => tr.delete(from - 1, from - 1 + paragraph.nodeSize))
      dispatch(({ tr, doc }) => tr.insert(doc.content.size, paragraph))
    }
    acceptSuggestions(editor)
    // The changes at “the sea” and “it never” must survive two moves with a changed first word
    // each time.
    expect(text()).toBe('B|C|Sue sat by a sea all day, and none ever came.')
  })

  test.each([
    ['“It rained all day.', '“It rained all day.”'],
    ['“It rained all day.”', '‘It rained all day.’'],
    ['“It rained all day.”', '“It rained all day.” Bob left.'],
  ])('of “%s”, which an editor makes “%s”, the marks go along when the author moves it', (speech, becomes) => {
    const { editor, text } = pageWith(
      `Ann ran. ${speech} Cy sat.|B`,
      edit(`Ann ran. ${speech} Cy sat.`, `Ann ran. ${becomes} Cy sat.`),
    )
    // The speech starts at 10, after the nine characters of “Ann ran. ”. The range takes the space
    // behind it along, so that the sentences left have a single space.
    editor.view.dispatch(editor.state.tr.delete(10, 11 + speech.length))
    editor.view.dispatch(editor.state.tr.insertText(` ${speech}`, editor.state.doc.content.size - 1))
    acceptSuggestions(editor)
    // The changes stand at the very edges of the moved text: a closing mark, both marks, or a
    // sentence behind. They must be applied around the speech in its new place and not where it
    // was.
    expect(text()).toBe(`Ann ran. Cy sat.|B ${becomes}`)
  })

  test.each(['', 'It rained.', 'It rained.|Ann left by train.', 'It|She left by train.'])(
    'what the editor has made “%s” is made so, too, once the author has parted the two sentences',
    (becomes) => {
      const page = 'It rained. She left by train.'
      const { editor, text } = pageWith(page, edit(page, becomes))
      // Removes the space between the sentences and parts the paragraph there. The editor's
      // versions are none, one sentence, two paragraphs, or a break inside the first sentence, and
      // each must come out without an extra empty line.
      editor.view.dispatch(editor.state.tr.delete(11, 12).split(11))
      acceptSuggestions(editor)
      expect(text()).toBe(becomes)
    },
  )

  test('a paragraph is not joined to another when the author takes out the one to which it was to be', () => {
    const { editor, text } = pageWith('A sat.|B ran.|C slept.', edit('B ran.|C slept.', 'B ran. C slept.'))
    // From the end of “A sat.” to that of “B ran.”, so the middle paragraph is gone. The
    // suggestion was to join it to “C slept.”, and must not join “A sat.” instead just because
    // that is now the one before.
    editor.view.dispatch(editor.state.tr.delete(7, 15))
    acceptSuggestions(editor)
    expect(text()).toBe('A sat.|C slept.')
  })

  test.each([
    ['end', 'She ran home.|C slept.', 'She ran home. C slept.', 'A sat.|C slept.|She ran home.'],
    ['start', 'A sat.|She ran home.', 'A sat. She ran home.', 'She ran home.|A sat.|C slept.'],
  ])('a paragraph that is to be joined to another can be moved to the %s of the page', (place, was, joined, moved) => {
    const { editor, text } = pageWith('A sat.|She ran home.|C slept.', edit(was, joined))
    const paragraph = editor.state.doc.child(1)
    // The paragraph is moved away from the one with which it was to be one. Joining would have to
    // undo her move, so the page must stay as she has made it.
    editor.view.dispatch(editor.state.tr.delete(8, 8 + paragraph.nodeSize))
    editor.view.dispatch(editor.state.tr.insert(place === 'end' ? editor.state.doc.content.size : 0, paragraph))
    expect(text()).toBe(moved)
    acceptSuggestions(editor)
    expect(text()).toBe(moved)
  })

  test('a paragraph that is to move is not lost when the author moves the one before it, which the editor corrects', () => {
    const moved = 'It rained all day on the hills.'
    const { editor, text } = pageWith(
      `A|She left by train.|${moved}|B`,
      edit('A', `A|${moved}`),
      edit(`She left by train.|${moved}`, 'She left by bus.'),
    )
    // This paragraph is corrected and the one below it moves, both by one edit that quotes the two
    // together. Moving it down puts them in the other order.
    const paragraph = editor.state.doc.child(1)
    editor.view.dispatch(editor.state.tr.delete(3, 3 + paragraph.nodeSize))
    editor.view.dispatch(editor.state.tr.insert(3 + moved.length + 2, paragraph))
    acceptSuggestions(editor)
    // The other edit was to bring the second paragraph up behind “A”, where her own move has
    // already left it. It must be there once, and the corrected word must follow the paragraph
    // that she moved.
    expect(text()).toBe(`A|${moved}|She left by bus.|B`)
  })

  const NOTHING = 'She said nothing.'
  // The sentence stands from 10 to 27 of the first paragraph, with a space behind. That paragraph
  // has 37 characters, which is what the edit below quotes.
  const ONCE = `Ann ran. ${NOTHING} It rained.|He sat.`

  // A typed sentence is the author's own, so it stays even if its words are those that were to go.
  // One that comes back in one piece counts as moved, and is still cut. The copy in a paragraph of
  // its own was never meant and always stays.
  test.each<[string, string, (((state: Editor['state']) => Transaction) | 'undo' | 'redo')[], string]>([
    [
      'stays where she types it anew, also after undo and redo',
      ONCE,
      [
        ({ tr }) => tr.delete(10, 28),
        ({ tr }) => tr.insertText(' She said', 29),
        ({ tr }) => tr.insertText(' nothing.', 38),
        'undo',
        'redo',
      ],
      `Ann ran. It rained.|He sat. ${NOTHING}`,
    ],
    [
      'goes where she moves it with the next',
      `${ONCE}|${NOTHING}`,
      [({ tr }) => tr.delete(9, 38), ({ tr }) => tr.insertText(` ${NOTHING} It rained.`, 18)],
      `Ann ran.|He sat. It rained.|${NOTHING}`,
    ],
    [
      'goes where she cuts it and pastes it back',
      `${ONCE}|${NOTHING}`,
      [({ tr }) => tr.delete(10, 28), ({ tr }) => tr.insertText(`${NOTHING} `, 10)],
      `Ann ran. It rained.|He sat.|${NOTHING}`,
    ],
  ])('a sentence that the editor cuts %s', (_, page, steps, expected) => {
    const { editor, text } = pageWith(page, edit(ONCE.slice(0, 37), 'Ann ran. It rained.'))
    // A step is either the name of a history command or a function that builds a transaction from
    // the present state.
    for (const step of steps)
      if (typeof step === 'string') editor.commands[step]()
      else editor.view.dispatch(step(editor.state))
    acceptSuggestions(editor)
    expect(text()).toBe(expected)
  })

  const [FIRST, SECOND] = ['Ann ran. He sang. No. It rained.', 'Bob sat. He sang. No. So?']
  // The page with the sentence cut from the first paragraph only. The second keeps its own “He
  // sang.”.
  const SUNG = `Ann ran. No. It rained.|${SECOND}|End.`

  // “He sang.” stands in two paragraphs, and just the first is to be cut. By its words alone a
  // pasted copy could be either, so these rows go through real clipboard and drag events, from
  // which it can be told where the copy came from.
  test.each([
    ['cuts and pastes it', 'He sang.', ['cut He sang.', 'paste End.'], SUNG],
    ['drags it', 'He sang.', ['dragStart He sang.', 'drop End.'], SUNG],
    ['pastes it twice', 'He sang.', ['cut He sang.', 'paste So?', 'paste End.'], `${SUNG} He sang.`],
    [
      'cuts it and copies the other',
      'He sang.',
      ['cut He sang.', 'copy He sang. No.', 'paste End.'],
      `${SUNG} He sang. No.`,
    ],
    [
      'deletes it and copies the other',
      'He sang.',
      ['delete He sang.', 'copy He sang. No.', 'paste End.'],
      `${SUNG} He sang. No.`,
    ],
    [
      'moves the other',
      'He sang.',
      ['cut He sang. No. So?', 'paste End.'],
      'Ann ran. No. It rained.|Bob sat.|End. He sang. No. So?',
    ],
    [
      'moves it, having deleted the rest',
      'He sang. No.',
      ['delete He sang.', 'cut No.', 'paste End.'],
      `Ann ran. It rained.|${SECOND}|End. No.`,
    ],
    [
      'deletes the rest before she pastes it',
      'He sang. No.',
      ['cut No.', 'delete He sang.', 'paste End.'],
      `Ann ran. It rained.|${SECOND}|End. No.`,
    ],
  ])(
    'of a sentence that stands twice, just the one that the editor cuts goes when the author %s',
    (_, cut, steps, expected) => {
      const { editor, text } = pageWith(`${FIRST}|${SECOND}|End.`, edit(FIRST, FIRST.replace(` ${cut}`, '')))
      const { view } = editor
      const clipboardData = clipboard()
      for (const step of steps) {
        // Parts a step at its first space into the event and the words it is about, as in “cut”
        // and “He sang. No.”.
        const [key = '', words = ''] = step.split(/ (.*)/)
        const { doc, tr } = view.state
        const page = doc.textBetween(0, doc.content.size, '\n\n')
        // Copying takes the last occurrence on the page, the other steps the first. So “copy”
        // picks the sentence that the suggestion does not concern.
        const from = key === 'copy' ? page.lastIndexOf(words) : page.indexOf(words)
        const end = from + words.length + 1
        // A drop inserts the words and deletes the selected ones in one transaction. The other
        // steps only set the selection: a cursor behind the words for a paste, the words
        // themselves for anything else.
        if (key === 'drop') view.dispatch(tr.insertText(' He sang.', end).deleteSelection())
        else view.dispatch(tr.setSelection(TextSelection.create(doc, key === 'paste' ? end : from, end)))
        // Deleting goes through no clipboard event, so what was last cut or copied stays the
        // source of the next paste.
        if (key === 'delete') view.dispatch(view.state.tr.deleteSelection())
        else fireEvent[key as 'cut'](view.dom, { clipboardData })
      }
      acceptSuggestions(editor)
      expect(text()).toBe(expected)
    },
  )

  test.each(['accepted', 'rejected'])(
    'a paragraph that the editor moves and corrects, and the author moves herself, comes once when its correction is %s',
    (decision) => {
      const [going, corrected] = ['She picked up the old lamp again.', 'She picked up the brass lamp again.']
      // The correction is part of the move: the old line goes and the line with “brass” comes
      // behind “Nobody came.”
      const { editor, text } = pageWith(
        `Ann ran.|${going}|Tom sang.|Nobody came.|It rained.`,
        edit(going, ''),
        edit('Nobody came.', `Nobody came.|${corrected}`),
      )
      // The author puts the uncorrected line in the very place for which the editor has meant the
      // corrected one. Accepting may then only change the word, and rejecting must leave her page
      // as it is.
      const hers = `Ann ran.|Tom sang.|Nobody came.|${going}|It rained.`
      rewritePage(editor, parsePageText(expand(hers), 'markdown', editor.schema))
      pauseWriting(editor)
      const decide = decision === 'accepted' ? acceptSuggestions : rejectSuggestions
      decide(editor)
      expect(text()).toBe(decision === 'accepted' ? hers.replace(going, corrected) : hers)
      typeOver(editor, 'came', 'slept')
      // After the decision, further writing must not bring any part of the move back as an open
      // suggestion.
      expect(suggestionItems(editor.state)).toEqual([])
    },
  )

  test('a short line that the editor moves and corrects is not lost when the author cuts it and pastes it elsewhere', () => {
    const [line, corrected] = ['Daybreak, gentlemen!', 'Daybreak, gentleman!']
    const { editor, text } = pageWith(`A|${line}|B`, edit('A', `${corrected}|A`), edit(line, ''))
    const { view } = editor
    const clipboardData = clipboard()
    // “A” fills 0 to 3, so the line begins at 4. The cut takes its text and leaves an empty
    // paragraph, which is still there in the expected page.
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4, 4 + line.length)))
    fireEvent.cut(view.dom, { clipboardData })
    const end = Selection.atEnd(view.state.doc)
    // A new paragraph at the end receives the paste. The line is then in a place that neither edit
    // knows.
    view.dispatch(view.state.tr.setSelection(end).split(end.from))
    fireEvent.paste(view.dom, { clipboardData })
    acceptSuggestions(editor)
    // The pasted line goes, as the cut wants, and the corrected one stands above “A”. The danger
    // would be a page with neither of the two.
    expect(text()).toBe(`${corrected}|A|<p></p>|B`)
  })

  // Straight quotes and apostrophes throughout, which the paste turns into curly ones. So the
  // pasted words differ from both the quotation and the clipboard.
  const SAID = `"It's late," she said. "Nobody's up."`

  test.each<[string, string, string, string]>([
    ['a new paragraph', SAID, `${SAID}|He left.`, '“It’s late,” she said. “Nobody’s up.”|He left.'],
    ['a correction', `It's late`, 'It is late', '“It is late,” she said. “Nobody’s up.”'],
    ['a cut', ` "Nobody's up."`, '', '“It’s late,” she said.'],
    ['a correction and a cut', SAID, `"It's early," she said.`, '“It’s early,” she said.'],
    ['a change to italics', `Nobody's up`, `*Nobody's* up`, '“It’s late,” she said. “*Nobody’s* up.”'],
  ])('%s goes along with words whose straight quotes are curled as they are pasted', (_, find, replace, expected) => {
    // Once with the paragraph before it and once alone, from 1 or from 12, as a paste of several
    // paragraphs and one within a paragraph take different ways into the page.
    for (const taken of [`Ann woke.|${SAID}`, SAID]) {
      const { editor, text } = pageWith(`Ann woke.|${SAID}|B.`, edit(find, replace))
      const { view } = editor
      const clipboardData = clipboard()
      const from = taken === SAID ? 12 : 1
      const selected = TextSelection.create(view.state.doc, from, 12 + SAID.length)
      view.dispatch(view.state.tr.setSelection(selected))
      fireEvent.cut(view.dom, { clipboardData })
      // Another page is loaded between the cut and the paste, so the suggestions have to be
      // carried along with the words.
      replaceEditorText(editor, 'C.', 'markdown')
      const end = Selection.atEnd(view.state.doc)
      view.dispatch(view.state.tr.setSelection(end).split(end.from))
      fireEvent.paste(view.dom, { clipboardData })
      acceptSuggestions(editor)
      // The replacement is written with straight quotes as well. In the result they must be curled
      // like those around them, also inside the new words.
      expect(text()).toBe(`C.|${taken === SAID ? '' : 'Ann woke.|'}${expected}`)
    }
  })

  test('of two corrections alike, one goes along with its sentence', () => {
    const { editor, text } = pageWith('No. It rained. No.|B.', edit('No. It rained. No.', 'Yes. It rained. Yes.'))
    // Takes out the second “No.” with its space, 15 to 19, and puts it behind “B.”. The correction
    // that stays must not be applied twice, nor jump to the pasted word.
    editor.view.dispatch(editor.state.tr.delete(15, 19))
    editor.view.dispatch(editor.state.tr.insertText(' No.', editor.state.doc.content.size - 1))
    acceptSuggestions(editor)
    expect(text()).toBe('Yes. It rained.|B. No.')
  })

  test('a new sentence stays when the author replaces a word of the page that it happens to share with another change', () => {
    const page = 'She lit the lamp.|It rained all day.|He had a lamp.'
    const edits = [
      edit('She lit the lamp.', 'She lit the candle.'),
      edit('It rained all day.', 'It rained all day. The lamp smoked.'),
    ]
    const { editor, text } = pageWith(page, ...edits)
    // The author replaces “lamp”, at 13 to 17, which ends the first suggestion. “The lamp smoked.”
    // also has this word, but as new text of its own, so it must still come. The paragraph below
    // keeps its lamp too.
    editor.view.dispatch(editor.state.tr.insertText('torch', 13, 17))
    acceptSuggestions(editor)
    expect(text()).toBe('She lit the torch.|It rained all day. The lamp smoked.|He had a lamp.')
  })

  test('a paragraph still moves when the author corrects a word beside it as the editor did', () => {
    const edits = [edit('I saw teh sea.', 'I saw the sea.|It rained all day.'), edit('It rained all day.', '')]
    const { editor, shown, text } = pageWith('I saw teh sea.|B|It rained all day.', ...edits)
    // “teh” goes from 7 to 10. The first letter replaces it and the next two are inserted, so for
    // a while the word is neither hers nor the editor's.
    for (const [at, letter] of [...'the'].entries())
      editor.view.dispatch(editor.state.tr.insertText(letter, 7 + at, at === 0 ? 10 : 7 + at))
    // The correction is made, and two pairs of buttons remain, for the two ends of the move. Both
    // edits were needed for that: one of them had the correction and the new paragraph in it.
    expect(shown('.sugg-actions')).toEqual(['✓✕', '✓✕'])
    acceptSuggestions(editor)
    expect(text()).toBe('I saw the sea.|It rained all day.|B')
  })

  test('no end of a move is accepted while the author writes at the other', () => {
    const edits = [edit('I saw teh sea.', 'I saw the sea as it rained all day.'), edit(' as it rained all day', '')]
    const { editor, shown, text } = pageWith('I saw teh sea.|B|Ann left as it rained all day.', ...edits)
    // Leaves “t” for “teh”, a word half written. The suggestion to which the moved words go
    // changes just this word, so it is hidden, and its other end far below must be hidden as well.
    editor.view.dispatch(editor.state.tr.insertText('t', 7, 10))
    expect(shown('.sugg-actions')).toEqual([])
    acceptSuggestions(editor)
    // Accepting now leaves both paragraphs alone. Cutting the words below would lose them, as they
    // could not be put in above.
    expect(text()).toBe('I saw t sea.|B|Ann left as it rained all day.')
  })

  test('a sentence of one word, which is to move, stands nowhere once the author has replaced it', () => {
    const edits = [edit('Ann ran. Stop.', 'Ann ran. Bob sat.'), edit('It rained.', 'It rained. Stop.')]
    const { editor, text } = pageWith('Ann ran. Stop.|It rained.', ...edits)
    // The sentence “Stop.” is replaced and is nowhere on the page any more. Its other end must not
    // bring it in behind “It rained.”, and the new “Halt.” is hers and stays.
    editor.view.dispatch(editor.state.tr.insertText('Halt.', 10, 15))
    acceptSuggestions(editor)
    expect(text()).toBe('Ann ran. Halt.|It rained.')
  })

  test('a sentence of one word, which is to move, is not back once the author has taken it out and writes on elsewhere', () => {
    const page = 'Ann ran. Stop! The boat left the port.'
    const { editor, text } = pageWith(page, edit(page, 'Ann ran off. The boat left the port. Stop!'))
    editor.view.dispatch(editor.state.tr.delete(10, 16))
    // After “Stop! ” has gone, “boat” stands at 14 to 18. Changing it gives the suggestion a
    // reason to look at its words again, and this must not revive the sentence at the end. Only
    // “off” is still added.
    editor.view.dispatch(editor.state.tr.insertText('ship', 14, 18))
    acceptSuggestions(editor)
    expect(text()).toBe('Ann ran off. The ship left the port.')
  })

  test('a sentence is not doubled when the author moves the paragraph beside which it was to stand', () => {
    const { editor, text } = pageWith(
      'It rained all day.|She left.',
      edit('It rained all day.|She left.', 'She left. It rained all day.'),
    )
    const { doc } = editor.state
    editor.view.dispatch(editor.state.tr.delete(0, 20))
    // “She left.” fills 0 to 11, so the first paragraph now stands behind it. The editor wanted
    // the same order, within one paragraph, so a second copy of the sentence would be the mistake
    // to avoid.
    editor.view.dispatch(editor.state.tr.insert(11, doc.child(0)))
    acceptSuggestions(editor)
    expect(text()).toBe('She left.|It rained all day.')
  })

  test('nothing moves twice when the author exchanges words of a paragraph and of the one to which it was to move', () => {
    const stood = 'k1 k2. m1 m2 m3 m4 m5 m6 m7.'
    const { editor, text } = pageWith(
      `a1 a2 a3.|g1 g2 g3 g4.|c1 c2 c3 c4 c5 c6 c7 c8 c9.|${stood}`,
      edit('a1 a2 a3.|g1 g2 g3 g4.', 'a1 a2 a3.'),
      edit(stood, `g1 g2 g3 g4.|${stood}`),
    )
    // The later range is changed first, so the positions of the earlier one still hold. Each
    // paragraph now starts or continues with words of the other, and both the cut and the addition
    // could take the wrong one for theirs.
    editor.view.dispatch(editor.state.tr.insertText('g1 g2 g3', 62, 70).insertText('m1 m2 m3', 12, 20))
    editor.view.dispatch(editor.state.tr.insertText('new', 29, 31))
    acceptSuggestions(editor)
    // The move is dropped altogether, and all her words stand where she has put them.
    expect(text()).toBe('a1 a2 a3.|c1 new c3 c4 c5 c6 c7 c8 c9.|m1 m2 m3 g4.|k1 k2. g1 g2 g3 m4 m5 m6 m7.')
  })

  test('what the editor has put before a sentence that the author has taken out since can be accepted', () => {
    const sentence = 'She had never liked gulls, not even when she was a child. '
    const { editor, text } = pageWith(
      `It was so. ${sentence}Without him she slept.|B`,
      edit(`It was so. ${sentence}Without him she slept.`, `It was so. Without him she slept.|${sentence.trim()}`),
    )
    // Takes the sentence out from 12 on. The editor had put it behind the others, so what is left
    // on the page matches his text apart from the sentence that she does not want.
    editor.view.dispatch(editor.state.tr.delete(12, 12 + sentence.length))
    acceptSuggestions(editor)
    // Accepting must not bring it back as the paragraph that he had made of it.
    expect(text()).toBe('It was so. Without him she slept.|B')
  })

  // Letters are typed right beside the changed word, so that the two touch until a space follows.
  // “old ” before “mat” is for three letters “omat”, “olmat”, “oldmat”, and none of these may end
  // the change.
  test.each([
    ['She sold ribbons there', 'She sold mirrors there', 10, 'fine ', 'She sold fine mirrors there'],
    ['She sold ribbons there', 'She sold mirrors there', 17, ', too,', 'She sold mirrors, too, there'],
    ['She sold ribbons', 'Ann sold ribbons', 1, 'Later ', 'Later Ann sold ribbons'],
    ['It was old', 'It was ancient', 11, ', old as Nell', 'It was ancient, old as Nell'],
    ['under the mat', 'under the mat by the stove', 11, 'old ', 'under the old mat by the stove'],
    ['under the mat, by', 'under the mat in there, by', 14, 's', 'under the mats in there, by'],
  ])(
    'in “%s”, a change to “%s” outlasts letters that are typed and rubbed out against its word',
    (find, replace, at, typed, made) => {
      const { editor, outcomes, text } = pageWith(`${find}, then.`, edit(find, replace))
      for (const [index, letter] of [...typed].entries())
        editor.view.dispatch(editor.state.tr.insertText(letter, at + index))
      // Checked before accepting: an outcome on the way would mean that the change was dropped and
      // found again, or lost.
      expect(outcomes).toEqual([])
      acceptSuggestions(editor)
      expect(text()).toBe(`${made}, then.`)
    },
  )

  // A comma that changes its place is a cut in one spot and an addition in another. In the first
  // row the words typed behind it do not disturb that. In the second she writes where the comma
  // was to come, so the old commas stay.
  test.each([
    ['A fool but, in short, fed.', 'A fool, but in short, fed.', ' fed', ' well', 'A fool, but in short, well fed.'],
    [
      'It rained and, so, we stayed.',
      'It rained, and so we stayed.',
      ' and',
      ' hard',
      'It rained hard and, so, we stayed.',
    ],
  ])(
    'in “%s”, signs change their places, “%s”, though the author writes beside them',
    (page, becomes, at, typed, expected) => {
      const { editor, text } = pageWith(page, edit(page, becomes))
      const start = page.indexOf(at) + 1
      for (const [index, letter] of [...typed].entries())
        editor.view.dispatch(editor.state.tr.insertText(letter, start + index))
      acceptSuggestions(editor)
      expect(text()).toBe(expected)
    },
  )

  test.each([
    ['It was very cold', 'It was cold', 'very'],
    ['They had all gone home', 'They all went home', 'had'],
    ['It rained for days, then', 'It rained for days on end, then', 'days'],
  ])('in “%s”, a change to “%s” comes back whole when “%s” is typed anew', (find, replace, word) => {
    const at = find.indexOf(word) + 1
    // Three ways to spoil the word before it is typed anew: a letter too many, its last one
    // missing, or nothing left of it. For “very” these are “veryk”, “ver” and the empty string.
    for (const typed of [`${word}k`, word.slice(0, -1), '']) {
      const { editor, text } = pageWith(find, edit(find, replace))
      editor.view.dispatch(editor.state.tr.insertText(typed, at, at + word.length))
      editor.view.dispatch(editor.state.tr.insertText(word, at, at + typed.length))
      acceptSuggestions(editor)
      // The quoted words are whole again, so the full replacement must come out, with no part of
      // the change lost on the way.
      expect(text()).toBe(replace)
    }
  })

  test.each([
    ['Ann saw boats.', 'Ann saw the boats.', 'saw', ' green', 'Ann saw green boats.'],
    ['Ann saw boats.', 'Ann saw the boats.', 'saw', ' and drew', 'Ann saw and drew boats.'],
    ['The soup was hot, salty.', 'The soup was hot and salty.', 'hot,', ' and', 'The soup was hot and salty.'],
    ['A tall man sat.', 'A man sat.', 'tall', ', thin', 'A tall, thin man sat.'],
    ['A tall man sat.', 'A man sat.', 'A', ' thin,', 'A thin, tall man sat.'],
    ['A tired old man sat.', 'A tired man sat.', 'tired', ',', 'A tired, old man sat.'],
    ['She slowly sat down.', 'She sat down.', 'slowly', ' and quietly', 'She slowly and quietly sat down.'],
    ['He smiled sadly at us.', 'He smiled at us.', 'sadly', ' and waved', 'He smiled sadly and waved at us.'],
    ['The man only smiled.', 'The man smiled.', 'man', ', however,', 'The man, however, only smiled.'],
  ])(
    'on “%s”, which an editor makes “%s”, the author types behind “%s”, or before the next word, “%s”',
    (page, becomes, last, typed, expected) => {
      const at = page.indexOf(last) + last.length + 1
      // Typing “ green” behind “saw” and typing “green ” before “boats” give the same text by
      // different positions. Rows that begin with a space are tried both ways, the second time one
      // position later.
      const beforeNext = typed.startsWith(' ') ? [[at + 1, `${typed.slice(1)} `] as const] : []
      for (const [start, words] of [[at, typed] as const, ...beforeNext]) {
        const { editor, text } = pageWith(page, edit(page, becomes))
        for (const [index, letter] of [...words].entries())
          editor.view.dispatch(editor.state.tr.insertText(letter, start + index))
        acceptSuggestions(editor)
        // A small addition or cut makes sense only beside the words it was made for. “the” is not
        // put before “green”, and “tall” is not cut once “, thin” depends on it. If she has typed
        // the same “and” as the editor, only his comma is dropped.
        expect(text()).toBe(expected)
      }
    },
  )

  // An editor shortens a sentence, and the author continues just the part that he would cut. If
  // cutting would leave her words without what they refer to, the page stays. The fifth column is
  // empty for these rows and has the page where a cut is still possible.
  test.each([
    ['The letter was from his sister, who never wrote.', 'The letter was from his sister.', 'wrote', ' to anybody', ''],
    ['Pia sold the goat because it bit the postman.', 'Pia sold the goat.', 'postman', ' twice', ''],
    ['Slowly Berta unpicked the hem.', 'Berta unpicked the hem.', 'Slowly', ', stitch by stitch,', ''],
    ['“Nobody asked you,” growled Boris.', '“Nobody asked you.”', 'Boris', ' into his collar', ''],
    ['She wore a heavy cloak.', 'She wore a cloak.', ' a', ' very', ''],
    ['He walked home in the rain.', 'He walked home.', 'rain', ', whistling', 'He walked home in the rain, whistling.'],
    ['He walked home in the rain.', 'He walked home.', 'rain', '. She stayed', 'He walked home. She stayed.'],
    [
      'He took the soup, the bread, the wine.',
      'He took the soup, the wine.',
      'soup, ',
      'the fish, ',
      'He took the soup, the fish, the bread, the wine.',
    ],
    ['I sat and hid and ran.', 'I sat and ran.', 'sat and ', 'laughed and ', 'I sat and laughed and hid and ran.'],
  ])(
    'of “%s”, which an editor makes “%s”, nothing is cut that the author needs behind “%s” for “%s”, on the open page or a closed one',
    (page, becomes, last, typed, expected) => {
      const hers = page.replace(last, last + typed)
      // First on a closed page that already has her words, to which the edit is applied without
      // any record of her typing.
      expect(saved(acceptInDoc(parse(hers), [edit(page, becomes)]).doc)).toBe(expected || hers)
      const at = page.indexOf(last) + last.length + 1
      for (const isTakenBack of [false, true]) {
        const { editor, text } = pageWith(page, edit(page, becomes))
        const { view } = editor
        for (const [index, letter] of [...typed].entries()) view.dispatch(view.state.tr.insertText(letter, at + index))
        pauseWriting(editor)
        // Takes her words back letter by letter from the end. The pause before has let the change
        // end or wait, and it must still return in full once the old text is restored.
        for (let end = at + typed.length; isTakenBack && end > at; end--)
          view.dispatch(view.state.tr.delete(end - 1, end))
        acceptSuggestions(editor)
        expect(text()).toBe(isTakenBack ? becomes : expected || hers)
      }
    },
  )

  test.each([
    ['A kind old man sat.', 'A kind man slept.', ' old', ', old, wise', 'A kind, old, wise man sat.'],
    ['There sat an old man.', 'Here sat a man.', ' an old', ', an old, wise', 'There sat, an old, wise man.'],
  ])(
    'on “%s”, which an editor makes “%s”, the author types over “%s”, with its space, “%s”',
    (page, becomes, was, now, expected) => {
      const { editor, text } = pageWith(page, edit(page, becomes))
      // The replaced words include the space before them, so the typed ones begin with a comma
      // right behind “kind”. No part of the editor's change to the sentence is applied after that.
      typeOver(editor, was, now)
      acceptSuggestions(editor)
      expect(text()).toBe(expected)
    },
  )

  const HEN = 'The old hen ran home late.'

  test.each(['ld h', 'en r'])('a change is whole again once the author has put back “%s”', (words) => {
    const { editor, shown } = pageWith(HEN, edit(HEN, 'The hen came home very late.'))
    const { view } = editor
    const marks = shown('[data-sugg]')
    // Both pieces cross the gap between two words and take part of each: “ld h” touches “old” and
    // “hen”. The cut of one word and the kept one beside it are damaged together.
    const at = HEN.indexOf(words) + 1
    view.dispatch(view.state.tr.delete(at, at + words.length))
    view.dispatch(view.state.tr.insertText(words, at))
    // The marks must be exactly the former ones, so no word may have come back unmarked or in
    // another piece.
    expect(shown('[data-sugg]')).toEqual(marks)
  })

  test('a change of several words ends when the author takes out the paragraph', () => {
    const { editor } = pageWith(`A|${HEN}|B`, edit(HEN, 'The hen came home very late, then.'))
    // The range goes from the opening of the middle paragraph to its closing, which are two
    // positions more than its text. Nothing is left of the words, so the change must not attach
    // itself to “A” or “B”.
    editor.view.dispatch(editor.state.tr.delete(3, 5 + HEN.length))
    pauseWriting(editor)
    expect(saved(editor.state.doc)).toBe('A|B')
    expect(suggestionItems(editor.state)).toEqual([])
  })

  const RAINED = 'It rained for days. A boy sang.'

  // Two changes in one passage: that of an editor and that of the author, who writes over some
  // words afterwards. Hers always stay as written. His are applied where they still make sense, as
  // with “on end” when only “boy” has changed, and dropped where they hung on words that she has
  // replaced, as when “days.” becomes “weeks, and then it snowed.”.
  test.each([
    [
      RAINED,
      'days',
      'days on end',
      'days.',
      'weeks, and then it snowed.',
      'It rained for weeks, and then it snowed. A boy sang.',
    ],
    [RAINED, 'days', 'days on end', 'for days.', 'again.', 'It rained again. A boy sang.'],
    [RAINED, 'days', 'days *on end*', 'days.', 'hours (two).', 'It rained for hours (two). A boy sang.'],
    [RAINED, 'days', 'days on end', 'boy', 'child', 'It rained for days on end. A child sang.'],
    ['娘が窓を落した。', '落した', '開けた', '娘', '女', '女が窓を開けた。'],
    [RAINED, 'A', 'A small', 'boy', 'girl, now old,', 'It rained for days. A girl, now old, sang.'],
    [RAINED, 'boy', 'small boy', 'A boy', 'The girl', 'It rained for days. The girl sang.'],
    [RAINED, 'rained', 'rained hard', 'It rained for days. ', '', 'A boy sang.'],
    [RAINED, 'days.', 'days. Nobody slept.', 'days.', 'hours!', 'It rained for hours! Nobody slept. A boy sang.'],
    [RAINED, 'days.', 'days. Nobody slept.', 'days.', 'Mr. Dunn.', 'It rained for Mr. Dunn. Nobody slept. A boy sang.'],
    [
      RAINED,
      'days.',
      'days. Nobody slept.',
      '.',
      ', and how.',
      'It rained for days, and how. Nobody slept. A boy sang.',
    ],
    [RAINED, 'A', 'Nobody slept. A', '. A', ', and a', 'It rained for days, and a boy sang. Nobody slept.'],
    [RAINED, 'A boy sang.', '“A boy sang.”', 'sang.', 'ran!', 'It rained for days. “A boy ran!”'],
    ['Da lag ein Brief, und er las.', 'Brief', '„Brief“', 'Brief', 'Zettel', 'Da lag ein Zettel, und er las.'],
    ['It was dry. A dog ran.', 'dry', 'dry, at last', '. A', ' and a', 'It was dry and a dog ran.'],
    ['It was dry. Ann ran.', 'dry', 'dry, at last', '.', ' as', 'It was dry as Ann ran.'],
    ['It was dry. Ann ran.', 'dry', 'dry (at last)', '.', ' and hot.', 'It was dry and hot. Ann ran.'],
    ['One boat sank.', 'One boat', 'One small boat', ' ', ' very small ', 'One very small boat sank.'],
    [
      'The harbor road. I walk.',
      'harbor road. I walk',
      'harbour road. I walked',
      'harbor road',
      'harbour road',
      'The harbour road. I walked.',
    ],
    [
      'I walk. He met us. It rains.',
      'walk. He met us. It rains',
      'walked. He saw us. It rained',
      'He met us. ',
      '',
      'I walked. It rained.',
    ],
    [
      'I walk. He met us. It rains.',
      'walk. He met us. It rains',
      'walked. He saw us. It rained',
      'He met us',
      'Ann came',
      'I walked. Ann came. It rained.',
    ],
    [
      'Cats and dogs ran. I walk.',
      'Cats and dogs ran. I walk',
      'Dogs and cats ran. I walked',
      ' and dogs',
      '',
      'Cats ran. I walked.',
    ],
    ['She ran home and ate.', 'home and ate', 'home, ate', 'home', '', 'She ran  and ate.'],
    ['She saw old boats.', 'old boats', 'big old white boats', 'old', '', 'She saw  boats.'],
    ['Cats and dogs ran.', 'Cats and dogs', 'Dogs and cats', 'Cats', 'Dogs', 'Dogs and dogs ran.'],
    ['“No,” said Al. It rained.', 'Al', 'Al softly', 'Al. It ', '', '“No,” said rained.'],
    ['Red, green, blue.', 'Red, green', 'Green, red', 'blue', 'white', 'Red, green, white.'],
    ['He slowly walked on.', 'slowly walked', 'walked slowly', 'walked', 'ran', 'He ran slowly on.'],
    [
      'I sat. I ran. It rains.',
      'I sat. I ran. It rains',
      '“I sat. I ran.” It rained',
      'I sat. ',
      '',
      // Letter by letter, or at once.
      ['“I ran.” It rained.', 'I ran. It rained.'],
    ],
    [
      'I sat. He ran off.|It rains.',
      'sat. He ran off.|It rains',
      'sat.|He ran off. It rained',
      ' He ran off.',
      '',
      'I sat.|It rained.',
    ],
    [
      'Rain fell on us.|A boy sang at night. She rose early.',
      'us.|A boy sang at night. She',
      'us. A boy sang at night.|She',
      'boy',
      'girl',
      'Rain fell on us. A girl sang at night.|She rose early.',
    ],
    ['I sat. He ran.|It rains.', 'ran.|It rains.', 'ran. It rained.', ' He ran.', '', 'I sat. It rained.'],
    [
      'I sat by the sea.|He ran. So it goes.',
      'sea.|He ran. So',
      'sea. He ran.|So',
      'sat',
      'stood',
      'I stood by the sea. He ran.|So it goes.',
    ],
    [
      'I sat. He ran.|It rains.',
      'I sat. He ran.|It',
      'I sat. A boy sang. He ran. It',
      'He ran.',
      '',
      'I sat. A boy sang. It rains.',
    ],
    ['“Yes.”', '“Yes.”', 'She laughed!', '”', '” Bob sat.', 'She laughed! Bob sat.'],
    ['It was late but we ran.', 'late', 'late,', ' but we', '. We', 'It was late. We ran.'],
    ['It was late but we ran.', 'late', 'late,', 'late', 'late again', 'It was late again but we ran.'],
    ['It was cold – or so.', 'cold', 'cold and wet', 'cold', 'dark', 'It was dark and wet – or so.'],
    ['They went in.', 'in', 'out', 'in', 'inside', 'They went inside.'],
    ['It rained. She slept all day.', 'slept all day', 'slept', 'She slept', 'We sat', 'It rained. We sat.'],
    ['It rained. She slept all day.', 'slept all day', 'slept', 'She slept ', '', 'It rained. all day.'],
    ['He nodded. A boy sang.', 'nodded', 'nodded, said Ann', 'He nodded', 'It rained', 'It rained. A boy sang.'],
    ['They went home.', 'home', 'home slowly', 'home', 'to St. Ives', 'They went to St. Ives.'],
    ['Outside, the dog barked.', 'dog', 'dog, a pug,', 'the dog', 'a fox', 'Outside, a fox barked.'],
    ['She saw us and smiled.', ' and smiled', '', 'us', 'us,', 'She saw us, and smiled.'],
    ['She saw us and smiled.', ' and smiled', '', '.', ' at Ann.', 'She saw us and smiled at Ann.'],
    ['It rained. A boy sang. Ann left.', ' A boy sang.', '', 'A', 'Then, A', 'It rained. Then, A boy sang. Ann left.'],
    [
      'It was dry dry. A boy sang. Ann left.',
      'dry dry. A boy sang.',
      'dry.',
      ' A boy sang.',
      '',
      'It was dry. Ann left.',
    ],
    [
      'It was very dark. A boy sang. Ann left.',
      'very dark. A boy sang.',
      'dark.',
      'A',
      'Then, A',
      'It was dark. Then, A boy sang. Ann left.',
    ],
    ['It rained. A boy sang. He ran. Ann left.', ' A boy sang. He ran.', '', ' He ran.', '', 'It rained. Ann left.'],
    [
      'It was very dark. A boy sang. He ran. Ann left.',
      'very dark. A boy sang. He ran.',
      'dark.',
      ' He ran.',
      '',
      'It was dark. Ann left.',
    ],
    [
      'It was dry and hot. A boy sang. Ann left.',
      'dry and hot. A boy sang.',
      'dry.',
      '. ',
      '. He ran. ',
      'It was dry. He ran. Ann left.',
    ],
    ['It rained.|A boy sang.|Ann left.', 'A boy sang.', '', 'A', 'So A', 'It rained.|So A boy sang.|Ann left.'],
    ['It rained. He ran.|A boy sang.|So?', ' He ran.|A boy sang.', '', 'rained', 'poured', 'It poured.|So?'],
    ['It rained. A boy sang. Ann left.', ' A boy sang.', '', 'd. ', 'd. He ran. ', 'It rained. He ran. Ann left.'],
    [
      'It hissed.|Nell had heard it.',
      'hissed.|Nell',
      'hissed, but Nell',
      'heard',
      'known',
      'It hissed, but Nell had known it.',
    ],
    [
      'Ann woke.|Rain fell.',
      'Ann woke.|Rain fell.',
      'A storm broke out.',
      'woke',
      'rose',
      'A storm broke out.|Ann rose.',
    ],
    [
      'Ann woke.|Rain fell.',
      'Ann woke.|Rain fell.',
      'A storm broke out.',
      'fell',
      'poured',
      'A storm broke out.|Rain poured.',
    ],
    ['Ann woke. Rain fell. So?', 'Ann woke. Rain fell.', 'A storm broke out.', 'Ann woke. ', '', 'Rain fell. So?'],
    ['Ann woke. So?', 'Ann woke.', 'A storm broke. Nobody slept.', 'woke', 'rose', 'Ann rose. So?'],
    [
      'So it was very dark. Ann woke.',
      'very dark. Ann woke',
      'dark. A storm broke',
      'woke',
      'rose',
      'So it was dark. Ann rose.',
    ],
    [
      '“No,” he said. “She left.” It rained.',
      'said. “She',
      'said, “she',
      'rained',
      'poured',
      '“No,” he said, “she left.” It poured.',
    ],
    [
      'He wept. “Then go,” said Paul. “Nobody stays.”',
      'said Paul. “N',
      'said Paul, “n',
      'Nobody',
      'No one',
      'He wept. “Then go,” said Paul. “No one stays.”',
    ],
    [
      'He wept. “Then go,” said Paul. “Nobody stays.”',
      'said Paul. “N',
      'said Paul, “n',
      'Nobody',
      'Go! Nobody',
      'He wept. “Then go,” said Paul. “Go! Nobody stays.”',
    ],
    ['“Yes,” I said. “Come in.”', '“Yes,” I said. “', '“Yes. ', 'said', 'answered', '“Yes,” I answered. “Come in.”'],
    ['A long sad song began.', 'long', 'long and', 'sad ', '', 'A long song began.'],
    ['A long sad song began.', 'long', 'long and', 'long ', '', 'A sad song began.'],
    ['A long sad song began.', 'long', 'long and', 'long', 'short', 'A short and sad song began.'],
    ['A small boat sank.', 'small', 'very small', 'small ', '', 'A boat sank.'],
    ['A small boat sank.', 'small', 'small wooden', 'small ', '', 'A boat sank.'],
    ['We ate bread and honey.', 'bread', 'both bread', 'bread and ', '', 'We ate honey.'],
    ['The lamp there went out.', 'there', 'there, a new one,', 'there ', '', 'The lamp went out.'],
  ])(
    'on “%s”, a change of “%s” to “%s” and the author’s of “%s” to “%s” give “%s”',
    (page, was, becomes, old, written, expected) => {
      // The quotation is once the whole page and once just the changed words. In the second case
      // there is less text to find the place by.
      for (const find of [page, was])
        for (const isByKey of [true, false]) {
          // The replacement is made within the quotation, so that both forms ask for the same
          // change of the page.
          const { editor, text } = pageWith(page, edit(find, find.replace(was, becomes)))
          // Breaks count two characters after `expand`, so the index also fits the positions in a
          // second or third paragraph.
          const start = expand(page).indexOf(old) + 1
          const { view } = editor
          // Key by key, the old words vanish from their last letter on before the new ones come.
          // Otherwise the first new letter replaces them all at once, as when a selection is typed
          // over. The page passes through different half-finished texts.
          if (isByKey)
            for (let at = start + old.length; at > start; at--) view.dispatch(view.state.tr.delete(at - 1, at))
          else view.dispatch(view.state.tr.insertText(written.slice(0, 1), start, start + old.length))
          for (const [index, letter] of [...written].entries())
            if (isByKey || index > 0) view.dispatch(view.state.tr.insertText(letter, start + index))
          acceptSuggestions(editor)
          // A row may list several acceptable pages, since in one of them the result depends on
          // how the words were removed. A single string becomes a list of one.
          expect([expected].flat()).toContain(text())
        }
    },
  )

  test.each([
    [
      'an addition and a cut',
      '',
      [edit('fell.', 'fell. It was noon.'), edit(' A cat slept.', '')],
      'Rain fell. It was noon.|B',
    ],
    ['two splits', '', [edit('fell. Orla', 'fell.|Orla'), edit('ring. A', 'ring.|A')], 'Rain fell.|A cat slept.|B'],
    [
      'two cuts, one of them from the paragraph before,',
      'Ann ran.|',
      [edit('Ann ran.|Rain fell. Orla', 'Orla'), edit(' A cat slept.', '')],
      'B',
    ],
  ])('%s are both made once the author has cut the sentence between them', (_, before, edits, expected) => {
    const { editor, text } = pageWith(`${before}Rain fell. Orla took the ring. A cat slept.|B`, ...edits)
    // The sentence begins 11 characters into its paragraph, plus one for the opening. With “Ann
    // ran.|” before it, ten more are counted: eight letters and signs, and the boundary.
    const start = expand(before).length + 12
    editor.view.dispatch(editor.state.tr.delete(start, start + 20))
    acceptSuggestions(editor)
    // When the sentence between them is gone, the two changes touch. Both must be made, and a
    // space that is left at the end of the line is ignored here.
    expect(text().replace('&#32;', '')).toBe(expected)
  })

  // A phrase is to change its place within a sentence, and the author takes it out. Moving is a
  // cut and an addition, and with the first impossible the second must not bring the phrase back.
  test.each([
    ['The soup was cold, indeed.', 'The soup, indeed, was cold.', ', indeed', '', 'The soup was cold.'],
    [
      'Al, who was deaf, led the choir.',
      'Al, who led the choir, was deaf.',
      ', who was deaf,',
      '',
      'Al led the choir.',
    ],
    ['She quickly closed the door.', 'She closed the door quickly.', 'quickly ', '', 'She closed the door.'],
    ['She, too, laughed at him.', 'She laughed at him, too.', ', too,', '', 'She laughed at him.'],
  ])(
    'of “%s”, which an editor has made “%s”, nothing moves once the author has written over “%s” with “%s”',
    (line, becomes, old, written, expected) => {
      // Alone, the suggestion has nothing left to do. With another sentence before it that is also
      // corrected, this part must still be applied.
      for (const [other, corrected] of [
        ['', ''],
        ['I walk. ', 'I walked. '],
      ] as const) {
        const suggested = edit(other + line, corrected + becomes, { id: 'x' })
        const { editor, outcomes, text } = pageWith(other + line, suggested)
        const start = text().indexOf(old) + 1
        editor.view.dispatch(editor.state.tr.insertText(written, start, start + old.length))
        acceptSuggestions(editor)
        // The outcome tells the two cases apart: “accepted” if “walked” was put in, “gone” if
        // nothing of the suggestion was left.
        expect([text(), outcomes]).toEqual([corrected + expected, [other ? 'x accepted' : 'x gone']])
      }
    },
  )

  test('while the author writes a word that was corrected, the sentence’s changes wait, and are not accepted', () => {
    const { editor, outcomes, shown, text } = pageWith(
      'They talk when he met us.',
      edit('They talk when he met us.', 'They talked when he saw us.'),
    )
    // “talk” ends at 10, so this makes “talke”, a word on its way. All marks of the sentence
    // disappear, also that of “met”, but no outcome is reported yet.
    editor.view.dispatch(editor.state.tr.insertText('e', 10))
    expect([shown('[data-sugg]'), outcomes]).toEqual([[], []])
    // Now the word is the one that the editor wanted. His correction of it is done, and only “saw”
    // is left to decide.
    editor.view.dispatch(editor.state.tr.insertText('d', 11))
    expect(shown('.sugg-ins')).toEqual(['saw'])
    // “talked” becomes “talks”, which is neither the old word nor his. The whole sentence is hers
    // then, and the rest of the suggestion ends with it.
    editor.view.dispatch(editor.state.tr.delete(10, 12).insertText('s', 10))
    acceptSuggestions(editor)
    expect([text(), outcomes, suggestionItems(editor.state)]).toEqual([
      'They talks when he met us.',
      [expect.stringContaining('gone')],
      [],
    ])
  })

  // The author changes a word for good, back, and again. What can still be accepted must be
  // visible: a suggestion without a mark would be decided unseen. The last column is the outcome
  // of the final acceptance, “gone” where her word has ended the change.
  test.each([
    ['It was late. He met us.', 'It was dark. He saw us.', 'late', 'early', 'It was early. He saw us.', ['accepted']],
    ['He slept late at sea.', 'He woke late at home.', 'slept', 'sat', 'He sat late at sea.', ['gone']],
    ['He kept it.', 'He had it.', 'kept', 'had', 'He had it.', ['accepted']],
    ['He kept it.', 'He had it.', 'kept', 'hadn’t', 'He hadn’t it.', ['accepted']],
  ])(
    'on “%s”, which an editor makes “%s”, the author’s pause after “%s” has become “%s” leaves nothing to decide without a mark',
    (page, becomes, old, written, accepted, expected) => {
      const { editor, outcomes, shown, text } = pageWith(`${page}|B`, edit(page, becomes, { id: 'x' }))
      const marks = shown('[data-sugg]')
      const write = (was: string, now: string) => {
        typeOver(editor, was, now)
        pauseWriting(editor)
        // After each pause there are as many buttons to accept as there are suggestions, so none
        // waits without a sign of itself.
        expect(shown('.sugg-accept')).toHaveLength(suggestionItems(editor.state).length)
      }
      write(old, written)
      write(written, old)
      expect(shown('[data-sugg]')).toEqual(marks)
      // The way there and back has left outcomes of its own, which do not matter. From here on
      // only the last change and the decision are counted.
      outcomes.length = 0
      write(old, written)
      // As after a restart.
      const anew = pageWith(text(), edit(page, becomes, { rebased: rebasedEdits(editor.state).get('x') }))
      // With the saved state, a page opened with her word must give the same text as the one on
      // which she wrote it.
      acceptSuggestions(anew.editor)
      expect(anew.text()).toBe(`${accepted}|B`)
      acceptSuggestions(editor)
      expect([text(), outcomes]).toEqual([`${accepted}|B`, expected.map((outcome) => `x ${outcome}`)])
    },
  )

  test('of paragraphs that an editor has rewritten as one, the author’s sentence stays in which she has changed a word', () => {
    const page = 'It was late. Ann sat down there.|Ben came home. He slept.'
    const { editor, text } = pageWith(`${page}|B`, edit(page, 'Nobody came home. Rain fell.'))
    // Two paragraphs with four sentences are to become one with two. The sentence in which she has
    // changed a word is kept as a paragraph of its own, while the three others are replaced.
    typeOver(editor, 'sat', 'stood')
    acceptSuggestions(editor)
    expect(text()).toBe('Ann stood down there.|Nobody came home. Rain fell.|B')
  })

  // The third column has the marks that remain when “late” is no longer on the page. Changes in
  // other sentences stay, while those that belong to the sentence with “early” go, and the same is
  // true of the accepted text.
  test.each([
    ['It was late. He saw a boat.', 'It was dark. He saw a ship.', ['boat', 'ship'], 'It was early. He saw a ship.'],
    [
      'It was so late. He saw a boat.',
      'It was dark. He saw a ship.',
      ['boat', 'ship'],
      'It was so early. He saw a ship.',
    ],
    ['He sat. It was late.', 'It was dark.', ['He sat.'], 'It was early.'],
    ['It was late. He sat.', 'It was dark.', [' He sat.'], 'It was early.'],
    ['It was late.', 'He sat. It was dark.', ['He sat. '], 'He sat. It was early.'],
    ['It was late. She ran.', 'It was dark. He sat. She ran.', ['He sat.'], 'It was early. He sat. She ran.'],
    ['It was late! She ran.', 'It was dark. She ran.', [], 'It was early! She ran.'],
    ['It was late. She ran.', 'It was dark! She sat.', ['ran', 'sat'], 'It was early. She sat.'],
  ])(
    'on “%s”, which an editor makes “%s”, only the marks of her sentence go while the author writes “early” for “late”',
    (page, becomes, marks, accepted) => {
      const START = 'Nobody spoke at all. '
      const change = edit(START + page, START + becomes)
      const { editor, shown, text } = pageWith(START + page, change)
      const words = () => shown('.sugg-del, .sugg-ins').map((part) => part?.trim())
      const all = words()
      // Compared before and after a pause, as the marks must neither wait for it nor change
      // because of it.
      const expectMarks = (expected: string[]) => {
        expect(words()).toEqual(expected.map((part) => part?.trim()))
        pauseWriting(editor)
        expect(words()).toEqual(expected.map((part) => part?.trim()))
      }
      typeOver(editor, 'late', 'early', () => expectMarks(marks))
      // On the way back, the marks of her sentence return with the fourth letter of “late” and not
      // before. Until then the page has “l”, “la” or “lat”.
      typeOver(editor, 'early', 'late', (index) => expectMarks(index < 3 ? marks : all))
      typeOver(editor, 'late', 'early', () => expectMarks(marks))
      // As if she had written that before she opened the review.
      const later = pageWith(text(), change)
      const trimmed = (all: string[]) => all.map((words) => words.trim())
      expect(trimmed(later.shown('.sugg-del, .sugg-ins'))).toEqual(trimmed(marks))
      for (const opened of [editor, later.editor]) acceptSuggestions(opened)
      expect([text(), later.text()]).toEqual([START + accepted, START + accepted])
    },
  )

  test('a change comes back once the author has written each of its old words again', () => {
    const page = 'It was late. He saw a boat.'
    const { editor, shown } = pageWith(page, edit(page, 'It was dark. He saw a ship.'))
    const marks = shown('[data-sugg]')
    // The two words are changed and put back in a crossed order, with a pause each time. The
    // sentence with the boat is whole again while the other is not, and only at the end are both.
    for (const [was, now] of [
      ['late', 'early'],
      ['boat', 'raft'],
      ['raft', 'boat'],
      ['early', 'late'],
    ] as const) {
      typeOver(editor, was, now)
      pauseWriting(editor)
    }
    expect(shown('[data-sugg]')).toEqual(marks)
  })

  test('a paragraph that the editor moves takes along what the author has written in it, and no change ends', () => {
    const { editor, text, outcomes } = pageWith(
      'One cat stopped.|Two dogs went on barking.|They slept.',
      edit('One cat stopped.|Two dogs went on barking.', 'Two dogs went on barking.|One cat stopped.'),
      edit('slept', 'stopped and slept'),
    )
    // Position 17 is the end of “One cat stopped.”, the paragraph that moves. The other edit adds
    // the word “stopped” below, which must not be confused with the one in this paragraph.
    editor.view.dispatch(editor.state.tr.insertText(' It purred.', 17))
    expect([outcomes.length, acceptSuggestions(editor), text()]).toEqual([
      0,
      true,
      'Two dogs went on barking.|One cat stopped. It purred.|They stopped and slept.',
    ])
  })

  // The last two columns are the range that the author deletes: a sentence, the text of a
  // paragraph, or a paragraph with its boundary. In each case the words go on which the change
  // depended, also for joining or parting.
  test.each([
    ['its sentence', 'It rained. Ann felt it. Bob left.', edit('felt', 'held'), 12, 25],
    ['the sentence of its two words', 'It rained. Ann felt it. Bob left.', edit('Ann felt', 'Anna held'), 12, 25],
    [
      'the text of a paragraph that was to be joined',
      'It rained.|Bob left.',
      edit('rained.|Bob', 'rained. Bob'),
      1,
      11,
    ],
    ['a paragraph that was to be joined', 'It rained.|Bob left.|B', edit('rained.|Bob', 'rained. Bob'), 13, 24],
    ['a paragraph that was to be parted', 'It rained and blew.|B', edit('rained and', 'rained|often and'), 0, 21],
  ])('a change ends with %s, and leaves nothing to decide', (_, page, suggested, from, to) => {
    const { editor, outcomes } = pageWith(page, suggested)
    editor.view.dispatch(editor.state.tr.delete(from, to))
    pauseWriting(editor)
    const { doc } = editor.state
    acceptSuggestions(editor)
    expect([outcomes, suggestionItems(editor.state)]).toEqual([[`${suggested.id} gone`], []])
    // Accepting after the end must leave the document as it is. An addition or a break that came
    // in now would stand among words that have nothing to do with it.
    expect(editor.state.doc.eq(doc)).toBe(true)
  })

  test('a paragraph is added below its own, also after what the author pastes over both ends and cuts there', () => {
    const { editor, text } = pageWith('A d.|B c.|E', edit('A d.', 'A d.|X'))
    // Replaces 4 to 11 by a copy of itself: from the full stop of the first paragraph to the end
    // of the second. The text stays the same, but the position behind the first paragraph's words
    // now lies in pasted content.
    editor.view.dispatch(editor.state.tr.replace(4, 11, editor.state.doc.slice(4, 11)))
    // First the end of “B c.” goes together with the boundary and the “E”, then “ d” from the
    // first line. The new paragraph still has to find the end of “A.”.
    editor.view.dispatch(editor.state.tr.delete(8, 14))
    editor.view.dispatch(editor.state.tr.delete(2, 4))
    acceptSuggestions(editor)
    expect(text()).toBe('A.|X|B')
  })

  test.each(['A b. C.', 'A b.|C.', ''])(
    'the change to “%s” keeps its mark when a new line below it is undone',
    (now) => {
      const { editor, shown } = pageWith('A b.|D.', edit('A b.', now))
      const marks = shown('[data-sugg]')
      // Position 5 is the end of “A b.”, where each of the three changes has its mark: an
      // addition, a new paragraph or a cut. A split and its undo must leave it on the same side.
      editor.commands.setTextSelection(5)
      editor.commands.splitBlock()
      editor.commands.undo()
      expect(shown('[data-sugg]')).toEqual(marks)
    },
  )

  test('redo accepts again, also after the undo of a cut of those words', () => {
    const { editor, text } = pageWith('A|It rained. B.|C', edit('It rained', 'It rained all night'))
    acceptSuggestions(editor)
    // `closeHistory` makes the cut a step of its own, so that the first undo takes back only this
    // and the second the acceptance.
    editor.view.dispatch(closeHistory(editor.state.tr).delete(3, 27))
    for (const step of ['undo', 'undo', 'redo'] as const) editor.commands[step]()
    // The words return with the undo of their cut, are unaccepted by the next, and accepted again
    // by the redo. No suggestion may be left over from either.
    expect([text(), suggestionItems(editor.state)]).toEqual(['A|It rained all night. B.|C', []])
  })

  test('redo accepts again what was rejected after the undo, which then takes back only that', () => {
    const { editor, outcomes, text } = pageWith('The cat sat.', edit('cat', 'dog'))
    acceptSuggestions(editor)
    editor.commands.undo()
    // The rejection changes no text, so the redo step is still there. It puts the editor's word
    // in, and the last decision is then an acceptance.
    rejectSuggestions(editor)
    editor.commands.redo()
    expect([text(), outcomes.at(-1)]).toEqual(['The dog sat.', 'cat accepted'])
    editor.commands.undo()
    // The undo goes back to how things stood before the redo: rejected, and not open as after the
    // first undo.
    expect([text(), outcomes.at(-1), suggestionItems(editor.state).length]).toEqual(['The cat sat.', 'cat rejected', 0])
  })

  test('redo accepts again where a list now ends the page, and an empty line follows it', () => {
    // Cutting “C” makes the list the end of the page, behind which an empty line is kept for the
    // cursor. The redo runs with that line present and must still leave no suggestion open.
    const { editor, text } = pageWith('A|- B|C', edit('A', 'A x'), edit('C', ''))
    acceptSuggestions(editor)
    editor.commands.undo()
    editor.commands.redo()
    expect([text(), suggestionItems(editor.state)]).toEqual(['A x|- B', []])
  })

  test('undo does not end a change of the words that it takes away', () => {
    const { editor, outcomes } = pageWith('A.', edit('A.', 'A.|The lights went out.'))
    // This change is about words that exist only because the first one was accepted.
    const other = edit('went out', 'died')
    acceptSuggestions(editor)
    expect(placeOnOpenPage(editor, [other])).toEqual({ 'went out': 'placed' })
    editor.commands.undo()
    // The undo takes these words off the page. That must not be reported as “gone”, as they can
    // return by redo, and then the change is placed again.
    expect(outcomes).toEqual(['A. accepted', 'A. placed'])
    editor.commands.redo()
    expect(outcomes.slice(2)).toEqual(['A. accepted', 'went out placed'])
    editor.commands.undo()
    acceptSuggestions(editor)
    // After a fresh acceptance in place of a redo, the paragraph is new text. The edit can still
    // be placed on it.
    expect(placeOnOpenPage(editor, [other])).toEqual({ 'went out': 'placed' })
  })

  test('a cut that the author has begun is gone once, whatever she undoes and redoes', () => {
    const { editor, outcomes } = pageWith('A|The long night|B', edit('The long night', '', { id: 'x' }))
    // “long ” goes from 8 to 13, so “The night” is left of a line that was to be cut as a whole.
    // That already ends the suggestion.
    editor.view.dispatch(editor.state.tr.delete(8, 13))
    pauseWriting(editor)
    // Now the remaining line goes as well, as a step of its own. Neither this nor its undo and
    // redo may report a second end or an acceptance.
    editor.view.dispatch(closeHistory(editor.state.tr).delete(3, 14))
    editor.commands.undo()
    editor.commands.redo()
    expect(outcomes).toEqual(['x gone'])
  })

  test('undo of a paste takes off the change of its words, and redo brings it back, also beside another change', () => {
    const { editor, outcomes } = pageWith('It rained.|B', edit('It rained', 'It snowed'), edit('B', 'C'))
    const paragraph = editor.state.doc.child(0)
    editor.view.dispatch(editor.state.tr.delete(0, paragraph.nodeSize))
    pauseWriting(editor)
    // The paste is a history step by itself. Undo removes the paragraph and its change with it,
    // redo brings both, and “B”, beside which it stands, reports nothing.
    editor.view.dispatch(closeHistory(editor.state.tr).insert(3, paragraph))
    outcomes.length = 0
    editor.commands.undo()
    editor.commands.redo()
    expect(outcomes).toEqual(['It rained gone', 'It rained placed'])
  })

  test('undo brings back all of a long page’s suggestions', () => {
    const lines = Array.from({ length: 150 }, (_, index) => `Line ${index}.`)
    const { editor } = pageWith(lines.join('|'), ...lines.map((line) => edit(line, `New ${line}`)))
    acceptSuggestions(editor)
    editor.commands.undo()
    // All are accepted in one step, and one undo has to restore each of them, however many there
    // are.
    expect(suggestionItems(editor.state)).toHaveLength(150)
  })

  test('a word that the author replaces everywhere leaves a long page’s suggestions, and takes no minutes', () => {
    const lines = Array.from({ length: 400 }, (_, index) => `Line ${index} has a word that was to go.`)
    const { editor, text } = pageWith(lines.join('|'), ...lines.map((line) => edit(line, line.replace(' to go', ''))))
    const { tr } = editor.state
    // “Verse” is a letter longer than “Line”, so each replacement shifts the later paragraphs by
    // one. The positions come from the old document and are mapped through what the transaction
    // has done so far.
    editor.state.doc.forEach((_, pos) => void tr.insertText('Verse', tr.mapping.map(pos + 1), tr.mapping.map(pos + 5)))
    const begun = performance.now()
    editor.view.dispatch(tr)
    // The limit is generous, as it is meant to catch work that grows out of proportion with the
    // number of suggestions and not to measure speed.
    expect(performance.now() - begun).toBeLessThan(20_000)
    acceptSuggestions(editor)
    // The cut at the end of each line is independent of the word at its start, so all 400 have to
    // survive the change.
    expect(text()).toBe(lines.map((line) => line.replace('Line', 'Verse').replace(' to go', '')).join('|'))
  })

  test('a change that an earlier text brings back stands there once after undo and redo', () => {
    const { editor } = pageWith('The cat sat.', edit('cat', 'dog'))
    acceptSuggestions(editor)
    // The page gets its earlier text back by a rewrite, not by undo, and the edit is then placed
    // anew. History and placement could each bring a copy of it, and only one may be there.
    rewritePage(editor, parsePageText('The cat sat.', 'markdown', editor.schema))
    placeOnOpenPage(editor, [edit('cat', 'dog')])
    editor.commands.undo()
    editor.commands.redo()
    expect(suggestionItems(editor.state)).toHaveLength(1)
  })

  test.each<[string, (editor: Editor) => void, string, string[]]>([
    ['accepted again', (editor) => acceptSuggestions(editor, ['cat']), 'The dog sat.', ['cat placed', 'cat accepted']],
    [
      'typed over',
      (editor) => {
        // “cat” at 5 to 8 becomes “cow” in a step of its own, which after the pause ends that
        // change.
        editor.view.dispatch(closeHistory(editor.state.tr.insertText('cow', 5, 8)))
        pauseWriting(editor)
      },
      'The cow sat.',
      ['cat placed', 'cat gone'],
    ],
  ])('of changes that an earlier text has brought back, undo and redo reach only the one %s', (_, act, now, news) => {
    const edits = [edit('cat', 'dog'), edit('sat', 'lay')]
    const { editor, outcomes, text } = pageWith('The cat sat.', ...edits)
    acceptSuggestions(editor)
    rewritePage(editor, parsePageText('The cat sat.', 'markdown', editor.schema))
    placeOnOpenPage(editor, edits)
    act(editor)
    outcomes.length = 0
    editor.commands.undo()
    editor.commands.redo()
    // “sat” was accepted with “cat” the first time. It is open again since the rewrite, and the
    // steps on “cat” must neither decide it nor report anything about it.
    expect([text(), outcomes, suggestionItems(editor.state).map(({ id }) => id)]).toEqual([now, news, ['sat']])
  })

  // Each key is a letter with the range that it replaces. The first row types “fat ” at 5 to 8.
  // The second deletes backwards from the full stop at 12 to the “a” at 6, which leaves “The c”.
  test.each([
    [
      'writes the change herself',
      'The fat cat sat.',
      [...'fat '].map((letter, at) => [letter, 5 + at, 5 + at] as const),
    ],
    ['deletes its words', 'The dog sat.', [12, 11, 10, 9, 8, 7, 6].map((at) => ['', at, at + 1] as const)],
  ])('one undo brings it back when the author %s letter by letter', (_, replace, keys) => {
    const { editor, outcomes } = pageWith('The cat sat.', edit('The cat sat.', replace))
    for (const key of keys) editor.view.dispatch(editor.state.tr.insertText(...key))
    pauseWriting(editor)
    const ended = outcomes.at(-1)
    // A single undo must reach the state before the first letter, as the letters were typed in one
    // go. Done twice, this shows that undo and redo do not wear the record out.
    for (const _ of ['once', 'again']) {
      editor.commands.undo()
      expect(suggestionItems(editor.state)).toMatchObject([{ original: 'The cat sat.', replace }])
      editor.commands.redo()
      expect([outcomes.at(-1), suggestionItems(editor.state)]).toEqual([ended, []])
    }
  })

  test('undo brings back what was accepted before the history forgot its oldest steps', () => {
    const { editor, outcomes } = pageWith('A|B', edit('B', 'C'))
    const write = (times: number) => {
      // `closeHistory` makes each letter a step of its own, so the count of steps is that of the
      // letters.
      for (let count = 0; count < times; count++) editor.view.dispatch(closeHistory(editor.state.tr.insertText('x', 1)))
    }
    write(115)
    acceptSuggestions(editor)
    write(10)
    // Ten steps for the later letters and one for the acceptance. The 115 before it are more than
    // the history keeps by default, which is 100, so the oldest were dropped and the record of the
    // suggestions must not have slipped.
    for (let count = 0; count < 11; count++) editor.commands.undo()
    expect(outcomes).toEqual(['B accepted', 'B placed'])
  })

  test('a rejection is undone only until the text changes', () => {
    const { editor, outcomes } = pageWith('The cat sat.', edit('cat', 'dog'))
    rejectSuggestions(editor)
    const press = (shiftKey: boolean) =>
      editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, shiftKey }))
    // With Shift the shortcut means redo, which has nothing to do with a rejection, so the list of
    // outcomes stays. Without it the suggestion returns.
    press(true)
    expect(outcomes).toEqual(['cat rejected'])
    press(false)
    expect(outcomes).toEqual(['cat rejected', 'cat placed'])
    rejectSuggestions(editor)
    editor.commands.insertContentAt(1, 'x')
    // After typing, undo belongs to the text. Bringing the rejected suggestion back would no
    // longer be what the author expects, so the call declines.
    expect(restoreRejectedSuggestion(editor)).toBe(false)
  })

  test('of two that overlap the first shows, and the other can be placed once that is decided', () => {
    const second = edit('cat sat', 'dog sat')
    const { editor, statuses, shown } = pageWith('The cat sat.', edit('The cat', 'The old cat'), second)
    // Both have a place on the page, but the first covers the words of the second, so there is
    // nothing to show for that one yet.
    expect([Object.values(statuses), showSuggestion(editor, second.id)]).toEqual([['placed', 'placed'], false])
    acceptSuggestions(editor)
    placeOnOpenPage(editor, [second])
    // “The old cat” is in the text now, and “cat sat” can be marked. The element that the author
    // is taken to has the focus class, and just the changed word is in it.
    expect([showSuggestion(editor, second.id), shown('.sugg-ins.sugg-focus')]).toEqual([true, ['dog']])
  })

  test.each([
    ['a change of the first word', edit('Then it', 'Later it'), 'She ran. Later it rained. He hid.'],
    ['a new first sentence', edit('Then it', 'It was late. Then it'), 'She ran. It was late. Then it rained. He hid.'],
    ['a cut of the last sentence', edit('She ran.', ''), 'Then it rained. He hid.'],
    ['a cut of the next paragraph', edit('Then it rained. He hid.', ''), 'She ran.'],
  ])('two paragraphs are joined, though it comes after %s', (_, first, joined) => {
    // One edit removes the break between the paragraphs, the other changes words right at that
    // break or takes out one of the paragraphs. Both must be open together, and joining must leave
    // a single space.
    const { editor, text } = pageWith('She ran.|Then it rained. He hid.', first, edit('ran.|Then', 'ran. Then'))
    expect(suggestionItems(editor.state)).toHaveLength(2)
    acceptSuggestions(editor)
    expect(text()).toBe(joined)
  })

  test('a change that ends without its mark does not come back among other words', () => {
    const { editor } = pageWith('It rained. Ann left.|The wind fell.', edit('Ann left.', ''))
    // Writes at the start of the page. With the default end nothing is replaced, and any longer
    // range is typed over.
    const write = (words: string, to = 1) => editor.view.dispatch(editor.state.tr.insertText(words, 1, to))
    withdrawSuggestions(editor, ['Ann left.'])
    write('So ')
    // The suggestion is first withdrawn from the page and its end is reported only now, with a
    // text change in between. Writing after that must not let it look for its words again, though
    // they are still there.
    endWithLastChange(editor, [{ id: 'Ann left.', outcome: 'gone' }])
    write('And')
    expect(suggestionItems(editor.state)).toEqual([])
  })

  test('a page that comes back from the cache does not repeat its last outcome', () => {
    const { editor, outcomes } = pageWith('The cat sat.', edit('cat', 'dog'))
    rejectSuggestions(editor)
    // The state of a page can be kept and set on the view again later. The last outcome is part of
    // what happened then, and must not be sent a second time.
    const parked = editor.state
    replaceEditorText(editor, 'Another page.', 'markdown')
    editor.view.updateState(parked)
    expect(outcomes).toEqual(['cat rejected'])
  })
})

test('the pieces of a long remark are read from the first', () => {
  // A remark of 10,000 characters is divided into three numbered pieces. The others around it are
  // short and show the general order.
  const remarks = ['First', ...reasonsOf('word '.repeat(2000)), 'Last'].map((reason) => edit('cat', 'cat', { reason }))
  const { doc } = insertNoteBlocks(parse('The cat sat.'), remarks, 'Ed')
  // Later remarks stand above earlier ones at the same paragraph, so “Last” is at the top. The
  // pieces of one remark are the exception and run from 1 to 3.
  expect(saved(doc).match(/First|Last|\d of \d/g)).toEqual(['Last', '1 of 3', '2 of 3', '3 of 3', 'First'])
})

test('remarks become Notes after their paragraph, and only once', () => {
  // `-->` would end the comment in which a Note is saved, so it must come out as `- ->`.
  const remarks = ['One --> two', 'Three'].map((reason) => edit('cat', 'cat', { reason, color: '#aa3355' }))
  const { doc } = insertNoteBlocks(parse('The cat sat.|<!-- NOTE: A cat? -->'), remarks, 'Ed (by Word)')
  const note = (text: string) => `<!-- NOTE (Ed, editor, #aa3355): ${text} -->`
  // The name is shortened to “Ed”, and the colour is saved with it. Both Notes stand before the
  // one that was there already.
  expect(saved(doc)).toBe(`The cat sat.|${note('Three')}|${note('One - -> two')}|<!-- NOTE: A cat? -->`)
  // A Note that was changed to be saved must still be recognized as the same remark, or each
  // import would add it again.
  expect(insertNoteBlocks(parse(saved(doc)), remarks, 'Ed').placed).toBe(0)
  // A house sends its author's own Notes back to her.
  expect(insertNoteBlocks(doc, [edit('cat', 'cat', { reason: 'A cat?' })], 'Saltmarsh').placed).toBe(0)
})

test('the changes view marks the page without changing it, and the page can be put back', () => {
  const earlier = 'In {{title}} the cat sat.|Gone for good.|Kept.'
  // Compared with the earlier text, a word differs, one paragraph is missing, a Note has come, and
  // another paragraph is new. The first line also has a field, which must survive as a field when
  // the page is put back.
  const { editor, shown, text } = pageWith(`In {{title}} the dog sat.|Kept.|${NOTE}|Brand new.`)
  const before = text()
  setChangesView(editor, changeMarksBy(editor.state.doc, parse(earlier)))
  // The list follows the order of the selectors, not that of the page. The Note is new as well but
  // is not marked as a new paragraph.
  expect(['.chg-del', '.chg-ins', '.chg-gone', '.chg-block'].flatMap(shown)).toEqual([
    'cat',
    'dog',
    'Gone for good.',
    'Brand new.',
  ])
  // Without an earlier text, each of the three paragraphs counts as new and as the author's. The
  // Note again does not.
  setChangesView(editor, changeMarksBy(editor.state.doc, undefined, 'author'))
  expect([shown('.chg-block.chg-author').length, shown('.chg-del')]).toEqual([3, []])
  setChangesView(editor, null)
  // The marks were taken off before, as the rewrite is a change of the page itself. It is one step
  // in the history, so one undo restores the page with its Note.
  rewritePage(editor, parsePageText(expand(earlier), 'markdown', editor.schema))
  expect([text(), shown('.chg-block')]).toEqual([earlier, []])
  editor.commands.undo()
  expect(text()).toBe(before)
})

/**
 * Nearly 20,000 characters, put between two changes to make them far apart.
 */
const LONG = 'Long ago. '.repeat(2000).trim()

// The earlier text has a suggestion in it that is only waiting on the present page. Putting that
// text back must not accept the suggestion silently. For “b” to “big b”, “A big b c.” therefore
// comes back as “A b c.”, while the rest of the earlier text is kept as it was.
test.each([
  ['beside the author’s own words', 'So a b c.|Hers.', edit('b', 'big b'), 'A big b c.', 'A b c.'],
  [
    'among them, in italics',
    'The *old Swan* now sank.',
    edit('Swan', 'Hen'),
    'The *old Hen* sank.',
    'The *old Swan* sank.',
  ],
  ['a paragraph that goes', 'So A|B|C', edit('B', ''), 'A|C', 'A|B|C'],
  ['a paragraph that comes', 'So A|C', edit('C', 'B|C'), 'A|B|C', 'A|C'],
  [
    'between changes that are far apart',
    `So A|${LONG}|B|${LONG}|C D`,
    edit('B', 'X'),
    `A|${LONG}|X|${LONG}|C`,
    `A|${LONG}|B|${LONG}|C`,
  ],
  ['of words that the author has cut', 'A', edit('B', 'X'), 'A|X', 'A|X'],
])('a page is put back without a suggestion that still waits: %s', (_, now, waiting, earlier, expected) => {
  // The transaction records what accepting would do to the present page. That is the part to take
  // out of the earlier text. In the last row the words are not on the page, so there is nothing to
  // take out, and “X” stays.
  const { tr } = acceptInDoc(parse(now), [waiting])
  expect(saved(earlierWithout(tr, parse(earlier)))).toBe(expected)
})

test('a list item that was cut is shown between the items, not inside the next one', () => {
  const { editor, shown } = pageWith('- Bread')
  setChangesView(editor, changeMarksBy(editor.state.doc, parse('- Rope\n- Bread')))
  // The child selector is the point here: the cut item must be drawn directly in the list, beside
  // “Bread”, as within that item it would look like a part of it.
  expect(shown('ul > .chg-gone')).toEqual(['Rope'])
})

test('a paragraph that was cut above a table is shown there, not inside the first cell', () => {
  const table = '| Day | Song |\n| --- | --- |\n| Monday | The Wind |'
  const editor = editorWith('')
  replaceEditorText(editor, table, 'markdown')
  const earlier = parsePageText(`She sang.\n\n${table}`, 'markdown', editor.schema)
  setChangesView(editor, changeMarksBy(editor.state.doc, earlier))
  // `:scope >` accepts only direct children of the page, so a mark that had slipped into the
  // header cell of the table would not be found.
  const shown = editor.view.dom.querySelectorAll(':scope > .chg-gone')
  expect([...shown].map(({ textContent }) => textContent)).toEqual(['She sang.'])
})
