/*
 * Runs whole windows over temporary books, brings reviews in, and checks what the author sees,
 * what is on disk, which outcomes are stored and which status the pages have. The book, the
 * shell's prepared answers and the API outlast a window, so a second window over them stands for a
 * restart. Words on the open page reach the disk with a save, so tests save, flush or leave before
 * they read the file. Outcomes and statuses follow a little later, which is why they are often
 * polled. Where a test needs an unlucky moment, it puts a slower or failing method into the API.
 */
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { act, cleanup, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { docx, paragraph, run } from '../../../test/support/docx'
import { renderApp, windowOf } from '../../../test/support/renderApp'
import { renderWindow } from '../../../test/support/renderWindow'
import { type Edit, edit, highlight } from '../../../test/support/reviewedBook'
import { author, EBB, EDITS, FILES, FLOOD, MOVE, SLACK } from '../../../test/support/reviewedWindow'
import { press, shows } from '../../../test/support/screenSteps'
import { editorsCopy } from '../../../test/support/shelvedBooks'
import { historyOf, tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { deleted, inserted } from '../../../test/support/trackedChanges'
import { INBOX } from '../../shared/ai/inbox'
import type { ProjectRecord } from '../../shared/book/project'
import { suggestionItems } from '../editor/review/liveSuggestions'
import { acceptSuggestions, rejectSuggestions } from '../editor/review/suggestions'
import { namesOf } from '../pages/state'
import type { Root } from '../root/store'
import { changedSinceSentOf } from './changedSinceSent'
import { decideAllInBook } from './decideAll'
import { openReviewFile } from './intake'
import { placeAgain } from './openPage'
import { reviewsOf } from './state'

test('the open page stays in sight in the sidebar when a review’s card pushes its row down', async () => {
  const app = await author()
  // Taken before the review opens, because the same element has to be the one that is scrolled,
  // not a row that is drawn later.
  const row = document.querySelector('.sidebar [aria-current]')
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView')
  await app.openReview(EDITS)
  expect(row).toHaveTextContent('Ebb')
  // `contexts` holds the `this` of each call, here the element that was scrolled. So this proves
  // that the row itself was brought into sight, not merely that something was.
  expect(scroll.mock.contexts).toContain(row)
})

test('a review is worked through change by change, over a restart, and each page gets its own mark back', async () => {
  const app = await author()
  // Flood needs a status of its own before the review covers it with `review`: at the end 'done'
  // has to come back there, while Ebb, which had none, goes back to undefined.
  await act(() => app.root().bookSession.setPageStatus(FLOOD, 'done'))
  await app.open(SLACK)
  const remark = { ...edit('Flood', 'came back', ''), reason: 'Too fast?', comment: true as const }
  // Four edits in this order: Ebb, Flood, the remark, and one for a page that the book does not
  // have. `outcomes` keeps the order below. The card counts the three that are no remarks as
  // changes; the one for “Lost” no longer applies, which leaves two to decide.
  await app.openReview([...EDITS, remark, edit('Lost', 'a', 'b')], { letter: 'Lovely.' })
  expect(app.root().goodNews).toMatch(/3 changes and 1 remark on 3 pages\..*The remark is on the page as Notes\./)
  expect(app.book.read(FLOOD)).toContain('Too fast?')
  await shows('Version 1 has come back from your editor.')
  await shows('1 change from Hugh to review on this page.')
  await shows('3 changes, 1 remark · 2 still to decide · 1 no longer applies')
  await expect.poll(app.statuses).toEqual(['review', 'review', undefined])

  // The undo has to take back the stored outcome along with the decision. Otherwise Accept All on
  // Page would find nothing left to decide.
  await press('Reject All on Page')
  await expect.poll(app.outcomes).toEqual(['rejected', undefined, undefined, undefined])
  await app.menu('undo')
  await expect.poll(app.outcomes).toEqual([undefined, undefined, undefined, undefined])
  await press('Accept All on Page')
  await expect.poll(app.statuses).toEqual([undefined, 'review', undefined])
  await app.save()
  // Ebb has changed by an accepted change and Flood by a Note from the review. Neither is the
  // author's own work, so no page may count as changed.
  expect(await app.changedSinceSent()).toEqual([])

  await act(() => app.root().pageSession.show(null))
  cleanup()
  const { root } = await renderWindow({ api: { ...app.api, managesHouses: false }, emit() {} })
  await press('Next Change')
  await waitFor(() => expect(document.querySelector('.sugg-focus')?.textContent).toContain('So did he.'))
  await press('Accept All on Page')
  await shows('all decided')
  // The status that a page had before its mark lies in local storage under the book's folder, so
  // the second window can give back a 'done' that the first one covered.
  await expect.poll(() => root().project?.chapters.map(({ status }) => status)).toEqual([undefined, 'done', undefined])
  await press('Editor’s Feedback')
  await shows('Lovely.')
  expect(app.book.read(EBB)).toContain('went out at once.')
  expect(app.book.read(FLOOD)).toContain('She ran. So did he.')
})

test('Next Change takes the author to each change in turn, decided or not, and then to the first again', async () => {
  const app = await author()
  await app.open(SLACK)
  await app.openReview([edit('Ebb', 'slowly', 'at once'), edit('Ebb', 'Nell', 'Ann'), edit('Flood', 'She', 'They')])
  // Before the first press no id is held, so `findIndex` gives -1 and the walk starts at 0. After
  // “She”, the third of three, it starts at 3: nothing is left behind it, and the list goes on
  // from its head with “slowly”.
  for (const words of ['slowly', 'Nell', 'She', 'slowly']) {
    await press('Next Change')
    await waitFor(() => expect(document.querySelector('.sugg-focus')?.textContent).toContain(words))
  }
})

test('Next Change passes by a change that has no mark because an earlier review cuts its words', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', '')])
  await app.openReview([edit('Ebb', 'Nell', 'Ann'), edit('Flood', 'She', 'They')], { editor: 'Vera' })
  // Vera's review is the newest, so the order is “Nell”, “She”, then the earlier cut. “Nell” lies
  // within the cut and has no mark, so the first press goes on to “She”. The second reaches the
  // cut, and the third starts over, passing “Nell” once more.
  for (const words of ['She', 'Nell waited.', 'She']) {
    await press('Next Change')
    await waitFor(() => expect(document.querySelector('.sugg-focus')?.textContent).toBe(words))
  }
})

test('a Word file’s tracked change comes in on its page', async () => {
  const app = await author()
  // The body names no page. Without its insertion the paragraph reads “Nothing moved.”, which is
  // the text of Slack, so the words themselves have to lead there. Accept All on Page then needs
  // that page to be open.
  const body = paragraph(run('Nothing ') + deleted('moved') + inserted('stirred') + run('.'))
  app.shell.openAnswers.push([join(tempFolder({ 'Book.docx': await docx(body) }), 'Book.docx')])
  await app.menu('open-word-review')
  await press('Accept All on Page')
  await shows('all decided')
  await app.save()
  expect(app.book.read(SLACK)).toBe('# Slack\n\nNothing stirred.\n')
})

test('a Word file that is opened again neither offers nor tells the cut that was accepted, though the line stands twice', async () => {
  const app = await author({ files: { [EBB]: '# Ebb\n\nNell waited.\n\nIt rained.\n\nNell waited.\n' } })
  const body = [deleted('Nell waited.'), run('It rained.'), run('Nell waited.')].map((text) => paragraph(text)).join('')
  const file = join(tempFolder({ 'Book.docx': await docx(body) }), 'Book.docx')
  app.shell.openAnswers.push([file], [file])
  await app.menu('open-word-review')
  await press('Accept All on Page')
  await shows('all decided')
  // The file still has its cut of “Nell waited.”, and one such line is left on the page. Offered
  // again, the cut would find the line that was to stay. So it may turn up neither as a change,
  // nor as an earlier one, nor as something to do by hand.
  await app.menu('open-word-review')
  await shows('0 changes')
  expect(await app.api.reviewCurrent()).toMatchObject({ edits: [], earlier: [] })
  expect((await app.api.reviewCurrent())?.byHand).toBeUndefined()
  expect(app.book.read(EBB)).toBe('# Ebb\n\nIt rained.\n\nNell waited.\n')
})

test('a text from History brings back the changes that had been made or lost since', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Ebb', 'Nell waited.', 'Nell sang.'), edit('Ebb', 'The tide', 'A tide')])
  await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(3))
  const { editor } = app.root()
  const [slowly, , tide] = suggestionItems(editor.state)
  // The three changes end in three ways: one is rejected, one accepted, and the one in the middle
  // loses its place because the author's “slept” replaces the “waited” that it needs.
  act(() => void rejectSuggestions(editor, [tide!.id]))
  act(() => void acceptSuggestions(editor, [slowly!.id]))
  act(() => void (editor.commands.setFindTerm('waited') && editor.commands.replaceAll('slept')))
  await shows('all decided')
  await app.save()

  await app.menu('history')
  // The earlier text has “slowly” and “waited” again. `placeAgain` looks at what was accepted or
  // has lost its words, but leaves out what has the status `rejected`. So two of the three are
  // open, and “The tide” stays as it is.
  await press('Restore')
  await shows('2 still to decide')
  await press('Accept All on Page')
  await app.save()
  expect(app.book.read(EBB)).toBe('# Ebb\n\nThe tide went out at once.\n\nNell sang.\n')
  expect(await app.outcomes()).toEqual(['accepted', 'accepted', 'rejected'])
})

