import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import './foreignBlocks'

test('a paragraph begins on the right once it is Hebrew, and stays there in an English book only', () => {
  const editor = editorWith('<p>Tide</p><p>שלום</p><p></p>')
  const fromRight = () => [...editor.view.dom.querySelectorAll('[dir="rtl"]')].map(({ textContent }) => textContent)
  expect(fromRight()).toEqual(['שלום'])
  editor.commands.insertContentAt(editor.state.doc.content.size - 1, 'גאות')
  expect(fromRight()).toEqual(['שלום', 'גאות'])
  editor.chain().setTextSelection({ from: 7, to: 11 }).insertContent('Low').run()
  expect(fromRight()).toEqual(['גאות'])
  editor.commands.setBookDirection('rtl')
  expect(fromRight()).toEqual([])
})
