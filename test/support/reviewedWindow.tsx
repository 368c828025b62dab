// An author's window, with a book that has gone to an editor once.

import { join } from 'node:path'
import { act, waitFor } from '@testing-library/react'
import { expect } from 'vitest'
import { changedSinceSentOf } from '../../src/renderer/reviews/changedSinceSent'
import { renderApp } from './renderApp'
import { type Edit, edit } from './reviewedBook'
import { shows } from './screenSteps'
import { type FileTree, tempFolder } from './tempFolder'

export const [EBB, FLOOD, SLACK] = ['Chapters/Ebb.md', 'Chapters/Flood.md', 'Chapters/Slack.md']
export const FILES = {
  [EBB]: '# Ebb\n\nThe tide went out slowly.\n\nNell waited.\n',
  [FLOOD]: '# Flood\n\nThe water came back.\n\nShe ran.\n',
  [SLACK]: '# Slack\n\nNothing moved.\n',
}

export const EDITS = [edit('Ebb', 'slowly', 'at once'), edit('Flood', 'She ran.', 'She ran. So did he.')]
export const MOVE = [edit('Ebb', 'Nell waited.', ''), edit('Flood', 'She ran.', 'She ran.\n\nNell waited.')]

/** An author whose book has gone to an editor once. */
export async function author({ files = FILES as FileTree, settings = {}, keys = {} } = {}) {
  localStorage.setItem('sidebar.collapsed', '{"book":false,"working":false,"editor":false}')
  const app = await renderApp({ files, keys, settings: { plainFileWarningOff: true, ...settings } })
  const { root, shell, book } = app
  shell.saveAnswers.push(join(tempFolder(), 'Book.kvbook'))
  await app.menu('send-to-editor')
  await shows('Nothing changed since it went.')
  // The card may come first: the window reads the book again while the version is being recorded.
  const [{ id: handoffId }] = await waitFor(() => JSON.parse(book.read('.kvlettrow/handoff/sendings.json')).sendings)

  return {
    ...app,
    async openReview(edits: Edit[], more = {}) {
      const review = { format: 2, handoffId, bookVersion: 1, editor: 'Hugh', edits, ...more }
      shell.openAnswers.push([join(tempFolder({ 'a.kvreview': JSON.stringify(review) }), 'a.kvreview')])
      act(() => root().showGoodNews(null))
      await app.menu('open-review')
      await waitFor(() =>
        expect(root().goodNews).toContain(`Review of version ${review.bookVersion} from ${review.editor}`),
      )
    },
    /** What tells the second version from the first. */
    async sendAgain() {
      shell.saveAnswers.push(join(tempFolder(), 'Book.kvbook'))
      await app.menu('send-to-editor')
      await shows('This is version 2 of your book')
      const { sendings } = JSON.parse(book.read('.kvlettrow/handoff/sendings.json'))
      return { handoffId: sendings[1].id as string, bookVersion: 2 }
    },
    async open(file: string) {
      await act(() => root().selectPage(file))
      await act(() => root().pageSession.shown)
    },
    save: () => act(() => root().beforeLeave()),
    statuses: () => root().project?.chapters.map(({ status }) => status),
    outcomes: async () => (await app.api.reviewCurrent())?.edits.map(({ outcome }) => outcome),
    async changedSinceSent() {
      await act(() => changedSinceSentOf(root()).reload())
      return (await app.api.changedSinceSent())?.changed.map(({ name }) => name)
    },
  }
}
