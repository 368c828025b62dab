// What stands where in the window, a line each.
// Load screens with `lazy(() => import(…))` of `design/lazy`. Dialogs are in `dialogs.ts`, commands in `menuCommands.ts`.

import type { ComponentType } from 'react'
import type { IconName } from '../../shared/icons'
import { clubNav } from '../club/state'
import { dashboardNav } from '../dashboard/state'
import { lazy } from '../design/lazy'
import { editingNav } from '../exchange/editing/state'
import { helpOf } from '../help/state'
import { HouseBar } from '../house/inWindow'
import { houseNav } from '../house/state'
import { journalsNav } from '../journals/state'
import { PageNotice, PageTrouble } from '../notices/Notices'
import { ReviewBar } from '../reviews/ReviewBar'
import type { BookTab, NavArea } from '../root/navAreas'
import { type AreaNav, navigationOf } from '../root/navigation'
import type { PaneTab, Root } from '../root/store'
import { inEditorView } from '../root/view'
import { shelfNav } from '../shelf/nav'
import { SpreadOffer } from '../spread/SpreadOffer'
import { settingsPaneTab } from '../style/paneTabs'
import { openSettingsAt } from '../style/state'
import { FindBar } from '../writing/FindBar'

/** Along the top. `nav` gives the tab, the rows and what the sidebar lists; `Screen` draws a `.screen` for one row. */
export const AREAS: Record<NavArea, { nav: AreaNav; Screen: ComponentType<{ row: string }> }> = {
  dashboard: { nav: dashboardNav, Screen: lazy(() => import('../dashboard/DashboardView')) },
  bookshelf: { nav: shelfNav, Screen: lazy(() => import('../shelf/BookshelfView')) },
  journals: { nav: journalsNav, Screen: lazy(() => import('../journals/JournalsArea')) },
  club: { nav: clubNav, Screen: lazy(() => import('../club/ClubArea')) },
  managed: { nav: houseNav, Screen: lazy(() => import('../house/HouseArea')) },
  editing: { nav: editingNav, Screen: lazy(() => import('../exchange/editing/EditingArea')) },
}

/** The tabs beside Chapters, mounted afresh for each book. `Controls` takes the sidebar's place while `onCover`. */
export const BOOK_TABS: Record<BookTab, { Screen: ComponentType; Controls?: ComponentType }> = {
  details: { Screen: lazy(() => import('../details/BookDetailsSheet')) },
  cover: { Screen: lazy(() => import('../cover/CoverScreen')), Controls: lazy(() => import('../cover/CoverControls')) },
  challenge: { Screen: lazy(() => import('../progress/ChallengePage')) },
}

/** The right pane, mounted afresh for each book. `Strip` is a second row of tabs in the pane's head. */
export const PANE_TABS: Record<PaneTab, { Body: ComponentType; Strip?: ComponentType }> = {
  settings: settingsPaneTab('settings'),
  publishing: settingsPaneTab('publishing'),
  picture: { Body: lazy(() => import('../pictures/PicturePanel')) },
  templates: { Body: lazy(() => import('../cover/TemplatesPane')) },
  spread: { Body: lazy(() => import('../spread/SpreadPanel')) },
}

/** Over the open page, from the top. Each draws nothing while it has nothing to say. */
export const PAGE_BARS: ComponentType[] = [FindBar, HouseBar, PageNotice, PageTrouble, SpreadOffer, ReviewBar]

interface SideTool {
  /** Its class, such as `sb-settings`, by which a tour finds it. */
  marker: string
  icon: IconName
  label: string
  title(root: Root): string
  run(root: Root): unknown
  /** It also stands at the foot of the rail, while the sidebar is hidden. */
  onRail?: true
}

/** The buttons at the foot of the sidebar. */
export const SIDE_TOOLS: SideTool[] = [
  {
    marker: 'sb-settings',
    icon: 'settings',
    label: 'Settings',
    title: (root) =>
      inEditorView(root)
        ? 'Settings: the book’s page, the app’s colors and text size, and editing'
        : 'Settings: the app’s colors, text size and editing',
    run: (root) => openSettingsAt(root, 'app'),
    onRail: true,
  },
  {
    marker: 'sb-help',
    icon: 'help',
    label: 'Help',
    title: () => 'Help: the manual, with a search box (F1)',
    run: (root) => helpOf(root).open(),
  },
]

export const navOf = (area: NavArea) => AREAS[area].nav
export const windowNavigation = (root: Root) => navigationOf(root, navOf)
