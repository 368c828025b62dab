import { asList, isNumber, isRecord } from '../values'

export const MAX_SHELF = 200
const MAX_PATH = 1000
const MAX_OPENED = 1000

function isShelfFolder(value: unknown): value is string {
  return typeof value === 'string' && value.length < MAX_PATH && /^([a-z]:)?[\\/]/i.test(value)
}

/** The folders of the books on the shelf, in its order. */
export function cleanShelf(value: unknown): string[] {
  return [...new Set(asList(value).filter(isShelfFolder))].slice(0, MAX_SHELF)
}

/** When each folder was last opened. */
export function cleanOpened(value: unknown): Record<string, number> | undefined {
  if (!isRecord(value)) return undefined
  const times = Object.entries(value)
    .slice(0, MAX_OPENED)
    .filter((entry): entry is [string, number] => entry[0].length <= MAX_PATH && isNumber(entry[1]))
  return Object.fromEntries(times)
}
