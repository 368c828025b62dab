// Which pages the author has changed since the last version went to an editor. Taking over a review's changes does not
// count, so such pages are reported as seen, unless that would hide a change of the author's own.
import type { Editor } from '@tiptap/core'
import { fileAfter } from '../../shared/book/pages/pageRecords'
import type { PageMove } from '../../shared/book/pages/pages'
import { makeQueue } from '../../shared/queue'
import { areaState, perBook } from '../root/areaState'
import { followEditor } from '../root/follow'
import { keepLoaded } from '../root/keepLoaded'
import type { Root, RootStore } from '../root/store'

type Changer = 'author' | 'review'

interface ChangedSinceSent {
  /** The version last sent; 0 when none was. */
  since: number
  files: ReadonlySet<string>
  /** Never rejects. */
  reload(): Promise<void>
  /** Told of every change of a page, since `files` only knows what was saved before the last reload. */
  noteChange(file: string, by: Changer): void
  /** Takes the page's mark off until it changes again. */
  markSeen(file: string): Promise<void>
  followMoves(moves: PageMove[]): void
}

export const changedSinceSentOf = areaState<ChangedSinceSent>(({ root, get, set }) => {
  const { api } = root().bookSession
  const folder = root().project?.folder
  const inQueue = makeQueue()
  let next: Promise<void> | undefined
  /** Each change is a new object, by which a reload tells whether it has covered the page's last one. */
  let recent = new Map<string, { by: Changer }>()
  const isReviews = (file: string) => recent.get(file)?.by === 'review'

  async function load(): Promise<void> {
    const { project, saveState } = root()
    if (project?.folder !== folder || !project?.sentVersion || project.handoff) return
    const saved = new Map(saveState === 'saved' ? recent : [])
    const isSaved = (file: string) => saved.get(file) === recent.get(file)

    let answer = await api.changedSinceSent()
    const taken = answer?.changed.filter(({ file }) => isReviews(file) && isSaved(file)) ?? []
    if (taken.length > 0) {
      await Promise.allSettled(taken.map(({ file }) => api.changedSeen(file)))
      answer = await api.changedSinceSent()
    }
    for (const file of saved.keys()) if (isSaved(file)) recent.delete(file)
    const files = answer?.changed.map(({ file }) => file).filter((file) => !isReviews(file))
    set({ since: answer?.since ?? 0, files: new Set(files) })
  }

  return {
    since: 0,
    files: new Set(),
    reload() {
      // One that has not begun will cover this call too. Each reads the whole book.
      next ??= inQueue(() => {
        next = undefined
        return load()
      }).catch(() => {})
      return next
    },

    noteChange(file, by) {
      const hasOwn = get().files.has(file) || recent.get(file)?.by === 'author'
      recent.set(file, { by: hasOwn ? 'author' : by })
    },

    async markSeen(file) {
      await root().beforeLeave()
      await api.changedSeen(file)
      await get().reload()
    },

    followMoves(moves) {
      recent = new Map([...recent].map(([file, change]) => [fileAfter(moves, file), { ...change }]))
      set({ files: new Set([...get().files].map((file) => fileAfter(moves, file))) })
    },
  }
}, perBook)

function reloadTriggers({ project, saveState, loadedToken }: Root) {
  return project?.sentVersion && saveState === 'saved' && [project.sentVersion, project.chapters, loadedToken]
}

export function startChangedSinceSent(store: RootStore) {
  function noteChanges(editor: Editor): void {
    // The outcomes of a transaction are emitted before its update.
    let decided: unknown
    editor.on('suggestionOutcomes', (outcomes) => {
      if (outcomes.some(({ outcome }) => outcome !== 'gone')) decided = editor.state.doc
    })
    editor.on('update', ({ transaction }) => {
      const root = store.getState()
      const file = root.pageSession.openFile
      const by = transaction.getMeta('byReview') || decided === editor.state.doc ? 'review' : 'author'
      if (file && transaction.docChanged) changedSinceSentOf(root).noteChange(file, by)
    })
  }

  return [
    followEditor(store, noteChanges),
    keepLoaded(store, changedSinceSentOf, { when: reloadTriggers, onFocusAfterMs: 0 }),
    store.getState().onPagesMoved((moves) => changedSinceSentOf(store.getState()).followMoves(moves)),
  ]
}