test('a change that an earlier text of its page has already is none to decide', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', 'Nell waited.\n\nIt rained.')])
  const { editor } = app.root()
  // The author writes herself what the change would add, right behind “Nell waited.”. `placeAgain`
  // withdraws the mark and places the change afresh, and must then see that its words stand there
  // already instead of offering them a second time.
  act(() => void editor.commands.insertContentAt(editor.state.doc.content.size, '<p>It rained.</p>'))
  await act(() => placeAgain(app.root()))
  await shows('all decided')
})

test('while all changes in the book are being accepted, every page says so, and nothing can start it again', async () => {
  const app = await author()
  await app.openReview(EDITS)
  let accepted: Promise<unknown> | undefined
  act(() => {
    // The first call is still at work when the second comes with the opposite decision. The second
    // has to do nothing, or the news at the end could not tell of two accepted changes.
    accepted = decideAllInBook(app.root(), 'accepted')
    void decideAllInBook(app.root(), 'rejected')
  })
  // `getByRole` throws when nothing matches, so this line is a check without `expect`. It stands
  // before `accepted` is awaited, because the bar is gone once the work is done.
  screen.getByRole('progressbar', { name: 'Accepting every change in the book…' })
  expect(screen.queryByText('Accept All in Book')).toBeNull()
  await act(() => accepted)
  await shows('2 changes accepted on 2 pages.')
  expect(screen.queryByRole('progressbar')).toBeNull()
})

const [_LAST, _BELOW] = ['Nell waited for the last boat.', 'Her brother slept below in his hammock.']

const [LOW, NETS] = [
  'The tide had left the boats on the sand.',
  'Children were fast asleep under the old harbour nets.',
]

test('a sentence that the editor only cuts, and the author has corrected, stays though another page has it so too', async () => {
  // The author has “fishing” where the editor read “harbour”, so the sentence that he cuts is no
  // longer quite hers. Slack gets the same paragraph, which must not make the cut look like one
  // end of a move.
  const own = `${LOW} ${NETS.replace('harbour', 'fishing')}`
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${own}\n`, [SLACK]: `# Slack\n\n${own}\n` } })
  // The second round brings the same edits after the first has been decided and saved. The
  // sentence has to outlast that too.
  for (const _ of ['at first', 'opened again']) {
    await app.openReview([edit('Ebb', `${LOW} ${NETS}`, LOW), edit('Flood', 'She ran.', 'She ran on.')])
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    expect(app.book.read(EBB)).toContain(own)
  }
})

test('Accept All in Book loses and doubles no line of a refrain that moves, though she has corrected one', async () => {
  const flood = (first: string) =>
    `# Flood\n\nIt was hot.\n\n${first}\n\nSomeone called.\n\nHe slept.\n\nHe slept.\n\nI did no work.\n`
  const app = await author({ files: { ...FILES, [FLOOD]: flood('He slept.') } })
  // Written to the disk after the app has started, so the edits below still name the line as it
  // was before she corrected it.
  app.book.write({ [FLOOD]: flood('He slept on.') })
  await app.openReview([
    edit('Ebb', 'slowly', 'at once'),
    edit('Flood', 'It was hot.\n\nHe slept.', 'It was hot.'),
    edit('Flood', 'Someone called.\n\nHe slept.\n\nHe slept.', 'Someone called.\n\nHe slept.'),
    edit('Flood', 'I did no work.', 'I did no work.\n\nHe slept.\n\nHe slept.'),
  ])
  await act(() => decideAllInBook(app.root(), 'accepted'))
  // Sorted, because lines may change places but not their number. Three lines of the refrain go
  // in, two are cut and two are added, so three come out: “He slept on.” once and “He slept.”
  // twice.
  const linesOf = (text: string) => text.trim().split('\n\n').sort()
  expect(linesOf(app.book.read(FLOOD))).toEqual(linesOf(flood('He slept on.')))
})

test('a later return opens the first page that has something left to decide', async () => {
  const app = await author()
  await app.openReview(EDITS, { returnedAt: 1 })
  await act(() => decideAllInBook(app.root(), 'accepted'))
  await app.save()
  // The changes on Ebb and Flood are accepted already and come back the same. Slack, the last of
  // the three chapters, is the first with something open, so going simply to the first page that
  // the review names would fail here.
  await app.openReview([...EDITS, edit('Slack', 'Nothing', 'Little')], { returnedAt: 2 })
  expect(app.root().current).toBe(SLACK)
})

test('what an editor has otherwise in his next return does not come back with an earlier text of its page', async () => {
  const app = await author()
  const added = (words: string) => [edit('Ebb', 'Nell waited.', `Nell waited.\n\n${words}`)]
  await app.openReview(added('It rained.'), { returnedAt: 1 })
  await app.openReview(added('It rained hard.'), { returnedAt: 2 })
  // The second return has other words for the same place, so “It rained.” is over. `placeAgain`
  // goes through ended changes too and could offer it once more; accepted along with the other, it
  // would put both lines on the page.
  await act(() => placeAgain(app.root()))
  await press('Accept All on Page')
  await shows('all decided')
  await app.save()
  expect(app.book.read(EBB)).toMatch(/Nell waited\.\n\nIt rained hard\.\n$/)
  expect(suggestionItems(app.root().editor.state)).toEqual([])
})

test('a second review does not end the first at a restart, and what was rejected stays so', async () => {
  const app = await author()
  await app.openReview(EDITS)
  await app.openReview(EDITS)
  await press('Reject All on Page')
  await app.openReview([edit('Slack', 'Nothing', 'Little')])
  await act(() => app.root().pageSession.show(null))
  cleanup()

  const { root } = await renderWindow({ api: { ...app.api, managesHouses: false }, emit() {} })
  await shows('1 change from earlier reviews still to decide.')
  // This goes against the order of the book: the newest review comes first, so Slack is shown
  // before Flood, whose change is from an earlier one. Ebb is not visited, because its change was
  // rejected.
  for (const file of [SLACK, FLOOD]) {
    await press('Next Change')
    await waitFor(() => expect(root().pageSession.openFile).toBe(file))
    await press('Accept All on Page')
  }
  await act(() => root().beforeLeave())
  expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([FILES[EBB], expect.stringContaining('So did he.')])
  // Pages without a status drop out of the list, so an empty one means that no `review` mark has
  // been left behind.
  await expect.poll(() => root().project?.chapters.flatMap(({ status }) => status ?? [])).toEqual([])
})

