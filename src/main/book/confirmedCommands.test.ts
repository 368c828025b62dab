/*
 * Drives the commands that ask first (renumbering, automatic numbers, titles, trash) through a
 * test host with a book in a temporary folder. Each test queues button labels in
 * `shell.boxAnswers`, calls a command through `api`, and compares the boxes shown, the answer and
 * the files. A box that finds no queued answer counts as cancelled, and several tests use that for
 * their first call.
 */
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { openedBook } from '../../../test/support/openedBook'
import { chapterFiles, pageNames } from '../../../test/support/tempBook'

describe('renumbering', () => {
  test.each([
    [
      ['Dawn'],
      'No chapter carries a number yet (a name or a first line such as “Chapter 3”), so there is nothing to renumber.',
    ],
    [['1 A', '2 B'], 'The 2 numbered chapters are already in order.'],
    [['1 A', '2 B', 'Dawn'], 'The 2 numbered chapters are already in order (1 without a number is left as it is).'],
    [
      ['1 A', '2 B', 'Dawn', 'Dusk'],
      'The 2 numbered chapters are already in order (2 without a number are left as they are).',
    ],
  ])('%j needs no question', async (names, said) => {
    // With nothing to change, the command answers before it asks, so `shell.boxes` must stay
    // empty.
    const { api, shell } = await openedBook(chapterFiles(...names))
    expect([await api.renumberChapters(), shell.boxes]).toEqual([{ done: false, said }, []])
  })

  test('the question lists twelve changes, and Cancel changes nothing', async () => {
    // Fifteen names from “2 Day” to “16 Day”: each is one too high, so all 15 must change, while
    // Night has no number.
    const names = Array.from({ length: 15 }, (_, n) => `${n + 2} Day`)
    const { api, shell } = await openedBook(chapterFiles(...names, 'Night'))
    expect(await api.renumberChapters()).toEqual({ done: false, said: '' })
    expect(shell.boxes[0]?.message).toBe('Renumber 15 of the 15 numbered chapters, in the order of the sidebar?')
    // Twelve of the 15 changes are listed, which leaves 3 for the closing line. The `s` flag lets
    // `.*` run across the lines in between.
    expect(shell.boxes[0]?.detail).toMatch(
      /^2 Day → 1 Day\n.*13 Day → 12 Day\n…and 3 more\n\nNames .* History\. 1 chapter has no number and is left alone\.$/s,
    )
    expect(pageNames((await api.refreshProject())!)).toEqual([...names, 'Night'])
  })

  test('words that are saved while the question stands are kept, and the answer tells what moved', async () => {
    const { api, shell, read, host } = await openedBook({
      'Chapters/2 Dawn.md': '',
      'Chapters/Dusk.md': '# Chapter 9\n',
    })
    // Resolves once the box is up, so the save below falls between the first plan and the answer.
    const asked = expect.poll(() => shell.boxes).toHaveLength(1)
    // The queued answer is a promise: the box stays open until the save has gone through, and then
    // reads as “Renumber”.
    shell.boxAnswers.push(
      asked.then(() => api.saveChapter('Chapters/Dusk.md', '# Chapter 9\nTyped')).then(() => 'Renumber'),
    )
    // Dusk keeps its path, since only its heading is rewritten, yet it counts as touched, with
    // `from` equal to `to`.
    expect(await api.renumberChapters()).toEqual({
      done: true,
      said: 'Renumbered 2 chapters.',
      project: host.book.current(),
      touched: [
        { from: 'Chapters/2 Dawn.md', to: 'Chapters/1 Dawn.md' },
        { from: 'Chapters/Dusk.md', to: 'Chapters/Dusk.md' },
      ],
    })
    expect(shell.boxes[0]?.detail).toMatch('Dusk: heading becomes 2')
    // Dusk comes second, so its 9 becomes 2. “Typed” survives because the work is planned again on
    // the text that was saved meanwhile.
    expect(read('Chapters/Dusk.md')).toBe('# Chapter 2\nTyped')
  })
})

