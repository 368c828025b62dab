// What lies behind the words: the photos, the front photo's echo on the back, and the two colours.

import { Fragment } from 'react'
import { fileNameOf } from '../../shared/book/folders'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import { backShade } from '../../shared/cover/colors'
import type { CoverDesign, FadeLayer, ImageLayer } from '../../shared/cover/design'
import { fadeAway } from '../../shared/cover/layers'
import { ECHO_FADE, echoPhotoOf, photoPanels } from '../../shared/cover/photos'
import { capitalized, clamp } from '../../shared/values'
import { Button, IconButton } from '../design/Button'
import { Check } from '../design/fields'
import { HintIcon } from '../design/HintIcon'
import { Icon } from '../design/Icon'
import { Choices } from '../design/OneOf'
import { SettingsRow } from '../design/SettingsRow'
import { ColorRow, setColor } from './ColorRow'
import { BACK_COLOR, FRONT_COLOR } from './colorEdits'
import { designOf, hasWrap } from './designer'
import { fadeOf, PHOTO_OF, type PhotoSide, removeLayer } from './edits'
import { makeTemplateFile } from './fileCommands'
import { PictureSettings } from './PictureSettings'
import { FoldingPanel, NoticeLine, RangeRow } from './parts'
import { choosePhoto, setEcho } from './pictureCommands'
import { useBusy, useCover, useDesigner } from './useDesigner'

const HINT =
  "What lies behind the words. Image: a picture across the front, the back, or the whole cover (back, spine and front as one), behind everything else; or a picture as a layer of its own on top, in a box to move and size. Color: the front's (any color, or a spine from the shelf) and the back and spine's, the front's until unticked. Pictures are copied into the book's Cover folder and never changed."
const ECHO_HINT =
  "The echo is two layers of its own, Front photo, echoed and Fade (back), that follow the front photo whenever it changes. The sliders place it in its frame (it lies under the back's words, so it is not dragged). Larger than its frame, the picture is trimmed at the edges; turned, the corners may show the color behind, so make it larger too. Reset the picture puts the size, place, turn and softening back."

const SIDES = ['front', 'back', 'whole'] as const
const SIDE_NAMES = { front: 'front', back: 'back', whole: 'whole cover' }
/** The echo shows from the side that is opposite its fade's edge. */
const EXPOSURES = [
  { from: 'top', edge: 'bottom', title: 'From the top: the color rises from the foot' },
  { from: 'bottom', edge: 'top', title: 'From the bottom: the color comes down from the head' },
  { from: 'left', edge: 'right', title: 'From the left: the color comes in from the right' },
  { from: 'right', edge: 'left', title: 'From the right: the color comes in from the left' },
] as const

export function BackgroundGroup() {
  return (
    <FoldingPanel id="cover" title="Background" hint={HINT}>
      <h2 className="strong">Photo</h2>
      <PhotoRows />
      <EditedPhoto />
      <h2 className="strong">Color</h2>
      <Colors />
    </FoldingPanel>
  )
}

function PhotoRows() {
  const designer = useDesigner()
  const design = useCover(designOf)
  const wraps = useCover(hasWrap)
  const busy = useCover((state) => state.busy)
  const echo = echoPhotoOf(design)
  const beside = {
    front: (
      <Check checked={!!echo} disabled={busy !== null} onChange={(on) => setEcho(designer, on)}>
        Echo on back
      </Check>
    ),
    back: null,
    whole: (
      <IconButton
        icon="ruler"
        label="Generate template"
        aria-busy={busy === 'template'}
        disabled={busy !== null}
        onClick={() => makeTemplateFile(designer)}
      />
    ),
  }
  return (
    <>
      {SIDES.map((side) => (
        <Fragment key={side}>
          <SettingsRow label={`${capitalized(side)} cover:`}>
            <span className="inline">
              <IconButton
                icon="picture"
                label={`A photo across the ${SIDE_NAMES[side]}`}
                disabled={busy !== null || (side !== 'front' && !wraps)}
                onClick={() => choosePhoto(designer, side)}
              />
              {wraps && beside[side]}
            </span>
          </SettingsRow>
          {side === 'front' && <NoticeLine at="echo" />}
          {side === 'front' && wraps && echo && <EchoDetails echo={echo} fade={fadeOf(design, 'back')} />}
        </Fragment>
      ))}
      <NoticeLine at="photo" />
      <NoticeLine at="template" />
    </>
  )
}

function isAsStarted({ edge, direction, inset = 0, w }: FadeLayer): boolean {
  const moved = Math.max(Math.abs(inset - ECHO_FADE.inset), Math.abs(w - ECHO_FADE.w))
  return edge === ECHO_FADE.edge && direction === ECHO_FADE.direction && moved <= 0.001
}

