/*
 * Turns the state of the window into a fixed list of tour steps and walks through them in the
 * overlay. The list is worked out once, when the component mounts, so moving about during the tour
 * does not reshuffle it. For each step the overlay calls back to bring the right tab, page or area
 * to the front, and at the end the window is put back.
 */
import { useState } from 'react'
import { shownWidgets } from '../../shared/settings/dashboardWidgets'
import { type NavOf, navigationOf } from '../root/navigation'
import type { Root } from '../root/store'
import { useGetRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { settingsTabsOf } from '../style/state'
import { endTour, tourOf } from './state'
import { appTourSteps, SETTINGS_TOUR_STEPS, type TourStep } from './steps'
import { TourOverlay } from './TourOverlay'

function stepsOf(root: Root, navOf: NavOf): TourStep[] {
  // The step on the Page tab is dropped outside the editor view.
  if (tourOf(root).running?.tour === 'settings')
    return SETTINGS_TOUR_STEPS.filter(({ settingsTab }) => settingsTab !== 'page' || inEditorView(root))
  const { project, account, settings } = root
  const areas = project || account.on ? navigationOf(root, navOf).areas : []
  return appTourSteps({
    areas: areas.map(({ id, label }) => ({ id, label, rows: navOf(id).rows(root) })),
    editorView: inEditorView(root),
    book: project?.journalOnly ? null : project,
    cards: shownWidgets(settings),
  })
}

async function bringForward(root: Root, { area, row, page, settingsTab }: TourStep): Promise<void> {
  if (settingsTab) settingsTabsOf(root).show({ window: settingsTab })
  if (page && root.area) await root.showBookPage()
  if (area && area !== root.area) await root.chooseArea(area)
  if (area && row) root.setAreaRow(area, row)
}

export default function Tour({ navOf }: { navOf: NavOf }) {
  const root = useGetRoot()
  const [steps] = useState(() => stepsOf(root(), navOf))
  return <TourOverlay steps={steps} onStep={(step) => bringForward(root(), step)} onDone={() => endTour(root())} />
}
