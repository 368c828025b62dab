import { cleanLooks, cleanOwnThemes, cleanSlots } from '../../shared/bookStyle/savedLooks'
import type { Host } from '../host'

/** The styles and themes that an account saves for its next book. Each request replaces its whole record. */
export function registerSavedStyles({ handle, settings }: Host): void {
  handle('setStyleSlots', async (slots) => {
    const { styleSlots = {} } = await settings.update({ styleSlots: cleanSlots(slots) ?? {} })
    return styleSlots
  })
  handle('setOwnThemes', async (themes) => {
    const { ownThemes = [] } = await settings.update({ ownThemes: cleanOwnThemes(themes) ?? [] })
    return ownThemes
  })
  handle('setCustomLooks', async (looks) => (await settings.update({ customLooks: cleanLooks(looks) })).customLooks)
}
