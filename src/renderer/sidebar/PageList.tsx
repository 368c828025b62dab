// One list of pages: which rows show, and the keys that move among them.

import { type KeyboardEvent, useEffect, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import type { PageEntry } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import type { IconName } from '../../shared/icons'
import { bringIntoView } from '../design/bringIntoView'
import { namesOf } from '../pages/state'
import { changedSinceSentOf } from '../reviews/changedSinceSent'
import { reviewsOf } from '../reviews/state'
import { pageShown } from '../root/book'
import { useFoldedParts } from '../root/sidebarFolds'
import { useGetRoot, useRoot } from '../root/useRoot'
import { PageRow } from './PageRow'
import { rowAt, usePageDrag } from './usePageDrag'
import { useRowKeys } from './useRowKeys'
import { useRowsInSight } from './useRowsInSight'

/** Only the lists of the `book` can be reordered. */
export type ListKind = 'book' | 'private' | 'notes' | 'extra'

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
  const sent = useRoot(changedSinceSentOf)
  const [folded, onFold] = useFoldedParts(project.folder)
  const { drag, handlers } = usePageDrag(project, pages)
  const keyOf = useRowKeys()
  const [focused, setFocused] = useState<string>()

  const dragged = drag?.file
  const rows = useMemo(() => {
    const staysListed = [current, renaming, dragged]
    return underParts(pages).filter(({ page, part }) => !folded.includes(part) || staysListed.includes(page.file))
  }, [pages, folded, current, renaming, dragged])

  const nameOf = shownNames(project)
  const checked = new Set(project.translation?.checked)
  const tabStop = [focused, current].find((file) => rows.some(({ page }) => page.file === file)) ?? rows[0]?.page.file

  // Of a long list only the rows in sight are rendered, and those that hold the focus, a field or the drag.
  const { list, isLong, inSight } = useRowsInSight(rows.length)
  const held = [tabStop, current, renaming, dragged]
  const rendered = rows.flatMap((row, index) =>
    inSight(index) || held.includes(row.page.file) ? { ...row, index } : [],
  )

  // A review is read after the page, and its card pushes the open page's row down.
  const hasReview = useRoot((root) => reviewsOf(root).review !== null)
  useEffect(() => {
    if (hasReview) bringIntoView(list.current?.querySelector('[aria-current]') ?? null)
  }, [hasReview, list])

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const row = rowAt(event)
    if (!row || event.target instanceof HTMLInputElement || event.altKey || event.ctrlKey || event.metaKey) return
    if (event.key === 'F2') namesOf(root()).setRenaming(row.dataset.file ?? null)
    const at = rows.findIndex(({ page }) => page.file === row.dataset.file)
    const down = { ArrowUp: at - 1, ArrowDown: at + 1, Home: 0, End: rows.length - 1 }[event.key]
    const across = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (across) {
      const buttons = [...row.querySelectorAll<HTMLElement>(':scope > button')]
      buttons[buttons.indexOf(event.target as HTMLElement) + across]?.focus()
    } else if (down !== undefined) {
      flushSync(() => setFocused(rows[down]?.page.file ?? row.dataset.file))
      list.current?.querySelector<HTMLElement>('.name[tabindex="0"]')?.focus()
    } else return
    event.preventDefault()
  }

  return (
    <ul
      ref={list}
      aria-label={label}
      style={isLong ? { height: `calc(${rows.length} * var(--control))` } : undefined}
      onFocus={(event) => setFocused(rowAt(event)?.dataset.file)}
      onBlur={(event) => event.currentTarget.contains(event.relatedTarget) || setFocused(undefined)}
      onKeyDown={onKeyDown}
      {...handlers}
    >
      {rendered.map(({ page, pagesUnder, index }, place) => {
        const { file } = page
        return (
          <PageRow
            key={keyOf(file)}
            skipped={isLong ? index - (rendered[place - 1]?.index ?? -1) - 1 : undefined}
            file={file}
            name={nameOf(page)}
            kind={page.kind}
            status={page.status}
            changedSince={sent.files.has(file) ? sent.since : 0}
            leftOut={page.leftOut}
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
