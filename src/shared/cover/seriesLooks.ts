// The author's own cover templates: their record, and how one is made from a cover and laid onto another book.

import { asRecord, asText, compact, plainText } from '../values'
import { withBound } from './boundSide'
import { cleanDesign } from './cleanDesign'
import { type CoverDesign, type CoverLayer, FRONT_PHOTO, SERIES_PHOTO, type TextLayer } from './design'
import type { CoverSpec } from './geometry'
import { newId } from './layers'
import { MAX_LOOK_NAME } from './lookName'
import { type CoverPicture, photoLayerOf } from './photos'

/** A cover that was saved for the other books of a series to start from. */
export interface SeriesLook {
  design: CoverDesign
  name: string
  /** The title of the book it was saved from. */
  from: string
  at: number
  /** The empty text is no series. Without it, the look is for the series of its own name. */
  forSeries?: string
  /** Where its pictures are, among the data folder's looks. Older looks have none: theirs is named after the key. */
  folder?: string
}

/** A look as lists show it. */
export interface LookEntry extends Omit<SeriesLook, 'design' | 'folder'> {
  key: string
}

export const MAX_SERIES_LOOKS = 200

export function cleanSeriesLooks(value: unknown): Record<string, SeriesLook> | undefined {
  const looks = Object.entries(asRecord(value))
    .slice(0, MAX_SERIES_LOOKS)
    .flatMap(([key, entry]) => {
      const look = key.length <= MAX_LOOK_NAME && cleanSeriesLook(key, asRecord(entry))
      return look ? [[key, look] as const] : []
    })
  return looks.length ? Object.fromEntries(looks) : undefined
}

function cleanSeriesLook(key: string, stored: Record<string, unknown>): SeriesLook | undefined {
  const design = cleanDesign(stored.design)
  if (!design) return undefined
  return compact({
    design,
    name: asText(stored.name).trim().slice(0, MAX_LOOK_NAME) || key,
    from: asText(stored.from, MAX_LOOK_NAME),
    at: Number(plainText(stored.at)) || 0,
    forSeries: typeof stored.forSeries === 'string' ? stored.forSeries.trim().slice(0, MAX_LOOK_NAME) : undefined,
    folder: /^look-[0-9a-f-]{36}$/.exec(asText(stored.folder))?.[0],
  })
}

/** The cover without what is this book's own: its photo, the words of its Book Details and its bound side. */
export function lookOf(design: CoverDesign): CoverDesign {
  const photo = photoLayerOf(design)
  const layers = design.layers.flatMap((layer): CoverLayer[] => {
    if (layer.panel === 'whole') return []
    if (layer === photo) return [{ ...photo, file: SERIES_PHOTO }]
    if (layer.kind !== 'text') return [layer]
    return [compact({ ...layer, text: layer.source === 'custom' ? layer.text : null, fitted: undefined })]
  })
  return compact({ ...withBound({ ...design, layers }, 'left'), bound: undefined })
}

/** The picture files that travel with a look. */
export function lookFiles(look: CoverDesign): string[] {
  const files = look.layers.flatMap((layer) => (layer.kind === 'image' ? layer.file : []))
  return [...new Set(files)].filter((file) => file !== SERIES_PHOTO && file !== FRONT_PHOTO)
}

/** The design with its pictures in other places. A file that `places` does not name stays. */
export function withFilesMoved(design: CoverDesign, places: ReadonlyMap<string, string>): CoverDesign {
  const layers = design.layers.map((layer) =>
    layer.kind === 'image' ? { ...layer, file: places.get(layer.file) ?? layer.file } : layer,
  )
  return { ...design, layers }
}

/** A look laid onto a book, which keeps its print settings, its photo and the words typed on its `current` cover. */
export function fromLook(
  look: CoverDesign,
  { pages, paper, target, custom, bound }: CoverSpec,
  photo?: CoverPicture | null,
  current?: CoverDesign | null,
): CoverDesign {
  const unmatched = (current?.layers ?? []).filter((layer) => layer.kind === 'text')
  const wordsFor = (box: TextLayer) => {
    const at = unmatched.findIndex(({ panel, source }) => panel === box.panel && source === box.source)
    const [match = box] = at < 0 ? [] : unmatched.splice(at, 1)
    return match.text
  }
  const layers = look.layers.flatMap((layer): CoverLayer[] => {
    if (layer.kind === 'text') return [{ ...layer, id: newId(), text: wordsFor(layer) }]
    if (layer.kind !== 'image' || layer.file !== SERIES_PHOTO) return [{ ...layer, id: newId() }]
    const { zoom, focusX, focusY, rotate, steady, ...box } = layer
    return photo ? [{ ...box, id: newId(), file: photo.file, ratio: photo.ratio }] : []
  })
  const design = compact({ ...look, pages, paper, target, custom, bound: undefined, layers })
  return bound ? withBound(design, bound) : design
}
