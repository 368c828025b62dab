import type { CSSProperties } from 'react'
import type { IconName } from '../../shared/icons'
import { IconButton } from '../design/Button'
import { Tabs } from '../design/OneOf'
import { forPlatform } from '../design/platform'
import { ResizeHandle } from '../design/ResizeHandle'
import { bookTitle } from '../root/book'
import { isNavArea } from '../root/navAreas'
import { onCover, RIGHT_PANE_WIDTHS, rightPaneShows, rightPaneWidthOf } from '../root/panes'
import type { PaneTab, Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { spreadShown } from '../spread/state'
import { PANE_TABS } from './places'
import { followPane } from './regions'

const INSPECTOR_TABS: Record<PaneTab, { label: string; icon: IconName; title: string; railTitle: string }> = {
  settings: {
    label: 'Book Settings',
    icon: 'type',
    title: 'This book’s look: its theme and style, fonts, titles and front matter, and in Author view its print (⌘,)',
    railTitle: 'Book Settings (⌘,)',
  },
  publishing: {
    label: 'Publishing',
    icon: 'print',
    title: 'The printed book: its page, print and what KDP will check',
    railTitle: 'Publishing: the page, print and KDP',
  },
  picture: {
    label: 'Picture',
    icon: 'picture',
    title: 'The picture selected on the page: its size, caption, place in print and description',
    railTitle: 'Picture: the picture selected on the page',
  },
  spread: {
    label: 'Spread',
    icon: 'proof',
    title: 'The boxes on this spread’s two pages, and the chosen box’s settings',
    railTitle: 'Spread: the boxes on this spread’s two pages',
  },
  templates: {
    label: 'Templates',
    icon: 'covers',
    title: 'The cover’s templates and color schemes, and templates of your own',
    railTitle: 'Templates: the cover’s templates and color schemes (⌘⇧A)',
  },
}

/** The Spread tab stands in the Picture tab's place while the page shows as a spread. */
function inPlaceOf(root: Root, tab: PaneTab): PaneTab {
  if (tab !== 'picture' && tab !== 'spread') return tab
  return spreadShown(root) ? 'spread' : 'picture'
}

function inspectorTabsFor(root: Root): PaneTab[] {
  const ofBook: PaneTab[] = inEditorView(root) ? ['settings', 'publishing', 'picture'] : ['settings', 'picture']
  const tabs = onCover(root) ? [...new Set<PaneTab>(['templates', root.coverTab])] : ofBook
  return tabs.map((tab) => inPlaceOf(root, tab))
}

/** Why there are no settings to show, when there are none. */
function noSettingsSays(root: Root): string | undefined {
  if (!root.project) {
    const print = inEditorView(root) ? ', and the page and print for publishing' : ' and print'
    return `Open a book, and its settings are here: its theme and style, fonts, titles${print}.`
  }
  if (!root.project.journalOnly || isNavArea(root.area)) return undefined
  return 'A journal has no book settings: it is never published. To give this writing a look and print it for publishing, use Journals > Make It a Book.'
}

/** The right pane, or the rail of buttons that opens it. */
export function RightPane() {
  const root = useGetRoot()
  const tabs = useRoot(inspectorTabsFor)
  const wanted = useRoot((root) => inPlaceOf(root, onCover(root) ? root.coverTab : root.rightPaneTab))
  const shows = useRoot(rightPaneShows)
  const tab = tabs.includes(wanted) ? wanted : tabs[0]
  if (!tab) return null
  if (shows) return <Inspector tabs={tabs} tab={tab} />
  return (
    <aside className="side rail" aria-label="Right sidebar (hidden)" data-region="pane">
      {(tabs[0] === 'templates' ? tabs.slice(0, 1) : tabs).map((id) => (
        <IconButton
          key={id}
          icon={INSPECTOR_TABS[id].icon}
          label={`Show ${INSPECTOR_TABS[id].label}`}
          title={forPlatform(INSPECTOR_TABS[id].railTitle)}
          onClick={() => {
            root().showRightPane(id)
            followPane(root(), 'pane')
          }}
        />
      ))}
    </aside>
  )
}

function Inspector({ tabs, tab }: { tabs: PaneTab[]; tab: PaneTab }) {
  const root = useGetRoot()
  const { api, takeSettings, setPaneTab, toggleRightPane } = root()
  const width = useRoot(rightPaneWidthOf)
  const folder = useRoot((root) => root.project?.folder)
  const instead = useRoot((root) => (tab === 'settings' || tab === 'publishing') && noSettingsSays(root))
  const { Body, Strip } = (!instead && PANE_TABS[tab]) || {}
  const hasStrips = tabs.some((id) => PANE_TABS[id].Strip)
  const options = tabs.map((value) => {
    const { label, title } = INSPECTOR_TABS[value]
    return { value, title: forPlatform(`${label}: ${title}`), children: label }
  })
  const style = { '--right-pane-width': `${width}px` } as CSSProperties
  return (
    <aside className="side inspector" aria-label="Right sidebar" data-region="pane" style={style}>
      <div className="side-head">
        <div className="pane-tabs">
          <Tabs major={hasStrips} label="The sidebar shows" options={options} value={tab} onChange={setPaneTab} />
          <IconButton
            icon="sidebar-right"
            label="Hide the right sidebar"
            title={forPlatform('Hide the sidebar (⌘⇧A)')}
            onClick={() => {
              toggleRightPane()
              followPane(root(), 'pane')
            }}
          />
        </div>
        {Strip ? <Strip key={`${folder} ${tab}`} /> : hasStrips && <div />}
      </div>
      <div key={`${folder} ${tab}`} className="side-body" role="tabpanel" aria-label={INSPECTOR_TABS[tab].label}>
        <WhichBook />
        {Body ? <Body /> : <p className="note">{instead}</p>}
      </div>
      <ResizeHandle
        side="right"
        label="Sidebar width"
        width={width}
        {...RIGHT_PANE_WIDTHS}
        onChange={(rightPaneWidth) => takeSettings({ rightPaneWidth })}
        onCommit={(rightPaneWidth) => api.setLayout({ rightPaneWidth })}
      />
    </aside>
  )
}

/** Beside an area, nothing else tells which book the pane is about. */
function WhichBook() {
  const title = useRoot((root) => isNavArea(root.area) && bookTitle(root))
  const kind = useRoot((root) => (root.project?.journalOnly ? 'journal' : 'book'))
  if (!title) return null
  return (
    <p className="note pane-context">
      The open {kind}: <b className="strong">{title}</b>
    </p>
  )
}
