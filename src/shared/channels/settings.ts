/*
 * Declares how the page reads and changes its settings: the sidebar's setter answers with the
 * whole settings, layout and theme with nothing, and theme and text size also arrive as events.
 */
import type { Layout } from '../settings/layout'
import type { PageSettings } from '../settings/settings'
import type { AppTheme } from '../settings/theme'
import { event, request } from './kinds'

export const requests = {
  getSettings: request<() => PageSettings>(),
  setLayout: request<(layout: Layout) => void>(),
  setSidebarVisible: request<(visible: boolean) => PageSettings>(),
  setTheme: request<(theme: AppTheme) => void>(),
  /** Returns the size that was kept. */
  setTextSize: request<(factor: number) => number>(),
}

export const events = {
  onTheme: event<AppTheme>(),
  onTextSize: event<number>(),
}
