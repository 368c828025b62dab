import { asText, squeeze } from '../values'
import type { HouseMembership } from './records'

/** The house that is meant when none is named. */
export const HOUSE_NAME = 'Pellow Press'

/** Without the invisible characters that could turn the text around it. */
export function cleanShownName(name: unknown, most: number): string {
  return squeeze(asText(name).replace(/[\p{Cc}\p{Cf}]/gu, ' ')).slice(0, most)
}

export function cleanHouseName(name: unknown): string {
  return cleanShownName(name, 80)
}

export function houseSaid(name: unknown): string {
  return cleanHouseName(name) || HOUSE_NAME
}

export function managedBadge(name: unknown): string {
  return `Managed by ${houseSaid(name)}`
}

/** The badge of a book that is, or was, a house's. */
export function houseBadge(name: unknown, handedBack: boolean): string {
  return handedBack ? `Handed back by ${houseSaid(name)}` : managedBadge(name)
}

export function houseManagedSays(name: unknown): string {
  return `This book is managed by ${houseSaid(name)}, so Print, Proof Book, the Kindle preview, Publish and cover exports are switched off in your copy: printing and publishing it are the house’s to do.`
}

export function handedBackClosedSays(name: unknown): string {
  return `This book was handed back to its author, so ${houseSaid(name)}’s copy is closed. Nothing more is returned from this copy.`
}

export function handedBackNoOutputSays(name: unknown): string {
  return `${houseSaid(name)} has handed this book back, so this copy is closed. Print and publish the book that was handed back, not this copy of it.`
}

export function managedElsewhereSays(name: string): string {
  return `${name}’s books are managed in Folvane Typhane: putting a book in the House Library, assigning people, and sending to an author are done there. Your own work on a book is here.`
}

export type HouseRef = Pick<HouseMembership, 'id' | 'name' | 'owner'>

/** The folders, below the data folder, that hold the copies of a house's books. */
export function houseFolderName(house?: HouseRef | null): string[] {
  if (!house?.id || house.owner) return ['House']
  const name = squeeze(cleanHouseName(house.name).replace(/[\\/:*?"<>|.]/g, ' ')) || 'House'
  return ['Houses', `${name} (${house.id.slice(0, 8)})`]
}
