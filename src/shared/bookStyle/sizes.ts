import type { BookStyle } from './bookStyle'

export const HEADING_SIZES = { small: '1.3em', medium: '1.6em', large: '2em' } as const
export const TITLE_SIZES = { medium: '1.6em', large: '2em', xlarge: '2.6em' } as const
export const SUBTITLE_SIZES = { small: '0.9em', text: '1em', medium: '1.25em', large: '1.5em' } as const
export const SPACED_GAP = '0.7em'
/** The space above a chapter's title, in em of the title. */
export const ABOVE_TITLE = 1.5

export const BODY_TEXT_SIZES = ['10pt', '10.5pt', '11pt', '11.5pt', '12pt', '13pt', '14pt'] as const

/** What the Styles editor offers for a role's size, and for its space above and below, in em. */
export const SIZE_STEPS = [0.8, 0.85, 0.9, 1, 1.1, 1.15, 1.25, 1.3, 1.5, 1.6, 1.8, 2, 2.5, 3] as const
export const SPACING_STEPS = [0, 0.25, 0.5, 0.7, 1, 1.25, 1.5, 2, 3, 4] as const

export function headingWeightOf(style: BookStyle): number {
  return style.headingWeight ?? (style.headingBold ? 700 : 400)
}
