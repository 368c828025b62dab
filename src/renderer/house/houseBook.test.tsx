/*
 * Runs the app's window against a stubbed house and checks what a user would read on screen, what
 * lies in the book's folder and what the house has stored. importedBook gives the house, a book's
 * id and maya's computer; computerOf adds a computer for another person on the same house, and
 * windowOn renders the app on one of them. People then act on each other through the shared house,
 * and a test calls checkNow to make the open window notice. The later tests send a book to its
 * author, change it on both sides, and check that the reviews going back and forth carry just the
 * changes of the side that made them.
 */
import { join } from 'node:path'
import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, test, vi } from 'vitest'
import {
  AUTHOR,
  type Computer,
  computerOf,
  DESIGNER,
  EDITOR,
  importedBook,
  LOW_WATER,
  MANAGER,
  stubbedHouse,
} from '../../../test/support/house'
import { renderWindow, settling } from '../../../test/support/renderWindow'
import { press, shows } from '../../../test/support/screenSteps'
import { historyOf, tempBook } from '../../../test/support/tempBook'
import { UNREACHABLE } from '../../shared/account/accountError'
import { notHeld, offBookSaid } from '../../shared/house/refusals'
import type { HousePart } from '../../shared/house/vocabulary'
import { cleanReview } from '../../shared/reviews/review'
import { detailsOf } from '../details/state'
import { decideAllInBook } from '../reviews/decideAll'
import { applyArrivedReview } from '../reviews/intake'
import { chooseRow } from '../root/navigation'
import { houseChangesAsReview } from './changesAsReview'

/**
 * These are paths inside the book's folder, as open, write and read take them. Reviews name the
 * same pages by title, 'One' and 'Two', so the two spellings are not interchangeable.
 */
const [ONE, TWO] = ['Chapters/One.md', 'Chapters/Two.md']
const NEWCOMER = 'nia@gull.example'

const button = (name: string) => screen.findByRole('button', { name })
/**
 * Refreshes at once and waits for it, so that a test does not depend on when the window would look
 * at the house by itself. The act wrapper lets React apply the resulting updates before the next
 * line reads the screen.
 */
const checkNow = ({ root }: Window) => act(() => root().refreshAll())

async function windowOn(computer: Computer) {
  // Object.assign changes computer.api itself and returns it, so the window gets the very object
  // that the tests hold. That is why a spy put on eli.api after rendering still catches the
  // window's calls. The emit line lets what the computer sends to its window arrive in this one.
  const window = await renderWindow({
    api: Object.assign(computer.api, { managesHouses: false }),
    emit: computer.host.window.send,
  })
  const { root } = window
  // Waits first for the book and then for its page, so that callers get a window they can type
  // into straight away.
  await act(() => root().bookSession.opening)
  await act(() => root().pageSession.shown)
  return {
    ...window,
    // Goes through root() at each call, since opening a page or another book can change what the
    // editor holds. A text read earlier would be out of date.
    text: () => root().editor.getText(),
    async open(file: string) {
      await act(() => root().selectPage(file))
      await act(() => root().pageSession.shown)
    },
  }
}

/**
 * Within this module the name hides the DOM's own Window type.
 */
type Window = Awaited<ReturnType<typeof windowOn>>

/** The editor's window on the book's first page, with these parts checked out. */
async function editorWith(parts: HousePart[], files = LOW_WATER) {
  const book = await importedBook(files)
  const eli = await computerOf(book.house, EDITOR)
  // The parts are taken before the window is rendered, so the window starts with them already
  // held. With an empty list the book is opened read-only, which the first test relies on.
  await eli.api.houseOpenBook(book.id, parts)
  const window = await windowOn(eli)
  // This text comes from the house's record of the book. Seeing it means that the window knows the
  // book's standing there before a test begins to act.
  await shows('No due date.')
  await window.open(ONE)
  // The window's members are spread out for direct use and also handed over whole, because
  // checkNow takes the window itself.
  return { ...book, ...window, window, eli }
}

