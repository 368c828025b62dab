import type { PageKind } from '../pages/pages'

export const PARAGRAPH_ROLES = [
  'subtitle',
  'chapter_subtitle',
  'author',
  'epigraph',
  'attribution',
  'dedication',
  'copyright',
  'contents_heading',
] as const
export type ParagraphRole = (typeof PARAGRAPH_ROLES)[number]

export const PARAGRAPH_ROLE_LABELS: Readonly<Record<ParagraphRole, string>> = {
  subtitle: 'Subtitle',
  chapter_subtitle: 'Chapter Subtitle',
  author: 'Author line',
  epigraph: 'Epigraph',
  attribution: 'Attribution',
  dedication: 'Dedication',
  copyright: 'Copyright',
  contents_heading: 'Contents heading',
}

const UNDER_A_TITLE = ['chapter_subtitle', 'epigraph', 'attribution'] as const

const ROLES_BY_KIND: Record<PageKind, readonly ParagraphRole[]> = {
  title: ['subtitle', 'author'],
  copyright: ['copyright'],
  dedication: ['dedication'],
  epigraph: ['epigraph', 'attribution'],
  contents: ['contents_heading'],
  prologue: UNDER_A_TITLE,
  part: UNDER_A_TITLE,
  chapter: UNDER_A_TITLE,
  plain: [],
}

export function isParagraphRole(value: unknown): value is ParagraphRole {
  return PARAGRAPH_ROLES.some((role) => role === value)
}

/** The roles that a page offers its paragraphs. */
export function pageKindRoles(kind: PageKind | null | undefined, inBook: boolean): readonly ParagraphRole[] {
  return kind && inBook ? ROLES_BY_KIND[kind] : []
}
