// Which tab of the settings shows, in the Settings window and in the right pane, and the ways to open them.
import type { RoleId } from '../../shared/bookStyle/roles'
import { oneOf } from '../../shared/values'
import { areaState, perBook } from '../root/areaState'
import type { Root } from '../root/store'
import { viewOf } from '../root/view'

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
  const publishing = viewOf(root) !== 'author' && oneOf(PANE_SECTIONS.publishing, tab)
  if (publishing) show({ publishing })
  // The pane has no Text tab: those controls stand under the Paragraph style.
  else if (tab === 'text') show({ settings: 'styles', paneRole: 'paragraph' })
  else show({ settings: oneOf(PANE_SECTIONS.settings, tab) ?? 'theme' })
  root.showRightPane(publishing ? 'publishing' : 'settings')
}
