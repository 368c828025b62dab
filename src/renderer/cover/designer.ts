// The Cover Designer while its screen is open: the design, its history and saving, the selection and the running task.

import { createStore, type StoreApi } from 'zustand'
import type { BookMeta } from '../../shared/book/details/details'
import { isSpiral } from '../../shared/book/paper/bindings'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import type { ProjectRecord } from '../../shared/book/project'
import type { CoverExport, KeptCover } from '../../shared/channels/cover'
import type { BookApi } from '../../shared/channels/mainWindow'
import { boundByLanguage } from '../../shared/cover/boundSide'
import { cleanDesign, cleanPages, MAX_LAYERS } from '../../shared/cover/cleanDesign'
import { COVER_FILE, type CoverDesign, type CoverLayer } from '../../shared/cover/design'
import type { CoverView } from '../../shared/cover/geometry'
import { joinedWholePhoto } from '../../shared/cover/photos'
import { type COVER_EXPORT_KINDS, uploadPictureOf } from '../../shared/cover/printedCover'
import { DEFAULT_SCHEME } from '../../shared/cover/schemes'
import type { LookEntry } from '../../shared/cover/seriesLooks'
import { type BoxTexts, boxTexts, withNewerWords } from '../../shared/cover/words'
import { errorText, refuse } from '../../shared/errors'
import { isReadOnly } from '../../shared/house/houseCopy'
import { notHeld } from '../../shared/house/refusals'
import { parseJson } from '../../shared/values'
import { type FocusPlace, focusIsNowhere, focusPlace, returnTo } from '../design/focusPlace'
import { readLocal, writeLocal } from '../design/localStorage'
import { ConfirmQuestion } from '../design/questions'
import { detailsOf, shownDetails } from '../details/state'
import type { Autosave } from '../editor/session/unsavedWork'
import { listen } from '../root/follow'
import type { Root } from '../root/store'
import { layerIdOf, withColorAsIn } from './colorEdits'
import { changeLayer, type LayerChanges, layerOf, normalized, type PhotoSide } from './edits'
import { mapped, NO_HISTORY, recorded, redone, type UndoHistory, undone } from './undoHistory'

const SAVE_MS = 500
export const STORAGE_KEYS = {
  designTab: 'cover.designTab',
  folded: 'cover.folded.4',
  openGroup: 'cover.openGroup',
  treeHeight: 'cover.treeHeight',
  swatches: 'cover.swatches.1',
  barPinned: 'cv-words-bar-pinned',
}

export type Format = (typeof COVER_EXPORT_KINDS)[number]['id']
/** One of the author's templates. It has no design when that could not be read. */
export type Look = LookEntry & { design?: CoverDesign }

export interface Notice {
  at: 'files' | 'templates' | 'themes' | 'template' | 'photo' | 'back' | 'earlier' | 'echo'
  text: string
  made?: CoverExport
}

export interface DesignerState {
  /** The last that the window had of this book, so that a task that outlasts the screen never reads another's. */
  project: ProjectRecord
  meta: BookMeta
  loaded: boolean
  design: CoverDesign | null
  history: UndoHistory<CoverDesign>
  pageCount: number | null
  /** The book is published, and Edit Anyway has not been pressed. Most callers want `isLocked`. */
  publishedLock: boolean
  saveError: string | null

  busy: string | null
  notice: Notice | null
  problem: string | null
  dialog: { id: 'proof' } | { id: 'saveLook'; name: string } | { id: 'editLook'; key: string } | null

  /** Read it with `viewOf`: a spiral-bound book has only a front. */
  view: CoverView
  mode: 'upload' | 'design' | 'finish'
  selectedId: string | null
  typingId: string | null
  /** The open picker, or with `swatch` the swatch editor. `before` is the design when it opened. */
  colorEdit: { key: string; before: CoverDesign; swatch?: number } | null
  photoSide: PhotoSide
  folded: string[]
  chosenFormat: Format | null
  chosenScheme: string
  chosenLook: string
  exportFolder: string | null

  keptCopies: KeptCover[]
  looks: Look[]
  /** By file. Drawings have none. */
  pixelWidths: Record<string, number>
  /** Rises when the uploaded cover's picture is drawn again. */
  uploadTick: number
}

