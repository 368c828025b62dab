/*
 * Drives the house area through a rendered app, as staff, manager, publisher and author in turn.
 * `seedHouse` sets up the server that both sides share: the app signs in as one person, while
 * `house.as` or a second host acts as somebody else behind the window's back. Tests therefore call
 * `refreshAll` or enter the area again before they expect such a change on the screen. Results are
 * checked twice where it matters, in what the window shows and in what the server has recorded.
 */
import { renameSync } from 'node:fs'
import { join } from 'node:path'
import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, test, vi } from 'vitest'
import {
  AUTHOR,
  DESIGNER,
  EDITOR,
  HOUSE_ID,
  LOW_WATER,
  listedBook,
  MANAGER,
  PROOFREADER,
  PUBLISHER,
  seedHouse,
} from '../../../test/support/house'
import { renderApp } from '../../../test/support/renderApp'
import { settling } from '../../../test/support/renderWindow'
import { enabled, press, shows } from '../../../test/support/screenSteps'
import { tempBook } from '../../../test/support/tempBook'
import { testHost } from '../../../test/support/testHost'
import { openProject } from '../../main/book/openBook'
import { houseChangesAsReview } from './changesAsReview'
import { showHouseBook } from './state'

type House = ReturnType<typeof seedHouse>
type Name = string | RegExp

const ONE = 'Chapters/One.md'
const META = { meta: { title: 'Low Water', author: 'Ada Marsh' } }

/**
 * Reads the titles in document order, so one comparison checks both which books are listed and how
 * they are sorted.
 */
const titles = () => [...document.querySelectorAll('[data-book] > .strong')].map((cell) => cell.textContent)

/**
 * The query is passed as a function because `getByRole` throws while the element is missing. It
 * can then be asked again until the button is there.
 */
const button = (name: Name) => enabled(() => screen.getByRole('button', { name }))
const field = (label: Name) => enabled(() => screen.getByLabelText(label))
/**
 * Waits for the option after the select itself, as the choices may arrive later. Looking within
 * the select keeps out an option of the same name in another one.
 */
const choose = async (label: Name, option: Name) => {
  const choice = await field(label)
  await userEvent.selectOptions(choice, await within(choice).findByRole('option', { name: option }))
}

/**
 * Starts the app as the given person and opens the house area by its tab, whose name begins with
 * one of the two houses. A test's own `variables` come last in the merge and so win over those of
 * the person.
 */
async function areaOf(
  house: House,
  email: string,
  { managesHouses = false, variables = {}, ...options }: AreaOptions = {},
) {
  const app = await renderApp({
    variables: { ...house.variablesFor(email, { managesHouses }), ...variables },
    ...options,
  })
  const tab = await screen.findByRole('tab', { name: /^(Gull Books|Pellow Press)/ })
  await settling(() => tab.click())
  return app
}
type AreaOptions = Parameters<typeof renderApp>[0] & { managesHouses?: boolean }

/** A book that can be opened, with the manager's computer on which its copy is open. */
async function realBook(house: House) {
  // The host and the book's folder do not depend on each other, so they are made side by side.
  const [maya, own] = await Promise.all([
    testHost({ variables: house.variablesFor(MANAGER) }),
    tempBook(LOW_WATER, META),
  ])
  // Has to come before the import, which is given an author and a house but no book: it takes the
  // one that is open.
  await openProject(maya.host, own.root)
  const id = (await maya.api.houseImport(AUTHOR, 'suggest', HOUSE_ID)).house!.bookId
  // One whole round on the manager's computer: check out the Text, save the chapter in the folder
  // of that checkout, give it back. Each round makes a new Text version, so the first call after
  // the import leaves version 2.
  async function rewrite(text: string) {
    const { folder } = await maya.api.houseCheckOut(id, 'text')
    await maya.api.readChapter(ONE)
    await maya.api.forBook(folder).saveChapter(ONE, text)
    await maya.api.houseReturnBook(id, true, '', false)
  }
  return { id, maya, rewrite }
}

