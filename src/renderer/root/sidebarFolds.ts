// What is folded in the sidebar. It is stored on this computer; anything unreadable counts as nothing stored.
import { useCallback, useMemo } from 'react'
import { asList, asRecord, parseJson } from '../../shared/values'
import { readLocal, useLocalText, writeLocal } from '../design/localStorage'

const COLLAPSED_KEY = 'sidebar.collapsed'
const STARTS_OPEN = ['printed', 'entries']

function useStoredJson(key: string): unknown {
  const text = useLocalText(key)
  return useMemo(() => parseJson(text ?? ''), [text])
}

function changeStored(key: string, change: (old: unknown) => unknown): void {
  writeLocal(key, JSON.stringify(change(parseJson(readLocal(key) ?? ''))))
}

export function setSectionsOpen(ids: string[], open: boolean): void {
  changeStored(COLLAPSED_KEY, (old) => ({ ...asRecord(old), ...Object.fromEntries(ids.map((id) => [id, !open])) }))
}

/** The sections, which fold alike in every book. */
export function useSectionsOpen(): (id: string) => boolean {
  const collapsed = asRecord(useStoredJson(COLLAPSED_KEY))
  return (id) => (typeof collapsed[id] === 'boolean' ? !collapsed[id] : STARTS_OPEN.includes(id))
}

/** The files of the book's parts that are folded shut. */
export function useFoldedParts(folder: string) {
  const key = `sidebar.folded:${folder}`
  const stored = useStoredJson(key)
  const folded = useMemo(() => asList(stored), [stored])
  const toggle = useCallback(
    (file: string) =>
      changeStored(key, (old) =>
        asList(old).includes(file) ? asList(old).filter((part) => part !== file) : [...asList(old), file],
      ),
    [key],
  )
  return [folded, toggle] as const
}