describe('automatic numbers', () => {
  test('the question says all that will happen; afterwards there is nothing left to do', async () => {
    const { api, shell, host } = await openedBook({ 'Chapters/Dawn.md': '# Chapter I: Dawn', 'Chapters/Night.md': '' })
    // No answer is queued yet, so this is a cancel. The typed number that is counted is the “I” in
    // Dawn's heading.
    expect([await api.typedChapterNumbers(), await api.autoNumberChapters()]).toEqual([1, { done: false, said: '' }])
    expect(shell.boxes[0]?.message).toMatch('Take the typed numbers out of 1 chapter, and number the')
    // Blank lines part the paragraphs, so splitting there checks their wording, their number and
    // their order.
    expect(shell.boxes[0]?.detail?.split('\n\n')).toEqual([
      'Dawn: its heading becomes “Dawn”',
      'One chapter carries no number now and will take none: Night. (A chapter’s … menu changes that.)',
      'From now on the app works out each chapter’s number: move a chapter and the numbers follow. The titles stay as you typed them. The numbers will read Chapter I, Chapter II…; Book Settings > Titles changes how.',
      'Each page that changes goes to History first.',
    ])

    shell.boxAnswers.push('Number Automatically')
    expect((await api.autoNumberChapters()).said).toMatch('itself now; the typed numbers came out of 1. Book Settings')
    // The style is taken from what was typed: “Chapter I” leads to Roman numerals.
    expect(host.book.current().style.chapterNumbers).toBe('roman')
    expect((await api.autoNumberChapters()).said).toMatch('This book numbers its chapters already')
    // Dawn still counts as a numbered chapter, although its heading has lost the typed number.
    expect((await api.renumberChapters()).said).toMatch('The 1 numbered chapters are already in order')
  })

  test('numbers that were spelled out are promised, and drawn, in words', async () => {
    const { api, shell, host } = await openedBook({ 'Chapters/Dawn.md': '# Chapter One: Dawn' })
    shell.boxAnswers.push('Number Automatically')
    await api.autoNumberChapters()
    expect(shell.boxes[0]?.detail).toContain('The numbers will read Chapter One, Chapter Two…')
    // Words are no style of their own: “Chapter One” gives the `number` style with a flag beside
    // it.
    expect(host.book.current().style).toMatchObject({ chapterNumbers: 'number', chapterNumberWords: true })
  })

  test('a book without chapters is not asked about', async () => {
    const { api } = await openedBook()
    expect(await api.autoNumberChapters()).toEqual({ done: false, said: 'This book has no chapters to number yet.' })
  })
})

test('untitled chapters get their names as titles only on a yes', async () => {
  const { api, shell, read, write } = await openedBook(chapterFiles('Dawn', 'Dusk'))
  // Cancelled, so no file is reported as changed.
  expect(await api.titleUntitledChapters()).toEqual([])
  // Dusk gets a title by other means, so the next question is about Dawn alone and its buttons
  // change from “Them” to “It”.
  write({ 'Chapters/Dusk.md': '# Dusk' })
  shell.boxAnswers.push('Write Its Name In')
  expect(await api.titleUntitledChapters()).toEqual(['Chapters/Dawn.md'])
  expect(read('Chapters/Dawn.md')).toBe('# Dawn\n\ntext of Dawn')
  // No untitled chapter is left, so this call shows no box, and just two boxes are compared below.
  expect(await api.titleUntitledChapters()).toEqual([])
  expect(shell.boxes.map(({ buttons }) => buttons[1])).toEqual(['Leave Them Untitled', 'Leave It Untitled'])
})

test('a page goes to the trash only on a yes, which is not the default', async () => {
  const { api, shell, root, host } = await openedBook(chapterFiles('The_Sea'))
  expect([await api.deleteChapter('Chapters/The_Sea.md'), shell.trashed]).toEqual([null, []])
  // Button 1 is the one that keeps the page; the question overrides the default of 0 that
  // `confirmed` would set. The underscore of the file name is shown as a space.
  expect(shell.boxes[0]).toMatchObject({ kind: 'warning', message: 'Move “The Sea” to the Trash?', defaultButton: 1 })
  shell.boxAnswers.push('Move to Trash')
  await api.deleteChapter('Chapters/The_Sea.md')
  expect([shell.trashed, host.book.current().chapters]).toEqual([[join(root, 'Chapters/The_Sea.md')], []])
})
