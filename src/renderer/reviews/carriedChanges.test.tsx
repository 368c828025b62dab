/*
 * Tests what becomes of changes still to decide when the words they are about move: into a
 * split-off chapter, by cut and paste to another page, back by undo, or away with a page in the
 * Trash. Many tests drive a window from `author`, bring in a review, move words with `takeTo`, and
 * then read the saved pages and recorded outcomes. Others use `reviewedBook`, which takes whole
 * pages as the editor returned them. Undo works page by page here, so taking back a move needs one
 * on each of the two pages.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { act, fireEvent, screen, waitFor } from '@testing-library/react'
import { Selection, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { clipboard } from '../../../test/support/clipboards'
import { windowOf } from '../../../test/support/renderApp'
import { edit, highlight, reviewedBook } from '../../../test/support/reviewedBook'
import { author, EBB, EDITS, FILES, FLOOD, MOVE, SLACK } from '../../../test/support/reviewedWindow'
import { press, shows } from '../../../test/support/screenSteps'
import { tempBook } from '../../../test/support/tempBook'
import { cleanUpBook } from '../draft/prepare'
import { suggestionItems } from '../editor/review/liveSuggestions'
import { acceptSuggestions } from '../editor/review/suggestions'
import { decideAllInBook } from './decideAll'
import { undecidedWithoutMark } from './state'

/**
 * Two sentences that stand as paragraphs of their own in some tests and share one in others, where
 * one of them can be taken out alone.
 */
const [LAST, BELOW] = ['Nell waited for the last boat.', 'Her brother slept below in his hammock.']

test('a change follows its words into the chapter that Prepare splits off', async () => {
  const app = await author({ files: { [EBB]: '# Chapter 1\n\nIt went slowly.\n\n# Chapter 2\n\nShe ran.\n' } })
  await app.openReview([EDITS[0]!, edit('Ebb', 'She ran.', 'She ran far.')])
  await act(() => cleanUpBook(app.root(), ['split']))
  // Asked before anything is accepted: the split itself has to give the second edit its new file,
  // while the first stays with Ebb.
  expect((await app.api.reviewCurrent())?.edits.map(({ file }) => file)).toEqual([EBB, 'Chapters/Chapter 2.md'])
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages.')
  expect(app.book.read('Chapters/Chapter 2.md')).toContain('She ran far.')
})

/** Cuts or copies the words on the open page. Returns what pastes them at the end of the one that is open then. */
async function take(app: Awaited<ReturnType<typeof author>>, key: 'cut' | 'copy', words: string) {
  const clipboardData = clipboard()
  const { view } = app.root().editor
  // Turns a text offset into a document position. Between two text blocks lie a closing and an
  // opening token, which the two characters of the separator stand for, and the 1 is for the first
  // opening token. After a heading “Ebb” the next paragraph begins at offset 5 and position 6.
  // This holds for flat pages; a list or quotation nests deeper and would shift the count.
  const from = view.state.doc.textBetween(0, view.state.doc.content.size, '\n\n').indexOf(words) + 1
  const taken = TextSelection.create(view.state.doc, from, from + words.length)
  // The selection has to be in place before the clipboard event, as the editor cuts or copies what
  // is selected.
  act(() => view.dispatch(view.state.tr.setSelection(taken)))
  act(() => void fireEvent[key](view.dom, { clipboardData }))
  // What has no mark ends soon after.
  await waitFor(() => expect(undecidedWithoutMark(app.root())).toEqual([]))
  // The paste uses the same clipboard data as the cut, so whatever the editor put there besides
  // the plain words comes along. It also uses the same view, which by then shows another page.
  return () => {
    const end = Selection.atEnd(view.state.doc)
    // Splitting at the end opens a new last paragraph, so the pasted words do not run on from the
    // page's last sentence.
    view.dispatch(view.state.tr.setSelection(end).split(end.from))
    fireEvent.paste(view.dom, { clipboardData })
  }
}

/**
 * Takes the words from whichever page is open at the call. In a chain of calls, the page that one
 * call pastes into is the one the next cuts from.
 */
async function takeTo(app: Awaited<ReturnType<typeof author>>, key: 'cut' | 'copy', words: string, file: string) {
  const paste = await take(app, key, words)
  await app.open(file)
  act(paste)
  return paste
}

