import { DEFAULTS, type PageSettings } from '../../../shared/settings/settings'
import type { SliceTools } from './store'

export interface SettingsSlice {
  /** The window's copy of the settings. An absent key means its default. */
  settings: Partial<PageSettings>
  loadSettings(): Promise<void>
  /** Takes what the main process has stored already. */
  takeSettings(change: Partial<PageSettings>): void
  toggleSidebar(): Promise<void>
}

export function settingsSlice({ api, get, set }: SliceTools): SettingsSlice {
  return {
    settings: DEFAULTS,
    loadSettings: async () => set({ settings: await api.getSettings() }),
    takeSettings: (change) => set({ settings: { ...get().settings, ...change } }),
    async toggleSidebar() {
      const sidebarVisible = !get().settings.sidebarVisible
      get().takeSettings({ sidebarVisible })
      await api.setSidebarVisible(sidebarVisible)
    },
  }
}
