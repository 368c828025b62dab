// The checks that a stored value and a page's choice have in common. Undefined means that the value failed.

import { asText, clamp, isNumber, isRecord, isWhole } from '../values'

const MAX_FONTS_SHOWN = 500

/**
 * Numbers out of range are moved to the nearest limit, so 100 becomes 160; a text such as "300"
 * fails.
 */
export function cleanPaneWidth(value: unknown): number | undefined {
  return isNumber(value) ? clamp(Math.round(value), 160, 900) : undefined
}

export function cleanMonth(value: unknown): string | undefined {
  // Both ends are anchored, so "2025-3" fails.
  return /^\d{4}-\d\d$/.exec(asText(value))?.[0]
}

export function cleanAiPerHour(value: unknown): number | undefined {
  return isWhole(value, 0, 10_000) ? value : undefined
}

export function cleanTourVersion({ tourSeen, tourVersion }: Record<string, unknown>): number | undefined {
  // Version 1 is not kept: `tourOutgrown` assumes it when none is stored.
  return tourSeen === true && isWhole(tourVersion, 2, 99) ? tourVersion : undefined
}

export function cleanFontsShown(value: unknown): Record<string, boolean> | undefined {
  if (!isRecord(value)) return undefined
  const choices = Object.entries(value).filter(
    (entry): entry is [string, boolean] => entry[0].length <= 80 && typeof entry[1] === 'boolean',
  )
  // Cut after filtering, so bad entries take no places.
  return Object.fromEntries(choices.slice(0, MAX_FONTS_SHOWN))
}
