import { type KeyboardEvent, useState } from 'react'
import { clamp, decimal, isNumber } from '../../shared/values'

interface Props {
  label: string
  value: number
  min: number
  max: number
  step?: number
  /** The figure as it is shown, such as "22 pt". Without it the number can also be typed. */
  shows?: string
  /** Stands after a typed number, such as "in". */
  unit?: string
  /** What an emptied field counts as. Without it, the field goes back to `value`. */
  blank?: number
  /** The names of the two buttons. */
  less?: string
  more?: string
  /** Only the field, without the two buttons. */
  bare?: boolean
  /** For steps of uneven size. `by` is the step, negative for less. */
  next?(value: number, by: number): number
  title?: string
  disabled?: boolean
  onChange(value: number): void
}

/** A number between a minus and a plus. A typed number counts on Enter or on leaving, brought within the limits. */
export function Stepper(props: Props) {
  const { label, value, min, max, step = 1, shows, unit, less = 'Less', more = 'More', disabled, onChange } = props
  const { bare, title, next = (from, by) => from + by } = props
  const [typed, setTyped] = useState<string | null>(null)
  const parsed = typed?.trim() === '' ? props.blank : Number.parseFloat(typed?.replace(',', '.') ?? '')
  const current = isNumber(parsed) ? parsed : value

  function change(to: number): void {
    setTyped(null)
    // Rounded, or 0.1 + 0.2 would be stored as 0.30000000000000004.
    const held = clamp(decimal(to, 6), min, max)
    if (held !== value) onChange(held)
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'ArrowUp') change(next(current, step))
    else if (event.key === 'ArrowDown') change(next(current, -step))
    else if (event.key === 'Enter' && typed !== null) change(current)
    else if (event.key === 'Escape' && typed !== null) setTyped(null)
    else return
    event.preventDefault()
  }

  // At a limit the button is only `aria-disabled`: a disabled one would drop the focus.
  const button = (name: string, sign: string, by: number, atLimit: boolean) => (
    <button
      type="button"
      title={name}
      aria-label={name}
      aria-disabled={atLimit || undefined}
      onClick={() => atLimit || change(next(current, by))}
      onKeyDown={onKeyDown}
    >
      {sign}
    </button>
  )

  return (
    <fieldset className="stepper" aria-label={label} title={title} disabled={disabled}>
      {!bare && button(less, '−', -step, current <= min)}
      {shows === undefined ? (
        <input
          className="input num"
          role="spinbutton"
          inputMode="decimal"
          aria-label={label}
          aria-valuenow={value}
          aria-valuemin={min}
          aria-valuemax={max}
          value={typed ?? value}
          onChange={(event) => setTyped(event.target.value)}
          onBlur={() => typed !== null && change(current)}
          onKeyDown={onKeyDown}
        />
      ) : (
        <span className="num" aria-live="polite">
          {shows}
        </span>
      )}
      {unit && <span className="count">{unit}</span>}
      {!bare && button(more, '+', step, current >= max)}
    </fieldset>
  )
}
