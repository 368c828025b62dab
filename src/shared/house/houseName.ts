import { asText, squeeze } from '../values'

/** The house that is meant when none is named. */
export const HOUSE_NAME = 'Pellow Press'

export function cleanHouseName(name: unknown): string {
  return squeeze(asText(name).replace(/[\p{Cc}\p{Cf}]/gu, ' ')).slice(0, 80)
}

export function houseSaid(name: unknown): string {
  return cleanHouseName(name) || HOUSE_NAME
}

export function managedBadge(name: unknown): string {
  return `Managed by ${houseSaid(name)}`
}
