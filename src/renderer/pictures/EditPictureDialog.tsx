/*
 * Shows a picture with its crop, turn, tone and sharpness in print, and holds all changes in one
 * draft until the author answers. The crop box, the tiles and the sliders each hand back a part,
 * which is merged into the draft, and the draft flows down again to the preview and the print
 * figures. Apply passes the draft to onAnswer, and Cancel or closing passes null. The chosen shape
 * lives beside the draft and is not in the answer: only the crop that came of it is.
 */
import { useState } from 'react'
import type { PageSetup } from '../../shared/book/paper/pageSetup'
import { sizeName } from '../../shared/book/paper/pageSizes'
import { KDP_DPI, ownPageRoom, type Placement, printSharpness } from '../../shared/print/sharpness'
import type { Pixels } from '../../shared/print/survey'
import { Button, IconButton, LinkButton } from '../design/Button'
import { Check, Slider } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Tiles } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { CropBox } from './CropBox'
import { cropForRatio } from './crop'
import {
  adjustedSize,
  hasTone,
  NO_TONE,
  NO_TRIM,
  type Picture,
  type PictureEdit,
  type Tone,
  turnAdjustments,
  turnedSize,
} from './pictureEdit'
import './editPicture.css'

interface Props {
  picture: Picture
  startingEdit: PictureEdit
  pageSetup: PageSetup
  how: Placement
  /** Null for Cancel. The dialog saves nothing itself. */
  onAnswer(edit: PictureEdit | null): void
}

type Shape = 'free' | 'own' | 'square' | 'page'

/**
 * Given to CropBox in place of its default of 900.
 */
const PREVIEW_PIXELS = 1400

/**
 * In percent, where 100 leaves the photo as it is. The name is the key in the edit's tone, and the
 * rest goes to the slider unchanged.
 */
const TONES: { name: keyof Tone; label: string; min: number; max: number }[] = [
  { name: 'brightness', label: 'Brightness', min: 40, max: 160 },
  { name: 'contrast', label: 'Contrast', min: 40, max: 160 },
  { name: 'saturation', label: 'Color', min: 0, max: 200 },
]

/**
 * A ratio is width over height: a size of 3000 × 2000 has an own ratio of 1.5. Only the free shape
 * has none, and that is what tells the crop box to take any shape.
 */
function shapesFor(size: Pixels, setup: PageSetup): Record<Shape, { label: string; title: string; ratio?: number }> {
  const room = ownPageRoom(setup)
  return {
    free: { label: 'Free', title: 'Any shape: drag the box’s corners or edges, or drag inside it to move it' },
    own: { label: 'Original', title: 'The photo’s own shape', ratio: size.width / size.height },
    square: { label: 'Square', title: 'A square', ratio: 1 },
    page: {
      label: 'Page',
      title: `The shape of the book’s text area (${sizeName(setup.size)}): for a picture on a page of its own`,
      ratio: room.width / room.height,
    },
  }
}

/** For `root.ask`. */
export function EditPictureDialog({ picture, startingEdit, pageSetup, how, onAnswer }: Props) {
  // The prop counts only at the first render. Changing it later does not reach the draft.
  const [edit, setEdit] = useState(startingEdit)
  // Free at first, whatever the starting crop is, so that opening the dialog leaves that crop
  // alone.
  const [shape, setShape] = useState<Shape>('free')
  // Merges into the latest draft and not into the one of this render, so two changes in a row both
  // survive. The merge is shallow: a tone or a trim has to come whole.
  const change = (part: Partial<PictureEdit>) => setEdit((edit) => ({ ...edit, ...part }))
  const onClose = () => onAnswer(null)
  // CropBox works from the same turned size, so a crop made here for a ratio has that ratio there
  // too.
  const size = turnedSize(picture, edit)
  const shapes = shapesFor(size, pageSetup)

  // A shape with a ratio replaces the present crop at once. The free one keeps it and only lifts
  // the ratio from later sizing.
  function chooseShape(chosen: Shape): void {
    const { ratio } = shapes[chosen]
    setShape(chosen)
    if (ratio) change({ trim: cropForRatio(ratio, size) })
  }

  // Replaces the whole edit, because a turn moves the crop as well. The original shape may stay
  // chosen, since its ratio is worked out anew from the turned size, and so may the square, which
  // a quarter turn does not change.
  function turn(degrees: 90 | -90): void {
    setEdit(turnAdjustments(edit, degrees))
    // Turned with the picture, the crop now lies across the page.
    if (shape === 'page') setShape('free')
  }

  // Reset Crop leaves the chosen shape as it is, so its ratio still holds when the crop is next
  // sized.
  const footer = (
    <>
      <Button look="quiet" onClick={() => change({ trim: NO_TRIM })}>
        Reset Crop
      </Button>
      <span className="spacer" />
      <Button onClick={onClose}>Cancel</Button>
      <Button
        look="primary"
        title="Save the edited picture beside the original (kept as it was), and show it on the page"
        onClick={() => onAnswer(edit)}
      >
        Apply
      </Button>
    </>
  )

  return (
    <ModalDialog title="Edit Picture" width={920} tall onClose={onClose} footer={footer}>
      <div className="edit-picture">
        <div className="stage">
          <CropBox
            picture={picture}
            edit={edit}
            ratio={shapes[shape].ratio}
            largestSide={PREVIEW_PIXELS}
            onTrim={(trim) => change({ trim })}
          />
        </div>
        <div className="controls">
          <section>
            <h3 className="strong">Crop</h3>
            <Tiles
              label="The crop’s shape"
              columns={4}
              value={shape}
              onChange={chooseShape}
              options={Object.entries(shapes).map(([value, { label, title, ratio }]) => ({
                value: value as Shape,
                title,
                children: <ShapeTile label={label} ratio={ratio} />,
              }))}
            />
          </section>
          <section>
            <h3 className="strong">Turn and color</h3>
            <div className="inline">
              <IconButton
                icon="turn-left"
                label="Turn left"
                title="Turn a quarter to the left"
                onClick={() => turn(-90)}
              />
              <IconButton
                icon="refresh"
                label="Turn right"
                title="Turn a quarter to the right"
                onClick={() => turn(90)}
              />
              <IconButton
                icon="mirror"
                label="Mirror"
                title="Mirror it, left to right"
                aria-pressed={edit.flip}
                onClick={() => change({ flip: !edit.flip })}
              />
            </div>
            <Check checked={edit.gray} onChange={(gray) => change({ gray })}>
              Black and white (for a black-ink interior)
            </Check>
          </section>
          <ToneSection edit={edit} onTone={(tone) => change({ tone })} />
          <PrintSection size={adjustedSize(picture, edit)} pageSetup={pageSetup} how={how} />
        </div>
      </div>
    </ModalDialog>
  )
}

