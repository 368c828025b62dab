/*
 * Draws one page's row in the sidebar list: the name, its marks, the fold button and the menus.
 * Display comes from plain props, while the root is fetched by getter inside handlers and effects,
 * so a row doesn't render again because the root changed. A double click sets the renaming state,
 * and the `renaming` prop that comes back swaps the name button for a text field. That field saves
 * as it leaves the document, so closing it is what starts the save. Status choices go either to
 * the book session or to the record of changes seen since the last sending.
 */
import { type MouseEvent, memo, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { PAGE_STATUS_LABELS } from '../../shared/book/pages/pageLabels'
import { isFrontKind, PAGE_STATUSES, type PageEntry, type PageStatus } from '../../shared/book/pages/pages'
import type { IconName } from '../../shared/icons'
import { isReviewLetterPage } from '../../shared/reviews/conversation'
import { countText } from '../../shared/values'
import { IconButton } from '../design/Button'
import { focusIsNowhere, whenLeft } from '../design/focusPlace'
import { Icon } from '../design/Icon'
import { keysWaitFor } from '../design/keysWait'
import { FloatingMenu } from '../design/Popover'
import { focusPage } from '../editor/session/caret'
import { showPageMenu } from '../pages/pageChoices'
import { namesOf } from '../pages/state'
import { changedSinceSentOf } from '../reviews/changedSinceSent'
import { useGetRoot } from '../root/useRoot'

const PAGE_STATUS_HINTS: Record<PageStatus, string> = {
  review: 'Changes are waiting for your decision',
  work: 'You want to come back to this page',
  done: 'Read, reviewed and approved',
}

/** Only plain values, so that `memo` skips the row when the book is read again. */
interface Props extends Pick<PageEntry, 'file' | 'name' | 'kind' | 'status' | 'leftOut'> {
  /** The version last sent to an editor, when the page has changed since; else 0. */
  changedSince: number
  /** In a long list: how many rows above it are not rendered. It leaves their room free. */
  skipped?: number
  /**
   * Gives way to the fold button when the row has pages under it.
   */
  icon: IconName
  checked: boolean
  pagesUnder: number
  folded: boolean
  /**
   * Must stay the same function between renders, or `memo` would render the row again each time.
   */
  onFold(file: string): void
  current: boolean
  renaming: boolean
  /**
   * Puts the name button in the tab order. The row's other buttons stay out of it.
   */
  tabStop: boolean
  draggable: boolean
  dragging: boolean
  drop?: 'before' | 'after'
}

export const PageRow = memo(function PageRow(props: Props) {
  const { file, name, kind, status, changedSince, leftOut, pagesUnder, folded, current, renaming } = props
  const root = useGetRoot()
  const row = useRef<HTMLLIElement>(null)
  // Runs on mount too, so a list that opens with this page current scrolls to it. `nearest` leaves
  // a row that is already in full view where it is.
  useEffect(() => {
    if (current) row.current?.scrollIntoView({ block: 'nearest' })
  }, [current])

  // Clicks on the fold, options and status buttons bubble up to the row as well. Without this
  // test, folding a section would also open its page.
  const onRow = ({ target }: MouseEvent) => !(target as Element).closest('button:not(.name), input, [popover]')
  const nameTip = leftOut
    ? `${name} — left out of the printed and published book. Put it back from its … menu.`
    : changedSince
      ? `${name} — changed ${sinceSent(changedSince)}`
      : name
  // The letters of one day and editor differ only there.
  const nameEnd = isReviewLetterPage(name) && name.slice(name.lastIndexOf(' - '))
  // A status that was set wins over the automatic mark: a `done` page with `changedSince` 3 gets
  // `is-done` and not `is-work`. The conditions that fail leave falsy entries, which are filtered
  // out below.
  const marks = [
    'row',
    kind === 'part' && 'part',
    isFrontKind(kind) && 'front',
    status ? `is-${status}` : changedSince > 0 && 'is-work',
    leftOut && 'is-out',
    props.dragging && 'is-dragging',
    props.drop && `drop-${props.drop}`,
  ]
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard presses the name, whose click bubbles up to here
    <li
      ref={row}
      className={marks.filter(Boolean).join(' ')}
      style={props.skipped === undefined ? undefined : { marginTop: `calc(${props.skipped} * var(--control))` }}
      data-file={file}
      aria-current={current ? 'page' : undefined}
      draggable={props.draggable && !renaming}
      onClick={(event) => onRow(event) && root().selectPage(file)}
      onDoubleClick={(event) => onRow(event) && namesOf(root()).setRenaming(file)}
      onContextMenu={(event) => {
        // Returns before `preventDefault`, which leaves the text field its ordinary context menu.
        if (renaming) return
        event.preventDefault()
        void showPageMenu(root(), file)
      }}
    >
      {pagesUnder > 0 ? <FoldButton {...props} /> : <Icon name={props.icon} />}
      {renaming ? (
        <NameField file={file} name={name} />
      ) : (
        <>
          <button
            type="button"
            className={nameEnd ? 'name cut has-end' : 'name cut'}
            tabIndex={props.tabStop ? 0 : -1}
            aria-current={current ? 'page' : undefined}
            title={nameTip}
          >
            {nameEnd ? <span className="cut">{name.slice(0, -nameEnd.length)}</span> : name}
            {nameEnd}
          </button>
          {props.checked && (
            <span
              className="count"
              role="img"
              title="Checked against the original"
              aria-label="Checked against the original"
            >
              ✓
            </span>
          )}
          {leftOut && (
            <span className="tag" role="img" aria-label="Left out of the book">
              out
            </span>
          )}
          {folded && pagesUnder > 0 && (
            <span className="count" title={`${countText(pagesUnder, 'page')}, folded`}>
              {pagesUnder}
            </span>
          )}
          <IconButton
            icon="dots"
            look="more"
            tabIndex={-1}
            title="Rename, History, Move to Trash… (or right-click the page)"
            label={`Options for ${name}`}
            onClick={() => showPageMenu(root(), file)}
          />
          <PageStatusMenu file={file} name={name} status={status} changedSince={changedSince} />
        </>
      )}
    </li>
  )
})