describe('the bar', () => {
  test('leads from checking out over a saved version to checking in, and the page follows', async () => {
    const { root, type, savedText, maya, id } = await editorWith([])
    await shows('House book · Gull Books. Read-only: the Text and Details are free to check out.')
    expect(root().editor.isEditable).toBe(false)
    // A key pressed on a read-only page must not be lost in silence: it brings up the notice that
    // says why nothing was typed.
    await userEvent.keyboard('a')
    expect(root().notice).toBe(notHeld('text'))

    await press('Check Out')
    await shows(/Checked out to you: the Text and Details, since .+, as developmental editor\./)
    expect([root().editor.isEditable, root().notice]).toEqual([true, null])

    // The caret stays behind what was typed, so the later “Late. ” lands after “Early. ” and the
    // page reads “Early. Late. The tide…”.
    type('Early. ')
    act(() => detailsOf(root()).updateDetails({ subtitle: 'A Novel' }))
    await press('Save Version')
    // The imported book is version 1. Saving makes version 2 and keeps the check-out; checking in
    // below makes version 3 and ends it.
    await shows('Saved: Text version 2, Details version 2. Still checked out to you.')
    expect((await savedText())[ONE]).toContain('Early. The tide')
    // Read from the other computer, so this shows that the subtitle has reached the house and is
    // not just in this window.
    expect((await maya.api.houseOpen(id)).meta.subtitle).toBe('A Novel')

    type('Late. ')
    await press('Check In')
    await userEvent.type(screen.getByLabelText('What changed'), 'Two words{Enter}')
    await shows('Checked in: Text version 3, Details version 3. Read-only now; check it out again to carry on.')
    expect((await savedText())[ONE]).toContain('Early. Late. The tide')
    // The first entry is the newest version, the one that has just been checked in with this note.
    expect((await maya.api.houseVersions(id, 'text'))[0]?.note).toBe('Two words')
    expect(root().editor.isEditable).toBe(false)
  })

  test('says why a part that was locked meanwhile cannot be kept after a saved version', async () => {
    const { house, id } = await editorWith(['text'])
    // No checkNow follows, so the window first hears of the lock in answer to its own save. The
    // version is still taken, as Text version 2, but the Text cannot be kept after it.
    await house.as(MANAGER).lockPart(id, 'text', true)
    await press('Save Version')
    await shows('Saved: Text version 2. The Text is read-only for now: That part is locked: a project manager')
    await shows('the Details is free to check out. Read-only: the Text is locked by a project manager for now.')
  })

  test('a check-in that fails keeps its form, and can be sent again', async () => {
    const { backend, root, type, savedText } = await editorWith(['text'])
    type('Kept. ')
    await press('Check In')
    // Makes one call to this path fail. The next one goes through, so the same form can be sent a
    // second time.
    backend.failCall(1, 'before', ({ path }) => path.endsWith('house_check_in'))
    await userEvent.type(screen.getByLabelText('What changed'), 'A line')
    // An Escape pressed while an input method is composing belongs to the input method. If the
    // form took it for its own, it would close here and the Enter below would send nothing.
    fireEvent.keyDown(screen.getByLabelText('What changed'), { key: 'Escape', isComposing: true })
    await userEvent.keyboard('{Enter}')
    await shows(UNREACHABLE)
    // The note must outlive the failure, or the user would have to write it again for the second
    // try.
    expect(screen.getByLabelText('What changed')).toHaveValue('A line')
    await press('Check In')
    await shows('Checked in: Text version 2.')
    expect(root().notice).toBeNull()
    expect((await savedText())[ONE]).toContain('Kept.')
  })

  test('nothing is checked in while the typing cannot be saved', async () => {
    const { root, savedText } = await editorWith(['text'])
    // flush reports a failure in its result and does not throw, so the caller has to look at ok
    // before it uploads. Ignoring it would check in a version that lacks the latest typing.
    vi.spyOn(root().pageSession, 'flush').mockResolvedValueOnce({ ok: false, error: 'The disk is full.' })
    await press('Save Version')
    await shows('Your latest typing could not be saved, so nothing was checked in.')
    // Version 1 is the import. Asking for version 2 must fail, which proves that nothing was
    // uploaded.
    await expect(savedText(2)).rejects.toThrow()
  })

  test('words typed while a version uploads are saved, or when the part is lost go to History', async () => {
    const { backend, root, type, text, eli, house, id } = await editorWith(['text'])
    // Types at the one moment that matters: after the upload has reached the house and before it
    // is answered, so the words cannot be part of the version being saved. The save is started
    // before the answer is released but awaited after it, so the test does not hang if saving
    // waits for the upload. What meanwhile does happens while the answer is still held back.
    async function typeDuringUpload(words: string, meanwhile = async () => {}) {
      const held = backend.hold('house_check_in')
      await press('Save Version')
      await act(() => held.arrived)
      type(words)
      const saving = root().pageSession.flush()
      await meanwhile()
      held.letGo()
      await act(() => saving)
    }
    await typeDuringUpload('First. ')
    await shows('Still checked out to you.')
    expect(eli.read(ONE)).toContain('First.')

    // Here the manager takes the Text before the answer arrives. The words are in the editor but
    // can no longer go into the part, so they must be neither dropped nor written as if nothing
    // had happened.
    await typeDuringUpload('Second. ', async () => void (await house.as(MANAGER).checkOut(id, 'text')))
    await shows('The Text was checked out by someone else just after: it is read-only now.')
    expect(text()).toContain('Second.')
    await press('Keep Them in History')
    await waitFor(() => expect(root().saveState).toBe('saved'))
    // The page goes back to a saved state, and the newest History entry of that page holds the
    // words that had no other place to go.
    expect((await historyOf(eli.folder(), ONE))[0]).toContain('Second.')
  })

  test('returning without changes puts the house’s text back on every page', async () => {
    const { type, open, text, root } = await editorWith(['text'])
    type('Mistake. ')
    // One changed page is closed and one is open when the part is returned. Both have to go back,
    // and the closed one is checked by opening it again at the end.
    await open(TWO)
    type('Another. ')
    // The first press opens the question and the second, with “My” in its name, confirms it.
    await press('Return Without Changes')
    await press('Return Without My Changes')
    await shows('Returned: the Text is as Gull Books last had it, and free to check out.')
    expect(text()).toBe('It came back.')
    await open(ONE)
    expect([text(), root().saveState, root().notice]).toEqual(['The tide went out.', 'saved', null])
  })

  test('asks the holder, shows her answer, and follows her check-in', async () => {
    const { maya, id, window, text } = await editorWith([])
    // maya takes the Text while the window still shows it as free, so a check is needed before the
    // bar offers to ask for it.
    await maya.api.houseOpenBook(id, ['text'])
    await checkNow(window)
    await press('Request Access')
    await shows(/Read-only: maya has the Text checked out since .+\. You asked at /)
    expect(await button('Asked')).toBeDisabled()

    // maya finds the request in her own records: it is the first request on the first part she
    // holds, the one just made in the window.
    const [record] = (await maya.api.houseRecords(maya.host.book.current().house!.house!))!
    await maya.api.houseAnswerRequest(record!.mine.access[0]!.requests[0]!.id, 'message', 'By three')
    await checkNow(window)
    await shows('They replied: “By three”')
    await button('Ask Again')

    // Writing changes just maya's copy. Returning the book puts it into the house as Text version
    // 2, which the read-only window then takes over by itself, since it has no changes of its own
    // to protect.
    await maya.write(ONE, 'The tide ran out.')
    await maya.api.houseReturnBook(id, true, '', false)
    await checkNow(window)
    await shows('Brought up to date: Text version 2.')
    await waitFor(() => expect(text()).toBe('The tide ran out.'))
  })

  test('answers a request: a message needs words, a denial does not', async () => {
    const { maya, id, window } = await editorWith(['text'])
    await maya.api.houseRequestAccess(id, 'text')
    await checkNow(window)
    await shows('maya asks you to check in the Text.')
    await press('Send Message')
    // Two spaces do not count as words. The Enter must not send them, and the form stays open with
    // its button disabled.
    await userEvent.type(screen.getByLabelText('Message'), '  {Enter}')
    expect(await button('Send')).toBeDisabled()
    await press('Cancel')
    await press('Deny Request')
    // The bar's button and the form's button can share this name, so the search is limited to the
    // form to hit the one that confirms.
    await userEvent.click(within(screen.getByRole('form')).getByRole('button', { name: 'Deny Request' }))
    await shows('Denied: maya is told. The Text stays checked out to you.')
    await button('Check In')
  })

  test('leaves a copy alone whose part was taken back, also once it is set aside', async () => {
    const { maya, eli, id, window, type, text, root } = await editorWith(['text'])
    // Puts “Still checked out to you.” on the screen on purpose, so that the test can later see it
    // disappear once it is no longer true.
    await press('Save Version')
    await shows('Still checked out to you.')
    type('An afternoon. ')
    // The Text leaves eli, and maya checks in a newer version of the same page. If the window
    // brought its copy up to date as it does for a plain reader, “An afternoon.” would be
    // overwritten.
    await maya.api.houseTakeBack(id, 'text')
    await maya.api.houseOpenBook(id, ['text'])
    await maya.write(ONE, 'Maya’s text.')
    await maya.api.houseReturnBook(id, true, '', false)
    await checkNow(window)
    await shows('the Text and Details are free to check out.')
    await waitFor(() => expect(document.body).not.toHaveTextContent('Still checked out to you.'))
    await shows('A project manager took the text of this book back. Nothing you did is lost:')
    expect(text()).toContain('An afternoon.')

    const copy = eli.folder()
    // A new check-out needs the house's present text. The old copy is therefore moved aside with
    // its words, and a fresh one takes its place.
    await press('Check Out')
    await shows('so the copy was kept aside, untouched')
    await waitFor(() => expect(text()).toBe('Maya’s text.'))

    // The notice gives the name of the set-aside folder in curly quotes. It lies next to the copy,
    // hence the step up from the copy's path.
    const aside = join(copy, '..', /“(.+)”/.exec(root().notice!)![1]!)
    eli.shell.openAnswers.push([aside])
    await settling(() => root().openFolder())
    await waitFor(() => expect(root().project?.folder).toBe(aside))
    // Even after a check with the house, the set-aside copy stays the open project and keeps its
    // own words. It must be neither updated nor swapped for the current copy.
    await checkNow(window)
    await shows('No due date.')
    await window.open(ONE)
    expect([root().project?.folder, text()]).toEqual([aside, 'An afternoon. The tide went out.'])
  })

  test('does not say that a part is still checked out that was taken back while it was being saved', async () => {
    const { maya, eli, id } = await editorWith(['text'])
    // Taken out before the spies go on, so that the replacements below can still call through to
    // them.
    const { houseRecords, houseAiOf } = eli.api
    const tellsTakenBack = () => shows('A project manager took the text of this book back.')
    // Fixes the order of events. The records are not answered until the good news is on the
    // screen, and the part is taken back just before they are, so the window learns of the loss
    // after it has said the opposite.
    vi.spyOn(eli.api, 'houseRecords').mockImplementationOnce(async (house) => {
      await shows('Still checked out to you.')
      await maya.api.houseTakeBack(id, 'text')
      return houseRecords(house)
    })
    // This answer is held until the loss has been told. A late step of the same refresh must not
    // bring the outdated sentence back.
    vi.spyOn(eli.api, 'houseAiOf').mockImplementationOnce(async (book) => {
      await tellsTakenBack()
      return houseAiOf(book)
    })
    await press('Save Version')
    await tellsTakenBack()
    expect(document.body).not.toHaveTextContent('Still checked out to you.')
  })

  // Losing one part must not block the others: the Details still go to the house as version 2
  // although the Text is gone.
  test('a part that was taken back keeps no other from the house, and each is told', async () => {
    const { maya, id, root, window } = await editorWith(['text', 'details'])
    act(() => detailsOf(root()).updateDetails({ subtitle: 'A Novel' }))
    await maya.api.houseTakeBack(id, 'text')
    await checkNow(window)
    await shows('A project manager took the text of this book back.')
    await press('Save Version')
    await shows('Saved: Details version 2.')
    expect((await maya.api.houseOpen(id)).meta.subtitle).toBe('A Novel')

    // Clears the old notice so that the next one is certain to be new. It has to name both lost
    // parts, not just the latest.
    act(() => root().dropNotice())
    await maya.api.houseTakeBack(id, 'details')
    await checkNow(window)
    await shows('A project manager took the text and details of this book back.')
  })

  test('tells that a part was checked in from another computer, where it can still be written on', async () => {
    const { house, id, root, window, type } = await editorWith(['text'])
    // A second computer of the same person. The check-out ends there, by his own hand, so the
    // window must not speak of a project manager.
    const other = await computerOf(house, EDITOR)
    await other.api.houseOpen(id)
    await other.api.houseReturnBook(id, true, '', false)
    await checkNow(window)
    await shows('Your check-out of the text has ended, so what you write there now cannot be checked in.')
    // The page still takes typing although the check-out has ended, which is why the warning above
    // says that the words cannot be checked in.
    type('An afternoon. ')

    await press('Check Out')
    await shows('so the copy was kept aside, untouched')
    // The fresh copy holds the Text again, so another check must not repeat the warning that
    // belonged to the old one.
    await checkNow(window)
    expect(root().notice).not.toMatch(/has ended, so what/)
  })

  test('somebody who was taken off the book is told that the copy stays, and not that it waits in the Library', async () => {
    const { house, maya, eli, id, window, type } = await editorWith(['text'])
    await button('Check Out the Details')
    await shows('The Details is free to check out.')
    type('An afternoon. ')
    await maya.api.houseUnassign(id, house.idOf(EDITOR), 'developmental_editor')
    await checkNow(window)
    await shows('House book · Gull Books. You are not on this book.')
    await shows(offBookSaid('text'))
    // A check-in tried past the buttons is refused with the same sentence that the window shows,
    // so both ways tell the user the same thing.
    await expect(eli.open().houseCheckIn('text', '')).rejects.toThrow(offBookSaid('text'))
  })

  // Each row gives the sentence, the parts to check out first and the act that brings the sentence
  // up. One is caused by the house and one by a key press on a read-only page.
  test.each<[string, HousePart[], (book: Awaited<ReturnType<typeof editorWith>>) => Promise<unknown>]>([
    [
      'A project manager took the text of this book back.',
      ['text'],
      async ({ maya, id, window }) => {
        await maya.api.houseTakeBack(id, 'text')
        await checkNow(window)
      },
    ],
    [notHeld('text'), [], () => userEvent.keyboard('a')],
  ])('says “%s” only while its book is open', async (says, parts, cause) => {
    const book = await editorWith(parts)
    const { eli, root } = book
    await cause(book)
    await shows(says)
    // The next folder that the open dialog will answer with. It has to be queued before openFolder
    // asks.
    eli.shell.openAnswers.push([(await tempBook({ 'Chapters/A.md': 'Another book.' })).root])
    await settling(() => root().openFolder())
    await shows('Another book.')
    // A notice about the first book would be false beside the second, so changing books has to
    // clear it.
    expect(root().notice).toBeNull()
  })

  test('follows the AI permission, and tells what the AI app changed', async () => {
    const { maya, eli, id, window } = await editorWith(['details'])
    await shows('AI: waits for the author’s OK')
    await maya.api.houseAiAuthorOk(id, true)
    await checkNow(window)
    await shows('AI: your AI app may work on this book.')

    const permission = (await eli.api.houseAiOf(id))!
    const myRequest = { at: 1, answer: 'declined' as const, answeredAt: 2 }
    // Replaces the answer for good and not once, because more than one refresh may ask for it. A
    // declined request is what turns the button into “Ask Again for AI Help”.
    vi.spyOn(eli.api, 'houseAiOf').mockResolvedValue({ ...permission, allowed: false, myRequest })
    const request = vi.spyOn(eli.api, 'houseAiRequest').mockResolvedValue(permission)
    await checkNow(window)
    await press('Ask Again for AI Help')
    await shows('Asked to use your AI on this book.')
    expect(request).toHaveBeenCalledWith(id)

    const project = eli.host.book.current()
    // The event brings the whole project as it now stands, not just the difference. The window has
    // to take it over, so the new subtitle appears without the book being opened again.
    const arrived = { bookId: id, project: { ...project, meta: { ...project.meta, subtitle: 'New' } }, said: 'Done.' }
    await settling(() => eli.window.send('house-ai-arrived', arrived))
    await shows('Done. Saving a version or checking in sends it to the house, marked “with AI”.')
    expect(window.root().project?.meta.subtitle).toBe('New')
  })
})

