// The one place where the page in the editor meets its file.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import type { BookFormat } from '../../../shared/book/formats'
import type { PageMove, SaveResult } from '../../../shared/book/pages/pages'
import type { Api, BookApi } from '../../../shared/channels/mainWindow'
import { errorText } from '../../../shared/errors'
import { makeQueue } from '../../../shared/queue'
import { holdKeys, keysWaitFor } from '../../design/keysWait'
import { caretAsBefore, caretToFirstText } from './caret'
import { PageView } from './pageView'
import { keyOf, type Page, type PagePlace, type Parked, ParkedPages } from './parkedPages'
import { type Clock, SaveTimer, Timer } from './timer'
import type { FlushResult, UnsavedWork } from './unsavedWork'

export const AUTOSAVE_DELAY_MS = 1200
const FIRST_CHECK_MS = 300
const CHECK_EVERY_MS = 5000

declare module '@tiptap/core' {
  interface EditorEvents {
    /** What the author has cut there may still be pasted. What belonged to it has ended with the book. */
    bookLeft: []
  }
}

export type SaveState = 'saved' | 'unsaved' | 'saving' | 'error'

export interface PageSessionState {
  /** A new one whenever the book's format changes, because an editor's schema is fixed. */
  editor: Editor
  /** A page is open that may be changed, and nothing is holding it. */
  takesInput: boolean
  saveState: SaveState
  /** Why the last save or read failed. */
  saveError: string | null
  /** The page could not be read: the editor is empty and takes no input. */
  unreadable: boolean
  /** The file changed outside while the editor holds words of its own. */
  changedElsewhere: boolean
  /** Increases whenever a text is loaded into the editor. Plugin state must be set again then. */
  loadedToken: number
  /** As `loadedToken`, but not when the open page is only read again. */
  openedToken: number
}

/** A page that could not be saved. */
interface Rescued {
  error: string
  text: string
  /** The text is in the page's History. */
  copied: boolean
}

interface Needs {
  api: Pick<Api, 'forBook'>
  clock: Clock
  unsaved: UnsavedWork
  makeEditor(format: BookFormat): Editor
  onChange(state: PageSessionState): void
  onMoved?(moves: PageMove[]): void
  /** See `SaveResult`. */
  onMadeAgain?(file: string): void
}

/** Returns nothing when the page no longer has what it is to change. */
export type PageChange = (page: EditorState) => Transaction | undefined

const SAVED = { saveState: 'saved', saveError: null } as const

export class PageSession {
  state: PageSessionState
  /** Resolves when the last requested page is shown, or has failed to load. */
  shown = Promise.resolve()
  private view: PageView
  /** The page that was last asked for, and the page that is in the editor. They differ while one is read. */
  private wanted: PagePlace | null = null
  private open: Page | null = null
  private readonly parked = new ParkedPages()
  /** Saves, disk checks and page switches are queued, so that the open page never changes under one of them. */
  private readonly inTurn = makeQueue()
  private holds = 0
  private readonly waitingForRelease: (() => void)[] = []
  private readOnly = false
  private checking = false
  /** Whether the page that was last asked for gets the keyboard. */
  private takesFocus = true
  private markedUnsaved = false
  private readonly autosave: SaveTimer
  private readonly watch: Timer

  constructor(private readonly needs: Needs) {
    this.autosave = new SaveTimer(needs.clock, () => void this.flush())
    this.watch = new Timer(needs.clock, () => {
      this.watch.start(CHECK_EVERY_MS)
      void this.checkDisk()
    })
    this.view = this.makeView('markdown')
    const { editor } = this.view
    this.state = {
      editor,
      takesInput: false,
      ...SAVED,
      unreadable: false,
      changedElsewhere: false,
      loadedToken: 0,
      openedToken: 0,
    }
  }

  /** Puts this page into the editor, or none. A page that could not be read is tried again. */
  show(place: PagePlace | null, { focus = true, readOnly = false } = {}): Promise<void> {
    const toggled = readOnly !== this.readOnly
    this.readOnly = readOnly
    const isWanted = (place && keyOf(place)) === (this.wanted && keyOf(this.wanted))
    if (!isWanted || this.state.unreadable) this.shown = keysWaitFor(() => this.turnTo(place, focus))
    else if (toggled) this.settle()
    return this.shown
  }

  /** Saves the open page now, if it has changed. The author may go on typing. */
  flush(): Promise<FlushResult> {
    this.autosave.stop()
    return this.inTurn(() => this.save(false))
  }

  /** Saves the open page, or else copies it to its History. Returns null when it was saved. */
  rescue(): Promise<Rescued | null> {
    this.autosave.stop()
    return this.inTurn(() => this.saveOrCopy())
  }

