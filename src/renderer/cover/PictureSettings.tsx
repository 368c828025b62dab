/*
 * Draws the sliders that change one picture on the cover, and the link that puts them back. Each
 * control sends a partial change for the layer's id to `designer.updateLayer`, and the value on
 * show comes back in through the `layer` prop. An undefined field stands for the untouched value,
 * so the controls fill in a default when they read it. Size, position and softening are split off
 * into FrameSettings, which appears only for a framed picture.
 */
import { FRONT_PHOTO, type ImageLayer } from '../../shared/cover/design'
import { geometryOf, layerBox } from '../../shared/cover/geometry'
import { isFramed, steadyFocus } from '../../shared/cover/imageFrame'
import { ECHO_BLUR, shownImage } from '../../shared/cover/photos'
import { LinkButton } from '../design/Button'
import { Slider } from '../design/fields'
import { HintIcon } from '../design/HintIcon'
import { Stepper } from '../design/Stepper'
import { designOf, sizeOf } from './designer'
import type { LayerChanges } from './edits'
import { RangeRow } from './parts'
import { coverPictureDpi, sharpnessHint } from './sharpness'
import { useCover, useDesigner } from './useDesigner'

/**
 * `field` is used as a key of the layer for both reading and writing, which is why the list is `as
 * const`.
 */
export const TONES = [
  { field: 'brightness', name: 'Brightness' },
  { field: 'contrast', name: 'Contrast' },
] as const

/**
 * The values that count as untouched. Opacity is a real 1 because its slider reads the layer's
 * value without a default. Softening is missing because its start depends on the layer.
 */
export const AS_PLACED = {
  zoom: undefined,
  focusX: undefined,
  focusY: undefined,
  rotate: undefined,
  brightness: undefined,
  contrast: undefined,
  opacity: 1,
}

/**
 * An undefined tone takes the default of 100 and so reads 'as it is'.
 */
export const toneSaid = (percent = 100) => (percent === 100 ? 'as it is' : `${percent}%`)

// The slider's middle fills the frame: from there it shrinks to a quarter, or grows to three times.
const sliderOfZoom = (zoom: number) => Math.min(1, (zoom - 1) / (zoom < 1 ? 0.75 : 2))

/**
 * The reverse of sliderOfZoom, with a different scale on either side of the middle: -1 gives 0.25,
 * 0.5 gives 2 and 1 gives 3.
 */
function zoomOfSlider(at: number): number | undefined {
  const zoom = 1 + at * (at < 0 ? 0.75 : 2)
  // The middle is stored as undefined, not 1, so that it matches AS_PLACED. The tolerance absorbs
  // rounding without swallowing a step: the nearest stops are 0.985 and 1.04.
  return Math.abs(zoom - 1) <= 0.01 ? undefined : zoom
}