test.each([
  ['while they were open', 'The tide went out at once. Somebody came.'],
  ['when she was back on their page', 'The tide went out at once. Somebody came.'],
  ['before they came', 'The tide went out slowly. Nobody came.'],
])('of corrections in a paragraph, the others stay if the author cut the sentence of one %s', async (when, result) => {
  const sentences = ['The tide went out slowly. ', 'Nell waited by the old harbour wall. ', 'Nobody came.']
  const [line, left] = [sentences.join(''), sentences.toSpliced(1, 1).join('')]
  // In the last case the sentence is gone before the review comes, so the edit names a paragraph
  // that the page no longer has. Nothing is pressed then, and the page has to stay as the author
  // left it.
  const wasOpen = when !== 'before they came'
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${wasOpen ? line : left}\n` } })
  const corrected = line.replace('slowly', 'at once').replace('old', 'new').replace('Nobody', 'Somebody')
  await app.openReview([edit('Ebb', line, corrected)])
  if (when === 'when she was back on their page') for (const file of [FLOOD, EBB]) await app.open(file)
  if (wasOpen) {
    const { view } = app.root().editor
    // The paragraph is the last block, so its text ends one position before the end of the
    // document. Going back by the 75 characters of the line gives its start, and 26 further on,
    // behind the first sentence, the second begins. Its 37 characters, with the space behind it,
    // are deleted.
    const start = view.state.doc.content.size - 1 - line.length + sentences[0]!.length
    act(() => view.dispatch(view.state.tr.delete(start, start + sentences[1]!.length)))
  }
  await app.save()
  const { root } = await windowOf(app)
  if (wasOpen) await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(EBB)).toBe(`# Ebb\n\n${result}\n`)
  // What came later is still to decide.
  expect(await app.outcomes()).toEqual([wasOpen ? 'accepted' : undefined])
})

test('a later version’s review ends what was left of its editor’s earlier one, and unmarks its pages', async () => {
  const app = await author()
  await app.openReview(EDITS)
  await expect.poll(app.statuses).toEqual(['review', 'review', undefined])
  const notPlaceable = ['On “Slack”, a heading became larger.']
  // Slack gets a mark although no edit is for it: what cannot be placed names it. Flood loses its
  // mark, since its one change belonged to the review that is replaced.
  await app.openReview([EDITS[0]!], { ...(await app.sendAgain()), notPlaceable })
  expect(app.root().goodNews).toContain('It replaces what was left to decide of Hugh’s earlier review')
  await expect.poll(app.statuses).toEqual(['review', undefined, 'review'])
  expect(suggestionItems(app.root().editor.state)).toHaveLength(1)
  await act(() => app.root().pageSession.show(null))
  const { root } = await windowOf(app)
  await expect.poll(() => root().project?.chapters.map(({ status }) => status)).toEqual(['review', undefined, 'review'])
})

test.each([EBB, SLACK])(
  'Accept All in Book does not say that a paragraph moved only in part in which the author has written (%s open)',
  async (file) => {
    const going = 'The tide went out slowly. Gulls cried.'
    const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${going}\n\nNell waited.\n` } })
    await app.openReview([edit('Ebb', going, ''), edit('Ebb', 'Nell waited.', `Nell waited.\n\n${going}`)])
    await app.open(EBB)
    // The heading “Ebb” takes five positions, three letters and two edges, and the paragraph's own
    // edge one more, so its text starts at 6. “slowly” is 18 characters further on, which makes
    // 24.
    act(() => app.root().editor.commands.insertContentAt(6 + going.indexOf('slowly'), 'very '))
    await app.save()
    await app.open(file)
    await act(() => decideAllInBook(app.root(), 'accepted'))
    await app.save()
    // Her “very” has to travel with the paragraph. The cut and the addition are two edits, and if
    // they were made apart, the old place would keep her version or the new one would get the
    // editor's.
    expect(app.book.read(EBB)).toBe(`# Ebb\n\nNell waited.\n\n${going.replace('slowly', 'very slowly')}\n`)
    expect(app.root().notice).toBeNull()
  },
)

test('Accept All in Book makes each change once, however often the review is opened', async () => {
  const app = await author()
  await app.open(FLOOD)
  await app.openReview(EDITS)
  await app.openReview(EDITS)
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages. On this page,')
  // Two outcomes, not four: the copy that was opened twice must not count its changes twice.
  expect(await app.outcomes()).toEqual(['accepted', 'accepted'])
  expect(await historyOf(app.book.root, FLOOD)).toContain(FILES[FLOOD])

  // The two accepted changes come along once more, but `outcomes` then has just the two new ones.
  // “Everything” is not on Slack, so that change ends as `gone`. Had Flood's change been made
  // again, “So did he.” would stand there twice.
  await app.openReview([...EDITS, edit('Ebb', 'Nell', 'Ann'), edit('Slack', 'Everything', 'All')])
  await press('Accept All in Book')
  await shows('1 change accepted on 1 page. 1 could not be placed: the words have changed since.')
  expect(await app.outcomes()).toEqual(['accepted', 'gone'])
  await app.open(FLOOD)
  expect(app.root().editor.state.doc.lastChild?.textContent).toBe('She ran. So did he.')
  expect(app.book.read(EBB)).toBe('# Ebb\n\nThe tide went out at once.\n\nAnn waited.\n')
  expect(await app.changedSinceSent()).toEqual([])

  app.shell.openAnswers.push([(await tempBook({ [EBB]: 'Low.' })).root])
  await app.menu('open-folder')
  await shows('Low.')
  expect(app.root().notice).toBeNull()
})

test('changes of words that stand twice on a closed page are not lost: opened, it shows each in its place', async () => {
  const app = await author({ files: { ...FILES, [FLOOD]: 'No.\n\nWhy?\n\nNo.\n' } })
  // Two changes name the same words, which stand in two places. Accept All in Book cannot place
  // them on the closed page, but they must stay undecided: on the open page the first takes the
  // first “No.” and the second the other.
  await app.openReview([EDITS[0]!, edit('Flood', 'No.', 'Never.'), edit('Flood', 'No.', 'Not now.')])
  await press('Accept All in Book')
  await shows('1 change accepted on 1 page. 2 could not be placed: the words have changed since.')
  await app.open(FLOOD)
  await shows('2 changes from Hugh to review on this page.')
  await act(() => app.root().pageSession.show(null))
  const { root } = await windowOf(app)
  await act(() => root().selectPage(FLOOD))
  await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(FLOOD)).toBe('Never.\n\nWhy?\n\nNot now.\n')
})

test('a page that was changed outside is not written, and its changes wait for it', async () => {
  const app = await author()
  await app.open(FLOOD)
  await app.openReview([...EDITS, edit('Slack', 'Nothing', 'Little')])
  const renamed = 'Chapters/High Water.md'
  await act(() => app.root().bookSession.renameChapter(FLOOD, 'High Water'))
  await app.open(renamed)
  await app.open('Chapters/Ebb.md')
  const outside = `${app.book.read(renamed)}\nFrom elsewhere.\n`
  // The page has been open and left again when its file is written past the app. Accept All in
  // Book must notice that before it writes, and leave both the outside text and the change that
  // waits for it.
  app.book.write({ [renamed]: outside })
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages. Not done: “High Water”: the page was changed outside the app since;')
  expect(app.book.read(renamed)).toBe(outside)
  await app.open(renamed)
  await shows('From elsewhere.')
  await shows('1 change from Hugh to review on this page.')
})

