// The window's copy of the open book, and which of its pages is the current one.

import { fileAfter } from '../../../shared/book/pages/pageRecords'
import type { NewPage, PageMove } from '../../../shared/book/pages/pages'
import { hasPage, type ProjectRecord } from '../../../shared/book/project'
import type { Api, BookApi } from '../../../shared/channels/mainWindow'
import type { DraftInspection } from '../../../shared/draft/draft'
import { pageToOpen } from './pageToOpen'

export interface BookSessionState {
  project: ProjectRecord | null
  /** The file of the page that the editor shows. */
  current: string | null
}

/** How the page in the editor follows what happens to the book. */
export interface PageHooks {
  /** Saves the page, or fails. The author may go on typing. */
  beforeLeave(): Promise<void>
  /** Saves the page, then runs `step` while it takes no input. Fails without running it when the page cannot be saved. */
  leave<T>(step: () => Promise<T>): Promise<T>
  /** As `leave`, but saves all other unsaved work of the book too. */
  leaveBook<T>(step: () => Promise<T>): Promise<T>
  renamed(moves: PageMove[]): void
  /** The main process has rewritten the page's heading. */
  retitled(file: string): Promise<void>
  forget(file: string): void
}

interface Needs {
  api: Api
  page: PageHooks
  /** `vanished` is the page that was current, when another program has taken it away. */
  onChange(state: BookSessionState, vanished?: string): void
  /** Comes before the `onChange` with the new folder. */
  onFolderRenamed?(from: string, to: string): void
}

type Answer = ProjectRecord | null | undefined

export class BookSession {
  state: BookSessionState = { project: null, current: null }
  /** Resolves when every pending open has finished or failed. */
  opening: Promise<unknown> = Promise.resolve()
  /** `api.forBook` of the open book. Without a book its requests are refused. */
  api: BookApi
  private readonly page: PageHooks
  private renaming?: Promise<unknown>

  constructor(private readonly needs: Needs) {
    this.api = needs.api.forBook('')
    this.page = needs.page
  }

  /** Opens the book that was open last, unless the author is quicker with another. */
  async start(lastBook = this.needs.api.reopenLastFolder()): Promise<void> {
    const project = await this.expecting(lastBook)
    if (project && !this.state.project) this.opened(project)
  }

  /**
   * The one way to another book: saves all work, sends the request that opens a book in the main process, and shows
   * the book that it returns, if any.
   */
  open<Opened extends Answer>(request: () => Promise<Opened>): Promise<Opened> {
    return this.openWith(request, (project) => project)
  }

  /**
   * As `open`, for a request whose answer is more than a book, or something else instead. It may have renamed pages of the
   * open one.
   */
  openWith<T>(
    request: () => Promise<T>,
    bookOf: (answer: T) => Answer,
    movesIn: (answer: T) => PageMove[] = () => [],
  ): Promise<T> {
    return this.page.leaveBook(async () => {
      const answer = await this.expecting(request())
      const project = bookOf(answer)
      if (project) this.opened(project, movesIn(answer))
      return answer
    })
  }

  /** Returns the draft when the chosen folder holds one instead of a book. The open book then stays. */
  async openFolder(): Promise<DraftInspection | undefined> {
    const answer = await this.openWith(
      () => this.needs.api.openFolder(),
      (answer) => (answer && 'importDraft' in answer ? null : answer),
    )
    return answer && 'importDraft' in answer ? answer.importDraft : undefined
  }

  /** Only the window's copy: the caller sends `closeBook`. */
  closeBook(): void {
    this.publish({ project: null, current: null })
  }

  /** After a request that may have closed the book in the main process, even if it then failed. */
  async followClose(): Promise<void> {
    if ((await this.needs.api.refreshProject().catch(() => undefined)) === null) this.closeBook()
  }

  /**
   * Takes a fresh record of the open book; a late one of another book is dropped. Pass `page` when the application
   * itself has renamed or removed the current page, or the author is told that it has vanished.
   */
  adoptProject(project: Answer, page?: string | null): void {
    if (!this.isOpen(project)) return
    const vanished = page === undefined ? this.pageGoneFrom(project) : undefined
    const moves = this.renamedElsewhere(project)
    if (moves.length > 0) this.page.renamed(moves)
    const wanted = page ?? this.state.current
    this.publish({ project, current: pageToOpen(project, wanted && fileAfter(moves, wanted)) }, vanished)
  }

