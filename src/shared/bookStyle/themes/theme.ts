import type { BookStyle } from '../bookStyle'
import { cleanStyle } from '../cleanStyle'
import type { BookLook } from '../savedLooks'

export interface Look extends BookLook {
  /** Unique over all themes. A theme's first look has the theme's id. */
  id: string
  label: string
  note: string
}

/** How a theme's card is drawn, and a book of that theme without a cover. */
export interface CoverLook {
  background: string
  ink: string
  accent: string
  font: string
  line: string
  caps?: boolean
  bold?: boolean
  italic?: boolean
}

/** A kind of book. */
export interface Theme {
  id: string
  label: string
  /** The short name on its card. */
  tab: string
  cover: CoverLook
  note: string
  tip?: string
  looks: Look[]
  /** No longer offered, but still recognised in the books that were set in them. */
  retired?: Look[]
}

type LookOnBase = Omit<Look, 'style'> & { changes?: Partial<BookStyle> }

/** Makes a theme's looks: each is the default style, then what the theme changes, then what the look changes. */
export function looksOn(base: Partial<BookStyle>): (looks: LookOnBase[]) => Look[] {
  return (looks) => looks.map(({ changes, ...look }) => ({ ...look, style: cleanStyle({ ...base, ...changes }) }))
}
