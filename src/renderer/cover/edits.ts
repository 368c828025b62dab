// The edits of a design's layers, each a function from design to design. Colours are in `colorEdits.ts`.
import type { BookMeta } from '../../shared/book/details/details'
import { turnedFromBarcode } from '../../shared/cover/barcode'
import { boundByLanguage, boundOf, spineSide, withBound } from '../../shared/cover/boundSide'
import { wholeFirst } from '../../shared/cover/cleanDesign'
import { cleanLayer } from '../../shared/cover/cleanLayer'
import { panelColor, readableOn } from '../../shared/cover/colors'
import {
  type BorderLayer,
  type BoundSide,
  type CoverDesign,
  type CoverLayer,
  FADE_REACH,
  type FadeLayer,
  FRONT_PHOTO,
  type ImageLayer,
  type Panel,
  SERIF,
  TEXT_SOURCES,
  type TextLayer,
  type TextSource,
} from '../../shared/cover/design'
import { trimOf } from '../../shared/cover/geometry'
import { borderLayer, fadeAway, fadeLayer, imageLayer, textLayer, withFade } from '../../shared/cover/layers'
import { backPhotoOf, type CoverPicture, joinedWholePhoto, photoLayerOf, wholePhotoOf } from '../../shared/cover/photos'
import { spineTextSize } from '../../shared/cover/textSizes'
import { BACK_SOURCES, sourceText, THEME_SOURCES } from '../../shared/cover/words'
import { clamp } from '../../shared/values'

export type Side = 'front' | 'back'
/**
 * `whole` is a choice for photos alone: `withPhoto` and `PHOTO_OF` know it, while picture boxes,
 * fades and borders take a plain `Side`.
 */
export type PhotoSide = Side | 'whole'
/** An undefined field is removed. */
export type LayerChanges = Partial<CoverLayer>

const FADE_PRESET = { inset: 0.07, w: FADE_REACH }
export const BORDER_PRESET = { inset: 0.3, weight: 1.5, double: { gap: 0.07, weight: 0.75 } }

/**
 * Positions and widths are shares of the panel. A wide box runs from 0.12 to 0.88 and so has equal
 * margins, and a narrow one ends at 0.5, the middle. `addTextBoxes` spreads these last, so they
 * win over its other values, and a source that is missing here keeps the place that `textLayer`
 * gives it.
 */
const PLACES: Partial<Record<TextSource, Partial<TextLayer>>> = {
  description: { x: 0.12, y: 0.1, w: 0.76, size: 11, align: 'left', spacing: 1.45 },
  bio: { x: 0.12, y: 0.66, w: 0.76, size: 9.5, align: 'left', spacing: 1.4, italic: true },
  backLine: { x: 0.12, y: 0.85, w: 0.38, size: 12, align: 'left' },
  publisher: { x: 0.12, y: 0.9, w: 0.38, size: 10, align: 'left' },
  isbn: { x: 0.12, y: 0.955, w: 0.38, size: 9, align: 'left' },
  tagline: { y: 0.07, size: 11, italic: true },
}

/** A design without a bound side, such as a template's, takes the cover's present one, or else the language's. */
export function normalized(given: CoverDesign, size: string, meta: BookMeta, bound?: BoundSide): CoverDesign {
  let design = joinedWholePhoto(given, size)
  // A design that brings its own bound side keeps it, whatever `bound` says, and skips the turn
  // below. That turn is only for a side that was settled here and came out as the right.
  if (!design.bound) {
    design = bound ? withBound(design, bound) : boundByLanguage(design, meta.language)
    if (design.bound === 'right') design = turnedFromBarcode(design, size, meta)
  }
  return { ...design, layers: wholeFirst(design.layers) }
}

export function layerOf(design: CoverDesign | null, id: string | null): CoverLayer | undefined {
  return design?.layers.find((layer) => layer.id === id)
}

export function textLayers({ layers }: CoverDesign): TextLayer[] {
  return layers.filter((layer) => layer.kind === 'text')
}

/** The layer is cleaned as a save would clean it, so the canvas shows what the file will hold. */
export function changeLayer(design: CoverDesign, id: string, changes: LayerChanges): CoverDesign {
  // When cleaning leaves nothing of the changed layer, the old layer stays and the change is
  // dropped, so an edit never loses a layer. The id is handed to the cleaning too, so the layer
  // can still be found by it afterwards. An unknown id changes no layer.
  const changed = (layer: CoverLayer) => cleanLayer({ ...layer, ...changes }, id) ?? layer
  return { ...design, layers: design.layers.map((layer) => (layer.id === id ? changed(layer) : layer)) }
}

