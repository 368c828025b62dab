/*
 * Tests how an AI app's highlights follow their words through typing, undo, cutting and pasting, a
 * page opened anew, overlaps and decisions on suggestions. Most tests build a page of three short
 * paragraphs with pageWith, change it as an author would with write, and read it back with marked,
 * which puts brackets around what is highlighted. The expectations are thus about the page as
 * drawn and not about the plugin's state. A highlight's id is its index in the list, which matters
 * where a test places it again or follows its outcomes.
 */
import { fireEvent } from '@testing-library/dom'
import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { expect, test } from 'vitest'
import { clipboard } from '../../../../test/support/clipboards'
import { editorWith } from '../../../../test/support/editorWith'
import { findPlaces } from '../../../shared/reviews/text/locate'
import { replaceEditorText } from '../formats/pageText'
import { placeAiMarks } from './aiMarks'
import { restoreRejectedSuggestion } from './liveSuggestions'
import { placeOnOpenPage } from './placing'
import { rebasedEdits } from './rebasedEdits'
import { acceptSuggestions, rejectSuggestions } from './suggestions'
import { textBlocksOf } from './textBlocks'

interface Highlight {
  find: string
  reason: string
}

/**
 * The first highlight gets the id '0', the next '1'. `replace` equals `find`, as a highlight
 * changes no words. Placing the same list again on one editor uses the same ids, and placeAiMarks
 * reports those still shown as placed without a new search.
 */
function place(editor: Editor, highlights: Highlight[]) {
  return placeAiMarks(
    editor,
    highlights.map((highlight, id) => ({ ...highlight, id: `${id}`, page: 'P', replace: highlight.find })),
  )
}

/**
 * The statuses are dropped here, so `find` has to be chosen from these three paragraphs.
 */
function pageWith(...highlights: Highlight[]): Editor {
  const editor = editorWith(
    '<p>The lamp burned low.</p><p>Anna counted the boats.</p><p>Nobody came. A dog barked.</p>',
  )
  place(editor, highlights)
  return editor
}

/** The paragraphs that have a highlight, with it in brackets. */
function marked({ view }: Editor): string[] {
  return [...view.dom.querySelectorAll('p:has(.ai-mark)')].map((paragraph) => {
    // A copy is changed, as the editor watches its own DOM and would take the brackets for typing.
    const shown = paragraph.cloneNode(true) as Element
    // The buttons stand inside the paragraph, and their labels would be read as its text.
    for (const tools of shown.querySelectorAll('.ai-mark-tools')) tools.remove()
    for (const words of shown.querySelectorAll('.ai-mark')) words.replaceWith(`[${words.textContent}]`)
    return shown.textContent
  })
}

/** Types each text over these words, in an undo step of its own. */
function write({ view }: Editor, changes: Record<string, string>): void {
  // The first letter replaces the words and the rest follow one by one, as from a keyboard, so a
  // highlight is mapped through every letter. With an empty text `first` is '' and the words are
  // just deleted.
  for (const [over, [first = '', ...letters]] of Object.entries(changes)) {
    // Looked up anew for each entry, as those before it have moved the positions. A later entry
    // may also name words that an earlier one has made, such as 'Anna counted all the boats.'
    const [place] = findPlaces(textBlocksOf(view.state.doc), over)
    if (!place) throw new Error(`“${over}” is not on the page`)
    // closeHistory starts the new undo step. The letters below come without it and touch the one
    // before, so the history joins them to this step.
    view.dispatch(closeHistory(view.state.tr.insertText(first, place.from, place.to)))
    for (const [index, letter] of letters.entries())
      view.dispatch(view.state.tr.insertText(letter, place.from + 1 + index))
  }
}