const sinceSent = (version: number) => `since version ${version} went to your editor`

/**
 * The label names what a press will do, not the present state. The press doesn't open the page,
 * since the row's click test leaves this button out.
 */
function FoldButton({ file, name, pagesUnder, folded, onFold }: Props) {
  const pages = countText(pagesUnder, 'page')
  return (
    <button
      type="button"
      className="part-fold"
      tabIndex={-1}
      aria-label={folded ? `Show the ${pages} of ${name}` : `Fold ${name} shut`}
      title={
        folded
          ? `Show this section’s ${pages}`
          : 'Fold this section shut: its pages stay in the book, out of the list (the open page stays listed)'
      }
      onClick={() => onFold(file)}
    >
      <Icon name={folded ? 'chevron-right' : 'chevron-down'} />
    </button>
  )
}

/** Whatever takes the field away, the name that was typed is saved. */
function NameField({ file, name }: { file: string; name: string }) {
  const root = useGetRoot()
  const key = useId()
  const input = useRef<HTMLInputElement>(null)
  // Saves nothing itself. Clearing the state removes the field, and the effect's cleanup does the
  // saving.
  const close = () => void namesOf(root()).setRenaming(null)
  // An effect event, so that it sees the latest `file` and `name` although the effect below runs
  // once per mount. An empty name, or the old one, changes nothing.
  const rename = useEffectEvent(async (typed: string) => {
    if (typed && typed !== name) await namesOf(root()).renameWithHeading(file, typed)
  })

  // The row is looked up now because a field that has left the document no longer has an `li`
  // above it to find.
  useEffect(() => {
    const field = input.current
    const row = field?.closest('li')
    if (!field || !row) return
    // Once, and not whenever a menu gives the focus back.
    field.select()
    // Both the unsaved work callback and the cleanup may ask for the save. They share one promise,
    // so the page is renamed once, with the text of the first call.
    let saved: Promise<void> | undefined
    const save = () => (saved ??= rename(field.value.trim()))
    const letGo = root().unsavedWork.keep(key, () => {
      close()
      return save()
    })

    // Runs after the field is gone. The `finally` gives up the unsaved work entry and restores the
    // focus even when the rename fails.
    async function end(): Promise<void> {
      try {
        await save()
      } finally {
        letGo()
        await root().pageSession.released()
        // The focus is moved only if nothing has it, so a click elsewhere keeps what it chose. The
        // current page hands it to the editor, another row to its name button.
        if (focusIsNowhere() && row?.ariaCurrent) focusPage(root().editor)
        else if (focusIsNowhere()) row?.querySelector<HTMLElement>('.name')?.focus()
      }
    }
    // In development React also tries this out while the field stays.
    return () => void (field.isConnected || keysWaitFor(end))
  }, [])

  return (
    <input
      className="input"
      aria-label="Page name"
      defaultValue={name}
      // biome-ignore lint/a11y/noAutofocus: it appears because the author asked to type here
      autoFocus
      ref={input}
      onBlur={(event) => whenLeft(event, close)}
      onKeyDown={(event) => {
        // Enter and Escape during an input method's composition belong to the composition, so they
        // must not close the field.
        if ((event.key !== 'Enter' && event.key !== 'Escape') || event.nativeEvent.isComposing) return
        event.preventDefault()
        // Has to come before `close`: the save reads the field's value, and with the old name back
        // in it there is nothing to rename.
        if (event.key === 'Escape') event.currentTarget.value = name
        close()
      }}
    />
  )
}

