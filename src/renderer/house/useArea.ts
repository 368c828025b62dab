// What the screens of the house's area share: the house, and the action that is running.

import { createContext, useContext } from 'react'
import type { HouseListEntry } from '../../shared/house/access'
import type { Root } from '../root/store'

/** Runs one action at a time, and shows its failure as the window's notice. The key names it in `busy`. */
export type Run = (key: string, work: (root: Root) => Promise<unknown>) => void

/**
 * Starts the key of an action that sends a field when it is left. It disables no control, which would swallow the
 * click that left the field: that click's action waits for it.
 */
export const FIELD_KEY = 'field-'

interface Area {
  house: HouseListEntry
  /** The key of the action that is running. */
  busy: string | undefined
  /** The controls are disabled. */
  locked: boolean
  run: Run
}

export const AreaContext = createContext<Area | null>(null)

export function useArea(): Area {
  const area = useContext(AreaContext)
  if (!area) throw new Error('This screen belongs inside HouseArea.')
  return area
}
