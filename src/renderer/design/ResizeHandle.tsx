import type { KeyboardEvent, PointerEvent } from 'react'
import { clamp } from '../../shared/values'
import { useDrag } from './useDrag'

const KEY_STEPS: Record<string, number> = { ArrowLeft: -16, ArrowRight: 16 }

interface Props {
  /** The side of the window that the pane stands on. */
  side: 'left' | 'right'
  label: string
  width: number
  min: number
  max: number
  standard: number
  onChange(width: number): void
  /** Called once when a drag, a key or a double click has settled the width. */
  onCommit(width: number): void
}

/** The edge of a side pane. Render it inside the pane. */
export function ResizeHandle({ side, label, width, min, max, standard, onChange, onCommit }: Props) {
  const startDrag = useDrag()
  const movedBy = (x: number) => clamp(Math.round(width + (side === 'left' ? x : -x)), min, max)

  function settle(to: number): void {
    onChange(to)
    onCommit(to)
  }

  function onPointerDown(event: PointerEvent): void {
    // Or the drag would select text, and take the focus from the page.
    event.preventDefault()
    startDrag(event, {
      threshold: 0,
      onMove: ({ dx }) => onChange(movedBy(dx)),
      onEnd: ({ dx }) => settle(movedBy(dx)),
      onCancel: () => onChange(width),
    })
  }

  function onKeyDown(event: KeyboardEvent): void {
    const step = KEY_STEPS[event.key]
    if (!step) return
    event.preventDefault()
    settle(movedBy(step))
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: an hr takes no input
    <div
      className="resize"
      role="separator"
      tabIndex={0}
      title="Drag to resize · double-click to reset"
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={width}
      aria-valuemin={min}
      aria-valuemax={max}
      onPointerDown={onPointerDown}
      onDoubleClick={() => settle(standard)}
      onKeyDown={onKeyDown}
    />
  )
}
