/*
 * Follows the guide for AI apps through its questions, on books in temporary folders: adding and
 * removing it on request, sparing files the author wrote, and the offer that comes by itself.
 * Dialog answers are queued in `shell.boxAnswers` in the order in which the questions will come.
 * The offer's test runs on fake timers, and so has to move the clock on after each opening.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { openedBook } from '../../../test/support/openedBook'
import { editorsCopy, writeBooks } from '../../../test/support/shelvedBooks'
import { testHost } from '../../../test/support/testHost'
import { cleanReview } from '../../shared/reviews/review'
import { openProject } from '../book/openBook'

// Runs after a failed test too, so fake timers never leak into the next one.
afterEach(() => vi.useRealTimers())

test('the guide is added and removed, and its example is a review that the inbox takes', async () => {
  const { api, shell, root, read } = await openedBook()
  shell.boxAnswers.push('Cancel', 'Add Guide', 'Remove Guide')
  expect(await api.aiGuideChange()).toEqual({ ours: false, theirs: [] })
  expect(await api.aiGuideChange()).toEqual({ ours: true, theirs: [] })
  // Splitting at the code fences puts the text of the first fenced block at index 1.
  const example = JSON.parse(read('AGENTS.md').split(/```(?:json)?/)[1]!)
  // This is the same cleaning that a review from the inbox goes through, so the guide cannot teach
  // a form that the application refuses.
  expect(cleanReview(example).edits.map(({ comment }) => comment)).toEqual([undefined, true])
  expect(await api.aiGuideChange()).toEqual({ ours: false, theirs: [] })
  expect(shell.trashed).toEqual([join(root, 'AGENTS.md'), join(root, 'CLAUDE.md')])
  await api.closeBook()
  // Without an open book both answer null, and no question is asked.
  expect([await api.aiGuideState(), await api.aiGuideChange()]).toEqual([null, null])
})

test('the author’s own file is neither written over nor removed', async () => {
  const { api, shell, read } = await openedBook({ 'AGENTS.md': 'Mine' })
  // Each `OK` closes the message that follows the change and tells which file was left alone.
  shell.boxAnswers.push('Add Guide', 'OK', 'Remove Guide', 'OK')
  expect(await api.aiGuideChange()).toEqual({ ours: true, theirs: ['AGENTS.md'] })
  expect(await api.aiGuideChange()).toEqual({ ours: false, theirs: ['AGENTS.md'] })
  expect(read('AGENTS.md')).toBe('Mine')
  expect(shell.boxes.filter(({ kind }) => kind === 'info').map(({ detail }) => detail)).toEqual([
    'AGENTS.md is yours already, so Folvane did not write over it. It wrote CLAUDE.md.',
    "AGENTS.md is yours, not Folvane's, so it was left in the book's folder.",
  ])
})

test('it is offered once, only in the author’s own book with traces of an AI app and no guide', async () => {
  const traces = { '.cursor/rules': '', '.github/copilot-instructions.md': '' }
  // Each book but the last two fails one condition: no traces, a guide already there, or a copy
  // received from someone else.
  const books = writeBooks({
    Plain: {},
    Guided: { files: { ...traces, 'CLAUDE.md': 'Mine' } },
    Received: { files: { ...traces, ...editorsCopy(1).files } },
    Declined: { files: traces },
    Wanted: { files: { '.codex': '' } },
  })
  const { host, shell, api } = await testHost()
  const answered = (folder: string) => existsSync(join(folder, '.kvlettrow/ai-guide-offered.json'))
  async function openAndWait(folder: string): Promise<void> {
    await openProject(host, folder)
    // As long as the offer's own delay, which starts when the book opens.
    await vi.advanceTimersByTimeAsync(1500)
    await api.aiGuideState()
  }
  // Only timeouts are faked, and they also move on with real time, so that other waits in the
  // application still end.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  // Two answers are enough: Declined is asked about at its first opening only, and Wanted once.
  shell.boxAnswers.push('Not Now', 'Add Instructions')

  for (const folder of [books.Plain, books.Guided, books.Received, books.Declined]) await openAndWait(folder)
  // The answer is recorded after the dialog closes. Going on earlier could open Declined again
  // before there is a record to find.
  await expect.poll(() => answered(books.Declined)).toBe(true)
  for (const folder of [books.Declined, books.Wanted]) await openAndWait(folder)
  await expect.poll(() => answered(books.Wanted)).toBe(true)

  expect(shell.boxes.map(({ detail }) => detail?.split(' there.')[0])).toEqual([
    'Folvane found .cursor, .github/copilot-instructions.md',
    'Folvane found .codex',
  ])
  expect(Object.values(books).filter((folder) => existsSync(join(folder, 'AGENTS.md')))).toEqual([books.Wanted])
  // The books that were never asked about have no record, so the offer stays open for them.
  expect(Object.values(books).filter(answered)).toEqual([books.Declined, books.Wanted])
})
