// Panels and menus that open from a button. The browser's `popover` lifts them above every `overflow`, and CSS
// anchors place them. They are `manual`, since an `auto` popover's Escape would also close the dialog under it.
import {
  type ComponentProps,
  type MouseEvent,
  type KeyboardEvent as ReactKeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { IconName } from '../../shared/icons'
import { focusPlace } from './focusPlace'
import { Icon } from './Icon'
import { focusByArrow } from './nextFocus'
import { forPlatform } from './platform'

interface FloatingProps extends Omit<ComponentProps<'div'>, 'ref' | 'style'> {
  /** It opens under this element, or above it when there is no room. */
  anchor: HTMLElement
  /** Which of the anchor's edges it lines up with. */
  align?: 'start' | 'end'
  /** Leaves the focus, and so the editor's selection, where it is. Only a field inside takes it. */
  keepFocus?: boolean
  /** Called on Escape, and when a press, the focus or typing goes elsewhere. */
  onClose(): void
}

/** The open panels, the innermost last. */
const panels: HTMLElement[] = []

/** A panel that is open while it is mounted, and gives the focus back. Most want `Popover` or `Menu`. */
function Floating({ anchor, align = 'start', keepFocus = false, onClose, ...rest }: FloatingProps) {
  const panelRef = useRef<HTMLDivElement>(null)
  const anchorName = `--anchor${useId().replace(/\W/g, '')}`
  const [{ element: opener }] = useState(focusPlace)
  const close = useEffectEvent(onClose)

  useLayoutEffect(() => {
    const panel = panelRef.current
    if (!panel) return
    anchor.style.setProperty('anchor-name', anchorName)
    panel.style.setProperty('position-anchor', anchorName)
    panel.showPopover()
    panels.push(panel)
    return () => {
      panels.splice(panels.indexOf(panel), 1)
      anchor.style.removeProperty('anchor-name')
      if (panel.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus()
    }
  }, [anchor, anchorName, opener])

  // A panel opened by keyboard takes the focus even with `keepFocus`: the editor has lost it already.
  const takesFocus = !keepFocus || opener === anchor
  useLayoutEffect(() => {
    const panel = panelRef.current
    if (!panel || !takesFocus) return
    const first = panel.querySelector<HTMLElement>(':is(button, input, select, textarea):enabled:not([tabindex="-1"])')
    const chosen = panel.querySelector<HTMLElement>(':scope > [role="menuitemradio"][aria-checked="true"]:enabled')
    ;(chosen ?? first ?? panel).focus()
  }, [takesFocus])

  useEffect(() => {
    function closeFromOutside({ target }: Event): void {
      // Strict mode's trial unmount gives the focus back, which must not close the panel.
      if (!panels.some((panel) => panel === panelRef.current)) return
      if (target instanceof Node && !panelRef.current?.contains(target) && !anchor.contains(target)) close()
    }
    function onKeyDown(event: KeyboardEvent): void {
      const panel = panelRef.current
      if (!panel || panel !== panels.at(-1) || event.isComposing) return
      const entersMenu = event.key === 'ArrowDown' && panel.role === 'menu' && !panel.contains(document.activeElement)
      if (event.key === 'Escape') close()
      else if (entersMenu) panel.querySelector<HTMLElement>('button:enabled')?.focus()
      else return
      event.preventDefault()
      event.stopPropagation()
    }
    document.addEventListener('mousedown', closeFromOutside, true)
    document.addEventListener('focusin', closeFromOutside)
    document.addEventListener('input', closeFromOutside)
    document.addEventListener('keydown', onKeyDown, true)
    return () => {
      document.removeEventListener('mousedown', closeFromOutside, true)
      document.removeEventListener('focusin', closeFromOutside)
      document.removeEventListener('input', closeFromOutside)
      document.removeEventListener('keydown', onKeyDown, true)
    }
  }, [anchor])

  return (
    <div
      ref={panelRef}
      popover="manual"
      role="dialog"
      className="popover"
      tabIndex={-1}
      data-align={align}
      onMouseDown={keepFocus ? leaveFocus : undefined}
      {...rest}
    />
  )
}

function leaveFocus(event: MouseEvent): void {
  if (!(event.target as Element).closest('input, select, textarea')) event.preventDefault()
}

interface OpenerProps
  extends Pick<FloatingProps, 'align' | 'keepFocus'>,
    Pick<ComponentProps<'button'>, 'className' | 'disabled' | 'onKeyDown' | 'style' | 'title'> {
  /** Names the button and the panel. */
  label: string
  /** What the button shows: an icon, or `button`, or both. With neither it shows its label. */
  icon?: IconName
  button?: ReactNode
}

/** The button, and the props of its `Floating` while that is open. */
function useOpener(kind: 'dialog' | 'menu', { label, icon, button, align, keepFocus, ...rest }: OpenerProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  if (anchor && rest.disabled) setAnchor(null)
  const showsLabel = !icon && !button
  const opener = (
    <button
      type="button"
      className={showsLabel ? 'btn' : button ? 'btn quiet' : 'btn icon-only'}
      title={showsLabel ? undefined : label}
      aria-label={label}
      aria-haspopup={kind}
      aria-expanded={anchor !== null}
      onMouseDown={keepFocus ? leaveFocus : undefined}
      onClick={(event) => setAnchor(anchor ? null : event.currentTarget)}
      {...rest}
    >
      {icon && <Icon name={icon} />}
      {showsLabel ? label : button}
    </button>
  )
  return { opener, panel: anchor && { anchor, align, keepFocus, 'aria-label': label, onClose: () => setAnchor(null) } }
}

/** A button that opens a panel under it. */
export function Popover({ children, ...props }: OpenerProps & { children(close: () => void): ReactNode }) {
  const { opener, panel } = useOpener('dialog', props)
  return (
    <>
      {opener}
      {panel && <Floating {...panel}>{children(panel.onClose)}</Floating>}
    </>
  )
}

export interface MenuItem {
  label: string
  run(): void
  icon?: IconName
  /** Stands where the icon would, such as a `.dot`. */
  mark?: ReactNode
  /** A second line in small type. */
  hint?: string
  /** Written as on a Mac. */
  keys?: string
  title?: string
  /** Given for every item of a set of which one is chosen. */
  checked?: boolean
  danger?: boolean
  disabled?: boolean
}

/** `false` is left out, so that an item can stand behind a condition. */
type MenuItems = readonly (MenuItem | 'separator' | false)[]

/** A button that opens a menu under it. */
export function Menu({ items, ...props }: OpenerProps & { items: MenuItems }) {
  const { opener, panel } = useOpener('menu', props)
  return (
    <>
      {opener}
      {panel && <FloatingMenu items={items} {...panel} />}
    </>
  )
}

/** The menu alone, for one that opens in another way, such as a right click on a row. */
export function FloatingMenu({ items, ...panel }: FloatingProps & { items: MenuItems }) {
  const [{ element: opener }] = useState(focusPlace)

  // The focus goes back first, so that a dialog which the item opens returns it there and not to the menu.
  function leave(): void {
    if (opener instanceof HTMLElement) opener.focus()
    panel.onClose()
  }

  function onKeyDown(event: ReactKeyboardEvent<HTMLElement>): void {
    if (event.key === 'Tab') leave()
    else event.stopPropagation()
    focusByArrow(event, [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')])
  }

  function draw(item: MenuItems[number], place: number) {
    if (!item) return null
    if (item === 'separator') return <hr key={place} />
    return (
      <button
        key={place}
        type="button"
        {...(item.checked === undefined
          ? { role: 'menuitem' }
          : { role: 'menuitemradio', 'aria-checked': item.checked })}
        className={item.danger ? 'danger' : undefined}
        title={item.title}
        disabled={item.disabled}
        onClick={(event) => {
          // The menu may stand inside a row that opens on a click.
          event.stopPropagation()
          leave()
          item.run()
        }}
      >
        {item.icon && <Icon name={item.icon} />}
        {item.mark}
        {item.hint ? (
          <span>
            {item.label} <small className="note">{item.hint}</small>
          </span>
        ) : (
          item.label
        )}
        {item.keys && <span className="keys">{forPlatform(item.keys)}</span>}
      </button>
    )
  }

  return (
    <Floating role="menu" className="menu" onKeyDown={onKeyDown} {...panel}>
      {items.map(draw)}
    </Floating>
  )
}
