// The settings of the chosen box, at the foot of the Spread tab.
import { MAX_SPREAD_PARAGRAPH, type SpreadPicture, type SpreadWords, WHITE } from '../../shared/spread/design'
import { type LayerFields, placeSpreadPicture, removeSpreadLayer, updateSpreadLayer } from '../../shared/spread/edits'
import { Button, IconButton } from '../design/Button'
import { Fold } from '../design/Fold'
import { Check, ColorField, Select, Slider } from '../design/fields'
import { SettingsRow } from '../design/SettingsRow'
import { Stepper } from '../design/Stepper'
import { boxName, KIND_LABELS, PLACE_LABELS, SPREAD_PANELS, shortLabel } from './labels'
import type { SpreadDesigner } from './useSpreadDesign'

/**
 * `as const` keeps the values as literal types, so the chosen one fits the layer's `align`.
 */
const ALIGNMENTS = [
  { value: 'left', label: 'Left' },
  { value: 'center', label: 'Centered' },
  { value: 'right', label: 'Right' },
] as const

/**
 * `field` is both the key read from the layer and the key written back. `rest` is shown while the
 * layer has no value of its own: a picture without `zoom` stands at 1, and nothing is stored until
 * the slider moves.
 */
const CROP_SLIDERS = [
  { field: 'zoom', row: 'Zoom', label: 'Zoom', min: 1, max: 3, step: 0.05, rest: 1 },
  {
    field: 'focusX',
    row: 'Left, right',
    label: 'Which part shows, left to right',
    min: 0,
    max: 1,
    step: 0.02,
    rest: 0.5,
  },
  { field: 'focusY', row: 'Up, down', label: 'Which part shows, top to bottom', min: 0, max: 1, step: 0.02, rest: 0.5 },
] as const

/**
 * Generic, so that each settings component gets the layer already narrowed to its own kind.
 */
interface Props<Layer> {
  spread: SpreadDesigner
  layer: Layer
  /**
   * `ownStep` counts as true when left out. Controls that can send many values in a row, such as
   * the size, the colors and the sliders, pass false.
   */
  update(fields: LayerFields, ownStep?: boolean): void
}

export function ChosenBox({ spread }: { spread: SpreadDesigner }) {
  const { design, chosen, paras, commit, choose } = spread
  if (!chosen)
    return (
      <Fold title="The chosen box">
        <p className="note">Press a row above, or a box on the spread, to change it.</p>
      </Fold>
    )

  // Each call starts from the design of this render, so fields that belong together, such as
  // `para` and `to`, go in one call.
  const update = (fields: LayerFields, ownStep = true) => commit(updateSpreadLayer(design, chosen.id, fields), ownStep)
  // The `key` mounts the settings afresh for another box, so nothing half entered for one box
  // carries over to the next.
  return (
    <Fold title={`${KIND_LABELS[chosen.kind]}: ${boxName(chosen, paras)}`}>
      <div key={chosen.id} className="stack">
        {chosen.kind === 'text' && <WordsSettings spread={spread} layer={chosen} update={update} />}
        {chosen.kind === 'image' && <PictureSettings spread={spread} layer={chosen} update={update} />}
        <div className="inline">
          {chosen.kind === 'image' && (
            <Button onClick={() => spread.replacePicture(chosen.id)}>Replace the Picture…</Button>
          )}
          <Button
            title="Remove this box from the spread. Its words stay in the page; its picture stays in the book."
            onClick={() => {
              commit(removeSpreadLayer(design, chosen.id))
              // The choice still named the box that was just removed.
              choose(null)
            }}
          >
            Remove This Box
          </Button>
        </div>
      </div>
    </Fold>
  )
}

