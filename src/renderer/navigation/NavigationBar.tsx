import { type ComponentProps, type KeyboardEvent, type Ref, useState } from 'react'
import { flushSync } from 'react-dom'
import { isOwnerAccount, mayChooseView, VIEW_LABELS, VIEW_TITLES, viewsOffered } from '../../shared/account/views'
import { bringIntoView } from '../design/bringIntoView'
import { Icon } from '../design/Icon'
import { focusByArrow } from '../design/nextFocus'
import { Choices } from '../design/OneOf'
import { Menu } from '../design/Popover'
import { forPlatform } from '../design/platform'
import { useFirstFit } from '../design/useFirstFit'
import { chooseItemTab, chooseRow, type Navigation, type OpenItem } from '../root/navigation'
import { useGetRoot, useRoot } from '../root/useRoot'
import { viewOf } from '../root/view'
import './navigation.css'

const CHECK_SAYS =
  'Check for updates: asks the server now for versions, reviews and invitations, the house, the club’s month and ebooks, templates, printed-copy orders, news and a new version of the app'

export function NavigationBar({ navigation, ref }: { navigation: Navigation; ref?: Ref<HTMLElement> }) {
  const { area, item } = navigation
  return (
    <nav ref={ref} className="nav" aria-label="Parts of the app">
      <TopRow {...navigation} />
      {item?.tab ? (
        <BookStrip key={`${item.folder} ${item.home}`} {...navigation} item={item} />
      ) : (
        <div className="nav-row" data-area={area.id}>
          <RowTabs {...navigation} />
        </div>
      )}
    </nav>
  )
}

function TopRow({ areas, area }: Navigation) {
  const root = useGetRoot()
  const { account, accountKnown, checking, api } = useRoot(({ account, accountKnown, checking, api }) => ({
    account,
    accountKnown,
    checking,
    api,
  }))
  const view = useRoot(viewOf)
  const views = accountKnown && mayChooseView(account) ? viewsOffered(api.managesHouses, isOwnerAccount(account)) : []
  // A received copy's home is Editing, also while that has no tab.
  const tabStop = areas.find(({ id }) => id === area.id) ?? areas[0]
  const [row, wrapped] = useFirstFit(2, JSON.stringify([areas, views, account.signedIn]))
  return (
    <div ref={row} className={wrapped ? 'nav-top is-wrapped' : 'nav-top'}>
      <TabList className="tabs major nav-areas" aria-label="Areas" hidden={areas.length === 0}>
        {areas.map(({ id, label, title, badge }) => (
          <Tab
            key={id}
            className="nav-area"
            data-area={id}
            selected={id === area.id}
            tabIndex={id === tabStop?.id ? 0 : -1}
            title={title}
            onClick={() => root().chooseArea(id)}
          >
            <span className="cut">{label}</span>{' '}
            {!!badge && (
              <span className="badge" role="img" aria-label={typeof badge === 'number' ? `(${badge} waiting)` : badge}>
                {badge}
              </span>
            )}
          </Tab>
        ))}
      </TabList>
      <div className="nav-end">
        {account.signedIn && (
          <button
            type="button"
            className="btn icon-only nav-check"
            aria-label="Check for updates"
            title={CHECK_SAYS}
            disabled={checking}
            onClick={() => root().refreshAll()}
          >
            <Icon name="refresh" />
          </button>
        )}
        {views.length > 0 && (
          <Choices
            label="View"
            options={views.map((value) => ({
              value,
              title: forPlatform(VIEW_TITLES[value]),
              children: VIEW_LABELS[value],
            }))}
            value={view}
            onChange={(chosen) => chosen !== view && root().chooseView(chosen)}
          />
        )}
      </div>
    </div>
  )
}

function RowTabs({ area, rows, row, item, hidden }: Navigation & { hidden?: boolean }) {
  const root = useGetRoot()
  return (
    <TabList className="tabs nav-rows" aria-label={`${area.label}: its parts`} hidden={hidden}>
      {rows.map(({ id, label, count, dot }) => {
        const leadsBack = id === row && !!item?.tab
        return (
          <Tab
            key={id}
            className={id === row ? 'nav-tab is-on' : 'nav-tab'}
            data-row={id}
            selected={id === row}
            title={leadsBack ? `Back to ${label}` : undefined}
            onClick={() => (leadsBack ? root().chooseArea(area.id) : chooseRow(root(), area.id, id))}
          >
            <span className="cut" title={leadsBack ? undefined : label}>
              {label}
            </span>{' '}
            {!!count && <span className="count">{count}</span>}
            {dot && <i className="dot review" role="img" title={dot} aria-label={`(${dot})`} />}
          </Tab>
        )
      })}
    </TabList>
  )
}

/** What the author last asked to see: the book's tabs alone, the area's rows first, or the tabs first. */
type Wish = 'folded' | 'shelves' | 'book'

interface StripForm {
  mode: 'both' | 'book' | 'shelves'
  squeeze: number
  /** The tabs that have moved into More. */
  more: string[]
}

