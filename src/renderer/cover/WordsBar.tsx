// The bar that styles the picked words or changes the picked picture: pinned in a row, or floating beside the box.
import { memo, type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import { FRONT_PHOTO, type ImageLayer, type TextLayer } from '../../shared/cover/design'
import { nextSize, sizeByHand, textSize } from '../../shared/cover/textSizes'
import { FONT_OPTIONS } from '../../shared/fonts/fontGroups'
import { FONT_STACKS, firstName } from '../../shared/fonts/fontList'
import { clamp } from '../../shared/values'
import { Button, IconButton } from '../design/Button'
import { ColorWell, Select, Slider } from '../design/fields'
import { Icon } from '../design/Icon'
import { useLocal, writeLocal } from '../design/localStorage'
import { Stepper } from '../design/Stepper'
import { useDrag } from '../design/useDrag'
import { useFontGroups } from '../root/fonts'
import { togglePicker } from './ColorRow'
import { drawnColor } from './colorEdits'
import { designOf, isSetAside, STORAGE_KEYS, selectedLayer } from './designer'
import { type LayerChanges, textLayers } from './edits'
import { fitToBox } from './fitText'
import { placeFloatBar } from './gestures'
import { AS_PLACED, TONES, toneSaid } from './PictureSettings'
import { editPicture, replacePicture } from './pictureCommands'
import { isDrawing } from './sharpness'
import { useBusy, useCover, useDesigner } from './useDesigner'

/**
 * The keys are the values stored in a text layer and the values are icon names. The order here is
 * the order of the buttons.
 */
const ALIGNMENTS = { left: 'align-left', center: 'align-center', right: 'align-right', justify: 'justify' } as const
/**
 * Spread over the bar's moved state to send it back to its place beside the box.
 */
const NO_SHIFT = { dx: 0, dy: 0 }

/**
 * Kept in local storage as '1' or '0', and anything but '1' counts as unpinned. PinnedBar and
 * FloatingBar read the same key and each returns nothing in the other's case, so only one of them
 * shows at a time.
 */
function usePinned(): [boolean, (pinned: boolean) => void] {
  const [stored, store] = useLocal(STORAGE_KEYS.barPinned, ['1', '0'])
  return [stored === '1', (pinned) => store(pinned ? '1' : '0')]
}

/**
 * Layers of any other kind give undefined, the same as no pick at all, so the bars have to handle
 * only words and pictures.
 */
function useStyledLayer(): TextLayer | ImageLayer | undefined {
  const layer = useCover(selectedLayer)
  return layer?.kind === 'text' || layer?.kind === 'image' ? layer : undefined
}

function Tools({ layer }: { layer: TextLayer | ImageLayer }) {
  // The key drops a number that was half typed for another box.
  return layer.kind === 'text' ? (
    <TextTools key={layer.id} layer={layer} />
  ) : (
    <PictureTools key={layer.id} layer={layer} />
  )
}

/**
 * Unlike the floating bar, this one stays when nothing suitable is picked and shows a sentence in
 * place of the tools, so the row does not come and go with each pick. Turning the wheel scrolls it
 * sideways, as its tools may be wider than the window.
 */
export function PinnedBar() {
  const [pinned, setPinned] = usePinned()
  const layer = useStyledLayer()
  const says = useCover(isSetAside)
    ? 'Your uploaded cover is the cover. Remove as Cover Image (under Upload) lets the Designer work again.'
    : 'Pick a text box to style its words, or a picture to change it.'
  if (!pinned) return null
  return (
    <div
      className="toolbar scrolls"
      role="toolbar"
      aria-label="The words’ style (pinned)"
      onWheel={({ currentTarget, deltaY }) => currentTarget.scrollBy(deltaY, 0)}
    >
      {layer ? <Tools layer={layer} /> : <p className="say note">{says}</p>}
      <div className="group tail">
        <IconButton
          icon="pin"
          label="Unpin the bar"
          title="Unpin: the bar floats beside the picked box again"
          onClick={() => setPinned(false)}
        />
      </div>
    </div>
  )
}

/** Stands in the stage, and must render whenever the stage does: that is when the box may have moved. */
export function FloatingBar() {
  // Stays mounted while pinned or without a pick and merely renders nothing, so its folded state
  // outlasts both.
  const [pinned, setPinned] = usePinned()
  const layer = useStyledLayer()
  const bar = useRef<HTMLDivElement>(null)
  const startDrag = useDrag()
  const [folded, setFolded] = useState(false)
  // How far the author has dragged the bar from its computed place, in pixels, together with the
  // box that this shift belongs to.
  const [moved, setMoved] = useState({ id: layer?.id, ...NO_SHIFT })
  // A new pick drops the shift. Setting state during render makes React start over before anything
  // is drawn, so the bar is not seen at the old shift beside the new box. The ids match on the
  // second run, which ends the repetition.
  if (moved.id !== layer?.id) setMoved({ id: layer?.id, ...NO_SHIFT })

  // Has no dependency list on purpose: the box can move through zooming, scrolling or a drag
  // without any value here changing. As a layout effect it runs before the browser paints, so the
  // bar does not visibly jump.
  useLayoutEffect(() => {
    const stage = bar.current?.parentElement
    // The bar is not in the page while pinned or without a pick, and then there is nothing to
    // place.
    if (!bar.current || !stage) return
    const box = stage.querySelector('[data-picked]')
    // Shown again before it is measured below, since a hidden element measures zero. Without a
    // picked box in the stage, the bar stays hidden.
    bar.current.hidden = !box
    if (!box) return
    const [size, room] = [bar.current.getBoundingClientRect(), stage.getBoundingClientRect()]
    const { left, top } = placeFloatBar(box.getBoundingClientRect(), size, room)
    // The drawn position is held inside the stage: in a room 800 wide, a bar 300 wide placed at
    // 450 and dragged 120 to the right would start at 570, and is drawn at 500. The stored shift
    // itself is not limited.
    const x = clamp(left + moved.dx, 0, room.width - size.width)
    // Written straight to the element, because going through state would cause another render and
    // run this effect again.
    bar.current.style.translate = `${x}px ${clamp(top + moved.dy, 0, room.height - size.height)}px`
  })

  // Has to stand below the hooks, which React needs called in the same order on every render.
  if (pinned || !layer) return null

  const move = (event: PointerEvent) =>
    startDrag(event, {
      threshold: 4,
      // moved is the shift as the press found it, so dx and dy are taken as distances from the
      // press and not from the last move: starting at 10, a dx of 5 and then 12 gives 15 and then
      // 22.
      onMove: ({ dx, dy }) => setMoved({ ...moved, dx: moved.dx + dx, dy: moved.dy + dy }),
    })

  // Unfolds as well, because the folded state is kept while pinned; otherwise unpinning would
  // bring back only the small square.
  function pin(): void {
    setFolded(false)
    setPinned(true)
  }

  return (
    <div
      ref={bar}
      className="toolbar popover cover-float"
      role="toolbar"
      aria-label={folded ? 'The words’ style (folded)' : 'The words’ style'}
      onPointerDown={(event) => {
        // Keeps the press from the handlers of the elements around the bar, such as the stage it
        // stands in, so using a tool does not count as a press on the cover.
        event.stopPropagation()
        // Started from the bar and not its button: the bar then captures the pointer, and a drag makes no click.
        if (folded) move(event)
      }}
    >
      {folded ? (
        <IconButton
          icon="type"
          label="Unfold the words’ style bar"
          title="The words’ style: click to unfold, drag to move"
          onClick={() => setFolded(false)}
        />
      ) : (
        <>
          <div className="group">
            <span
              className="grip"
              aria-hidden="true"
              title="Drag to move the bar out of the way (it comes back beside the next box you pick)"
              onPointerDown={move}
              onDoubleClick={() => setMoved({ ...moved, ...NO_SHIFT })}
            >
              <Icon name="grip" />
            </span>
            <IconButton
              icon="minus"
              label="Fold the bar"
              title="Fold the bar to a small square, out of the way (click the square to unfold it)"
              onClick={() => setFolded(true)}
            />
            <IconButton
              icon="pin"
              label="Pin the bar to the top"
              title="Pin the bar in a row under the top bar, where it never covers the cover"
              onClick={pin}
            />
          </div>
          <Tools layer={layer} />
        </>
      )}
    </div>
  )
}

// Memoised, because a drag would otherwise build its long list at every move.
const FontChoice = memo(function FontChoice({ id, font }: { id: string; font: string }) {
  // Takes the id and the font instead of the whole layer: memo compares the properties one by one,
  // and a dragged layer is a new object at each move while these two stay equal.
  const designer = useDesigner()
  // Lists the manuscript's font, the heading font and then those on the cover. A missing
  // manuscript font falls back to Georgia, and a missing heading font becomes an empty list that
  // flat removes. The Set drops repeats and keeps the first place: Georgia, no heading font, and
  // boxes in Georgia and Lora give Georgia, Lora.
  const bookFonts = useCover((state) => {
    const { pageSetup, style } = state.project
    const onCover = textLayers(designOf(state)).map((layer) => layer.font)
    return [...new Set([pageSetup.fontFamily || FONT_STACKS.georgia, style.headingFont || [], onCover].flat())]
  })
  // A font that is not among the known options still gets an entry, named after the first font in
  // its stack, so the list can show the value that the box really has.
  const options = bookFonts.map(
    (value) => FONT_OPTIONS.find((font) => font.value === value) ?? { value, label: firstName(value) },
  )
  const more = useFontGroups().map((group) => ({ ...group, label: `More: ${group.label}` }))
  return (
    <Select
      label="Font"
      width={118}
      options={[]}
      groups={[{ label: 'This book’s fonts', options }, ...more]}
      value={font}
      onChange={(font) => designer.updateLayer(id, { font })}
    />
  )
})

/**
 * Each control writes its change to the layer at once through updateLayer. The exceptions are
 * fitting to the box, which works out a size first, and the color, which is chosen in the pane.
 */
function TextTools({ layer }: { layer: TextLayer }) {
  const designer = useDesigner()
  // Asked of the whole design by the layer's id, so the well shows the color that is drawn and not
  // just a field of the layer.
  const color = useCover((state) => drawnColor(designOf(state), layer.id))
  const picking = useCover((state) => state.colorEdit?.key === layer.id)
  const change = (changes: LayerChanges) => designer.updateLayer(layer.id, changes)
  // Gives a button both its pressed state and its click from one field name, so the two cannot
  // drift apart. The computed key makes a change of that field alone: with bold on, the click
  // sends bold as false.
  const flips = (name: 'bold' | 'italic' | 'caps') => ({
    'aria-pressed': layer[name],
    onClick: () => change({ [name]: !layer[name] }),
  })

  // The picker lives in the side pane, so everything around it is brought into view first: the
  // pane, its layers tab, design mode and the unfolded box section.
  function pickColor(): void {
    const { folded } = designer.state
    const root = designer.root()
    // The root offers only a toggle, so it is called just when the pane is hidden; otherwise the
    // press would close it.
    if (!root.settings.sidebarVisible) root.toggleSidebar()
    writeLocal(STORAGE_KEYS.designTab, 'layers')
    // folded lists the sections that are closed, so taking 'box' out opens that one and leaves the
    // others as they were.
    designer.set({ mode: 'design', folded: folded.filter((id) => id !== 'box') })
    // A toggle too: with this layer's picker already open, pressing the well again closes it.
    togglePicker(designer, layer.id)
  }

  return (
    <>
      <div className="group">
        <FontChoice id={layer.id} font={layer.font} />
      </div>
      <div className="group">
        <Stepper
          label="Size in points"
          less="Smaller"
          more="Larger"
          min={4}
          max={200}
          next={nextSize}
          value={textSize(layer)}
          onChange={(size) => change(sizeByHand(size))}
        />
      </div>
      <fieldset className="group" aria-label="Style">
        <IconButton icon="bold" label="Bold" {...flips('bold')} />
        <IconButton icon="italic" label="Italic" {...flips('italic')} />
        <button type="button" className="btn icon-only" aria-label="Capitals" title="Capitals" {...flips('caps')}>
          AA
        </button>
      </fieldset>
      <fieldset className="group" aria-label="Alignment">
        {(Object.keys(ALIGNMENTS) as TextLayer['align'][]).map((align) => (
          <IconButton
            key={align}
            icon={ALIGNMENTS[align]}
            label={`Align ${align}`}
            aria-pressed={layer.align === align}
            onClick={() => change({ align })}
          />
        ))}
      </fieldset>
      <div className="group">
        <Icon name="line-spacing" />
        <Stepper
          bare
          label="Line spacing"
          title="Line spacing (1.2 is usual)"
          min={0.8}
          max={3}
          step={0.05}
          value={layer.spacing}
          onChange={(spacing) => change({ spacing })}
        />
        <IconButton
          icon="fit"
          label="Fit to the box"
          title="Fit to the box: sizes the words, once, so their longest line fills the box’s width, larger or smaller (a line you broke with Return stays broken). The size is yours to change afterwards"
          onClick={() => fitToBox(designer, layer)}
        />
        <ColorWell
          label="The words’ color"
          title="The words’ color: the picker opens in the pane"
          color={color}
          aria-expanded={picking}
          onClick={pickColor}
        />
      </div>
    </>
  )
}

/**
 * The upper buttons change the picture's file, while the sliders below change only how the layer
 * shows it, through plain layer changes.
 */
function PictureTools({ layer }: { layer: ImageLayer }) {
  const designer = useDesigner()
  const busy = useBusy()
  // An echo has the front photo's marker in place of a file of its own, so the file buttons are
  // disabled for it. Zoom, rotation, opacity and tones belong to the layer and still work.
  const isEcho = layer.file === FRONT_PHOTO
  const change = (changes: LayerChanges) => designer.updateLayer(layer.id, changes)
  // A button is disabled while busy, for an echo, or when the action does not apply. The echo's
  // explanation replaces the usual tooltip, so the author can see why it cannot be pressed.
  const fileButton = (name: string, title: string, applies: boolean, run: () => unknown) => (
    <Button
      look="quiet"
      title={isEcho ? 'This is the front photo’s echo: it changes with the front photo' : title}
      disabled={busy || isEcho || !applies}
      onClick={run}
    >
      {name}
    </Button>
  )
  // Editing and black and white are offered for photos only. Replacing passes true instead, as a
  // drawing can be exchanged for another file too.
  const isPhoto = !isDrawing(layer.file)

  // Zoom, rotation and tones may be absent from a layer and then show as 1, 0 and 100. A
  // double-click on a tone stores undefined and not 100, so the layer goes back to having no
  // setting, while the slider shows 100 in both cases.
  return (
    <>
      <div className="group">
        {fileButton('Replace…', 'Replace the picture: choose another file (its place and size stay)', true, () =>
          replacePicture(designer, layer.id, true),
        )}
        {fileButton(
          'Edit Picture…',
          'Edit Picture: crop, turn, mirror, black and white, brightness, contrast and color (saved as a copy; the original is kept)',
          isPhoto,
          () => editPicture(designer, layer, 'dialog'),
        )}
        {fileButton('B&W', 'Black and white, or back to color (saved as a copy; the original is kept)', isPhoto, () =>
          editPicture(designer, layer, 'gray'),
        )}
      </div>
      <div className="group named">
        <span className="note">Zoom</span>
        <Slider
          label="Zoom"
          title="Zoom: larger than its frame, or smaller"
          min={0.25}
          max={4}
          step={0.05}
          value={layer.zoom ?? 1}
          onChange={(zoom) => change({ zoom })}
        />
        <span className="note">Rotate</span>
        <Stepper
          bare
          label="Rotate"
          title="Turn, in degrees (clockwise)"
          min={-180}
          max={180}
          value={layer.rotate ?? 0}
          onChange={(rotate) => change({ rotate })}
        />
        <span className="note">Opacity</span>
        <Slider
          label="Opacity"
          title="Opacity"
          min={0.1}
          max={1}
          step={0.05}
          value={layer.opacity}
          onChange={(opacity) => change({ opacity })}
        />
      </div>
      {TONES.map(({ field, name }) => (
        <div key={field} className="group named">
          <span className="note">{name}</span>
          <Slider
            label={name}
            title={`${name}: ${toneSaid(layer[field])} (double-click: as it is)`}
            min={50}
            max={150}
            value={layer[field] ?? 100}
            onChange={(percent) => change({ [field]: percent })}
            onDoubleClick={() => change({ [field]: undefined })}
          />
        </div>
      ))}
      <div className="group">
        <Button
          look="quiet"
          title="Zoom, turn and opacity back to the start (an edited copy stays: Edit Picture takes it back)"
          disabled={busy}
          onClick={() => change(AS_PLACED)}
        >
          Reset
        </Button>
      </div>
    </>
  )
}
