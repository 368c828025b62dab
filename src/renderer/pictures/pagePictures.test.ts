import type { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'
import { parsePageText, replaceEditorText, serializePageText } from '../editor/formats/pageText'
import { replacePictureFile } from './pagePictures'

const PAGE = '![](a.png)![](a.png)'

/** Replaces the first picture, while the author does this. */
async function replacedDuring(step: (editor: Editor) => unknown, text = PAGE) {
  const editor = editorWith('')
  editor.commands.setContent(parsePageText(text, 'markdown', editor.schema))
  const done = replacePictureFile(editor, 1, async () => {
    await step(editor)
    return 'new.png'
  })
  const failed = await done.then(
    () => false,
    ({ message }) => /no longer on the open page/.test(message),
  )
  return [serializePageText(editor.state.doc, 'markdown').trim(), failed]
}

test.each<[string, (editor: Editor) => unknown, string, boolean]>([
  ['types before it', (editor) => editor.commands.insertContentAt(1, 'So '), 'So ![](new.png)![](a.png)', false],
  ['selects another', (editor) => editor.commands.setNodeSelection(2), '![](new.png)![](a.png)', false],
  [
    'describes it',
    (editor) => editor.chain().setNodeSelection(1).updateAttributes('image', { alt: 'Bay' }).run(),
    '![Bay](new.png)![](a.png)',
    false,
  ],
  ['deletes it', (editor) => editor.commands.deleteRange({ from: 1, to: 2 }), '![](a.png)', true],
  ['opens a page like it', (editor) => replaceEditorText(editor, PAGE, 'markdown'), PAGE, true],
])('a new file goes to its own picture or to none, when the author %s', async (_, step, saved, failed) => {
  expect(await replacedDuring(step)).toEqual([saved, failed])
})

test('a picture that went by a link definition takes the new file too', async () => {
  expect(await replacedDuring(() => {}, '![][a]\n\n[a]: a.png')).toEqual(['![](new.png)\n\n[a]: a.png', false])
})
