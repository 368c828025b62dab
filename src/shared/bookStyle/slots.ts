// A theme's five numbered styles: what each slot shows, and how a book's look relates to them.

import { type BookStyle, STYLE_SLOTS } from './bookStyle'
import { cleanStyle } from './cleanStyle'
import { withoutOutputSettings } from './outputSettings'
import type { BookLook, SavedLook, StyleSlot, StyleSlots } from './savedLooks'
import type { Look, Theme } from './themes/theme'

export interface SlotView {
  /** From 1. */
  n: number
  label: string
  name: string
  /** The saved look, else the ready-made one. An empty slot has neither. */
  look?: BookLook
  /** A saved look fills it. */
  own: boolean
  /** The ready-made look of this number, also while a saved one covers it. */
  base?: Look
  /** When it was saved; 0 for a ready-made look. */
  at: number
}

function slotsOf(slots: StyleSlots | undefined, themeId: string): (StyleSlot | null)[] {
  return Array.from({ length: STYLE_SLOTS }, (_, index) => slots?.[themeId]?.[index] ?? null)
}

export function slotViews(theme: Theme, slots?: StyleSlots): SlotView[] {
  return slotsOf(slots, theme.id).map((saved, index) => {
    const base = theme.looks[index]
    const shown = saved ?? base
    return {
      n: index + 1,
      label: `${theme.tab} #${index + 1}`,
      name: saved?.name ?? '',
      look: shown && { fontFamily: shown.fontFamily, fontSize: shown.fontSize, style: shown.style },
      own: saved !== null,
      base,
      at: saved?.at ?? 0,
    }
  })
}

export function withSlot(
  slots: StyleSlots | undefined,
  themeId: string,
  n: number,
  entry: StyleSlot | null,
): StyleSlots {
  const list = slotsOf(slots, themeId).with(n - 1, entry)
  return list.some(Boolean) ? { ...slots, [themeId]: list } : withoutTheme(slots, themeId)
}

export function withoutTheme(slots: StyleSlots | undefined, themeId: string): StyleSlots {
  const { [themeId]: _, ...others } = slots ?? {}
  return others
}

/** Ornament and scene-break pictures are files of one book, so they cannot travel in a slot. */
export function withoutOwnMarks({ ornamentImage, sceneBreakImage, ...style }: BookStyle): BookStyle {
  return cleanStyle({
    ...style,
    ornament: style.ornament === 'own' && !style.ornamentText ? 'diamond' : style.ornament,
    sceneBreak: style.sceneBreak === 'own' && !style.sceneBreakText ? 'match' : style.sceneBreak,
  })
}

/** Equal for two looks exactly when they set a book the same way. */
export function lookKey({ fontFamily, fontSize, style }: BookLook): string {
  return JSON.stringify([fontFamily, fontSize, withoutOutputSettings({ ...style, theme: '', slot: undefined })])
}

/** The slot that the book's mark names, even if the book has moved away from it; else the first with its look. */
export function matchingSlot(views: SlotView[], look: BookLook, themeId: string): SlotView | undefined {
  const mark = look.style.slot
  const marked = mark?.theme === themeId ? views[mark.n - 1] : undefined
  return marked?.look ? marked : views.find((view) => view.look && !slotChanged(view, look))
}

export function slotChanged(view: SlotView | undefined, look: BookLook): boolean {
  return !!view?.look && lookKey(view.look) !== lookKey(look)
}

/** The slot was saved again after the book took its look. */
export function slotNewer(view: SlotView | undefined, { slot: mark }: BookStyle): boolean {
  return !!view && mark?.n === view.n && view.at > mark.at
}

/** Moves looks saved before there were slots into empty slots of their themes. `left` found no place. */
export function migrateLooksToSlots(
  themes: readonly Theme[],
  saved: StyleSlots,
  looks: SavedLook[],
  now = Date.now(),
): { slots: StyleSlots; left: SavedLook[] } {
  let slots = saved
  const left: SavedLook[] = []
  for (const look of looks) {
    const { id: _, style, ...rest } = look
    const theme = themes.find(({ id }) => id === style.theme) ?? themes[0]
    const free = theme && slotViews(theme, slots).find((view) => !view.look)
    if (free) slots = withSlot(slots, theme.id, free.n, { ...rest, style: { ...style, theme: theme.id }, at: now })
    else left.push(look)
  }
  return { slots, left }
}