test('changes still to decide go along with words that the author takes to another page, over a restart', async () => {
  const app = await author()
  // Two changes and the highlight are on words that will be cut. `EDITS[1]` belongs to Flood
  // already, which makes the 3 changes shown there after the paste.
  await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', ''), EDITS[1]!, highlight('Ebb', 'tide', 'Which?')])
  await takeTo(app, 'cut', 'The tide went out slowly.\n\nNell waited.', FLOOD)
  await shows('3 changes from Hugh to review on this page.')
  await app.save()
  // Cutting the words must not count as a decision: all four edits are still without an outcome
  // once the page is saved.
  await expect.poll(app.outcomes).toEqual([undefined, undefined, undefined, undefined])
  // A second window on the same book stands for the restart, so the marks have to be found again
  // from what was saved.
  const { root } = await windowOf(app)
  await act(() => root().selectPage(FLOOD))
  await waitFor(() => expect(document.querySelector('.ai-mark')).toHaveTextContent('tide'))
  await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(FLOOD)).toBe(
    '# Flood\n\nThe water came back.\n\nShe ran. So did he.\n\nThe tide went out at once.\n',
  )
})

test('changes stay on their page when the author pastes a sentence elsewhere that happens to stand beside them', async () => {
  const [coins, name] = ['The coins were in a tin.', 'It has her name on it. It always had.']
  const waited = 'She waited. The water rose.'
  // The editor moves the paragraph on the coins and rewords it, and puts a sentence into the one
  // on the name. The author then moves “She waited.” to stand beside the coins.
  const book = await reviewedBook({ Ebb: ['Low.', coins, 'Tom sang.', name, waited], Flood: ['It rained.'] })
  await book.returned({
    Ebb: [
      'Low.',
      'Tom sang.',
      coins.replace('tin', 'box'),
      name.replace('It always', 'It was cold. It always'),
      waited,
    ],
    Flood: ['It rained.'],
  })
  await book.open('Ebb')
  await book.rewrite('Ebb', ['Low.', waited, coins, 'Tom sang.', name])
  await book.open('Flood')
  const { editor } = book.window()
  // One position before the end of the document is still inside the last paragraph, so the
  // sentence continues it. It is put in as plain text and not pasted from a cut, and no mark may
  // follow it.
  editor.view.dispatch(editor.state.tr.insertText(' She waited.', editor.state.doc.content.size - 1))
  expect(book.marks()).toEqual([])
  await book.decideAll('accepted')
  expect(book.pages('Flood')).toEqual([['It rained. She waited.']])
})

test('no change or highlight goes along with words that the author cuts and pastes in another book', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, highlight('Ebb', 'tide', 'Which?')])
  // Both marks have to be drawn before the cut, or their absence at the end would prove nothing.
  await waitFor(() => expect(document.querySelectorAll('.ai-mark, .sugg-del')).toHaveLength(2))
  const paste = await take(app, 'cut', 'The tide went out slowly.')
  // The answer for the folder dialog is queued first, as `openFolder` asks for it. The clipboard
  // still holds the cut from the first book when the second one is open.
  app.shell.openAnswers.push([(await tempBook({ [SLACK]: 'Elsewhere.\n' })).root])
  await act(() => app.root().openFolder())
  await shows('Elsewhere.')
  act(paste)
  expect(app.root().editor.getText()).toContain('tide')
  expect(document.querySelectorAll('.ai-mark, .sugg-del')).toHaveLength(0)
})

test('a cut is still to decide on its own page once the author has undone that she took its words to another', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', '')])
  await takeTo(app, 'cut', 'Nell waited.', FLOOD)
  await shows('1 change from Hugh to review on this page.')
  const undo = () => act(() => void app.root().editor.commands.undo())
  // Takes back the paste on Flood. The words are then on neither page, so the card has nothing
  // left to decide until the second undo restores them on Ebb.
  undo()
  await shows('all decided')
  await app.open(EBB)
  undo()
  await press('Accept All on Page')
  await app.save()
  expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([
    FILES[EBB]?.replace('\n\nNell waited.', ''),
    FILES[FLOOD],
  ])
  // The record must name Ebb again as well, not just the text: a file left at Flood would tie the
  // decision to the wrong page.
  expect((await app.api.reviewCurrent())?.edits[0]).toMatchObject({ file: EBB, outcome: 'accepted' })
})