test('the Dashboard tells of a book that one is put on, and Book Details know the house’s authors', async () => {
  const { house } = await importedBook()
  const eli = await computerOf(house, EDITOR)
  // Set before the window is rendered, because the window opens the last folder as it starts. Here
  // that is an ordinary book, so what is known of the house does not come from an open house copy.
  await eli.host.settings.update({ lastFolder: (await tempBook(LOW_WATER)).root })
  const { root } = await windowOn(eli)
  await settling(() => root().goToArea('details'))
  // The author's name is offered as a suggestion for the field although the open book is not the
  // house's.
  await waitFor(() => expect(document.querySelector('datalist > [value="Ada Marsh"]')).toBeInTheDocument())

  await settling(() => chooseRow(root(), 'dashboard', 'notices'))
  await shows('Gull Books put you on “Low Water”: Developmental editor, Text, Details.')
  await press('Go to Gull Books')
  await waitFor(() => expect([root().area, root().rowsByArea.managed]).toEqual(['managed', 'library']))
})

test('the Bookshelf leads back to the open copy, which stands on no shelf', async () => {
  const { root } = await editorWith([])
  await press('Bookshelf', 'tab')
  await waitFor(() => expect(root().area).toBe('bookshelf'))
  await press('Low Water')
  // The area is null when the book itself is on screen. Pressing its title leads back to the open
  // copy and does not open anything from a shelf.
  await waitFor(() => expect(root().area).toBeNull())
})

