import type { Build } from './build'

export type ServerName = 'production' | 'staging'

/** The hosted backend that a build talks to. */
export interface Server {
  name: ServerName
  url: string
  publishableKey: string
}

export function serverOf({ env }: Build): Server {
  return env.MRVA_SERVER === 'staging'
    ? { name: 'staging', url: env.MRVA_STAGING_URL ?? '', publishableKey: env.MRVA_STAGING_KEY ?? '' }
    : { name: 'production', url: env.MRVA_PRODUCTION_URL ?? '', publishableKey: env.MRVA_PRODUCTION_KEY ?? '' }
}

/** A build without a backend of the right form has no accounts, and everything about writing still works. */
export function accountsOn({ url, publishableKey }: Server): boolean {
  return /^https:\/\/[a-z0-9-]+\.supabase\.co$/.test(url) && publishableKey.startsWith('sb_publishable_')
}
