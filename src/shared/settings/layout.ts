import type { Settings } from './settings'
import type { ColorScheme } from './theme'

type AsKept =
  | 'sidebarWidth'
  | 'rightPaneWidth'
  | 'rightPaneVisible'
  | 'dashboardHidden'
  | 'aiPerHour'
  | 'layoutMode'
  | 'showChanges'
  | 'editMarks'
  | 'fontsShown'
  | 'edition'
  | 'tourSeen'
  | 'tourVersion'
  | 'clubSeen'

/** The choices that a page may store. Choosing a default removes its key. */
export interface Layout extends Pick<Settings, AsKept> {
  outsideBold?: boolean
  aiPrivate?: boolean
  curlyQuotes?: boolean
  lightSides?: boolean
  clubHidden?: boolean
  scheme?: ColorScheme
}