export const sizeOf = ({ project }: DesignerState) => project.pageSetup.size
export const hasWrap = ({ project }: DesignerState) => !isSpiral(project.pageSetup)
export const viewOf = (state: DesignerState): CoverView => (hasWrap(state) ? state.view : 'front')
/** A house copy that has not checked its cover out. That can change while the screen is open. */
export const isNotHeld = ({ project }: DesignerState) => isReadOnly(project, 'cover')
export const isLocked = (state: DesignerState) => state.publishedLock || isNotHeld(state)
export const cannotChange = (state: DesignerState) => state.busy !== null || isLocked(state)
/** A finished cover file of the author's own is the cover. */
export const isSetAside = ({ meta }: DesignerState) => !!meta.printCover

/** The picture of the finished cover, or the empty text. */
export function uploadUrl({ meta: { printCover }, uploadTick }: DesignerState): string {
  return printCover && `${bookFileUrl(uploadPictureOf(printCover))}-${uploadTick}`
}

export function selectedLayer(state: DesignerState): CoverLayer | undefined {
  return isSetAside(state) ? undefined : layerOf(state.design, state.selectedId)
}

/** For what only shows once there is a design. It never goes back to none. */
export function designOf({ design }: DesignerState): CoverDesign {
  return design ?? refuse('This cover has no design yet.')
}

/** The design as its files are made. Its own `pages` stop at what KDP binds, but other printers take thicker books. */
export function printedDesign(state: DesignerState): CoverDesign {
  const design = designOf(state)
  return { ...design, pages: Math.max(design.pages, state.pageCount ?? 0) }
}

function readFoldedGroups(): string[] {
  const stored = parseJson(readLocal(STORAGE_KEYS.folded) ?? '')
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : ['box']
}

/** A task disables the button that began it, which then loses the focus. The start screen's are gone afterwards. */
function goOnFrom(place: FocusPlace): void {
  returnTo(place)
  if (focusIsNowhere() && !place.element?.isConnected)
    document.querySelector<HTMLElement>('.cover-canvas')?.focus({ preventScroll: true })
}

export class Designer {
  readonly store: StoreApi<DesignerState>
  readonly api: BookApi
  private readonly autosave: Autosave<CoverDesign>
  private lookRequests = 0
  /** The words as last loaded or saved. By them a save tells ours from those that the connector has put in since. */
  private seen: BoxTexts = {}

  constructor(
    readonly root: () => Root,
    project: ProjectRecord,
  ) {
    this.api = root().api.forBook(project.folder)
    this.autosave = root().unsavedWork.autosave<CoverDesign>('cover', project.folder, {
      delay: SAVE_MS,
      save: async (design, api) => {
        await api.coverSave(design, this.seen)
        this.seen = boxTexts(design)
      },
      onChange: ({ error }) => this.set({ saveError: error }),
    })
    this.store = createStore<DesignerState>(() => ({
      project,
      meta: shownDetails(root()),
      loaded: false,
      design: null,
      history: NO_HISTORY,
      pageCount: null,
      publishedLock: false,
      saveError: this.autosave.error,
      busy: null,
      notice: null,
      problem: null,
      dialog: null,
      view: 'wrap',
      mode: 'design',
      selectedId: null,
      typingId: null,
      colorEdit: null,
      photoSide: 'front',
      folded: readFoldedGroups(),
      chosenFormat: null,
      chosenScheme: DEFAULT_SCHEME,
      chosenLook: '',
      exportFolder: null,
      keptCopies: [],
      looks: [],
      pixelWidths: {},
      uploadTick: 0,
    }))
  }

  get state(): DesignerState {
    return this.store.getState()
  }

  /** The newest design, whatever has been drawn so far. */
  get design(): CoverDesign {
    return designOf(this.state)
  }

  set(change: Partial<DesignerState>): void {
    this.store.setState(change)
  }