describe('staff', () => {
  // The editor is assigned to the book while the manager holds its Details, so one checkout has to
  // give her the Text and explain why the Details stays closed.
  test('check out what is free, learn what is not, and check in from the row', async () => {
    const house = seedHouse()
    const { id } = await realBook(house)
    await house.as(MANAGER).assign(id, EDITOR, 'developmental_editor', false)
    await house.as(MANAGER).checkOut(id, 'details')
    const { root, type } = await areaOf(house, EDITOR)
    await shows('Developmental editor: Text, Details')
    expect(screen.queryByRole('button', { name: /parts and people/ })).toBeNull()

    await press('Check out “Low Water”')
    await shows(/The Details is read-only for now: .+[^.]\./)
    await act(() => root().selectPage(ONE))
    await act(() => root().pageSession.shown)
    // Typing has to wait for this: before the page is shown and editable the words would not reach
    // it.
    await waitFor(() => expect(root().editor.isEditable).toBe(true))
    type('Early. ')
    // Leaves the page with the new words just typed, so the check-in from the row must include
    // what was written a moment ago.
    await act(() => root().goToArea('managed'))
    await press('Check in “Low Water” to Gull Books')
    // No click on the field is needed, since the form focuses it. Enter submits.
    await userEvent.keyboard('An earlier start{Enter}')
    await shows('Checked in to Gull Books: Text version 2. The next person can check it out.')
    await button('Check out “Low Water”')
    // Checking in from the row leaves the person in the area and does not lead her to the book.
    expect(root().area).toBe('managed')
    // Versions come newest first, so index 0 is the one just made.
    expect((await house.as(MANAGER).versions(id, 'text'))[0]).toMatchObject({ note: 'An earlier start' })
  })

  // The manager takes the Text back and then checks it out herself, all before the app starts.
  // That gives both halves of the test: a notice that waits for the proofreader, and somebody to
  // ask.
  test('ask for a part once, again after an answer, and hear of a part that was taken back', async () => {
    const house = seedHouse()
    const [maya, id] = [house.as(MANAGER), await listedBook(house)]
    await maya.assign(id, PROOFREADER, 'proofreader', true)
    await house.as(PROOFREADER).checkOut(id, 'text')
    await maya.takeBack(id, 'text')
    await maya.checkOut(id, 'text')
    const { root } = await areaOf(house, PROOFREADER)
    await shows('took the Text of “Low Water” back from you')

    // The element is kept and looked at again after the click, so its caption has to change in
    // place.
    const request = await button('Request access to “Low Water”')
    await userEvent.click(request)
    await shows('Asked maya to check in the Text of “Low Water”.')
    await waitFor(() => expect(request).toHaveTextContent('Asked'))
    // Once another button of the row can be pressed the action has ended. That `request` is still
    // disabled then comes from the open request and not from an action in progress.
    await button('Open read-only: “Low Water”')
    expect(request).toBeDisabled()

    // Answered on the server, which the window learns of by the refresh. A denial opens the way to
    // ask again.
    await maya.answerRequest((await maya.records(HOUSE_ID))![0]!.parts[0]!.requests[0]!.id, 'denied')
    await act(() => root().refreshAll())
    expect(await button('Request access to “Low Water”')).toHaveTextContent('Ask Again')
  })

  // The last argument of the assignment is false here: this proofreader does not edit directly, so
  // neither the row nor the bar may offer a checkout.
  test('a proofreader who only suggests is offered a copy to suggest on, in the row and in the bar', async () => {
    const house = seedHouse()
    const { id } = await realBook(house)
    await house.as(MANAGER).assignPart(id, PROOFREADER, 'proofreader', 'text', false)
    const { root } = await areaOf(house, PROOFREADER)
    await button('Suggest changes to “Low Water”')
    await press('Open read-only: “Low Water”')
    await shows('No due date.')
    expect(screen.queryByRole('button', { name: 'Check Out' })).toBeNull()

    await press('Suggest Changes')
    await shows('A copy to suggest on, as proofreader')
    await waitFor(() => expect(root().editor.isEditable).toBe(true))
    // Her copy is recorded as a handoff with the role she has in it, and not as a house book with
    // parts held.
    expect(root().project?.handoff?.house).toMatchObject({ bookId: id, as: 'proofreader' })
  })

  // The same manager without `managesHouses`. Parts can be edited, but assigning, sending and
  // deciding on suggestions are not offered.
  test('a manager in Penmark edits from the detail, and manages nothing', async () => {
    const house = seedHouse()
    const { id } = await realBook(house)
    await house.as(MANAGER).lockPart(id, 'cover', true)
    const { root } = await areaOf(house, MANAGER)
    await shows('Gull Books’s books are managed in Folvane Typhane')
    await press(/^Show the parts and people/)
    await press('Start editing the Layout')
    // Starting to edit leaves the area for the book, hence the null. Just the one part is held:
    // the Layout goes by the key 'look'.
    await waitFor(() => expect([root().area, Object.keys(root().project?.house?.held ?? {})]).toEqual([null, ['look']]))

    await act(() => showHouseBook(root(), id, HOUSE_ID))
    await userEvent.type(await field('What changed'), 'Wider')
    // The lock set before the app started holds for the manager too.
    expect(screen.getByRole('button', { name: 'Start editing the Cover' })).toBeDisabled()
    // The pattern is anchored at both ends, so it finds these words as whole captions and not
    // inside longer sentences.
    expect(screen.queryByText(/^(Suggestions|To the author|Unassign|Suggest Changes)$/)).toBeNull()
    await choose('Status of the Details', 'Done')
    // Done is turned down with a notice about what is lacking, so the status change is tried here
    // for its refusal.
    await waitFor(() => expect(root().notice).toMatch(/description/i))
    await press('Save the Layout as a new version')
    await shows('The Layout is saved: version 2.')
    expect((await house.as(MANAGER).versions(id, 'look'))[0]).toMatchObject({ note: 'Wider' })
  })
})

