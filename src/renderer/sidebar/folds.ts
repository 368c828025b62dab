// What is folded in the sidebar. It is stored on this computer; anything unreadable counts as nothing stored.
import { useCallback, useMemo, useState } from 'react'
import { asList, asRecord, parseJson } from '../../shared/values'
import { readLocal, writeLocal } from '../design/localStorage'

const STARTS_OPEN = ['printed', 'entries']

function useStoredJson(key: string) {
  const [value, setValue] = useState(() => parseJson(readLocal(key) ?? ''))
  const store = useCallback(
    (change: (old: unknown) => unknown) => {
      const changed = change(parseJson(readLocal(key) ?? ''))
      writeLocal(key, JSON.stringify(changed))
      setValue(changed)
    },
    [key],
  )
  return [value, store] as const
}

/** The sections, which fold alike in every book. */
export function useSidebarCollapsed() {
  const [stored, store] = useStoredJson('sidebar.collapsed')
  const collapsed = asRecord(stored)
  return {
    isOpen: (id: string) => (typeof collapsed[id] === 'boolean' ? !collapsed[id] : STARTS_OPEN.includes(id)),
    setOpen: (ids: string[], open: boolean) =>
      store((old) => ({ ...asRecord(old), ...Object.fromEntries(ids.map((id) => [id, !open])) })),
  }
}

/** The files of the book's parts that are folded shut. The caller is mounted afresh for each book. */
export function useFoldedParts(folder: string) {
  const [stored, store] = useStoredJson(`sidebar.folded:${folder}`)
  const folded = useMemo(() => asList(stored), [stored])
  const toggle = useCallback(
    (file: string) =>
      store((old) =>
        asList(old).includes(file) ? asList(old).filter((part) => part !== file) : [...asList(old), file],
      ),
    [store],
  )
  return [folded, toggle] as const
}
