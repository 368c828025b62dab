/*
 * The choices of theme and color scheme; their types are read off the lists.
 */
import { oneOf } from '../values'

export const APP_THEMES = [
  { id: 'system', label: 'As My Computer' },
  { id: 'light', label: 'Light' },
  { id: 'dark', label: 'Dark' },
] as const

export type AppTheme = (typeof APP_THEMES)[number]['id']

export const COLOR_SCHEMES = ['warm', 'slate', 'sage'] as const

export type ColorScheme = (typeof COLOR_SCHEMES)[number]

export function cleanAppTheme(value: unknown): AppTheme {
  // 'system' is left out of the list because the fallback yields it, for itself and for unknown
  // values.
  return oneOf(['light', 'dark'] as const, value) ?? 'system'
}
