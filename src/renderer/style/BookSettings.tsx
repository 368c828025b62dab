// What every tab of Book Settings reads and calls, whether it stands in the Settings window or in the right pane.
import { createContext, type ReactNode, useContext, useEffect, useMemo } from 'react'
import type { RoleId } from '../../shared/bookStyle/roles'
import { FoldContext } from '../design/SettingsRow'
import { useGetRoot, useRoot } from '../root/useRoot'
import { editionOf } from '../root/view'
import { savedStylesOf } from './savedStyles'
import { type Draft, operationsOn, standingOf, type WorkingCopy } from './workingCopy'
import './style.css'

interface Host {
  /** What `copy` holds in this render. */
  draft: Draft
  copy: WorkingCopy
  asPane: boolean
  /** The kind of paragraph that the Styles tab shows. */
  role: RoleId
  setRole(role: RoleId): void
}

function useEditing({ draft, copy, ...host }: Host) {
  const root = useGetRoot()
  const edition = useRoot(editionOf)
  const saved = useRoot(savedStylesOf)
  const standing = useMemo(() => standingOf(draft, edition, saved), [draft, edition, saved])
  const { load, problem } = saved
  useEffect(() => void load(), [load])
  return { ...host, ...draft, ...standing, ...operationsOn(copy, root), edition, problem }
}

const EditingContext = createContext<ReturnType<typeof useEditing> | null>(null)

export function BookSettings({ children, ...host }: Host & { children: ReactNode }) {
  return (
    <EditingContext value={useEditing(host)}>
      <FoldContext value={host.asPane}>{children}</FoldContext>
    </EditingContext>
  )
}

export function useBookSettings() {
  const editing = useContext(EditingContext)
  if (!editing) throw new Error('A settings tab needs <BookSettings> around it.')
  return editing
}