function WordsSettings({ spread, layer, update }: Props<SpreadWords>) {
  // A layer may leave out both ends of its range. With `para` 4 and no `to` it shows paragraph 4
  // alone, and with neither it shows paragraph 1.
  const { para = 1, to = para, bold, italic, color, band } = layer
  // Paragraph numbers count from 1, so the value is the index plus one. Paragraphs past the
  // maximum can't be chosen.
  const paragraphs = spread.paras
    .slice(0, MAX_SPREAD_PARAGRAPH)
    .map((text, index) => ({ value: index + 1, label: `${index + 1}: ${shortLabel(text, 26)}` }))
  // The range can't run backwards. "Through" starts its options at `para`, so with 3 as the first,
  // 1 and 2 aren't offered. A new first paragraph drops `to`: going from 2–5 to a start at 7 gives
  // 7 alone. The color `auto` is shown as black in the color field, but isn't replaced until a
  // color is picked.
  return (
    <>
      <SettingsRow label="Shows">
        <Select
          label="The first paragraph it shows"
          options={paragraphs}
          value={para}
          onChange={(para) => update({ para, to: undefined })}
        />
      </SettingsRow>
      <SettingsRow label="Through">
        <Select
          label="The last paragraph it shows"
          options={paragraphs.slice(para - 1)}
          value={to}
          onChange={(to) => update({ para, to })}
        />
      </SettingsRow>
      <SettingsRow label="Size">
        <span className="inline">
          <Stepper
            label="The words’ size, in points"
            min={6}
            max={200}
            value={layer.size}
            onChange={(size) => update({ size }, false)}
          />
          <IconButton icon="bold" label="Bold" aria-pressed={bold} onClick={() => update({ bold: !bold })} />
          <IconButton icon="italic" label="Italic" aria-pressed={italic} onClick={() => update({ italic: !italic })} />
        </span>
      </SettingsRow>
      <SettingsRow label="Lines">
        <Select
          label="How the lines are set"
          options={ALIGNMENTS}
          value={layer.align}
          onChange={(align) => update({ align })}
        />
      </SettingsRow>
      <SettingsRow label="Color">
        <ColorField
          label="The words’ color"
          value={color === 'auto' ? '#000000' : color}
          onChange={(color) => update({ color }, false)}
        />
      </SettingsRow>
      <SettingsRow label="Ground">
        <span className="inline">
          <Check
            title="A plain ground behind the words, so they read on a busy picture"
            checked={!!band}
            onChange={(on) => update({ band: on ? WHITE : undefined })}
          >
            Behind the words
          </Check>
          {band && <ColorField label="The ground’s color" value={band} onChange={(band) => update({ band }, false)} />}
        </span>
      </SettingsRow>
    </>
  )
}

/**
 * Panel and fill are sent together through `placeSpreadPicture`, whichever of them changed,
 * because they place the picture between them. The crop sliders go through `update` and leave the
 * placement call alone.
 */
function PictureSettings({ spread: { design, commit }, layer, update }: Props<SpreadPicture>) {
  const { id, panel, fill } = layer
  // "Fills" is locked while the picture lies on the whole spread. The crop rows are hidden for a
  // picture that neither fills its page nor has a height `h`; either one brings them back.
  return (
    <>
      <SettingsRow label="On">
        <Select
          label="Where the picture is"
          options={SPREAD_PANELS.map((value) => ({ value, label: PLACE_LABELS[value] }))}
          value={panel}
          onChange={(panel) => commit(placeSpreadPicture(design, id, panel, fill))}
        />
      </SettingsRow>
      <SettingsRow label="Fills">
        <Check
          title="The picture covers its whole page, out to the edge"
          checked={fill}
          disabled={panel === 'spread'}
          onChange={(fill) => commit(placeSpreadPicture(design, id, panel, fill))}
        >
          {panel === 'spread' ? 'Both pages' : 'Its whole page'}
        </Check>
      </SettingsRow>
      {CROP_SLIDERS.map(({ field, row, rest, ...slider }) => (
        <SettingsRow key={field} label={row} hidden={!fill && layer.h === undefined}>
          <Slider
            {...slider}
            value={layer[field] ?? rest}
            onChange={(value) => update({ [field]: value, steady: true }, false)}
          />
        </SettingsRow>
      ))}
    </>
  )
}