describe('a part that is not held', () => {
  test('leaves the private pages free', async () => {
    const { maya } = await importedBook({ ...LOW_WATER, 'Chapters/_ideas.md': 'Mine.' })
    const { root, open, type } = await windowOn(maya)
    await open('Chapters/_ideas.md')
    expect(root().editor.isEditable).toBe(true)
    type('All ')
    // Leaving the page writes it out, so the file can be read next. The same move shows the
    // contrast: the private page took the typing, while the chapter is read-only.
    await open(ONE)
    expect([maya.read('Chapters/_ideas.md').trim(), root().editor.isEditable]).toEqual(['All Mine.', false])
  })

  test('is said on its screen, and a change that slips through does not hold the book', async () => {
    const { root } = await editorWith(['text'])
    await settling(() => root().goToArea('details'))
    await shows(notHeld('details'))
    expect(screen.getByLabelText('Book title')).toHaveAttribute('readonly')
    // HTML has no read-only state for a select, so unlike the title this field can still be
    // changed by the user. The change has to be turned down afterwards, with the notice, and the
    // field goes back to empty.
    await userEvent.selectOptions(
      screen.getByLabelText('Type of book'),
      screen.getAllByRole('option', { name: /fiction/i })[0]!,
    )
    await waitFor(() => expect(root().notice).toBe(notHeld('details')))
    expect(screen.getByLabelText('Type of book')).toHaveValue('')
    // Leaving must finish. Were the refused change still waiting to be saved, it would keep the
    // user in the book.
    await act(() => root().leaveBook(async () => {}))

    await settling(() => root().goToArea('cover'))
    await shows(notHeld('cover'))
    await press(/Theme 1/)
    // Choosing a theme without holding the cover says why and opens no dialog.
    expect([root().notice, screen.queryByRole('dialog')]).toEqual([notHeld('cover'), null])
  })

  test('keeps suggested changes to be decided until the Text is checked out', async () => {
    const { house, maya, id } = await importedBook()
    const edits = [
      { page: 'One', find: 'went out', replace: 'ebbed', reason: '' },
      { page: 'Two', find: 'came back', replace: 'rose', reason: '' },
    ]
    const review = cleanReview({ format: 1, editor: 'Ada', edits })
    const sent = { bookId: id, fromRole: 'author', basedOn: 1, sendId: null, review } as const
    const suggestion = await house.as(AUTHOR).suggest({ ...sent, letter: '', details: null })
    const window = await windowOn(maya)
    const { root, text } = window
    await window.open(ONE)
    // The call goes through the window's own book session, so that the window takes over the copy
    // that the check-out returns. Calling maya.api alone would change the copy behind its back.
    const checkOut = () => act(() => root().bookSession.open(() => maya.api.houseCheckOut(id, 'text')))
    await checkOut()
    // The suggestion is taken in while the Text is held, and the Text is then checked in with
    // nothing decided. That leaves open changes on a page that has become read-only.
    await act(async () => applyArrivedReview(root(), await root().bookSession.api.houseOpenSuggestion(suggestion)))
    await checkNow(window)
    await press('Check In')
    // Enter on the empty field is enough: the note on a version may be left out.
    await userEvent.type(screen.getByLabelText('What changed'), '{Enter}')
    await shows('Checked in: Text version 2.')
    const onPage = ['Accept', 'Accept All on Page', 'Reject All on Page']
    // All five ways to decide would write into the Text, so all five have to be refused while it
    // is not held.
    for (const label of [...onPage, 'Accept All in Book', 'Reject All in Book']) {
      // Without this, the notice left by the previous button would satisfy the check for the next
      // one. The label stands in the comparison so that a failure names its button.
      act(() => root().dropNotice())
      await press(label)
      await waitFor(() => expect([label, root().notice]).toEqual([label, notHeld('text')]))
    }
    expect([text(), root().saveState]).toEqual(['The tide went out.', 'saved'])

    await checkOut()
    await press('Accept All in Book')
    // Page Two was never opened here, so its change is looked for in the file. Accepting for the
    // book has to reach closed pages as well.
    await waitFor(() => expect([text(), maya.read(TWO)]).toEqual(['The tide ebbed.', 'It rose.\n']))
  })

  test('keeps a suggestion’s remarks on its card until the Text is checked out', async () => {
    const { house, maya, id } = await importedBook()
    // find and replace are the same and comment is true, so the edit leaves the words alone and
    // just pins its reason to them.
    const remark = (page: string, find: string, reason: string) => ({
      page,
      find,
      replace: find,
      reason,
      comment: true,
    })
    const edits = [remark('One', 'The tide', 'Which tide?'), remark('Two', 'came back', 'When?')]
    const review = cleanReview({ format: 1, editor: 'Dan', edits })
    const sent = { bookId: id, fromRole: 'graphic_designer', basedOn: 1, sendId: null, review } as const
    const suggestion = await house.as(DESIGNER).suggest({ ...sent, letter: '', details: null })
    // Opens all three sidebars and has to come before rendering, so that the card with the remarks
    // is there to be read.
    localStorage.setItem('sidebar.collapsed', '{"book":false,"working":false,"editor":false}')
    const { root } = await windowOn(maya)
    await act(async () => applyArrivedReview(root(), await root().bookSession.api.houseOpenSuggestion(suggestion)))
    await shows('One: Which tide?')
    // The remark stands on the card but not in the page, because writing it there as a Note would
    // already change the Text.
    expect([root().saveState, root().editor.getHTML().includes('Which tide?')]).toEqual(['saved', false])

    await act(() => root().bookSession.open(() => maya.api.houseCheckOut(id, 'text')))
    // Taking the Text starts the work of placing the remarks. The flush is inside the loop because
    // the open page reaches its file by saving, and a try before that would keep reading the old
    // file.
    await waitFor(async () => {
      await root().pageSession.flush()
      expect([maya.read(ONE), maya.read(TWO)]).toEqual([
        expect.stringContaining('Which tide?'),
        expect.stringContaining('When?'),
      ])
    })
    expect(document.body).not.toHaveTextContent('Its remarks become Notes')
  })
})