/** The forms of the strip, from the widest to the narrowest. */
function stripForms(wish: Wish, { tabs, tab }: OpenItem): StripForm[] {
  const form = (mode: StripForm['mode'], squeeze = 0, more: string[] = []) => ({ mode, squeeze, more })
  if (wish === 'shelves') return [form('both'), form('shelves'), form('shelves', 2), form('shelves', 3)]
  const others = tabs.map(({ id }) => id).filter((id) => id !== tab)
  const squeezed = others.map((_, index) => form('book', 3, others.slice(-1 - index)))
  return [...(wish === 'book' ? [form('both')] : []), form('book'), ...squeezed]
}

/** The area's rows and the open book's tabs, side by side as far as they fit. */
function BookStrip(navigation: Navigation & { item: OpenItem }) {
  const { area, rows, row, item } = navigation
  const root = useGetRoot()
  const [wish, setWish] = useState<Wish>('folded')
  const forms = stripForms(wish, item)
  const [strip, form] = useFirstFit(forms.length, JSON.stringify([wish, rows, row, item]))
  const { mode, squeeze, more } = forms[form] as StripForm
  const rowWord = rows.find(({ id }) => id === row)?.label ?? area.label
  const tabWord = item.tabs.find(({ id }) => id === item.tab)?.label
  const shelvesWord = area.id === 'bookshelf' ? 'the shelves' : `the ${area.label}’s parts`
  const back = `Back to ${area.id === 'bookshelf' ? rowWord : area.label}`

  // The pressed button folds away, so the focus moves to what takes its place.
  function ask(wish: Wish, focus: string): void {
    flushSync(() => setWish(wish))
    strip.current?.querySelector<HTMLElement>(focus)?.focus()
  }

  return (
    <div ref={strip} className="nav-row nav-row-shared" data-area={item.home} data-mode={mode} data-squeeze={squeeze}>
      <button
        type="button"
        className="nav-fold nav-shelves"
        hidden={mode !== 'book'}
        aria-label={`${rowWord}: show ${shelvesWord}`}
        title={`Show ${shelvesWord}`}
        onClick={() => ask('shelves', '.nav-tab.is-on')}
      >
        <Icon name="chevron-right" />
        {rowWord}
      </button>
      <button
        type="button"
        className="nav-fold"
        hidden={mode === 'book'}
        aria-label={`Fold ${shelvesWord}`}
        title={`Fold ${shelvesWord} to the one this is on`}
        onClick={() => ask('folded', '.nav-shelves')}
      >
        <Icon name="chevron-down" />
      </button>
      <RowTabs {...navigation} hidden={mode === 'book'} />
      <i className="rule" />
      <button
        type="button"
        className="btn icon-only nav-back"
        hidden={mode === 'shelves' && squeeze >= 2}
        aria-label={back}
        title={back}
        onClick={() => root().chooseArea(area.id)}
      >
        <Icon name="back" />
      </button>
      <button
        type="button"
        className="nav-fold"
        hidden={mode !== 'shelves'}
        aria-label={`${tabWord}: show ${item.title}’s pages`}
        title={`Show ${item.title}’s pages`}
        onClick={() => ask('book', '[data-page][aria-selected="true"]')}
      >
        <Icon name="chevron-right" />
        {squeeze < 3 && tabWord}
      </button>
      <TabList className="tabs" aria-label={`${item.title}: its pages`} hidden={mode === 'shelves'}>
        {item.tabs.map(({ id, label }) => (
          <Tab
            key={id}
            data-page={id}
            selected={id === item.tab}
            hidden={more.includes(id)}
            title={item.tabs.length === 1 ? item.title : undefined}
            onClick={() => chooseItemTab(root(), id)}
          >
            {label}
          </Tab>
        ))}
      </TabList>
      {more.length > 0 && (
        <Menu
          className="nav-fold"
          label="More"
          title="The pages there is no room for here"
          button={
            <>
              More <Icon name="chevron-down" />
            </>
          }
          items={item.tabs
            .filter(({ id }) => more.includes(id))
            .map(({ id, label }) => ({ label, run: () => chooseItemTab(root(), id) }))}
        />
      )}
    </div>
  )
}

/** Unlike `OneOf`, the arrows only move the focus: choosing a tab here saves the page and loads a screen. */
function TabList(props: ComponentProps<'div'>) {
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) =>
    focusByArrow(event, [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]:not([hidden])')])
  return <div role="tablist" onKeyDown={onKeyDown} {...props} />
}

/** In a narrow window the row scrolls. A tab can be chosen elsewhere, and counts that arrive later push it out of sight. */
function Tab({ selected, ...rest }: ComponentProps<'button'> & { selected: boolean }) {
  return (
    <button
      ref={(tab) => (selected ? bringIntoView(tab) : undefined)}
      type="button"
      role="tab"
      aria-selected={selected}
      tabIndex={selected ? 0 : -1}
      {...rest}
    />
  )
}
