import { fireEvent } from '@testing-library/dom'
import { expect, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'
import { pagePictureUrl, setAssetBase } from './pictureAddresses'

test.each([
  { key: 'Enter', keyCode: 13 },
  { key: 'B', keyCode: 66, shiftKey: true },
  { key: 'H', keyCode: 72, shiftKey: true },
])('the shortcut %j is left to the menu', (key) => {
  const editor = editorWith('<p>Words</p>')
  editor.commands.setTextSelection({ from: 1, to: 3 })
  const goesOn = fireEvent.keyDown(editor.view.dom, { ...key, ctrlKey: true })
  expect([goesOn, editor.getHTML()]).toEqual([true, '<p>Words</p>'])
})

test('the shortcut for redo undoes nothing where there is nothing to redo, as with Caps Lock', () => {
  const editor = editorWith('<p>Words</p>')
  editor.commands.insertContentAt(6, ' more')
  const redo = () => fireEvent.keyDown(editor.view.dom, { key: 'z', keyCode: 90, shiftKey: true, ctrlKey: true })
  redo()
  expect(editor.getText()).toBe('Words more')
  editor.commands.undo()
  redo()
  expect(editor.getText()).toBe('Words more')
})

test.each([
  ['<p>A<br>B</p>', 'codeBlock'],
  ['<p>A <img src="b.png"></p>', 'paragraph'],
])('the shortcut for code deletes no picture: %s becomes a %s', (html, type) => {
  const editor = editorWith(html)
  fireEvent.keyDown(editor.view.dom, { key: 'c', ctrlKey: true, altKey: true })
  expect(editor.state.doc.child(0).type.name).toBe(type)
})

test('a picture shows from the book, and keeps its path in the page', () => {
  setAssetBase('My Chapters')
  const editor = editorWith('<p><img src="images/a%20b.png" data-size="small"></p>')
  const picture = editor.view.dom.querySelector<HTMLImageElement>('img[src]')!
  expect(picture.src).toMatch(/^book-asset:\/\/book\/My%20Chapters\/images\/a%20b\.png\?\d+&screen$/)
  expect(picture.style.width).toBe('40%')
  expect(editor.getHTML()).toContain('src="images/a%20b.png"')
  expect(['', 'https://a.b/c d'].map(pagePictureUrl)).toEqual(['', 'https://a.b/c d'])
})
