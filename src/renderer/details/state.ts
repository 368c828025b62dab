// The Book Details as they are being edited, on the Details tab and in the cover designer.

import { type BookMeta, EMPTY_META } from '../../shared/book/details/details'
import { errorText, refuse } from '../../shared/errors'
import { notHeld } from '../../shared/house/refusals'
import { HOUSE_PARTS } from '../../shared/house/vocabulary'
import { squeeze } from '../../shared/values'
import { rewriteCopyrightPage } from '../pages/actions'
import { areaState, perBook } from '../root/areaState'
import type { Root } from '../root/store'
import { useRoot } from '../root/useRoot'

const SAVE_DELAY_MS = 600

/** Only the edited fields, so that a save never undoes what changed elsewhere meanwhile. */
type Patch = Partial<BookMeta>

interface Details {
  /** Every field as it was last typed. Read it through `shownDetails`. */
  typed: Patch
  pending?: Patch
  /** Why the last save failed. The change stays pending and is retried. */
  saveProblem: string | null
  updateDetails(patch: Patch): void
  /** Saves now. Rejects when the save fails. */
  flush(): Promise<void>
  discard(): void
}

export const notSavedSays = (problem: string) => `Book Details could not be saved. The app keeps trying. ${problem}`

export const detailsOf = areaState<Details>(({ root, get, set }) => {
  const folder = root().project?.folder ?? ''
  const autosave = root().unsavedWork.autosave<Patch>('details', folder, {
    delay: SAVE_DELAY_MS,
    async save(patch, api) {
      const { project, bookSession, showNotice } = root()
      if (project?.folder !== folder) refuse('The last change to Book Details was not saved: its book was closed.')
      const saved = await api.setBookMeta({ ...project.meta, ...patch }, Object.keys(patch))
      bookSession.adoptProject(saved)
      if (saved.meta.publicDomain !== project.meta.publicDomain && root().project?.folder === folder)
        await rewriteCopyrightPage(root(), true).catch((failure) => showNotice(errorText(failure)))
    },
    onChange({ pending, error }) {
      const { area, showNotice, dropNotice } = root()
      // No retry would get past the guard, and a pending change keeps the book from being checked out.
      if (HOUSE_PARTS.some((part) => error === notHeld(part))) {
        showNotice(error)
        return void autosave.discard()
      }
      const before = get().saveProblem
      // The sheet shows the failure itself.
      if (error && error !== before && area !== 'details') showNotice(notSavedSays(error))
      if (!error && before) dropNotice(notSavedSays(before))
      set({ pending, saveProblem: error })
    },
  })
  return {
    typed: {},
    pending: autosave.pending,
    saveProblem: autosave.error,
    updateDetails(patch) {
      const pending = { ...autosave.pending, ...patch }
      autosave.set(pending)
      set({ pending, typed: { ...get().typed, ...patch } })
    },
    flush: autosave.flush,
    discard: () => void autosave.discard(),
  }
}, perBook)

function trimmedJson(value: unknown): string {
  return JSON.stringify(value ?? '', (_, part) => (typeof part === 'string' ? squeeze(part) : part))
}

/**
 * The working copy; a new object each time, so select it alone: `useRoot(shownDetails)`. Saving trims, and a field
 * that differs from the stored one only in white space stays as typed, or the space before the next word would vanish.
 */
export function shownDetails(root: Root): BookMeta {
  const stored = root.project?.meta ?? EMPTY_META
  const { typed, pending } = detailsOf(root)
  const untrimmed = Object.entries(typed).filter(
    ([field, value]) => trimmedJson(value) === trimmedJson(stored[field as keyof BookMeta]),
  )
  return { ...stored, ...Object.fromEntries(untrimmed), ...pending }
}

export function useDetails() {
  return [useRoot(shownDetails), useRoot((root) => detailsOf(root).updateDetails)] as const
}
