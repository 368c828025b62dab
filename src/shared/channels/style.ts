import type { OwnTheme, SavedLook, StyleSlots } from '../bookStyle/savedLooks'
import { request, type Unbuilt } from './kinds'

export const requests = {
  'set-custom-looks': request<(looks: SavedLook[]) => SavedLook[]>(),
  'set-style-slots': request<(slots: StyleSlots) => StyleSlots>(),
  'set-own-themes': request<(themes: OwnTheme[]) => OwnTheme[]>(),
  'user-fonts': request<Unbuilt>(),
  'add-font-zip': request<Unbuilt>(),
  'remove-user-font': request<Unbuilt>(),
}
