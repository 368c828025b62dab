import { notReturnedSays } from '../../shared/exchange/reviewCopy'
import { isReadOnly } from '../../shared/house/houseCopy'
import { isAuthorsHouseCopy } from '../../shared/house/houseHandoff'
import { notHeld } from '../../shared/house/refusals'
import type { HousePart } from '../../shared/house/vocabulary'
import { Bar } from '../design/messages'
import { Problem } from '../design/Problem'
import { copyClosed } from './houseAccess'
import type { Root } from './store'
import { useRoot } from './useRoot'

function partSays(root: Root, part: HousePart): string | undefined {
  const { project } = root
  if (isReadOnly(project, part)) return notHeld(part)
  if (project?.handoff && isAuthorsHouseCopy(project) && !copyClosed(root))
    return notReturnedSays(project.handoff, part)
  return undefined
}

/** Over a screen that edits one part of a book, while changes to it are refused or reach nobody. */
export function ReadOnlyBar({ part }: { part: HousePart }) {
  const says = useRoot((root) => partSays(root, part))
  return says && <Bar icon="lock" says={says} />
}

/** The same, in a pane or a dialog. */
export function ReadOnlyNote({ part }: { part: HousePart }) {
  const says = useRoot((root) => partSays(root, part))
  return says && <Problem tone="warning" says={says} />
}
