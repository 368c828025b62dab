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

export function houseManagedSays(name: unknown): string {
  return `This book is managed by ${houseSaid(name)}, so Print, Proof Book, the Kindle preview, Publish and cover exports are switched off in your copy: printing and publishing it are the house’s to do.`
}
