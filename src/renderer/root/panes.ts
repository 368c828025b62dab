// The two side panes: how wide they are, and whether the right one shows and on which tab.
import { follow, listen } from './follow'
import type { PanesSlice, Root, RootStore, SliceTools } from './store'

export const SIDEBAR_WIDTHS = { min: 200, max: 520, standard: 260 }
export const RIGHT_PANE_WIDTHS = { min: 280, max: 900, standard: 360 }
const RAIL_WIDTH = 40
const LEAST_WORKSPACE_WIDTH = 600

export function panesSlice({ get, set }: SliceTools): PanesSlice {
  function open(): void {
    if (!get().rightPaneOpen || !get().rightPaneForced) set({ rightPaneOpen: true, rightPaneForced: true })
    if (get().settings.rightPaneVisible === false) void get().storeLayout({ rightPaneVisible: true })
  }

  return {
    windowWidth: window.innerWidth,
    rightPaneOpen: false,
    rightPaneForced: false,
    rightPaneTab: 'settings',
    coverTab: 'templates',
    showRightPane(tab) {
      get().setPaneTab(tab)
      open()
    },
    toggleRightPane: () => (rightPaneAllowed(get()) ? set({ rightPaneOpen: !get().rightPaneOpen }) : open()),
    setPaneTab: (tab) => set(onCover(get()) ? { coverTab: tab } : { rightPaneTab: tab }),
    foldRightPane: () => set({ rightPaneOpen: false, coverTab: 'templates' }),
    setWindowWidth: (windowWidth) => set({ windowWidth, rightPaneForced: false }),
  }
}

export function startPanes(store: RootStore) {
  const { foldRightPane, setWindowWidth } = store.getState()
  return [
    follow(store, ({ area, project }) => [area, project?.folder], foldRightPane),
    listen('resize', () => setWindowWidth(window.innerWidth)),
  ]
}

/** The cover designer is in front. A received copy shows its cover without it. */
export function onCover({ area, project }: Root): boolean {
  return area === 'cover' && !project?.handoff
}

export function sidebarShows({ compare, area, settings }: Root): boolean {
  return !!(compare && !area ? compare : settings).sidebarVisible
}

export function sidebarWidthOf({ settings }: Root): number {
  return settings.sidebarWidth ?? SIDEBAR_WIDTHS.standard
}

function roomForRightPane(root: Root): number {
  return root.windowWidth - (sidebarShows(root) ? sidebarWidthOf(root) : RAIL_WIDTH) - LEAST_WORKSPACE_WIDTH
}

function rightPaneAllowed(root: Root): boolean {
  const fits = roomForRightPane(root) >= RIGHT_PANE_WIDTHS.min
  return root.settings.rightPaneVisible !== false && (fits || root.rightPaneForced)
}

export function rightPaneShows(root: Root): boolean {
  return root.rightPaneOpen && rightPaneAllowed(root)
}

export function rightPaneWidthOf(root: Root): number {
  const wanted = root.settings.rightPaneWidth ?? RIGHT_PANE_WIDTHS.standard
  return Math.max(RIGHT_PANE_WIDTHS.min, Math.min(wanted, roomForRightPane(root)))
}
