import { type PointerEvent as ReactPointerEvent, useEffect, useRef } from 'react'

/** How far the pointer is from where it was pressed, in CSS pixels. */
interface Moved {
  dx: number
  dy: number
  event: PointerEvent
}

interface Drag {
  onMove(moved: Moved): void
  onEnd?(moved: Moved): void
  /** Escape, the system taking the pointer, or the component going away: put back what `onMove` changed. */
  onCancel?(): void
  /** Until the pointer has gone this many pixels the press is a click, and nothing is called. */
  threshold?: number
}

/** Returns the function that starts a drag: `onPointerDown={(event) => startDrag(event, { onMove, onEnd })}`. */
export function useDrag(): (press: ReactPointerEvent, drag: Drag) => void {
  const cancelRunning = useRef<() => void>(undefined)
  useEffect(() => () => cancelRunning.current?.(), [])

  return function startDrag(press, { onMove, onEnd, onCancel, threshold = 3 }) {
    if (press.button !== 0) return
    cancelRunning.current?.()
    const { clientX, clientY, pointerId, currentTarget } = press
    const moved = (event: PointerEvent) => ({ dx: event.clientX - clientX, dy: event.clientY - clientY, event })
    let dragging = false

    function move(event: PointerEvent): void {
      if (event.pointerId !== pointerId) return
      const now = moved(event)
      if (!dragging && Math.hypot(now.dx, now.dy) < threshold) return
      // Not on the press: capture would take a plain click away from the children.
      if (!dragging && currentTarget.isConnected) currentTarget.setPointerCapture(pointerId)
      dragging = true
      onMove(now)
    }

    function release(event: PointerEvent): void {
      if (event.pointerId !== pointerId) return
      stop()
      if (dragging) onEnd?.(moved(event))
    }

    function cancel(): void {
      stop()
      if (dragging) onCancel?.()
    }

    function cancelOnEscape(event: KeyboardEvent): void {
      if (event.key !== 'Escape' || !dragging) return
      event.preventDefault()
      event.stopPropagation()
      cancel()
    }

    function stop(): void {
      cancelRunning.current = undefined
      window.removeEventListener('pointermove', move, true)
      window.removeEventListener('pointerup', release, true)
      window.removeEventListener('pointercancel', cancel, true)
      window.removeEventListener('keydown', cancelOnEscape, true)
    }

    cancelRunning.current = cancel
    window.addEventListener('pointermove', move, true)
    window.addEventListener('pointerup', release, true)
    window.addEventListener('pointercancel', cancel, true)
    window.addEventListener('keydown', cancelOnEscape, true)
  }
}