/** Presses Accept All in Book on a disk so slow that the author does `meanwhile` before Flood is written. */
async function acceptSlowly(app: Awaited<ReturnType<typeof author>>, meanwhile: () => Promise<unknown>) {
  await app.openReview(EDITS)
  const { bookSession } = app.root()
  const { api } = bookSession
  let done: Promise<unknown> | undefined
  // The other methods are carried over as they are. Just the keeping of a copy is replaced,
  // because it gives a moment at which the accepting is under way and the page not yet written.
  bookSession.api = {
    ...api,
    async keepCopy(file, text) {
      await api.keepCopy(file, text)
      // `??=` starts `meanwhile` at the first copy and keeps its promise for the end. Waiting for
      // that promise alone could hang: it may itself wait for the write that is held up here.
      // After 300 ms the write goes on in either case.
      done ??= meanwhile()
      // It should have to wait for this write.
      await Promise.race([done, pause(300)])
    },
  }
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages.')
  await act(async () => done)
}

test('a review that is writing a closed page does not replace what the author then types there', async () => {
  const app = await author()
  await acceptSlowly(app, async () => {
    await app.root().selectPage(FLOOD)
    await app.root().pageSession.shown
    // The size of the heading leads to its end, and one more into the paragraph behind it: for
    // “Flood” that is 7 + 1, right before “The water”.
    app.root().editor.commands.insertContentAt(app.root().editor.state.doc.child(0).nodeSize + 1, 'At last. ')
    await app.root().beforeLeave()
  })
  expect(app.book.read(FLOOD)).toBe('# Flood\n\nAt last. The water came back.\n\nShe ran. So did he.\n')
})

test('a review that is writing a closed page does not replace the page that takes its name', async () => {
  const app = await author()
  await acceptSlowly(app, async () => {
    // The two names change hands while the write is held up. If it went to the path that was noted
    // at the start, it would put the old chapter's text over “Nothing moved.”.
    await app.root().bookSession.renameChapter(FLOOD, 'Spring')
    await app.root().bookSession.renameChapter(SLACK, 'Flood')
  })
  expect(app.book.read(FLOOD)).toContain('Nothing moved.')
  expect(app.book.read('Chapters/Spring.md')).toContain('So did he.')
})

test('a page gets its own mark back although the book’s folder was renamed during the review', async () => {
  const app = await author()
  await act(() => app.root().bookSession.setPageStatus(FLOOD, 'done'))
  await app.openReview(EDITS)
  await expect.poll(app.statuses).toEqual(['review', 'review', undefined])
  // The status from before the review is stored under a key that contains the folder, so this
  // rename changes the key itself. Flood's 'done' has to be found all the same.
  await act(() => app.root().bookSession.renameBookFolder('Tides'))
  await press('Accept All in Book')
  await expect.poll(app.statuses).toEqual([undefined, 'done', undefined])
})

test('over a spread, which hides the changes, the bar says where to see them', async () => {
  const app = await author({
    keys: { meta: { bookType: 'children' } },
    files: { [EBB]: '![](../a.png)\n\nOne fish\n' },
  })
  act(() => app.root().takeSettings({ edition: 'editor', layoutMode: true }))
  await app.openReview([edit('Ebb', 'One', 'A red')])
  await shows('switch to Writing to see them.')
  act(() => app.root().takeSettings({ layoutMode: false }))
  // `getByLabelText` throws if the bar is gone, so this checks two things: the bar stays, and just
  // its hint disappears.
  expect(screen.getByLabelText('Changes to review')).not.toHaveTextContent('switch to Writing')
})

test('Reject All in Book touches no file, and leaves no suggestion on a page that was open before', async () => {
  const app = await author()
  await app.openReview(EDITS)
  await app.open(FLOOD)
  await press('Reject All in Book')
  await shows('2 changes rejected on 2 pages.')
  // Ebb was open with its suggestion before Flood was. Coming back must not bring that suggestion
  // along from the earlier visit.
  await app.open(EBB)
  expect(suggestionItems(app.root().editor.state)).toEqual([])
  expect([app.book.read(EBB), app.book.read(FLOOD)]).toEqual([FILES[EBB], FILES[FLOOD]])
  expect(await app.outcomes()).toEqual(['rejected', 'rejected'])
})

test('accepting a change never hides the author’s own, saved or not', async () => {
  const app = await author()
  await app.open(FLOOD)
  app.type('Spring ')
  await app.save()
  await app.openReview([...EDITS, edit('Slack', 'Nothing', 'Little')])
  // One position before the end of the document is still inside the last paragraph, so the words
  // join its text. They are left unsaved on purpose, while those on Flood were saved before the
  // review came.
  act(() => void app.root().editor.commands.insertContentAt(app.root().editor.state.doc.content.size - 1, ' Long.'))
  await press('Accept All in Book')
  await shows('3 changes accepted')
  await app.save()
  // Slack is missing here because it has changed by the review alone. Ebb and Flood have an
  // accepted change beside the author's own words, and that must not take them off the list.
  expect(await app.changedSinceSent()).toEqual(['Ebb', expect.stringContaining('Flood')])

  await userEvent.click(await screen.findByRole('button', { name: /^Status of Ebb: Changed since version 1/ }))
  await userEvent.click(await screen.findByText('Seen: takes the yellow off until the page changes again'))
  // Two pages were yellow. Marking Ebb as seen leaves one.
  await shows('Since it went: 1 page changed, marked yellow.')
})

test('changes follow their page when the review, the author or an accepted heading renames it', async () => {
  const app = await author()
  await act(() => app.root().bookSession.renameChapter(FLOOD, 'High Water'))
  // The names are out of step in several ways: the edits call Ebb “Neap”, which it becomes with
  // this review, the last one still says “Flood” for what the author calls “High Water”, and one
  // edit retitles Slack itself.
  const edits = [edit('Neap', 'slowly', 'at once'), edit('Slack', 'Slack', 'Still'), edit('Slack', 'Nothing', 'Little')]
  // The window gets the focus, and so reads the book again, while the question about the chapters' order is up.
  app.shell.showBox = async () => {
    window.dispatchEvent(new Event('focus'))
    await app.api.refreshProject()
    await app.api.refreshProject()
    await app.api.refreshProject()
    return { button: 1, checked: false }
  }
  const structure = { order: ['Slack', 'Neap', 'Flood'], moved: ['“Slack” to the start'] }
  await app.openReview([...edits, EDITS[1]!], { renamed: [{ file: EBB, from: 'Ebb', to: 'Neap' }], structure })
  // `adoptBook` passes the open file through the review's renames. Without that the window would
  // go on with a path that no longer exists.
  expect([app.root().current, app.root().notice]).toEqual(['Chapters/Neap.md', null])

  await app.open(SLACK)
  const { editor } = app.root()
  await waitFor(() => expect(suggestionItems(editor.state)).toHaveLength(2))
  // The first suggestion is the heading's. Accepting it renames the page, while “Little” is still
  // undecided there and has to follow to the new file.
  act(() => void acceptSuggestions(editor, [suggestionItems(editor.state)[0]!.id]))
  await app.open('Chapters/Neap.md')
  expect(await app.changedSinceSent()).toEqual([expect.stringContaining('High Water')])
  await press('Accept All in Book')
  // Four changes came and the heading was accepted by hand, which leaves three: one each on Neap,
  // Still and High Water.
  await shows('3 changes accepted on 3 pages.')
  expect(app.book.read('Chapters/Still.md')).toBe('# Still\n\nLittle moved.\n')
  expect(app.book.read('Chapters/High Water.md')).toContain('So did he.')
  await expect.poll(app.statuses).toEqual([undefined, undefined, undefined])
})

