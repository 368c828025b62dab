export const FRONT_ORDER = ['title', 'copyright', 'dedication', 'epigraph', 'contents', 'prologue'] as const
export const PAGE_KINDS = [...FRONT_ORDER, 'part', 'chapter', 'plain'] as const
export type FrontKind = (typeof FRONT_ORDER)[number]
export type PageKind = (typeof PAGE_KINDS)[number]

/** The kinds whose text may begin at a height of its own. */
export const PAGE_START_KINDS: readonly PageKind[] = ['dedication', 'epigraph', 'part']
const MAX_PAGE_START = 12

/** The kinds that may choose the side they open on. */
export const SIDE_KINDS: readonly PageKind[] = [
  'chapter',
  'prologue',
  'plain',
  'copyright',
  'dedication',
  'epigraph',
  'contents',
]

export const PAGE_SIDES = ['right', 'next', 'left'] as const
export type PageSide = (typeof PAGE_SIDES)[number]

export const SIDE_LABELS: Readonly<Record<PageSide, string>> = {
  right: 'a Right-Hand Page',
  next: 'the Next Page',
  left: 'a Left-Hand Page',
}

export const PAGE_STATUSES = ['review', 'work', 'done'] as const
export type PageStatus = (typeof PAGE_STATUSES)[number]

export interface PageEntry {
  /** The path from the book folder, with "/" on every system. */
  file: string
  name: string
  kind: PageKind
  status?: PageStatus
  leftOut?: true
  unnumbered?: true
  /** Inches from the page's top edge. Without it the text begins a third of the way down. */
  start?: number
  side?: PageSide
  /** Space between paragraphs instead of indents. */
  spaced?: true
  /** Another program put its file into the book, whose order does not name it. */
  unplaced?: true
}

export interface PageWithText extends PageEntry {
  text: string
}

/** What became of a page that an operation touched; `to` is `from` when it kept its name. */
export interface PageMove {
  from: string
  to: string
}

export type PageSection = 'book' | 'journal' | 'notes'

export interface NewPage {
  section: PageSection
  name: string
  kind: PageKind
  text: string
  /** The file of the book page it follows; the empty text puts it first. */
  after?: string
}

export const CHANGED_ELSEWHERE = 'This page was changed outside the app while you had it open.'

/** `madeAgain`: another program had taken the page's file away since it was read. */
export type SaveResult =
  { ok: true; savedAt: number; madeAgain?: true } | { ok: false; error: string; changedElsewhere?: true }

export interface SnapshotEntry {
  id: string
  takenAt: number
  size: number
}

export function isFrontKind(kind: unknown): kind is FrontKind {
  return FRONT_ORDER.some((front) => front === kind)
}

export function readsAsChapter(kind: PageKind): boolean {
  return kind === 'chapter' || kind === 'prologue'
}

export function isInContents(kind: PageKind): boolean {
  return readsAsChapter(kind) || kind === 'part'
}

export function notLeftOut(page: Pick<PageEntry, 'leftOut'>): boolean {
  return !page.leftOut
}

export function usualSide(kind: PageKind, style: { chapterStart?: 'right' | 'next' }): PageSide {
  if (readsAsChapter(kind) || kind === 'plain') return style.chapterStart ?? 'right'
  return kind === 'copyright' ? 'left' : 'right'
}

export function usualSideLabel(kind: PageKind, side: PageSide): string {
  return kind === 'copyright' && side === 'left' ? 'the Back of the Title Page' : SIDE_LABELS[side]
}

export function cleanPageStart(start: unknown): number | undefined {
  return typeof start === 'number' && start >= 0 && start <= MAX_PAGE_START ? Math.round(start * 100) / 100 : undefined
}

/** The name of the e-book's section for the page at this place, counted from 0. */
export function ebookPageId(place: number): string {
  return `ch${String(place + 1).padStart(3, '0')}`
}