type StatusProps = Pick<Props, 'file' | 'name' | 'status' | 'changedSince'>

function PageStatusMenu(props: StatusProps) {
  const { name, status, changedSince } = props
  // The button element doubles as the open state: null is shut, and an element is what the menu
  // hangs from.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const words = status
    ? PAGE_STATUS_LABELS[status]
    : changedSince
      ? `Changed ${sinceSent(changedSince)}. No color takes the mark off until the page changes again; sending the next version clears every mark`
      : 'No color'
  return (
    <>
      <button
        type="button"
        className="status"
        tabIndex={-1}
        title={`${words}. Click to change`}
        aria-label={`Status of ${name}: ${words}`}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={(event) => setAnchor(anchor ? null : event.currentTarget)}
      >
        <i className={`dot ${status ?? (changedSince ? 'work' : '')}`} />
      </button>
      {anchor && <StatusChoices {...props} anchor={anchor} onClose={() => setAnchor(null)} />}
    </>
  )
}

/**
 * Mounted only while the menu is open, so the scroll listener lives no longer than that. Scrolling
 * the pane would move the row away from its menu, so it closes the menu.
 */
function StatusChoices(props: StatusProps & { anchor: HTMLElement; onClose(): void }) {
  const { file, status, changedSince, anchor, onClose } = props
  const root = useGetRoot()
  // `onClose` is a new function at each render of the parent. As an effect event it doesn't make
  // the listener subscribe again.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const list = anchor.closest('.side-body')
    const onScroll = () => close()
    list?.addEventListener('scroll', onScroll)
    return () => list?.removeEventListener('scroll', onScroll)
  }, [anchor])

  // The yellow shows without a stored status. The menu then checks `work`, though nothing was
  // chosen.
  const isOnByItself = !status && changedSince > 0

  function hintOf(choice: PageStatus | undefined): string {
    if (choice === 'work' && isOnByItself) return `On by itself: changed ${sinceSent(changedSince)}`
    if (choice) return PAGE_STATUS_HINTS[choice]
    return changedSince ? 'Seen: takes the yellow off until the page changes again' : 'Not marked'
  }

  // Clearing can take both steps. For a `done` page with `changedSince` 3, removing the status
  // alone would bring up the automatic yellow, so the change is marked as seen first. Choosing
  // `work` while it is on by itself stores it as a real status.
  async function choose(choice: PageStatus | undefined): Promise<void> {
    if (!choice && changedSince) await changedSinceSentOf(root()).markSeen(file)
    if (choice !== status) await root().bookSession.setPageStatus(file, choice ?? null)
  }

  // The `undefined` at the end is the "No color" choice, and equals the status of an unmarked
  // page, so that it shows as checked.
  const items = [...PAGE_STATUSES, undefined].map((choice) => ({
    label: choice ? PAGE_STATUS_LABELS[choice] : 'No color',
    hint: hintOf(choice),
    mark: <i className={`dot ${choice ?? ''}`} />,
    checked: choice === (isOnByItself ? 'work' : status),
    run: () => choose(choice),
  }))
  return <FloatingMenu aria-label="Status" anchor={anchor} align="end" items={items} onClose={onClose} />
}
