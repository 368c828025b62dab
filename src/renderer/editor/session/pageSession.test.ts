/*
 * Runs a real page editor and a PageSession against a fake book in memory, and checks what is on
 * the screen, on the disk and in the session's state. Each test calls `writing`, which opens page
 * a and returns the handles for typing, turning pages and reading results. The clock is faked, so
 * saves and disk checks happen when a test advances it with `pass`. Tests that need two things to
 * overlap hold an answer of the fake book, act meanwhile, and then let it go. What counts as
 * written is read from the fake's disk and from its record of calls.
 */
import { undo } from '@tiptap/pm/history'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { fakeBook } from '../../../../test/support/fakeBooks'
import type { BookFormat } from '../../../shared/book/formats'
import { CHANGED_ELSEWHERE } from '../../../shared/book/pages/pages'
import { makePageEditor } from '../makePageEditor'
import { AUTOSAVE_DELAY_MS, PageSession } from './pageSession'
import { LONGEST_UNSAVED_MS, RETRY_MS } from './timer'
import { UnsavedWork } from './unsavedWork'

// Must come before `writing`, because the session takes `window` as its clock and starts timers as
// soon as page a is open.
beforeEach(() => void vi.useFakeTimers())
// No test ends its session, and its disk check starts itself again each time. Clearing the timers
// keeps one test's session from running on in the next.
afterEach(() => void vi.clearAllTimers())