  /** As `rescue`, because the window may be closed in spite of a failure. Fails for a parked page's words too. */
  async flushForClose(): Promise<FlushResult> {
    const failed = await this.rescue()
    if (failed)
      return {
        ok: false,
        error: failed.copied ? `${failed.error} Your version is kept in the page’s History.` : failed.error,
      }
    const page = this.parked.firstStranded()
    if (!page) return { ok: true }
    const error = `“${page.file}” in ${page.folder} has words that are not saved. Open that page to save them.`
    return { ok: false, error }
  }

  /** For whatever leads away from the page. Until `step` has ended it takes no input and its timers rest. */
  async withoutInput<T>(step: () => Promise<T>): Promise<T> {
    const letKeysGo = holdKeys()
    this.holds++
    this.settle()
    try {
      return await step()
    } finally {
      this.holds--
      this.settle()
      for (const wake of this.waitingForRelease.splice(0)) wake()
      letKeysGo()
    }
  }

  /**
   * Resolves when the requested page is shown and nothing holds it. Changes that the author did not type wait for this:
   * a hold may end with the pages renamed, read again, or left for another book. Never await it inside `withoutInput`.
   */
  async released(): Promise<void> {
    let shown: Promise<void>
    do {
      if (this.holds > 0) await new Promise<void>((wake) => this.waitingForRelease.push(wake))
      shown = this.shown
      await shown
    } while (this.holds > 0 || shown !== this.shown)
  }

  /**
   * Runs `rewrite`, which reads and writes a page that is not in the editor. Page switches and leaves queue behind it,
   * or it could save over words typed there meanwhile, or over a page that took the name. Call right after `released`.
   */
  whileClosed<T>(rewrite: () => Promise<T>): Promise<T> {
    return this.inTurn(rewrite)
  }

  /**
   * For an answer that takes seconds, in which the author may turn this page. The returned function then changes the
   * page where it is cached, and saves it. It returns whether the page was changed.
   */
  changingThisPage(): (change: PageChange) => Promise<boolean> {
    const page = this.open
    return async (change) => {
      await this.released()
      if (!page) return false
      if (this.open !== page) return this.inTurn(() => this.changeParked(page, change))
      const { editor } = this.view
      const changed = editor.isEditable && change(editor.state)
      if (changed) editor.view.dispatch(changed)
      return !!changed
    }
  }

  /** Writes the editor's version over the one made outside, which the store keeps in the page's history. */
  keepMine(): Promise<FlushResult> {
    this.autosave.stop()
    return this.inTurn(() => this.save(true))
  }

  /** Keeps the editor's version in the page's history and shows the file's. */
  useTheirs(): Promise<void> {
    return this.readAgain((page) => page.api.keepCopy(page.file, this.view.textOf(this.view.doc)))
  }

  /** The application itself has rewritten this page's file. */
  async rewritten(file: string): Promise<void> {
    if (this.open?.file === file) await this.readAgain()
    else this.forget(file)
  }

  /** Shows a text that is in the open page's file already, with the caret among the same words. */
  reload(text: string): void {
    if (!this.open) return
    const before = this.view.editor.state
    this.view.replaceText(text)
    caretAsBefore(this.view.editor, before)
    this.open.saved = this.view.doc
    this.open.text = text
    this.autosave.stop()
    this.publish({ ...SAVED, changedElsewhere: false, loadedToken: this.state.loadedToken + 1 })
  }

  /** Drops a page from the cache, so that it is read again when it is next opened. */
  forget(file: string): void {
    if (!this.wanted) return
    this.parked.take({ ...this.wanted, file })
    if (this.open?.file === file) this.open.forgotten = true
  }

  /** Whether the author has had this page open, and would see it as she left it. */
  isCached(file: string): boolean {
    return !!this.wanted && !!this.parked.at({ ...this.wanted, file })
  }

  /** The file of the page that is in the editor, which lags behind the current page while that loads. */
  get openFile(): string | undefined {
    return this.open?.file
  }

  /**
   * Saves the open page and runs `rename` without blocking input. Saves and leaves queue behind it, so none of them
   * writes to the old file. `rename` must call `renamed`. Does nothing when the page cannot be saved.
   */
  renameWhileTyping(file: string, rename: (api: BookApi) => Promise<{ retitled: boolean }>): Promise<void> {
    return this.inTurn(async () => {
      const page = this.open
      if (page?.file !== file || !(await this.save(false)).ok) return
      if (!(await rename(page.api)).retitled) return
      const text = await page.api.readChapter(page.file, false)
      // Words typed since the save win over the title line that the main process has written.
      if (this.view.differsFrom(page.saved)) return
      this.reload(text)
    })
  }

