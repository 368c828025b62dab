// The Settings window. Book Settings change a draft that reaches the book on OK; App Settings apply at once.

import { type ComponentType, useState } from 'react'
import { createStore, useStore } from 'zustand'
import { isOneSidedSpiral, isSpiral } from '../../shared/book/paper/bindings'
import { sizeName } from '../../shared/book/paper/pageSizes'
import type { RoleId } from '../../shared/bookStyle/roles'
import { isReadOnly } from '../../shared/house/houseCopy'
import { Button } from '../design/Button'
import { Icon } from '../design/Icon'
import { ModalDialog } from '../design/ModalDialog'
import { Sections } from '../design/OneOf'
import { ReadOnlyNote } from '../root/readOnly'
import { useGetRoot, useRoot } from '../root/useRoot'
import { editionOf } from '../root/view'
import { BookSettings, useBookSettings } from '../style/BookSettings'
import { FrontMatterTab } from '../style/FrontMatterTab'
import { OutputTab } from '../style/OutputTab'
import { PageTab } from '../style/PageTab'
import { StylesTab } from '../style/StylesTab'
import { SampleSheet, samplePageOf } from '../style/samples'
import {
  type AppTabId,
  type BookTabId,
  paneCopyOf,
  paneDraftOf,
  type SettingsTabId,
  settingsTabsOf,
} from '../style/state'
import { TextTab } from '../style/TextTab'
import { ThemeTab } from '../style/ThemeTab'
import { TitlesTab } from '../style/TitlesTab'
import { startSettingsTour } from '../tour/state'
import { AiTab } from './AiTab'
import { AppearanceTab } from './AppearanceTab'
import { DashboardTab } from './DashboardTab'
import { EditingTab } from './EditingTab'
import { WatermarkSettings } from './WatermarkSettings'

/**
 * One tab of either group. `Body` is drawn without props, so a tab has to take what it needs from
 * the surrounding BookSettings or from the root.
 */
interface Tab<Id> {
  id: Id
  label: string
  Body: ComponentType
}

/**
 * The type promises at least one entry, so BOOK_TABS[0] can serve as the last resort in BookWindow
 * without a check for undefined.
 */
const BOOK_TABS: [Tab<BookTabId>, ...Tab<BookTabId>[]] = [
  { id: 'theme', label: 'Theme', Body: ThemeTab },
  { id: 'text', label: 'Text', Body: TextTab },
  { id: 'titles', label: 'Titles', Body: TitlesTab },
  { id: 'front', label: 'Front matter', Body: FrontMatterTab },
  { id: 'styles', label: 'Styles', Body: StylesTab },
  { id: 'page', label: 'Page', Body: PageTab },
  { id: 'output', label: 'Output', Body: OutputTab },
]

/** A line for each tab of App Settings. Its `Body` reads and stores its own values, and has no part in the draft. */
const APP_TABS: Tab<AppTabId>[] = [
  { id: 'app', label: 'Colors & Text Size', Body: AppearanceTab },
  { id: 'dashboard', label: 'Dashboard', Body: DashboardTab },
  { id: 'editing', label: 'Editing', Body: EditingTab },
  { id: 'watermark', label: 'Watermark', Body: WatermarkSettings },
  { id: 'ai', label: 'AI', Body: AiTab },
]

/**
 * Draws nothing while no project is open, and that holds for App Settings too, since they are tabs
 * of the same window.
 */
export default function SettingsWindow({ onClose }: { onClose(): void }) {
  const folder = useRoot((root) => root.project?.folder)
  // Keyed, so that one book's draft is never applied to the next.
  return folder && <BookWindow key={folder} onClose={onClose} />
}

/**
 * The window for one book. The book tabs change a draft in a small store of its own, and only
 * `apply` carries it to the book. Which tab is open is not local state: it is read through
 * settingsTabsOf and changed through `show`, so code elsewhere can open the window at a given tab.
 */