/** Just below the first layer that `above` picks, or on top. */
export function addLayer(design: CoverDesign, layer: CoverLayer, above?: (layer: CoverLayer) => boolean): CoverDesign {
  // The end of the list is the top of the stack. With [picture, words] and an `above` that picks
  // words, the index is 1 and the result is [picture, new, words]. When `above` picks nothing, the
  // index is -1 and the layer goes to the end, as it does without `above`.
  const index = above ? design.layers.findIndex(above) : -1
  return { ...design, layers: design.layers.toSpliced(index < 0 ? design.layers.length : index, 0, layer) }
}

export function removeLayer(design: CoverDesign, id: string): CoverDesign {
  return { ...design, layers: design.layers.filter((layer) => layer.id !== id) }
}

/** The dragged layer takes the target's place in the stack. Only within one panel. */
export function dropLayer(design: CoverDesign, draggedId: string, targetId: string): CoverDesign {
  const [dragged, target] = [layerOf(design, draggedId), layerOf(design, targetId)]
  // The same design object comes back when either id is unknown, when a layer is dropped on itself
  // or when the panels differ.
  if (!dragged || dragged === target || dragged.panel !== target?.panel) return design
  // The target's index is taken from the list before the removal, which makes both directions
  // work. In [a, b, c], a dropped on c goes into [b, c] at 2 and gives [b, c, a]; c dropped on a
  // goes into [a, b] at 0 and gives [c, a, b].
  const layers = removeLayer(design, draggedId).layers.toSpliced(design.layers.indexOf(target), 0, dragged)
  return { ...design, layers }
}

/** One place up or down among the layers of its panel. */
export function moveLayer(design: CoverDesign, id: string, step: 1 | -1): CoverDesign {
  const panel = layerOf(design, id)?.panel
  const fellows = design.layers.filter((layer) => layer.panel === panel)
  // Layers of other panels don't count as a place. With front a, back b, front c, one step up for
  // a has c as its target and gives b, c, a. Past either end, or for an unknown id, there is no
  // target and the design stays as it is.
  const target = fellows[fellows.findIndex((layer) => layer.id === id) + step]
  return target ? dropLayer(design, id, target.id) : design
}

export function moveToPanel(design: CoverDesign, { id, kind }: CoverLayer, panel: Panel): CoverDesign {
  const isText = kind === 'text'
  // Between front and back the height on the page is kept, and only `x` and `w` start afresh. The
  // spine also sets `y`, as a place that suited a wide panel need not suit it, and words there
  // take a size worked out from the pages and paper.
  if (panel !== 'spine') return changeLayer(design, id, { panel, x: 0.1, w: isText ? 0.8 : 0.4 })
  if (!isText) return changeLayer(design, id, { panel, x: 0.1, y: 0.1, w: 0.8 })
  const size = spineTextSize(design.pages, design.paper, design.target, design.custom)
  return changeLayer(design, id, { panel, x: 0, y: 0.1, w: 0.5, size })
}

/** The details that have words and no box. */
export function sourcesToAdd(design: CoverDesign, meta: BookMeta): TextSource[] {
  // Hidden boxes count as present, so a detail whose box is hidden is not offered a second time.
  const boxed = textLayers(design).map((layer) => layer.source)
  const offered = TEXT_SOURCES.filter((source) => !THEME_SOURCES.includes(source) && !boxed.includes(source))
  return offered.filter((source) => sourceText(source, meta))
}

/** Boxes of the author's own words start below each other, or the last one would cover the others. */
function freeTop(y: number, others: TextLayer[]): number {
  // Boxes whose tops are less than 0.04 apart count as covering each other. With boxes at 0.3 and
  // 0.37, a new one wanted at 0.3 tries 0.37 and settles at 0.44. From 0.85 down it stops looking
  // and accepts an overlap, which keeps the box on the panel and ends the recursion.
  const isTaken = others.some((box) => Math.abs(box.y - y) < 0.04)
  return isTaken && y < 0.85 ? freeTop(y + 0.07, others) : y
}

/** On top, in the font and colour of the words that are there. */
export function addTextBoxes(design: CoverDesign, sources: readonly TextSource[], hasWrap: boolean): CoverDesign {
  const boxes = textLayers(design)
  const added = sources.map((source) => {
    const panel = hasWrap && BACK_SOURCES.includes(source) ? 'back' : 'front'
    // The font comes from the first box on the same panel, then from the first box anywhere, then
    // from `SERIF`. The colour below is that of the first box anywhere, or `auto` when there are
    // no words yet.
    const font = (boxes.find((box) => box.panel === panel) ?? boxes[0])?.font ?? SERIF
    const layer = textLayer(source, panel, { font, color: boxes[0]?.color ?? 'auto', ...PLACES[source] })
    const others = boxes.filter((box) => box.panel === panel && box.source === 'custom')
    return source === 'custom' ? { ...layer, y: freeTop(layer.y, others) } : layer
  })
  return { ...design, layers: [...design.layers, ...added] }
}

