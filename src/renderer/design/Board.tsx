// A sheet of boxes that are picked, dragged and sized: what the designers of covers and of spreads have in common.

import { type PointerEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { pageLanguage, textDirection } from '../../shared/book/languages'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import type { Box } from '../../shared/cover/geometry'
import { boxStyle, type Style, sheetStyle } from '../../shared/cover/layerStyle'
import { useDrag } from './useDrag'

interface Size {
  width: number
  height: number
}

export type DragMode = 'move' | 'width' | 'height'

/** In inches, since the press. `free` turns the snap off. */
export interface Movement {
  dx: number
  dy: number
  free?: boolean
}

/** The largest scale at which a sheet, in inches, fits a room, in pixels. */
export function scaleToFit(sheet: Size, room: Size): number {
  return Math.min(room.width / sheet.width, room.height / sheet.height) / PIXELS_PER_INCH
}

/** The size in pixels of the `.stage` that gets the returned ref. */
export function useStageSize() {
  const stage = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState<Size>({ width: 900, height: 560 })
  useLayoutEffect(() => {
    const element = stage.current
    if (!element) return
    const measure = () => element.clientWidth && setRoom({ width: element.clientWidth, height: element.clientHeight })
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    measure()
    return () => observer.disconnect()
  }, [])
  return { stage, room }
}

interface BoardProps {
  /** In inches, as the children are placed. */
  geometry: Size
  zoom: number
  background: string
  /** The book's. It decides capitals (a Turkish i), line breaks and the end at which a spine's words start. */
  language?: string
  /** Shows only this strip of the sheet. */
  strip?: Pick<Box, 'x' | 'w'>
  children: ReactNode
}

/** Laid out as for the printer and only then scaled, so that lines break at every zoom where they do in the file. */
export function Board({
  geometry,
  zoom,
  background,
  language,
  strip = { x: 0, w: geometry.width },
  children,
}: BoardProps) {
  const printed = sheetStyle(geometry)
  const style = { ...printed, scale: String(Number(printed.scale) * zoom), background, '--zoom': zoom }
  const pixels = (inches: number) => inches * PIXELS_PER_INCH * zoom
  return (
    <div className="board-frame" style={{ width: pixels(strip.w), height: pixels(geometry.height) }}>
      <div style={{ translate: -pixels(strip.x) }}>
        <div className="board" lang={pageLanguage(language)} dir={textDirection(language)} style={style}>
          {children}
        </div>
      </div>
    </div>
  )
}

export function Guide({ box, kind }: { box: Box; kind?: 'safe' | 'crease' | 'middle' }) {
  return <i className={`guide ${kind ?? ''}`} style={boxStyle(box)} />
}

interface PickedProps {
  id: string
  /** The box's own; for words the whole of it, so that the same `words` give the frame the same height. */
  style: Style
  words?: string
  /** It covers a whole page or panel, and so is outlined on the inside. */
  area?: boolean
  /** The tips of the two handles. Without its tip a handle does not show. */
  widthTitle?: string | false
  heightTitle?: string | false
  children?: ReactNode
}

/** Apart from the box, so that its opacity, its clipping and the boxes over it leave outline and handles alone. */
export function PickedFrame({ id, style, words, area, widthTitle, heightTitle, children }: PickedProps) {
  const frame = { ...style, overflow: 'visible', background: 'none', opacity: 1 }
  return (
    <div className="box" data-layer={id} data-picked={area ? 'area' : 'box'} style={frame}>
      {words && <span className="words">{words}</span>}
      {children}
      {widthTitle && <span className="handle" aria-hidden="true" data-drag="width" title={widthTitle} />}
      {heightTitle && <span className="handle" aria-hidden="true" data-drag="height" title={heightTitle} />}
    </div>
  )
}

/** One handler serves all boxes: each names its layer in `data-layer`. */
export function pressedLayerId({ target }: PointerEvent): string | null {
  return (target as HTMLElement).closest<HTMLElement>('[data-layer]')?.dataset.layer ?? null
}

interface BoxDrag {
  onMove(mode: DragMode, by: Movement): void
  onEnd(mode: DragMode, by: Movement): void
  onCancel(): void
}

/** As `useDrag`, for a press on a box or one of its handles. */
export function useBoxDrag(zoom: number): (press: PointerEvent, drag: BoxDrag) => void {
  const startDrag = useDrag()
  return (press, { onMove, onEnd, onCancel }) => {
    const mode = ((press.target as HTMLElement).dataset.drag ?? 'move') as DragMode
    const inches = (pixels: number) => pixels / (zoom * PIXELS_PER_INCH)
    startDrag(press, {
      onMove: ({ dx, dy, event }) => onMove(mode, { dx: inches(dx), dy: inches(dy), free: event.altKey }),
      onEnd: ({ dx, dy, event }) => onEnd(mode, { dx: inches(dx), dy: inches(dy), free: event.altKey }),
      onCancel,
    })
  }
}
