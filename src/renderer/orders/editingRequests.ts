// The account's editing requests and the services on offer, and the ways to ask for one.
import { publisherOwnerView } from '../../shared/account/views'
import { type EditingRequest, OPEN_EDITING_STATUSES } from '../../shared/orders/editingRequests'
import { BUILD } from '../../shared/shell/build'
import { oneOf } from '../../shared/values'
import { keysWaitFor } from '../design/keysWait'
import { perAccount } from '../root/areaState'
import { keepLoaded, loadedState } from '../root/keepLoaded'
import type { NavRow } from '../root/navigation'
import { openShelfBook } from '../root/shelf'
import { latest, type Root, type RootStore } from '../root/store'
import { viewOf } from '../root/view'

export const editingRequestsOf = loadedState(({ api }) => api.reviewRequests(), perAccount)
const servicesOf = loadedState(({ api }) => api.reviewServices(), perAccount)

/** In a build without the setting, only the maker's own account sees them, to try them out. */
export function editingRequestsOn(root: Root): boolean {
  return BUILD.env.MRVA_EDITING_REQUESTS === '1' || publisherOwnerView(root.account, viewOf(root))
}

const wanted = (root: Root) => root.account.signedIn && editingRequestsOn(root)

export function startEditingRequests(store: RootStore) {
  const schedule = { when: wanted, onFocusAfterMs: 0 }
  return [keepLoaded(store, editingRequestsOf, schedule), keepLoaded(store, servicesOf, schedule)]
}

export function editingOffered(root: Root): boolean {
  const { value, problem } = servicesOf(root)
  return wanted(root) && !problem && !!value?.length
}

export function editingRequests(root: Root): EditingRequest[] {
  return (wanted(root) && editingRequestsOf(root).value) || []
}

/** The Dashboard's row, when there is something to ask for or to follow. */
export function editingRequestsRow(root: Root): NavRow[] {
  const all = editingRequests(root)
  if (!editingOffered(root) && all.length === 0) return []
  const count = all.filter(({ status }) => oneOf(OPEN_EDITING_STATUSES, status)).length
  const mark = count === 1 ? 'one editing request open' : `${count} editing requests open`
  return [{ id: 'my-requests', label: 'Editing Requests', count, mark: count > 0 ? mark : undefined }]
}

/** For the open book, or for the shelf's book in `folder`, which is opened first. */
export async function openRequestEditing(root: Root, folder = root.project?.folder): Promise<void> {
  if (folder) await openShelfBook(root, folder)
  // The word count is read from disk.
  await keysWaitFor(latest(root).beforeLeave)
  root.openDialog('submit-review')
}