describe('a manager in Typhane', () => {
  // Follows one book from the open window into the library and out to an author, starting with a
  // book that belongs to no house.
  test('puts the open book in, gives it an author and sends it', async () => {
    const house = seedHouse()
    const { root } = await areaOf(house, MANAGER, { managesHouses: true, files: LOW_WATER, keys: META })
    await shows('No house books yet. Choose a book above')
    await press('Put “Low Water” in the House Library')
    await shows('“Low Water” is in Gull Books’s House Library, as Gull Books’s own book, with no author:')
    // The open book itself has become the house's, while the window stays in the area.
    expect([root().area, !!root().project?.house]).toEqual(['managed', true])

    await press(/^Show the parts and people/)
    // Typed with capitals, then the button is looked up by the constant. Its caption holds the
    // cleaned address, so finding it checks the cleaning as well.
    await userEvent.type(await field(/^Give it an author:/), 'Ada@Books.example')
    await press(`Make ${AUTHOR} Its Author`)
    await press('Send to Author…')
    // Nothing has been sent yet, so there is no version to compare with.
    expect(screen.getByRole('option', { name: /^As suggestions/ })).toBeDisabled()
    // Goes to the note, which has the focus when the confirmation opens. The spaces around the
    // word are there to be trimmed: the server is expected to hold 'Enjoy'.
    await userEvent.keyboard(' Enjoy {Enter}')
    await shows(/Text version 1, sent .+ with the changes built in · not opened yet/)
    expect(await house.as(AUTHOR).sends(root().project!.house!.bookId)).toMatchObject([{ note: 'Enjoy' }])
  })

  // Goes through the plan of a single book. Later steps build on earlier ones: the Details is
  // marked done here, and the assignment of the Cover is what the count still shows after the
  // restore.
  test('plans the parts, and archives only once nobody is editing', async () => {
    const house = seedHouse()
    const { id } = await realBook(house)
    // Reads the record from the server on each call, so a check cannot pass on what the window
    // merely assumes. Index 2 is the Cover and 3 the Details.
    const part = async (index: number) => (await house.as(MANAGER).records(HOUSE_ID))![0]!.parts[index]!
    const { root } = await areaOf(house, MANAGER, { managesHouses: true })
    await press(/^Show the parts and people/)

    await choose('Proofreader on the Text', /\(edits directly\)/)
    await choose('Graphic designer on the Cover', /^dan/i)
    await shows('2 of 5 assigned')
    // Taking a person off a part lowers the count again, from 2 to 1.
    await choose('Proofreader on the Text', 'Nobody yet')
    await shows('1 of 5 assigned')

    await userEvent.click(await field('What is needed for the Cover'))
    // Pasted, because a line break has to come in. The break becomes a space and the outer spaces
    // go, and leaving the field by Tab is what saves it.
    await userEvent.paste(' A gull,\nflying ')
    await userEvent.tab()
    await waitFor(async () => expect((await part(2)).needs).toBe('A gull, flying'))
    // First a day is set, then it is cleared. An emptied field has to arrive as null, and not as
    // an empty string.
    for (const [value, due] of [
      ['2001-02-03', '2001-02-03'],
      ['', null],
    ] as const) {
      const day = await field('Due date of the Cover')
      fireEvent.change(day, { target: { value } })
      fireEvent.keyDown(day, { key: 'Enter' })
      await waitFor(async () => expect((await part(2)).due).toBe(due))
      // Until the window has the answer, nothing can be typed there.
      await waitFor(() => expect(day).toHaveProperty('readOnly', false))
    }

    await shows('Before it is done:')
    await choose('Status of the Details', 'Done')
    // Cancel has the focus, so an Enter pressed without reading does not mark the part done.
    expect(await button('Cancel')).toHaveFocus()
    // Choosing Done has just asked the question. The server's record must not change before the
    // answer.
    expect((await part(3)).status).not.toBe('done')
    await press('Mark Done Anyway')
    await waitFor(async () => expect((await part(3)).status).toBe('done'))

    // Checked out on the server by somebody else, so the window has to refresh before it can know
    // that archiving is blocked.
    await house.as(DESIGNER).checkOut(id, 'cover')
    await act(() => root().refreshAll())
    await press('Archive “Low Water”')
    expect(root().notice).toMatch(/is editing the Cover\. Take it back first/)
    await press(/^Take the Cover back/)
    await press('Archive “Low Water”')
    // The only book has left the list, and it is the filter that is named as the reason, not an
    // empty library.
    await shows('None of the books is shown by what is chosen.')
    await press('Archived (1)')
    const danger = 'Book Details could not be saved.'
    // A warning about something else is put up on purpose before the restore. It has to be there
    // still at the end, as the success of another action must not wipe it away.
    act(() => root().showNotice(danger))
    await press('Restore “Low Water”')
    await shows('1 of 5 assigned')
    expect(root().notice).toBe(danger)
  })

  // Moving the folder of files aside breaks the transfer while the records can still be written.
  // The checkout is therefore entered under the manager's name without its files having come.
  test('can check the Text out again when the connection broke off, and is not asked to ask herself for it', async () => {
    const house = seedHouse()
    await realBook(house)
    const { root } = await areaOf(house, MANAGER, { managesHouses: true })
    await press(/^Show the parts and people/)
    const [files, away] = ['house-files', 'away'].map((name) => join(house.folder, name)) as [string, string]
    renameSync(files, away)
    await press('Start editing the Text')
    await shows('Checked out: maya')
    // The part is held by herself, so a button to ask the holder would have her ask herself.
    expect(screen.queryByRole('button', { name: /^Ask maya/ })).toBeNull()
    renameSync(away, files)
    // The second try has to be accepted although the part counts as checked out already, and this
    // time the book is really held.
    await press('Start editing the Text')
    await waitFor(() => expect(root().project?.house?.held.text).toBeTruthy())
  })

  // Plays a real click apart. Pressing the mouse on the lock takes the focus from the date, which
  // starts saving, and the click follows while that save runs. Separate events are fired because a
  // ready-made click would not stop in between.
  test('sends a typed day, and also takes the click that left its field', async () => {
    const house = seedHouse()
    await listedBook(house)
    await areaOf(house, MANAGER, { managesHouses: true })
    await press(/^Show the parts and people/)
    const [day, lock] = [await field('Due date of the Text'), await button('Lock the Text')]
    fireEvent.change(day, { target: { value: '2001-02-03' } })
    fireEvent.blur(day)
    // The mouse button is still down.
    await waitFor(() => expect(day).toHaveProperty('readOnly', true))
    // A disabled button would swallow the click that is about to come, so the lock has to stay
    // enabled while the day is being saved. The field is made read-only instead.
    expect(lock.matches(':disabled')).toBe(false)
    fireEvent.click(lock)
    await shows('Text late')
    // Both have taken effect, the day and the lock, though they overlapped.
    await waitFor(() => expect(lock).toBePressed())
  })

  // The author's OK and the answer to the request are two separate conditions. With the first
  // alone `allowed` is still false, and it turns true after Allow.
  test('records the author’s OK for AI, and answers her request', async () => {
    const house = seedHouse()
    const id = await listedBook(house)
    await house.as(AUTHOR).aiRequest(id)
    await areaOf(house, MANAGER, { managesHouses: true })
    await press(/^Show the parts and people/)
    await userEvent.click(await field('The author has agreed to AI help on this book'))
    await waitFor(async () => expect(await house.as(AUTHOR).aiOf(id)).toMatchObject({ authorOk: true, allowed: false }))
    await press('Allow')
    await waitFor(() => expect(screen.queryByText(/asks to use an AI app/)).toBeNull())
    expect(await house.as(AUTHOR).aiOf(id)).toMatchObject({ allowed: true })
  })

  // The variable makes the server behave as one without plans. The per-part controls are then
  // absent, and the form for assigning to the whole book takes their place.
  test('assigns people to the whole book on a server that does not plan by part', async () => {
    const house = seedHouse()
    await listedBook(house)
    await areaOf(house, MANAGER, { managesHouses: true, variables: { MRVA_HOUSE_FAKE_BEFORE_PLANS: '1' } })
    await press(/^Show the parts and people/)
    expect(screen.queryByLabelText(/^Status/)).toBeNull()
    await choose('Person to assign to this book', /^pia/i)
    // The form is left at its start values, a proofreader who does not edit directly, which is why
    // the line says “suggests”.
    await press('Assign')
    await shows(', proofreader (suggests)')
    await press(/off this book as proofreader/)
    await waitFor(() => expect(document.body).not.toHaveTextContent(', proofreader (suggests)'))
  })
})

