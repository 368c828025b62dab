import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { focusByArrow } from '../../design/nextFocus'
import { Popover } from '../../design/Popover'

export interface ToolGroup {
  id: string
  tools: ReactNode
  /** Groups fold into More in this order as room runs out. Without a rank a group never does. */
  fold?: number | 'always'
  /** Stands at the far end, behind More. */
  tail?: true
}

const MORE = 'more'

/** The ids of the groups to fold. `fitsWithout` tells whether the row fits once these groups are hidden. */
export function groupsToFold(groups: ToolGroup[], fitsWithout: (ids: string[]) => boolean): string[] {
  if (!groups.some(({ fold }) => fold === 'always') && fitsWithout([MORE])) return []
  const ranked = groups.filter(({ fold }) => typeof fold === 'number').sort((a, b) => Number(a.fold) - Number(b.fold))
  let folded: string[] = []
  for (const { id } of ranked) {
    if (fitsWithout(folded)) break
    folded.push(id)
  }
  // A wide group may have made room for a narrow one that went before it.
  for (const id of folded.toReversed()) {
    const others = folded.filter((other) => other !== id)
    if (fitsWithout(others)) folded = others
  }
  return folded
}

function measure(row: HTMLElement, groups: ToolGroup[]): string[] {
  const elements = [...row.querySelectorAll<HTMLElement>(':scope > .group')]
  function fitsWithout(ids: string[]): boolean {
    for (const group of elements) group.hidden = ids.includes(group.dataset.group ?? '')
    const boxes = elements.filter(({ hidden }) => !hidden).map((group) => group.getBoundingClientRect())
    const wraps = boxes.some((box) => boxes.some((other) => other.top > box.bottom))
    return !wraps
  }
  const folded = groupsToFold(groups, fitsWithout)
  fitsWithout([])
  return folded
}

/** Left and Right only move the focus. A drop-down would take them as a choice, and reformat the page. */
function moveAlong(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return
  const tools = [...event.currentTarget.querySelectorAll<HTMLElement>(':is(button, select):enabled:not([popover] *)')]
  if (tools.includes(event.target as HTMLElement) && focusByArrow(event, tools)) event.stopPropagation()
}

/** The toolbar's row. To measure, it draws every group once, before the browser paints. */
export function ToolbarOverflow({ groups }: { groups: ToolGroup[] }) {
  const row = useRef<HTMLDivElement>(null)
  const shape = groups.map(({ id, fold }) => `${id} ${fold}`).join()
  const [measured, setMeasured] = useState<{ shape: string; folded: string[] } | null>(null)
  const folded = measured?.shape === shape ? measured.folded : null

  useLayoutEffect(() => {
    if (!folded && row.current) setMeasured({ shape, folded: measure(row.current, groups) })
  })

  useLayoutEffect(() => {
    const toolbar = row.current
    if (!toolbar) return
    let width = toolbar.clientWidth
    const measureAgain = () => flushSync(() => setMeasured(null))
    // Not the row itself: its height may change in the callback, which the browser reports as an endless loop.
    const observer = new ResizeObserver(() => {
      if (toolbar.clientWidth === width) return
      width = toolbar.clientWidth
      measureAgain()
    })
    observer.observe(toolbar.parentElement ?? toolbar)
    // Words change their width when their font arrives.
    if (document.fonts.status === 'loading') void document.fonts.ready.then(measureAgain)
    return () => observer.disconnect()
  }, [])

  const inPanel = groups.filter(({ id, fold }) => fold === 'always' || folded?.includes(id))
  const inRow = groups.filter((group) => !inPanel.includes(group))
  const more = (
    <Popover label="More formatting" icon="dots" align="end" keepFocus>
      {() => <div className="more-tools">{inPanel.map(({ id, tools }) => draw({ id, tools }))}</div>}
    </Popover>
  )
  const shown = [
    ...inRow.filter(({ tail }) => !tail),
    ...(inPanel.length > 0 || !folded ? [{ id: MORE, tools: more }] : []),
    ...inRow.filter(({ tail }) => tail),
  ]
  return (
    <div ref={row} className="toolbar formatting" role="toolbar" aria-label="Formatting" onKeyDownCapture={moveAlong}>
      {shown.map(draw)}
    </div>
  )
}

function draw({ id, tools, tail }: ToolGroup) {
  return (
    <div key={id} className={tail ? 'group tail' : 'group'} data-group={id}>
      {tools}
    </div>
  )
}
