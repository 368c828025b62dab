import type { OwnTheme, SavedLook, StyleSlots } from '../bookStyle/savedLooks'
import type { AddFontResult, UserFont, UserFontKind } from '../fonts/userFonts'
import { request } from './kinds'

export const requests = {
  setCustomLooks: request<(looks: SavedLook[]) => SavedLook[]>(),
  setStyleSlots: request<(slots: StyleSlots) => StyleSlots>(),
  setOwnThemes: request<(themes: OwnTheme[]) => OwnTheme[]>(),
  userFonts: request<() => UserFont[]>(),
  /** Asks for the zip. Null when the author cancels. */
  addFontZip: request<(kind: UserFontKind) => AddFontResult | null>(),
  /** Returns the fonts that remain. */
  removeUserFont: request<(family: string) => UserFont[]>(),
}