  /** Loads the cover and follows it. Returns the function that stops that and saves what is pending. */
  start(): () => void {
    const { api, showNotice } = this.root()
    void (this.state.loaded ? this.takeOutsideChange().catch(() => {}) : this.load())
    void this.reloadLooks()
    const stops = [
      listen('focus', () => void this.reloadPageCount().catch(() => {})),
      api.onBookChanged(({ files }) => {
        if (files.some((file) => file.endsWith(`/${COVER_FILE}`))) void this.takeOutsideChange().catch(() => {})
      }),
    ]
    return () => {
      for (const stop of stops) stop()
      this.autosave.flush().catch((failure) => showNotice(`The cover could not be saved. ${errorText(failure)}`))
    }
  }

  private async load(): Promise<void> {
    // Left by the last visit to this screen, and newer than the file.
    const { pending } = this.autosave
    try {
      const { design, pages, locked } = await this.api.coverLoad()
      this.seen = boxTexts(design)
      this.set({ loaded: true, publishedLock: locked, design: this.asShown(pending ?? design) })
      this.setPageCount(pages)
    } catch (failure) {
      this.set({ loaded: true, design: pending ?? null, problem: errorText(failure) })
    }
  }

  private asShown(stored: CoverDesign | null): CoverDesign | null {
    return stored && boundByLanguage(joinedWholePhoto(stored, sizeOf(this.state)), this.state.meta.language)
  }

  private async reloadPageCount(): Promise<void> {
    this.setPageCount((await this.api.coverLoad()).pages)
  }

  /** Our own saves come back this way too, and must not overwrite what was typed since. */
  private async takeOutsideChange(): Promise<void> {
    const before = this.state.design
    if (this.autosave.pending) return
    const design = this.asShown((await this.api.coverLoad()).design)
    if (!design || this.state.design !== before) return
    const json = (value: unknown) => JSON.stringify(cleanDesign(value))
    if (json(design) === json(before)) return
    this.seen = boxTexts(design)
    // Into the earlier steps too, or undoing a move would bring the old words back with it.
    const history = mapped(this.state.history, (step) => withNewerWords(step, boxTexts(before), this.seen))
    this.set({ design: this.withPageCount(design), history })
  }

  setPageCount(pageCount: number | null): void {
    this.set({ pageCount })
    const { design } = this.state
    if (design && this.withPageCount(design) !== design) this.show(design)
  }

  private withPageCount(design: CoverDesign): CoverDesign {
    const pages = cleanPages(this.state.pageCount || design.pages)
    return pages === design.pages ? design : { ...design, pages }
  }

  /** Without a step, for what the designer does by itself. A locked cover only looks so: it is not saved. */
  show(given: CoverDesign, history = this.state.history): void {
    const design = this.withPageCount(given)
    this.set({ design, history })
    if (!isLocked(this.state)) this.autosave.set(design)
  }

  /** Takes a new design and saves it soon. Returns false when it is refused. */
  commit(next: CoverDesign, undoable = true): boolean {
    const { design, history, meta } = this.state
    if (next === design) return true
    if (isLocked(this.state)) {
      if (undoable) void this.askToUnlock()
      return false
    }
    // A save would drop the layers past the limit without a word.
    if (next.layers.length > MAX_LAYERS) {
      this.set({ problem: `A cover holds at most ${MAX_LAYERS} layers. Remove one in Layers first.` })
      return false
    }
    const steps = undoable && design ? recorded(history, design, Date.now()) : history
    this.show(normalized(next, sizeOf(this.state), meta, design?.bound), steps)
    return true
  }

  update(changes: Partial<CoverDesign>, undoable = true): boolean {
    return this.commit({ ...this.design, ...changes }, undoable)
  }

  updateLayer(id: string, changes: LayerChanges, undoable = true): boolean {
    return this.commit(changeLayer(this.design, id, changes), undoable)
  }

  /** Saves the design, and the Book Details whose words it shows. Rejects when either cannot be saved. */
  async flush(): Promise<void> {
    await Promise.all([this.autosave.flush(), this.details()?.flush()])
  }

  undo(): void {
    this.travel(undone)
  }

  redo(): void {
    this.travel(redone)
  }

  // Not through `commit`: an earlier design without a bound side would take the present one.
  private travel(step: typeof undone): void {
    if (!this.state.design || isSetAside(this.state)) return
    this.closeColorEdit()
    const to = step(this.state.history, this.design)
    if (to) this.show(to.value, to.history)
  }

