/*
 * Draws the panel that adds, orders, hides and removes the boxes on the cover, with the settings
 * of the selected one below. Edits are functions that take a design and return another; the result
 * goes to `designer.commit`, and the list redraws from the state. The selected id in that state
 * links the rows with BoxSettings. The design keeps its layers from back to front, while the list
 * shows them front first, so directions are reversed between the two.
 */
import { type DragEvent, memo, useRef, useState } from 'react'
import { fileNameOf } from '../../shared/book/folders'
import { type CoverDesign, type CoverLayer, FRONT_PHOTO, PANEL_LABELS } from '../../shared/cover/design'
import { lineLayer } from '../../shared/cover/layers'
import { photoLayerOf, wholePhotoOf } from '../../shared/cover/photos'
import { TEXT_SOURCE_LABELS } from '../../shared/cover/words'
import type { IconName } from '../../shared/icons'
import { clamp } from '../../shared/values'
import { Button, IconButton } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Fold } from '../design/Fold'
import { Icon } from '../design/Icon'
import { readLocal, useLocal, writeLocal } from '../design/localStorage'
import { useDrag } from '../design/useDrag'
import { BoxSettings } from './BoxSettings'
import { type Designer, designOf, hasWrap, STORAGE_KEYS, selectedLayer } from './designer'
import { addLayer, addTextBoxes, dropLayer, inkFor, moveLayer, removeLayer } from './edits'
import { addPictureBox, sideInUse } from './pictureCommands'
import { useBusy, useCover, useDesigner } from './useDesigner'

/**
 * The order counts: 'front' must stay first, because a cover without a wrap is offered just the
 * first entry.
 */
const GROUPS = ['front', 'spine', 'back', 'whole'] as const
/**
 * The least height the grip can set, and also the test for whether a height by hand applies at
 * all.
 */
const LEAST_LIST_HEIGHT = 120
/** For the drag of a row. No text field takes it, or the layer's id would stand among the cover's words. */
const LAYER_TYPE = 'application/x-cover-layer'
/**
 * Pixels for one key press. Down is positive, since the grip sits below the list and moving it
 * down makes the list taller.
 */
const GRIP_KEYS: Record<string, number> = { ArrowUp: -28, ArrowDown: 28 }

/**
 * Names a layer for its row. The cases for an image go from special to general, and the first that
 * fits wins, so their order decides the name.
 */
function layerName(design: CoverDesign, layer: CoverLayer): string {
  switch (layer.kind) {
    case 'fade':
      return layer.panel === 'back' ? 'Fade (back)' : 'Fade'
    case 'border':
      return layer.double ? 'Border (double)' : 'Border'
    case 'line':
      return 'Line'
    case 'text':
      if (layer.source !== 'custom') return TEXT_SOURCE_LABELS[layer.source]
      // Spreading the text splits it by code points, so the cut at 24 cannot halve an emoji stored
      // as two units. Empty text reads 'Your words'.
      return `“${[...(layer.text ?? '')].slice(0, 24).join('') || 'Your words'}”`
    case 'image':
      if (layer.file === FRONT_PHOTO) return 'Front photo, echoed'
      if (layer.panel === 'whole') return 'Whole cover photo'
      // Compared by identity, so the layer must come from this same design and not from a copy.
      if (layer === photoLayerOf(design)) return 'Cover photo'
      // A filling picture is told apart by its file name: 'Soft-Fade.png' on the back becomes
      // 'Fade across the back', and 'sky.png' becomes 'Picture across the back'.
      if (layer.fill) return `${/fade/i.test(fileNameOf(layer.file)) ? 'Fade' : 'Picture'} across the ${layer.panel}`
      return layer.h === undefined ? 'Picture' : 'Image box'
  }
}

/** Commits a design that has a new layer on top, and picks that. */
function commitAdded(designer: Designer, design: CoverDesign): boolean {
  // The commit comes first because it can be refused. Selecting beforehand would then leave the
  // selection on a layer the design does not have.
  const taken = designer.commit(design)
  if (taken) designer.select(design.layers.at(-1)?.id)
  return taken
}

export function LayersPage() {
  // The settings below are keyed by this layer's id, so picking another layer mounts them anew and
  // nothing half-typed carries over.
  const selected = useCover(selectedLayer)
  return (
    <>
      {!selected && <p className="note cover-lead">Press a box on the cover, or a layer below, to change it.</p>}
      <AddButtons />
      <LayerList />
      {selected && <BoxSettings key={selected.id} layer={selected} />}
    </>
  )
}

