/*
 * Tests Book Settings through its rendered controls, both as a pane and as a window with Cancel
 * and OK. The pane tests run on a scripted main process and a faked clock, so they can say exactly
 * when a change is sent and what happens when an answer is late or refused. The window tests use
 * the app harness and read the result from the stored book and settings. Between the two stand
 * tests of the numbered style slots, whose `at` mark decides whether a book and its slot still
 * belong together.
 */
import { readdirSync } from 'node:fs'
import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { fakeBook, pageSettings } from '../../../test/support/fakeBooks'
import { renderApp } from '../../../test/support/renderApp'
import { renderWindow, settling } from '../../../test/support/renderWindow'
import { tempFolder } from '../../../test/support/tempFolder'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import type { ProjectRecord } from '../../shared/book/project'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { withSlot } from '../../shared/bookStyle/slots'
import { fiction } from '../../shared/bookStyle/themes/fiction'
import { refuse } from '../../shared/errors'
import type { PageSettings } from '../../shared/settings/settings'
import { openSettingsAt, openSettingsWindow, type SettingsTabId } from './state'

/**
 * Index 1 is the second look, so it answers to `n: 2` in the slot marks below. `SAGA` is that look
 * with its line spacing set to 1.6, and its `at` of 200 is the moment that the marks in the slot
 * tests are compared with.
 */
const { fontFamily, fontSize, style: shipped } = fiction.looks[1]!
const SAGA = { name: 'Saga', fontFamily, fontSize, style: { ...shipped, lineSpacing: 1.6 }, at: 200 }

// By label and text, since a search by role takes seconds among the hundreds of font options.
const press = (label: string) => settling(() => screen.getByLabelText(label).click())
const pressText = (text: string) => settling(() => screen.getByText(text).click())
// The toolbar has a Line spacing too.
const field = (label: string) => screen.getByLabelText(label, { selector: ':is(.inspector, .dialog) *' })
/**
 * A change event with a target value works for select boxes and text inputs alike, so this also
 * types names. The async `act` lets the updates that follow settle before the test goes on.
 */
const choose = (label: string, value: string) =>
  act(async () => void fireEvent.change(field(label), { target: { value } }))

/** The pane on a scripted main process, with a book that is marked as set in Fiction #2. */
async function pane(tab: SettingsTabId, style: Partial<BookStyle> = {}, settings: Partial<PageSettings> | null = {}) {
  // Kept as one object that `setBookSettings` below writes into, so that a later read of the
  // project gives what was last stored. Tests may also change it directly, to play a change made
  // outside the pane.
  const book: Partial<ProjectRecord> = {
    pageSetup: { ...DEFAULT_PAGE_SETUP, fontFamily, fontSize },
    style: { ...shipped, slot: { theme: 'fiction', n: 2, at: 0 }, ...style },
  }
  const main = fakeBook({ 'Ebb.md': 'Low water.\n' }, book)
  const window = await renderWindow(main)
  // The setters echo what they are given, as a successful save would. With `settings` null,
  // reading the settings is refused, which is not the same as settings that are empty.
  main.answer({
    getSettings: () => (settings ? pageSettings(settings) : refuse('Unreadable.')),
    setStyleSlots: (slots) => slots,
    setOwnThemes: (themes) => themes,
    setCustomLooks: (looks) => looks,
    setBookSettings(pageSetup, style) {
      Object.assign(book, { pageSetup, style })
      return main.project()
    },
  })
  await settling(() => openSettingsAt(window.root(), tab))
  // Faked only after the pane has opened, so the opening itself runs on real timers. From here a
  // waiting change is sent only when a test moves the clock or causes an event that sends it. The
  // reset is registered with the test, so it also runs when an expectation fails.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  return { ...main, ...window, book, applied: () => main.calls('setBookSettings').map(([, style]) => style) }
}