  /** Adopts the book in which a page has a new file. */
  moved(from: string, { project, file }: { project: ProjectRecord; file: string }): void {
    if (!this.isOpen(project)) return
    // First, so that the editor holds the page under its new name by the time it is asked for it.
    this.page.renamed([{ from, to: file }])
    this.adoptProject(project, this.state.current === from ? file : this.state.current)
  }

  select(file: string): Promise<void> {
    const folder = this.state.project?.folder
    return this.page.leave(async () => {
      if (this.state.project?.folder === folder) this.adoptProject(this.state.project, file)
    })
  }

  /**
   * Leaves the page for a request that renames pages long before it returns, and whose `step` adopts the book. Until
   * then `refresh` waits, or it would tell the author that the current page has vanished.
   */
  whileRenaming<T>(step: (api: BookApi) => Promise<T>): Promise<T> {
    const result = this.changing(step)
    const ended = Promise.allSettled([this.renaming, result]).then(() => {
      if (this.renaming === ended) this.renaming = undefined
    })
    this.renaming = ended
    return result
  }

  async refresh(): Promise<void> {
    while (this.renaming) await this.renaming
    if (await this.refreshUnlessPageGone()) return
    // The page's file was deleted outside. Unsaved words recreate it, or else keep the page on screen.
    await this.page.beforeLeave()
    if (await this.refreshUnlessPageGone()) return
    await this.page.leave(async () => {
      const project = await this.needs.api.refreshProject()
      const gone = this.pageGoneFrom(project)
      if (gone) this.page.forget(gone)
      this.adoptProject(project)
    })
  }

  /** Returns the new page's file. */
  async createPage(page: NewPage): Promise<string | null> {
    if (!this.state.project) return null
    return this.changing(async (api) => {
      const { project, file } = await api.createPage(page)
      if (this.isOpen(project)) {
        // The name may have been another page's, which is in the Trash or was taken away outside the application.
        this.page.forget(file)
        this.page.renamed([{ from: '', to: file }])
      }
      this.adoptProject(project, file)
      return file
    })
  }

  renameChapter(file: string, name: string): Promise<void> {
    return this.changing(async (api) => {
      const answer = await api.renameChapter(file, name)
      this.moved(file, answer)
      if (answer.retitled && this.isOpen(answer.project)) await this.page.retitled(answer.file)
    })
  }

  movePage(file: string, to: 'notes' | 'journal'): Promise<void> {
    return this.changing(async (api) => this.moved(file, await api.movePage(file, to)))
  }

  deleteChapter(file: string): Promise<void> {
    return this.changing(async (api) => {
      const project = await api.deleteChapter(file)
      if (this.isOpen(project)) this.page.forget(file)
      this.adoptProject(project, this.state.current)
    })
  }

  /** Shows the new order at once, and the old one again if the main process refuses it. */
  async reorder(files: string[]): Promise<void> {
    const before = this.state.project
    if (!before) return
    this.showOrder(files)
    try {
      this.adoptProject(await this.api.reorderChapters(files))
    } catch (failure) {
      // Only the order: the book may have changed otherwise since.
      if (this.isOpen(before)) this.showOrder(before.chapters.map(({ file }) => file))
      throw failure
    }
  }

  private showOrder(files: string[]): void {
    const { project } = this.state
    if (!project) return
    const place = (file: string) => (files.includes(file) ? files.indexOf(file) : files.length)
    this.adoptProject({ ...project, chapters: project.chapters.toSorted((a, b) => place(a.file) - place(b.file)) })
  }

  renameBookFolder(name: string): Promise<void> {
    const folder = this.state.project?.folder
    const { api } = this
    return this.page.leaveBook(async () => {
      const project = await api.renameBookFolder(name)
      if (folder && folder !== project.folder) this.needs.onFolderRenamed?.(folder, project.folder)
      if (this.state.project?.folder === folder)
        this.publish({ project, current: pageToOpen(project, this.state.current) })
    })
  }

