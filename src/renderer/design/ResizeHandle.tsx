import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { clamp } from '../../shared/values'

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
  const drag = useRef<{ x: number; from: number; to: number }>(null)
  const movedBy = (from: number, x: number) => clamp(Math.round(from + (side === 'left' ? x : -x)), min, max)

  function settle(to: number): void {
    onChange(to)
    onCommit(to)
  }

  function onPointerDown(event: PointerEvent): void {
    if (event.button !== 0) return
    // Prevents text selection. The capture keeps the handle's cursor wherever the pointer goes.
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { x: event.clientX, from: width, to: width }
  }

  function onPointerMove({ clientX }: PointerEvent): void {
    if (!drag.current) return
    drag.current.to = movedBy(drag.current.from, clientX - drag.current.x)
    onChange(drag.current.to)
  }

  function endDrag(): void {
    if (drag.current) onCommit(drag.current.to)
    drag.current = null
  }

  function onKeyDown(event: KeyboardEvent): void {
    const step = KEY_STEPS[event.key]
    if (!step) return
    event.preventDefault()
    settle(movedBy(width, step))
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
      onPointerMove={onPointerMove}
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
      onDoubleClick={() => settle(standard)}
      onKeyDown={onKeyDown}
    />
  )
}