test('Accept All in Book gives a chapter that is not open the name of its new title', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!, edit('Slack', 'Slack', 'Still')])
  await press('Accept All in Book')
  await shows('2 changes accepted on 2 pages.')
  expect(app.root().project?.chapters.map(({ name }) => name)).toEqual(['Ebb', 'Flood', 'Still'])
  expect(app.book.read('Chapters/Still.md')).toContain('# Still\n')
})

test('of an editor who returns a copy again, the latest words for a passage are offered', async () => {
  const app = await author()
  const [tide, nell] = ['The tide went out slowly.', 'Nell waited.']
  await app.openReview([edit('Ebb', tide, 'The tide went out fast.'), edit('Ebb', nell, 'Nell sat.')])
  // The earlier return had two edits, and this one covers both passages at once. For the tide its
  // words differ and the later ones count; for Nell they are the same and must not go in twice.
  await app.openReview([edit('Ebb', `${tide}\n\n${nell}`, 'The tide went out at once.\n\nNell sat.')])
  await press('Accept All on Page')
  await shows('all decided')
  await app.save()
  expect(app.book.read(EBB)).toBe('# Ebb\n\nThe tide went out at once.\n\nNell sat.\n')
})

test.each<[string, (root: Root) => unknown, string]>([
  ['Accept All', (root) => decideAllInBook(root, 'accepted'), '\nRain fell.\n'],
  ['one ✓', ({ editor }) => acceptSuggestions(editor, [suggestionItems(editor.state)[0]!.id]), ''],
])(
  'a move within a page that comes back with another change beside it is made whole with %s',
  async (_, accept, more) => {
    const { openReview, root, book } = await author({
      files: { [EBB]: '# Ebb\n\nThe tide went out slowly.\n\nNell waited on the quay.\n', [SLACK]: '# Slack\n' },
    })
    const waited = 'Nell waited on the quay.'
    const came = edit('Ebb', 'Ebb', `Ebb\n\n${waited}`)
    // The minutes put the two returns in order, so that the second counts as the later one of the
    // same copy.
    const returned = (minute: number) => ({ returnedAt: new Date(2026, 1, 1, 0, minute).getTime() })
    await openReview([came, edit('Ebb', waited, '')], returned(0))
    // The plain cut has become a replacement by “Rain fell.”. One ✓ on the paragraph that comes
    // must also empty its old place, or it would stand on the page twice. “Rain fell.” is a change
    // of its own: with one ✓ it stays open and is not in the file yet.
    await openReview([came, edit('Ebb', waited, 'Rain fell.')], returned(1))
    await act(async () => void (await accept(root())))
    await act(() => root().beforeLeave())
    expect(book.read(EBB)).toBe(`# Ebb\n\n${waited}\n\nThe tide went out slowly.\n${more}`)
  },
)

test.each(['at once', 'after a restart'])(
  'of two paragraphs that move on their page, the one that the author has not replaced goes once another change is decided %s',
  async (when) => {
    const lines = ['Low.', 'Bea sat by the stove.', 'Carl sang a song.', 'Dora left the house.']
    const [low, bea, carl, dora] = lines as [string, string, string, string]
    const pageOf = (...lines: string[]) => `# Ebb\n\n${lines.join('\n\n')}\n`
    const app = await author({ files: { ...FILES, [EBB]: pageOf(...lines) } })
    const { editor } = app.root()
    // Between two blocks lie two positions, the end of one and the start of the next, and the
    // separator has two characters to match. So an index in this text differs from the position in
    // the document just by the first block's opening edge, the 1 that is added.
    const from = editor.state.doc.textBetween(0, editor.state.doc.content.size, '\n\n').indexOf(carl) + 1
    act(() => editor.view.dispatch(editor.state.tr.insertText('It rained.', from, from + carl.length)))
    await app.save()
    await app.open(SLACK)
    const cuts = [edit('Ebb', bea, ''), edit('Ebb', `${carl}\n\n${dora}`, dora)]
    // Bea's and Carl's paragraphs are each cut in one edit, but come back together behind Dora's
    // in a single one. So what is done about Carl's, whose words the author has replaced, must not
    // hold back Bea's.
    await app.openReview([edit('Ebb', low, 'High.'), ...cuts, edit('Ebb', dora, [dora, bea, carl].join('\n\n'))])
    await app.open(EBB)
    await shows('still to decide')
    const { root } = when === 'at once' ? app : await windowOf(app)
    await act(() => root().selectPage(EBB))
    const waiting = () => suggestionItems(root().editor.state).length
    await waitFor(() => expect(waiting()).toBe(3))
    // The first ✓ decides “Low.” and takes the count from 3 to 2. The second takes it to 0,
    // because the ends of the move are decided together.
    for (const left of [2, 0]) {
      const { editor } = root()
      act(() => void acceptSuggestions(editor, [suggestionItems(editor.state)[0]!.id]))
      await waitFor(() => expect(waiting()).toBe(left))
    }
    await act(() => root().beforeLeave())
    expect(app.book.read(EBB)).toBe(pageOf('High.', dora, bea, 'It rained.'))
  },
)

test('a paragraph whose move was refused stays on its page when the copy comes again', async () => {
  const { openReview, open, outcomes, root, book } = await author()
  const [cut, came] = MOVE as [Edit, Edit]
  await openReview([cut, came], { returnedAt: new Date(2026, 1, 1).getTime() })
  await open(FLOOD)
  await press('Reject All on Page')
  await expect.poll(outcomes).toEqual(['rejected', 'rejected'])
  const more = edit('Flood', 'She ran.', 'She ran.\n\nNell waited.\n\nRain fell.')
  // The copy offers the refused paragraph again, now with a new line behind it in the same edit.
  // So a part of this edit is settled already and another part is new.
  await openReview([cut, more], { returnedAt: new Date(2026, 1, 2).getTime() })
  await act(() => decideAllInBook(root(), 'accepted'))
  await act(() => root().beforeLeave())
  // “Rain fell.” belongs behind “Nell waited.”. As the move was refused, that paragraph is still
  // on Ebb, and the new line goes there although its edit names Flood.
  expect([book.read(EBB), book.read(FLOOD)]).toEqual([`${FILES[EBB]}\nRain fell.\n`, FILES[FLOOD]])
})

test('a warning about changes of one page does not stay over the next', async () => {
  const app = await author()
  // “The tide ran fast.” is not on Flood, so that page has one change that it can place and one
  // that it must warn of.
  await app.openReview([edit('Flood', 'The tide ran fast.', 'It ran.'), ...EDITS])
  await app.open(FLOOD)
  await shows('1 proposed change could not be placed on this page')
  await app.open(EBB)
  await waitFor(() => expect(app.root().notice).toBeNull())
  await shows('Review of version 1 from Hugh')
})

test('no warning covers the news of a review for what that says itself', async () => {
  const app = await author()
  const review = { format: 1, edits: [edit('Ebb', 'The tide ran fast.', 'It ran.'), ...EDITS] }
  app.shell.openAnswers.push([join(tempFolder({ review: JSON.stringify(review) }), 'review')])
  await act(() => openReviewFile(app.root()))
  expect(app.root().goodNews).toContain('1 of its changes could not be placed')
  // The news has told of that change already. The refusal that `placeWaiting` can show for changes
  // without a place must not tell of it again.
  expect(app.root().notice).toBeNull()
})

test('a change whose words stand twice on its page is over once the author is told, and not told of at each start', async () => {
  const app = await author({ files: { ...FILES, [FLOOD]: 'No.\n\nWhy?\n\nNo.\n' } })
  await app.openReview([EDITS[0]!, edit('Flood', 'No.', 'Never.')])
  await app.open(FLOOD)
  await shows('1 proposed change could not be placed on this page (the words have changed since, or stand there more')
  // One change for two places gives no way to choose between them, unlike two changes for two
  // places. The outcome `gone` is stored, so the next start has nothing to warn of.
  await expect.poll(app.outcomes).toEqual([undefined, 'gone'])
})

