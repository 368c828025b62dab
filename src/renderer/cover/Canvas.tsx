// The design at the size of the stage, with the printer's guides, where boxes are picked, dragged and typed in.

import { type CSSProperties, type KeyboardEvent, type PointerEvent, useState } from 'react'
import { PIXELS_PER_INCH, POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import { backdrop, layerColor } from '../../shared/cover/colors'
import type { CoverDesign, CoverLayer, TextLayer } from '../../shared/cover/design'
import { type CoverGeometry, geometryOf, insetBox, layerBox } from '../../shared/cover/geometry'
import { boxStyle, imageStyle, layerStyle, type Style } from '../../shared/cover/layerStyle'
import { isMovable } from '../../shared/cover/layers'
import { imageFile, photoLayerOf, shownImage } from '../../shared/cover/photos'
import { printerOf } from '../../shared/cover/printedCover'
import { layerText, placeholderText } from '../../shared/cover/words'
import { SAFE } from '../../shared/print/targets'
import { Board, Guide, PickedFrame, pressedLayerId, scaleToFit, useBoxDrag, useStageSize } from '../design/Board'
import { whenLeft } from '../design/focusPlace'
import { writeLocal } from '../design/localStorage'
import { useSyllables } from '../design/useSyllables'
import { useWordsField } from './BoxSettings'
import { type Designer, designOf, isLocked, STORAGE_KEYS, selectedLayer, sizeOf, uploadUrl, viewOf } from './designer'
import { changeLayer, layerOf, removeLayer } from './edits'
import { dragged, nudged } from './gestures'
import { notePixelWidth } from './pictureCommands'
import { useCover, useDesigner } from './useDesigner'
import { FloatingBar } from './WordsBar'
import './canvas.css'

/** What the stage leaves free round the cover, in pixels. */
const MARGIN = { width: 48, height: 64 }
const LEAST_ZOOM = 0.1
/** In inches, so that its name fits under the spine. */
const LEAST_SPINE_NAME = 0.4

export function Stage() {
  const designer = useDesigner()
  const { stage, room } = useStageSize()
  const locked = useCover(isLocked)
  const design = useCover(designOf)
  const geometry = geometryOf(useCover(sizeOf), design, useCover(viewOf))
  const free = { width: room.width - MARGIN.width, height: room.height - MARGIN.height }
  const zoom = Math.max(LEAST_ZOOM, scaleToFit(geometry, free))

  return (
    <div ref={stage} className="stage" data-locked={locked || undefined} onPointerDown={() => designer.select(null)}>
      <Canvas design={design} geometry={geometry} zoom={zoom} />
      <PanelNames geometry={geometry} />
      <FloatingBar />
    </div>
  )
}

function PanelNames({ geometry: { panels, bound } }: { geometry: CoverGeometry }) {
  if (!panels.spine) return null
  const names = bound === 'left' ? ['Back', 'Spine', 'Front'] : ['Front', 'Spine', 'Back']
  const spine = Math.max(LEAST_SPINE_NAME, panels.spine.w)
  return (
    <div className="board-names">
      {names.map((name) => (
        <span key={name} style={{ '--share': name === 'Spine' ? spine : panels.front.w } as CSSProperties}>
          {name}
        </span>
      ))}
    </div>
  )
}

function keyOnCanvas(designer: Designer, event: KeyboardEvent): void {
  const layer = selectedLayer(designer.state)
  if (!layer || event.target !== event.currentTarget) return
  const place = nudged(layer, event.key, event.shiftKey)
  if (place) {
    if (isMovable(layer)) designer.updateLayer(layer.id, place)
  } else if (event.key === 'Delete' || event.key === 'Backspace') {
    if (designer.commit(removeLayer(designer.design, layer.id))) designer.select(null)
  } else if (event.key === 'Enter' && layer.kind === 'text') startTyping(designer)
  else return
  event.preventDefault()
}

function startTyping(designer: Designer): void {
  const layer = selectedLayer(designer.state)
  if (layer?.kind === 'text' && !designer.stoppedByLock()) designer.set({ typingId: layer.id })
}

interface Drawn {
  design: CoverDesign
  geometry: CoverGeometry
  zoom: number
}

function Canvas({ design, geometry, zoom }: Drawn) {
  const designer = useDesigner()
  const startDrag = useBoxDrag(zoom)
  const [snapped, setSnapped] = useState(false)
  const selected = useCover(selectedLayer)
  const upload = useCover(uploadUrl)
  const language = useCover(({ meta }) => meta.language)
  const back = backdrop(design, geometry)
  const isDrawn = (layer: CoverLayer) => !layer.hidden && layer.panel in geometry.panels

  function onPointerDown(event: PointerEvent): void {
    const layer = layerOf(designer.design, pressedLayerId(event))
    if (!layer || upload) return
    event.stopPropagation()
    if (layer.id === designer.state.typingId) return
    designer.select(layer.id)
    writeLocal(STORAGE_KEYS.designTab, 'layers')

    let stepped = false
    startDrag(event, {
      onMove(mode, by) {
        const moved = dragged(layer, mode, by, geometry)
        setSnapped(designer.updateLayer(layer.id, moved.changes, !stepped) && !!moved.snapped)
        stepped = true
      },
      onEnd: () => setSnapped(false),
      onCancel() {
        setSnapped(false)
        const pressed = { focusX: undefined, focusY: undefined, steady: undefined, h: undefined, ...layer }
        designer.commit(changeLayer(designer.design, layer.id, pressed), false)
      },
    })
  }

  return (
    <div
      className="cover-canvas"
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys for the picked box
      tabIndex={0}
      aria-label="The cover. The arrow keys move the picked box, Enter types in it, and Delete removes it."
      onPointerDown={onPointerDown}
      onDoubleClick={() => startTyping(designer)}
      onKeyDown={(event) => keyOnCanvas(designer, event)}
    >
      <Board geometry={geometry} zoom={zoom} background={design.background} language={language}>
        {back && <div style={{ ...boxStyle(back), background: back.color }} />}
        {design.layers.filter(isDrawn).map((layer) => (
          <LayerView key={layer.id} {...{ layer, design, geometry, zoom }} />
        ))}
        <Guides design={design} geometry={geometry} middleOf={snapped ? selected?.panel : undefined} />
        {selected && isDrawn(selected) && <PickedLayer layer={selected} {...{ design, geometry, zoom }} />}
        {upload && (
          <img src={upload} alt="Your uploaded cover" draggable={false} style={boxStyle(geometry.panels.whole)} />
        )}
      </Board>
    </div>
  )
}

/** The style that is printed, but no rule is thinner than a pixel of the screen. */
function canvasStyle(layer: CoverLayer, { design, geometry, zoom }: Drawn): Style {
  const seen = (points: number) => Math.max(points, POINTS_PER_INCH / PIXELS_PER_INCH / zoom)
  let shown = layer
  if (shown.kind === 'line' || shown.kind === 'border') shown = { ...shown, weight: seen(shown.weight) }
  if (shown.kind === 'border' && shown.double)
    shown = { ...shown, double: { ...shown.double, weight: seen(shown.double.weight) } }
  return layerStyle(shown, geometry, layerColor(design, layer))
}

/** An empty box shows sample words. */
function useShownWords(layer: CoverLayer, { design, geometry }: Drawn): { words: string; isSample: boolean } {
  const own = useCover(({ meta }) => (layer.kind === 'text' ? layerText(layer, meta) : ''))
  if (own || layer.kind !== 'text') return { words: own, isSample: false }
  return {
    words: placeholderText(layer, design.layers, geometry.panels[layer.panel] ?? geometry.panels.front),
    isSample: true,
  }
}

function LayerView({ layer, ...drawn }: Drawn & { layer: CoverLayer }) {
  const designer = useDesigner()
  const { design, geometry } = drawn
  const { words, isSample } = useShownWords(layer, drawn)
  const language = useCover(({ meta }) => meta.language)
  const shownWords = useSyllables(words, language, layer.kind === 'text' && layer.fit)
  const typing = useCover((state) => state.typingId === layer.id)
  const file = layer.kind === 'image' && imageFile(design, layer)
  const box = layerBox(layer, geometry)
  const pickable = isMovable(layer) || layer.panel === 'whole' || layer === photoLayerOf(design)
  return (
    <div
      className={pickable ? `box ${layer.kind}` : 'under-pointer'}
      data-layer={layer.id}
      style={{
        ...canvasStyle(layer, drawn),
        ...(isSample && { opacity: 0.45 }),
        ...(typing && { visibility: 'hidden' }),
      }}
    >
      {shownWords}
      {file && box && (
        <img
          src={bookFileUrl(file)}
          alt=""
          draggable={false}
          style={imageStyle(shownImage(design, layer), box)}
          onLoad={(event) => notePixelWidth(designer, file, event.currentTarget.naturalWidth)}
        />
      )}
    </div>
  )
}

function PickedLayer({ layer, ...drawn }: Drawn & { layer: CoverLayer }) {
  const { words } = useShownWords(layer, drawn)
  const typing = useCover((state) => state.typingId === layer.id)
  const box = layerBox(layer, drawn.geometry)
  if (!box) return null
  const widthTitle =
    layer.kind === 'line' ? 'Drag to make the line longer or shorter' : 'Drag to make the box wider or narrower'
  const hasHeight = isMovable(layer) && layer.kind !== 'line' && layer.panel !== 'spine' && 'h' in layer
  const heightTitle = `Drag to make the box taller or shorter (the ${layer.kind === 'image' ? 'picture is trimmed' : 'words shrink'} to fit)`
  return (
    <PickedFrame
      id={layer.id}
      style={layer.kind === 'text' ? canvasStyle(layer, drawn) : boxStyle(box)}
      // A last line break alone would make no line.
      words={words && typing ? `${words}\u200b` : words}
      area={!isMovable(layer)}
      widthTitle={isMovable(layer) && widthTitle}
      heightTitle={hasHeight && heightTitle}
    >
      {typing && layer.kind === 'text' && <TypingField layer={layer} />}
    </PickedFrame>
  )
}

function focusAtEnd(field: HTMLTextAreaElement | null): void {
  field?.focus({ preventScroll: true })
  field?.setSelectionRange(field.value.length, field.value.length)
}

function TypingField({ layer }: { layer: TextLayer }) {
  const designer = useDesigner()
  const { label, ...field } = useWordsField(layer)
  const close = () => designer.state.typingId === layer.id && designer.set({ typingId: null })

  return (
    <textarea
      ref={focusAtEnd}
      aria-label={label}
      {...field}
      onBlur={(event) => whenLeft(event, close)}
      onKeyDown={({ key, nativeEvent, currentTarget }) =>
        key === 'Escape' && !nativeEvent.isComposing && currentTarget.closest<HTMLElement>('.cover-canvas')?.focus()
      }
    />
  )
}

function Guides({ design, geometry, middleOf }: Omit<Drawn, 'zoom'> & { middleOf?: CoverLayer['panel'] }) {
  const { barcode } = geometry
  const { front, back, spine } = geometry.panels
  const middle = middleOf && geometry.panels[middleOf]
  return (
    <>
      {geometry.bleed > 0 && <i className="guide cut" style={{ borderWidth: `${geometry.bleed}in` }} />}
      {[front, back, spine].map((panel, index) => panel && <Guide key={index} box={panel} />)}
      {[front, back].map((panel, index) => panel && <Guide key={index} kind="safe" box={insetBox(panel, SAFE)} />)}
      {middle && <Guide kind="middle" box={{ ...middle, x: middle.x + middle.w / 2, w: 0 }} />}
      {barcode && (
        <div className="barcode" aria-hidden="true" style={boxStyle(barcode)}>
          {printerOf(design)}’s barcode
        </div>
      )}
    </>
  )
}
