import type { RenamedPage, ReviewPage, ReviewStructure, SuggestedEdit } from './review'

export type DraftEdit = Pick<SuggestedEdit, 'page' | 'find' | 'replace' | 'reason' | 'comment'>

/** What an editor changed in a copy, before it is given a letter and sent as a review. */
export interface ReviewDraft {
  edits: DraftEdit[]
  /** What the author must do by hand. */
  notPlaceable: string[]
  pages: ReviewPage[]
  renamed: RenamedPage[]
  structure?: ReviewStructure
}
