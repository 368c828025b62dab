// The settings of the picked layer, under the list of layers.
import { type InputEvent, useState } from 'react'
import {
  type CoverLayer,
  FRONT_PHOTO,
  type ImageLayer,
  PANEL_LABELS,
  TEXT_SOURCES,
  type TextLayer,
} from '../../shared/cover/design'
import { layerText, TEXT_SOURCE_LABELS, templateHint } from '../../shared/cover/words'
import { Button, LinkButton } from '../design/Button'
import { Check, Select, TextArea } from '../design/fields'
import { forPlatform } from '../design/platform'
import { SettingsRow } from '../design/SettingsRow'
import { OpenPicker } from './ColorRow'
import { BORDER_HELP, BorderControls, FadeControls, LineControls } from './decorations'
import { viewOf } from './designer'
import { moveToPanel, withFill } from './edits'
import { PictureSettings } from './PictureSettings'
import { FoldingPanel } from './parts'
import { replacePicture } from './pictureCommands'
import { useBusy, useCover, useDesigner } from './useDesigner'

const MAX_WORDS_LENGTH = 6000
const BOX_HELP =
  'Drag the box to move it; drag the handle on its right edge to change its width. It snaps to the middle (hold ⌥ to place it freely). The arrow keys nudge it.'

const SOURCES = [
  { value: 'custom' as const, label: TEXT_SOURCE_LABELS.custom },
  ...TEXT_SOURCES.filter((source) => source !== 'custom').map((value) => ({
    value,
    label: `${TEXT_SOURCE_LABELS[value]} (Book Details)`,
  })),
]

function settingsOf(layer: CoverLayer) {
  switch (layer.kind) {
    case 'text':
      return { title: `${TEXT_SOURCE_LABELS[layer.source]} box`, hint: BOX_HELP, body: <TextBox layer={layer} /> }
    case 'border':
      return { title: 'Border', hint: BORDER_HELP, body: <BorderControls border={layer} /> }
    case 'line':
      return {
        title: 'Line',
        hint: 'A line across part of the cover, under a title, say. Drag it to move it (it snaps to the middle; hold ⌥ to place it freely), and its handle to make it longer. The arrow keys nudge it.',
        body: <LineControls line={layer} />,
      }
    case 'fade':
      return {
        title: 'Fade',
        hint: 'The back and spine’s color, blending softly across the front from one of its edges. Over the cover photo and under the words to begin with; move it in Layers.',
        body: <FadeControls fade={layer} />,
      }
    case 'image':
      if (layer.fill || layer.h === undefined)
        return { title: 'Picture', hint: BOX_HELP, body: <PictureBox layer={layer} /> }
      return {
        title: 'Image box',
        hint: 'An image box: the picture fills the frame and is trimmed evenly to fit. Drag the box to move it, and its right and bottom handles to size the frame.',
        body: <PictureBox layer={layer} />,
      }
  }
}

export function BoxSettings({ layer }: { layer: CoverLayer }) {
  const designer = useDesigner()
  const wrapShown = useCover((state) => viewOf(state) === 'wrap')
  const { title, hint, body } = settingsOf(layer)
  // A line cannot lie on the spine: `cleanLayer` would put it on the front.
  const panels = layer.kind === 'line' ? (['front', 'back'] as const) : (['front', 'back', 'spine'] as const)
  return (
    <FoldingPanel id="box" title={title} hint={forPlatform(hint)}>
      {body}
      {wrapShown && layer.kind !== 'fade' && layer.kind !== 'border' && layer.panel !== 'whole' && (
        <SettingsRow label="On the">
          <Select
            label="On the"
            options={panels.map((value) => ({ value, label: PANEL_LABELS[value] }))}
            value={layer.panel}
            onChange={(panel) =>
              designer.commit(moveToPanel(designer.design, layer, panel)) && designer.select(layer.id)
            }
          />
        </SettingsRow>
      )}
    </FoldingPanel>
  )
}

/** The props of a field for a box's words, in the pane or on the canvas. */
export function useWordsField(layer: TextLayer) {
  const designer = useDesigner()
  const printed = useCover(({ meta }) => layerText(layer, meta))
  // On the way to "Genre fiction" the words are a template's hint, which prints as nothing. They must stay in the field.
  const [typed, setTyped] = useState<string>()
  return {
    label: 'The words in this box',
    value: typed === layer.text ? typed : printed,
    placeholder: templateHint(layer),
    maxLength: MAX_WORDS_LENGTH,
    dir: 'auto',
    onInput({ currentTarget, nativeEvent }: InputEvent<HTMLTextAreaElement>) {
      const text = currentTarget.value
      setTyped(text)
      // What the field's own Undo brings back is no step for the cover's Undo.
      const isTravel = /^history/.test(nativeEvent.inputType)
      designer.updateLayer(layer.id, { text }, !isTravel)
    },
  }
}

function TextBox({ layer }: { layer: TextLayer }) {
  const designer = useDesigner()
  const field = useWordsField(layer)
  const { id, source, text } = layer
  return (
    <>
      <TextArea rows={source === 'description' ? 5 : 2} {...field} />
      {field.placeholder && (
        <p className="note">The template’s hint: it shows here and prints nothing until you type your own words.</p>
      )}
      {source !== 'custom' && (
        <p className="note">
          {text === null ? (
            `Follows ${TEXT_SOURCE_LABELS[source]} in Book Details; typing here changes the cover only.`
          ) : (
            <>
              Your own words for the cover.{' '}
              <LinkButton onClick={() => designer.updateLayer(id, { text: null })}>
                Follow Book Details again
              </LinkButton>
            </>
          )}
        </p>
      )}
      <SettingsRow label="Follows">
        <Select
          label="Follows"
          options={SOURCES}
          value={source}
          onChange={(source) => designer.updateLayer(id, { source, text: source === 'custom' ? field.value : null })}
        />
      </SettingsRow>
      <p className="note">
        Double-click the box on the cover to type there. Font, size, style, alignment and color are on the bar over it.
      </p>
      <OpenPicker colorKey={id} title="Text color" />
    </>
  )
}

function PictureBox({ layer }: { layer: ImageLayer }) {
  const designer = useDesigner()
  const busy = useBusy()
  return (
    <>
      {layer.panel === 'whole' ? (
        <p className="note">
          The whole cover’s background: one picture across the back, spine and front, under everything else.
        </p>
      ) : (
        <Check checked={layer.fill} onChange={(fill) => designer.commit(withFill(designer.design, layer, fill))}>
          Fill the whole {PANEL_LABELS[layer.panel].toLowerCase()}, to the edges
        </Check>
      )}
      {layer.file === FRONT_PHOTO ? (
        <p className="note">
          The front photo again, softened. Change the photo on the front and this follows; the fade over it is the layer
          above, Fade (back).
        </p>
      ) : (
        <div className="actions">
          <Button
            title="Another picture in this one’s place: same box, same size, same layer"
            disabled={busy}
            onClick={() => replacePicture(designer, layer.id, false)}
          >
            Replace
          </Button>
        </div>
      )}
      <PictureSettings layer={layer} />
    </>
  )
}
