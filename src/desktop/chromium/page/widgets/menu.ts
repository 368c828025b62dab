import { clamp } from '../../../../shared/values'
import type { MenuEntryView, MenuView } from '../../frameView'
import { takeKeysOfPage } from '../waitingKeys'
import { el, icon, neighbour } from './dom'

/** Lets the pointer cross other items on its way into a submenu. */
const SUBMENU_DELAY = 150
const EDGE = 4

interface Point {
  x: number
  y: number
}

interface Row {
  entry: MenuEntryView
  element: HTMLButtonElement
}

/** The menu itself, or one of the submenus that are open beside it. */
interface Level {
  element: HTMLElement
  /** Those that can be chosen. */
  rows: Row[]
  at?: Row
}

interface MenuOptions {
  label?: string
  /** A menu opened by a key starts on its first item. */
  startOnFirst?: boolean
  /** Left or right was pressed where the menu has no use for it. */
  onSideways?(step: 1 | -1): void
  onEnd(key: string | undefined): void
}

function rowOf(entry: MenuEntryView): Row {
  const role = entry.mark ? `menuitem${entry.mark === 'radio' ? 'radio' : 'checkbox'}` : 'menuitem'
  const element = el(
    'button',
    { role, tabIndex: -1, disabled: entry.disabled === true },
    el('span', { className: 'cut' }, entry.label),
    entry.shortcut && el('span', { className: 'keys', ariaHidden: 'true' }, entry.shortcut),
    entry.submenu && icon('chevron-right'),
  )
  if (entry.ariaShortcut) element.ariaKeyShortcuts = entry.ariaShortcut
  if (entry.mark) element.ariaChecked = String(entry.checked === true)
  if (entry.submenu) element.ariaHasPopup = 'menu'
  return { entry, element }
}

/** Opens a menu, and returns the function that takes it away again without telling `onEnd`. */
export function openMenu(items: MenuView[], at: Point, options: MenuOptions): () => void {
  // The layer lies over the application's page, whose clicks would otherwise never reach this document.
  const layer = el('nav', { className: 'menu-layer', ariaLabel: 'Open menu' })
  const levels: Level[] = []
  let hoverTimer: number | undefined

  function remove() {
    clearTimeout(hoverTimer)
    window.removeEventListener('blur', onBlur)
    window.removeEventListener('resize', dismiss)
    layer.remove()
  }

  function end(key?: string) {
    remove()
    options.onEnd(key)
  }

  function dismiss() {
    end()
  }

  /** The focus has gone to another window, or only into the page, from where the frame takes it back. */
  function onBlur() {
    setTimeout(() => layer.isConnected && !document.hasFocus() && end())
  }

  function moveTo(level: Level, row: Row | undefined) {
    level.at?.element.classList.remove('is-at')
    level.at = row
    row?.element.classList.add('is-at')
    ;(row?.element ?? level.element).focus()
  }

  function closeAfter(level: Level) {
    for (const deeper of levels.splice(levels.indexOf(level) + 1)) deeper.element.remove()
  }

  function addLevel(views: MenuView[], label = ''): Level {
    const level: Level = {
      element: el('div', { className: 'menu', role: 'menu', ariaLabel: label, tabIndex: -1 }),
      rows: [],
    }
    for (const view of views) {
      const row = view === 'separator' ? undefined : rowOf(view)
      level.element.append(row?.element ?? el('hr'))
      if (!row || row.entry.disabled) continue
      level.rows.push(row)
      row.element.onclick = () => choose(level, row)
      row.element.onpointermove = () => hover(level, row)
    }
    level.element.onpointerenter = () => clearTimeout(hoverTimer)
    levels.push(level)
    layer.append(level.element)
    return level
  }

  function place({ element }: Level, { x, y }: Point, least: number) {
    // Places are in the window's pixels, and the menu's own grow with the text size.
    const own = (pixels: number) => `${pixels / element.currentCSSZoom}px`
    element.style.maxHeight = own(innerHeight - least - EDGE)
    const { width, height } = element.getBoundingClientRect()
    element.style.left = own(clamp(x, 0, Math.max(0, innerWidth - EDGE - width)))
    element.style.top = own(clamp(y, least, innerHeight - EDGE - height))
  }

  function openSubmenu(level: Level, row: Row): Level | undefined {
    closeAfter(level)
    if (!row.entry.submenu) return undefined
    const submenu = addLevel(row.entry.submenu, row.entry.label)
    const { left, right } = level.element.getBoundingClientRect()
    const { width } = submenu.element.getBoundingClientRect()
    const x = right + width > innerWidth ? left - width + EDGE : right - EDGE
    const aboveFirstRow = (EDGE + 1) * submenu.element.currentCSSZoom
    place(submenu, { x, y: row.element.getBoundingClientRect().top - aboveFirstRow }, EDGE)
    return submenu
  }

  function hover(level: Level, row: Row) {
    if (level.at === row) return
    moveTo(level, row)
    clearTimeout(hoverTimer)
    hoverTimer = window.setTimeout(() => openSubmenu(level, row), SUBMENU_DELAY)
  }

  function choose(level: Level, row: Row) {
    clearTimeout(hoverTimer)
    moveTo(level, row)
    const submenu = openSubmenu(level, row)
    if (submenu) moveTo(submenu, submenu.rows[0])
    else end(row.entry.key)
  }

  function onKey(key: string) {
    const level = levels.findLast(({ element }) => element.contains(document.activeElement)) ?? top
    const parent = levels[levels.indexOf(level) - 1]
    const { rows, at: row } = level
    clearTimeout(hoverTimer)
    closeAfter(level)
    if (key === 'ArrowDown' || key === 'ArrowUp') moveTo(level, neighbour(rows, row, key === 'ArrowDown' ? 1 : -1))
    else if (key === 'Home' || key === 'End') moveTo(level, rows.at(key === 'Home' ? 0 : -1))
    else if (row && (key === 'Enter' || key === ' ' || (key === 'ArrowRight' && row.entry.submenu))) choose(level, row)
    else if (parent && (key === 'ArrowLeft' || key === 'Escape')) {
      moveTo(parent, parent.at)
      closeAfter(parent)
    } else if (key === 'ArrowLeft' || key === 'ArrowRight') options.onSideways?.(key === 'ArrowRight' ? 1 : -1)
    else if (key === 'Escape' || key === 'Tab') end()
    else if (key.length === 1) {
      const named = rows.filter(({ entry }) => entry.label.toLowerCase().startsWith(key.toLowerCase()))
      moveTo(level, neighbour(named, row, 1) ?? row)
    }
  }

  layer.onkeydown = (event) => {
    event.preventDefault()
    event.stopPropagation()
    onKey(event.key)
  }
  layer.onpointerdown = (event) => {
    if (event.target !== layer) return
    // Else the press would take the focus from whoever gets it back now.
    event.preventDefault()
    end()
  }
  window.addEventListener('blur', onBlur)
  window.addEventListener('resize', dismiss)
  document.body.append(layer)

  const top = addLevel(items, options.label)
  // A menu of the bar hangs under its title and scrolls rather than cover it.
  place(top, at, options.onSideways ? at.y : EDGE)
  moveTo(top, options.startOnFirst ? top.rows[0] : undefined)
  return remove
}

export function popUpMenu(items: MenuView[], at: Point): Promise<string | undefined> {
  return new Promise((onEnd) => {
    openMenu(items, at, { onEnd })
    takeKeysOfPage()
  })
}
