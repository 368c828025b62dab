/*
 * Lets the user choose a colour by square, hue slider, hex field or eyedropper. The colour is held
 * as hue, saturation and value, and the hex is computed from it. Each way of choosing ends in
 * `change`, which clamps the parts, updates the hex field and previews the result. Nothing is
 * saved until the Save button or Enter hands the current colour to the caller.
 */
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react'
import { clamp, hexColor } from '../../shared/values'
import { ARROWS } from './arrows'
import { Button, IconButton } from './Button'
import { Input, Slider } from './fields'
import { topModal } from './Modal'
import { textFieldFocused } from './textFieldFocused'

/** Not in every browser. */
declare const EyeDropper: new () => { open(): Promise<{ sRGBHex: string }> }

/** The hue in degrees, the others from 0 to 1. */
interface Hsv {
  h: number
  s: number
  v: number
}

/**
 * Expects "#rrggbb". The largest channel is the value, and its distance to the smallest, as a
 * share of it, the saturation.
 */
function hexToHsv(hex: string): Hsv {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
  const v = Math.max(r, g, b)
  const range = v - Math.min(r, g, b)
  // The hue in sixths of the circle, counted from the strongest channel: red at 0, green at 2,
  // blue at 4. #ff8000 gives about 0.5, so 30 degrees. For a grey this divides by zero, which is
  // why the next line tests `range` first.
  const sixth = v === r ? (g - b) / range : v === g ? 2 + (b - r) / range : 4 + (r - g) / range
  return { h: range ? ((sixth + 6) % 6) * 60 : 0, s: v ? range / v : 0, v }
}

/**
 * The offsets 5, 3 and 1 stand for red, green and blue. For hue 120 at full saturation and value,
 * `k` is 1, 5 and 3; only green is clamped to 0 and keeps its 255, so the result is #00ff00.
 */
function hsvToHex({ h, s, v }: Hsv): string {
  const channel = (offset: number) => {
    const k = (offset + h / 60) % 6
    return Math.round(255 * v * (1 - s * clamp(Math.min(k, 4 - k), 0, 1)))
  }
  return `#${[5, 3, 1].map((offset) => channel(offset).toString(16).padStart(2, '0')).join('')}`
}

interface Props {
  title: string
  /** The colour that it opens on, as "#rrggbb". */
  value: string
  /**
   * Called at each change, long before a save, so it must be cheap to undo when onCancel follows.
   */
  onPreview(color: string): void
  onSave(color: string): void
  onReset?(): void
  onCancel(): void
}

