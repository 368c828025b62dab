import type { FrontKind, PageStatus } from './pages'

export const FRONT_MATTER_LABELS: Readonly<Record<FrontKind, string>> = {
  title: 'Title Page',
  copyright: 'Copyright',
  dedication: 'Dedication',
  epigraph: 'Epigraph',
  contents: 'Contents',
  prologue: 'Prologue',
}

/** A classic book orders its pages by name, so its front pages are named to sort first. */
export const CLASSIC_FRONT_NAMES: Readonly<Record<FrontKind, string>> = {
  title: '000_Title_Page',
  copyright: '001_Copyright',
  dedication: '001a_Dedication',
  epigraph: '002_Epigraph',
  contents: '003_Contents',
  prologue: '004_Prologue',
}

export const PAGE_STATUS_LABELS: Readonly<Record<PageStatus, string>> = {
  review: 'Changes to review',
  work: 'Needs work',
  done: 'Approved',
}

/** Where the text of a dedication, an epigraph or a part's page can start. */
export const PAGE_START_CHOICES: readonly { start: number | null; label: string }[] = [
  { start: null, label: 'A third down (usual)' },
  { start: 0, label: 'At the top' },
  ...[1, 1.5, 2, 2.5, 3].map((start) => ({ start, label: `${start} in from the top` })),
]