// The changes are made in order, and the list beside them is the page once the last is undone. In
// the sixth row 'ships' was typed over 'boats', so the highlight ends before it. In the seventh
// the same words stand in the first paragraph by then, but they were typed there anew and get no
// highlight.
test.each([
  [{ 'Anna counted the boats.': '' }, ['Anna [counted the boats].']],
  [{ 'the boats': '' }, ['Anna [counted the boats].']],
  [{ 'counted the boats': 'slept' }, ['Anna [counted the boats].']],
  [{ the: 'all the', 'Anna counted all the boats.': '' }, ['Anna [counted all the boats].']],
  [{ low: 'low as she counted the boats', 'Anna counted the boats.': '' }, ['Anna [counted the boats].']],
  [{ boats: 'ships', low: 'low as she counted the boats', Nobody: 'No one' }, ['Anna [counted the ]ships.']],
  [{ 'counted the boats': 'slept', low: 'low as she counted the boats', Nobody: 'No one' }, []],
  [{ 'counted the boats': 'slept', low: 'counted the boats' }, []],
])('undo and redo of the last of %o put a highlight where it was', (changes, expected) => {
  const editor = pageWith({ find: 'counted the boats', reason: 'Why?' })
  write(editor, changes)
  // Taken before the undo, as the redo has to lead back to just this.
  const last = marked(editor)
  editor.commands.undo()
  expect(marked(editor)).toEqual(expected)
  editor.commands.redo()
  expect(marked(editor)).toEqual(last)
})

// In the second row 'the ' is all that is left, and 'in the hall' has it, too. Told by the words
// before it, `find` is 'Anna counted the ' with 17 characters and `replace` its last 4, so
// foundWords starts the highlight 17 - 4 = 13 characters in.
test.each<[string, Record<string, string>[], string]>([
  ['the boats', [{ boats: 'big ships' }, { the: 'these' }], 'Anna counted [these ]big ships.'],
  // What is left of it stands elsewhere, too.
  ['the boats', [{ boats: 'ships' }, { low: 'low in the hall' }], 'Anna counted [the ]ships.'],
  ['Nobody came', [{ ' came': ' slept' }, { low: 'low. Nobody saw it' }], '[Nobody] slept. A dog barked.'],
])('the highlight of “%s” is where it was when the page is opened anew', (find, changes, expected) => {
  const highlight = { find, reason: 'Why?' }
  const editor = pageWith(highlight)
  for (const change of changes) write(editor, change)
  const anew = editorWith(editor.getHTML())
  // The new editor has no history and no earlier highlight to follow, and `find` still has the
  // words as they were first given. `rebased` has to lead to what the author has made of them.
  placeAiMarks(anew, [
    { ...highlight, id: '0', page: 'P', replace: find, rebased: rebasedEdits(editor.state).get('0') },
  ])
  expect(marked(editor)).toEqual([expected])
  expect(marked(anew)).toEqual([expected])
})

test('a highlight stays on its own words when its page is shown again', () => {
  const highlight = { find: 'the boats', reason: 'Why?' }
  const editor = pageWith(highlight)
  write(editor, { boats: 'ships' })
  // A search would go by 'the boats', which the page no longer has. The id is still shown, and
  // that alone makes it 'placed'.
  expect(place(editor, [highlight])).toEqual({ 0: 'placed' })
  expect(marked(editor)).toEqual(['Anna counted [the ]ships.'])
})

test('a highlight is found again also when the history has forgotten its oldest steps', () => {
  const editor = pageWith({ find: 'counted the boats', reason: 'Why?' })
  const change = (times: number) => {
    for (let time = 0; time < times; time++) write(editor, { lamp: 'lamp still' })
  }
  // 40 + 1 + 90 changes make 131 undo steps, more than the 100 that ProseMirror's history keeps by
  // default.
  change(40)
  write(editor, { 'the boats': '' })
  change(90)
  // Runs 91 times: 90 for the later changes and once for the deletion.
  for (let time = 0; time <= 90; time++) editor.commands.undo()
  expect(marked(editor)).toEqual(['Anna [counted the boats].'])
})

