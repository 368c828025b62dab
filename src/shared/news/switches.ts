import { asList, isRecord } from '../values'

/** Features that the maker turns on for everyone. */
export interface AppSwitches {
  pictureBooks: boolean
}

export const SWITCHES_OFF: AppSwitches = { pictureBooks: false }

export function cleanSwitches(rows: unknown): AppSwitches {
  const isOn = (key: string) => asList(rows).some((row) => isRecord(row) && row.key === key && row.on === true)
  return { pictureBooks: isOn('picture_books') }
}