test('the house’s changes since its last send make a review', async () => {
  const { maya, id } = await importedBook()
  // Null and an empty review mean different things: null when nothing has been sent yet, so there
  // is nothing to compare with, and an empty review when the last send still matches.
  expect(await houseChangesAsReview(maya.api, id, 'Gull Books')).toBeNull()
  await maya.api.houseSend(id, 'built_in', null, '')
  expect(await houseChangesAsReview(maya.api, id, 'Gull Books')).toMatchObject({ format: 1, edits: [], pages: [] })

  await maya.api.houseCheckOut(id, 'text')
  await maya.write(ONE, 'The tide ran out.')
  await maya.write('Chapters/Three.md', 'Slack water.')
  await maya.api.houseReturnBook(id, true, '', false)
  // A changed page comes as an edit, while a page added since the send comes whole under pages.
  // “Three” therefore must not turn up among the edits.
  expect(await houseChangesAsReview(maya.api, id, 'Gull Books')).toMatchObject({
    format: 2,
    editor: 'Gull Books',
    edits: [{ id: '', page: 'One', replace: expect.stringContaining('ran') }],
    pages: [{ name: 'Three' }],
  })
})

test('what the house has rejected of the author’s changes is not offered to her as its own', async () => {
  const { house, maya, id } = await importedBook()
  await maya.api.houseSend(id, 'built_in', null, '')
  const ada = await computerOf(house, AUTHOR)
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  const added = { page: 'One', find: 'The tide went out.', replace: 'The tide went out. Nell waited.', reason: '' }
  await ada.open().houseReturn(cleanReview({ format: 1, edits: [added] }))

  await maya.api.houseCheckOut(id, 'text')
  // maya opens the suggestion but checks in without taking “Nell waited.”, which amounts to
  // rejecting it.
  await maya.open().houseOpenSuggestion(house.state.suggestions[0]!.id)
  await maya.write(TWO, 'It came back at noon.')
  await maya.api.houseReturnBook(id, true, '', false)
  // toMatchObject compares the length of arrays, so this one edit must be all there is. An edit on
  // One that cuts “Nell waited.” would offer the author's own rejected words back to her as a
  // change by the house.
  const edits = [{ page: 'Two', find: 'It came back.', replace: 'It came back at noon.' }]
  expect(await houseChangesAsReview(maya.api, id, 'Gull Books')).toMatchObject({ edits })
})

async function returnedTo({ state }: Awaited<ReturnType<typeof importedBook>>['house']) {
  await press('Return to Gull Books…')
  const dialog = await screen.findByRole('dialog')
  // The button in the dialog has the same name as the one in the window but without the ellipsis,
  // and it is the one that sends.
  await userEvent.click(await within(dialog).findByRole('button', { name: 'Return to Gull Books' }))
  // Waits for exactly one suggestion, so this helper works once on a house that has none yet. A
  // second return on the same house would never satisfy it.
  await waitFor(() => expect(state.suggestions).toHaveLength(1))
  return cleanReview(state.suggestions[0]!.review)
}

/** The house puts this on the book's first page, and sends its author what it has changed. */
async function suggests({ api, write }: Computer, id: string, text: string) {
  await api.houseCheckOut(id, 'text')
  await write(ONE, text)
  await api.houseReturnBook(id, true, '', false)
  // The argument is worked out before houseSend runs, so the review compares the house's text with
  // the previous send and not with this one. It needs such a send: without one it would be null,
  // which is why callers first make a 'built_in' send.
  await api.houseSend(id, 'suggestions', await houseChangesAsReview(api, id, 'Gull Books'), '')
}

test('an author returns her own words, and nothing of the changes that she has not decided yet', async () => {
  const { house, maya, id } = await importedBook()
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  await maya.api.houseCheckOut(id, 'text')
  await maya.write(ONE, 'The tide went far out.')
  await maya.write(TWO, 'It came slowly back.')
  await maya.api.houseReturnBook(id, true, '', false)
  await maya.api.houseSend(id, 'suggestions', await houseChangesAsReview(maya.api, id, 'Gull Books'), '')
  await ada.api.houseOpenSend(house.state.sends[1]!.id, id)

  const { root, type, open } = await windowOn(ada)
  await open(ONE)
  const page = () => root().editor.view.dom
  await waitFor(() => expect(page()).toHaveTextContent('far'))
  type('Hers. ')
  // What she types is marked as her insertion. The house's undecided change to the same sentence
  // must not appear beside it as words that she has cut.
  await waitFor(() => expect(page().querySelector('.chg-ins')).toHaveTextContent('Hers.'))
  expect(page().querySelector('.chg-del')).toBeNull()

  const { edits, pages } = await returnedTo(house)
  // The words to find already contain the house's “far”, so just “Hers. ” counts as her change.
  // Nothing is reported for page Two, where she has done nothing.
  expect([edits.map(({ find, replace }) => [find, replace]), pages]).toEqual([
    [['The tide went far out.', 'Hers. The tide went far out.']],
    undefined,
  ])
})

const SCENES = 'Ann ran home.\n\nBea sat.\n\nCat slept.\n\nDee ate.'
/**
 * A backslash at the end of a line is a Markdown hard break, so these three lines are one
 * paragraph. Putting a blank line in place of one of them parts the stanza.
 */