/** `alsoReset` is given while something else that belongs to the picture has left its start. */
export function PictureSettings({ layer, alsoReset }: { layer: ImageLayer; alsoReset?(): void }) {
  const designer = useDesigner()
  const change = (changes: LayerChanges) => designer.updateLayer(layer.id, changes)
  const isEcho = layer.file === FRONT_PHOTO
  // An echo of the front photo starts out softened, so its reset must return to that blur and not
  // to none.
  const start = { ...AS_PLACED, blur: isEcho ? ECHO_BLUR : undefined }
  // Strict comparison with the start: a tone held as 100 or a rotation held as 0 counts as
  // changed, although it looks the same as undefined.
  const changed =
    alsoReset || Object.entries(start).some(([field, value]) => layer[field as keyof typeof start] !== value)
  const resetTitle = isEcho
    ? 'Back to the echo as it started: exposed from the top, filling its frame, centred, upright, softened a little, fully opaque'
    : 'Back to the picture as it was placed: filling its frame, centred, upright, unsoftened, fully opaque'
  // Shared by the slider and the stepper, so both keep the same range and value.
  const turn = { min: -180, max: 180, value: layer.rotate ?? 0, onChange: (rotate: number) => change({ rotate }) }

  function reset(): void {
    // `steady` is cleared as well, though it takes no part in `changed`. The other reset runs only
    // if this change was accepted, so the two do not come apart.
    if (change({ ...start, steady: undefined })) alsoReset?.()
  }

  return (
    <>
      {isFramed(layer) && <FrameSettings layer={layer} />}
      <RangeRow
        name="Rotate"
        label="Turn the picture, in degrees"
        {...turn}
        end={<Stepper bare label="Degrees" unit="°" {...turn} />}
      />
      {TONES.map(({ field, name }) => (
        <RangeRow
          key={field}
          name={name}
          label={`${name}, percent of the picture’s own`}
          min={50}
          max={150}
          value={layer[field] ?? 100}
          shows={toneSaid(layer[field])}
          onChange={(percent) => change({ [field]: percent })}
          onDoubleClick={() => change({ [field]: undefined })}
        />
      ))}
      <RangeRow
        name="Opacity"
        label="Opacity"
        min={0.1}
        max={1}
        step={0.05}
        value={layer.opacity}
        shows={`${Math.round(layer.opacity * 100)}%`}
        onChange={(opacity) => change({ opacity })}
      />
      <p className="note">
        <LinkButton
          disabled={!changed}
          title={changed ? resetTitle : 'Nothing to reset: the picture is as it was placed'}
          onClick={reset}
        >
          Reset
        </LinkButton>
      </p>
    </>
  )
}

function FrameSettings({ layer }: { layer: ImageLayer }) {
  const designer = useDesigner()
  const design = useCover(designOf)
  // Measured on the whole cover whatever the designer is showing, so boxes on the back and spine
  // have a place too.
  const wrap = geometryOf(useCover(sizeOf), design, 'wrap')
  const dpi = useCover((state) => coverPictureDpi(design, layer, wrap, state.pixelWidths))
  const hint = sharpnessHint(layer, dpi)
  // The position as steadyFocus works it out for the picture and its box, which need not be the
  // stored one. A layer without a box is measured against the front panel.
  const focus = steadyFocus(shownImage(design, layer), layerBox(layer, wrap) ?? wrap.panels.front)
  const { zoom = 1, blur = 0 } = layer
  const change = (changes: LayerChanges) => designer.updateLayer(layer.id, changes)
  // Props for one position slider. A move writes both axes: from 0.5 and 0.2, moving the first to
  // 0.6 stores 0.6 and 0.2 with `steady` set. Writing one alone would leave the other at its
  // stored value, which may differ from what is shown. The range runs from -1 to 2, so its middle,
  // 0.5, is the centred position.
  const place = (axis: keyof typeof focus) => ({
    min: -1,
    max: 2,
    step: 0.01,
    value: focus[axis],
    onChange: (at: number) => change({ ...focus, [axis]: at, steady: true }),
  })

  return (
    <>
      <div className="set">
        <span className="name">Size {hint && <HintIcon {...hint} />}</span>
        <Slider
          label="How large the picture is in its frame: the middle fills it, left shrinks it, right grows it"
          min={-1}
          max={1}
          step={0.02}
          value={sliderOfZoom(zoom)}
          shows={`${Math.round(zoom * 100)}%`}
          onChange={(at) => change({ zoom: zoomOfSlider(at) })}
        />
      </div>
      <RangeRow
        name="Left to right"
        label="Where the picture sits across its frame: the middle centred, each step a frame's width"
        {...place('focusX')}
      />
      <RangeRow
        name="Top to bottom"
        label="Where the picture sits down its frame: the middle centred, each step a frame's height"
        {...place('focusY')}
      />
      <RangeRow
        name="Soften"
        label="How much the picture is blurred, in inches"
        min={0}
        max={0.3}
        step={0.01}
        value={blur}
        shows={blur ? `${blur.toFixed(2)} in` : 'blur'}
        onChange={(blur) => change({ blur })}
      />
    </>
  )
}
