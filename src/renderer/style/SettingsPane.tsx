// Book Settings in the right pane, where each change reaches the book by itself.

import { useEffect } from 'react'
import { ReadOnlyNote } from '../root/readOnly'
import { useGetRoot, useRoot } from '../root/useRoot'
import { BookSettings } from './BookSettings'
import { KdpTab } from './KdpTab'
import { OutputTab } from './OutputTab'
import { PageTab } from './PageTab'
import { StylesTab } from './StylesTab'
import { type PaneSection, paneCopyOf, paneDraftOf, settingsTabsOf } from './state'
import { PaneThemeTab } from './ThemeTab'
import { TitlesTab } from './TitlesTab'

/**
 * `section` picks a tab and the tab picks its body here. Bodies are rendered without props.
 */
const BODIES = {
  theme: PaneThemeTab,
  styles: StylesTab,
  titles: TitlesTab,
  page: PageTab,
  output: OutputTab,
  kdp: KdpTab,
}

/** The tabs share the pane that scrolls. */
function fromTop(tab: HTMLElement | null): void {
  // React also calls a ref with null when the element goes away, hence the optional chain.
  const pane = tab?.closest('.side-body')
  if (pane) pane.scrollTop = 0
}

export default function SettingsPane({ section }: { section: PaneSection }) {
  // `copy.get` reads the root when it is called, so it gives the draft of that moment and not the
  // one this render saw.
  const root = useGetRoot()
  const { [section]: tab, paneRole, show } = useRoot(settingsTabsOf)
  const draft = useRoot(paneDraftOf)
  const { set, flush } = useRoot(paneCopyOf)
  // The effect does nothing on mount: it hands back `flush` as its cleanup, which runs when the
  // pane closes.
  useEffect(() => flush, [flush])
  const Body = BODIES[tab]
  // The key makes a new element for each tab, so `fromTop` runs on a change of tab. Being a
  // constant function, it does not run again when the same tab rerenders, which would throw the
  // reader back to the top while editing.
  return (
    <BookSettings
      draft={draft}
      copy={{ get: () => paneDraftOf(root()), set }}
      asPane
      role={paneRole}
      setRole={(paneRole) => show({ paneRole })}
    >
      <ReadOnlyNote part="look" />
      <div key={tab} ref={fromTop} className="settings book-settings">
        <Body />
      </div>
    </BookSettings>
  )
}