const VERSE = 'Far from home,\\\nall is rain,\\\nall is snow.'
const TABLE = '| Cup | At home |\n| --- | --- |\n| one | 125 g |'
const [TWO_CUPS, EMPTY] = ['| two | 250 g |', '| two |  |']
const WITH_BREAK = SCENES.replace('Dee', '---\n\n*Dee*')
// Each row names the change and gives the house's new page. was is the page as first sent, hers is
// what the author has before the second send, and isTwoRemoved has the house delete page Two as
// well.
test.each<[string, string, { was?: string; hers?: string; isTwoRemoved?: true }?]>([
  ['a footnote', SCENES.replace('home', 'home[^1]').concat('\n\n[^1]: It was cold.')],
  ['a line of verse', 'Home,\\\nsweet\\\nhome.', { was: 'Home,\\\nhome.' }],
  ['a stanza, which it has parted', 'Far from home,\\\nall is rain,\n\nall is snow.', { was: VERSE }],
  ['a cell of a table', TABLE.replace('125', '130'), { was: TABLE }],
  ['an empty cell of a table', `${TABLE}\n${TWO_CUPS}`, { was: `${TABLE}\n${EMPTY}` }],
  [
    'two rows of a table, which have changed places',
    TABLE.replace('| one', `${TWO_CUPS}\n| one`),
    { was: `${TABLE}\n${TWO_CUPS}` },
  ],
  [
    'a new column of a table',
    '| Cup | At home | Abroad |\n| --- | --- | --- |\n| one | 125 g | 4 oz |',
    { was: TABLE },
  ],
  ['a scene break and italics', WITH_BREAK],
  ['what she has made by hand too', WITH_BREAK, { hers: WITH_BREAK }],
  ['a Note', SCENES.replace('Cat', '<!-- NOTE (Eli, editor): *Who?* -->\n\nCat')],
  ['a paragraph that begins like a list', SCENES.replace('Cat', '1\\. May came.\n\nCat')],
  ['a heading', `# Night\n\n${SCENES}`, { was: `# Dusk\n\n${SCENES}` }],
  ['a page', SCENES, { isTwoRemoved: true }],
  ['a page, and put its words on another', `${SCENES}\n\nIt came back.`, { isTwoRemoved: true }],
])('an author who has accepted all returns nothing of what the house has done with %s', async (_, now, more = {}) => {
  // A default may use a name bound before it, so hers falls back to the row's own was. A row that
  // gives no third value starts everybody from SCENES.
  const { was = SCENES, hers = was, isTwoRemoved } = more
  const { house, maya, id } = await importedBook({ ...LOW_WATER, [ONE]: `${was}\n` })
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  await ada.write(ONE, `${hers}\n`)
  await maya.api.houseCheckOut(id, 'text')
  // Changes the wording too, whatever the row is about: “Ann ran home.” becomes “Ann ran straight
  // home.”. Each page thus has a plain change of words beside the special one.
  await maya.write(ONE, `${now.replace('home', 'straight home')}\n`)
  if (isTwoRemoved) {
    // Answers the question that deleteChapter is going to ask, so it must be queued first.
    maya.shell.boxAnswers.push('Move to Trash')
    await maya.open().deleteChapter(TWO)
  }
  await maya.api.houseReturnBook(id, true, '', false)
  await maya.api.houseSend(id, 'suggestions', await houseChangesAsReview(maya.api, id, 'Gull Books'), '')
  const { review } = await ada.api.houseOpenSend(house.state.sends[1]!.id, id)
  // byHand lists what she would have to do herself. Apart from sentences that name the house it
  // must be empty, since the changes in these rows can all be accepted in the app.
  expect(review?.byHand.filter((sentence) => !sentence.includes('Gull Books'))).toEqual([])

  const { root, type, open } = await windowOn(ada)
  await open(ONE)
  await press('Accept All on Page')
  // The first press settles the open page and this settles the rest of the book, such as the
  // removal of page Two.
  await act(() => decideAllInBook(root(), 'accepted'))
  type('Hers. ')
  const { edits, notPlaceable, pages } = await returnedTo(house)
  // Taking find out of replace leaves what she has added: “Hers. Ann…” without “Ann…” gives “Hers.
  // ”. A change by the house that had slipped into her return would show up as a second entry.
  const added = edits.map(({ find, replace }) => replace.replace(find, ''))
  expect([added, notPlaceable, pages]).toEqual([['Hers. '], [], undefined])
})

const CORRECTED = { find: '250 g', replace: '260 g' }
test.each([
  ['a row that it has added', TABLE],
  ['a cell that it has filled', `${TABLE}\n${EMPTY}`],
  ['a table that it has inserted', 'Ann ran home.'],
])('the house’s correction in %s is offered to an author who has made that by hand, and else told', async (_, was) => {
  // Gives the same end in all rows: the table with a filled row for two cups. For the plain
  // sentence the table is put below it; otherwise the table, with or without the empty cell, is
  // replaced by the full one.
  const now = `${was.includes('Cup') ? TABLE : `${was}\n\n${TABLE}`}\n${TWO_CUPS}`
  // Each turn builds a house of its own, because the sends are counted from zero and the author's
  // copy differs.
  for (const isMade of [true, false]) {
    const { house, maya, id } = await importedBook({ ...LOW_WATER, [ONE]: was })
    const ada = await computerOf(house, AUTHOR)
    await maya.api.houseSend(id, 'built_in', null, '')
    await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
    await suggests(maya, id, now)
    await ada.api.houseOpenSend(house.state.sends[1]!.id, id)
    // Repeats the house's change in her own file without accepting anything. In the other turn her
    // copy lacks the row, so a correction to it has nothing to apply to.
    if (isMade) await ada.write(ONE, now)
    await suggests(maya, id, now.replace('250', '260'))
    const { review } = await ada.api.houseOpenSend(house.state.sends[2]!.id, id)
    // With the row in place, 250 g to 260 g is an ordinary edit. Without it the edit is marked
    // gone and also listed under lost, so that she is told and the correction does not just
    // vanish.
    expect(review?.edits).toMatchObject([isMade ? CORRECTED : { ...CORRECTED, outcome: 'gone' }])
    expect(review?.lost).toHaveLength(isMade ? 0 : 1)
  }
})

test('the rows of a table that the house has put elsewhere stay where the author has them, when it cuts another', async () => {
  const [first, third] = [`${TABLE}\n${TWO_CUPS}`, '\n| three | 375 g |']
  // Puts the row for two cups above the row for one, giving two, one, three once the third row is
  // added.
  const swapped = TABLE.replace('| one', `${TWO_CUPS}\n| one`)
  const { house, maya, id } = await importedBook({ ...LOW_WATER, [ONE]: first + third })
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  await suggests(maya, id, swapped + third)
  await ada.api.houseOpenSend(house.state.sends[1]!.id, id)
  await suggests(maya, id, swapped)
  const { review } = await ada.api.houseOpenSend(house.state.sends[2]!.id, id)
  // Just the cut of the third row is offered. Her base below has to keep one before two, or her
  // unchanged order would count as a change of hers and her next return would swap the house's
  // rows back.
  expect(review?.edits).toMatchObject([{ find: 'three\n\n375 g', replace: '' }])
  // What she returns is compared with this.
  expect((await ada.api.handoffBase())[ONE]?.trim()).toBe(first)
})

