/*
 * Checks what becomes of two reviews that touch the same words of a book: which change gets the
 * mark, what accepting it leaves of the other, and what an undo gives back. Reviews are opened one
 * after the other in a test window, except in the test of returned copies, and are then decided by
 * button, menu or direct call. A change whose words are covered by another's mark still has the
 * status 'placed'; it turns 'gone' once an accepted change has taken its words away. Expected
 * statuses are listed in the order in which the reviews were opened, so swapping two openings
 * changes what must be expected.
 */
import { act, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { edit, reviewedBook } from '../../../test/support/reviewedBook'
import { author, EBB, EDITS, FILES, FLOOD, MOVE, SLACK } from '../../../test/support/reviewedWindow'
import { press, shows } from '../../../test/support/screenSteps'
import { suggestionItems } from '../editor/review/liveSuggestions'
import { acceptSuggestions } from '../editor/review/suggestions'
import { decideAllInBook } from './decideAll'
import { placeWaiting } from './openPage'
import { reviewsOf } from './state'

const [_LAST, _BELOW] = ['Nell waited for the last boat.', 'Her brother slept below in his hammock.']

// Both edits find their words in “The tide went”, so they overlap and only the first has a mark.
// Accepting it leaves “tide went” standing inside “The spring tide went”, which is why the second
// can still be placed and ends in “The spring ebb tide went”.
test('Accept All on Page makes what the page shows, and then shows what that had covered', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went', 'The spring tide went')])
  await app.openReview([edit('Ebb', 'tide went', 'ebb tide went')], { editor: 'Vera' })
  for (const made of ['The spring tide went out slowly.', 'The spring ebb tide went out slowly.']) {
    // The second mark comes only after the first is accepted, so each press has to wait until
    // there is exactly one again.
    await waitFor(() => expect(suggestionItems(app.root().editor.state)).toHaveLength(1))
    await press('Accept All on Page')
    expect(app.root().editor.getText()).toContain(made)
  }
})

test('Accept All in Book cuts no scene that the editor has put back when he returns his copy again', async () => {
  const scene =
    'He was out of the house. Nobody was on the wall. She had asked about the nets. It was behind the house, and he was late.'
  const book = await reviewedBook({ Ebb: ['The nets hung on the wall.', scene, 'Tom went down to the quay.'] })
  // This copy comes back without the scene, which proposes to cut it, along with two small
  // corrections.
  await book.returned({ Ebb: ['The nets lay on the wall.', 'Tom ran down to the quay.'] })
  const copy = ['The nets lay on the wall.', scene, 'Tom ran down to the quay.']
  // The second copy has the scene again and the same corrections. Accepting everything must give
  // exactly this copy, so the cut from the first one may not be carried out.
  await book.returned({ Ebb: copy })
  await book.decideAll('accepted')
  expect(book.pages('Ebb')).toEqual([copy])
})

// Unlike two presses on the page, one press for the book stops at the overlap: the first review's
// “spring” goes in, and Vera's “ebb” stays to be decided, although her words “tide went” are still
// there.
test('Accept All in Book leaves to decide what one editor has made of words under another’s mark', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went', 'The spring tide went'), EDITS[1]!])
  await app.openReview([edit('Ebb', 'tide went', 'ebb tide went')], { editor: 'Vera' })
  await press('Accept All in Book')
  await shows('1 change from Vera to review on this page.')
  expect(app.root().editor.getText()).toContain('The spring tide went out slowly.')
})

// In both rows the first change leaves nothing for the second to find. “slowly” has become “at
// once” before “never” could replace it, and a sentence that was replaced whole can no longer be
// cut.
test.each([
  [edit('Ebb', 'slowly', 'at once'), edit('Ebb', 'slowly', 'never')],
  [
    edit('Ebb', 'The tide went out slowly.', 'The tide went out at once.'),
    edit('Ebb', 'The tide went out slowly.', ''),
  ],
])(
  'Accept All in Book tells of what a second editor makes of words that the first has replaced, and an undo gives both back',
  async (first, second) => {
    const app = await author()
    await app.openReview([first])
    await app.openReview([second], { editor: 'Vera' })
    const statuses = () => [...reviewsOf(app.root()).changes.values()].map(({ status }) => status)
    await act(() => decideAllInBook(app.root(), 'accepted'))
    expect(app.root().notice).toContain('1 could not be placed: the words have changed since.')
    expect(statuses()).toEqual(['accepted', 'gone'])
    await app.menu('undo')
    // One undo has to bring back the second change too, though it was never accepted and only lost
    // its words through the first.
    expect(statuses()).toEqual(['placed', 'placed'])
  },
)