test('changes go along again to a page from which the author has taken them back', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', 'Nell waited.\n\nTom slept.')])
  const words = 'The tide went out slowly.\n\nNell waited.'
  // The same words go to Flood, home to Ebb and to Flood again. Both changes have to arrive each
  // time, and the added “Tom slept.” must come out once, right below its paragraph.
  await takeTo(app, 'cut', words, FLOOD)
  await shows('2 changes from Hugh to review on this page.')
  await takeTo(app, 'cut', words, EBB)
  await shows('2 changes from Hugh to review on this page.')
  await takeTo(app, 'cut', words, FLOOD)
  await press('Accept All on Page')
  await app.save()
  expect(app.book.read(FLOOD)).toMatch(/The tide went out at once.\n\nNell waited.\n\nTom slept.\n$/)
})

// The first row moves one of the two paragraphs and takes back the paste before the cut. The
// second moves both and undoes the cut first, so for a while the words stand on both pages.
test.each([
  ['from there first', 'Nell waited.', [FLOOD, EBB]],
  ['on their own page first', 'The tide went out slowly.\n\nNell waited.', [EBB, FLOOD]],
])(
  'changes are home with words that the author has taken to another page and back by undo, %s',
  async (_, words, files) => {
    const app = await author()
    await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', 'Nell waited.\n\nTom slept.')])
    await takeTo(app, 'cut', words, FLOOD)
    for (const file of files) {
      await app.open(file)
      const { editor } = app.root()
      // Accepting on Flood must find nothing to do. A change left behind there would be settled on
      // the wrong page and be missing from Ebb at the end.
      act(() => void editor.commands.undo())
      // None is left where the words are gone.
      if (file === FLOOD) act(() => void acceptSuggestions(editor))
      await app.save()
    }
    const { root } = await windowOf(app)
    await act(() => root().selectPage(EBB))
    await press('Accept All on Page')
    await act(() => root().beforeLeave())
    expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([
      '# Ebb\n\nThe tide went out at once.\n\nNell waited.\n\nTom slept.\n',
      FILES[FLOOD],
    ])
  },
)

// The undo on Ebb restores the words as they were before the cut, when their changes were still
// open. The rejection on Flood has to win, so the marks go again and the outcomes stay rejected.
test('changes that the author rejects where she has taken their words stay so when an undo brings these back', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', 'Nell waited.\n\nTom slept.')])
  await takeTo(app, 'cut', 'The tide went out slowly.\n\nNell waited.', FLOOD)
  await press('Reject All on Page')
  await app.open(EBB)
  act(() => void app.root().editor.commands.undo())
  await waitFor(() => expect(suggestionItems(app.root().editor.state)).toEqual([]))
  await app.save()
  expect(await app.outcomes()).toEqual(['rejected', 'rejected'])
})

