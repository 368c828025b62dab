import type { Place } from './place'

/** Nothing leaves "ready": a downloaded update goes in at the next quit, whatever happens until then. */
export type UpdatePhase = 'off' | 'idle' | 'checking' | 'downloading' | 'ready'

export interface UpdatesState {
  /** This copy would update itself if the author's choice allowed it. */
  can: boolean
  /** The author's choice. */
  auto: boolean
  phase: UpdatePhase
  /** The newer version, while it downloads and once it is ready. */
  version?: string
  percent?: number
  /** Only of a macOS bundle. */
  from?: Place
  /** The author has put the restart off, for the rest of this run. */
  later?: boolean
}

export const UPDATES_AT_START: UpdatesState = { can: false, auto: true, phase: 'off' }
