import type { Layout } from '../settings/layout'
import type { PageSettings } from '../settings/settings'
import type { AppTheme } from '../settings/theme'
import { event, request } from './kinds'

export const requests = {
  'get-settings': request<() => PageSettings>(),
  'set-layout': request<(layout: Layout) => void>(),
  'set-sidebar-visible': request<(visible: boolean) => PageSettings>(),
  'set-theme': request<(theme: AppTheme) => void>(),
  /** Returns the size that was kept. */
  'set-text-size': request<(factor: number) => number>(),
}

export const events = {
  theme: event<AppTheme>(),
  'text-size': event<number>(),
}
