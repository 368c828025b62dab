/*
 * Plays the traffic of a house book between the computers of its manager, its author and its
 * staff, all talking to one server whose state the tests can read. A book is imported, the manager
 * checks in new text and sends it, the author opens the send, and reviews travel back as
 * suggestions. Every test builds its own book, but within a test all computers share the server's
 * state, so the order of sends and openings decides the result. Some tests change that state or
 * the stored files directly, or make a call fail, to reach cases that the app's own steps would
 * not produce.
 */
import { existsSync, mkdirSync, readdirSync, renameSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { AUTHOR, computerOf, DESIGNER, EDITOR, importedBook } from '../../../test/support/house'
import { historyOf, pageNames } from '../../../test/support/tempBook'
import { writeFiles } from '../../../test/support/tempFolder'
import type { SendHow } from '../../shared/house/vocabulary'
import { cleanReview } from '../../shared/reviews/review'

const ONE = 'Chapters/One.md'
/**
 * `find` holds the words as they were and `replace` the words as they become, always on the first
 * page.
 */
const change = (find: string, replace: string) => ({ page: 'One', find, replace, reason: '' })
/**
 * The words found and put in are the same, so this changes no text: it counts as a remark and adds
 * 0 to a suggestion's `changes`.
 */
const REMARK = { page: 'One', find: 'tide', replace: 'tide', reason: 'Which tide?', comment: true }
/**
 * Without arguments it gives a review with a letter and no edits, which some tests spread and fill
 * in themselves.
 */
const reviewOf = (...edits: object[]) => cleanReview({ format: 2, editor: 'Someone', letter: 'Dear all', edits })

async function withAuthor() {
  const book = await importedBook()
  const { maya, id } = book

  /** The manager rewrites the first page and sends the book. Returns the send's id. */
  async function send(how: SendHow, text: string, ...more: object[]): Promise<string> {
    // The text can be written only while it is checked out, and the check-in makes the version
    // that the send then names. So each call adds one version of the Text.
    await maya.api.houseCheckOut(id, 'text')
    // Read before the page is overwritten: the review must lead from the house's previous words to
    // the new ones, with the whole page as one change.
    const before = maya.read(ONE)
    await maya.write(ONE, text)
    await maya.open().houseCheckIn('text', '')
    await maya.api.houseSend(id, how, reviewOf(change(before, text), ...more), '')
    // Sends are stored oldest first, so the last one is the one just made.
    return book.house.state.sends.at(-1)!.id
  }
  return { ...book, send, ada: await computerOf(book.house, AUTHOR) }
}

test('a built-in version replaces the author’s pages, keeps hers in History, and hides who wrote a Note', async () => {
  const { maya, ada, id, send } = await withAuthor()
  // With nothing sent yet there is no earlier version to compare the book with.
  expect(await maya.api.houseSendSources(id)).toBeNull()
  await maya.api.houseCheckOut(id, 'text')
  // A review kept among the house's notes must stay in the house: below, only the Style note
  // reaches the author.
  writeFiles(maya.folder(), { 'Production Notes/2026-12-26 Review from eli - v1.md': 'From eli' })
  const first = await send('built_in', 'Ebb. <!-- NOTE (Maya, editor): Why? -->')
  const { project } = await ada.api.houseOpenSend(first, id)
  // `basedOn` is 2 because the check-in inside `send` made the second version of the Text.
  expect(project).toMatchObject({ title: 'Low Water (Gull Books)', handoff: { house: { as: 'author', basedOn: 2 } } })
  expect(ada.read(ONE)).toBe('Ebb. <!-- NOTE (Gull Books, editor): Why? -->')
  expect(project.notes.map(({ name }) => name)).toEqual(['Style'])

  // These words were never returned to the house. The next built-in version replaces them on the
  // page, so History is the only place left to find them.
  await ada.write(ONE, 'Her own words.')

  await maya.api.houseCheckOut(id, 'text')
  // The renamed chapter must come instead of the old one: if the old page were left behind, the
  // list below would have three names.
  await maya.open().renameChapter('Chapters/Two.md', 'Flood')
  const second = await ada.api.houseOpenSend(await send('built_in', 'Slack.'), id)
  expect([second.project.folder, ada.read(ONE)]).toEqual([project.folder, 'Slack.'])
  expect(pageNames(second.project).sort()).toEqual(['Flood', 'One'])
  expect(await historyOf(project.folder, ONE)).toContain('Her own words.')
  expect(await ada.api.handoffBase()).toMatchObject({ [ONE]: 'Slack.' })
  expect((await maya.api.houseBook(id)).sends.map(({ openedAt }) => !!openedAt)).toEqual([true, true])
})

test('suggestions arrive as suggestions, also for an author who has no copy or has skipped sends', async () => {
  const { maya, ada, id, send } = await withAuthor()
  await send('built_in', 'First.')
  const opened = await ada.api.houseOpenSend(await send('suggestions', 'Second.'), id)
  // The author's first opening is of a suggestion. Her new copy gets the text of the last built-in
  // version, and the house's change waits beside it.
  expect(ada.read(ONE)).toBe('First.')
  // The review carries the house's name as its editor, although the one that was sent said
  // "Someone".
  expect(opened.review).toMatchObject({ editor: 'Gull Books', edits: [{ ...change('First.', 'Second.'), file: ONE }] })

  // Three sends go unopened. The copy must still reach the last built-in text, and the two later
  // suggestions must arrive as one change from "Fourth." to "Sixth.", since she never saw
  // "Fifth.".
  await send('suggestions', 'Third.')
  await send('built_in', 'Fourth.')
  await send('suggestions', 'Fifth.')
  const { review } = await ada.api.houseOpenSend(await send('suggestions', 'Sixth.'), id)
  expect(ada.read(ONE)).toBe('Fourth.')
  expect(review?.edits).toMatchObject([change('Fourth.', 'Sixth.')])

  await maya.api.houseCheckOut(id, 'text')
  await maya.write(ONE, 'Seventh.')
  await maya.open().houseCheckIn('text', '')
  // The base is the text as last sent, also when it went out as suggestions, and the current text
  // is what the house has checked in since.
  expect(await maya.api.houseSendSources(id)).toMatchObject({
    base: { [ONE]: 'Sixth.' },
    current: { [ONE]: 'Seventh.' },
    notes: ['Production Notes/Style.md'],
  })
})

test('words that the house has taken from the author also come to a copy from which she has not returned them', async () => {
  const { ada, house, id, send } = await withAuthor()
  // A second computer of the same author opens the first version too, but her new words are
  // written and returned only on the other one.
  const other = await computerOf(house, AUTHOR)
  const first = await send('built_in', 'Ebb.')
  await other.api.houseOpenSend(first, id)
  await ada.api.houseOpenSend(first, id)
  await ada.write(ONE, 'Ebb. Nell waited.')
  await ada.open().houseReturn(reviewOf(change('Ebb.', 'Ebb. Nell waited.'), REMARK))

  const second = await send('suggestions', 'Ebb. Nell waited. It rained.')
  // `send` built its review from the house's old page, "Ebb.". This one starts from the author's
  // returned words instead, as when the house has already taken them in.
  house.state.sends.at(-1)!.review = reviewOf(change('Ebb. Nell waited.', 'Ebb. Nell waited. It rained.'))
  // One copy never had her returned words and the other computer has no copy yet. Both must be
  // shown the whole way from "Ebb.", or her sentence would be missing from them.
  for (const computer of [other, await computerOf(house, AUTHOR)]) {
    const { review } = await computer.api.houseOpenSend(second, id)
    expect(review?.edits).toMatchObject([change('Ebb.', 'Ebb. Nell waited. It rained.')])
  }
  // The copy that already has her sentence is offered only what the house added to it.
  const { review } = await ada.api.houseOpenSend(second, id)
  expect(review?.edits).toMatchObject([change('Ebb. Nell waited.', 'Ebb. Nell waited. It rained.')])
})

test('a page that the house has added and then corrected comes corrected to an author who has skipped a send', async () => {
  const { house, maya, ada, id, send } = await withAuthor()
  await ada.api.houseOpenSend(await send('built_in', 'Ebb.'), id)
  const [before, after] = ['Slack water came at noon.', 'Slack water came at one.']
  const page = { section: 'book', name: 'Three', kind: 'chapter', text: before, after: 'Two' }
  // The first round adds a page and the second corrects a word on it. Neither is opened in
  // between, so the correction refers to a page that the author's copy does not have.
  for (const [text, review] of [
    [before, { pages: [page] }],
    [after, { edits: [{ ...change(before, after), page: 'Three' }] }],
  ] as const) {
    await maya.api.houseCheckOut(id, 'text')
    await maya.write('Chapters/Three.md', text)
    // The first page keeps its text; the review that matters is put in on the next line.
    await send('suggestions', 'Ebb.')
    // The later spread wins, so the given pages or edits replace the empty ones of `reviewOf`.
    house.state.sends.at(-1)!.review = cleanReview({ ...reviewOf(), ...review })
  }
  await ada.api.houseOpenSend(house.state.sends.at(-1)!.id, id)
  expect(ada.read('Chapters/Three.md').trim()).toBe(after)
})

test('undecided suggestions wait beside the house’s next ones, until a version has the changes built in', async () => {
  const { ada, id, send } = await withAuthor()
  const open = async (...[how, text, ...more]: Parameters<typeof send>) =>
    void (await ada.api.houseOpenSend(await send(how, text, ...more), id))
  // Gathers the edits without an outcome, from the current review and the earlier ones still
  // waiting, each as its old and new words.
  async function undecided() {
    const { edits = [], earlier = [] } = (await ada.api.reviewCurrent()) ?? {}
    const all = [...earlier.flatMap((review) => review.edits), ...edits]
    return all.flatMap(({ outcome, find, replace }) => (outcome ? [] : `${find} ${replace}`))
  }
  await open('built_in', 'First.')
  await open('suggestions', 'Second.\n\nNell waited.')
  await open('suggestions', 'Second.\n\nNella waited.\n\nIt rained.')
  // The house's second review starts from "Second.", which never became the author's text. Both
  // sends therefore show as one change from "First.", and not as two that contradict each other.
  expect(await undecided()).toEqual(['First. Second.\n\nNella waited.\n\nIt rained.'])
  await open('built_in', 'Fourth.')
  expect(await undecided()).toEqual([])
})

test('a version that the author’s copy has had is opened again as she left it', async () => {
  const { ada, id, send } = await withAuthor()
  const first = await send('built_in', 'First.')
  // There is no copy yet, so there is no work to replace.
  expect(await ada.api.houseSendReplacesWork(first, id)).toBe(false)
  await ada.api.houseOpenSend(first, id)
  await ada.write(ONE, 'Her own words.')
  // Her words differ from the version, but opening a version that the copy already has puts
  // nothing over them.
  expect(await ada.api.houseSendReplacesWork(first, id)).toBe(false)
  expect(await ada.api.houseOpenSend(first, id)).toMatchObject({ isNew: false, project: { folder: ada.folder() } })
  expect(ada.read(ONE)).toBe('Her own words.')

  const second = await send('built_in', 'Second.')
  // A new built-in version would overwrite words that she has not returned. Once they are
  // returned, the same question gives false.
  expect(await ada.api.houseSendReplacesWork(second, id)).toBe(true)
  await ada.open().exchangeReturn(reviewOf(change('First.', 'Her own words.')))
  expect(await ada.api.houseSendReplacesWork(second, id)).toBe(false)
  await ada.api.houseOpenSend(second, id)
  // Going back to the older send does not bring back its text: the copy has moved on and stays at
  // the second version.
  await ada.api.houseOpenSend(first, id)
  expect(ada.read(ONE)).toBe('Second.')
})

test('no second copy is made when the record of the copies’ places cannot be read, or is damaged', async () => {
  const { ada, id, send } = await withAuthor()
  const sent = await send('built_in', 'First.')
  const { folder } = (await ada.api.houseOpenSend(sent, id)).project
  const places = join(ada.dataFolder, 'house-places.json')
  renameSync(places, `${places}.aside`)
  // A folder where the record should be makes reading fail, which is different from a missing
  // record. A new copy made now could stand beside one that exists, so the opening is refused.
  mkdirSync(places)
  await expect(ada.api.houseOpenSend(sent, id)).rejects.toThrow('house-places.json could not be read just now')
  rmdirSync(places)
  // The record is now cut off in the middle, and the original is not put back. The existing copy
  // has to be found without it.
  writeFileSync(places, '{"author": {')
  const next = await send('suggestions', 'Second.')
  expect((await ada.api.houseOpenSend(next, id)).project.folder).toBe(folder)
})

test('new pictures come with the suggestions, and replace none of the author’s', async () => {
  const { maya, ada, id, send } = await withAuthor()
  await ada.api.houseOpenSend(await send('built_in', 'First.'), id)
  // The author's own picture must keep its content when the house's pictures come in.
  writeFiles(ada.folder(), { 'Chapters/images/map.png': 'her map' })
  await maya.api.houseCheckOut(id, 'text')
  writeFiles(maya.folder(), { 'Illustrations/boat.png': 'a boat' })
  await ada.api.houseOpenSend(await send('suggestions', 'Second.'), id)
  // The new picture arrives at once, while the page keeps its text, because changes to the text
  // only wait as suggestions.
  expect(['Illustrations/boat.png', 'Chapters/images/map.png', ONE].map(ada.read)).toEqual([
    'a boat',
    'her map',
    'First.',
  ])
})

test('a send is not laid over another book that has taken the name of a deleted copy', async () => {
  const { ada, id, send } = await withAuthor()
  const { folder } = (await ada.api.houseOpenSend(await send('built_in', 'First.'), id)).project
  // The folder and its pages stay, but without this part it no longer counts as her copy. The next
  // version has to go into a new folder beside it.
  rmSync(join(folder, '.kvlettrow'), { recursive: true })
  expect((await ada.api.houseOpenSend(await send('built_in', 'Second.'), id)).project.folder).toBe(`${folder} 2`)
})

test('Suggest Changes opens the copy that was begun, until it has been returned', async () => {
  const { house, id } = await importedBook()
  const eli = await computerOf(house, EDITOR)
  const suggest = async () => (await eli.api.houseSuggestCopy(id, 'developmental_editor')).folder
  const begun = await suggest()
  await eli.write(ONE, 'The tide ran out.')
  // Asking again before the return gives the same folder with the editor's words in it, not a
  // fresh copy.
  expect([await suggest(), eli.read(ONE)]).toEqual([begun, 'The tide ran out.'])
  await eli.open().exchangeReturn(reviewOf(change('went', 'ran')))
  // The return closes that copy. The next one starts from the house's text, so the words "ran out"
  // are not in it.
  expect(await suggest()).not.toBe(begun)
  expect(eli.read(ONE)).toBe('The tide went out.')
})

test('a suggested numbering is not taken into a copy without the Layout, and the manager is told', async () => {
  const { house, maya, id } = await importedBook()
  const eli = await computerOf(house, EDITOR)
  await eli.api.houseSuggestCopy(id, 'developmental_editor')
  await eli.open().houseReturn(cleanReview({ ...reviewOf(), structure: { numbering: { chapterNumbers: 'roman' } } }))
  // Only the Text is checked out. The numbering belongs to the Layout, so it is not applied, and
  // the manager gets one message about it to act on by hand.
  await maya.api.houseCheckOut(id, 'text')
  const { structure, structureTaken, byHand } = await maya.api.houseOpenSuggestion(house.state.suggestions[0]!.id)
  expect([structure, structureTaken, byHand]).toEqual([undefined, undefined, [expect.stringContaining('the Layout')]])
})

test('a pack that was not made for this author is refused, and leaves nothing', async () => {
  const [{ backend, house, ada, id, send }, other] = await Promise.all([withAuthor(), withAuthor()])
  // Both books are sent, but only the first id is needed: the author opens her own send and finds
  // the other book's file under it.
  const [sent] = await Promise.all([send('built_in', 'Mine.'), other.send('built_in', 'Another book.')])
  const foreign = other.backend.objects.get(`house/${other.house.state.sends[0]!.path}`)!
  backend.objects.set(`house/${house.state.sends[0]!.path}`, foreign)
  await expect(ada.api.houseOpenSend(sent, id)).rejects.toThrow('This file is not a version Gull Books sent you.')
  // The refusal has to come before anything is written, so that no half-made copy is left.
  expect(readdirSync(join(ada.home, 'Documents'))).toEqual([])
})

test('a send whose answer was lost is not reported as failed', async () => {
  const { backend, house, send } = await withAuthor()
  // The server does record the send, and only its answer gets lost. A plain retry could store it
  // twice or report a failure for a send that exists.
  backend.failCall(1, 'after', ({ path }) => path.endsWith('house_send_to_author'))
  await send('built_in', 'Once.')
  expect(house.state.sends).toHaveLength(1)
})

test('suggestions whose answer was lost do not arrive twice with a second try', async () => {
  const { backend, house, id } = await importedBook()
  const eli = await computerOf(house, EDITOR)
  await eli.api.houseSuggestCopy(id, 'developmental_editor')
  backend.failCall(1, 'after', ({ path }) => path.endsWith('house_suggest'))
  // The suggestion is stored although the return is rejected, so the next line repeats something
  // that the server already has.
  await expect(eli.open().houseReturn({ ...reviewOf(REMARK), returnedAt: 1 })).rejects.toThrow()
  // Only the time of return differs, and that must not make it a new suggestion.
  await eli.open().houseReturn({ ...reviewOf(REMARK), returnedAt: 2 })
  await eli.open().houseReturn(reviewOf(REMARK, change('went', 'ran')))
  // Three returns leave two suggestions: the repeated remark with 0 changes, and the last return
  // with 1.
  expect(house.state.suggestions.map(({ changes }) => changes)).toEqual([0, 1])
})

test('the author returns what the house allows now, not what it allowed when it sent the book', async () => {
  const { maya, ada, id, send } = await withAuthor()
  await maya.api.houseSetAuthorMode(id, 'notes')
  const sendId = await send('built_in', 'The tide.')
  await ada.api.houseOpenSend(sendId, id)
  const review = reviewOf(change('The', 'A'), REMARK)
  // The book now takes only Notes: the one change is dropped and counted, and the remark is sent.
  expect(await ada.open().houseReturn(review)).toEqual({ notesOnly: true, dropped: 1 })
  // The copy was sent and opened under the stricter mode. The same review now goes through with
  // its change, so the mode is asked for at the return.
  await maya.api.houseSetAuthorMode(id, 'suggest')
  await ada.open().exchangeReturn(review)
  const { suggestions } = await maya.api.houseBook(id)
  expect(suggestions.map(({ changes }) => changes).sort()).toEqual([0, 1])
  expect(suggestions[0]).toMatchObject({ fromRole: 'author', sendId, basedOn: 2, remarks: 1, letter: 'Dear all' })
})

test('words that stayed behind when the house took only Notes are not replaced unasked by its next version', async () => {
  const { maya, ada, id, send } = await withAuthor()
  await ada.api.houseOpenSend(await send('built_in', 'First.'), id)
  await maya.api.houseSetAuthorMode(id, 'notes')
  await ada.write(ONE, 'Her own words.')
  const reworded = reviewOf(change('First.', 'Her own words.'))
  // Without the letter and the change nothing is left to send, so the return is refused and no
  // empty suggestion is stored.
  await expect(ada.open().houseReturn({ ...reworded, letter: '' })).rejects.toThrow('Gull Books takes only Notes')
  expect((await maya.api.houseBook(id)).suggestions).toEqual([])

  const withParagraph = { ...reworded, notPlaceable: ['A new paragraph'] }
  // Two are dropped: the change and the paragraph that could not be placed. The letter alone is
  // enough for the return to go through.
  expect(await ada.open().houseReturn(withParagraph)).toEqual({ notesOnly: true, dropped: 2 })
  // The return did not carry her words to the house, so they still count as work that the next
  // version would replace.
  expect(await ada.api.houseSendReplacesWork(await send('built_in', 'Second.'), id)).toBe(true)
})

test('staff suggest from a copy: remarks open without the Text, changes only with it', async () => {
  const { house, maya, id } = await importedBook()
  const [dan, eli] = await Promise.all([computerOf(house, DESIGNER), computerOf(house, EDITOR)])
  // The editor does not hold the designer's role, and so gets no copy under it.
  await expect(eli.api.houseSuggestCopy(id, 'graphic_designer')).rejects.toThrow('You are not on this book as that.')
  await dan.api.houseSuggestCopy(id, 'graphic_designer')
  await eli.api.houseSuggestCopy(id, 'developmental_editor')
  expect(dirname(dirname(eli.folder()))).toMatch(/Suggestions$/)
  // Both return the same review, one after the other, so the designer's is stored first. A
  // designer may not send changes, which leaves only the remark in it.
  for (const { open } of [dan, eli]) await open().houseReturn(reviewOf(change('went', 'ran'), REMARK))
  const [remarks, changes] = house.state.suggestions.map(({ id }) => id) as [string, string]

  await expect(eli.api.houseOpenSuggestion(changes)).rejects.toThrow('Open this book from the House Library first')
  // Changes are written into the Text, so the manager has to hold it. The remarks below open
  // without that.
  await expect(maya.api.houseOpenSuggestion(changes)).rejects.toThrow('Press Start Editing on the Text first')
  const { letterFile } = await maya.api.houseOpenSuggestion(remarks)
  await maya.api.houseCheckOut(id, 'text')
  // Checking out the Text must not lose the review that was opened before.
  expect(await maya.api.reviewCurrent()).toMatchObject({ edits: [REMARK] })
  expect(existsSync(join(maya.folder(), letterFile))).toBe(true)
  expect((await maya.api.houseOpenSuggestion(changes)).edits).toHaveLength(2)
})

test('a connection that breaks at any call of an opening leaves one copy, with her work, for the next try', async () => {
  const { backend, ada, id, send } = await withAuthor()
  await ada.api.houseOpenSend(await send('built_in', 'First.'), id)
  await ada.write('Chapters/Two.md', 'Her own words.')
  let broke = true
  // Each round breaks the next call of an opening, the first, then the second, and so on. When no
  // call was left to break, the opening has run through whole and the loop ends.
  for (let call = 1; broke; call++) {
    const sent = await send('suggestions', `Version ${call}.`)
    // Odd rounds fail before the server has acted and even ones after it, when the work is done
    // but the answer is lost.
    const broken = backend.failCall(call, call % 2 ? 'before' : 'after')
    await ada.api.houseOpenSend(sent, id).catch(() => {})
    broke = !!broken.call
    // Taken away before the second try, which must meet a sound connection.
    broken.cancel()
    const { project } = await ada.api.houseOpenSend(sent, id)
    expect([project.handoff?.house?.sendId, ada.read('Chapters/Two.md')]).toEqual([sent, 'Her own words.'])
    const { earlier = [], edits } = (await ada.api.reviewCurrent())!
    const waiting = [...earlier.flatMap((review) => review.edits), ...edits].map(({ replace }) => replace)
    // A try that broke halfway may already have laid the suggestion in the copy; the next try must
    // not add it again.
    expect(waiting.filter((words) => words === `Version ${call}.`)).toHaveLength(1)
  }
  expect(readdirSync(join(ada.home, 'Documents'))).toHaveLength(1)
})