export function pictureBox({ file, ratio }: CoverPicture, side: Side, size: string): ImageLayer {
  const trim = trimOf(size)
  // `w` is a share of the panel's width and `h` of its height, so the ratio, height over width,
  // has to be converted. On a 6 by 9 trim a ratio of 1.5 gives 0.4 × 1.5 × 6 / 9 = 0.4. A ratio of
  // 3 would give 0.8 and is held at 0.6.
  const h = clamp((0.4 * ratio * trim.width) / trim.height, 0.03, 0.6)
  return imageLayer(file, ratio, side, { x: 0.3, y: 0.3, w: 0.4, h })
}

export const PHOTO_OF = { front: photoLayerOf, back: backPhotoOf, whole: wholePhotoOf }

/** Returns the photo's layer too. */
export function withPhoto(design: CoverDesign, side: PhotoSide, { file, ratio }: CoverPicture) {
  // A photo that is already there keeps its layer, and with it its id and its place in the stack;
  // only the file, the ratio and the fill change, and a hidden one is shown again.
  const old = PHOTO_OF[side](design)
  const photo = old ?? imageLayer(file, ratio, side, { fill: true })
  // A new front photo goes under the front's first layer that is no picture, so above pictures at
  // the bottom of the front. For the back and the whole cover the test picks the very first layer,
  // which puts the photo at the bottom of the stack.
  const above = (layer: CoverLayer) => side !== 'front' || (layer.panel === 'front' && layer.kind !== 'image')
  const placed = changeLayer(old ? design : addLayer(design, photo, above), photo.id, {
    file,
    ratio,
    fill: true,
    hidden: undefined,
  })
  // Other filling pictures would lie over a photo of the whole cover, so they are removed, except
  // one whose file is `FRONT_PHOTO`. Pictures in boxes of their own stay.
  const wouldHideIt = (layer: CoverLayer) =>
    side === 'whole' && layer.id !== photo.id && layer.kind === 'image' && layer.fill && layer.file !== FRONT_PHOTO
  return { design: { ...placed, layers: placed.layers.filter((layer) => !wouldHideIt(layer)) }, id: photo.id }
}

/** A picture that fills its panel goes under everything, or it would hide the words. */
export function withFill(design: CoverDesign, layer: ImageLayer, fill: boolean): CoverDesign {
  // The layer that was passed in is what goes back at the bottom, so it has to be the design's
  // present one, or newer edits to it are lost. Turning the fill off leaves the stack alone.
  const moved = fill ? addLayer(removeLayer(design, layer.id), layer, () => true) : design
  return changeLayer(moved, layer.id, { fill })
}

/** The colour of a new border or line. */
export function inkFor(design: CoverDesign, side: Side): string {
  const title = textLayers(design).find((layer) => layer.panel === side && layer.source === 'title')
  // A title set to `auto` has no fixed colour to lend, so the ink is then chosen to be readable on
  // the panel.
  return title && title.color !== 'auto' ? title.color : readableOn(panelColor(design, side))
}

/**
 * Hidden fades are found too. `setFade` depends on that to bring one back rather than add a
 * second.
 */
export function fadeOf({ layers }: CoverDesign, side: Side): FadeLayer | undefined {
  return layers.filter((layer) => layer.kind === 'fade').find((layer) => layer.panel === side)
}

export function borderOf({ layers }: CoverDesign, side: Side): BorderLayer | undefined {
  return layers.filter((layer) => layer.kind === 'border').find((layer) => layer.panel === side)
}

export function startingFade(design: CoverDesign, panel: Side) {
  const edge = spineSide(panel, boundOf(design))
  // The colour is the back's on either side, so a front fade starts at the spine in the colour of
  // the back.
  return { panel, edge, direction: fadeAway(edge), color: panelColor(design, 'back'), ...FADE_PRESET }
}

export function setFade(design: CoverDesign, side: Side, on: boolean): CoverDesign {
  const fade = fadeOf(design, side)
  // Turning a fade off only hides it, so its colour and width are there when it comes back. Its
  // direction is set anew from its edge each time it is turned on.
  if (fade)
    return changeLayer(design, fade.id, on ? { hidden: undefined, direction: fadeAway(fade.edge) } : { hidden: true })
  if (!on) return design
  const added = fadeLayer(startingFade(design, side))
  if (side === 'front') return { ...design, layers: withFade(design.layers, added) }
  // Above the pictures at the bottom of the back and under its first other layer, so the fade
  // tints the picture and not the words over it.
  return addLayer(design, added, (layer) => layer.panel === 'back' && layer.kind !== 'image')
}

export function setBorder(design: CoverDesign, side: Side, on: boolean): CoverDesign {
  const border = borderOf(design, side)
  if (border) return changeLayer(design, border.id, { hidden: on ? undefined : true })
  if (!on) return design
  // The first text layer of any panel sets the place, so the new border lies under all the words.
  return addLayer(design, borderLayer(side, inkFor(design, side), BORDER_PRESET), (layer) => layer.kind === 'text')
}
