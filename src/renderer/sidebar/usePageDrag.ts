import { type DragEvent, useEffect, useState } from 'react'
import { fileAfter } from '../../shared/book/pages/pageRecords'
import type { ProjectRecord } from '../../shared/book/project'
import { focusPage } from '../editor/session/caret'
import { namesOf } from '../pages/state'
import { useGetRoot } from '../root/useRoot'
import { textShown } from '../spread/state'

interface Drag {
  file: string
  /** The row that it would land beside. */
  over?: string
  after?: boolean
}

export const rowAt = (event: { target: EventTarget }) =>
  event.target instanceof Element ? event.target.closest<HTMLElement>('[data-file]') : null

function reordered(files: string[], { file, over, after }: Drag): string[] {
  const rest = files.filter((other) => other !== file)
  const at = over === undefined ? -1 : rest.indexOf(over)
  return at < 0 || !files.includes(file) ? files : rest.toSpliced(after ? at + 1 : at, 0, file)
}

/** Dragging a list's pages into a new order. `handlers` are for the list; its rows have `data-file`. */
export function usePageDrag(project: ProjectRecord, pages: readonly { file: string }[]) {
  const root = useGetRoot()
  const [started, setDrag] = useState<Drag | null>(null)
  // A page that is taken away during its drag loses its row, and with it the `dragend`.
  const drag = started && pages.some(({ file }) => file === started.file) ? started : null
  useEffect(
    () => root().onPagesMoved((moves) => setDrag((drag) => drag && { ...drag, file: fileAfter(moves, drag.file) })),
    [root],
  )

  function onDragStart(event: DragEvent): void {
    const file = rowAt(event)?.dataset.file
    if (!file || file === namesOf(root()).renaming) return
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

  /** Let go out there, the page stays where it is. */
  function onDragLeave({ currentTarget, relatedTarget }: DragEvent): void {
    if (drag?.over && !currentTarget.contains(relatedTarget as Element | null)) setDrag({ file: drag.file })
  }

  function onDrop(event: DragEvent): void {
    if (!drag) return
    event.preventDefault()
    setDrag(null)
    const files = project.chapters.map(({ file }) => file)
    const order = reordered(files, drag)
    if (order.some((file, index) => file !== files[index])) void reorder(order)
  }

  /** The press has left a title that was just typed, and its page may be getting that name at this moment. */
  async function reorder(order: string[]): Promise<void> {
    let files = order
    const letGo = root().onPagesMoved((moves) => (files = files.map((file) => fileAfter(moves, file))))
    await namesOf(root()).syncNameToHeading()
    letGo()
    if (root().project?.folder === project.folder) await root().bookSession.reorder(files)
  }

  /** The press has taken the focus to the row, where the next words would be lost. */
  function onDragEnd(): void {
    setDrag(null)
    if (textShown(root())) focusPage(root().editor)
  }

  return { drag, handlers: { onDragStart, onDragEnter: onDragOver, onDragOver, onDragLeave, onDrop, onDragEnd } }
}