test('a publisher has a team, and each house keeps its own choices', async () => {
  const house = seedHouse({}, { [PUBLISHER]: ['publisher'] })
  // Put in out of alphabetical order, so that the sorted list below cannot come about by chance.
  for (const title of ['Bells', 'Anchor', 'Cove']) await listedBook(house, { title })
  const { root } = await areaOf(house, PUBLISHER, { managesHouses: true })
  const WORKING_IN = 'The publishing house you are working in'

  await choose(WORKING_IN, 'Gull Books')
  await choose(/^Sort by:/, 'Title')
  expect(titles()).toEqual(['Anchor', 'Bells', 'Cove'])
  await press('Show the parts and people of “Cove”')
  await userEvent.type(await field('Search the titles and authors'), 'bell')
  // Cove does not match the search but stays, because its parts and people are open. The count
  // goes by the search alone and says 1 of 3.
  expect(titles()).toEqual(['Bells', 'Cove'])
  await shows('Showing 1 of 3 books')

  await choose(WORKING_IN, 'Pellow Press')
  await shows('No house books yet.')
  await choose(WORKING_IN, 'Gull Books')
  // Coming back finds the sorting kept. The search is not: with 'bell' still in force Anchor would
  // be missing.
  await waitFor(() => expect(titles()).toEqual(['Anchor', 'Bells', 'Cove']))

  await press('Show the parts and people of “Cove”')
  // Makes the team page fail once, to see that the failure is shown with a way to try again.
  const team = vi.spyOn(root().api, 'houseTeam').mockRejectedValue(new Error('No connection.'))
  await choose('Graphic designer on the Layout', 'Add someone under Team…')
  await shows('No connection.')
  // The real call has to be back before the button is pressed, or the second try would fail too.
  team.mockRestore()
  await press('Try Again')
  await shows('The Gull Books team')
  await shows(DESIGNER)
  expect(root().notice).toBeNull()
})

