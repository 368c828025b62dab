/*
 * Holds the fixed list of cards and derives from it both the ids accepted from storage and those
 * still to be shown. Both functions filter this list, so their results follow its order.
 */
import { asList } from '../values'

/** The Dashboard's cards that can be hidden. */
export const DASHBOARD_WIDGETS = [
  {
    id: 'words-written',
    label: 'Words written',
    text: 'What you wrote today, this week or this month, and each book’s share.',
  },
  {
    id: 'club-snippet',
    label: 'Lantern Circle',
    text: 'The book club’s month: whose work to read, and the question for My Journal.',
  },
  { id: 'guided-pick', label: 'A guided book for you', text: 'A guided book to try, and the way to all of them.' },
  {
    id: 'challenge',
    label: 'The writing challenge',
    text: 'The open book’s challenge: its charts, calendar and settings.',
  },
] as const

/**
 * Comes from the list itself, so a new card there extends the type.
 */
export type DashboardWidget = (typeof DASHBOARD_WIDGETS)[number]['id']

export function cleanDashboardHidden(value: unknown): DashboardWidget[] {
  // Unknown ids and duplicates cannot get through: `['challenge', 'words-written', 'weather']`
  // gives `['words-written', 'challenge']`.
  return DASHBOARD_WIDGETS.map(({ id }) => id).filter((id) => asList(value).includes(id))
}

export function shownWidgets(settings: {
  dashboardHidden?: DashboardWidget[]
  clubHidden?: boolean
}): DashboardWidget[] {
  // Unless `clubHidden` is true, the last element is false or undefined, which matches no id.
  const hidden = [...(settings.dashboardHidden ?? []), settings.clubHidden && 'club-snippet']
  return DASHBOARD_WIDGETS.map(({ id }) => id).filter((id) => !hidden.includes(id))
}