test('a change whose words the author has replaced is not counted once her page is saved, until they are back', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went out slowly.', 'The sea went out at once.')])
  await shows('1 still to decide')
  const write = (was: string, now: string) =>
    act(() => {
      const { state, view } = app.root().editor
      // Behind the heading's end and the paragraph's start.
      const from = state.doc.textContent.indexOf(was) + 3
      view.dispatch(state.tr.insertText(now, from, from + was.length))
    })
  await write('tide', 'water')
  await app.save()
  await shows('all decided · 1 no longer applies')
  expect(screen.queryByText(/to review on this page/)).toBeNull()
  await expect.poll(() => app.statuses()?.[0]).toBeUndefined()
  // There is no save and no new review between this and the checks below: the return of the words
  // alone has to bring the change back.
  await write('water', 'tide')
  await shows('1 change from Hugh to review on this page.')
  await shows('1 still to decide')
})

test('added words go in at once in bold when the author has chosen that, but not again once undone, and cuts wait', async () => {
  const app = await author()
  await act(() => app.root().storeLayout({ outsideBold: true }))
  // The first edit just adds a word and so may go in by itself. The second would take “slowly”
  // away, and has to wait for the author in spite of the setting.
  await app.openReview([edit('Ebb', 'Nell waited.', 'Nell waited alone.'), EDITS[0]!])
  await app.save()
  expect(app.book.read(EBB)).toBe('# Ebb\n\nThe tide went out slowly.\n\nNell waited **alone**.\n')
  expect(await app.outcomes()).toEqual(['accepted', undefined])

  await app.menu('undo')
  await app.save()
  await expect.poll(app.outcomes).toEqual([undefined, undefined])
  cleanup()
  await renderWindow({ api: { ...app.api, managesHouses: false }, emit() {} })
  // The setting has not been taken back, yet “alone” must not go in a second time. Both changes
  // are now to be decided, and the file is as it was at first.
  await shows('2 changes from Hugh to review on this page.')
  expect(app.book.read(EBB)).toBe(FILES[EBB])
})

test.each([
  [false, FILES[FLOOD], null],
  [true, '# Flood\n\nThe water came back.\n\nShe ran. So did he.\n', expect.stringMatching(/^Hugh changed 2 places/)],
])('a review that arrives by itself leaves the author where they are (direct: %s)', async (direct, text, news) => {
  const app = await author()
  await app.open(SLACK)
  // Cleared first, so that null in the first case can only mean that the arrival itself has said
  // nothing.
  act(() => app.root().showGoodNews(null))
  const review = { format: 1, editor: 'Hugh (an AI)', edits: EDITS }
  app.shell.openAnswers.push([join(tempFolder({ review: JSON.stringify(review) }), 'review')])
  // The review is opened past the window, which hears of it just by the message below. That is how
  // one comes in without a step of the author's.
  const opened = await app.api.forBook(app.book.root).openReview()
  act(() => app.window.send('review-arrived', { ...opened, direct }))
  await shows(direct ? 'all decided' : '2 still to decide')
  await expect.poll(() => app.root().goodNews).toEqual(news)
  expect([app.root().current, app.book.read(FLOOD)]).toEqual([SLACK, text])
})

test('a review that arrives while the author retitles a page finds that page under its new name', async () => {
  const app = await author()
  const review = JSON.stringify({ format: 1, editor: 'Hugh (an AI)', edits: EDITS })
  app.shell.openAnswers.push([join(tempFolder({ review }), 'review')])
  const opened = await app.api.forBook(app.book.root).openReview()
  const { editor } = app.root()
  await act(async () => {
    // Positions 1 to 4 are the three letters of “Ebb” within the heading.
    editor.view.dispatch(editor.state.tr.insertText('Neap', 1, 4))
    // The rename is started but not awaited, so the review, which still says “Ebb”, arrives in the
    // middle of it. Awaited first, it would not test the overlap.
    const renamed = namesOf(app.root()).syncNameToHeading()
    app.window.send('review-arrived', opened)
    await renamed
  })
  await shows('1 change from Hugh (an AI) to review on this page.')
  expect([app.root().current, app.root().notice]).toEqual(['Chapters/Neap.md', null])
})

test('a change counts as accepted only once its page is saved, and comes back with the other version', async () => {
  const app = await author()
  await app.openReview(EDITS)
  await shows('1 change from Hugh to review on this page.')
  app.type('Low ')
  // The file changes behind the author's unsaved words, so the save after Accept All on Page meets
  // a conflict. Until she chooses a version, nothing is stored as accepted.
  app.book.write({ [EBB]: `${FILES[EBB]}\nFrom elsewhere.\n` })
  await press('Accept All on Page')
  await shows('Which version do you want?')
  expect(await app.outcomes()).toEqual([undefined, undefined])

  await press('Use the Other Version')
  await shows('2 still to decide')
  await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(1))
  // Without words of her own the page would quietly take the other text, if that is seen before the change is accepted.
  const { editor } = app.root()
  act(() => void editor.commands.insertContentAt(editor.state.doc.content.size - 1, ' Mine.'))
  app.book.write({ [EBB]: `${FILES[EBB]}\nAgain.\n` })
  await press('Accept All on Page')
  await press('Keep Mine')
  // Keep Mine writes her page with the accepted change in it, and now the outcome may be stored.
  // The second one is Flood's, which nobody has decided.
  await expect.poll(app.outcomes).toEqual(['accepted', undefined])
  expect(app.book.read(EBB)).toContain('went out at once.')
})

test.each([
  'at once',
  'after a restart',
  'when another answer shows the new name first',
  'as a new one',
  'as a new one that another answer shows first',
  'as a new one, after a restart',
])('the changes of a trashed page do not go into the page that gets its name, %s', async (when) => {
  const app = await author()
  // Flood's edit looks for “moved”, a word that Slack has too, and so does the new page made
  // further down. If the edit went by the page's name alone, it would fit the page that takes the
  // name and turn “moved” into “stirred”.
  await app.openReview([EDITS[0]!, edit('Flood', 'moved', 'stirred'), edit('Slack', 'Nothing', 'Little')])
  app.shell.boxAnswers.push('Move to Trash')
  await act(() => app.root().bookSession.deleteChapter(FLOOD))
  const { bookSession } = app.root()
  if (when.startsWith('when')) {
    // The rename goes straight to the API. The window then sees the book with the new name first
    // and is told of the move after that, so for a moment a Flood is there that nobody has
    // announced.
    const answer = await bookSession.api.renameChapter(SLACK, 'Flood')
    act(() => bookSession.adoptProject(answer.project))
    act(() => bookSession.moved(SLACK, answer))
  } else if (when.startsWith('as')) {
    const page = { section: 'book', kind: 'chapter', name: 'Flood', text: 'Little moved.\n' } as const
    if (when.endsWith('first')) {
      const { createPage } = bookSession.api
      // The wrapper reads the book again before it gives back the answer, so the new page shows up
      // before the session knows that it has made it.
      bookSession.api.createPage = async (page) => {
        const answer = await createPage(page)
        await act(() => bookSession.refresh())
        return answer
      }
    }
    await act(() => bookSession.createPage(page))
  } else await act(() => bookSession.renameChapter(SLACK, 'Flood'))
  const isRestarted = when.endsWith('restart')
  if (isRestarted) await act(() => app.root().pageSession.show(null))
  const { root } = isRestarted ? await windowOf(app) : app
  // A new page comes to the front, and has no button for it.
  await act(() => root().selectPage(EBB))
  await press('Accept All in Book')
  await shows('changes accepted')
  expect(app.book.read(FLOOD)).toContain('Little moved.')
})

