// The reviews of the open book: every proposed change with its page and its status, and the newest review's card.

import { fileAfter } from '../../shared/book/pages/pageRecords'
import type { PageMove } from '../../shared/book/pages/pages'
import { allPages } from '../../shared/book/project'
import type { CurrentReview, DueRemarks } from '../../shared/reviews/conversation'
import { AI_EDIT_OUTCOMES, type EditOutcome } from '../../shared/reviews/review'
import type { Change } from '../../shared/reviews/text/lines'
import { groupBy, groupsOf, oneOf } from '../../shared/values'
import { liveIds, suggestionItems } from '../editor/review/liveSuggestions'
import type { PlaceableEdit } from '../editor/review/placing'
import { areaState, perArrival } from '../root/areaState'
import { latest, type Root } from '../root/store'
import {
  type Changes,
  changesById,
  type EditStatus,
  idsOf,
  isHighlight,
  isOpen,
  isUndecided,
  type ProposedChange,
  undecidedOn,
  withStatus,
  withTied,
} from './change'
import { changesToTake } from './changesToTake'
import { fileOfEdit } from './reviewedPages'

export type Decision = 'accepted' | 'rejected'
/** What a change brings from other pages, as it stands there. */
export type Arriving = Pick<PlaceableEdit, 'takenFrom' | 'brings'>

interface Reviews {
  /** The newest. Earlier ones still have their `changes`. */
  review: CurrentReview | null
  /** By edit id, in the order of their reviews. An AI app's highlights are among them, remarks are not. */
  changes: Changes
  /** Resolves when the review that the book was opened with has been taken. */
  loading?: Promise<unknown>
  setLoading(loading: Promise<unknown>): void
  /** Set while every change of the book is being decided, page after page. */
  decidingAll?: Decision
  setDecidingAll(decision?: Decision): void
  /** The remarks that cannot become Notes yet, as in a house copy without its Text. */
  remarksWaiting: DueRemarks[]
  setRemarksWaiting(remarks: DueRemarks[]): void
  /** Makes it the newest review, and queues its changes unless they are queued already. */
  take(review: CurrentReview, bold: boolean): void
  /** Notes by the ids of edits what has become known of them. */
  noteEdits(news: ReadonlyMap<string, Partial<PlaceableEdit>>): void
  /** Merges new statuses, and records those that are decisions. */
  setStatuses(statuses: Record<string, EditStatus>): void
  /**
   * Ends undecided changes for good that a later review has instead, by their records' ids. Others that are gone may come
   * back with their words.
   */
  drop(overtaken: readonly string[]): void
  /** Records the decisions that have waited for the open page to be saved. */
  pageSaved(): void
  /** Notes how changes read among the author's own words, by their ids. */
  noteRebased(edits: ReadonlyMap<string, Change>): Promise<void>
  /** A text was loaded into the editor: it has no suggestions, and none of the accepted words that were not saved. */
  pageLoaded(): void
  noteMissingPages(): void
  followMoves(moves: PageMove[]): void
  /** Takes the new files of changes, by their records' ids. */
  followSplit(files: Record<string, string>): void
  /** These are on this page now. The author may have taken their words there from another. */
  followWords(ids: readonly string[], file?: string): void
}

/** What a warning is about that is over once nothing is left. */
export const LEFT_TO_DECIDE = 'changes left to decide'

/** Without the highlights. */
export function changesOfReview(reviews: Pick<Reviews, 'changes' | 'review'>): ProposedChange[] {
  return ofReview(reviews).filter(({ edit }) => !edit.mark)
}

export function highlightsOfReview(reviews: Pick<Reviews, 'changes' | 'review'>): ProposedChange[] {
  return ofReview(reviews).filter(isHighlight)
}

export function ofReview({ changes, review }: Pick<Reviews, 'changes' | 'review'>): ProposedChange[] {
  return [...changes.values()].filter(({ record }) => record.conversationId === review?.conversationId)
}

/** As they stand now: a page may have been renamed, or the author may have decided some. */
export function changesNow(root: Root, changes: readonly ProposedChange[]): ProposedChange[] {
  return changesById(reviewsOf(latest(root)).changes, idsOf(changes))
}

/** On the open page. A change has no mark until it is placed, and while another one changes the same words. */
export function undecidedWithoutMark(root: Root): ProposedChange[] {
  const live = liveIds(root.editor.state)
  return undecidedOn(reviewsOf(root).changes, root.pageSession.openFile).filter(({ edit }) => !live.has(edit.id))
}

/**
 * On the open page, whose editor state may be from before they were decided elsewhere, went to another page, or were to bring
 * other words.
 */
export function marksNotDue(root: Root): string[] {
  const { changes } = reviewsOf(root)
  return suggestionItems(root.editor.state).flatMap(({ id, brings, takenFrom }) => {
    const change = changes.get(id)
    const isHere = change && isOpen(change) && change.file === root.pageSession.openFile
    return isHere && change.edit.brings === brings && change.edit.takenFrom === takenFrom ? [] : id
  })
}

