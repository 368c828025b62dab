import type { UpdatesState } from './state'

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
