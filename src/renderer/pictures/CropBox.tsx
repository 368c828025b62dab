import { type CSSProperties, type KeyboardEvent, type PointerEvent, useLayoutEffect, useRef } from 'react'
import { ARROWS } from '../design/arrows'
import { useDrag } from '../design/useDrag'
import { CROP_HANDLES, type CropHandle, moveCrop, sizeCrop } from './crop'
import {
  adjustmentFilter,
  drawEditedPicture,
  NO_PICTURE_EDIT,
  type Picture,
  type PictureEdit,
  type Trim,
  turnedSize,
} from './pictureEdit'

interface Props {
  picture: Picture
  edit: PictureEdit
  /** Width over height. Without it the box takes any shape. */
  ratio?: number
  /** Of the preview, in pixels. */
  largestSide?: number
  onTrim(trim: Trim): void
}

/** The whole picture with its crop over it. Arrow keys move the crop, and with Shift they size it. */
export function CropBox({ picture, edit, ratio, largestSide = 900, onTrim }: Props) {
  const preview = useRef<HTMLDivElement>(null)
  const startDrag = useDrag()
  const { turn, flip, trim } = edit
  const { width, height } = turnedSize(picture, edit)
  const tallness = ratio && width / (ratio * height)

  // The tone is a CSS filter on the preview, so that a slider does not scale the whole photo at every step.
  useLayoutEffect(() => {
    preview.current?.replaceChildren(drawEditedPicture(picture, { ...NO_PICTURE_EDIT, turn, flip }, largestSide))
  }, [picture, turn, flip, largestSide])

  function change(handle: CropHandle | undefined, dx: number, dy: number): void {
    onTrim(handle ? sizeCrop(trim, handle, dx, dy, tallness) : moveCrop(trim, dx, dy))
  }

  function onPress(press: PointerEvent, handle?: CropHandle): void {
    press.stopPropagation()
    const shown = preview.current?.getBoundingClientRect()
    if (!shown) return
    startDrag(press, {
      threshold: 0,
      onMove: ({ dx, dy }) => change(handle, (100 * dx) / shown.width, (100 * dy) / shown.height),
      onCancel: () => onTrim(trim),
    })
  }

  function onKeyDown(event: KeyboardEvent): void {
    const step = ARROWS[event.key]
    if (!step) return
    event.preventDefault()
    change(event.shiftKey ? (step[0] ? 'e' : 's') : undefined, ...step)
  }

  const inset = `${trim.top}% ${trim.right}% ${trim.bottom}% ${trim.left}%`
  return (
    <div className="crop" style={{ '--ratio': width / height } as CSSProperties}>
      <div ref={preview} style={{ filter: adjustmentFilter(edit) }} />
      <div className="crop-shade">
        <div style={{ inset }} />
      </div>
      <div
        className="crop-box"
        style={{ inset }}
        role="application"
        aria-label="The crop: arrow keys move it, and with Shift size it"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the arrow keys
        tabIndex={0}
        title="Drag to move the crop; drag a corner or an edge to size it"
        onPointerDown={onPress}
        onKeyDown={onKeyDown}
      >
        {CROP_HANDLES.map((handle) => (
          <span key={handle} data-handle={handle} onPointerDown={(press) => onPress(press, handle)} />
        ))}
      </div>
    </div>
  )
}