test.each([
  ['stays', false],
  ['is left for another', true],
])('a remark that arrives behind Open Book becomes a Note when the book %s', async (_, leaves) => {
  const app = await author()
  const other = await tempBook({ [SLACK]: 'Elsewhere.\n' })
  const remark = { ...edit('Ebb', 'Nell waited', ''), reason: 'For whom?', comment: true }
  const review = JSON.stringify({ format: 1, editor: 'Hugh (an AI)', edits: [remark] })
  app.shell.openAnswers.push([join(tempFolder({ review }), 'review')])
  const opened = await app.api.forBook(app.book.root).openReview()

  await act(() =>
    app.root().bookSession.open(async () => {
      app.window.send('review-arrived', opened)
      await expect.poll(() => app.root().project?.notes).toHaveLength(1)
      await changedSinceSentOf(app.root()).reload()
      app.shell.openAnswers.push(leaves ? [other.root] : [])
      return (await app.api.openFolder()) as ProjectRecord | null
    }),
  )
  if (leaves) {
    await shows('Elsewhere.')
    expect(await app.root().pageSession.flushForClose()).toEqual({ ok: true })
    app.shell.openAnswers.push([app.book.root])
    await act(() => app.root().openFolder())
  }
  await waitFor(() => expect(app.root().editor.getText()).toContain('For whom?'))
  await app.save()
  // Counted, not just looked for: the Note could be made once on arrival and once more when the
  // book comes back.
  expect(app.book.read(EBB).match(/For whom\?/g)).toHaveLength(1)
})

test.each([
  ['before the window has them', false],
  ['before it is recorded that they are there', true],
])('remarks become Notes once, though the application was killed %s', async (_, arePlaced) => {
  const app = await author()
  const remarks = [edit('Ebb', 'Nell waited.', ''), edit('Flood', 'She ran.', '')]
  const edits = remarks.map((remark) => ({ ...remark, reason: 'Why?', comment: true }))
  const review = JSON.stringify({ format: 1, editor: 'Hugh (an AI)', edits })
  // Splitting at the remark gives one piece more than there are remarks, so the length less one is
  // their number on each page.
  const notes = () => [EBB, FLOOD].map((file) => app.book.read(file).split('Why?').length - 1)
  app.shell.openAnswers.push([join(tempFolder({ review }), 'review')])
  const opened = await app.api.forBook(app.book.root).openReview()
  if (arePlaced) {
    const { api } = app.root()
    const { forBook } = api
    // The Notes get onto the pages, but the call that records them fails, as if the application
    // had ended between the two. The next window has to see from the pages that they are there.
    api.forBook = (folder) => ({ ...forBook(folder), reviewNotesMade: () => Promise.reject(new Error('killed')) })
    act(() => app.window.send('review-arrived', opened))
    await expect.poll(notes).toEqual([1, 1])
  }

  const { root } = await windowOf(app)
  await act(async () => reviewsOf(root()).loading)
  expect(notes()).toEqual([1, 1])
  // Takes the Note off Flood, as the author might. By now it is recorded as made, so a third
  // window must not put it back.
  app.book.write({ [FLOOD]: FILES[FLOOD]! })
  const again = await windowOf(app)
  await act(async () => reviewsOf(again.root()).loading)
  expect(notes()).toEqual([1, 0])
})

test('a highlight waits for its page, is no change to decide, and stays off once it is taken off', async () => {
  // With a clipboard.
  userEvent.setup()
  const app = await author()
  await app.openReview([
    highlight('Ebb', 'Nell waited', 'For whom?'),
    highlight('Flood', 'The water', 'Which?'),
    highlight('Flood', 'She ran', 'Where to?'),
    edit('Flood', 'She ran.', 'She fled.'),
  ])
  // Through a set, because several elements on the page can carry the same tip.
  const marked = () => [
    ...new Set([...document.querySelectorAll<HTMLElement>('.ai-mark')].map(({ dataset }) => dataset.tip)),
  ]
  await waitFor(() => expect(marked()).toEqual(['For whom?']))
  // Ebb has just a highlight, which is nothing to decide, so it gets no mark. Flood has a change
  // as well.
  await waitFor(() => expect(app.statuses()).toEqual([undefined, 'review', undefined]))

  await press('✎ Suggest edit')
  await waitFor(() => expect(app.root().goodNews).toContain('paste it into Hugh'))
  expect(await navigator.clipboard.readText()).toMatch(/the page “Ebb”.*\n\nNell waited\n\n.*For whom\?/s)
  await press('Clear this highlight')
  await press('Next Highlight')
  await waitFor(() => expect(marked()).toEqual(['Which?', 'Where to?']))
  expect(await screen.findByRole('tooltip', { hidden: true })).toHaveTextContent('Which?')

  // Her decision on a change settles the passage, and the other highlight outlasts it.
  await press('Accept All on Page')
  // The accepted change covers “She ran”, so the highlight there ends with it. “The water” lies in
  // another paragraph and stays.
  expect(marked()).toEqual(['Which?'])
  await app.save()
  act(() => void app.root().editor.commands.undo())
  expect(marked()).toEqual(['Which?', 'Where to?'])
  // The change stands first in this list, and the highlights follow in their order. The one on Ebb
  // was cleared by hand and stays `gone`; the undo reopens just the change and the highlight in
  // its passage.
  await expect.poll(app.outcomes).toEqual([undefined, 'gone', undefined, undefined])
  await press('Accept All on Page')
  expect(marked()).toEqual(['Which?'])
  await app.open(EBB)
  await app.open(FLOOD)
  expect(marked()).toEqual(['Which?'])
  await app.save()
  await expect.poll(app.outcomes).toEqual(['accepted', 'gone', undefined, 'gone'])
  expect(app.book.read(FLOOD)).toContain('The water came back.\n\nShe fled.')
})

test('the request for a change of what a nameless AI app has highlighted is for no editor', async () => {
  userEvent.setup()
  const app = await author()
  // Without an `editor` there is no name to put into the request, so the news has to speak of
  // “your AI app” instead.
  const review = { format: 2, edits: [highlight('Ebb', 'tide', 'Which?')] }
  app.book.write({ [`${INBOX}/a.kvreview`]: JSON.stringify(review) })
  await press('✎ Suggest edit')
  await waitFor(() => expect(app.root().goodNews).toContain('paste it into your AI app.'))
})

test('highlights of the same words show the remark of each, also after a restart', async () => {
  const app = await author()
  const tip = () => document.querySelector<HTMLElement>('.ai-mark')?.dataset.tip
  const fromApp = (editor: string, reason: string) =>
    app.openReview([highlight('Ebb', 'Nell waited', reason)], { handoffId: '', editor })
  await fromApp('Claude', 'For whom?')
  await fromApp('Claude', 'How long?')
  await fromApp('Codex', 'Where?')
  // Opened once more, it is the same one.
  await fromApp('Claude', 'How long?')
  // In alphabetical order, to compare with the sorted tip: in which order the remarks appear is
  // left open. Four openings have to give three remarks, since one of them was a repeat.
  const remarks = ['For whom?', 'How long?', 'Where?']
  await waitFor(() => expect(tip()?.split('\n\n').sort()).toEqual(remarks))
  await windowOf(app)
  await waitFor(() => expect(tip()?.split('\n\n').sort()).toEqual(remarks))
})

test('the card tells of highlights whose words are not on their page, or stand there twice', async () => {
  const app = await author({ files: { ...FILES, [EBB]: 'No.\n\nWhy?\n\nNo.\n' } })
  // “Why?” stands once and gets its highlight. “No.” stands twice and “Yes.” not at all, which
  // makes the two that could not be placed.
  await app.openReview(['Why?', 'No.', 'Yes.'].map((find) => highlight('Ebb', find, 'Hm.')))
  await shows('0 changes, 1 highlight · 2 highlights could not be placed')
})

