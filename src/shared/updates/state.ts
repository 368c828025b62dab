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

export interface NoticeMessage {
  text: string
  /** What the author is offered beside the text. */
  offer?: 'move' | 'restart'
}

export function updateNoticeMessage({ can, from, phase, version, later }: UpdatesState): NoticeMessage | undefined {
  if (can && from === 'disk-image')
    return { text: 'Folvane is running from its disk image, so it can’t update itself.', offer: 'move' }
  if (can && from === 'elsewhere')
    return { text: 'Folvane is running from outside Applications, so it can’t update itself.', offer: 'move' }
  if (phase === 'ready' && version && !later) return { text: `Update ready: Folvane ${version}.`, offer: 'restart' }
  if (phase === 'downloading' && version) return { text: `Folvane ${version} is downloading in the background.` }
  return undefined
}