/**
 * The async variant also lets promises settle between timers. With 0 ms it moves no time and lets
 * work that is already under way go on.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

async function writing(pages: Record<string, string> = { a: 'Alpha\n', b: 'Beta\n', c: 'Gamma\n' }) {
  const main = fakeBook(pages)
  const { api } = main
  const unsaved = new UnsavedWork(api)
  const session = new PageSession({
    api,
    clock: window,
    unsaved,
    makeEditor: (format) => makePageEditor({ format }),
    onChange() {},
  })
  // The folder is part of a page's place, but the tests have one fake disk: the same file name in
  // another folder finds the same text there.
  const show = (file: string, folder = '/books/Tides', format: BookFormat = 'markdown') =>
    session.show({ folder, format, file })
  await show('a')
  return {
    main,
    session,
    show,
    // Reads the editor from the state on every call, because a change of format replaces it. The
    // text goes in at the caret, so a result such as “12Alpha” also shows where the caret stood.
    type: (text: string) => session.state.editor.view.dispatch(session.state.editor.state.tr.insertText(text)),
    onScreen: () => session.state.editor.state.doc.textContent,
    // The last value that was reported counts. A window that was never marked is not dirty.
    isDirty: () => main.calls('setDirty').at(-1)?.[0] ?? false,
  }
}

describe('saving', () => {
  test('a page is saved a moment after the last key, and the window is dirty until then', async () => {
    const { main, session, type, isDirty } = await writing()
    type('1')
    // One millisecond short of the delay. The second key starts the delay anew, so after 1199 +
    // 1199 ms nothing is written, and the one millisecond after that saves both keys at once.
    await pass(AUTOSAVE_DELAY_MS - 1)
    type('2')
    await pass(AUTOSAVE_DELAY_MS - 1)
    expect([main.disk.a, session.state.saveState, isDirty()]).toEqual(['Alpha\n', 'unsaved', true])
    await pass(1)
    expect([main.disk.a, session.state.saveState, isDirty()]).toEqual(['12Alpha\n', 'saved', false])
  })

  test('steady typing is saved too, again and again', async () => {
    const { main, type } = await writing({ a: '' })
    // A key comes every 1000 ms, which is less than the 1200 ms of quiet that a save waits for.
    // Without an upper limit on the wait there would be no save in this loop; with it one comes
    // after five keys and one after ten.
    for (let waited = 0; waited < 2 * LONGEST_UNSAVED_MS; waited += 1000) {
      type('x')
      await pass(1000)
    }
    expect(main.calls('saveChapter').map(([, text]) => text)).toEqual(['xxxxx\n', 'xxxxxxxxxx\n'])
  })

  test('a failed save is tried again without a key, also after a refused leave, but a conflict is not', async () => {
    const { main, session, type } = await writing()
    main.answer({ saveChapter: () => ({ ok: false, error: 'The disk is full.' }) })
    type('1')
    // The save fails while the hold is on, when no retry may be started. It is the end of the hold
    // that starts one, so this covers the refused leave.
    await session.withoutInput(() => session.flush())
    await pass(2 * RETRY_MS)
    // The flush itself and two retries.
    expect(main.calls('saveChapter')).toHaveLength(3)
    main.answer({ saveChapter: () => ({ ok: false, error: CHANGED_ELSEWHERE, changedElsewhere: true }) })
    await pass(5 * RETRY_MS)
    // The next retry meets the conflict, and that is the last attempt: from there on the author
    // has to choose.
    expect(main.calls('saveChapter')).toHaveLength(4)
  })

  // These texts may look different once the editor writes them out, for instance with another
  // heading style or a last line break. A save compares documents, not texts, so merely opening
  // them is no change.
  test.each(['Title\n=====\n\n* one\n* two', '# Only a heading', ''])('opening %j never writes', async (text) => {
    const { main, session, show, type } = await writing({ a: text, b: '' })
    session.state.editor.commands.selectAll()
    await pass(10_000)
    expect(session.state.saveState).toBe('saved')
    type('x')
    // The key made the page unsaved, but after the undo its document equals the saved one. Turning
    // the page therefore finds nothing to write.
    undo(session.state.editor.state, session.state.editor.view.dispatch)
    await show('b')
    expect(main.calls('saveChapter')).toEqual([])
  })

  test('words typed during a save stay unsaved, and a second save waits for the first', async () => {
    const { main, session, type, isDirty } = await writing()
    const letGo = main.hold('saveChapter')
    type('1')
    await pass(AUTOSAVE_DELAY_MS)
    // Typed after the save has taken its document. When the save ends, the editor has another
    // document than the one written, so the state must not become “saved”.
    type('2')
    letGo()
    await pass()
    expect([session.state.saveState, isDirty()]).toEqual(['unsaved', true])

    const letGoAgain = main.hold('saveChapter')
    await pass(AUTOSAVE_DELAY_MS)
    type('3')
    const flushed = session.flush()
    await pass()
    // The flush waits in the queue behind the save of “12”, which is still held. Two calls at once
    // could end in the wrong order and leave the older text on the disk.
    expect(main.calls('saveChapter')).toHaveLength(2)
    letGoAgain()
    expect(await flushed).toEqual({ ok: true })
    expect(main.disk.a).toBe('123Alpha\n')
  })

  // An answer with a reason, one with an empty reason, which gets a general text, and a call that
  // rejects. All three must end in the same state, with the words still in the editor.
  test.each([
    ['The disk is full.', () => ({ ok: false as const, error: 'The disk is full.' })],
    ['Could not save', () => ({ ok: false as const, error: '' })],
    ['No book folder is open.', () => Promise.reject(new Error('No book folder is open.'))],
  ])('a save that fails keeps the words and says “%s”', async (error, answer) => {
    const { main, session, type, onScreen, isDirty } = await writing()
    main.answer({ saveChapter: answer })
    type('1')
    expect(await session.flush()).toEqual({ ok: false, error })
    expect(session.state).toMatchObject({ saveState: 'error', saveError: error, changedElsewhere: false })
    expect([onScreen(), isDirty()]).toEqual(['1Alpha', true])
  })
})

describe('going from page to page', () => {
  test('a page comes back with its caret and undo history, without a read', async () => {
    const { main, session, show, type, onScreen } = await writing()
    type('12')
    await show('b')
    expect([main.disk.a, onScreen()]).toEqual(['12Alpha\n', 'Beta'])
    await show('a')
    // Lands behind “12” because the caret came back with the page. No time was advanced between
    // the keys, so one undo takes back all three, across the two page turns.
    type('3')
    expect(onScreen()).toBe('123Alpha')
    undo(session.state.editor.state, session.state.editor.view.dispatch)
    expect(onScreen()).toBe('Alpha')
    expect(main.calls('readChapter')).toEqual([['a'], ['b']])
  })

  test.each(['markdown', 'classic'] as const)(
    'unsaved words never go into a %s book’s page of the same name, and hold back a close until they are saved',
    async (format) => {
      const { main, session, show, type, onScreen, isDirty } = await writing()
      type('1')
      // The other book is wanted already when the old page is put away, so its words are not saved
      // but kept in the cache as stranded. That is what keeps the window dirty.
      await show('a', '/books/Other', format)
      await pass(10_000)
      expect([onScreen(), main.calls('saveChapter'), isDirty()]).toEqual(['Alpha', [], true])
      expect(await session.flushForClose()).toEqual({ ok: false, error: expect.stringContaining('/books/Tides') })
      // A stranded page is taken from the cache without a read, as the disk lacks its words. It
      // opens as unsaved, and the usual delay then saves it.
      await show('a')
      await pass(AUTOSAVE_DELAY_MS)
      expect([main.disk.a, isDirty(), await session.flushForClose()]).toEqual(['1Alpha\n', false, { ok: true }])
    },
  )

  test('a page of a book that is opened again keeps its undo history', async () => {
    const { session, show, type, onScreen } = await writing()
    type('1')
    await session.flush()
    await show('b', '/books/Other')
    // Changing books puts every cached page in doubt, so the file is read again. Its text is the
    // one last saved, so the cached state with its history is used as it is.
    await show('a')
    undo(session.state.editor.state, session.state.editor.view.dispatch)
    expect(onScreen()).toBe('Alpha')
  })

  // The store's guard goes with the folder, so it would let the old words over the new.
  test('words written while the book’s folder had another name are there when it has its old name again', async () => {
    const { main, session, show, type } = await writing()
    await show('a', '/books/Renamed')
    type('1')
    await session.flush()
    await show('a')
    type('2')
    await session.flush()
    // The page cached under the old name still had “Alpha” with the caret at its start. The file
    // now has “1Alpha”, which is loaded with the caret still at the start, so “2” lands before
    // “1”.
    expect(main.disk.a).toBe('21Alpha\n')
  })

  test('a slow read that is overtaken is dropped', async () => {
    const { main, session, show, onScreen } = await writing()
    const letGo = main.hold('readChapter')
    void show('b')
    await pass()
    expect(session.state.editor.isEditable).toBe(false)
    // Is shown while the read of b is still held. When that answer comes, b is no longer the
    // wanted page, and its text must not replace Gamma.
    await show('c')
    letGo()
    await pass()
    expect([onScreen(), session.state.editor.isEditable]).toEqual(['Gamma', true])
  })

  test('another format gets another editor, and the page is read again', async () => {
    const { main, session, show } = await writing()
    const { editor } = session.state
    // Leaves the folder at its default, so that nothing but the format differs.
    await show('a', undefined, 'classic')
    expect(editor.isDestroyed).toBe(true)
    expect(session.state.editor.schema.nodes.classicTable).toBeDefined()
    expect(main.calls('readChapter')).toHaveLength(2)
  })

  test('an unreadable page is empty and takes no input, until it can be read', async () => {
    const { main, session, show, onScreen, isDirty } = await writing()
    await show('d')
    expect(session.state.saveError).toBe('Could not open this page: There is no such file.')
    // The state is an error, yet the window is not dirty: no page is open, so there are no words
    // to lose.
    expect([onScreen(), session.state.editor.isEditable, isDirty()]).toEqual(['', false, false])
    main.disk.d = 'Delta'
    // Asking for the page that is already wanted normally does nothing. An unreadable one is the
    // exception and is read again.
    await show('d')
    expect([onScreen(), session.state.saveState]).toEqual(['Delta', 'saved'])
  })

  test('pages that trade names keep their own words', async () => {
    const { main, session, show, onScreen } = await writing()
    await show('b')
    await show('c')
    // The moves form a ring and have to be taken as one step. One after the other, a would become
    // b and then go on to c. Page c is in the editor meanwhile, so the open page is renamed as
    // well as the cached ones.
    session.renamed([
      { from: 'a', to: 'b' },
      { from: 'b', to: 'c' },
      { from: 'c', to: 'a' },
    ])
    const seen = []
    for (const file of ['a', 'b', 'c']) seen.push(await show(file).then(onScreen))
    expect(seen).toEqual(['Gamma', 'Alpha', 'Beta'])
    expect(main.calls('readChapter')).toHaveLength(3)
  })

  test('a new page with the name of a forgotten one does not get its words', async () => {
    const { main, session, show, onScreen } = await writing()
    // The page is still in the editor here, so it can only be marked. It must not come back from
    // the cache after the turn to b.
    session.forget('a')
    await show('b')
    main.disk.a = 'New'
    await show('a')
    expect(onScreen()).toBe('New')
  })

  test.each([
    ['after a leading note', '<!-- NOTE: Cut? -->\n\nWind.', 'xWind.'],
    ['below a title that stands alone', '# One', '# One\n\nx'],
    ['below the headings of a written page', '# 4\n\n## One\n\n- Wind.', '# 4\n\n## One\n\n- xWind.'],
  ])('writing begins %s', async (_, text, written) => {
    const { main, session, type } = await writing({ a: text })
    type('x')
    await session.flush()
    expect(main.disk.a).toContain(written)
  })

  test('an answer that comes after the page was turned goes to that page, and can be undone there', async () => {
    const { main, session, show, onScreen, isDirty } = await writing()
    // Binds the change to the page that is open now, not to its name, so it still finds the page
    // after the turn and the renaming to d.
    const change = session.changingThisPage()
    await show('b')
    session.renamed([{ from: 'a', to: 'd' }])
    main.answer({ saveChapter: () => ({ ok: false, error: 'The disk is full.' }) })
    // True means that the page was changed, not that it was saved. The failed save leaves it
    // stranded, hence dirty.
    expect(await change((page) => page.tr.insertText('1', 1))).toBe(true)
    expect([main.calls('saveChapter'), onScreen(), isDirty()]).toEqual([[['d', '1Alpha\n', false]], 'Beta', true])

    await show('d')
    expect([onScreen(), session.state.saveState]).toEqual(['1Alpha', 'unsaved'])
    undo(session.state.editor.state, session.state.editor.view.dispatch)
    expect(onScreen()).toBe('Alpha')
    await show('b', '/books/Other')
    // Page d belongs to the book that was left, where a save would be refused, so the change is
    // not made at all.
    expect(await change((page) => page.tr.insertText('2'))).toBe(false)
  })

  test('while a step leads away, the page takes no input and its timers rest', async () => {
    const { main, session, type } = await writing()
    type('1')
    await session.withoutInput(async () => {
      await pass(10_000)
      expect(session.state.editor.isEditable).toBe(false)
      expect([main.calls('saveChapter'), main.calls('chapterChangedOnDisk')]).toEqual([[], []])
    })
    // The end of the hold starts the full delay again, although the key is more than 10 seconds
    // old.
    await pass(AUTOSAVE_DELAY_MS)
    expect([session.state.editor.isEditable, main.disk.a]).toEqual([true, '1Alpha\n'])
  })
})

describe('a page that is changed outside', () => {
  test('is read again silently when the author has changed nothing, and can be saved afterwards', async () => {
    const { main, session, type, onScreen } = await writing()
    await pass(300)
    main.disk.a = 'Theirs\n'
    // Names another file than the open one, so the open page is not looked at. The change is found
    // by the regular check, 5000 ms after the first one.
    await session.checkDisk(['b'])
    expect(onScreen()).toBe('Alpha')
    await pass(5000)
    expect([onScreen(), session.state.saveState]).toEqual(['Theirs', 'saved'])
    type('1')
    await session.flush()
    expect(main.disk.a).toBe('1Theirs\n')
  })

  test.each<[string, string, string, (session: PageSession) => Promise<void>]>([
    ['above', 'Zero\n\nOne two\n\n- End\n', 'ZeroOne |twoEnd', (session) => session.checkDisk()],
    ['below', 'One two\n\nThree\n\n- End\n', 'One |twoThreeEnd', (session) => session.checkDisk()],
    ['above and below', 'Zero\n\nOne two\n\n- Two\n', 'ZeroOne |twoTwo', (session) => session.checkDisk()],
    ['all over', 'X\n', 'X|', (session) => session.checkDisk()],
    ['all over, with a word there', 'Another\n', 'Another|', (session) => session.checkDisk()],
    ['an earlier text', 'Zero\n\nOne two\n\n- End\n', 'ZeroOne |twoEnd', (session) => session.rewritten('a')],
  ])('keeps the caret among its words when the change is %s', async (_, theirs, shown, take) => {
    const { main, session, type, onScreen } = await writing({ a: 'One two\n\n- End\n' })
    // Position 5 is behind “One ”: one step into the paragraph and four characters. With “Zero”
    // above, which takes 6 positions, the caret belongs at 11.
    session.state.editor.commands.setTextSelection(5)
    main.disk.a = theirs
    await take(session)
    // In “Another” position 5 would be inside the word, as “Anot|her”. The caret stood at the
    // start of a word before, so it moves on by the three letters left.
    type('|')
    expect(onScreen()).toBe(shown)
  })

  test('is up to date when she comes back to it and types at once, with the caret where it was', async () => {
    const { main, session, show, type } = await writing({ a: 'One two\n', b: '' })
    session.state.editor.commands.setTextSelection(5)
    await show('b')
    main.disk.a = 'Zero\n\nOne two\n'
    // Page a is in the cache, not in the editor, so it is merely marked as doubtful. Opening it
    // then reads the file and moves the caret along with its words.
    await session.checkDisk(['a'])
    await show('a')
    type('|')
    await session.flush()
    expect(main.disk.a).toBe('Zero\n\nOne |two\n')
  })

  test('is not written over when the author begins to type while it is read', async () => {
    const { main, session, type, onScreen } = await writing()
    main.disk.a = 'Theirs\n'
    const letGo = main.hold('readChapter')
    await pass(300)
    // The check has found the change and waits for the text. The key makes the editor differ from
    // the saved page, so that text is dropped, and the autosave that follows is refused.
    type('1')
    letGo()
    await pass(AUTOSAVE_DELAY_MS)
    expect([onScreen(), main.disk.a]).toEqual(['1Alpha', 'Theirs\n'])
    expect(session.state).toMatchObject({ changedElsewhere: true, saveState: 'error', saveError: CHANGED_ELSEWHERE })
  })

  test.each([
    ['', 'Third', false],
    ['1', '1Second', true],
  ])('is not written over when it changes again while it is shown (typed: %j)', async (typed, shown, asks) => {
    const { main, session, type, onScreen } = await writing()
    main.disk.a = 'Second\n'
    const letItBeShown = main.hold('chapterShown')
    await pass(300)
    // The editor shows “Second” but the book has not been told so yet. It is told that text and
    // not whatever the disk has by then, so “Third” still counts as a change.
    main.disk.a = 'Third\n'
    if (typed) type(typed)
    letItBeShown()
    await pass(10_000)
    expect([onScreen(), session.state.changedElsewhere, main.disk.a]).toEqual([shown, asks, 'Third\n'])
  })

  // No time is advanced here, so the autosave of the typed key is still to come when a test gets
  // the desk.
  async function inConflict() {
    const desk = await writing()
    desk.type('1')
    desk.main.disk.a = 'Theirs\n'
    await desk.session.checkDisk()
    expect(desk.session.state.changedElsewhere).toBe(true)
    return desk
  }

  test('Keep Mine writes, also when it is pressed while a refused save is on its way', async () => {
    const { main, session } = await inConflict()
    const letGo = main.hold('saveChapter')
    await pass(AUTOSAVE_DELAY_MS)
    // Queued behind the autosave, which is refused as a conflict. The forced save runs after it
    // and must clear the conflict that it reported.
    const kept = session.keepMine()
    letGo()
    await kept
    expect(main.disk.a).toBe('1Alpha\n')
    expect(session.state).toMatchObject({ changedElsewhere: false, saveState: 'saved' })
  })

  test('Use the Other Version keeps a copy of mine, and neither takes input nor saves meanwhile', async () => {
    const { main, session, onScreen, isDirty } = await inConflict()
    const letGo = main.hold('readChapter')
    void session.useTheirs()
    await pass(10_000)
    expect(session.state.editor.isEditable).toBe(false)
    letGo()
    await pass(10_000)
    // The copy is made before the file is read and the editor's text replaced, so mine is never
    // without a place.
    expect(main.calls('keepCopy')).toEqual([['a', '1Alpha\n']])
    expect([onScreen(), main.disk.a, isDirty(), session.state.changedElsewhere]).toEqual([
      'Theirs',
      'Theirs\n',
      false,
      false,
    ])
  })

  test('my words stay when no copy of them can be kept', async () => {
    const { main, session, onScreen } = await inConflict()
    // The failure comes before the read, so the editor is not touched. The hold must end all the
    // same, or the page would stay closed to input.
    main.answer({ keepCopy: () => Promise.reject(new Error('The disk is full.')) })
    await expect(session.useTheirs()).rejects.toThrow('The disk is full.')
    expect([onScreen(), session.state.editor.isEditable, session.state.changedElsewhere]).toEqual([
      '1Alpha',
      true,
      true,
    ])
  })
})
