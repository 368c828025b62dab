// What the screens of the house's area share: the house, the action that is running, and how they read the server.

import { createContext, useContext, useEffect, useEffectEvent, useRef, useState } from 'react'
import { errorText } from '../../shared/errors'
import type { HouseListEntry } from '../../shared/house/access'
import type { Root } from '../root/store'
import { useCheckNow, useGetRoot } from '../root/useRoot'

/** Runs one action at a time, and shows its failure as the window's notice. The key names it in `busy`. */
export type Run = (key: string, work: (root: Root) => Promise<unknown>) => void

interface Area {
  house: HouseListEntry
  /** The key of the action that is running. Meanwhile a `fieldset` disables the controls. */
  busy: string | undefined
  run: Run
}

export const AreaContext = createContext<Area | null>(null)

export function useArea(): Area {
  const area = useContext(AreaContext)
  if (!area) throw new Error('This screen belongs inside HouseArea.')
  return area
}

/** Reads on mounting and with Check Now. A failure becomes the window's notice and leaves the last answer standing. */
export function useReading<Value>(read: (root: Root, last?: Value) => Promise<Value>) {
  const root = useGetRoot()
  const [value, setValue] = useState<Value>()
  const [failed, setFailed] = useState(false)
  const reading = useRef<{ mounted: boolean; started: number; shown: number; last?: Value }>({
    mounted: false,
    started: 0,
    shown: 0,
  }).current

  // Made once, so that memoised rows can take it. `read` must depend only on what the screen is keyed by.
  const [reload] = useState(() => async () => {
    if (!reading.mounted) return
    const request = ++reading.started
    try {
      const answer = await read(root(), reading.last)
      if (request < reading.shown) return
      Object.assign(reading, { shown: request, last: answer })
      setValue(answer)
    } catch (failure) {
      if (!reading.mounted) return
      setFailed(true)
      root().showNotice(errorText(failure))
    }
  })

  const start = useEffectEvent(reload)
  useEffect(() => {
    reading.mounted = true
    void start()
    return () => {
      reading.mounted = false
    }
  }, [reading])
  useCheckNow(reload)

  return { value, failed, reload }
}