test('the window closes only once it is stored where changes stand among the words that the author has just written', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went out slowly.', 'The tide went out at once.')])
  const { editor, bookSession } = app.root()
  const { api } = bookSession
  const { reviewRebased } = api
  const stored: boolean[] = []
  api.reviewRebased = async (...changes) => {
    await pause(300)
    await reviewRebased(...changes)
    // Notes whether the window was closed when the slow storing came to its end. A single false
    // means that it was stored once and that the closing waited for it.
    stored.push(app.window.closed)
  }
  act(() => void (editor.commands.setFindTerm('tide') && editor.commands.replaceAll('sea')))
  act(() => app.window.close())
  await waitFor(() => expect(app.window.closed).toBe(true))
  expect(stored).toEqual([false])
})

test('a change stays among the author’s new words over a restart, though she has turned to another page at once', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'Nell waited.', 'Nell waited.\n\nIt was late.'), EDITS[1]!])
  const { editor, bookSession } = app.root()
  const { api } = bookSession
  const { reviewRebased } = api
  api.reviewRebased = async (...changes) => {
    await pause(100)
    await reviewRebased(...changes)
  }
  // Two rounds, because the second note can come while the first is still being stored, which
  // takes 100 ms. The later one has to win: the change finds its place after the restart only if
  // both new words are known, as in “Ann left.”.
  for (const [was, now] of [
    ['Nell', 'Ann'],
    ['waited', 'left'],
  ] as const) {
    act(() => void (editor.commands.setFindTerm(was) && editor.commands.replaceAll(now)))
    await act(() => app.root().pageSession.flush())
  }
  await app.open(FLOOD)
  // The notes belong to Ebb although Flood is open now. They have to be written before the next
  // window reads them.
  await act(() => app.root().unsavedWork.flushOthers(''))
  const { root } = await windowOf(app)
  await act(() => root().selectPage(EBB))
  await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(EBB)).toContain('Ann left.\n\nIt was late.')
})

test('a change that is returned once more keeps its place among the author’s new words over a restart', async () => {
  const lines = ['“Why not?”', '“It is late.”', 'She nodded.', 'A coin rolled away.']
  // “She nodded.” stands at the top of the page and again further down. Just the line before it
  // tells which one the edit cuts, and that is the line that the author rewrites below.
  const app = await author({ files: { ...FILES, [EBB]: `She nodded.\n\n${lines.join('\n\n')}\n` } })
  const cut = edit('Ebb', lines.slice(1, 3).join('\n\n'), lines[1]!)
  await app.openReview([cut])
  await shows('1 change from Hugh to review on this page.')
  const { editor } = app.root()
  act(() => void (editor.commands.setFindTerm('It is late') && editor.commands.replaceAll('The last boat has gone')))
  await app.save()
  // The same cut arrives as a later return, with its old words. The place that was noted for it
  // has to pass to the new copy, or the restart could cut the first “She nodded.” or none.
  await app.openReview([cut, EDITS[1]!], { returnedAt: Date.now() })
  const { root } = await windowOf(app)
  await shows('1 change from Hugh to review on this page.')
  await press('Accept All on Page')
  await act(() => root().beforeLeave())
  expect(app.book.read(EBB)).toBe('She nodded.\n\n“Why not?”\n\n“The last boat has gone.”\n\nA coin rolled away.\n')
})

test('of a copy that comes again, only the new remark becomes a Note', async () => {
  const app = await author()
  const remark = (page: string, find: string, reason: string): Edit => ({
    ...edit(page, find, ''),
    reason,
    comment: true,
  })
  const remarks = [remark('Flood', 'She ran.', 'Why?'), remark('Slack', 'Nothing moved.', 'Nothing?')]
  await app.openReview(remarks)
  await expect.poll(() => app.book.read(SLACK)).toContain('Nothing?')
  // One Note has been answered by the author and the other deleted. The copy that comes again must
  // neither put back the deleted one nor touch the answer.
  const answered = app.book.read(FLOOD).replace('Why?', 'Why? Ask her.')
  app.book.write({ [FLOOD]: answered, [SLACK]: FILES[SLACK]! })
  await app.open(SLACK)
  await app.openReview([...remarks, remark('Slack', 'Nothing moved.', 'Not even Nell?')])
  expect(app.root().goodNews).toContain('3 remarks on 2 pages. The remark is on the page as Notes.')
  expect(app.book.read(FLOOD)).toBe(answered)
  // Finds each word that ends in a question mark. “Nell?” alone shows that the new remark is there
  // and the deleted “Nothing?” is not.
  expect(app.book.read(SLACK).match(/\S+\?/g)).toEqual(['Nell?'])
})

test('a remark on a paragraph that the author has corrected becomes a Note after it', async () => {
  const app = await author()
  const corrected = FILES[FLOOD]!.replace('The water', 'The brown water')
  app.book.write({ [FLOOD]: corrected })
  const remark = { ...edit('Flood', 'The water came back.', ''), reason: 'Brown?', comment: true as const }
  await app.openReview([remark])
  expect(app.root().goodNews).toContain('The remark is on the page as Notes.')
  const note = /<!-- NOTE[^>]*Brown\? -->\n\n/g
  expect(app.book.read(FLOOD).match(note)).toHaveLength(1)
  // The bar marks where the Note stood: between the corrected paragraph and the next. The rest of
  // the page has to be the same to the letter.
  expect(app.book.read(FLOOD).replace(note, '|')).toBe(corrected.replace('She ran', '|She ran'))
})

test('a version that has come back is not with the editor again once an AI app has sent changes', async () => {
  const app = await author()
  await app.openReview([EDITS[0]!])
  const change = JSON.stringify({ format: 2, editor: 'Claude', edits: [EDITS[1]] })
  app.book.write({ [`${INBOX}/a.kvreview`]: change })
  // The newest review is now Claude's. The return of version 1 came with the one before it and
  // must not be forgotten, neither now nor in the next window.
  await shows('Review from Claude')
  await shows('Version 1 has come back from your editor.')
  await windowOf(app)
  await shows('Version 1 has come back from your editor.')
})

test('the card counts what a page cannot show as its letter does', async () => {
  const app = await author()
  const remark = (page: string, find: string) => ({ ...edit(page, find, ''), reason: 'Why?', comment: true })
  // “He ran” is not on Flood, and “e” stands on Ebb many times, so these two are left to do by
  // hand. The two of `EDITS` and the remark on “Nell” find their places.
  const edits = [...EDITS, edit('Flood', 'He ran', 'He fled'), remark('Ebb', 'Nell'), remark('Ebb', 'e')]
  app.book.write({ [`${INBOX}/a.kvreview`]: JSON.stringify({ format: 2, editor: 'Claude', edits }) })
  const counts = '2 changes, 1 remark, 2 to do by hand'
  await shows(`${counts} (in the letter) · 2 still to decide`)
  const letterFile = reviewsOf(app.root()).review?.letterFile ?? ''
  expect(app.book.read(letterFile)).toContain(counts)
  // Going to the page looks at its changes once more. The one without a place must not be counted
  // a second time or in another way.
  await app.open(FLOOD)
  await shows(`${counts} (in the letter) · 2 still to decide`)
})

test('an AI app’s changes of an editor’s copy are still there after a restart', async () => {
  const change = JSON.stringify({ format: 2, editor: 'Claude', edits: [EDITS[0]] })
  // The review lies in the inbox before the first window opens, and the book itself is an editor's
  // copy, so nothing has to be sent or opened by hand.
  const app = await renderApp({ files: { ...FILES, ...editorsCopy(1).files, [`${INBOX}/a.kvreview`]: change } })
  await shows('1 change from Claude to review on this page.')
  await act(() => app.root().beforeLeave())
  await windowOf(app)
  await press('Accept All on Page')
  await shows('all decided')
})
