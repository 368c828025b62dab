import { isReadOnly } from '../../shared/house/houseCopy'
import { notHeld } from '../../shared/house/refusals'
import type { HousePart } from '../../shared/house/vocabulary'
import { Bar } from '../design/messages'
import { Problem } from '../design/Problem'
import { useRoot } from './useRoot'

/** Over a screen that edits one part of a book, while the open house copy does not hold that part. */
export function ReadOnlyBar({ part }: { part: HousePart }) {
  return useRoot(({ project }) => isReadOnly(project, part)) && <Bar icon="lock" says={notHeld(part)} />
}

/** The same, in a pane or a dialog. */
export function ReadOnlyNote({ part }: { part: HousePart }) {
  return useRoot(({ project }) => isReadOnly(project, part)) && <Problem tone="warning" says={notHeld(part)} />
}
