import { layoutPatch } from '../../shared/settings/layout'
import { type PageSettings, type Settings, TOUR_VERSION, tourOutgrown } from '../../shared/settings/settings'
import { cleanAppTheme } from '../../shared/settings/theme'
import type { Environment } from '../environment'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { setTextSize, setTheme } from './appearance'

export function registerSettings(host: Host): void {
  const { settings } = host

  host.handle('getSettings', async () => {
    await host.accountStatus(false).catch(logFailure)
    return forPage(tourForChecks(await settings.getOrRefuse(), host.env))
  })
  host.handle('setLayout', async (layout) => {
    await settings.update(layoutPatch(layout))
  })
  host.handle('setSidebarVisible', async (visible) => forPage(await settings.update({ sidebarVisible: !!visible })))
  host.handle('setTheme', (theme) => setTheme(host, cleanAppTheme(theme)))
  host.handle('setTextSize', (factor) => setTextSize(host, factor))
}

function forPage({ profile, profiles, legacyOwner, ...settings }: Settings): PageSettings {
  return settings
}

/** In a throwaway data folder a newer tour is not offered, because it would cover the window in every automated run. */
function tourForChecks(settings: Settings, { switches }: Environment): Settings {
  const skipped = switches.MRVA_USER_DATA && switches.MRVA_TOUR_REAL !== '1' && tourOutgrown(settings)
  return skipped ? { ...settings, tourVersion: TOUR_VERSION } : settings
}