/** A picker that stands in the page. While it is open, Enter saves and Escape cancels wherever the focus is. */
export function ColorPicker({ title, value, onPreview, onSave, onReset, onCancel }: Props) {
  const box = useRef<HTMLDivElement>(null)
  const [typed, setTyped] = useState(hexColor(value) ?? '#000000')
  // Not derived from the colour: grey has no hue, and the slider would jump back.
  const [hsv, setHsv] = useState(() => hexToHsv(typed))
  // Taken from `hsv` and not from `typed`, so a half-typed hex is never what gets saved.
  const color = hsvToHex(hsv)

  // The one way to a new colour. Callers may pass values out of range, as a drag beyond the square
  // does. The hue stops short of 360, which would be the same red as 0.
  function change({ h, s, v }: Hsv): void {
    const next = { h: clamp(h, 0, 359.99), s: clamp(s, 0, 1), v: clamp(v, 0, 1) }
    setHsv(next)
    setTyped(hsvToHex(next))
    onPreview(hsvToHex(next))
  }

  // Text that is no colour yet stays in the field without a preview, so that typing can go on. The
  // missing # of a pasted value is added.
  function type(text: string): void {
    const hex = text.startsWith('#') ? text : `#${text}`
    if (hexColor(hex)) change(hexToHsv(hex))
    else setTyped(hex)
  }

  function pick({ currentTarget, clientX, clientY, buttons, pointerId }: PointerEvent): void {
    if (!(buttons & 1)) return
    // With the capture, moves keep arriving when the pointer leaves the square, and the move
    // handler acts only while it is held.
    currentTarget.setPointerCapture(pointerId)
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    // In a square 200 wide and 120 high, a press 50 from the left and 30 from the top gives
    // saturation 0.25 and value 0.75.
    change({ ...hsv, s: (clientX - left) / width, v: 1 - (clientY - top) / height })
  }

  function pickByKey(event: KeyboardEvent): void {
    const arrow = ARROWS[event.key]
    if (!arrow) return
    event.preventDefault()
    const step = event.shiftKey ? 0.1 : 0.02
    // A step is 2 percent, or 10 with Shift; at an edge `change` holds the value.
    change({ ...hsv, s: hsv.s + arrow[0] * step, v: hsv.v - arrow[1] * step })
  }

  async function pickFromScreen(): Promise<void> {
    // The promise rejects when the user dismisses the eyedropper; that counts as no choice, and
    // the colour stays.
    const picked = await new EyeDropper().open().catch(() => undefined)
    if (picked && hexColor(picked.sRGBHex)) type(picked.sRGBHex)
  }

  // An effect event, so that the listener, added only once, still sees the latest colour and
  // callbacks.
  const onKeyDown = useEffectEvent((event: globalThis.KeyboardEvent) => {
    // Keys belong to a modal that opened over the picker. With no modal at all the comparison is
    // undefined with false, and the picker goes on.
    if (topModal()?.contains(box.current) === false) return
    // Enter on one of the picker's own buttons must press that button: on Cancel it would
    // otherwise save.
    const onOwnButton = event.target instanceof HTMLButtonElement && box.current?.contains(event.target)
    if (event.key === 'Escape') onCancel()
    else if (event.key === 'Enter' && !textFieldFocused() && !onOwnButton) onSave(color)
    else return
    event.preventDefault()
  })

  useEffect(() => {
    box.current?.scrollIntoView({ block: 'nearest' })
    // Capturing, so that a `Modal` round the picker does not close on the same Escape.
    document.addEventListener('keydown', onKeyDown, true)
    return () => document.removeEventListener('keydown', onKeyDown, true)
  }, [])

  const [saturation, light] = [Math.round(hsv.s * 100), Math.round(hsv.v * 100)]
  const style = { '--picked': color, '--hue': hsv.h, '--x': hsv.s, '--y': 1 - hsv.v } as CSSProperties
  return (
    <div ref={box} className="color-picker stack" role="dialog" aria-label={`${title}: choose a color`} style={style}>
      <div className="inline">
        <span className="strong spacer cut">{title}</span>
        <span className="well" />
        <span className="count">{color}</span>
      </div>
      <div
        className="square"
        role="slider"
        tabIndex={0}
        aria-label="Saturation and brightness"
        aria-valuenow={saturation}
        aria-valuetext={`${saturation}% color, ${light}% light`}
        onPointerDown={pick}
        onPointerMove={(event) => event.currentTarget.hasPointerCapture(event.pointerId) && pick(event)}
        onKeyDown={pickByKey}
      />
      <Slider label="Hue" min={0} max={359} value={Math.round(hsv.h)} onChange={(h) => change({ ...hsv, h })} />
      <div className="inline">
        <Input label="The color as hex" maxLength={7} spellCheck={false} value={typed} onChange={type} />
        {typeof EyeDropper !== 'undefined' && (
          <IconButton
            icon="eyedropper"
            label="Eyedropper"
            title="Pick a color from anywhere on the screen"
            onClick={pickFromScreen}
          />
        )}
      </div>
      <div className="actions">
        <Button look="primary" title="Save this color on the shelf" onClick={() => onSave(color)}>
          Save
        </Button>
        {onReset && (
          <Button title="Back to the app’s color for this one" onClick={onReset}>
            Reset
          </Button>
        )}
        <Button title="Cancel: the cover’s color comes back" onClick={onCancel}>
          Cancel
        </Button>
      </div>
    </div>
  )
}
