// The right pane's Book Settings and Publishing tabs. The strip loads with the window, the controls when first shown.
import { lazy } from '../design/lazy'
import { Tabs } from '../design/OneOf'
import { useRoot } from '../root/useRoot'
import { PANE_SECTIONS, type PaneSection, settingsTabsOf } from './state'

const LABELS = { theme: 'Theme', styles: 'Fonts', titles: 'Titles', page: 'Page', output: 'Print', kdp: 'KDP' }

const SettingsPane = lazy(() => import('./SettingsPane'))

export function settingsPaneTab(section: PaneSection) {
  function Strip() {
    const { [section]: tab, show } = useRoot(settingsTabsOf)
    const options = PANE_SECTIONS[section].map((value) => ({ value, children: LABELS[value] }))
    return <Tabs label="Settings sections" options={options} value={tab} onChange={(tab) => show({ [section]: tab })} />
  }
  return { Strip, Body: () => <SettingsPane section={section} /> }
}