// The overlap is on Ebb in both rows; what differs is whether Ebb is the page in the editor or a
// closed one, as when Slack is open.
test.each([
  ['open', EBB],
  ['not open', SLACK],
])(
  'Accept All in Book tells what it leaves of a change that meets another editor’s on a page that is %s',
  async (_, file) => {
    const sent = 'The boats came in, heavy with herring. Nobody waved from the wall.'
    const app = await author({ files: { [EBB]: `${sent}\n`, [SLACK]: 'Nothing moved.\n' } })
    await app.openReview([edit('Ebb', sent, sent.replace('heavy', 'laden')), edit('Slack', 'moved', 'stirred')])
    // Vera changes two places in the text: “heavy”, which the first review changes as well, and
    // “wall”, which only she touches.
    const both = sent.replace('heavy', 'thick').replace('wall', 'quay')
    await app.openReview([edit('Ebb', sent, both)], { editor: 'Vera' })
    await app.open(file)
    // With Ebb open, the first call accepts “laden” and the change on Slack, and leaves Vera's
    // change for the author to see. It takes the second call below to accept what is left of hers.
    // With Ebb closed, the single call below does it all.
    if (file === EBB) {
      await act(() => decideAllInBook(app.root(), 'accepted'))
      expect(app.root().notice).toBe(
        '2 changes accepted on 2 pages. What two editors have changed in one place is left for you to decide on “Ebb”.',
      )
    }
    await act(() => decideAllInBook(app.root(), 'accepted'))
    // The number of pages differs between the rows, so the pattern takes any single character
    // there.
    expect(app.root().notice).toMatch(
      /accepted on . pages?\. 1 could be made only in part: the words have changed since\./,
    )
    await app.save()
    // “thick” is lost because “heavy” had already become “laden”, while “quay” still finds its
    // “wall”. A change that is made in part must keep the part that fits.
    expect(app.book.read(EBB)).toBe('The boats came in, laden with herring. Nobody waved from the quay.\n')
  },
)

test('Accept All in Book is one Undo on the open page, also where two reviews overlap', async () => {
  const app = await author()
  await app.openReview([edit('Ebb', 'The tide went', 'The spring tide went'), EDITS[1]!])
  await app.openReview([edit('Ebb', 'tide went', 'ebb tide went')])
  const { editor } = app.root()
  // The text and the statuses are compared together, so that an undo which restores one without
  // the other fails.
  const stands = () => [
    editor.state.doc.child(1).textContent,
    ...[...reviewsOf(app.root()).changes.values()].filter(({ file }) => file === EBB).map(({ status }) => status),
  ]
  const accepted = ['The spring ebb tide went out slowly.', 'accepted', 'accepted']
  // Two changes are placed on this page but only one is marked, so accepting all has to reach the
  // covered one as well.
  expect(suggestionItems(editor.state)).toHaveLength(1)

  await press('Accept All in Book')
  await waitFor(() => expect(app.root().goodNews).toContain('3 changes accepted on 2 pages.'))
  expect(stands()).toEqual(accepted)
  await app.menu('undo')
  expect(stands()).toEqual(['The tide went out slowly.', 'placed', 'placed'])
  // The poll retries until the outcomes match, which keeps the redo from starting before the undo
  // has been followed up.
  await expect.poll(app.outcomes).toEqual([undefined])
  await app.menu('redo')
  expect(stands()).toEqual(accepted)
})

