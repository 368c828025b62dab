/** What the build fixes. */
export interface Build {
  packaged: boolean
  version: string
  /** Those of `scripts/buildSettings.mjs` that were given. */
  env: Record<string, string | undefined>
}

declare const __BUILD__: Build | undefined

/** Unit tests run the sources unbuilt. */
export const BUILD: Build =
  typeof __BUILD__ === 'undefined' ? { packaged: false, version: '0.0.0', env: {} } : __BUILD__

/** Penmark is for authors and a house's staff. Typhane is the same application, and also runs a publishing house. */
export function editionOfBuild({ env }: Build): 'penmark' | 'typhane' {
  return env.MRVA_EDITION === 'typhane' ? 'typhane' : 'penmark'
}
