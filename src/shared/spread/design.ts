// Two facing pages of a picture book, designed as one sheet out of a cover's kinds of layer. The record is stored in
// the page's own text, as a comment. It holds no words: a words box names the page's paragraphs by number.

import { cleanId } from '../bookStyle/styleValues'
import { cleanLayer } from '../cover/cleanLayer'
import type { ImageLayer, LineLayer, TextLayer } from '../cover/design'
import { compact, hexColor, isRecord, isWhole, keyOf, parseJson } from '../values'

export const MAX_SPREAD_LAYERS = 40
export const MAX_SPREAD_PARAGRAPH = 60
export const WHITE = '#ffffff'

export const COVER_PANEL = { left: 'back', right: 'front', spread: 'whole' } as const

export type SpreadSide = 'left' | 'right'
/** "spread" is across both pages. */
export type SpreadPlace = SpreadSide | 'spread'

export interface SpreadPicture extends Omit<ImageLayer, 'panel'> {
  panel: SpreadPlace
}

export interface SpreadWords extends Omit<TextLayer, 'panel'> {
  panel: SpreadSide
  /** The first and the last paragraph that it shows, counted from 1. */
  para?: number
  to?: number
  /** The colour of a plain ground behind the words. */
  band?: string
}

interface SpreadLine extends Omit<LineLayer, 'panel'> {
  panel: SpreadSide
}

export type SpreadLayer = SpreadPicture | SpreadWords | SpreadLine

export interface SpreadDesign {
  version: 1
  /** The paper's colour. */
  background: string
  /** The bottom of the stack first. Pictures lie under everything else. */
  layers: SpreadLayer[]
}

/** What new boxes take from the book. */
export interface SpreadLook {
  font: string
  /** In points. */
  size: number
  /** The page that is read first. */
  first: SpreadSide
}

export const EMPTY_SPREAD: SpreadDesign = { version: 1, background: WHITE, layers: [] }

export const isPicture = (layer: SpreadLayer) => layer.kind === 'image'
export const isWords = (layer: SpreadLayer) => layer.kind === 'text'
export const isShown = (layer: SpreadLayer) => !layer.hidden

export function otherSide(side: SpreadSide): SpreadSide {
  return side === 'left' ? 'right' : 'left'
}

/** Null when the value is no spread at all. Else a bad layer is dropped and a bad field takes its default. */
export function cleanSpread(value: unknown): SpreadDesign | null {
  if (!isRecord(value) || !Array.isArray(value.layers)) return null
  const ids = new Set<string>()
  const layers = value.layers.slice(0, MAX_SPREAD_LAYERS).flatMap((entry, index) => {
    const panel = isRecord(entry) && keyOf(COVER_PANEL, entry.panel)
    if (!panel) return []
    // Not `newId`: the comment is read again after every change, and the chosen box must keep its id.
    let id = cleanId(entry.id)
    for (let count = ids.size; !id || ids.has(id); count++) id = `layer-${index + 1}-${count}`
    ids.add(id)
    return cleanSpreadLayer(entry, id, panel) ?? []
  })
  const across = layers.filter((layer) => layer.panel === 'spread').slice(0, 1)
  const onPages = layers.filter((layer) => layer.panel !== 'spread')
  return {
    version: 1,
    background: hexColor(value.background) ?? WHITE,
    layers: [...across, ...onPages.filter(isPicture), ...onPages.filter((layer) => !isPicture(layer))],
  }
}

function cleanSpreadLayer(stored: Record<string, unknown>, id: string, panel: SpreadPlace): SpreadLayer | undefined {
  const layer = cleanLayer({ ...stored, panel: COVER_PANEL[panel], source: 'custom', text: null }, id)
  if (layer?.kind === 'image') return { ...layer, panel }
  if (panel === 'spread') return undefined
  if (layer?.kind === 'line') return { ...layer, panel }
  if (layer?.kind !== 'text') return undefined
  const para = isWhole(stored.para, 1, MAX_SPREAD_PARAGRAPH) ? stored.para : undefined
  const to = para && isWhole(stored.to, para + 1, MAX_SPREAD_PARAGRAPH) ? stored.to : undefined
  return compact({ ...layer, panel, para, to, band: hexColor(stored.band) })
}

const COMMENT = /^\s*<!--\s*SPREAD:(.*)-->\s*$/s

/** Null for any other text, and for a spread comment that is damaged. */
export function readSpreadComment(raw: string): SpreadDesign | null {
  return cleanSpread(parseJson(COMMENT.exec(raw)?.[1] ?? ''))
}

export function spreadComment(design: SpreadDesign): string {
  // A comment may not hold two hyphens in a row, but a file name may.
  const json = JSON.stringify(cleanSpread(design) ?? EMPTY_SPREAD, null, 1).replaceAll('--', '-\\u002d')
  return `<!-- SPREAD: ${json} -->`
}

/** Both ends included. */
export function numbersFrom(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index)
}

export function spreadParagraphs(layer: SpreadLayer): number[] {
  return isWords(layer) && layer.para ? numbersFrom(layer.para, layer.to ?? layer.para) : []
}

export function placedParagraphs({ layers }: SpreadDesign): number[] {
  return [...new Set(layers.filter(isShown).flatMap(spreadParagraphs))].sort((a, b) => a - b)
}

/** With `everyBox`, a hidden box counts as placing its paragraphs. */
export function unplacedParagraphs(design: SpreadDesign, count: number, everyBox = false): number[] {
  const placed = everyBox ? design.layers.flatMap(spreadParagraphs) : placedParagraphs(design)
  return numbersFrom(1, count).filter((number) => !placed.includes(number))
}

/** Each once. */
export function pictureFiles(layers: SpreadLayer[]): string[] {
  return [...new Set(layers.filter(isPicture).map(({ file }) => file))]
}

/** A page's text does not tell the shape of its pictures, so whoever draws a spread measures them. */
export function withRatios(design: SpreadDesign, ratioOf: (file: string) => number | undefined): SpreadDesign {
  const measured = (layer: SpreadPicture) => ({ ...layer, ratio: ratioOf(layer.file) ?? layer.ratio })
  return { ...design, layers: design.layers.map((layer) => (isPicture(layer) ? measured(layer) : layer)) }
}