// A line break has no text of its own in the drawn page, hence 'tide,nobody'. 1847 stands there
// twice, and the words beside it tell which is meant.
test.each([
  ['slow goes the tide,\nnobody waiting', 'slow goes the tide,nobody waiting'],
  ['slow goes the tide, nobody', 'slow goes the tide,nobody'],
  ['either side.\n\nIn 1847 the weir broke', 'either side.In 1847 the weir broke'],
  ['the weir broke. Eleven', 'the weir broke. Eleven'],
  ['1847. Nobody', '1847. Nobody'],
  // The author has changed a word of them.
  ['slowly goes the tide,\nnobody waiting', 'slow goes the tide,nobody waiting'],
  ['1847 the old weir broke', '1847 the weir broke'],
  ['Eleven people drowned.', 'Eleven men drowned.'],
  ['Sing to me.', ''],
])('the highlight of %j covers “%s”, and no more', (find, expected) => {
  const editor = editorWith(
    '<p>Grey goes the morning,<br>slow goes the tide,<br>nobody waiting<br>on either side.</p>' +
      '<p>In 1847 the weir<span data-md-inline="[^1]"></span> broke.<span data-md-inline="[^2]"></span> Eleven men drowned.</p>' +
      '<p>It was long after 1847. Nobody came.</p>',
  )
  place(editor, [{ find, reason: 'Why?' }])
  // One highlight is drawn as several spans where a break or the end of a paragraph parts it, so
  // their texts are joined.
  const words = [...editor.view.dom.querySelectorAll('.ai-mark')].map(({ textContent }) => textContent)
  expect(words.join('')).toBe(expected)
})

// In the first row 'boats' stood at 17 to 22 in the text that was cut. Put in again at position 1,
// that text has its highlight at 18 to 23. In the second row the text put in holds the cut word
// but is not equal to it.
test.each([
  ['boats', 'Anna counted the boats.', 'Anna counted the boats.', ['Anna counted the [boats].The lamp burned low.']],
  ['boats', 'boats', 'Houseboats. ', []],
  ['A', 'A', 'A', []],
])(
  'the highlight of “%s”, cut with “%s”, goes along only where all that is put in again',
  (find, cut, put, expected) => {
    const editor = pageWith({ find, reason: 'Why?' })
    write(editor, { [cut]: '' })
    editor.commands.insertContentAt(1, put)
    expect(marked(editor)).toEqual(expected)
  },
)

test('a highlight goes along with words whose straight quotes are curled as they are pasted', () => {
  const editor = editorWith('<p>"No," she said.</p><p>B.</p>')
  place(editor, [{ find: 'No', reason: 'Why?' }])
  write(editor, { '"No," she said.': '' })
  // The paste comes as an event, so that the editor's own handling curls the quotes. The texts
  // then differ in their quotes, and match because textIn straightens both.
  fireEvent.paste(editor.view.dom, { clipboardData: clipboard('"No," she said.') })
  expect(marked(editor)).toEqual(['“[No],” she said.'])
})

test('a highlighted name that is replaced on all the page, and put back, has its highlight on no other place', () => {
  const editor = pageWith({ find: 'Anna', reason: 'Who?' })
  // Now the name stands twice. Putting it back inserts two ranges that equal the cut text, and
  // followed takes neither, as nothing tells which one was highlighted.
  write(editor, { Nobody: 'Anna' })
  editor.chain().setFindTerm('Anna').replaceAll('Mary').run()
  editor.chain().setFindTerm('Mary').replaceAll('Anna').run()
  expect(marked(editor)).toEqual([])
})

test('a change that is decided takes off the highlight of the words that it changes, and no other', () => {
  const editor = pageWith({ find: 'Nobody came.', reason: 'Who?' }, { find: 'A dog', reason: 'Which?' })
  // The suggestion spans both sentences but changes only 'dog'. The change inside it counts and
  // not its whole passage, so 'Nobody came.' keeps its highlight.
  const [find, replace] = ['Nobody came. A dog barked.', 'Nobody came. A dogfish barked.']
  placeOnOpenPage(editor, [{ id: 'x', page: 'P', find, replace, reason: '' }])
  acceptSuggestions(editor)
  expect(marked(editor)).toEqual(['[Nobody came.] A dogfish barked.'])
})