// One author's book from first send to hand-back, where each stage needs the copy left by the one
// before.
test('an author opens what was sent, as suggestions too, and takes her book back', async () => {
  const house = seedHouse()
  const { id, maya, rewrite } = await realBook(house)
  await maya.api.houseSend(id, 'built_in', null, 'First')
  const { root } = await areaOf(house, AUTHOR)
  expect(screen.queryByText('House Library')).toBeNull()
  await press('Open version 1 of “Low Water”')
  await shows('This is your own copy of version 1 from Gull Books.')
  await act(() => root().goToArea('managed'))
  // The second opening must find her copy as she left it and not fetch version 1 over it.
  await press('Open again version 1 of “Low Water”')
  await shows('This is your copy as you left it')

  await rewrite('The tide went far out.')
  // The review is made by the function that the app itself uses, run on the manager's side. It has
  // to come after the rewrite and before the send, as it compares the current text with the last
  // one sent.
  await maya.api.houseSend(id, 'suggestions', await houseChangesAsReview(maya.api, id, 'Gull Books'), '')
  await act(() => root().goToArea('managed'))
  await press('Open version 2 of “Low Water”')
  await shows('Gull Books’s changes are on your pages as suggestions')
  await waitFor(() => expect(root().editor.view.dom).toHaveTextContent('far'))
  await press('House’s Feedback')
  await waitFor(() => expect(root().editor.getText()).toContain('with the house’s name beside it'))
  expect(screen.getByRole('navigation', { name: 'Pages' })).not.toHaveTextContent(/editor/i)
  // The page of feedback is the house's letter and holds none of her text, so the command answers
  // with a sentence and leaves no change marks.
  await press('Put Back as It Arrived')
  await shows('This is the house’s letter, so there is nothing to put back.')
  expect(document.querySelector('.chg-block')).toBeNull()

  // The same Text version goes out again, now built in. Her copy has pages not yet returned, so
  // opening it has to ask before replacing them.
  await maya.api.houseSend(id, 'built_in', null, '')
  await act(() => root().goToArea('managed'))
  await press('Open version 2 of “Low Water”')
  await shows('has pages that Gull Books has not had back from you')
  await press('Open the New Version')
  await shows('Your copy has Gull Books’s new version')
  // The change from the suggestions is part of the text now, so it counts as decided and offers no
  // buttons.
  await shows('1 change · all decided')
  expect(root().editor.view.dom.querySelector('.sugg-actions')).toBeNull()

  await settling(() => root().goToArea('details'))
  await shows('Gull Books looks after the Details of this book.')

  // Set directly in the server's record, in place of the steps by which a house gives a book back.
  house.changeBook(id, { handedBack: Date.now() })
  await act(() => root().goToArea('managed'))
  await press('Later')
  await press('Add “Low Water” to my Bookshelf')
  await shows('“Low Water” is on your Bookshelf, a book of your own.')
  // The book is open outside the area and no longer a handoff, which makes it an ordinary book of
  // her own.
  expect([root().area, root().project?.handoff]).toEqual([null, undefined])
  await act(() => root().goToArea('managed'))
  await shows('It is on your Bookshelf already.')
})

