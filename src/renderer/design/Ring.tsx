import { clamp } from '../../shared/values'

/** A longer figure is narrowed, or it would touch the ring. */
const FIGURE_CHARS = 6

interface Props {
  /** What is read aloud in place of the drawing. */
  label: string
  done: number
  of: number
  figure: string
  under: string
}

/** How far a sum has come, with a figure in the middle. */
export function Ring({ label, done, of, figure, under }: Props) {
  const percent = of > 0 ? clamp(done / of, 0, 1) * 100 : 0
  const circle = { cx: 60, cy: 60, r: 46 }
  return (
    <svg className="ring" viewBox="0 0 120 120" role="img" aria-label={label}>
      <circle {...circle} />
      {/* An arc of no length would still show its round ends. */}
      {percent > 0 && <circle {...circle} pathLength={100} strokeDasharray={`${percent} 100`} />}
      <text x={60} y={64} textLength={figure.length > FIGURE_CHARS ? 72 : undefined} lengthAdjust="spacingAndGlyphs">
        {figure}
      </text>
      <text x={60} y={80}>
        {under}
      </text>
    </svg>
  )
}
