// What the printer of printed copies needs. The backend supplies it.

import { isPageSizeId, type PageSizeId } from '../book/paper/pageSizes'
import { asRecord, asText, isRecord, squeeze } from '../values'
import { VERSION } from '../versions'

/** Lengths are in inches. A print rule without one is for KDP or the author's own printer. */
export interface PodSpec {
  id: string
  printer: string
  name: string
  bleed: number
  /** The least margin at the top, the bottom and the outside. */
  safety: number
  /** What the inside margin needs on top of the safety. */
  gutter: number
  minPages: number
  maxPages: number
  /** The printer's package code for each trim size that it makes. */
  packages: Record<string, string>
  /** Pages in an inch of spine. */
  spinePpi: number
  spineExtra: number
  deliveryWeeksMin: number | null
  deliveryWeeksMax: number | null
  minAppVersion: string | null
}

const POD_LIMITS = {
  bleed: [0, 0.5],
  safety: [0, 1],
  gutter: [0, 1],
  pages: [1, 2000],
  spinePpi: [100, 1200],
  spineExtra: [0, 0.5],
  weeks: [1, 26],
  packages: 20,
} as const

export const BUILT_IN_POD: PodSpec = {
  id: 'lulu-2026-11',
  printer: 'lulu',
  name: 'Lulu',
  bleed: 0.125,
  safety: 0.5,
  gutter: 0.2,
  minPages: 32,
  maxPages: 800,
  packages: { trade6x9: '0600X0900.BW.STD.PB.060UC444.MXX', novel5x8: '0500X0800.BW.STD.PB.060UC444.MXX' },
  spinePpi: 444,
  spineExtra: 0.06,
  deliveryWeeksMin: null,
  deliveryWeeksMax: null,
  minAppVersion: null,
}

const PRINTER = /^[a-z][a-z0-9-]{1,30}$/
const SIZE = /^[a-z][A-Za-z0-9]{1,30}$/
const CODE = /^[A-Za-z0-9._-]{1,60}$/

// Each of these returns undefined for a bad value.

function figure(value: unknown, [least, most]: readonly [number, number]): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && number >= least && number <= most ? number : undefined
}

function wholeFigure(value: unknown, bounds: readonly [number, number]): number | undefined {
  const number = figure(value, bounds)
  return Number.isInteger(number) ? number : undefined
}

function line(value: unknown, most: number): string | undefined {
  return squeeze(asText(value)).slice(0, most) || undefined
}

function matching(pattern: RegExp, value: unknown): string | undefined {
  return typeof value === 'string' && pattern.test(value) ? value : undefined
}

function cleanPackages(value: unknown): PodSpec['packages'] | undefined {
  const entries = Object.entries(asRecord(value))
  if (entries.length === 0 || entries.length > POD_LIMITS.packages) return undefined
  if (!entries.every(([size, code]) => SIZE.test(size) && matching(CODE, code))) return undefined
  return Object.fromEntries(entries.map(([size, code]) => [size, String(code)]))
}

function isComplete(spec: Partial<PodSpec>): spec is PodSpec {
  return Object.values(spec).every((value) => value !== undefined)
}

/** All or nothing, so that a book is never made to a partial spec. Cleans backend rows and the cached file. */
export function cleanPodSpec(raw: unknown): PodSpec | null {
  if (!isRecord(raw)) return null
  const field = (column: string, key: keyof PodSpec) => (raw[column] === undefined ? raw[key] : raw[column]) ?? null
  const weeksMin = field('delivery_weeks_min', 'deliveryWeeksMin')
  const weeksMax = field('delivery_weeks_max', 'deliveryWeeksMax')
  const noWeeks = weeksMin === null && weeksMax === null
  const version = field('min_app_version', 'minAppVersion')
  const spec = {
    id: line(raw.id, 64),
    printer: matching(PRINTER, raw.printer),
    name: line(raw.name, 40),
    bleed: figure(raw.bleed, POD_LIMITS.bleed),
    safety: figure(raw.safety, POD_LIMITS.safety),
    gutter: figure(raw.gutter, POD_LIMITS.gutter),
    minPages: wholeFigure(field('min_pages', 'minPages'), POD_LIMITS.pages),
    maxPages: wholeFigure(field('max_pages', 'maxPages'), POD_LIMITS.pages),
    packages: cleanPackages(raw.packages),
    spinePpi: figure(field('spine_ppi', 'spinePpi'), POD_LIMITS.spinePpi),
    spineExtra: figure(field('spine_extra', 'spineExtra'), POD_LIMITS.spineExtra),
    deliveryWeeksMin: noWeeks ? null : wholeFigure(weeksMin, POD_LIMITS.weeks),
    deliveryWeeksMax: noWeeks ? null : wholeFigure(weeksMax, POD_LIMITS.weeks),
    minAppVersion: version === null || version === '' ? null : matching(VERSION, version),
  }
  if (!isComplete(spec) || spec.minPages > spec.maxPages) return null
  return (spec.deliveryWeeksMin ?? 0) > (spec.deliveryWeeksMax ?? 0) ? null : spec
}

/** The sizes that the printer makes and that this copy of the application can lay out. */
export function sizesOf({ packages }: PodSpec): PageSizeId[] {
  return Object.keys(packages).filter(isPageSizeId)
}
