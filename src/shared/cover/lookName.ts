// The names of the author's own cover templates, and of the series that they are for.

import { asText, squeeze } from '../values'

export const MAX_LOOK_NAME = 300

/** A look's or a series' name as it is stored. */
export function lookName(name: unknown): string {
  return squeeze(asText(name)).slice(0, MAX_LOOK_NAME)
}

/** Names that differ only in case or spacing have one key. */
export function seriesLookKey(name: unknown): string {
  return lookName(asText(name).toLowerCase())
}