/** The pages with changes that are still to decide. */
export function pagesToReview({ changes }: Pick<Reviews, 'changes'>): Set<string> {
  return new Set([...changes.values()].flatMap((change) => (isUndecided(change) && change.file) || []))
}

/** A change whose words stand twice on its page is over too: tried again at each start, it would be told of again. */
function outcomeOf({ status, edit }: ProposedChange): EditOutcome | null {
  return status === 'ambiguous' && !edit.mark ? 'gone' : (oneOf(AI_EDIT_OUTCOMES, status) ?? null)
}

export const reviewsOf = areaState<Reviews>(({ root, get, set }) => {
  const { api } = root().bookSession
  const queued = new Set<string>()
  /** By the record's id. */
  const recorded = new Map<string, EditOutcome | null>()
  /** The ids of accepted changes that are only in the editor. Recorded now, they would be lost with unsaved words. */
  const unsaved = new Set<string>()
  /** The pages of changes that have been missing. One may come back from the Trash, unless another takes its name. */
  const missing = new Set<string>()

  function put(changed: readonly ProposedChange[]): void {
    if (changed.length === 0) return
    set({ changes: new Map([...get().changes, ...changed.map((change) => [change.edit.id, change] as const)]) })
  }

  /** What moves between pages ends on all of them, and is back on all of them. */
  function ofWholeMoves(statuses: Record<string, EditStatus>): Record<string, EditStatus> {
    const moving = changesById(get().changes, Object.keys(statuses)).filter(({ edit }) => edit.decision)
    const all = { ...statuses }
    for (const move of groupsOf(withTied(get().changes, moving), ({ edit }) => edit.decision)) {
      const known = move.flatMap(({ edit }) => statuses[edit.id] ?? []).filter((status) => status !== 'accepted')
      const ended = known.find((status) => status !== 'placed' && status !== 'waiting')
      for (const change of known.length > 0 ? move : []) {
        const { id } = change.edit
        if ((statuses[id] ?? change.status) === 'accepted') continue
        if (ended) all[id] = ended
        else if (!isOpen(change)) all[id] ??= 'waiting'
      }
    }
    return all
  }

  const unsavedChanges = () => changesById(get().changes, unsaved)

  function record(changes: ProposedChange[]): void {
    const byConversation = new Map<string, Record<string, EditOutcome | null>>()
    for (const change of changes) {
      const { record } = change
      const outcome = outcomeOf(change)
      if (outcome === (recorded.get(record.id) ?? null)) continue
      recorded.set(record.id, outcome)
      const outcomes = byConversation.get(record.conversationId) ?? {}
      outcomes[record.id] = outcome
      byConversation.set(record.conversationId, outcomes)
    }
    // A lost outcome only brings its change up again at the next start.
    for (const [id, outcomes] of byConversation) api.reviewOutcomes(id, outcomes).catch(() => {})
  }

  return {
    review: null,
    changes: new Map(),
    setLoading: (loading) => set({ loading }),
    setDecidingAll: (decidingAll) => set({ decidingAll }),
    remarksWaiting: [],
    setRemarksWaiting: (remarksWaiting) => set({ remarksWaiting }),

    take(review, bold) {
      const { project } = root()
      if (!project || queued.has(review.conversationId)) return

      const changes = new Map(get().changes)
      for (const { conversationId, edits } of [...(review.earlier ?? []), review]) {
        queued.add(conversationId)
        const own = edits.flatMap((edit) => (edit.comment ? [] : { ...edit, file: fileOfEdit(edit, project) }))
        for (const { id, outcome } of own) recorded.set(id, outcome ?? null)
        for (const change of changesToTake(own, { conversationId, bold }, changes)) {
          changes.delete(change.edit.id)
          changes.set(change.edit.id, change)
        }
      }
      const { version, sent, returnedVersion = sent ? version : 0 } = review
      const returned = Math.max(returnedVersion, get().review?.returnedVersion ?? 0)
      set({ review: { ...review, returnedVersion: returned }, changes })
    },

    noteEdits(news) {
      const changes = changesById(get().changes, news.keys())
      put(changes.map((change) => ({ ...change, edit: { ...change.edit, ...news.get(change.edit.id) } })))
    },

    setStatuses(statuses) {
      const changed = Object.entries(ofWholeMoves(statuses)).flatMap(([id, status]) => {
        const change = get().changes.get(id)
        if (!change || change.status === status) return []
        // Once only: a bold change that the author has undone must not go in again when its page is next loaded.
        return { ...change, status, bold: false }
      })
      if (changed.length === 0) return
      put(changed)
      const { pageSession, dropNotice } = root()
      // After an undo, what stood twice is to be decided again.
      for (const { edit } of changed.filter(isOpen)) dropNotice(edit.id)
      const needsSave = ({ status, file }: ProposedChange) => status === 'accepted' && file === pageSession.openFile
      for (const change of changed) {
        if (needsSave(change)) unsaved.add(change.edit.id)
        else unsaved.delete(change.edit.id)
      }
      record(changed.filter((change) => !needsSave(change)))
      if (changed.some(needsSave)) void pageSession.flush().then(get().pageSaved)
    },

    drop(overtaken) {
      const left = new Map(get().changes)
      const ended = [...left.values()].filter((change) => isUndecided(change) && overtaken.includes(change.record.id))
      for (const { edit } of ended) left.delete(edit.id)
      set({ changes: left })
      record(ended.map((change) => ({ ...change, status: 'gone' })))
    },

    pageSaved() {
      const { saveState, pageSession } = root()
      if (saveState !== 'saved') return
      const saved = unsavedChanges().filter(({ file }) => file === pageSession.openFile)
      for (const { edit } of saved) unsaved.delete(edit.id)
      record(saved)
    },

    async noteRebased(edits) {
      const { changes } = get()
      const rebased = [...edits].flatMap(([id, rebased]) => {
        const change = changes.get(id)
        const known = change?.edit.rebased ?? change?.edit
        const isKnown = known?.find === rebased.find && known.replace === rebased.replace
        return change && !isKnown ? { ...change, edit: { ...change.edit, rebased } } : []
      })
      put(rebased)
      const stored = [...groupBy(rebased, ({ record }) => record.conversationId)].map(([id, ofReview]) =>
        api.reviewRebased(id, Object.fromEntries(ofReview.map(({ record, edit }) => [record.id, edit.rebased]))),
      )
      // A lost one is only placed by its own words at the next start.
      await Promise.allSettled(stored)
    },

    pageLoaded() {
      get().setStatuses(withStatus([...[...get().changes.values()].filter(isOpen), ...unsavedChanges()], 'waiting'))
    },

    noteMissingPages() {
      const { project } = root()
      const { changes } = get()
      if (!project || changes.size === 0) return
      const present = new Set(allPages(project).map(({ file }) => file))
      const back = new Set([...missing].filter((file) => present.has(file)))
      const gone = [...changes.values()].filter(({ file }) => file && !present.has(file))
      for (const { file = '' } of gone) missing.add(file)
      for (const file of back) missing.delete(file)
      const returned = [...changes.values()].filter(({ file = '', status }) => status === 'not_found' && back.has(file))
      // Nobody can decide them while their page is in the Trash.
      get().setStatuses({ ...withStatus(gone.filter(isOpen), 'not_found'), ...withStatus(returned, 'waiting') })
    },

    followSplit(files) {
      const changes = new Map(get().changes)
      for (const [id, change] of changes) {
        const file = files[change.record.id]
        if (file) changes.set(id, { ...change, file, status: 'waiting' })
      }
      set({ changes })
    },

    followWords(ids, page = root().pageSession.openFile) {
      const { pageSession } = root()
      const moved = changesById(get().changes, ids).filter(({ file }) => page && file !== page)
      put(moved.map((change) => ({ ...change, file: page })))
      for (const [id, ofReview] of groupBy(moved, ({ record }) => record.conversationId)) {
        const store = () => {
          const now = changesById(get().changes, idsOf(ofReview))
          return api.reviewFollowed(id, Object.fromEntries(now.map(({ record, file = '' }) => [record.id, file])))
        }
        // The page may just be getting another name.
        pageSession.whileClosed(store).catch(() => {})
      }
    },

    followMoves(moves) {
      const { review, changes } = get()
      if (!review) return
      // Another request's answer may have shown the new name first: the page seemed to be gone, and its namesake back.
      const shown = moves.filter(({ from }) => missing.delete(from))
      const missed = new Set<unknown>(shown.map(({ from }) => from))
      const free = shown.filter(({ to }) => !moves.some(({ from }) => from === to))
      const isTaken = ({ from, to }: PageMove) => missing.delete(to) || from === ''
      const taken = new Set<unknown>([...moves.filter(isTaken), ...free].map(({ to }) => to))
      const follow = (change: ProposedChange): ProposedChange => {
        const { file, status } = change
        if (taken.has(file)) return { ...change, file: undefined, status: isOpen(change) ? 'not_found' : status }
        const isBack = missed.has(file) && status === 'not_found'
        return { ...change, file: file && fileAfter(moves, file), status: isBack ? 'waiting' : status }
      }
      const moved = [...changes].map(([id, change]) => [id, follow(change)] as const)
      set({ review: { ...review, letterFile: fileAfter(moves, review.letterFile) }, changes: new Map(moved) })
      const settled = moved.filter(([id, { status }]) => status !== changes.get(id)?.status)
      get().setStatuses(Object.fromEntries(settled.map(([id, { status }]) => [id, status])))
    },
  }
}, perArrival)
