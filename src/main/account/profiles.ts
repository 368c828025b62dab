// Profiles stay on this computer, each under its account's key: the address in lower case, or "" for nobody's.

import { cleanProfile, EMPTY_PROFILE, hasProfile, type Profile } from '../../shared/account/profile'
import type { Settings, SettingsPatch } from '../../shared/settings/settings'
import { logFailure } from '../logFailure'
import type { SettingsStore } from '../settings/settingsStore'

/** The one profile of the time before accounts goes to the address it names, else to the first account that asks. */
function claimOlderProfile({ profile, profiles, legacyOwner }: Settings, key: string): SettingsPatch | undefined {
  const owner = legacyOwner || profile?.email || key
  if (!owner || profiles?.[key]) return undefined
  if (!profile || owner !== key) return legacyOwner ? undefined : { legacyOwner: owner }
  const own = cleanProfile({ ...profile, email: profile.email || key })
  return { legacyOwner: owner, profile: undefined, profiles: { ...profiles, [key]: own } }
}

export async function profileFor(settings: SettingsStore, key: string): Promise<Profile> {
  if (claimOlderProfile(await settings.get(), key))
    await settings.update((now) => claimOlderProfile(now, key) ?? {}).catch(logFailure)
  const { profiles } = await settings.get()
  return profiles?.[key] ?? (key ? { ...EMPTY_PROFILE, email: key, role: 'author' } : EMPTY_PROFILE)
}

/** An empty profile is removed. */
export function saveProfile(settings: SettingsStore, key: string, profile: Profile): Promise<Settings> {
  return settings.update(({ profiles: { [key]: _, ...others } = {} }) => ({
    profiles: hasProfile(profile) ? { ...others, [key]: profile } : others,
  }))
}

export function photoOf(profile: Profile | undefined): string | undefined {
  return profile?.picture?.kind === 'photo' ? profile.picture.id : undefined
}

export function photosInUse({ profile, profiles = {} }: Settings): string[] {
  return [profile, ...Object.values(profiles)].flatMap((each) => photoOf(each) ?? [])
}
