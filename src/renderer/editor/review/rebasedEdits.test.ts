/*
 * Checks that suggestions can be found again after the author has edited around them, through the
 * quotes that rebasedEdits takes from the open page. The first table places changes, makes one
 * edit by the author, then opens the saved HTML in a second editor with the rebased quotes and
 * compares the visible words, before and after one change is accepted. The second table compares
 * accepting on the open page with accepting in its closed document.
 */
import type { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { findPlaces } from '../../../shared/reviews/text/locate'
import { acceptInDoc, placeOnOpenPage } from './placing'
import { rebasedEdits } from './rebasedEdits'
import { acceptSuggestions } from './suggestions'
import { textBlocksOf } from './textBlocks'

const OWL = 'On the shelf sat a stuffed owl. '
/**
 * Its find reaches across the end of OWL. Once OWL is cut, the page reads “smiled. In” and “owl.
 * In” occurs nowhere, so the find alone no longer leads to the place.
 */
const NEW_AT_OWL = { 'owl. In': 'owl. Children feared it. In' }

const LUND = `Mrs. Lund sold buttons. She never smiled. ${OWL}In the evenings she counted her coins. Her son was gone.`
const WHO = '“Who is it?” said Nell.'
const BED = 'Nobody answered Mrs. Lund, and she went to bed.'

/** Which of two that meet has the space between them makes no difference. */
const wordsOf = ({ view }: Editor) => view.dom.textContent.replace(/\s/g, '')

// The finds match the page as it is before the author puts `written` in the place of `over`. Where
// BED becomes a second WHO, the find of that correction occurs twice, and only a neighbouring
// paragraph tells which is meant.
test.each([
  {
    name: 'a cut and a new sentence between which the author has taken out all',
    edits: { 'She never smiled.': '', ...NEW_AT_OWL },
    over: OWL,
    written: '',
  },
  {
    name: 'two new sentences between which she has taken out all',
    edits: { 'smiled. On': 'smiled. Her teeth were bad. On', ...NEW_AT_OWL },
    over: OWL,
    written: '',
  },
  {
    name: 'a new sentence and a cut at the end between which she has taken out all',
    edits: { 'owl. In': 'owl. Children feared it. In', 'coins. Her son was gone.': 'coins.' },
    over: ' In the evenings she counted her coins.',
    written: '',
  },
  {
    name: 'two paragraphs that are to be one, behind which she has left a space',
    page: [WHO, LUND, BED],
    edits: { bed: 'sleep', [`${WHO}\n\n${LUND}`]: `${WHO} ${LUND}` },
    over: 'Her son was gone.',
    written: '',
  },
  {
    name: 'a comma beside which she has written',
    edits: { buttons: 'ribbons', 'evenings she': 'evenings, she' },
    over: 'she counted',
    written: 'she always counted',
  },
  {
    name: 'a correction of a line that she has repeated',
    page: [WHO, BED, 'Tom laughed.'],
    edits: { 'Tom laughed.': 'Tom smiled.', [WHO]: '“Who is there?” said Nell.' },
    over: BED,
    written: WHO,
  },
  {
    name: 'a line that moves though she has rewritten the one before which it stood',
    page: ['Tom laughed.', WHO, BED, 'It rained.', 'The tide was out.'],
    edits: {
      'The tide was out.': 'The tide was in.',
      [`Tom laughed.\n\n${WHO}`]: 'Tom laughed.',
      'It rained.': `It rained.\n\n${WHO}`,
    },
    over: 'Tom laughed.',
    written: 'Somebody knocked.',
  },
])('a page that is opened anew shows $name', ({ page = [LUND], edits, over, written }) => {
  const editor = editorWith(page.map((line) => `<p>${line}</p>`).join(''))
  // The ids follow the order of the entries, so the first entry of `edits` is the one accepted
  // below as “0”.
  const changes = Object.entries(edits).map(([find, replace], index) => {
    return { id: `${index}`, page: 'P', find, replace, reason: '', by: 'Hugh' }
  })
  placeOnOpenPage(editor, changes)
  const [place] = findPlaces(textBlocksOf(editor.state.doc), over)
  if (!place) throw new Error(`“${over}” is not on the page`)
  // An empty `written` deletes the range.
  editor.view.dispatch(editor.state.tr.insertText(written, place.from, place.to))

  function openedAnew(page: string) {
    const rebased = rebasedEdits(editor.state)
    const anew = editorWith(page)
    // A change without a rebased quote is left out, so that it cannot slip through on its old find
    // and its absence shows in the comparison.
    placeOnOpenPage(
      anew,
      changes.flatMap((change) => (rebased.has(change.id) ? { ...change, rebased: rebased.get(change.id) } : [])),
    )
    return wordsOf(anew)
  }
  const shown = () => wordsOf(editor)
  expect(openedAnew(editor.getHTML())).toBe(shown())
  acceptSuggestions(editor, ['0'])
  expect(shown()).toContain('✓')
  expect(openedAnew(editor.getHTML())).toBe(shown())
  // As when words are replaced on all pages.
  const renamed = (text: string) => text.replace('Lund', 'Berg')
  // Only the page is renamed; a quote that includes the name still says Lund. Where BED was
  // written over, no Lund is left and this repeats the check above.
  expect(openedAnew(renamed(editor.getHTML()))).toBe(renamed(shown()))
})

// The two finds in each row meet without overlapping, but each rebased quote takes in the whole
// paragraph, so the quotes do overlap.
test.each<[string, Record<string, string>, string]>([
  [
    'She ran to the big door quickly. He slept.',
    { 'She ran to the big door': 'She ran to the gate', ' quickly. He slept.': '. He slept.' },
    'She ran to the gate. He slept.',
  ],
  [
    '“Are you very glad now?” he said.',
    { '“Are you very glad': '“Are you pleased', ' now?” he said.': '?” he said.' },
    '“Are you pleased?” he said.',
  ],
])('“%s” reads the same whether its changes are accepted there or once it is closed', (page, edits, expected) => {
  const editor = editorWith(`<p>${page}</p>`)
  const changes = Object.entries(edits).map(([find, replace], index) => {
    return { id: `${index}`, page: 'P', find, replace, reason: '' }
  })
  placeOnOpenPage(editor, changes)
  const rebased = rebasedEdits(editor.state)
  // Works on a Transform and leaves the editor's state alone. It has to run before the accept
  // below, while both suggestions are still open.
  const closed = acceptInDoc(
    editor.state.doc,
    changes.map((change) => ({ ...change, rebased: rebased.get(change.id) })),
  )
  acceptSuggestions(editor)
  expect([closed.doc.textContent, editor.state.doc.textContent]).toEqual([expected, expected])
})
