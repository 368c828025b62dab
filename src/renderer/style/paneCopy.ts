// The pane has no OK. It shows the change that is on its way to the book, else the book's own settings: so an echo of
// an earlier change cannot wipe a newer one, and a change from elsewhere shows by itself.
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import { DEFAULT_BOOK_STYLE } from '../../shared/bookStyle/bookStyle'
import { refuse } from '../../shared/errors'
import { applyBookSettings } from '../pages/actions'
import { areaState, perBook } from '../root/areaState'
import type { Root } from '../root/store'
import type { Draft } from './workingCopy'

const APPLY_DELAY_MS = 300

interface PaneCopy {
  pending?: Draft
  set(draft: Draft): void
  /** Sends a waiting change now. */
  flush(): void
}

function storedDraftOf({ project }: Root): Draft {
  return { setup: project?.pageSetup ?? DEFAULT_PAGE_SETUP, style: project?.style ?? DEFAULT_BOOK_STYLE }
}

export const paneCopyOf = areaState<PaneCopy>(({ root, set }) => {
  const folder = root().project?.folder ?? ''
  const autosave = root().unsavedWork.autosave<Draft>('book-settings', folder, {
    delay: APPLY_DELAY_MS,
    async save(draft) {
      if (root().project?.folder !== folder)
        refuse('The last change to Book Settings was not saved: its book was closed.')
      if (JSON.stringify(draft) === JSON.stringify(storedDraftOf(root()))) return
      await applyBookSettings(root(), draft.setup, draft.style)
    },
    onChange({ pending, error }) {
      if (!error) return set({ pending })
      // Not retried: the controls go back to what the book has.
      root().showNotice(error)
      void autosave.discard()
    },
  })
  return {
    set(pending) {
      autosave.set(pending)
      set({ pending })
    },
    // `onChange` tells of a failure.
    flush: () => void autosave.flush().catch(() => {}),
  }
}, perBook)

/** The open page is drawn from this too, so it follows a click without waiting for the debounce and the disk. */
export function paneDraftOf(root: Root): Draft {
  return paneCopyOf(root).pending ?? storedDraftOf(root)
}