test('words of a page that the house had removed leave it when they come on another with a later send', async () => {
  const { house, maya, id } = await importedBook()
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  // The deletion is not checked in here. The first suggests call does that, together with page
  // One, whose text it leaves as it was.
  await maya.api.houseCheckOut(id, 'text')
  maya.shell.boxAnswers.push('Move to Trash')
  await maya.open().deleteChapter(TWO)
  await suggests(maya, id, 'The tide went out.')
  await ada.api.houseOpenSend(house.state.sends[1]!.id, id)
  await suggests(maya, id, 'The tide went out.\n\nIt came back.')
  const { review } = await ada.api.houseOpenSend(house.state.sends[2]!.id, id)
  // The words now come to her on page One. The second edit takes them off page Two, which she may
  // still have; otherwise the sentence would stand in her book twice.
  expect(review?.edits).toMatchObject([{ page: 'One' }, { page: 'Two', find: 'It came back.', replace: '' }])
})

const [RAN, SAT, SLEPT] = ['Ann ran home over the hill.', 'Bea sat by the fire.', 'Cat slept on the stairs.']
/**
 * The same three paragraphs, with the last two exchanged. A move changes no word, so it can easily
 * be mistaken for text cut in one place and added in another.
 */
const [IN_ORDER, MOVED] = [[RAN, SAT, SLEPT].join('\n\n'), [RAN, SLEPT, SAT].join('\n\n')]
test.each([
  ['once she has accepted it', true],
  ['while it waits', false],
])(
  'what the house has moved on a chapter that its author has renamed is not undone by her return %s',
  async (_, isAccepted) => {
    const { house, maya, id } = await importedBook({ ...LOW_WATER, [ONE]: IN_ORDER })
    const ada = await computerOf(house, AUTHOR)
    await maya.api.houseSend(id, 'built_in', null, '')
    await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
    // She renames the chapter before the house's move arrives, so the move is sent for One and has
    // to find its page under Night in her copy.
    await ada.open().renameChapter(ONE, 'Night')
    await suggests(maya, id, MOVED)
    await ada.api.houseOpenSend(house.state.sends[1]!.id, id)

    const { open, text } = await windowOn(ada)
    await open('Chapters/Night.md')
    if (isAccepted) {
      await press('Accept All on Page')
      await waitFor(() => expect(text()).toBe(MOVED))
    }
    const { edits, notPlaceable, renamed } = await returnedTo(house)
    // In both cases her return holds the new name and nothing else. An accepted move is no change
    // of hers, and a move still waiting must not look as if she had put the paragraphs back.
    expect([edits, notPlaceable, renamed]).toEqual([[], [], [{ file: ONE, from: 'One', to: 'Night' }]])
  },
)

test('what an author has moved on a chapter that the house has renamed is offered there, and not undone by its next send', async () => {
  const { house, maya, id } = await importedBook({ ...LOW_WATER, [ONE]: IN_ORDER })
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  // A move written as two edits: the first puts the third paragraph behind the first one, and the
  // second takes it from its old place at the end.
  const edits = [
    { page: 'One', find: RAN, replace: `${RAN}\n\n${SLEPT}` },
    { page: 'One', find: `${SAT}\n\n${SLEPT}`, replace: SAT },
  ]
  await ada.open().houseReturn(cleanReview({ format: 2, edits }))
  await maya.api.houseCheckOut(id, 'text')
  await maya.open().renameChapter(ONE, 'Night')
  const review = await maya.open().houseOpenSuggestion(house.state.suggestions[0]!.id)
  // The edits were made for One, but each now also carries the renamed file, so they can be placed
  // on the page that the house has.
  expect(review.edits).toMatchObject(edits.map((edit) => ({ ...edit, file: 'Chapters/Night.md' })))
  await maya.api.houseReturnBook(id, true, '', false)
  const renamed = [{ file: ONE, from: 'One', to: 'Night' }]
  // The house has checked in without taking her move. Its next review has to report the new name
  // alone: an edit here would tell her to undo what she suggested.
  expect(await houseChangesAsReview(maya.api, id, 'Gull Books')).toMatchObject({ edits: [], renamed })
})

test('words that the house has taken from the author and corrected are changed where she has them', async () => {
  const { house, maya, id } = await importedBook()
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  const returned = 'The tide went out.\n\nNobody came to the pier.'
  const edits = [{ page: 'One', find: 'The tide went out.', replace: returned, reason: '' }]
  await ada.open().houseReturn(cleanReview({ format: 1, edits }))
  await ada.write(ONE, `${returned} I slept.`)
  await suggests(maya, id, 'The tide went out.\n\nNo one came to the pier. It rained.')
  await ada.api.houseOpenSend(house.state.sends[1]!.id, id)

  const { open, text } = await windowOn(ada)
  await open(ONE)
  await press('Accept All on Page')
  await waitFor(() => expect(text()).toBe('The tide went out.\n\nNo one came to the pier. I slept. It rained.'))
})

test('an author is told of italics that the house has set where she has returned a correction', async () => {
  const { house, maya, id } = await importedBook()
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  const edits = [{ page: 'One', find: 'The tide went out.', replace: 'The tide ran out.', reason: '' }]
  await ada.open().houseReturn(cleanReview({ format: 1, edits }))
  await ada.write(ONE, 'The tide ran out.')
  await suggests(maya, id, 'The *tide* ran out.')
  const { review } = await ada.api.houseOpenSend(house.state.sends[1]!.id, id)
  // Both sides have the same words by now and differ just in the asterisks around “tide”. She is
  // told of that in a sentence of its own, so that it does not pass unnoticed.
  expect(review?.byHand).toEqual([expect.stringContaining('On “One”, only the formatting was changed')])
})

test('an author is told what the house takes now, and what did go', async () => {
  const { house, maya, id } = await importedBook()
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  // Two changes of different kinds: “went” has become “ran”, and there is one Note. When just
  // Notes are taken, the one goes and the other stays, and the dialog and the final message have
  // to count them apart.
  await ada.write(ONE, 'The tide ran out.\n\n<!-- NOTE (Ada): Or ebbed? -->')
  // The rule changes after her copy was opened, so the dialog has to go by what the house says now
  // and not by what came with the send.
  await maya.api.houseSetAuthorMode(id, 'notes')
  await windowOn(ada)
  await press('Return to Gull Books…')
  const dialog = await screen.findByRole('dialog')
  await waitFor(() => expect(dialog).toHaveTextContent('1 remark on 1 page. On this book your Notes go'))
  await userEvent.click(await within(dialog).findByRole('button', { name: 'Return to Gull Books' }))
  await shows('Your Notes are with Gull Books, as suggestions for the project manager. 1 change to the words stayed')
})