  renamed(moves: PageMove[]): void {
    this.needs.onMoved?.(moves)
    if (!this.wanted) return
    this.parked.move(this.wanted, moves)
    const move = moves.find(({ from }) => from === this.wanted?.file)
    if (!move || this.open?.file !== move.from) return
    this.open.file = move.to
    this.wanted = { ...this.wanted, file: move.to }
  }

  /** Looks whether another program has changed the open page. `files`, when it names any, is what changed. */
  async checkDisk(files: string[] = []): Promise<void> {
    for (const file of files) void this.checkParked(file).catch(() => {})
    if (this.checking || !this.open || (files.length > 0 && !files.includes(this.open.file))) return
    this.checking = true
    // A failed check is covered by the next one.
    await this.inTurn(() => this.followDisk()).catch(() => {})
    this.checking = false
  }

  private makeView(format: BookFormat): PageView {
    const editor = this.needs.makeEditor(format)
    editor.on('update', ({ transaction }) => {
      if (!transaction.docChanged || !this.open) return
      if (this.state.saveState !== 'unsaved') this.publish({ saveState: 'unsaved' })
      if (this.holds === 0) this.autosave.changed(AUTOSAVE_DELAY_MS)
    })
    return new PageView(editor, format)
  }

  private publish(change: Partial<PageSessionState>): void {
    this.state = { ...this.state, ...change }
    const unsaved = (this.open !== null && this.state.saveState !== 'saved') || !!this.parked.firstStranded()
    if (unsaved !== this.markedUnsaved) this.needs.unsaved.markUnsaved('page', unsaved)
    this.markedUnsaved = unsaved
    this.needs.onChange(this.state)
  }

  /** Input and timers run while a page is open and nothing holds it. */
  private settle(): void {
    const live = this.open !== null && this.holds === 0
    const takesInput = live && !this.readOnly
    this.view.takeInput(takesInput)
    if (takesInput !== this.state.takesInput) this.publish({ takesInput })
    this.watch.stop()
    this.autosave.stop()
    if (!live) return
    this.view.takeClaimedFocus()
    this.watch.start(FIRST_CHECK_MS)
    if (this.state.saveState === 'unsaved') this.autosave.changed(AUTOSAVE_DELAY_MS)
    else this.retryFailedSave()
  }

  /** A full or read-only disk may recover with no key pressed. A conflict waits for the author's choice. */
  private retryFailedSave(): void {
    if (this.holds === 0 && this.state.saveState === 'error' && !this.state.changedElsewhere) this.autosave.retry()
  }

  private async turnTo(place: PagePlace | null, focus: boolean): Promise<void> {
    const isOtherBook = place?.folder !== this.wanted?.folder || place?.format !== this.wanted?.format
    this.wanted = place
    this.takesFocus = focus
    if (!focus) this.view.releaseFocus()
    await this.withoutInput(() => this.inTurn(() => this.parkOpenPage()))
    if (isOtherBook) {
      this.parked.doubtAll()
      // Its extensions keep what a page that leaves the editor had, for the next page of the same book.
      this.view.replaceText('')
      this.view.editor.emit('bookLeft')
    }
    if (this.wanted !== place) return
    this.publish({ ...SAVED, unreadable: false, changedElsewhere: false })
    if (place) await this.load(place)
    else this.view.replaceText('')
  }

  private async parkOpenPage(): Promise<void> {
    const page = this.open
    if (!page) return
    const stranded = !(await this.secure(page))
    this.parked.put({ page, view: this.view.park(), stranded })
    this.open = null
    // ProseMirror reuses DOM nodes between equal documents, and would show this book's pictures in the next.
    if (this.wanted?.folder !== page.folder) this.view.replaceText('')
  }

  /** Returns whether the open page's words are on the disk now: in its file, or else in its history. */
  private async secure(page: Page): Promise<boolean> {
    // Once another book is open, a save would be refused.
    if (this.wanted?.folder !== page.folder) return !this.view.differsFrom(page.saved)
    return (await this.saveOrCopy())?.copied ?? true
  }

  private async saveOrCopy(): Promise<Rescued | null> {
    const page = this.open
    const result = await this.save(false)
    if (result.ok || !page) return null
    const text = this.view.textOf(this.view.doc)
    const copied = await page.api.keepCopy(page.file, text).then(
      () => true,
      () => false,
    )
    return { error: result.error, text, copied }
  }

