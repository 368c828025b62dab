// What the screens of the house's area share: the action that is running, their readings, and opening a copy.

import { createContext, useContext, useEffect, useEffectEvent, useRef, useState } from 'react'
import { fileNameOf } from '../../shared/book/folders'
import type { SetAsideNote } from '../../shared/channels/house'
import { errorText } from '../../shared/errors'
import { STAGE_LABELS } from '../../shared/exchange/dashboard'
import type { HouseListEntry } from '../../shared/house/access'
import type { BookRole, HousePart } from '../../shared/house/vocabulary'
import { partsSaid, roleListText } from '../../shared/house/wording'
import { keyOf } from '../../shared/values'
import type { Root } from '../root/store'
import { useCheckNow, useGetRoot } from '../root/useRoot'
import { flashFor, openHouseBook, reloadHouseAccess } from './state'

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

function setAsideSaid({ folder, parts }: SetAsideNote): string {
  return `Your earlier copy on this computer still had the ${partsSaid(parts)} checked out, and that checkout has ended, so the copy was kept aside, untouched, in case it held unsaved work: “${fileNameOf(folder.replaceAll('\\', '/'))}”. Show My House Copies, in the House Library, opens its folder.`
}

/** Leaves the area for the copy that has just been opened. Its bar gets `notice`, and word of a copy set aside. */
export async function showCopy(root: Root, bookId: string, notice = ''): Promise<void> {
  root.leaveArea()
  void reloadHouseAccess(root)
  await tellSetAside(root, bookId, notice)
}

export async function tellSetAside(root: Root, bookId: string, notice = ''): Promise<void> {
  const aside = await root.api.houseSetAside(bookId).catch(() => null)
  flashFor(root, bookId, `${notice} ${aside ? setAsideSaid(aside) : ''}`)
}

export async function startEditing(root: Root, bookId: string, part: HousePart): Promise<void> {
  await openHouseBook(root, () => root.api.houseCheckOut(bookId, part))
  await showCopy(root, bookId)
}

/** Makes a review copy of the book's newest versions, and shows it. */
export async function suggestChanges(root: Root, bookId: string, role: BookRole, houseName: string): Promise<void> {
  await openHouseBook(root, () => root.api.houseSuggestCopy(bookId, role))
  await showCopy(root, bookId)
  root.showGoodNews(
    `A copy to suggest on, as ${roleListText([role])}: change words and add Notes, then Return to ${houseName}, at the top of the sidebar, sends them to the house as suggestions.`,
  )
}

const LOCAL_DATE = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' })
const US_DATE = new Intl.DateTimeFormat('en-US', { dateStyle: 'medium' })

export const localShortDate = (time: number | null) => (time ? LOCAL_DATE.format(time) : '')
export const usShortDate = (time: number | null) => (time ? US_DATE.format(time) : '')

export function stageSaid(stage: string): string {
  const known = keyOf(STAGE_LABELS, stage)
  return known ? STAGE_LABELS[known] : stage
}

export function optionsOf<Value extends string>(labels: Readonly<Record<Value, string>>, values?: readonly Value[]) {
  return (values ?? (Object.keys(labels) as Value[])).map((value) => ({ value, label: labels[value] }))
}
