import type { MenuEntry, MenuItem, MenuRole } from '../menu'
import { chordLabel, chordOf } from './chords'
import type { MenuView } from './frameView'

interface Standard {
  label: string
  shortcut?: string
  macShortcut?: string
  /** The editing command behind the item. Its shortcut is the browser's own, and is left to it. */
  command?: string
}

/** The roles that are missing belong to the application menu of macOS, which is the browser's own. */
export const ROLES: Partial<Record<MenuRole, Standard>> = {
  cut: { label: 'Cut', shortcut: 'Mod+X', command: 'Cut' },
  copy: { label: 'Copy', shortcut: 'Mod+C', command: 'Copy' },
  paste: { label: 'Paste', shortcut: 'Mod+V', command: 'Paste' },
  pasteAndMatchStyle: { label: 'Paste and Match Style', shortcut: 'Mod+Shift+V', command: 'PasteAndMatchStyle' },
  selectAll: { label: 'Select All', shortcut: 'Mod+A', command: 'SelectAll' },
  toggleFullScreen: { label: 'Toggle Full Screen', shortcut: 'F11', macShortcut: 'Ctrl+Mod+F' },
  toggleDevTools: { label: 'Toggle Developer Tools', shortcut: 'Mod+Shift+I', macShortcut: 'Mod+Alt+I' },
  minimize: { label: 'Minimize', shortcut: 'Mod+M' },
  zoom: { label: 'Zoom' },
  front: { label: 'Bring All to Front' },
  close: { label: 'Close', shortcut: 'Mod+W' },
  quit: { label: 'Quit', shortcut: 'Mod+Q' },
}

/** A menu as the frame draws it, with the lookup from an item's key or shortcut to its entry. */
export interface DrawnMenu {
  views: MenuView[]
  byKey: Map<string, MenuEntry>
  byChord: Map<string, MenuEntry>
}

export function drawMenu(items: MenuItem[], mac: boolean): DrawnMenu {
  const byKey = new Map<string, MenuEntry>()
  const byChord = new Map<string, MenuEntry>()

  function draw(item: MenuItem, above: string, disabledAbove: boolean): MenuView[] {
    if (item === 'separator') return [item]
    const standard = item.role && ROLES[item.role]
    if (item.role && !standard) return []
    const label = item.label?.replace(/&(.)/g, '$1') ?? standard?.label ?? ''
    const shortcut = item.shortcut ?? ((mac && standard?.macShortcut) || standard?.shortcut)
    const chord = shortcut && chordOf(shortcut, mac)
    const { disabled, mark, checked } = item
    // Made of labels, so that a choice from a menu that was replaced meanwhile never means another item.
    let key = `${above}/${label}`
    while (byKey.has(key)) key += '+'
    const off = disabledAbove || Boolean(disabled)
    if (!off) byKey.set(key, item)
    if (!off && chord && !standard?.command) byChord.set(chord, item)
    const submenu = item.submenu && drawAll(item.submenu, key, off)
    const keys = chord && { shortcut: chordLabel(chord, mac), ariaShortcut: chord.replace('Ctrl', 'Control') }
    return [{ key, label, ...keys, disabled, mark, checked, submenu }]
  }

  function drawAll(items: MenuItem[], above: string, disabled: boolean): MenuView[] {
    const views = items.flatMap((item) => draw(item, above, disabled))
    // A separator stands only between two items.
    return views
      .filter((view, at) => view !== 'separator' || (views[at + 1] ?? 'separator') !== 'separator')
      .filter((view, at) => view !== 'separator' || at > 0)
  }

  return { views: drawAll(items, '', false), byKey, byChord }
}
