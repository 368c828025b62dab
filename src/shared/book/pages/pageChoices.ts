import type { PageSide } from './pages'

/** What the author can choose in a page's menu. The menu changes nothing: the window carries the choice out. */
export type PageChoice =
  | 'rename'
  | 'chapter-before'
  | 'chapter-after'
  | 'make-part'
  | 'make-plain'
  | 'make-prologue'
  | 'make-chapter'
  | 'leave-out'
  | 'put-back'
  | 'side-book'
  | `side-${PageSide}`
  | 'indented'
  | 'spaced'
  | 'number'
  | 'no-number'
  | 'to-notes'
  | 'to-journal'
  | 'history'
  | 'delete'
