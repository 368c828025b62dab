import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'

test('the places where a line may end, and may not, follow the edits of their paragraph', () => {
  const editor = editorWith('<p>High—low.</p><p>https://www.example.org/tides/low <code>a—b</code> « Oui !</p>')
  const marked = (name: string) =>
    [...editor.view.dom.querySelectorAll(`.${name}`)].map(({ textContent }) => textContent)
  const all = () => [marked('joined'), marked('may-break').join(' '), marked('joining-space').length]
  expect(all()).toEqual([['—'], 'w . . / /', 2])
  editor.commands.insertContentAt(1, 'Ebb—')
  expect(all()).toEqual([['—', '—'], 'w . . / /', 2])
  editor.commands.deleteRange({ from: 1, to: 14 })
  expect(all()).toEqual([[], 'w . . / /', 2])
})
