import type { CSSProperties, ReactNode } from 'react'
import { PX_PER_INCH, sheetStyle } from '../../shared/cover/layerStyle'

interface Props {
  /** In inches, as the children are placed. */
  geometry: { width: number; height: number }
  zoom: number
  background: string
  children: ReactNode
}

/** Laid out as for the printer and only then scaled, so that lines break at every zoom where they do in the file. */
export function Sheet({ geometry, zoom, background, children }: Props) {
  const printed = sheetStyle(geometry)
  const style = { ...printed, scale: String(Number(printed.scale) * zoom), background, '--zoom': zoom }
  const pixels = (inches: number) => inches * PX_PER_INCH * zoom
  return (
    <div className="cover-sheet" style={{ width: pixels(geometry.width), height: pixels(geometry.height) }}>
      <div className="board" style={style as CSSProperties}>
        {children}
      </div>
    </div>
  )
}