test('a highlight comes back when the decision that took it off is undone, and no other way', () => {
  const editor = pageWith({ find: 'Nobody came.', reason: 'Who?' }, { find: 'the boats', reason: 'Which?' })
  const news: string[] = []
  // Keeps the outcomes of the highlight 'Who?', whose id is '0'. Those of other ids on this event
  // are dropped.
  editor.on('suggestionOutcomes', (all) => news.push(...all.flatMap(({ id, outcome }) => (id === '0' ? outcome : []))))
  const remarks = () => [
    ...new Set([...editor.view.dom.querySelectorAll<HTMLElement>('.ai-mark')].map(({ dataset }) => dataset.tip)),
  ]
  // Typed before the decision, so that the last undo below has a step to take back.
  write(editor, { low: 'low again' })
  placeOnOpenPage(editor, [{ id: 'x', page: 'P', find: 'Nobody came.', replace: 'Nobody left.', reason: '' }])
  // Each step goes on from the page that the one before has left, so their order matters.
  const steps: [() => unknown, string[]][] = [
    [() => acceptSuggestions(editor), ['Which?']],
    [() => editor.commands.undo(), ['Which?', 'Who?']],
    [() => editor.commands.redo(), ['Which?']],
    [() => editor.commands.undo(), ['Which?', 'Who?']],
    [() => rejectSuggestions(editor), ['Which?']],
    [() => restoreRejectedSuggestion(editor), ['Which?', 'Who?']],
    [() => rejectSuggestions(editor), ['Which?']],
    // The page as it was before the typing had the highlight.
    [() => editor.commands.undo(), ['Which?']],
  ]
  for (const [step, expected] of steps) {
    step()
    expect(remarks()).toEqual(expected)
  }
  // Seven outcomes for eight steps, as the last undo brings nothing back.
  expect(news).toEqual(['gone', 'placed', 'gone', 'placed', 'gone', 'placed', 'gone'])
})

test('where highlights overlap, each remark can be read, and the buttons stand in their order', () => {
  const sentence = 'counted the boats'
  const editor = pageWith(
    { find: sentence, reason: 'Why?' },
    { find: 'boats', reason: 'Which?' },
    { find: sentence, reason: 'How?' },
  )
  const { dom } = editor.view
  const remarks = () => [...dom.querySelectorAll<HTMLElement>('.ai-mark')].map(({ dataset }) => dataset.tip)
  // The ends of the highlights part the passage into 'counted the ', which two of them cover, and
  // 'boats', which all three do.
  expect(remarks()).toEqual(['Why?\n\nHow?', 'Why?\n\nWhich?\n\nHow?'])
  // The second button belongs to 'Which?'. Without that highlight there is no border before
  // 'boats', and one span is left.
  dom.querySelectorAll<HTMLElement>('.ai-mark-clear')[1]?.click()
  expect(remarks()).toEqual(['Why?\n\nHow?'])
})

test.each([
  ['red, Violets', 'red,\nViolets'],
  ['is sweet.\n\nHe', 'is sweet.\n\nHe'],
  ['tide ebb', 'tide\nebb'],
])('of the passage %j, an AI app that is asked for a change gets %j', (find, expected) => {
  const editor = editorWith('')
  // The backslash makes a hard break, which is sent as a newline, while the footnote's mark in
  // 'is[^1] sweet' is left out. In the code block the newline is part of the text itself.
  const page = 'Roses are red,\\\nViolets blue.\n\nSugar is[^1] sweet.\n\nHe left.\n\n```\ntide\nebb\n```\n\n[^1]: So?'
  replaceEditorText(editor, page, 'markdown')
  const wanted: string[] = []
  editor.on('editWanted', (_, words) => wanted.push(words))
  place(editor, [{ find, reason: 'Why?' }])
  editor.view.dom.querySelector<HTMLElement>('[data-ai-mark-suggest]')?.click()
  expect(wanted).toEqual([expected])
})