  async setFormat(...args: Parameters<BookApi['setFormat']>): Promise<void> {
    await this.changing(async (api) => this.adoptProject(await api.setFormat(...args)))
  }

  readonly setPageKind = this.adopting((api) => api.setPageKind)
  readonly setPageStart = this.adopting((api) => api.setPageStart)
  readonly setPageSide = this.adopting((api) => api.setPageSide)
  readonly setPageSpaced = this.adopting((api) => api.setPageSpaced)
  readonly setPageStatus = this.adopting((api) => api.setPageStatus)
  readonly setPageStatuses = this.adopting((api) => api.setPageStatuses)
  readonly setPageNumbered = this.adopting((api) => api.setPageNumbered)
  readonly setPageLeftOut = this.adopting((api) => api.setPageLeftOut)
  readonly setPageSetup = this.adopting((api) => api.setPageSetup)
  readonly setBookSettings = this.adopting((api) => api.setBookSettings)
  readonly setBookMeta = this.adopting((api) => api.setBookMeta)
  readonly setBookNamed = this.adopting((api) => api.setBookNamed)
  readonly checkTranslationPage = this.adopting((api) => api.checkTranslationPage)
  readonly setChallenge = this.adopting((api) => api.setChallenge)

  /** These name a book of the shelf, which need not be the open one. */
  async setBookSeries(...args: Parameters<Api['setBookSeries']>): Promise<void> {
    this.adoptProject(await this.needs.api.setBookSeries(...args))
  }

  async setBookShelf(...args: Parameters<Api['setBookShelf']>): Promise<void> {
    this.adoptProject(await this.needs.api.setBookShelf(...args))
  }

  /** Leaves the page for a change of the book that is open now, whichever is open once the page is saved. */
  private changing<T>(step: (api: BookApi) => Promise<T>): Promise<T> {
    const { api } = this
    return this.page.leave(() => step(api))
  }

  /** An operation that leaves the page alone: it sends its request, then adopts and returns the book. */
  private adopting<Args extends unknown[]>(request: (api: BookApi) => (...args: Args) => Promise<ProjectRecord>) {
    return async (...args: Args) => {
      const project = await request(this.api)(...args)
      this.adoptProject(project)
      return project
    }
  }

  private async refreshUnlessPageGone(): Promise<boolean> {
    const project = await this.needs.api.refreshProject()
    if (this.pageGoneFrom(project)) return false
    if (JSON.stringify(project) !== JSON.stringify(this.state.project)) this.adoptProject(project)
    return true
  }

  /** The current page, when this reading of the open book does not have it. */
  private pageGoneFrom(project: Answer): string | undefined {
    const { current } = this.state
    if (!current || !this.isOpen(project)) return undefined
    return hasPage(project, fileAfter(this.renamedElsewhere(project), current)) ? undefined : current
  }

  /** The pages of a translation that were renamed since the last reading: the connector does that without the window. */
  private renamedElsewhere(project: ProjectRecord): PageMove[] {
    const before = this.state.project
    const moves = project.translation?.renamed ?? []
    return moves.filter(
      ({ from, to }) => before && hasPage(before, from) && !hasPage(before, to) && !hasPage(project, from),
    )
  }

  private expecting<T>(answer: Promise<T>): Promise<T> {
    this.opening = Promise.allSettled([this.opening, answer]).then(() => {})
    return answer
  }

  private isOpen(project: Answer): project is ProjectRecord {
    return !!project && project.folder === this.state.project?.folder
  }

  private opened(project: ProjectRecord, moves: PageMove[] = []): void {
    const isOpen = this.isOpen(project)
    if (isOpen && moves.length > 0) this.page.renamed(moves)
    const page = (isOpen && this.state.current && fileAfter(moves, this.state.current)) || project.lastPage
    this.publish({ project, current: pageToOpen(project, page) })
  }

  private publish(state: BookSessionState, vanished?: string): void {
    const isOtherPage = state.current !== this.state.current || !this.isOpen(state.project)
    if (state.project?.folder !== this.state.project?.folder)
      this.api = this.needs.api.forBook(state.project?.folder ?? '')
    this.state = state
    this.needs.onChange(state, vanished)
    if (state.current && isOtherPage) this.api.rememberPage(state.current).catch(() => {})
  }
}
