// An author's book and the reviews that come to it, in the main window without its screens.

import { join } from 'node:path'
import { packBook } from '../../src/core/exchange/packBook'
import { recordSending } from '../../src/core/exchange/sendings'
import { parsePageText } from '../../src/renderer/editor/formats/pageText'
import { rewritePage } from '../../src/renderer/editor/review/accepting/putBack'
import { reviewFromEditedCopy } from '../../src/renderer/editor/review/fromCopy/editedCopy'
import { suggestionItems } from '../../src/renderer/editor/review/liveSuggestions'
import { acceptSuggestions, rejectSuggestions } from '../../src/renderer/editor/review/suggestions'
import { decideAllInBook } from '../../src/renderer/reviews/decideAll'
import { openReviewFile } from '../../src/renderer/reviews/intake'
import { placeWaiting } from '../../src/renderer/reviews/openPage'
import { reviewsOf } from '../../src/renderer/reviews/state'
import type { Root } from '../../src/renderer/root/store'
import type { SuggestedEdit } from '../../src/shared/reviews/review'
import { startedRoot } from './startedRoot'
import { tempBook } from './tempBook'
import { tempFolder } from './tempFolder'
import { testHost } from './testHost'

export type Edit = Partial<SuggestedEdit>
export const edit = (page: string, find: string, replace: string): Edit => ({ page, find, replace, reason: '' })

export const highlight = (page: string, find: string, reason: string): Edit => ({ page, find, reason, mark: true })

const fileOf = (page: string) => `Chapters/${page}.md`
/** Its paragraphs, without the title. */
export type Pages = Record<string, string[]>

/** A book that has gone to an editor, with these chapters and these keys in its book.json. */
export async function reviewedBook(sent: Pages, keys: object = {}) {
  const textOf = (title: string, lines: string[]) => `${[`# ${title}`, ...lines].join('\n\n')}\n`
  const book = await tempBook(
    Object.fromEntries(Object.entries(sent).map(([page, lines]) => [fileOf(page), textOf(page, lines)])),
    { order: Object.keys(sent).map((page) => `${page}.md`), ...keys },
  )
  const pack = await packBook(book.project)
  await recordSending(book.root, pack)
  const main = await testHost({ settings: { plainFileWarningOff: true } })

  function openWindow() {
    const { store, root } = startedRoot({ ...main.api, managesHouses: false })
    const notices: string[] = []
    store.subscribe(({ notice }, before) => {
      if (notice && notice !== before.notice) notices.push(notice)
    })
    return { root, notices }
  }
  let window = openWindow()
  const root = (): Root => window.root()
  const changes = () => [...reviewsOf(root()).changes.values()]
  const marks = () => suggestionItems(root().editor.state)

  async function openBook() {
    await root().bookSession.opening
    main.shell.openAnswers.push([book.root])
    await root().openFolder()
    await root().pageSession.shown
  }
  await openBook()

  async function open(page: string) {
    await root().selectPage(fileOf(page))
    await root().pageSession.shown
    await placeWaiting(root())
  }
  /** All marks of the page that is open, or those that bring or cut these words. */
  async function decide(by: typeof acceptSuggestions, words = '') {
    const ids = marks().flatMap(({ id, original, replace }) => (`${original}\n${replace}`.includes(words) ? id : []))
    by(root().editor, ids)
    await root().beforeLeave()
  }
  return {
    ...book,
    window: root,
    changes,
    marks,
    notices: () => window.notices,
    statuses: () => changes().map(({ status }) => status),
    open,
    accept: (words?: string) => decide(acceptSuggestions, words),
    reject: (words?: string) => decide(rejectSuggestions, words),
    decideAll: async (decision: 'accepted' | 'rejected') => {
      await decideAllInBook(root(), decision)
      await root().beforeLeave()
    },
    async undo() {
      root().editor.commands.undo()
      await root().beforeLeave()
    },
    async redo() {
      root().editor.commands.redo()
      await root().beforeLeave()
    },
    /** As she writes on a page: what stays is not touched. */
    async rewrite(page: string, lines: string[]) {
      await root().selectPage(fileOf(page))
      await root().pageSession.shown
      const { editor } = root()
      rewritePage(editor, parsePageText(textOf(page, lines), 'markdown', editor.schema))
      await root().beforeLeave()
    },
    async review(edits: Edit[], more: object = {}) {
      const review = { format: 2, handoffId: pack.handoff.id, bookVersion: 1, editor: 'Hugh', edits, ...more }
      main.shell.openAnswers.push([join(tempFolder({ 'a.kvreview': JSON.stringify(review) }), 'a.kvreview')])
      await openReviewFile(root())
    },
    /** His copy comes back with these chapters, some with new titles. */
    async returned(pages: Pages, titles: Record<string, string> = {}) {
      const textsOf = (all: Pages, titles: Record<string, string> = {}) =>
        Object.fromEntries(
          Object.entries(all).map(([page, lines]) => [fileOf(page), textOf(titles[page] ?? page, lines)]),
        )
      const [base, now] = [textsOf(sent), textsOf(pages, titles)]
      const chapters = Object.keys(pages).map((name) => ({ file: fileOf(name), name, kind: 'chapter' as const }))
      const draft = reviewFromEditedCopy({ format: 'markdown', chapters, notes: [], base, now })
      await this.review(draft.edits, { pages: draft.pages })
    },
    async restart() {
      await root().beforeLeave()
      window = openWindow()
      await openBook()
      await reviewsOf(root()).loading
      await placeWaiting(root())
    },
    pages: (...names: string[]): string[][] =>
      names.map((name) => book.read(fileOf(name)).trim().split('\n\n').slice(1)),
  }
}
