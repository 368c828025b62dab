import { layoutPatch } from '../../shared/settings/layout'
import { ACCOUNT_KEYS, DEFAULTS } from '../../shared/settings/settings'
import type { SettingsSlice, SliceTools, WindowSettings } from './store'

export function settingsSlice({ api, get, set }: SliceTools): SettingsSlice {
  let wasRead = false
  /** For each reading that is under way, what was changed since it began. */
  const changes = new Set<WindowSettings>()
  return {
    settings: DEFAULTS,
    async loadSettings() {
      const changed: WindowSettings = {}
      changes.add(changed)
      await get()
        .forThisAccount(api.getSettings(), ({ styleSlots, ownThemes, customLooks, ...settings }) => {
          wasRead = true
          set({ settings: { ...settings, ...changed } })
        })
        .finally(() => changes.delete(changed))
    },
    takeSettings(change) {
      for (const changed of changes) Object.assign(changed, change)
      set({ settings: { ...get().settings, ...change } })
    },
    storeLayout(layout) {
      get().takeSettings(layoutPatch(layout))
      return api.setLayout(layout)
    },
    async amendLayout(amend) {
      if (!wasRead) await get().loadSettings()
      // Still unread when the account changed meanwhile.
      if (wasRead) await get().storeLayout(amend(get().settings))
    },
    dropAccountSettings() {
      wasRead = false
      const kept = Object.entries(get().settings).filter(([key]) => !ACCOUNT_KEYS.includes(key))
      set({ settings: Object.fromEntries(kept) })
    },
    async toggleSidebar() {
      if (get().compare && !get().area) return get().toggleCompareSidebar()
      const sidebarVisible = !get().settings.sidebarVisible
      get().takeSettings({ sidebarVisible })
      await api.setSidebarVisible(sidebarVisible)
    },
  }
}