test('an author is told where the house’s only change has no place on her pages', async () => {
  const house = seedHouse()
  const { id, maya, rewrite } = await realBook(house)
  await maya.api.houseSend(id, 'built_in', null, '')
  const { root } = await areaOf(house, AUTHOR)
  await press('Open version 1 of “Low Water”')
  await shows('This is your own copy')
  await act(() => root().selectPage(ONE))
  await act(() => root().pageSession.shown)
  // The author's page gets entirely different words, so the house's change finds nothing to attach
  // to. `emitUpdate` makes the editor report this as an edit, without which the app would not hear
  // of it.
  act(() => void root().editor.commands.setContent('Not one wave was left.', { emitUpdate: true }))
  await rewrite('The tide went far out.')
  await maya.api.houseSend(id, 'suggestions', await houseChangesAsReview(maya.api, id, 'Gull Books'), '')
  await act(() => root().goToArea('managed'))
  await press('Open version 2 of “Low Water”')
  await shows('1 no longer applies')
  await shows('1 of its changes could not be placed')
  // The one change could not be placed, so the usual message would promise suggestions that are
  // not there.
  expect(document.body).not.toHaveTextContent('are on your pages as suggestions')
})

test('an author’s page goes back to how it arrived, with all of the house’s suggestions to decide', async () => {
  const house = seedHouse()
  const { id, maya, rewrite } = await realBook(house)
  // Four paragraphs, for four changes in the next round: a word added to each of the first three,
  // and the last paragraph cut.
  await rewrite('The tide went out.\n\nNell waited.\n\nNobody came.\n\nGulls cried.')
  await maya.api.houseSend(id, 'built_in', null, '')
  const { root, type, menu } = await areaOf(house, AUTHOR)
  await press('Open version 2 of “Low Water”')
  await rewrite('The tide went far out.\n\nNell waited there.\n\nNobody ever came.')
  await maya.api.houseSend(id, 'suggestions', await houseChangesAsReview(maya.api, id, 'Gull Books'), '')
  await act(() => root().goToArea('managed'))
  await press('Open version 3 of “Low Water”')
  await shows('4 changes · 4 still to decide')
  // The text of the document and what is drawn on the page. The second also holds the suggested
  // words, so comparing both covers the text and its suggestions.
  const page = () => [root().editor.getText(), root().editor.view.dom.textContent]
  await waitFor(() => expect(page()[1]).toContain('Nobody ever'))
  const arrived = page()

  type('So. ')
  fireEvent.click(screen.getAllByRole('button', { name: 'Reject this change' })[1]!)
  const { editor } = root()
  // Counts back from the end of the document. The last paragraph, 'Gulls cried.', takes 14
  // positions: 12 characters and a token on either side. One more step passes the closing token of
  // 'Nobody came.', and 12 lead to its first letter. The range replaced below ends before the full
  // stop.
  const from = editor.state.doc.content.size - editor.state.doc.lastChild!.nodeSize - 'Nobody came.'.length - 1
  await act(() => editor.commands.insertContentAt({ from, to: from + 'Nobody came'.length }, 'Not one soul was there'))
  // Of the four, one was rejected and one lost its place when its sentence was replaced, which
  // leaves two.
  await shows('4 changes · 2 still to decide · 1 no longer applies')
  const hers = editor.getText()
  await press('Put Back as It Arrived')
  await shows('The page reads as it arrived from the house.')
  await shows('4 changes · 4 still to decide')
  // Text and suggestions are both as at the start: the typed words are gone, and the rejected
  // change can be decided again.
  expect(page()).toEqual(arrived)
  // Putting back is itself a step that can be undone, so her own version is not lost by it.
  await menu('undo')
  expect(editor.getText()).toBe(hers)
})

