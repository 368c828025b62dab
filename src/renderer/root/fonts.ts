// The fonts that the author has added to this computer, and the one list that every font box offers.
import { useMemo } from 'react'
import { type FontGroup, fontGroups } from '../../shared/fonts/fontGroups'
import { cssName, type UserFont, userFontFaces } from '../../shared/fonts/userFonts'
import type { FontsSlice, SliceTools } from './store'
import { useRoot } from './useRoot'

export function fontsSlice({ api, get, set }: SliceTools): FontsSlice {
  return {
    userFonts: undefined,
    loadUserFonts: async () => set({ userFonts: await api.userFonts().catch(() => get().userFonts ?? []) }),
    async addFontsFromZip(kind) {
      const result = await api.addFontZip(kind)
      if (!result?.ok) return result
      await get().loadUserFonts()
      const { family } = result.font
      if (await drawsLetters(family)) return result
      await get().removeAddedFont(family)
      return {
        ok: false,
        error: `The font files of ${family} are damaged, so it was not added. Download the zip again.`,
      }
    },
    removeAddedFont: async (family) => set({ userFonts: await api.removeUserFont(family) }),
  }
}

/** A damaged file may still name its family and weight. Only the browser can tell whether it draws letters. */
async function drawsLetters(family: string): Promise<boolean> {
  const faces = [...document.fonts].filter((face) => face.family.replaceAll('"', '') === cssName(family))
  const loads = await Promise.allSettled(faces.map((face) => face.load()))
  return loads.every(({ status }) => status === 'fulfilled')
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
