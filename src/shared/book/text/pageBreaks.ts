export const PAGE_BREAK = '<!-- PAGEBREAK -->'

export const PAGE_BREAK_LABELS = {
  next: 'Page break',
  recto: 'Page break → right-hand page',
  verso: 'Page break → left-hand page',
} as const

export type PageBreakSide = keyof typeof PAGE_BREAK_LABELS

export function isPageBreak(comment: string): boolean {
  return /^<!--\s*PAGEBREAK/i.test(comment)
}

export function pageBreakSide(comment: string): PageBreakSide {
  const side = /PAGEBREAK\s*:\s*(recto|verso)/i.exec(comment)?.[1]?.toLowerCase()
  return side === 'recto' || side === 'verso' ? side : 'next'
}
