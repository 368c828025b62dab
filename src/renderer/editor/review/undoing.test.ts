// Whatever the author writes among suggestions, undo leads back to the page with the suggestions that it had.

import type { Editor } from '@tiptap/core'
import { closeHistory, undoDepth } from '@tiptap/pm/history'
import { TextSelection } from '@tiptap/pm/state'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import { clamp } from '../../../shared/values'
import { replaceEditorText } from '../formats/pageText'
import { pauseWriting, suggestionItems } from './liveSuggestions'
import { placeOnOpenPage } from './placing'
import { acceptSuggestions } from './suggestions'

/**
 * The classic page has no table, so "Bag" and "Tin" stand only on the Markdown one.
 */
const PAGES = {
  markdown:
    'One two three four.\n\nSix seven, eight. Nine ten.\n\nKid lamb\n\n- Fox hare\n- Owl crow jay\n\nThe old hen ran home late.\n\n|Hat|Cap|\n|-|-|\n|Bag|Tin|\n|Jar|Urn|\n\nLast line.',
  classic:
    'One two three four.\nSix seven, eight. Nine ten.\nKid lamb\n1. Fox hare\n2. Owl crow jay\n\nThe old hen ran home late.\n\n: Last line.',
}
/**
 * Some want the same words, as "seven" and "seven, eight. Nine ten." do. The id is made of both
 * texts, so it differs for each pair and can settle the order of suggestions that start at one
 * place.
 */
const CHANGES = [
  ['two ', ''],
  [' four.', ''],
  ['three four.\n\nSix', 'three four. Six'],
  ['seven', 'new'],
  ['eight. ', 'eight. More. '],
  ['Nine ten.', '*Nine* ten.'],
  ['Kid lamb', ''],
  ['Kid lamb', 'Kid lamb\n\nNew.'],
  ['Fox hare', 'Fox\n\nhare'],
  ['Owl crow', 'Owl *crow*'],
  ['The old hen ran home late.', 'The old hen came home late.'],
  ['Bag\n\nTin', ''],
  ['Last line.', 'Last *line.*'],
  ['two three', 'too free'],
  ['seven, eight. Nine ten.', 'new, eight. More. Nine hens.'],
].map(([find = '', replace = '']) => ({ id: `${find}→${replace}`, page: 'P', find, replace, reason: '' }))

const write = (text: string) => (editor: Editor) => editor.view.dispatch(editor.state.tr.insertText(text))

/**
 * The editor's own key handlers come first, and the first that returns true ends it. Otherwise one
 * position is deleted by hand, as a made-up event sets off no typing.
 */
function press(key: 'Enter' | 'Backspace' | 'Delete') {
  return ({ view }: Editor) => {
    const event = new KeyboardEvent('keydown', { key })
    if (view.someProp('handleKeyDown', (handle) => handle(view, event))) return
    // Within a line, the browser deletes.
    const { $head } = view.state.selection
    const from = key === 'Delete' ? $head.pos : $head.pos - 1
    // Nothing goes beyond the line: with text from 1 to 5, Backspace at 1 would start at 0, and
    // Delete at 5 is no longer before the end.
    if ($head.start() <= from && from < $head.end()) view.dispatch(view.state.tr.delete(from, from + 1))
  }
}

const HEN = '<p>The old hen ran home late.</p>'

/**
 * Once it has dispatched, `view.state` is another object, so no second paragraph is deleted at
 * positions of the old document.
 */
function cutHen({ state, view }: Editor): void {
  state.doc.descendants((node, pos) => {
    if (node.isTextblock && node.textContent.startsWith('The old hen') && view.state === state)
      view.dispatch(state.tr.delete(pos, pos + node.nodeSize))
  })
}

const STEPS: Record<string, (editor: Editor) => void> = {
  x: write('x'),
  space: write(' '),
  enter: press('Enter'),
  backspace: press('Backspace'),
  delete: press('Delete'),
  paste: ({ view }) => view.pasteText('put.\n\nIn', new Event('paste') as ClipboardEvent),
  cutHen,
  // Behind the whole top-level block: from a caret in a list item, that is after the list.
  pasteHen: ({ commands, state }) => commands.insertContentAt(state.selection.$head.after(1), HEN),
  // Changes nothing on the page, but what is written next begins an undo step of its own.
  pause: ({ view }) => view.dispatch(closeHistory(view.state.tr)),
  save: pauseWriting,
  undo: ({ commands }) => commands.undo(),
  redo: ({ commands }) => commands.redo(),
  accept: (editor) => acceptSuggestions(editor, [suggestionItems(editor.state)[0]?.id ?? '']),
}

/**
 * Without a caret, the step goes on where the one before has left the selection.
 */
const step = fc.record({
  name: fc.constantFrom(...Object.keys(STEPS)),
  /** Near which end of which suggestion the caret goes first. */
  caret: fc.option(
    fc.record({ item: fc.nat(9), end: fc.constantFrom('from', 'to'), off: fc.constantFrom(0, 0, -1, 1) }),
  ),
})

/**
 * The number wraps around: with three suggestions, item 7 is the second, as 7 % 3 is 1. With none,
 * the remainder is NaN, nothing is found, and the caret goes near position 1.
 */
function putCaret({ view }: Editor, { item, end, off }: { item: number; end: 'from' | 'to'; off: number }): void {
  const { doc, tr } = view.state
  const items = suggestionItems(view.state)
  const at = (items[item % items.length]?.[end] ?? 1) + off
  // The offset may lead out of the document, where `resolve` would throw, or between two blocks,
  // where `near` looks for the closest text.
  view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(clamp(at, 0, doc.content.size)))))
}

test.each(['markdown', 'classic'] as const)(
  'on a %s page, each suggestion is what it was once all is undone',
  (format) => {
    const editor = editorWith('', format)
    // Sorted in a copy, by start and then by id, so that only the suggestions themselves are
    // compared and not the order in which they are listed.
    const items = () => [...suggestionItems(editor.state)].sort((a, b) => a.from - b.from || a.id.localeCompare(b.id))
    const page = fc.record({
      changes: fc.subarray(CHANGES, { minLength: 1 }),
      steps: fc.array(step, { minLength: 1, maxLength: 8 }),
    })
    const isUndone = fc.property(page, ({ changes, steps }) => {
      replaceEditorText(editor, PAGES[format], format)
      placeOnOpenPage(editor, changes)
      // Taken after the changes are placed and before the first step: this is what undo has to
      // bring back.
      const [doc, before] = [editor.state.doc, items()]
      for (const { name, caret } of steps) {
        if (caret) putCaret(editor, caret)
        STEPS[name]?.(editor)
      }
      // Goes back as far as the history reaches, so filling the page and placing the changes must
      // leave no undo step, or the page would be undone beyond `doc`.
      while (undoDepth(editor.state) > 0) editor.commands.undo()
      expect(editor.state.doc.eq(doc)).toBe(true)
      expect(items()).toEqual(before)
    })
    fc.assert(isUndone, PROPERTY_RUN)
  },
  PROPERTY_TIMEOUT,
)
