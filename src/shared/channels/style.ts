import type { OwnTheme, SavedLook, StyleSlots } from '../bookStyle/savedLooks'
import type { AddFontResult, UserFont, UserFontKind } from '../fonts/userFonts'
import { request } from './kinds'

export const requests = {
  'set-custom-looks': request<(looks: SavedLook[]) => SavedLook[]>(),
  'set-style-slots': request<(slots: StyleSlots) => StyleSlots>(),
  'set-own-themes': request<(themes: OwnTheme[]) => OwnTheme[]>(),
  'user-fonts': request<() => UserFont[]>(),
  /** Asks for the zip. Null when the author cancels. */
  'add-font-zip': request<(kind: UserFontKind) => AddFontResult | null>(),
  /** Returns the fonts that remain. */
  'remove-user-font': request<(family: string) => UserFont[]>(),
}
