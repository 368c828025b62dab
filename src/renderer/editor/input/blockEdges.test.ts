// Whatever is selected and whichever key follows, the other words of a page stay where they were.

import { fireEvent } from '@testing-library/dom'
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Selection, TextSelection } from '@tiptap/pm/state'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { clipboard } from '../../../../test/support/clipboards'
import { editorWith } from '../../../../test/support/editorWith'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import type { BookFormat } from '../../../shared/book/formats'
import { replaceEditorText, serializePageText } from '../formats/pageText'
import { typeInto } from './typeInto'

const BOTH = [
  ...['@@', '@@', '@{{title}}@', '# @@', '<!-- NOTE: @@ -->', '<!-- NOTE (Ada, editor): @@ -->', '<!-- @@ -->'],
  ...['| @ | @ |\n|---|---|\n| @ | @ |', '<!-- ILLUS: a.png | @@ -->', '<!-- PAGEBREAK -->'],
]

/** Each `@` becomes a letter that comes nowhere else on the page. */
const BLOCKS: Record<BookFormat, string[]> = {
  classic: [...BOTH, '', '- @@', '> @@\n> @@'],
  markdown: [
    ...[
      ...BOTH,
      '<p></p>',
      '@*@*',
      '![](a.png)@',
      '- @@\n- @@',
      '1. @@\n   - @@',
      '> @@\n>\n> @@',
      '```\n@@\n```',
      '---',
    ],
    ...['> @@\n>\n> <!-- NOTE: @@ -->', '- @@\n\n  <!-- NOTE: @@ -->', '- @@\n\n  | @ |\n  |---|\n  | @ |'],
    ...['<table><tr><td><p>@</p><p>@</p></td><td>@</td></tr></table>', '_'.repeat(47)],
  ],
}

function pageOf(blocks: string[], format: BookFormat): string {
  let letter = 0x4e00
  const text = blocks.join(format === 'classic' ? '\n' : '\n\n')
  return text.replaceAll('@', () => String.fromCharCode(letter++))
}

interface Letter {
  letter: string
  position: number
  /** The number of the note, cell or object that it stands in, or 0. */
  place: number
}

function lettersOf(doc: Node): Letter[] {
  const letters: Letter[] = []
  const places = new Map<Node, number>([[doc, 0]])
  doc.descendants((node, position, parent) => {
    const outer = places.get(parent!)!
    const place = node.type.spec.isolating || (node.isAtom && !node.isText) ? places.size : outer
    places.set(node, place)
    for (const { 0: letter, index } of (node.text ?? node.attrs.raw ?? '').matchAll(/[\u4e00-\u9fff]/g))
      letters.push({ letter, place, position: node.isText ? position + index : position })
  })
  return letters
}

/** Not by an event, in whose handlers an error would be lost. */
const press = (key: string) => (editor: Editor) => {
  const event = new KeyboardEvent('keydown', { key })
  const handled = editor.view.someProp('handleKeyDown', (handle) => handle(editor.view, event))
  if (!handled && key !== 'Enter' && key.length > 1) deleteAsBrowser(editor, key === 'Backspace' ? -1 : 1)
}

function deleteAsBrowser({ state, view }: Editor, direction: 1 | -1): void {
  const { $head, head } = state.selection
  const next = head + direction
  if (next >= $head.start() && next <= $head.end())
    view.dispatch(state.tr.delete(Math.min(head, next), Math.max(head, next)))
  else if (Selection.findFrom(state.doc.resolve($head.depth ? next : head), direction, true))
    throw new Error('The browser would join two blocks.')
}

const paste = (text: string, html?: string) => (editor: Editor) =>
  void fireEvent.paste(editor.view.dom, { clipboardData: clipboard(text, html) })

let copied = clipboard()

const KEYS: Record<string, (editor: Editor) => void> = {
  Backspace: press('Backspace'),
  Delete: press('Delete'),
  Enter: press('Enter'),
  typing(editor) {
    press('"')(editor)
    typeInto(editor, '"*X*')
  },
  emoji({ view }) {
    const event = new InputEvent('beforeinput', { inputType: 'insertText', data: '☺', cancelable: true })
    if (fireEvent(view.dom, event)) view.dispatch(view.state.tr.insertText('☺'))
  },
  cut: ({ view: { dom } }) => void fireEvent.cut(dom, { clipboardData: clipboard() }),
  copy({ view }) {
    copied = clipboard()
    fireEvent.copy(view.dom, { clipboardData: copied })
  },
  'paste the copy'(editor) {
    const [text, html] = ['text/plain', 'text/html'].map((type) =>
      copied.getData(type).replace(/[\u4e00-\u9fff]/g, 'X'),
    )
    if (html) paste(text!, html)(editor)
  },
  'paste a word': paste('X'),
  'paste lines': paste('X\n\nY'),
  'paste a list': paste('X\nY', '<ul><li>X</li><li>Y</li></ul>'),
  'paste a table': paste('X\tY', '<table><tr><td>X</td><td>Y</td></tr></table>'),
}

test.each(['markdown', 'classic'] as const)(
  'on a %s page',
  (format) => {
    const editor = editorWith('', format)
    const page = fc.array(fc.constantFrom(...BLOCKS[format]), { minLength: 2, maxLength: 5 })
    const position = fc.nat(60)
    const range = fc.oneof(
      fc.tuple(position, position),
      position.map((caret): [number, number] => [caret, caret]),
    )
    const step = fc.tuple(fc.option(range, { freq: 2 }), fc.constantFrom(...Object.keys(KEYS)))

    const property = fc.property(page, fc.array(step, { minLength: 1, maxLength: 3 }), (blocks, steps) => {
      replaceEditorText(editor, pageOf(blocks, format), format)
      const first = serializePageText(editor.state.doc, format)
      for (const [selected, key] of steps) {
        const { doc, tr } = editor.state
        const [$anchor, $head] = (selected ?? []).map((at) => doc.resolve(at % (doc.content.size + 1)))
        if ($anchor && $head) editor.view.dispatch(tr.setSelection(TextSelection.between($anchor, $head)))
        const { selection } = editor.state
        KEYS[key]!(editor)
        editor.state.doc.check()

        const after = new Map(lettersOf(editor.state.doc).map((each) => [each.letter, each]))
        const before = lettersOf(doc)
        const isSelected = ({ position: at }: Letter) => at >= selection.from && at < selection.to
        const deleted =
          selection.empty && /Backspace|Delete/.test(key) && before.find(({ letter }) => !after.has(letter))
        const others = before.filter((each) => !isSelected(each) && each !== deleted)
        const story = `${doc}\n${key} at ${selection.from}-${selection.to}\n${editor.state.doc}`
        const kept = [...after.keys()].filter((letter) => others.some((other) => other.letter === letter))
        expect(kept.join(''), story).toBe(others.map(({ letter }) => letter).join(''))
        if (selection instanceof TextSelection && !key.includes('copy'))
          expect(
            before.filter((each) => isSelected(each) && after.has(each.letter)),
            story,
          ).toEqual([])

        // What stood together still does, and what stood apart.
        const places = new Map([[0, 0]])
        for (const { letter, place } of others) {
          const now = after.get(letter)!.place
          if (!places.has(place)) places.set(place, now)
          expect(now, story).toBe(places.get(place))
        }
        expect(new Set(places.values()).size, story).toBe(places.size)
      }
      while (editor.commands.undo()) {}
      expect(serializePageText(editor.state.doc, format)).toBe(first)
    })
    fc.assert(property, PROPERTY_RUN)
  },
  PROPERTY_TIMEOUT,
)