  private async changeParked(page: Page, change: PageChange): Promise<boolean> {
    const parked = this.parked.entryOf(page)
    const changed = parked && page.folder === this.wanted?.folder && change(parked.view.state)
    if (!changed) return false
    parked.view.state = parked.view.state.apply(changed)
    const result = await this.write(page, parked.view.state.doc, false).catch(() => null)
    // Opening the page tries a failed save again.
    parked.stranded = !result?.ok
    this.publish({})
    return true
  }

  /** The author would begin to type in the old text, and be asked for a version at once. */
  private async checkParked(file: string): Promise<void> {
    const parked = this.wanted && this.parked.at({ ...this.wanted, file })
    if (parked && (await parked.page.api.chapterChangedOnDisk(file))) parked.doubted = true
  }

  private async load(place: PagePlace): Promise<void> {
    if (place.format !== this.view.format) {
      const { editor } = this.view
      this.view = this.makeView(place.format)
      this.publish({ editor: this.view.editor })
      editor.destroy()
    }
    const parked = this.parked.take(place)
    if (parked && (parked.stranded || !parked.doubted)) return this.unpark(parked)
    try {
      const api = this.needs.api.forBook(place.folder)
      const text = await api.readChapter(place.file)
      if (this.wanted !== place) return
      if (parked) {
        this.unpark(parked)
        return parked.page.text === text ? undefined : this.reload(text)
      }
      this.openWith(() => {
        this.view.replaceText(text)
        this.view.scrollTo(0)
        caretToFirstText(this.view.editor)
        return { ...place, api, saved: this.view.doc, text }
      })
    } catch (failure) {
      if (this.wanted !== place) return
      this.view.replaceText('')
      this.settle()
      this.publish({
        saveState: 'error',
        saveError: `Could not open this page: ${errorText(failure)}`,
        unreadable: true,
      })
    }
  }

  private unpark({ page, view }: Parked): void {
    this.openWith(() => {
      this.view.restore(view)
      return page
    })
  }

  private openWith(fill: () => Page): void {
    // Before loading the text, because Chromium lays it out again when it becomes editable.
    this.view.takeInput(this.holds === 0 && !this.readOnly)
    const page = fill()
    this.open = page
    const saveState = this.view.differsFrom(page.saved) ? 'unsaved' : 'saved'
    this.publish({ saveState, loadedToken: this.state.loadedToken + 1, openedToken: this.state.openedToken + 1 })
    if (this.takesFocus) this.view.claimFocus()
    this.settle()
  }

  private async save(keepMine: boolean): Promise<FlushResult> {
    const page = this.open
    if (!page) return { ok: true }
    const { doc } = this.view
    let result: SaveResult
    try {
      if (!keepMine && !this.view.differsFrom(page.saved)) {
        this.publish(SAVED)
        return { ok: true }
      }
      this.publish({ saveState: 'saving' })
      result = await this.write(page, doc, keepMine)
    } catch (failure) {
      result = { ok: false, error: errorText(failure) }
    }

    if (!result.ok) {
      const error = result.error || 'Could not save'
      const changedElsewhere = result.changedElsewhere ?? this.state.changedElsewhere
      this.publish({ saveState: 'error', saveError: error, changedElsewhere })
      this.retryFailedSave()
      return { ok: false, error }
    }
    const typedMeanwhile = this.view.doc !== doc
    this.publish({ saveState: typedMeanwhile ? 'unsaved' : 'saved', saveError: null, changedElsewhere: false })
    if (typedMeanwhile && this.holds === 0) this.autosave.changed(AUTOSAVE_DELAY_MS)
    return { ok: true }
  }

  private async write(page: Page, doc: Node, keepMine: boolean): Promise<SaveResult> {
    const text = this.view.textOf(doc)
    const result = await page.api.saveChapter(page.file, text, keepMine)
    if (!result.ok) return result
    if (result.madeAgain) this.needs.onMadeAgain?.(page.file)
    page.saved = doc
    page.text = text
    return result
  }

  private readAgain(first?: (page: Page) => Promise<void>): Promise<void> {
    return this.withoutInput(() =>
      this.inTurn(async () => {
        if (!this.open) return
        await first?.(this.open)
        this.reload(await this.open.api.readChapter(this.open.file))
      }),
    )
  }

  // The main process refuses a save while the file differs from the text that the editor was shown. So it is told of the
  // new text only once that is in the editor: the author may have begun to type.
  private async followDisk(): Promise<void> {
    const page = this.open
    if (!page || this.holds > 0) return
    const { api } = page
    if (!(await api.chapterChangedOnDisk(page.file))) return
    const text = await api.readChapter(page.file, false)
    if (this.holds > 0) return
    if (this.view.differsFrom(page.saved)) return this.publish({ changedElsewhere: true })
    this.reload(text)
    await api.chapterShown(page.file, text)
  }
}
