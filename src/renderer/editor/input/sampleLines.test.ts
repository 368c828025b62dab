import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { typeInto } from './typeInto'

test.each([
  ['<p data-role="dedication"><em>For …</em></p>', 'To Ada', '<em>To Ada</em>'],
  ['<p>Cover design by …</p>', 'Ada', 'Cover design by Ada'],
  ['<p>For … and Tom</p>', 'me', 'For me… and Tom'],
])('typing in %s replaces what is only a sample', (html, typed, shown) => {
  const editor = editorWith(html)
  editor.commands.setTextSelection(5)
  typeInto(editor, typed)
  expect(editor.view.dom.querySelector('p')?.innerHTML).toBe(shown)
})