// The house moves the first paragraph to the end and changes a word in it, and the author types on
// the page as well. Restoring has to treat old and new place as one paragraph.
test('a page that goes back keeps a paragraph that the house has moved and the author has changed since', async () => {
  const house = seedHouse()
  const { id, maya, rewrite } = await realBook(house)
  const [harbour, quarry, coat] = [
    'The harbour was dark all night. The kitchen was cold, and so was the hall.',
    'Nobody had seen the quarry since the river was dammed.',
    'She kept a feather under her coat.',
  ]
  await rewrite([harbour, quarry, coat].join('\n\n'))
  await maya.api.houseSend(id, 'built_in', null, '')
  const { root, type } = await areaOf(house, AUTHOR)
  await press('Open version 2 of “Low Water”')
  await rewrite([quarry, coat, harbour.replace('dark', 'silent')].join('\n\n'))
  await maya.api.houseSend(id, 'suggestions', await houseChangesAsReview(maya.api, id, 'Gull Books'), '')
  await act(() => root().goToArea('managed'))
  await press('Open version 3 of “Low Water”')
  await waitFor(() => expect(root().editor.view.dom).toHaveTextContent('silent'))
  type('So. ')
  await press('Put Back as It Arrived')
  await shows('The page reads as it arrived from the house.')
  // This sentence stands in the moved paragraph and neither side has touched it. Found twice, the
  // paragraph was doubled; not found, it was lost.
  expect(
    root()
      .editor.getText()
      .match(/The kitchen was cold/g),
  ).toHaveLength(1)
})