function EchoDetails({ echo, fade }: { echo: ImageLayer; fade?: FadeLayer }) {
  const designer = useDesigner()
  const exposure = fade ? clamp(1 - (fade.inset ?? 0) - fade.w, 0, 0.95) : 0
  const resetFade = fade && !isAsStarted(fade) ? () => designer.updateLayer(fade.id, ECHO_FADE, false) : undefined
  return (
    <div className="stack cover-echo">
      <p className="note">
        Echo details <HintIcon text={ECHO_HINT} />
      </p>
      {fade && (
        <>
          <SettingsRow label="Exposure direction">
            <Choices
              label="Which side of the back the echo shows from"
              options={EXPOSURES.map(({ from, edge, title }) => ({
                value: edge,
                title,
                'aria-label': `Exposed from the ${from}`,
                children: <Icon name="edge" className={`edge-${from}`} />,
              }))}
              value={fade.edge}
              onChange={(edge) => designer.updateLayer(fade.id, { edge, direction: fadeAway(edge) })}
            />
          </SettingsRow>
          <RangeRow
            name="Exposure distance"
            label="How far across the back the echo shows before the color takes over"
            min={0}
            max={0.95}
            step={0.01}
            value={exposure}
            shows={`${Math.round(exposure * 100)}%`}
            onChange={(shown) => designer.updateLayer(fade.id, { inset: clamp(1 - shown - fade.w, 0, 1 - fade.w) })}
          />
        </>
      )}
      <PictureSettings layer={echo} alsoReset={resetFade} />
    </div>
  )
}

function EditedPhoto() {
  const designer = useDesigner()
  const busy = useBusy()
  const design = useCover(designOf)
  const wanted = useCover((state) => state.photoSide)
  const sides = SIDES.filter((side) => PHOTO_OF[side](design))
  const side = sides.includes(wanted) ? wanted : sides[0]
  const photo = side && PHOTO_OF[side](design)
  if (!photo) return null
  const isWhole = side === 'whole'

  function edit(photoSide: PhotoSide): void {
    designer.set(photoSide === 'front' ? { photoSide } : { photoSide, view: 'wrap' })
    designer.select(PHOTO_OF[photoSide](design)?.id)
  }

  return (
    <>
      {sides.length > 1 && (
        <SettingsRow label="Editing:">
          <Choices
            label="Which photo the controls below change"
            options={sides.map((value) => ({
              value,
              title: `The ${SIDE_NAMES[value]}’s photo`,
              children: capitalized(value),
            }))}
            value={side}
            onChange={edit}
          />
        </SettingsRow>
      )}
      <div className="inline" title={photo.file}>
        <img className="cover-thumb" src={bookFileUrl(photo.file)} alt="" />
        <span className="cut spacer">
          {sides.length === 1 && side !== 'front' && `${capitalized(SIDE_NAMES[side])}: `}
          {fileNameOf(photo.file)}
        </span>
      </div>
      <div className="actions">
        <Button
          title={
            isWhole
              ? 'Another photo across the whole cover, used as it is'
              : 'Another photo in its place, used as it is'
          }
          disabled={busy}
          onClick={() => choosePhoto(designer, side)}
        >
          Change…
        </Button>
        <Button
          title={`Take the photo off the ${isWhole ? 'whole cover: back, spine and front' : 'cover'} (its file stays in the Cover folder)`}
          disabled={busy}
          onClick={() => designer.commit(removeLayer(design, photo.id))}
        >
          Remove
        </Button>
      </div>
      <PictureSettings key={photo.id} layer={photo} />
    </>
  )
}

function coveredSays(design: CoverDesign, wraps: boolean): string | undefined {
  const [first, second] = photoPanels(design).filter((panel) => panel !== 'spine')
  if (!first) return undefined
  if (wraps && first === 'front' && !second && design.backColor)
    return 'A picture covers the front, so the Front color is not seen: the back and spine have a color of their own, below. Tick Same as the front for them to take the Front color, or remove the picture under Photo (or hide it in Layers) to see the color on the front.'
  const [covers, shows] = second
    ? ['Pictures cover the front and the back', 'spine alone']
    : [`A picture covers the ${first}`, first === 'front' ? 'back and spine' : 'front and spine']
  return `${covers}, so the color shows on the ${shows}. Remove the picture under Photo, or hide it in Layers, to see the color there.`
}

function Colors() {
  const designer = useDesigner()
  const design = useCover(designOf)
  const wraps = useCover(hasWrap)
  const { background, backColor } = design
  const covered = coveredSays(design, wraps)

  function share(same: boolean): void {
    designer.closeColorEdit()
    setColor(designer, BACK_COLOR, same ? undefined : backShade(background))
  }

  return (
    <>
      {covered && <p className="note">{covered}</p>}
      <ColorRow
        name={wraps ? 'Front' : 'Color'}
        colorKey={FRONT_COLOR}
        color={background}
        label="Front color"
        title={`The front's color, ${background}: press to choose another`}
        pickerTitle="Front"
      />
      {wraps && (
        <ColorRow
          name="Back, spine"
          colorKey={BACK_COLOR}
          color={backColor ?? background}
          label="Back and spine color"
          title={
            backColor
              ? `The back and spine's color, ${backColor}: press to choose another`
              : "The front's color, shared: choose one here and the back and spine take their own"
          }
          pickerTitle="Back, spine"
        >
          <Check checked={!backColor} onChange={share}>
            Same as the front
          </Check>
        </ColorRow>
      )}
      <NoticeLine at="back" />
    </>
  )
}