test('an author reads of herself as the author, wherever her copy speaks of her', async () => {
  const { house, maya, id } = await importedBook()
  const ada = await computerOf(house, AUTHOR)
  await maya.api.houseSend(id, 'built_in', null, '')
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  const window = await windowOn(ada)
  // Phrases that would speak to her as if the author or the editor were somebody else. The pattern
  // needs from, by or to before “author”, so “Ask the author what they had in mind.” further down
  // does not match it.
  const speaksOfOthers = /(from|by|to) (the|its|an) author|your editor\b|editor’s note|you are the editor|sent to me/i

  await window.open(ONE)
  window.type('Hers. ')
  await press('Put Back as It Arrived')
  await shows('The page reads as it arrived from the house.')
  expect(document.body).not.toHaveTextContent(speaksOfOthers)
  await window.menu('insert-note')
  // A Note that she inserts must carry her own role, or it would be shown as an editor's.
  expect(window.root().editor.view.dom.querySelector('[data-note]')).toHaveAttribute('data-role', 'author')

  // Changes nothing but formatting, and on a page that is not open, to bring up the dialog's text
  // for such a case.
  await ada.write(TWO, 'It came *back*.')
  await press('Return to Gull Books…')
  const dialog = await screen.findByRole('dialog')
  await waitFor(() => expect(dialog).toHaveTextContent('Ask the author what they had in mind.'))
  expect(dialog).not.toHaveTextContent(speaksOfOthers)
})

test('the author’s copy is closed once the house has handed the book back, and nobody says that it manages it', async () => {
  const { house, maya, id } = await importedBook()
  await maya.api.houseSend(id, 'built_in', null, '')
  const ada = await computerOf(house, AUTHOR)
  await ada.api.houseAccess()
  await ada.api.houseOpenSend(house.state.sends[0]!.id, id)
  const window = await windowOn(ada)
  await shows('Return to Gull Books…')
  // Happens at the house while her copy is open with its Return button showing. The check
  // afterwards has to close the copy and take that button away.
  house.changeBook(id, { handedBack: Date.now() })
  await checkNow(window)
  await shows('Gull Books has handed this book back to you, so this copy is closed.')
  await window.menu('publish')
  await shows('Print and publish the book that was handed back, not this copy of it.')
  await settling(() => window.root().goToArea('cover'))
  // None of these may remain in the cover area either: the house no longer manages or designs the
  // book, and there is nobody to return it to.
  expect(document.body).not.toHaveTextContent(/Return to Gull Books…|managed by|designs this book/i)
  expect(ada.window.title).toBe('Low Water (Gull Books) · Handed back by Gull Books — Folvane Penmark')
})

describe('the questions', () => {
  async function invited(...roles: ('project_manager' | 'proofreader')[]) {
    const nia = await computerOf(stubbedHouse({ invited: { [NEWCOMER]: roles } }), NEWCOMER)
    // The spy replaces nothing, so answers still reach the house. It lets a test count them or
    // make one fail.
    const answer = vi.spyOn(nia.api, 'houseAnswerInvite')
    const window = await windowOn(nia)
    // Waiting for the question here means that each test starts with it open.
    return { ...window, window, answer, dialog: await screen.findByRole('dialog', { name: 'Join Gull Books?' }) }
  }

  test('joining needs two-step sign-in for a manager, and then gives the role', async () => {
    const { dialog, answer, root } = await invited('project_manager', 'proofreader')
    // An older message is already on the screen. The welcome after joining has to take its place
    // and not wait behind it.
    act(() => root().showRefusal('An earlier refusal, which must not hide the good news.'))
    expect(dialog).toHaveTextContent('as project manager and proofreader.')
    expect(dialog).toHaveTextContent('A publisher or project manager needs two-step sign-in')
    // Refuses the first answer just once, so the second Join goes through to the house. The window
    // shows its own wording of this error and keeps the question open for another try.
    answer.mockRejectedValueOnce(new Error('Turn Two-Step Sign-In on first.'))
    await press('Join')
    expect(await within(dialog).findByRole('alert')).toHaveTextContent(/^Two-step sign-in isn’t on for this account/)
    await press('Join')
    await shows('You are on the Gull Books team as project manager, proofreader. Gull Books is along the top now.')
    await shows('Project manager · signed in')
  })

  test('an invitation that is put off is not asked again, and stays unanswered', async () => {
    const { dialog, answer, window } = await invited('proofreader')
    expect(dialog).not.toHaveTextContent('two-step')
    await press('Later')
    await checkNow(window)
    // The check would bring the question up again if putting it off were not remembered. The empty
    // list of calls shows that “Later” sent no answer, so the invitation is not declined.
    expect([screen.queryByRole('dialog'), answer.mock.calls]).toEqual([null, []])
  })

  test('an invitation waits for the end of a tour, which would take its keys', async () => {
    const { menu } = await invited('proofreader')
    // The question is open when the tour starts. It has to step aside, since two dialogs would
    // compete for keys such as Escape, which here must end the tour and leave the invitation
    // unanswered.
    await menu('tour')
    await screen.findByRole('dialog', { name: 'Welcome to Folvane' })
    expect(screen.queryByRole('dialog', { name: 'Join Gull Books?' })).toBeNull()
    await userEvent.keyboard('{Escape}')
    await screen.findByRole('dialog', { name: 'Join Gull Books?' })
  })

  test('a book that is handed back becomes the author’s own, also after a failed try', async () => {
    const { house, backend, id } = await importedBook()
    const ada = await computerOf(house, AUTHOR)
    await ada.api.houseAccess()
    // Done before the window is rendered, so the question is waiting for her from the start.
    house.changeBook(id, { handedBack: Date.now() })
    const { root, text } = await windowOn(ada)
    await screen.findByRole('dialog', { name: '“Low Water” is yours again' })
    // One download of a part fails, so the first press ends in an error. The question has to stay,
    // with nothing half done that would get in the way of the second press.
    backend.failCall(1, 'before', ({ path }) => path.endsWith('.kvpart'))
    await press('Add to My Bookshelf')
    await shows(UNREACHABLE)
    await press('Add to My Bookshelf')
    await shows('“Low Water” is on your Bookshelf, a book of your own. Gull Books no longer manages it.')
    await waitFor(() => expect(text()).toBe('The tide went out.'))
    // With no house on the project it is an ordinary book: she can write in it without a
    // check-out, and the question is gone.
    expect([root().project?.house, root().editor.isEditable, screen.queryByRole('dialog')]).toEqual([
      undefined,
      true,
      null,
    ])
  })
})
