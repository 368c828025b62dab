import { asRecord, oneOf } from '../values'

/** How the words that a change takes out and puts in are shown. */
export interface EditMarks {
  cut: 'grey' | 'colour' | 'hidden'
  added: 'colour' | 'highlight' | 'underline'
}

export const DEFAULT_EDIT_MARKS: EditMarks = { cut: 'grey', added: 'colour' }

export function cleanEditMarks(value: unknown): EditMarks {
  const { cut, added } = asRecord(value)
  return {
    cut: oneOf(['colour', 'hidden'] as const, cut) ?? DEFAULT_EDIT_MARKS.cut,
    // Older files may still say "bold".
    added:
      added === 'bold' ? 'underline' : (oneOf(['highlight', 'underline'] as const, added) ?? DEFAULT_EDIT_MARKS.added),
  }
}