// Accepting takes “slowly” away, so the other change is gone and has no mark. Rejecting leaves the
// word, so the other change stays placed and now gets the mark. The undo must lead back to the
// same state from either.
test.each(['Accept', 'Reject this change'])(
  'an undo of “%s” gives back both of two reviews’ changes of the same words',
  async (button) => {
    const app = await author()
    await app.openReview([edit('Ebb', 'slowly', 'at once')])
    await app.openReview([edit('Ebb', 'slowly', 'never')], { editor: 'Vera' })
    const statuses = () => [...reviewsOf(app.root()).changes.values()].map(({ status }) => status)
    const shown = () => suggestionItems(app.root().editor.state).map(({ replace }) => replace)
    await shows('1 more has no mark, as another change of the same words comes first.')
    await press(button)
    const isAccepted = button === 'Accept'
    await waitFor(() => expect(statuses()).toEqual(isAccepted ? ['accepted', 'gone'] : ['rejected', 'placed']))
    await waitFor(() => expect(shown()).toEqual(isAccepted ? [] : ['never']))
    if (isAccepted) await shows('1 proposed change could not be placed on this page')
    await app.menu('undo')
    expect([statuses(), shown()]).toEqual([['placed', 'placed'], ['at once']])
    expect(app.root().notice).toBeNull()
    // Rejecting after the undo shows that the second change is really usable again: its mark
    // “never” has to appear, not just its status.
    await press('Reject this change')
    await waitFor(() => expect([statuses(), shown()]).toEqual([['rejected', 'placed'], ['never']]))
  },
)

// Vera's edit covers both sentences. Once “slowly” is “at once”, her version of the first sentence
// no longer fits, and only “Nell slept.” is left of her change.
test('an undo gives back all that another editor changes, of which the accepted change had left only a part', async () => {
  const tide = 'The tide went out slowly. Nell waited.'
  const app = await author({ files: { ...FILES, [EBB]: `# Ebb\n\n${tide}\n` } })
  await app.openReview([edit('Ebb', 'slowly', 'at once')])
  const both = 'The tide never went out. Nell slept.'
  await app.openReview([edit('Ebb', tide, both)], { editor: 'Vera' })
  const shown = () => suggestionItems(app.root().editor.state).map(({ replace }) => replace)
  await press('Accept')
  await waitFor(() => expect(shown()).toEqual(['The tide went out at once. Nell slept.']))
  // The save and the wait below make sure that the reduced edit is kept with the change before the
  // undo. Otherwise the test could pass without the undo having to clear it.
  await app.save()
  const stored = () => [...reviewsOf(app.root()).changes.values()][1]?.edit.rebased
  await waitFor(() => expect(stored()).toBeDefined())
  await app.menu('undo')
  await waitFor(() => expect(shown()).toEqual(['at once']))
  // Her change is covered by the mark “at once” again, so that one has to be rejected before her
  // full text can be seen.
  await press('Reject this change')
  await waitFor(() => expect(shown()).toEqual([both]))
})

test('an undo gives back another editor’s move to the place that the accepted change had cut', async () => {
  const app = await author()
  await app.openReview([edit('Flood', 'She ran.', '')])
  // Vera's second edit needs “She ran.” as the place to which the words move, and that is what the
  // first review cuts.
  await app.openReview([MOVE[0]!, edit('Flood', 'She ran.', 'She ran. Nell waited.')], { editor: 'Vera' })
  await app.open(FLOOD)
  const onPage = () => [...reviewsOf(app.root()).changes.values()].filter(({ file }) => file === FLOOD)
  const statuses = () => onPage().map(({ status }) => status)
  await waitFor(() => expect(statuses()).toEqual(['placed', 'placed']))
  act(() => void acceptSuggestions(app.root().editor, [onPage()[0]!.edit.id]))
  // Accepting the cut removes that place, so the change that was to bring the words there is gone
  // until the undo restores it.
  await waitFor(() => expect(statuses()).toEqual(['accepted', 'gone']))
  await app.menu('undo')
  await shows('2 still to decide')
})

test('an undo while other pages are read leaves another editor’s move to decide', async () => {
  const app = await author()
  await app.openReview([edit('Flood', 'She ran.', '')])
  await app.openReview([MOVE[0]!, edit('Flood', 'She ran.', 'She ran. Nell waited.')], { editor: 'Vera' })
  await app.open(FLOOD)
  const changes = () => [...reviewsOf(app.root()).changes.values()]
  await waitFor(() => expect(changes().map(({ status }) => status)).toEqual(['placed', 'waiting', 'placed']))
  const { api } = app.root().bookSession
  // The real function is taken before the spy replaces it, so that the held read can still call
  // it.
  const { readChapter } = api
  let goOn = () => {}
  const undone = new Promise<void>((resolve) => (goOn = resolve))
  // Only the first read is held back, until `goOn` is called; later ones go straight through.
  const read = vi
    .spyOn(api, 'readChapter')
    .mockImplementationOnce((...asked) => undone.then(() => readChapter(...asked)))
  act(() => void acceptSuggestions(app.root().editor, [changes()[0]!.edit.id]))
  // The undo has to fall while the read is under way, so the test waits for the read to begin.
  await waitFor(() => expect(read).toHaveBeenCalled())
  await app.menu('undo')
  goOn()
  // What the late read brings must not overwrite what the undo restored: the move still waits,
  // with its place on the page.
  await act(() => placeWaiting(app.root()))
  expect(changes().map(({ status }) => status)).toEqual(['placed', 'waiting', 'placed'])
})

