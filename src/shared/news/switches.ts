import { asList, isRecord } from '../values'

/** Features that the maker turns on for everyone. */
export interface AppSwitches {
  pictureBooks: boolean
}

export const SWITCHES_OFF: AppSwitches = { pictureBooks: false }

/** Those of a list such as "picture_books, other" are on, named by the backend's key or as they are here. */
export function switchesNamed(list: string): AppSwitches {
  const names = list.split(/[\s,]+/)
  return { pictureBooks: names.includes('picture_books') || names.includes('pictureBooks') }
}

export function cleanSwitches(rows: unknown): AppSwitches {
  const isOn = (key: string) => asList(rows).some((row) => isRecord(row) && row.key === key && row.on === true)
  return { pictureBooks: isOn('picture_books') }
}
