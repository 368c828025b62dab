/*
 * Checks that a new file which arrives late reaches the picture it was meant for, or none at all.
 * Each case runs a page session on a fake book and lets the author interfere while the path is
 * awaited. What counts is the text that ends up on disk, together with whether the replacement was
 * refused.
 */
import { expect, test } from 'vitest'
import { fakeBook } from '../../../test/support/fakeBooks'
import { makePageEditor } from '../editor/makePageEditor'
import { PageSession } from '../editor/session/pageSession'
import { UnsavedWork } from '../editor/session/unsavedWork'
import { replacePictureFile } from './pagePictures'

/**
 * Both pictures have the same path, so only the position, 1 or 2, tells them apart. When the first
 * is deleted the second moves to 1, and must still not get the file.
 */
const PAGE = '![](a.png)![](a.png)\n'
const OTHER = 'Another page\n'

interface Author {
  editor: PageSession['state']['editor']
  session: PageSession
  turnTo(file: string): Promise<void>
  disk: Record<string, string>
}

/** Replaces the first picture, while the author does this. */
async function replacedDuring(step: (author: Author) => unknown, text = PAGE) {
  const { api, disk } = fakeBook({ page: text, other: OTHER })
  const unsaved = new UnsavedWork(api)
  const makeEditor = () => makePageEditor({ format: 'markdown' })
  const session = new PageSession({ api, clock: window, unsaved, makeEditor, onChange() {} })
  const turnTo = (file: string) => session.show({ folder: '/books/Tides', format: 'markdown', file })
  await turnTo('page')
  // The step runs inside `getPath`, when the picture is already being followed but its new path is
  // not yet known.
  const done = replacePictureFile(session, 1, async () => {
    await step({ editor: session.state.editor, session, turnTo, disk })
    return 'new.png'
  })
  const failed = await done.then(
    () => false,
    ({ message }) => /no longer on its page/.test(message),
  )
  // Pending edits must be written before the disk is read. Turning back afterwards makes
  // `saveState` speak of the page with the picture.
  await session.flush()
  expect(disk.other).toBe(OTHER)
  await turnTo('page')
  expect(session.state.saveState).toBe('saved')
  return [disk.page?.trim(), failed]
}

test.each<[string, (author: Author) => unknown, string, boolean]>([
  ['types before it', ({ editor }) => editor.commands.insertContentAt(1, 'So '), 'So ![](new.png)![](a.png)', false],
  ['selects another', ({ editor }) => editor.commands.setNodeSelection(2), '![](new.png)![](a.png)', false],
  [
    'describes it',
    ({ editor }) => editor.chain().setNodeSelection(1).updateAttributes('image', { alt: 'Bay' }).run(),
    '![Bay](new.png)![](a.png)',
    false,
  ],
  ['deletes it', ({ editor }) => editor.commands.deleteRange({ from: 1, to: 2 }), '![](a.png)', true],
  ['turns the page', ({ turnTo }) => turnTo('other'), '![](new.png)![](a.png)', false],
  [
    'types before it and turns the page',
    async ({ editor, turnTo }) => {
      // Three letters move the picture from 1 to 4, and the file arrives while the other page is
      // shown. Both changes must still reach the first page.
      editor.commands.insertContentAt(1, 'So ')
      await turnTo('other')
    },
    'So ![](new.png)![](a.png)',
    false,
  ],
  [
    'changes the page in another program',
    async ({ session, disk }) => {
      // The page read from disk has a picture with the old path at another place. It does not
      // count as the one that was chosen, so it stays as it is.
      disk.page = 'New ![](a.png)\n'
      await session.checkDisk()
    },
    'New ![](a.png)',
    true,
  ],
])('a new file goes to its own picture or to none, when the author %s', async (_, step, saved, failed) => {
  expect(await replacedDuring(step)).toEqual([saved, failed])
})

// The picture gets a path of its own, while the definition stays in the text with the old one.
test('a picture that went by a link definition takes the new file too', async () => {
  expect(await replacedDuring(() => {}, '![][a]\n\n[a]: a.png')).toEqual(['![](new.png)\n\n[a]: a.png', false])
})