test('a paragraph that one editor moves goes with the word that the author accepts from another', async () => {
  const line = 'A gull sat on the old weathercock.'
  const now = (word: string) => `Nell waited.\n\nA gull sat on the old ${word}.`
  const app = await author({
    files: Object.fromEntries([EBB, FLOOD].map((file) => [file, `${line}\n\nNell waited.\n`])),
  })
  // Both pages have the same text and get the same changes, so that a move is followed on the open
  // page and on a closed one.
  await app.openReview([edit('Ebb', 'weathercock', 'vane'), edit('Flood', 'weathercock', 'vane')])
  const move = (page: string) => [edit(page, line, ''), edit(page, 'Nell waited.', now('weathercock'))]
  await app.openReview([...move('Ebb'), ...move('Flood')], { editor: 'Vera' })
  const shown = () => suggestionItems(app.root().editor.state).map(({ replace }) => replace)
  // Vera's edit at “Nell waited.” has no mark either, though the correction does not touch those
  // words. It appears only together with her cut.
  expect(shown()).toEqual(['vane'])
  await press('Accept')
  // Her edit was written with “weathercock”, but must now bring “vane”, or the move would undo the
  // accepted correction.
  await waitFor(() => expect(shown()).toEqual(['', now('vane')]))
  await app.menu('undo')
  await waitFor(() => expect(shown()).toEqual(['vane']))

  await press('Accept All in Book')
  await shows('all decided')
  await app.save()
  for (const file of [EBB, FLOOD]) expect(app.book.read(file).trim()).toBe(now('vane'))
})

// The first entry says which button is used, the other two in which order the reviews are opened.
// The result must not depend on either.
test.each([
  ['on Page', 'Hugh', 'Vera'],
  ['on Page', 'Vera', 'Hugh'],
  ['in Book', 'Hugh', 'Vera'],
  ['in Book', 'Vera', 'Hugh'],
])(
  'Accept All %s exchanges two paragraphs and corrects one, be %s’s review opened first or %s’s',
  async (where, ...order) => {
    const [lamps, boots] = ['No one had cared to light the lamps.', 'Her brother came down without his boots.']
    const candles = lamps.replace('lamps', 'candles')
    const pageWith = (...lines: string[]) => `# Ebb\n\n${lines.join('\n\n')}\n`
    const app = await author({ files: { ...FILES, [EBB]: pageWith(boots, 'It rained.', lamps) } })
    // Each edit takes in the paragraph before it, which ties the exchange to two places: the one
    // under the heading and the one after “It rained.”
    const exchange = [
      edit('Ebb', `Ebb\n\n${boots}`, `Ebb\n\n${lamps}`),
      edit('Ebb', `It rained.\n\n${lamps}`, `It rained.\n\n${boots}`),
    ]
    for (const editor of order)
      await app.openReview(editor === 'Hugh' ? exchange : [edit('Ebb', lamps, candles)], { editor })
    await press('Next Change')
    if (where === 'in Book') await act(() => decideAllInBook(app.root(), 'accepted'))
    else
      for (const editor of order) {
        // On the page, one press does not decide both reviews, so the loop waits for each editor's
        // turn before pressing.
        await shows(` from ${editor} to review on this page.`)
        await press('Accept All on Page')
      }
    await shows('all decided')
    await app.save()
    // The corrected word has to travel with its paragraph: “candles” stands at the top, where the
    // boots were, and no “lamps” is left in either place.
    expect(app.book.read(EBB)).toBe(pageWith(candles, 'It rained.', boots))
  },
)