/**
 * Centers the outline in a box of 48 by 32. Up to a ratio of 1.4 the height is 20; above that the
 * width stops at 28 and the height shrinks. A ratio of 1.5 gives 28 by 18.7, with its corner at 10
 * and 6.7. Without a ratio it is a dashed 26 by 18.
 */
function ShapeTile({ label, ratio }: { label: string; ratio?: number }) {
  const width = ratio ? Math.min(28, 20 * ratio) : 26
  const height = ratio ? width / ratio : 18
  const outline = { x: 24 - width / 2, y: 16 - height / 2, width, height }
  return (
    <>
      <svg viewBox="0 0 48 32" aria-hidden="true">
        <rect {...outline} fill="none" stroke="currentColor" strokeDasharray={ratio ? undefined : '3 2'} />
      </svg>
      {label}
    </>
  )
}

function ToneSection({ edit, onTone }: { edit: PictureEdit; onTone(tone: Tone): void }) {
  return (
    <section>
      <div className="inline">
        <h3 className="strong">Light and color</h3>
        <span className="spacer" />
        <LinkButton
          disabled={!hasTone(edit)}
          title="Brightness, contrast and color back to the photo’s own"
          onClick={() => onTone(NO_TONE)}
        >
          Reset
        </LinkButton>
      </div>
      {TONES.map(({ name, ...slider }) => {
        const value = edit.tone[name]
        // The percentage is kept while the slider is disabled, so the color is back as it was once
        // black and white is switched off.
        const disabled = name === 'saturation' && edit.gray
        // Copies the other percentages along, because the dialog replaces the tone as a whole.
        const set = (percent: number) => onTone({ ...edit.tone, [name]: percent })
        // A value of 130 shows as +30%, 85 as -15%, and exactly 100 as words.
        return (
          <div
            key={name}
            className="tone"
            title={disabled ? 'Color does not apply to a black-and-white picture' : undefined}
          >
            <span className={disabled ? 'quiet' : undefined}>{slider.label}</span>
            <Slider
              {...slider}
              value={value}
              shows={value === 100 ? 'as it is' : `${value > 100 ? '+' : ''}${Math.round(value - 100)}%`}
              disabled={disabled}
              onChange={set}
              onDoubleClick={() => set(100)}
            />
          </div>
        )
      })}
    </section>
  )
}

function PrintSection({ size, pageSetup, how }: { size: Pixels; pageSetup: PageSetup; how: Placement }) {
  const { inches, dpi } = printSharpness(size, pageSetup, how)
  // Exactly the asked dpi still counts as sharp.
  const soft = dpi < KDP_DPI
  const says = soft
    ? `Prints at ${dpi} dpi. KDP asks for ${KDP_DPI}: it may look soft. Crop less, set it smaller, or use a larger photo.`
    : `Prints at ${dpi} dpi: sharp enough for KDP (${KDP_DPI}).`
  return (
    <section>
      <h3 className="strong">In print</h3>
      <p className="note num">
        {size.width.toLocaleString()} × {size.height.toLocaleString()} pixels, about {inches} in wide on the page
      </p>
      <div role="status">
        <Problem tone={soft ? 'warning' : 'good'} says={says} />
      </div>
    </section>
  )
}