test('a review that is opened again has its move once, though the author has taken its new place to another page', async () => {
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${LAST}\n\n${BELOW}\n` } })
  // A move in two halves: one edit takes the sentence from below “Low.”, the other puts it below
  // `BELOW`. Both times the review comes in with the same `returnedAt`, as one review opened
  // again.
  const swap = [edit('Ebb', `Low.\n\n${LAST}`, 'Low.'), edit('Ebb', BELOW, `${BELOW}\n\n${LAST}`)]
  await app.openReview(swap, { returnedAt: 1 })
  await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(2))
  // Takes away the paragraph that the second half is anchored to, so the new place of the moved
  // sentence is on Flood when the review comes again.
  await takeTo(app, 'cut', BELOW, FLOOD)
  await app.save()
  await app.openReview(swap, { returnedAt: 1 })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  // Splitting the joined pages at the sentence gives two parts when it occurs exactly once; a
  // doubled move would give three.
  expect(
    [EBB, FLOOD]
      .map((file) => app.book.read(file))
      .join()
      .split(LAST),
  ).toHaveLength(2)
})

test('a change goes to another page once more after the author has undone that', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!])
  await takeTo(app, 'cut', 'The tide went out slowly.', FLOOD)
  // One undo on each page: on Ebb the words come back, on Flood the pasted ones go. That leaves
  // both pages as before, and the second cut must carry the change like the first.
  for (const file of [EBB, FLOOD]) {
    await app.open(file)
    act(() => void app.root().editor.commands.undo())
  }
  await app.open(EBB)
  await takeTo(app, 'cut', 'The tide went out slowly.', FLOOD)
  await shows('1 change from Hugh to review on this page.')
})

// After a copy the words stand on both pages, but the change belongs to the original: accepting it
// rewords Ebb and leaves the copy on Flood as it was pasted.
test('a change stays with its words where the author only copies these to another page', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!])
  await takeTo(app, 'copy', 'The tide went out slowly.', FLOOD)
  await app.open(EBB)
  await press('Accept All on Page')
  await app.save()
  expect(app.book.read(EBB)).toContain('The tide went out at once.')
  expect(app.book.read(FLOOD)).toContain('The tide went out slowly.')
})

test.each(['Accept All in Book', 'Accept All on Page'])(
  'the author is told with %s that a sentence stands twice which she took from a paragraph that was to go',
  async (button) => {
    const line = `${LAST} ${BELOW}`
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\nLow.\n\n${line}\n` } })
    // The editor has moved the whole paragraph to a new page, which is why it goes from Ebb. Since
    // the author took its second sentence to Slack, that one stands on New and on Slack
    // afterwards, and the notice quotes it.
    await app.openReview([...EDITS, edit('Ebb', line, '')], {
      pages: [{ name: 'New', after: 'Flood', text: `# New\n\n${line}\n` }],
    })
    await takeTo(app, 'cut', BELOW, SLACK)
    await app.open(EBB)
    await press(button)
    await shows(`stands on two other pages now, so some words stand twice, as “${BELOW}” does.`)
    expect(app.book.read(EBB)).toBe('# Ebb\n\nLow.\n')
  },
)

test('no sentence is told to stand twice because it stood in other chapters before', async () => {
  const files = {
    [EBB]: `# Ebb\n\nLow.\n\n${LAST} ${BELOW}\n`,
    [FLOOD]: `# Flood\n\n${BELOW}\n`,
    [SLACK]: `${BELOW}\n`,
  }
  const app = await author({ files })
  // The author has cut the sentence from Ebb before the review arrives, so the new page must come
  // without it. The copies on Flood and Slack were there when the book went out and are no sign
  // that she moved it.
  app.book.write({ [EBB]: `# Ebb\n\nLow.\n\n${LAST}\n` })
  await app.openReview([edit('Ebb', `${LAST} ${BELOW}`, '')], {
    pages: [{ name: 'New', after: 'Flood', text: `# New\n\n${LAST} ${BELOW}\n` }],
  })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  expect(app.book.read('Chapters/New.md')).not.toContain(BELOW)
  expect(app.root().notice).toBeNull()
})

test('a paragraph of a page that goes to the Trash before the review comes to no other page, and is there once that is back', async () => {
  const app = await author()
  // Brings two paragraphs to Flood: one from Ebb, which will be gone, and one from Slack, which is
  // still there. Just the second may arrive.
  const comes = edit('Flood', 'She ran.', 'She ran.\n\nNell waited.\n\nNothing moved.')
  await app.open(FLOOD)
  // The page goes before the review is opened. In the next test it goes afterwards, and there the
  // move can still be made once the page is back.
  rmSync(join(app.book.root, EBB))
  await act(() => app.root().bookSession.refresh())
  await app.openReview([MOVE[0]!, edit('Slack', 'Nothing moved.', ''), comes])
  await shows('2 still to decide')
  await act(() => decideAllInBook(app.root(), 'accepted'))
  app.book.write({ [EBB]: FILES[EBB]! })
  await act(() => app.root().bookSession.refresh())
  // Deciding again with Ebb back must change nothing: its paragraph stays there and does not turn
  // up on Flood as well.
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  expect([EBB, FLOOD, SLACK].map((file) => app.book.read(file))).toEqual([
    FILES[EBB],
    '# Flood\n\nThe water came back.\n\nShe ran.\n\nNothing moved.\n',
    '# Slack\n',
  ])
})