  select(id: string | null = null): void {
    const { selectedId, colorEdit, folded, design } = this.state
    const layer = layerOf(design, id)
    if (layer) {
      writeLocal(STORAGE_KEYS.openGroup, layer.panel)
      this.set({ mode: 'design' })
    }
    if (id === selectedId) return
    this.set({ selectedId: id, typingId: null, folded: layer ? folded.filter((group) => group !== 'box') : folded })

    const colored = colorEdit && layerIdOf(colorEdit.key)
    if (!colored || colored === id) return
    this.closeColorEdit()
    if (layer && layer.kind !== 'image' && colorEdit.swatch === undefined) this.openColorEdit(layer.id)
  }

  openColorEdit(key: string, swatch?: number): void {
    this.closeColorEdit()
    this.set({ colorEdit: { key, swatch, before: this.design } })
  }

  /** The previews made no undo step, so the colour that stays gets its step here. */
  closeColorEdit(): void {
    const { colorEdit, history } = this.state
    if (!colorEdit) return
    const before = withColorAsIn(this.design, colorEdit.key, colorEdit.before)
    this.set({ colorEdit: null, history: before === this.design ? history : recorded(history, before) })
  }

  /** One task at a time. Its failure becomes the problem line. */
  async runTask(name: string, work: () => Promise<unknown>): Promise<void> {
    if (this.state.busy) return
    const place = focusPlace()
    this.set({ busy: name, problem: null, notice: null })
    try {
      await work()
    } catch (failure) {
      this.set({ problem: errorText(failure) })
    } finally {
      this.set({ busy: null })
      requestAnimationFrame(() => goOnFrom(place))
    }
  }

  say(at: Notice['at'], text: string, made?: CoverExport): void {
    this.set({ notice: { at, text, made } })
  }

  /** False at once while another question is open. */
  async ask(title: string, says: string, yes: string): Promise<boolean> {
    const { question, ask } = this.root()
    return !question && !!(await ask(ConfirmQuestion, { title, says, yes, width: 460 }))
  }

  /** Resolves to whether the cover is unlocked afterwards. */
  async askToUnlock(): Promise<boolean> {
    if (isNotHeld(this.state)) {
      this.root().showRefusal(notHeld('cover'))
      return false
    }
    const copy = this.state.design
      ? ' A copy of the cover as it is now is kept first, under Earlier covers, to put back.'
      : ''
    const says = `This book is published: a changed cover means making its cover files again and uploading them to the store.${copy} The cover stays open to change until Folvane is closed.`
    if (!(await this.ask('Edit a published cover?', says, 'Edit Anyway'))) return false
    await this.runTask('unlock', async () => {
      await this.api.coverUnlock()
      this.set({ publishedLock: false })
      await this.reloadKeptCopies()
    })
    return !isLocked(this.state)
  }

  /** For a command that must not even begin while the cover is locked. */
  stoppedByLock(): boolean {
    if (isLocked(this.state)) void this.askToUnlock()
    return isLocked(this.state)
  }

  /** A task may end after another book has opened, and must not write into that one's details. */
  async updateDetails(patch: Partial<BookMeta>): Promise<void> {
    this.details()?.updateDetails(patch)
    await this.details()?.flush()
  }

  private details() {
    return this.root().project?.folder === this.state.project.folder ? detailsOf(this.root()) : undefined
  }

  async keepCoverCopy(why: string): Promise<void> {
    await this.flush()
    await this.api.coverKeepCopy(why)
    await this.reloadKeptCopies()
  }

  async reloadKeptCopies(): Promise<void> {
    this.set({ keptCopies: await this.api.coverHistory().catch(() => []) })
  }

  async reloadLooks(): Promise<void> {
    const { api } = this.root()
    const request = ++this.lookRequests
    const entries = await api.coverSeriesLooks().catch(() => [])
    const looks = await Promise.all(
      entries.map(async (entry) => ({
        ...entry,
        design: (await api.coverSeriesLook(entry.key).catch(() => null))?.design,
      })),
    )
    if (request === this.lookRequests) this.set({ looks })
  }
}