/**
 * The async form lets promises run between timers, so an answer that comes back during the wait is
 * handled too.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

describe('the pane', () => {
  test('sends three quick changes as one, and a late answer does not wipe a newer change', async () => {
    const { applied, hold } = await pane('text')
    // Keeps the answer to the first save back until `letGo` is called, so that a newer change can
    // be made while that save is still under way.
    const letGo = hold('setBookSettings')
    for (const spacing of ['1.1', '1.2', '1.5']) {
      await pass(100)
      await choose('Line spacing', spacing)
    }
    // Each change starts the wait of 300 ms anew. The last one comes at 300 ms, so nothing may
    // have gone out at 599, although the page on screen already shows 1.5. A wait counted from the
    // first change, at 100 ms, would have ended at 400.
    await pass(299)
    expect(document.querySelector<HTMLElement>('.paper')!.style.getPropertyValue('--doc-line-height')).toBe('1.5')
    expect(applied()).toEqual([])
    // The last millisecond sends 1.5. The 2 is then chosen before that save is answered, and the
    // late answer must not put 1.5 back in the field. The second save carries the 2.
    await pass(1)
    await choose('Line spacing', '2')
    await settling(letGo)
    expect(field('Line spacing')).toHaveValue('2')
    await pass(1000)
    expect(applied().map(({ lineSpacing }) => lineSpacing)).toEqual([1.5, 2])
  })

  test('sends nothing for a change that is taken back, nor for one made elsewhere', async () => {
    const { applied, book, root } = await pane('titles')
    // Both presses fall within one wait, so the style is again equal to the stored one when the
    // wait ends, and there is nothing to send.
    await press('Three lines deep')
    await pressText('Off')
    await pass(300)
    // Changes the stored book behind the pane's back and has the session read it again. The pane
    // must show the new value without taking it for an edit of its own and sending it back.
    book.style = { ...book.style!, dropCap: 2 }
    await act(() => root().bookSession.refresh())
    await pass(300)
    expect(screen.getByLabelText('Two lines deep')).toBeChecked()
    expect(applied()).toEqual([])
  })

  test.each(['the pane closes', 'another book opens', 'the window closes'])(
    'sends a waiting change when %s',
    async (event) => {
      // The clock is never moved in this test. The save that is expected can therefore come only
      // from the event itself, not from the end of the wait.
      const { applied, root, emit } = await pane('titles')
      await press('Three lines deep')
      await settling(() => {
        if (event === 'the pane closes') root().toggleRightPane()
        else if (event === 'another book opens') void root().bookSession.open(async () => null)
        else emit('onFlushAndClose', undefined)
      })
      expect(applied()).toMatchObject([{ dropCap: 3 }])
    },
  )

  test('goes back to the stored values after a refusal, and says why', async () => {
    const { answer, applied, root } = await pane('titles')
    answer({ setBookSettings: () => refuse('The disk is full.') })
    await press('Three lines deep')
    // A whole minute, to show that a refused save is not tried again by itself: the count of calls
    // stays at one.
    await pass(60_000)
    expect([root().notice, applied().length]).toEqual(['The disk is full.', 1])
    expect(screen.getByText('Off')).toBeChecked()
  })

  // The first press gives 20 pt, kept as a size of 1.67 on the chapter title while `headingSize`
  // stays medium. Four more presses reach 24 pt, which is the named size large, so the size of its
  // own is dropped and `styles` is undefined again. Those four fall within one wait and make one
  // save.
  test('steps a title by whole points, and back onto a named size', async () => {
    const { applied } = await pane('titles', { headingSize: 'medium', styles: undefined })
    await press('A point larger')
    await pass(300)
    expect(screen.getByText('20 pt')).toBeVisible()
    for (let step = 0; step < 4; step++) await press('A point larger')
    await pass(300)
    expect(applied().map(({ headingSize, styles }) => [headingSize, styles])).toEqual([
      ['medium', { chapterTitle: { size: 1.67 } }],
      ['large', undefined],
    ])
  })
})

describe('a book’s slot', () => {
  // A mark names the slot that a book is set in and the `at` it had then. Equal to the slot's 200,
  // the two are in step; 100 is older than the slot, and 300 is later than anything this computer
  // has stored for it.
  const marked = (at: number) => ({ slot: { theme: 'fiction', n: 2, at } })
  const styleSlots = withSlot({}, 'fiction', 2, SAGA)

  test('is not written by opening, and follows a change of the look once, without the book’s pictures', async () => {
    const picture = { ornament: 'own', ornamentImage: 'Cover/leaf.png' } as const
    const { calls, applied } = await pane('titles', { ...marked(200), ...picture }, { styleSlots })
    // The first press changes the look but must not write the slot at once. After the second press
    // and a minute's wait, one write has to hold the outcome of both.
    await press('Three lines deep')
    expect(calls('setStyleSlots')).toEqual([])
    await press('Right')
    await pass(60_000)
    expect(calls('setStyleSlots')).toHaveLength(1)
    // The first argument of the first call, then index 1 for place 2. The slot keeps the name Saga
    // and takes the new alignment, but its ornament is a diamond: the picture belongs to this one
    // book. The book keeps its picture, and its mark moves to the slot's new `at`, so the two stay
    // in step.
    const saved = calls('setStyleSlots')[0]![0].fiction![1]!
    expect(saved).toMatchObject({ name: 'Saga', style: { headingAlign: 'right', ornament: 'diamond' } })
    expect(applied()).toMatchObject([{ ...marked(saved.at), ...picture }])
  })

  test.each([
    ['the mark is older than the slot', 100, { styleSlots }],
    ['the mark is from another computer', 300, { styleSlots }],
    ['the settings could not be read', 0, null],
  ])('is left alone when %s', async (_, at, settings) => {
    // In these cases the change still reaches the book, with its mark untouched. Only the slot is
    // spared, as it may hold something other than what this book was set in.
    const { calls, applied } = await pane('text', marked(at), settings)
    await choose('Line spacing', '2')
    await pass(300)
    expect(calls('setStyleSlots')).toEqual([])
    expect(applied()).toMatchObject([{ lineSpacing: 2, ...marked(at) }])
  })

  test('that was saved again is offered to the book, which keeps its own numbering', async () => {
    // The book's mark of 100 is behind the slot's 200, which is what brings up the offer. Taking
    // it brings the slot's line spacing of 1.6 and its mark, while the roman numbering stays with
    // the book.
    const { applied } = await pane('theme', { ...marked(100), chapterNumbers: 'roman' }, { styleSlots })
    await pressText('Update This Book')
    await pass(300)
    expect(applied()).toMatchObject([{ lineSpacing: 1.6, chapterNumbers: 'roman', ...marked(200) }])
  })

  // `setStyleSlots` is given the slots as a set. A save built without having read the stored ones
  // could drop them, so the dialog gives the reason and sends nothing.
  test('is not saved over settings that could not be read', async () => {
    const { calls } = await pane('styles', {}, null)
    await pressText('Save Style…')
    await pressText('Save as Fiction #2')
    expect(screen.getByText(/Your styles could not be read/)).toBeVisible()
    expect(calls('setStyleSlots')).toEqual([])
  })
})

// Opening the window moves looks from the old `customLooks` list into slots. The order matters:
// the old list may be emptied only after the slots are stored, or a refusal in between would lose
// the looks.
test('looks saved by earlier versions stay saved while their slots cannot be stored', async () => {
  const { answer, calls, root } = await pane('theme')
  answer({
    getSettings: () => pageSettings({ customLooks: [{ ...SAGA, id: 'old' }] }),
    setStyleSlots: () => refuse('The disk is full.'),
  })
  await settling(() => openSettingsWindow(root(), 'text'))
  expect([calls('setStyleSlots').length, calls('setCustomLooks')]).toEqual([1, []])

  await pressText('Cancel')
  // The second opening tries again, now with success. Saga lands at index 4, the fifth place of
  // fiction, and then the old list is cleared by a single call whose one argument is an empty
  // list.
  answer({ setStyleSlots: (slots) => slots })
  await settling(() => openSettingsWindow(root(), 'text'))
  expect(calls('setStyleSlots')[1]![0].fiction![4]!.name).toBe('Saga')
  expect(calls('setCustomLooks')).toEqual([[[]]])
})

test('a 21st own theme is refused with a sentence', async () => {
  const ownThemes = Array.from({ length: 20 }, (_, n) => ({ id: `own-${n}`, label: `Mine ${n}` }))
  await pane('theme', {}, { ownThemes })
  await press('New Theme')
  // A name is filled in so that the button can be disabled only by the limit. Without one it would
  // be disabled anyway.
  await choose('Name', 'One more')
  expect(screen.getByText(/You have 20 themes of your own/)).toBeVisible()
  expect(screen.getByText('Make Theme')).toBeDisabled()
})

test('the KDP tab works out the spine and the margin from the last proof’s page count', async () => {
  // No proof is made here: the count of 300 comes from the file laid down in the project. From it
  // the tab must work out a spine of 0.676 in and a least margin of 0.5 in.
  const { root } = await renderApp({ files: { 'Chapters/Ebb.md': 'Low.\n', '.kvlettrow/pages.json': '{"pages":300}' } })
  await act(() => root().storeView('editor'))
  await settling(() => openSettingsAt(root(), 'kdp'))
  expect((await screen.findByText('300 pages')).closest('div')).toHaveTextContent(
    /counted in the last proof.*Spine: 0\.676 in.*KDP asks at least 0\.5 in/,
  )
})

// A select can show only a value that is among its options. `FontSelect` therefore adds an entry
// for a font it does not list, named after the first family of the stored value.
test('a font that is gone keeps its name in the font box', async () => {
  await pane('titles', { headingFont: "'Lighthouse Sans', Georgia, serif" })
  expect(field('Heading font')).toHaveDisplayValue('Lighthouse Sans (not on this computer)')
})

test('numbers typed into titles are counted, and taken out', async () => {
  const { root, book, shell } = await renderApp({
    files: {
      'Chapters/Chapter 1 - Ebb.md': '# CHAPTER 1 — Ebb\n\nLow.\n',
      'Chapters/Chapter 2 - Flow.md': '# CHAPTER 2 — Flow\n\nHigh.\n',
    },
  })
  await settling(() => openSettingsAt(root(), 'titles'))
  await pressText('I, II, III')
  await screen.findByText(/^2 chapters have a number typed into their title/)
  // The answer has to be waiting before the press, since the press brings up the box that takes
  // it.
  shell.boxAnswers.push('Number Automatically')
  await pressText('Take the Typed Numbers Out…')
  await waitFor(() => expect(screen.queryByText(/a number typed into/)).toBeNull())
  expect(root().editor.getText()).toMatch(/^Ebb/)
  await waitFor(() => expect(book.stored().style).toMatchObject({ chapterNumbers: 'roman' }))
})

describe('the Settings window', () => {
  // Opens the window on the app harness instead of the scripted process of `pane`. Here the book's
  // settings wait for OK, so the tests look at `book.stored()` after closing.
  async function settingsWindow(tab: SettingsTabId, keys?: object) {
    const app = await renderApp({ files: { 'Chapters/Ebb.md': 'Low water.\n' }, keys })
    await act(() => app.root().storeView('editor'))
    await settling(() => openSettingsWindow(app.root(), tab))
    await act(() => app.api.getSettings())
    return app
  }

  test('stores an own theme at once, and leaves the book as it was on Cancel', async () => {
    const { book, host } = await settingsWindow('theme')
    const before = book.stored()
    await press('New Theme')
    // The stray spaces are there on purpose: the label has to be stored as “Short poems”. The
    // theme goes to the computer's settings when it is made, so the Cancel that follows undoes
    // only what was changed for the book.
    await choose('Name', '  Short   poems ')
    await pressText('Make Theme')
    await pressText('Cancel')
    await waitFor(async () => {
      const { ownThemes, styleSlots = {} } = await host.settings.get()
      expect(ownThemes).toEqual([{ id: Object.keys(styleSlots)[0], label: 'Short poems' }])
    })
    expect(book.stored().style).toEqual(before.style)
  })

  test('asks before a binding changes the page, puts it back, and holds margins to their range', async () => {
    const { book } = await settingsWindow('page')
    await press('Spiral or ring-bound')
    // The paper size stands still until the question is answered. The two figures that follow say
    // the same thing twice: a page with 1.48 times the text needs 1 / 1.48, or about 0.68, of the
    // pages, which is 32% fewer.
    expect(screen.getByLabelText('Paper size')).toHaveValue('trade6x9')
    await pressText('Change the Binding and the Page')
    expect(screen.getByText(/A page now holds about 48% more text/)).toHaveTextContent('32% fewer pages')
    await press('Paperback')
    for (const [side, value] of Object.entries({ Top: '3.5', Bottom: '' })) {
      const margin = within(screen.getByText(side).parentElement!).getByRole('spinbutton')
      fireEvent.change(margin, { target: { value } })
      fireEvent.blur(margin)
    }
    await pressText('OK')
    // 3.5 is brought down to 3, and an emptied field counts as 0. The rest must equal the
    // defaults, which also proves that Paperback put the former page back.
    const margins = { ...DEFAULT_PAGE_SETUP.margins, top: 3, bottom: 0 }
    await waitFor(() => expect(book.stored().pageSetup).toEqual({ ...DEFAULT_PAGE_SETUP, margins }))
  })

  test('a binding gives the page back that it had before the last one, also when the settings open again', async () => {
    const { book, root } = await settingsWindow('page', { pageSetup: { ...DEFAULT_PAGE_SETUP, size: 'novel5x8' } })
    await press('Hardcover')
    await pressText('Change the Binding and the Page')
    await pressText('OK')
    await waitFor(() => expect(root().project?.pageSetup.size).toBe('trade6x9'))
    // The first round ends in Cancel and must not use up the remembered page. The second, in a
    // newly opened window, still finds novel5x8 and stores it.
    for (const answer of ['Cancel', 'OK']) {
      await settling(() => openSettingsWindow(root(), 'page'))
      await press('Paperback')
      await pressText(answer)
    }
    await waitFor(() => expect(book.stored().pageSetup).toMatchObject({ size: 'novel5x8' }))
  })

  test('refuses a PDF as an ornament, and takes a picture', async () => {
    const { book, shell } = await settingsWindow('titles')
    const folder = tempFolder({ 'leaf.pdf': '%PDF', 'leaf.svg': '<svg/>' })
    // One entry for each time the file dialog opens: the PDF first, then the SVG. The refused PDF
    // must not have been copied into the book's folder, and “Use It” stays disabled until a
    // picture is accepted.
    shell.openAnswers.push([`${folder}/leaf.pdf`], [`${folder}/leaf.svg`])
    await press('Your own ornament')
    await pressText('Picture')
    await pressText('Choose Picture…')
    await screen.findByText(/An ornament must be a PNG/)
    expect(screen.getByText('Use It')).toBeDisabled()
    expect(readdirSync(book.root, { recursive: true }).join()).not.toMatch('leaf.pdf')
    await pressText('Choose Picture…')
    await screen.findByAltText('Your picture')
    await pressText('Use It')
    await pressText('OK')
    const style = { headingOrnament: true, ornament: 'own', ornamentImage: expect.stringMatching(/\/leaf\.svg$/) }
    await waitFor(() => expect(book.stored().style).toMatchObject(style))
  })
})