const AddButtons = memo(function AddButtons() {
  const designer = useDesigner()
  const busy = useBusy()

  function addLine(): void {
    const side = sideInUse(designer.state)
    commitAdded(designer, addLayer(designer.design, lineLayer(side, inkFor(designer.design, side))))
  }

  /** Left on the button, the keyboard would drop the author's words, and add a box for every space. */
  function addText(): void {
    // `selectedId` is read after the commit has selected the new box, so typing starts in that box
    // and not in the one selected before.
    if (commitAdded(designer, addTextBoxes(designer.design, ['custom'], hasWrap(designer.state))))
      designer.set({ typingId: designer.state.selectedId })
  }

  const button = (name: string, title: string, add: () => unknown) => (
    <Button title={title} disabled={busy} onClick={add}>
      <Icon name="plus" />
      {name}
    </Button>
  )
  return (
    <div className="actions" role="toolbar" aria-label="Add to the cover">
      {button('Text', 'Words of your own: a box to type in, drag into place and style', addText)}
      {button('Picture', 'An image box: choose a picture; it fills a frame you drag and size', () =>
        addPictureBox(designer),
      )}
      {button('Line', 'A line across part of the cover, to drag into place: under the title, say', addLine)}
    </div>
  )
})

function LayerList() {
  const design = useCover(designOf)
  // 'whole' is listed only while the design has a photo across the whole cover.
  const offered = useCover(hasWrap)
    ? GROUPS.filter((panel) => panel !== 'whole' || wholePhotoOf(design))
    : GROUPS.slice(0, 1)
  const [stored, setOpen] = useLocal(STORAGE_KEYS.openGroup, [...GROUPS, 'none'])
  // A remembered group that is not offered now, such as 'back' on a cover without a wrap, shows
  // the front instead. The stored choice is left alone and applies again once the group returns.
  const open = stored === 'none' || offered.includes(stored) ? stored : 'front'
  const list = useRef<HTMLDivElement>(null)
  const startDrag = useDrag()
  // A missing, empty or unreadable entry becomes 0, which means no height by hand.
  const [height, setHeight] = useState(() => Number(readLocal(STORAGE_KEYS.treeHeight)) || 0)

  // Measured from the page, because the state holds 0 until a height is set and the first drag
  // needs a real starting point.
  const drawnHeight = () => list.current?.offsetHeight ?? 0

  /** 0 is no height by hand. */
  function resize(to: number): void {
    // 0 skips the clamp and stays a reset. Otherwise the height is held between the least and four
    // fifths of the window: in a window 800 high, 1000 becomes 640 and 50 becomes 120.
    const held = to && Math.round(clamp(to, LEAST_LIST_HEIGHT, 0.8 * innerHeight))
    setHeight(held)
    writeLocal(STORAGE_KEYS.treeHeight, String(held || ''))
  }

  return (
    <>
      <div ref={list} className="cover-layers" style={height >= LEAST_LIST_HEIGHT ? { maxHeight: height } : undefined}>
        {offered.map((panel) => {
          // The filter makes a new array, so reversing it in place does not disturb the order in
          // the design.
          const layers = design.layers.filter((layer) => layer.panel === panel).reverse()
          return (
            <Fold
              key={panel}
              title={PANEL_LABELS[panel]}
              end={<span className="count">{layers.length}</span>}
              open={panel === open}
              onToggle={(opens) => {
                // One value holds the open group, so opening one closes the other.
                setOpen(opens ? panel : 'none')
                // Waits a frame so that the folds have their new heights before the header is
                // scrolled into view. The lookup by index needs the list's children in the same
                // order as `offered`.
                requestAnimationFrame(() =>
                  list.current?.children[offered.indexOf(panel)]?.firstElementChild?.scrollIntoView({
                    block: 'nearest',
                  }),
                )
              }}
            >
              {panel === open && (
                <ul>
                  {layers.map((layer, index) => (
                    <LayerRow
                      key={layer.id}
                      id={layer.id}
                      name={layerName(design, layer)}
                      hidden={!!layer.hidden}
                      onFront={panel === 'front'}
                      isTop={index === 0}
                      isBottom={index === layers.length - 1}
                    />
                  ))}
                </ul>
              )}
            </Fold>
          )
        })}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: an hr takes no input */}
      <div
        className="cover-layers-grip"
        role="separator"
        tabIndex={0}
        aria-label="Drag to change the list’s height"
        aria-valuenow={height}
        aria-valuemax={innerHeight}
        title="Drag to give the list more or less room (double-click to reset)"
        onPointerDown={(event) => {
          // The height is taken once, at the press, and `dy` is added to it. The floor of 1
          // matters: dragging 200 up from a height of 200 would give 0, which resize takes as a
          // reset, whereas 1 is clamped to 120.
          const from = drawnHeight()
          startDrag(event, { onMove: ({ dy }) => resize(Math.max(1, from + dy)) })
        }}
        onKeyDown={({ key }) => key in GRIP_KEYS && resize(drawnHeight() + (GRIP_KEYS[key] ?? 0))}
        onDoubleClick={() => resize(0)}
      />
    </>
  )
}