test('a move from a page in the Trash can be decided once that is back, also after a restart', async () => {
  const app = await author()
  await app.openReview(MOVE)
  await app.open(SLACK)
  rmSync(join(app.book.root, EBB))
  await act(() => app.root().bookSession.refresh())
  // Both halves of the move stop applying although Flood is still in the book, because the half on
  // Flood needs the words from Ebb.
  await shows('all decided · 2 no longer apply')
  app.book.write({ [EBB]: FILES[EBB]! })
  const { root } = await windowOf(app)
  await shows('2 still to decide')
  await act(() => decideAllInBook(root(), 'accepted'))
  expect([EBB, FLOOD].map((file) => app.book.read(file).includes('Nell waited.'))).toEqual([false, true])
})

test('the changes of a page in the Trash are nobody’s to decide until it is back', async () => {
  const app = await author()
  // The two edits on Ebb overlap in “slowly”, so accepting one takes away the words the other
  // needs. The third is on Flood, the page that goes to the Trash.
  await app.openReview([edit('Ebb', 'out slowly', 'away'), edit('Ebb', 'slowly.', 'slowly!'), EDITS[1]!])
  app.shell.boxAnswers.push('Move to Trash')
  await act(() => app.root().bookSession.deleteChapter(FLOOD))
  await shows('2 still to decide · 1 no longer applies')
  screen.getByTitle(/or their page is no longer in the book/)
  // One of the two on Ebb is made and the other cannot be placed. With the one on Flood, that
  // makes the 2 that no longer apply.
  await press('Accept All on Page')
  await shows(
    '1 proposed change could not be placed on this page (the words have changed since, or stand there more than once).',
  )
  await shows('all decided · 2 no longer apply')

  // Restoring the page brings its own change back to be decided, while the one that lost its words
  // on Ebb stays out: 1 is open, not 2.
  app.book.write({ [FLOOD]: '# Flood\n\nThe water came back.\n\nShe ran.\n' })
  await act(() => app.root().bookSession.refresh())
  await shows('1 still to decide')
  await press('Next Change')
  await expect.poll(() => app.root().current).toBe(FLOOD)
})

// In each row `his` and `hers` both start from `sent`, and `both` is what accepting has to give.
// In the second row he joins two paragraphs and ends with “Nell woke.”, she writes “white”, and
// the result is one paragraph with both.
test.each([
  {
    sent: ['Rain fell. A gull cried. Nell slept.'],
    his: ['Snow fell.', 'A gull cried. Nell slept.'],
    hers: ['Rain fell. A gull cried. Nell slept on.'],
    both: ['Snow fell.', 'A gull cried. Nell slept on.'],
  },
  {
    sent: ['Rain fell.', 'A gull cried. Nell slept.'],
    his: ['Rain fell. A gull cried. Nell woke.'],
    hers: ['Rain fell.', 'A white gull cried. Nell slept.'],
    both: ['Rain fell. A white gull cried. Nell woke.'],
  },
  {
    sent: ['I came down with an attack of quinsy.'],
    his: ['I came down with quinsy.'],
    hers: ['Soon I came down with an attack of quinsy.'],
    both: ['Soon I came down with quinsy.'],
  },
])('a change beside which the author has written is made whole once she has turned the page: $both', async (texts) => {
  const book = await reviewedBook({ Ebb: texts.sent, Flood: ['Tom laughed.'] })
  await book.returned({ Ebb: texts.his, Flood: ['Tom laughed.'] })
  await book.rewrite('Ebb', texts.hers)
  // Turning the page matters: the changes on Ebb are then decided while another page is open. The
  // empty list of notices shows that none was reported as unplaced.
  await book.open('Flood')
  await book.decideAll('accepted')
  expect([...book.pages('Ebb'), book.notices()]).toEqual([texts.both, []])
})

test('a chapter’s new title stays to be decided when the author corrects a cut sentence that has a word of it', async () => {
  const sent = ['Marta sat up with a lamp until the boats came home.', 'Nobody had asked.']
  const book = await reviewedBook({ Ebb: sent })
  // The editor cuts the first paragraph and, by the second argument, gives the chapter a new
  // title. Both have the word “lamp” in them, so the two changes could be taken for one another.
  await book.returned({ Ebb: sent.slice(1) }, { Ebb: 'The Lamp' })
  await book.rewrite('Ebb', [sent[0]!.replace('sat up', 'waited'), sent[1]!])
  // Her correction inside the cut sentence ends the cut, so its mark is gone. The title is the one
  // change left, and must not go with it.
  expect(book.marks().map(({ replace }) => replace)).toEqual(['The Lamp'])
})