function BookWindow({ onClose }: { onClose(): void }) {
  const root = useGetRoot()
  const { window: wanted, show } = useRoot(settingsTabsOf)
  const edition = useRoot(editionOf)
  // The state initializer creates the store once, so later changes of the book do not reach an
  // open draft. The store also remembers the values it began with, which `apply` needs for its
  // comparison.
  const [drafts] = useState(() => createStore(() => paneDraftOf(root())))
  const draft = useStore(drafts)
  // Held here and not in a tab, because the tab's panel is keyed by its id and is built anew at
  // each change of tab. The sample beside the panel needs the role as well.
  const [role, setRole] = useState<RoleId>('paragraph')

  // The Page tab is offered only in the editor edition.
  const bookTabs = BOOK_TABS.filter(({ id }) => id !== 'page' || edition === 'editor')
  const appTab = APP_TABS.find(({ id }) => id === wanted)
  // Looks among the app's tabs, then among the book tabs on offer, and falls back to Theme. With
  // 'page' wanted outside the editor edition, for example, the filtered list has no match and
  // Theme is drawn.
  const { id, label, Body } = appTab ?? bookTabs.find(({ id }) => id === wanted) ?? BOOK_TABS[0]
  const groups = [
    { heading: 'Book Settings', title: 'This book’s look and page: kept with the book', options: optionsOf(bookTabs) },
    {
      heading: 'App Settings',
      title: 'The app’s own settings: every book, nothing printed',
      options: optionsOf(APP_TABS),
    },
  ]

  // Used by Cancel, by the dialog's own closing and by OK. It puts the tab back to Theme, so the
  // next opening starts there unless another tab is asked for, and it writes nothing of the draft.
  function close(): void {
    show({ window: 'theme', settings: 'theme' })
    onClose()
  }

  // Works with the draft of the render in which OK was pressed, so closing first does not lose it.
  // The test for a read-only book compares objects, not values: a change makes a new state object,
  // so a value changed and then put back still counts as a change of the book.
  function apply(): void {
    close()
    // OK under App Settings is no change of the book, and must not be refused as one.
    if (isReadOnly(root().project, 'look') && draft === drafts.getInitialState()) return
    // Opened again at once, the window shows what is on its way to the book.
    const { set, flush } = paneCopyOf(root())
    // The draft has to be set before the flush, or the flush would run without it.
    set(draft)
    flush()
  }

  return (
    <ModalDialog
      title={appTab ? 'App Settings' : 'Book Settings'}
      width={1150}
      tall
      columns
      onClose={close}
      footer={
        <>
          <Button
            look="quiet"
            title="A short walk through this window, tab by tab"
            onClick={() => startSettingsTour(root())}
          >
            <Icon name="help" />
            Take a Tour
          </Button>
          <span className="spacer" />
          <Button onClick={close}>Cancel</Button>
          <Button look="primary" onClick={apply}>
            OK
          </Button>
        </>
      }
    >
      <Sections label="Settings sections" groups={groups} value={id} onChange={(window) => show({ window })} />
      <BookSettings
        draft={draft}
        copy={{ get: drafts.getState, set: drafts.setState }}
        asPane={false}
        role={role}
        setRole={setRole}
      >
        <div key={id} className="settings book-settings" role="tabpanel" aria-label={label}>
          {!appTab && <ReadOnlyNote part="look" />}
          <Body />
        </div>
        {!appTab && id !== 'theme' && <Sample tab={id} />}
      </BookSettings>
    </ModalDialog>
  )
}

/**
 * Leaves `Body` out: the list of sections hands back an id, and BookWindow finds the tab again by
 * it.
 */
function optionsOf(tabs: Tab<SettingsTabId>[]) {
  return tabs.map(({ id, label }) => ({ value: id, children: label }))
}

/**
 * The page drawn beside a book tab other than Theme. It takes its values from useBookSettings, so
 * it must stay inside BookSettings, where it follows the draft before OK.
 */
function Sample({ tab }: { tab: SettingsTabId }) {
  const { look, setup, style, role } = useBookSettings()
  // Under Styles the page depends on the role being edited; Front matter shows the title page, and
  // the remaining tabs a plain one.
  const page = tab === 'styles' ? samplePageOf(role) : tab === 'front' ? 'title' : 'plain'
  // Where chapters start is mentioned only for a binding that is not spiral. There, a
  // `chapterStart` of 'right' reads “chapters on right-hand pages”; for a spiral the caption tells
  // one side from both.
  const binding = isSpiral(setup)
    ? `spiral-bound, ${isOneSidedSpiral(setup) ? 'one side' : 'both sides'}`
    : `chapters on ${style.chapterStart === 'right' ? 'right-hand pages' : 'the next page'}`
  return (
    <figure className="sample" aria-label="Sample">
      <SampleSheet look={look} page={page} size={setup.size} />
      <figcaption className="note">
        {sizeName(setup.size)} · {binding}
      </figcaption>
    </figure>
  )
}
