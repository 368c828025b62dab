// The open book's length and its log, for the status bar, the challenge and the Dashboard.
import { useMemo } from 'react'
import { type ChallengeStats, challengeStats } from '../../shared/shelf/challengeStats'
import { estimatedPages } from '../../shared/shelf/progress'
import { perBook } from '../root/areaState'
import { currentBookPage } from '../root/book'
import { keepLoaded, loadedState } from '../root/keepLoaded'
import type { Root, RootStore } from '../root/store'
import { useRoot } from '../root/useRoot'

export const progressOf = loadedState(({ api }) => api.getProgress(), perBook)

/** Counts after every save, and after whatever else changes pages. A dialog may have laid the book out, or cleaned it. */
function countTriggers({ project, saveState, loadedToken, dialog, today }: Root) {
  return project && saveState === 'saved' && [project.chapters, loadedToken, dialog === null, today]
}

export function startProgress(store: RootStore) {
  return [keepLoaded(store, progressOf, { when: countTriggers, onFocusAfterMs: 0 })]
}

/** The book's pages at its last layout, else an estimate from the open page, which has `pageWords`. */
export function useBookPages(pageWords: number): { pages: number; exact: boolean } | undefined {
  return useRoot((root) => {
    const progress = progressOf(root).value
    if (progress?.pages) return { pages: progress.pages, exact: true }
    const pages = progress && currentBookPage(root) && estimatedPages(root.pageEstimate, pageWords, progress.total)
    return pages ? { pages, exact: false } : undefined
  })
}

/** Only a book of one's own can have a challenge. */
export function mayHaveChallenge({ project }: Root): boolean {
  return project !== null && !project.handoff && !project.journalOnly
}

export function challengeOf(root: Root) {
  return mayHaveChallenge(root) ? root.project?.challenge : undefined
}

/** Undefined without a challenge, and until the book has been counted. */
export function useChallengeStats(): ChallengeStats | undefined {
  const challenge = useRoot(challengeOf)
  const progress = useRoot((root) => progressOf(root).value)
  const today = useRoot((root) => root.today)
  return useMemo(
    () => (challenge && progress ? challengeStats(challenge, progress, today) : undefined),
    [challenge, progress, today],
  )
}

export const CHALLENGE_NEEDS_BOOK =
  'A challenge belongs to a book. Open one from the Bookshelf, then its Challenge page starts one or shows how it is going.'

export function openChallenge(root: Root): void {
  if (mayHaveChallenge(root)) root.openDialog('challenge')
  else root.showRefusal(CHALLENGE_NEEDS_BOOK)
}
