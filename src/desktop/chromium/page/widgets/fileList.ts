/*
 * Builds a table of a folder's contents in which entries can be picked by pointer or keyboard. A
 * call of show sorts and redraws everything and puts only the pickable entries into rows, so the
 * cursor, the anchor and the indexes count those, not the rows on screen. Clicks and keys both go
 * through select, which writes the choice into the rows' aria-selected; selected reads it back
 * from there, in table order. Opening an entry and going up are left to the callbacks.
 */
import { clamp } from '../../../../shared/values'
import type { FolderEntry } from '../../frameView'
import { el, icon } from './dom'

const PICTURE = /\.(png|jpe?g|gif|webp|svg|heic|tiff?)$/i
/** The browser lays out only the groups in view: all the rows of a large folder would take it seconds. */
const ROWS_IN_GROUP = 100

export interface FileList {
  element: HTMLElement
  /** Entries that `canPick` refuses are shown faintly: they help to recognise a folder. */
  show(entries: FolderEntry[], canPick: (entry: FolderEntry) => boolean): void
  selected(): FolderEntry[]
  clearSelection(): void
}

interface FileListOptions {
  many: boolean
  onSelect(): void
  onOpen(entry: FolderEntry): void
  onUp(): void
}

/**
 * Kilobytes are rounded up, so that a file of 1 byte shows 1 KB and an empty one 0 KB. The units
 * are decimal: 1,500,000 bytes give 1.5 MB.
 */
function sizeText(bytes: number): string {
  if (bytes < 1e6) return `${Math.ceil(bytes / 1e3)} KB`
  return bytes < 1e9 ? `${(bytes / 1e6).toFixed(1)} MB` : `${(bytes / 1e9).toFixed(1)} GB`
}

export function fileList({ many, onSelect, onOpen, onUp }: FileListOptions): FileList {
  const byName = new Intl.Collator(undefined, { numeric: true })
  const dates = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' })
  const nothing = el('p', { className: 'empty quiet', hidden: true }, 'This folder is empty.')
  const heads = [
    el('th', {}, 'Name'),
    el('th', { className: 'num' }, 'Size'),
    el('th', { className: 'num' }, 'Changed'),
  ]
  const head = el('thead', {}, el('tr', {}, ...heads))
  const table = el('table', { className: 'table', role: 'grid', ariaLabel: 'Files' }, head)
  const element = el('div', { className: 'file-list', tabIndex: 0 }, table, nothing)
  let rows: { entry: FolderEntry; row: HTMLElement }[] = []
  // At -1 no row has been reached yet, and ArrowDown and ArrowUp both land on row 0.
  let cursor = -1
  let anchor = 0

  function select(index: number, { shiftKey, ctrlKey, metaKey }: MouseEvent | KeyboardEvent) {
    const range = many && shiftKey
    const toggle = many && !shiftKey && (ctrlKey || metaKey)
    cursor = index
    if (!range) anchor = index
    for (const [n, { row }] of rows.entries()) {
      const inRange = n >= Math.min(anchor, index) && n <= Math.max(anchor, index)
      // A range replaces the earlier selection: with the anchor at 2, Shift on 5 selects 2 to 5,
      // and Shift on 0 then selects 0 to 2. In a toggle the anchor has just become the index, so
      // inRange holds for that row alone and flips it.
      row.ariaSelected = String(toggle ? inRange !== (row.ariaSelected === 'true') : inRange)
    }
    rows[index]?.row.scrollIntoView({ block: 'nearest' })
    onSelect()
  }

  function rowOf(entry: FolderEntry): HTMLElement {
    const kind = entry.isFolder ? 'folder' : PICTURE.test(entry.name) ? 'picture' : 'page-plain'
    return el(
      'tr',
      {},
      el('td', { className: 'cut', title: entry.name }, icon(kind), entry.name),
      el('td', { className: 'num' }, !entry.isFolder && sizeText(entry.bytes)),
      el('td', { className: 'num' }, dates.format(entry.modified)),
    )
  }

  function show(entries: FolderEntry[], canPick: (entry: FolderEntry) => boolean) {
    const sorted = entries.toSorted((a, b) => Number(b.isFolder) - Number(a.isFolder) || byName.compare(a.name, b.name))
    rows = []
    cursor = -1
    anchor = 0
    table.replaceChildren(head)
    let group = head
    for (const [n, entry] of sorted.entries()) {
      if (n % ROWS_IN_GROUP === 0) group = table.appendChild(el('tbody'))
      const row = group.appendChild(rowOf(entry))
      if (canPick(entry)) {
        const index = rows.push({ entry, row }) - 1
        row.onclick = (event) => select(index, event)
        row.ondblclick = () => onOpen(entry)
      } else row.ariaDisabled = 'true'
    }
    nothing.hidden = entries.length > 0
    element.scrollTop = 0
  }

  function indexFor(key: string): number | undefined {
    const step = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8, End: Infinity, Home: -Infinity }[key]
    if (step) return clamp(cursor + step, 0, rows.length - 1)
    if (key.length > 1) return undefined
    const named = rows.flatMap(({ entry }, n) => (entry.name.toLowerCase().startsWith(key.toLowerCase()) ? n : []))
    // Pressing the same letter again goes to the next match below the cursor, and from the last
    // one round to the first.
    return named.find((n) => n > cursor) ?? named[0]
  }

  element.onkeydown = (event) => {
    const entry = rows[cursor]?.entry
    const index = indexFor(event.key)
    if (event.key === 'Backspace' || event.key === 'ArrowLeft') onUp()
    else if (entry && (event.key === 'Enter' || (event.key === 'ArrowRight' && entry.isFolder))) onOpen(entry)
    else if (index !== undefined && rows[index]) select(index, event)
    else return
    event.preventDefault()
  }

  return {
    element,
    show,
    selected: () => rows.filter(({ row }) => row.ariaSelected === 'true').map(({ entry }) => entry),
    // The cursor and the anchor stay, so the next arrow key goes on from the same place. Nor is
    // onSelect called.
    clearSelection() {
      for (const { row } of rows) row.ariaSelected = 'false'
    },
  }
}
