// Which tab of the settings shows, the ways to open them, and the right pane's change that is not saved yet.
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import { DEFAULT_BOOK_STYLE } from '../../shared/bookStyle/bookStyle'
import type { RoleId } from '../../shared/bookStyle/roles'
import { refuse } from '../../shared/errors'
import { oneOf } from '../../shared/values'
import { applyBookSettings } from '../pages/actions'
import { areaState, perBook } from '../root/areaState'
import type { Root } from '../root/store'
import { inEditorView } from '../root/view'
import type { Draft } from './workingCopy'

const APP_TAB_IDS = ['app', 'dashboard', 'editing', 'watermark', 'ai'] as const
export type AppTabId = (typeof APP_TAB_IDS)[number]
export type BookTabId = 'theme' | 'text' | 'titles' | 'front' | 'styles' | 'page' | 'output' | 'kdp'
export type SettingsTabId = BookTabId | AppTabId

/** The tabs under each of the right pane's two settings tabs. */
export const PANE_SECTIONS = {
  settings: ['theme', 'styles', 'titles'],
  publishing: ['page', 'output', 'kdp'],
} as const
export type PaneSection = keyof typeof PANE_SECTIONS

interface Shown {
  window: SettingsTabId
  settings: (typeof PANE_SECTIONS.settings)[number]
  publishing: (typeof PANE_SECTIONS.publishing)[number]
  /** The kind of paragraph on the pane's Fonts tab. */
  paneRole: RoleId
}

export const settingsTabsOf = areaState<Shown & { show(change: Partial<Shown>): void }>(
  ({ set }) => ({ window: 'theme', settings: 'theme', publishing: 'page', paneRole: 'paragraph', show: set }),
  perBook,
)

export function openSettingsWindow(root: Root, tab: SettingsTabId): void {
  if (!root.project) return
  settingsTabsOf(root).show({ window: tab })
  root.openDialog('settings')
}

/** App Settings open in the window, Book Settings in the right pane. */
export function openSettingsAt(root: Root, tab: SettingsTabId): void {
  if (oneOf(APP_TAB_IDS, tab)) openSettingsWindow(root, tab)
  else openSettingsPane(root, tab)
}

function openSettingsPane(root: Root, tab: SettingsTabId): void {
  const { show } = settingsTabsOf(root)
  const publishing = inEditorView(root) && oneOf(PANE_SECTIONS.publishing, tab)
  if (publishing) show({ publishing })
  // The pane has no Text tab: those controls stand under the Paragraph style.
  else if (tab === 'text') show({ settings: 'styles', paneRole: 'paragraph' })
  else show({ settings: oneOf(PANE_SECTIONS.settings, tab) ?? 'theme' })
  root.showRightPane(publishing ? 'publishing' : 'settings')
}

const APPLY_DELAY_MS = 300

// The pane has no OK. It shows the change that is on its way to the book, else the book's own settings: so an echo of
// an earlier change cannot wipe a newer one, and a change from elsewhere shows by itself.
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
