import type { Settings } from './settings'

export const TOUR_VERSION = 2

/** The tour that was seen is older than this one, so the window offers it again. */
export function tourOutgrown({ tourSeen, tourVersion = 1 }: Pick<Settings, 'tourSeen' | 'tourVersion'>): boolean {
  return tourSeen === true && tourVersion < TOUR_VERSION
}
