// Where a chapter's title sits on its opening page. The style keeps the gap above it; the author thinks of how far
// down the page its line ends. All lengths are inches.

import type { PageSetup } from '../book/paper/pageSetup'
import { isPageSizeId, PAGE_SIZES, POINTS_PER_INCH } from '../book/paper/pageSizes'
import { clamp } from '../values'
import { type BookStyle, MAX_CHAPTER_DROP } from './bookStyle'
import { HEADING_SIZES } from './sizes'
import { twoDecimals } from './styleValues'

/** Shares of the page's height. */
export const CHAPTER_DROP_PRESETS = { top: 0.18, third: 1 / 3, half: 0.5 } as const
export type ChapterDropPreset = keyof typeof CHAPTER_DROP_PRESETS

const TITLE_LINE_FACTOR = 1.5
const USUAL_POINTS = 11

export function chapterTitleEm(style: BookStyle): number {
  return style.styles?.chapterTitle?.size ?? Number.parseFloat(HEADING_SIZES[style.headingSize])
}

export function chapterTitleHeight(style: BookStyle, setup: PageSetup): number {
  const points = Number.parseFloat(setup.fontSize) || USUAL_POINTS
  return (TITLE_LINE_FACTOR * chapterTitleEm(style) * points) / POINTS_PER_INCH
}

/** From the page's top edge to the foot of the title's line. */
export function chapterTitleTop(style: BookStyle, setup: PageSetup): number {
  return setup.margins.top + style.chapterDrop + chapterTitleHeight(style, setup)
}

export function chapterDropFor(depth: number, style: BookStyle, setup: PageSetup): number {
  return twoDecimals(clamp(depth - setup.margins.top - chapterTitleHeight(style, setup), 0, MAX_CHAPTER_DROP))
}

export function chapterDropPreset(style: BookStyle, setup: PageSetup): ChapterDropPreset | 'custom' {
  const { height } = PAGE_SIZES[isPageSizeId(setup.size) ? setup.size : 'trade6x9']
  const isNear = (share: number) =>
    twoDecimals(Math.abs(chapterDropFor(share * height, style, setup) - style.chapterDrop)) < 0.05
  return (['top', 'third', 'half'] as const).find((preset) => isNear(CHAPTER_DROP_PRESETS[preset])) ?? 'custom'
}
