import type { Profile } from '../account/profile'
import type { AccountKind } from '../account/status'
import type { OwnTheme, SavedLook, StyleSlots } from '../bookStyle/savedLooks'
import type { SeriesLook } from '../cover/seriesLooks'
import type { WatermarkChoice } from '../exchange/watermark'
import type { OrderBook } from '../orders/orderBooks'
import type { ShipTo } from '../orders/shipTo'
import type { DashboardWidget } from './dashboardWidgets'
import type { EditMarks } from './editMarks'
import type { AppTheme, ColorScheme } from './theme'

/** What holds for everyone who uses this computer. An absent key means its default. */
export interface ComputerSettings {
  theme: AppTheme
  sidebarVisible: boolean
  sidebarWidth?: number
  rightPaneVisible?: boolean
  rightPaneWidth?: number
  /** Page breaks are drawn on the page. */
  layoutMode?: boolean
  showChanges?: boolean
  curlyQuotes?: false
  updatesOff?: true
  scheme?: Exclude<ColorScheme, 'warm'>
  lightSides?: true
  textSize?: number
  plainFileWarningOff?: true
  clubHidden?: true
  /** A month, such as "2025-03". */
  clubSeen?: string
  /** By font family: shown in the Font box, or hidden. */
  fontsShown?: Record<string, boolean>
  /** The one profile of the time before accounts, until its owner has taken it into `profiles`. */
  profile?: Profile
  /** By the account's e-mail address. */
  profiles?: Record<string, Profile>
  /** The slot to which the settings of the time before accounts belong. */
  legacyOwner?: string
}

/** What each account keeps in a slot of its own. */
export interface AccountSettings {
  accountId?: string
  lastFolder?: string
  lastImageDir?: string
  lastBookFont?: string
  /** The view that the account chose. */
  edition?: AccountKind
  customLooks: SavedLook[]
  styleSlots?: StyleSlots
  ownThemes?: OwnTheme[]
  seriesLooks?: Record<string, SeriesLook>
  shelf: string[]
  /** By book folder: when it was last opened. */
  shelfOpened?: Record<string, number>
  tourSeen?: true
  tourVersion?: number
  /** As the backend last told it. */
  accountKind?: AccountKind
  editingFolder?: string
  editMarks?: EditMarks
  /** Changes from outside that only add words go into the page in bold instead of waiting as suggestions. */
  outsideBold?: true
  aiPrivate?: true
  aiPerHour?: number
  printAddress?: ShipTo
  /** By print order. */
  orderBooks?: Record<string, OrderBook>
  watermark?: WatermarkChoice
  dashboardHidden?: DashboardWidget[]
}

export type Settings = ComputerSettings & AccountSettings

/** A page never sees who else uses the computer. */
export type PageSettings = Omit<Settings, 'profile' | 'profiles' | 'legacyOwner'>

/** A key that is given as undefined is removed. */
export type SettingsPatch = Partial<Settings>

export const DEFAULTS = { theme: 'system', sidebarVisible: true } as const

export const DEFAULT_AI_PER_HOUR = 200

export const ACCOUNT_KEYS: readonly string[] = [
  'accountId',
  'lastFolder',
  'lastImageDir',
  'lastBookFont',
  'edition',
  'customLooks',
  'styleSlots',
  'ownThemes',
  'seriesLooks',
  'shelf',
  'shelfOpened',
  'tourSeen',
  'tourVersion',
  'accountKind',
  'editingFolder',
  'editMarks',
  'outsideBold',
  'aiPrivate',
  'aiPerHour',
  'printAddress',
  'orderBooks',
  'watermark',
  'dashboardHidden',
] satisfies (keyof AccountSettings)[]

/** What came from the backend, and does not pass to another account under the same address. */
export const SERVER_KEYS: readonly (keyof AccountSettings)[] = ['accountId', 'accountKind']

export const TOUR_VERSION = 2

/** The tour that was seen is older than this one, so the window offers it again. */
export function tourOutgrown({ tourSeen, tourVersion = 1 }: Pick<Settings, 'tourSeen' | 'tourVersion'>): boolean {
  return tourSeen === true && tourVersion < TOUR_VERSION
}