/**
 * Strings and booleans only, so memo can tell by plain comparison that a row has not changed.
 * Passing the layer itself would redraw the row whenever that object was replaced.
 */
interface RowProps {
  id: string
  name: string
  hidden: boolean
  onFront: boolean
  isTop: boolean
  isBottom: boolean
}

const LayerRow = memo(function LayerRow({ id, name, hidden, onFront, isTop, isBottom }: RowProps) {
  const designer = useDesigner()
  const selected = useCover((state) => state.selectedId === id)
  // 'is-dragging' marks the row being carried, 'is-over' a row it passes above.
  const [drag, setDrag] = useState<'' | 'is-dragging' | 'is-over'>('')

  function pick(): void {
    designer.select(id)
    // A layer off the front cannot be seen in the front view, so the whole cover is brought up.
    // For a front layer the view stays as it is.
    if (!onFront) designer.set({ view: 'wrap' })
  }

  function onDragOver(event: DragEvent): void {
    // Browsers refuse a drop on an element unless this event is cancelled.
    event.preventDefault()
    // Set only from the empty state, so the dragged row keeps its own mark when the pointer is
    // over itself.
    if (!drag) setDrag('is-over')
  }

  function onDrop(event: DragEvent): void {
    event.preventDefault()
    setDrag('')
    // The carried id and this row's id go to dropLayer, which works out the new order. A drop
    // without this data type gives an empty string for the first.
    designer.commit(dropLayer(designer.design, event.dataTransfer.getData(LAYER_TYPE), id))
  }

  // Builds a button that applies an edit to the design as it stands at the click, not at the last
  // render, which may be older. Up passes 1 and down -1, because the front of the cover is the end
  // of the array.
  const tool = (
    icon: IconName,
    label: string,
    title: string,
    edit: (design: CoverDesign) => CoverDesign,
    disabled = false,
  ) => (
    <IconButton
      icon={icon}
      look="more"
      label={label}
      title={title}
      disabled={disabled}
      onClick={() => designer.commit(edit(designer.design))}
    />
  )

  return (
    <li
      ref={selected ? bringIntoView : undefined}
      className={`row ${drag} ${hidden ? 'is-out' : ''}`}
      aria-current={selected || undefined}
      draggable
      onDragStart={(event) => {
        event.dataTransfer.setData(LAYER_TYPE, id)
        setDrag('is-dragging')
      }}
      onDragOver={onDragOver}
      onDragLeave={() => drag === 'is-over' && setDrag('')}
      onDrop={onDrop}
      onDragEnd={() => setDrag('')}
    >
      <span className="grip" aria-hidden="true" title="Drag to another place in the order">
        <Icon name="grip" />
      </span>
      <IconButton
        icon={hidden ? 'eye-off' : 'eye'}
        label={`${hidden ? 'Show' : 'Hide'} ${name}`}
        title={
          hidden
            ? 'Off: not on the cover or in its files. Press to show it again.'
            : 'On. Press to take it off the cover for now (it is kept).'
        }
        aria-pressed={!hidden}
        onClick={() => designer.updateLayer(id, { hidden: hidden ? undefined : true })}
      />
      <button type="button" className="name cut" onClick={pick}>
        {name}
      </button>
      {tool('up', `Move ${name} up`, 'Up: in front of the one above', (design) => moveLayer(design, id, 1), isTop)}
      {tool('down', `Move ${name} down`, 'Down: behind the one below', (design) => moveLayer(design, id, -1), isBottom)}
      {tool('close', `Remove ${name}`, 'Remove from the cover (a picture file stays in the Cover folder)', (design) =>
        removeLayer(design, id),
      )}
    </li>
  )
})
