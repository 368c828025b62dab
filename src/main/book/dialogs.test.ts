/*
 * Runs the dialog helpers against a test shell that hands out queued answers and records what it
 * was asked to show.
 */
import { expect, test } from 'vitest'
import { testHost } from '../../../test/support/testHost'
import { askToTrash, chooseFolder, pickFile } from './dialogs'

test('a folder or file that is chosen for an exchange is answered, and not approved for a new book', async () => {
  const { host, shell } = await testHost()
  shell.openAnswers.push(['/copies'], ['/back.kvreview'])
  expect(await chooseFolder(host, 'Where?', 'Put It Here')).toBe('/copies')
  expect(await pickFile(host, 'Open Review', 'kvreview')).toBe('/back.kvreview')
  // The queue is empty by now, so the dialog counts as cancelled and there is no first path to
  // return.
  expect(await pickFile(host, 'Open Review', 'kvreview')).toBeUndefined()
  expect(shell.openDialogs.slice(0, 2)).toEqual([
    { title: 'Where?', buttonLabel: 'Put It Here', pick: 'folder', startAt: host.env.paths.documents },
    { title: 'Open Review', pick: 'file', filters: [{ name: 'Book from an editor', extensions: ['kvreview'] }] },
  ])
  // Choosing a path through these helpers must not by itself add it to `approved`.
  expect(host.book.approved.size).toBe(0)
})

test('only its own button moves things to the trash: Return and Escape keep them', async () => {
  const { host, shell } = await testHost()
  shell.boxAnswers.push('Move to Trash', 'Keep Them')
  const ask = () => askToTrash(host, 'Move the older copies?', 'Two of them.')
  // The third call finds no queued answer and stands for Escape: `cancelButton` is 0, the button
  // that keeps things.
  expect([await ask(), await ask(), await ask()]).toEqual([true, false, false])
  expect(shell.boxes[0]).toMatchObject({ buttons: ['Keep Them', 'Move to Trash'], defaultButton: 0 })
})
