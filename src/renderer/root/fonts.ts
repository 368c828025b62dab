// The fonts that the author has added to this computer, and the one list that every font box offers.
import { useMemo } from 'react'
import { type FontGroup, fontGroups } from '../../shared/fonts/fontGroups'
import { type AddFontResult, type UserFont, type UserFontKind, userFontFaces } from '../../shared/fonts/userFonts'
import type { SliceTools } from './store'
import { useRoot } from './useRoot'

export interface FontsSlice {
  /** Undefined until the first load has ended. */
  userFonts: readonly UserFont[] | undefined
  loadUserFonts(): Promise<void>
  /** Null when the file dialog was cancelled. */
  addFontsFromZip(kind: UserFontKind): Promise<AddFontResult | null>
  removeAddedFont(family: string): Promise<void>
}

export function fontsSlice({ api, get, set }: SliceTools): FontsSlice {
  return {
    userFonts: undefined,
    loadUserFonts: async () => set({ userFonts: await api.userFonts().catch(() => get().userFonts ?? []) }),
    async addFontsFromZip(kind) {
      const result = await api.addFontZip(kind)
      if (result?.ok) await get().loadUserFonts()
      return result
    },
    removeAddedFont: async (family) => set({ userFonts: await api.removeUserFont(family) }),
  }
}

/** Bundled fonts, the computer's own, then the added ones. */
export function useFontGroups(): readonly FontGroup[] {
  const added = useRoot((root) => root.userFonts)
  return useMemo(() => fontGroups(added), [added])
}

export function declareUserFonts(fonts: readonly UserFont[] | undefined): void {
  const id = 'user-fonts'
  const style = document.getElementById(id) ?? document.head.appendChild(document.createElement('style'))
  Object.assign(style, { id, textContent: userFontFaces(fonts) })
}
