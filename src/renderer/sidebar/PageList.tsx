// One list of pages: which rows show, the keys that move among them, and dragging them into a new order.
import { type DragEvent, type KeyboardEvent, useDeferredValue, useMemo, useState } from 'react'
import { isNumberOnlyName } from '../../shared/book/numbering/typedNumbers'
import type { PageEntry } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { chapterLabel, chapterNumberMap, numbersOn } from '../../shared/bookStyle/chapterNumbers'
import type { IconName } from '../../shared/icons'
import { namesOf } from '../pages/state'
import { pageShown } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'
import { useFoldedParts } from './folds'
import { PageRow } from './PageRow'

/** Only the lists of the `book` can be reordered. */
export type ListKind = 'book' | 'private' | 'notes' | 'extra'

/** Enough to fill a window. When a list grows by more, the rest is rendered in the background. */
const ROWS_AT_ONCE = 60

interface Drag {
  file: string
  /** The row that it would land beside. */
  over?: string
  after?: boolean
}

function iconOf(list: ListKind, { kind, file }: PageEntry): IconName {
  if (list === 'private') return /(^|\/)_[^/]*$/.test(file) ? 'pin' : 'page-private'
  return list === 'book' ? `page-${kind}` : list === 'notes' ? 'page-note' : 'page-plain'
}

/** Each page with the part that it stands under, and each part with the number of its pages. */
function underParts(pages: PageEntry[]) {
  let part: { page: PageEntry; pagesUnder: number } | undefined
  return pages.map((page) => {
    const row = { page, pagesUnder: 0, part: page.kind === 'part' ? undefined : part?.page.file }
    if (page.kind === 'part') part = row
    else if (part) part.pagesUnder++
    return row
  })
}

function reordered(files: string[], { file, over, after }: Drag): string[] {
  const rest = files.filter((other) => other !== file)
  const at = over === undefined ? -1 : rest.indexOf(over)
  return at < 0 || !files.includes(file) ? files : rest.toSpliced(after ? at + 1 : at, 0, file)
}

const rowAt = (event: { target: EventTarget }) =>
  event.target instanceof Element ? event.target.closest<HTMLElement>('[data-file]') : null

interface Props {
  label: string
  kind: ListKind
  project: ProjectRecord
  pages: PageEntry[]
}

export function PageList({ label, kind, project, pages }: Props) {
  const root = useGetRoot()
  const current = useRoot((root) => pageShown(root) && root.current)
  const renaming = useRoot((root) => namesOf(root).renaming)
  const [folded, onFold] = useFoldedParts(project.folder)
  const [drag, setDrag] = useState<Drag | null>(null)
  const [focused, setFocused] = useState<string>()

  const dragged = drag?.file
  const wanted = useMemo(() => {
    const staysListed = [current, renaming, dragged]
    return underParts(pages).filter(({ page, part }) => !folded.includes(part) || staysListed.includes(page.file))
  }, [pages, folded, current, renaming, dragged])
  const rows = wanted.slice(0, useDeferredValue(wanted.length, 0) + ROWS_AT_ONCE)

  const numbers = kind === 'book' && numbersOn(project.style) ? chapterNumberMap(project.chapters) : undefined
  const checked = new Set(project.translation?.checked)
  const tabStop = [focused, current].find((file) => rows.some(({ page }) => page.file === file)) ?? rows[0]?.page.file

  function onDragStart(event: DragEvent): void {
    const file = rowAt(event)?.dataset.file
    if (!file || file === renaming) return
    event.dataTransfer.effectAllowed = 'move'
    // Not text/plain, which the page would take as a drop.
    event.dataTransfer.setData('application/x-penmark-page', file)
    setDrag({ file })
  }

  // The drag belongs to the list that it started in, so the other lists refuse it.
  function onDragOver(event: DragEvent): void {
    if (!drag) return
    event.preventDefault()
    const row = rowAt(event)
    if (!row) return
    const { top, height } = row.getBoundingClientRect()
    const place = { over: row.dataset.file, after: event.clientY >= top + height / 2 }
    if (place.over !== drag.over || place.after !== drag.after) setDrag({ ...drag, ...place })
  }

  function onDrop(event: DragEvent): void {
    if (!drag) return
    event.preventDefault()
    setDrag(null)
    const files = project.chapters.map(({ file }) => file)
    const order = reordered(files, drag)
    if (order.some((file, index) => file !== files[index])) void root().bookSession.reorder(order)
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const row = rowAt(event)
    if (!row || event.target instanceof HTMLInputElement || event.altKey || event.ctrlKey || event.metaKey) return
    if (event.key === 'F2') namesOf(root()).setRenaming(row.dataset.file ?? null)
    const buttons = [...row.querySelectorAll<HTMLElement>(':scope > button')]
    const at = buttons.indexOf(event.target as HTMLElement)
    const nameIn = (row: Element | null) => row?.querySelector<HTMLElement>('.name')
    const moves: Record<string, HTMLElement | null | undefined> = {
      ArrowUp: nameIn(row.previousElementSibling),
      ArrowDown: nameIn(row.nextElementSibling),
      Home: nameIn(event.currentTarget.firstElementChild),
      End: nameIn(event.currentTarget.lastElementChild),
      ArrowLeft: buttons[at - 1],
      ArrowRight: buttons[at + 1],
    }
    if (!(event.key in moves)) return
    event.preventDefault()
    moves[event.key]?.focus()
  }

  return (
    <ul
      aria-label={label}
      onFocus={(event) => setFocused(rowAt(event)?.dataset.file)}
      onBlur={(event) => event.currentTarget.contains(event.relatedTarget) || setFocused(undefined)}
      onKeyDown={onKeyDown}
      onDragStart={onDragStart}
      onDragEnter={onDragOver}
      onDragOver={onDragOver}
      onDrop={onDrop}
      onDragEnd={() => setDrag(null)}
    >
      {rows.map(({ page, pagesUnder }) => {
        const { file, name } = page
        const number = numbers?.get(file)
        return (
          <PageRow
            key={file}
            file={file}
            name={name}
            kind={page.kind}
            status={page.status}
            leftOut={page.leftOut}
            number={number && isNumberOnlyName(name) ? chapterLabel(number, project.style) : undefined}
            icon={iconOf(kind, page)}
            checked={checked.has(file)}
            pagesUnder={pagesUnder}
            folded={folded.includes(file)}
            onFold={onFold}
            current={file === current}
            renaming={file === renaming}
            tabStop={file === tabStop}
            draggable={kind === 'book'}
            dragging={file === dragged}
            drop={file === drag?.over ? (drag.after ? 'after' : 'before') : undefined}
          />
        )
      })}
    </ul>
  )
}