test('an author’s page goes back to a later version with what she had rejected before it, unless that is built in', async () => {
  const house = seedHouse()
  const { id, maya, rewrite } = await realBook(house)
  await rewrite('The tide went out.\n\nNell waited.')
  await maya.api.houseSend(id, 'built_in', null, '')
  const { root, type } = await areaOf(house, AUTHOR)
  await press('Open version 2 of “Low Water”')
  // One round by the house and its opening by the author. `version` is the number that the rewrite
  // produces, so the calls have to go up by one: 3, 4, 5.
  const open = async (text: string, how: 'suggestions' | 'built_in', version: number) => {
    await rewrite(text)
    const changes = how === 'suggestions' ? await houseChangesAsReview(maya.api, id, 'Gull Books') : null
    await maya.api.houseSend(id, how, changes, '')
    await act(() => root().goToArea('managed'))
    await press(`Open version ${version} of “Low Water”`)
  }
  const text = () => root().editor.getText()

  await open('The tide went far out.\n\nNell waited.', 'suggestions', 3)
  fireEvent.click(await screen.findByRole('button', { name: 'Reject this change' }))
  // The house sends 'far' again beside the new 'there', although she rejected it in the round
  // before.
  await open('The tide went far out.\n\nNell waited there.', 'suggestions', 4)
  await waitFor(() => expect(root().editor.view.dom).toHaveTextContent('there'))
  type('So. ')
  await press('Put Back as It Arrived')
  await shows('The page reads as it arrived from the house.')
  // Neither word is in the text itself, as both are suggestions. The two buttons below show that
  // the one rejected earlier is back to be decided.
  expect(text()).toBe('The tide went out.\n\nNell waited.')
  await waitFor(() => expect(screen.getAllByRole('button', { name: 'Reject this change' })).toHaveLength(2))

  fireEvent.click(screen.getAllByRole('button', { name: 'Reject this change' })[0]!)
  // The same words now arrive as text, together with 'Long.', which no earlier version has and
  // which therefore shows that the new one is open.
  await open('The tide went far out.\n\nNell waited there. Long.', 'built_in', 5)
  await press('Open the New Version')
  await waitFor(() => expect(text()).toContain('Long.'))
  const builtIn = text()
  type('So. ')
  await press('Put Back as It Arrived')
  // This time going back leads to the built-in text with 'far' in it, though she had just rejected
  // that word as a suggestion.
  await waitFor(() => expect(text()).toBe(builtIn))
})
