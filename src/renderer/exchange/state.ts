// What the server knows of this account's shared books, and where the open book stands among them.

import { type ExchangeBook, reviewsBack } from '../../shared/exchange/dashboard'
import { changedSinceSentOf } from '../reviews/changedSinceSent'
import { perAccount } from '../root/areaState'
import { follow } from '../root/follow'
import { houseAccessOf } from '../root/houseAccess'
import { keepLoaded, loadedState } from '../root/keepLoaded'
import { isNavArea } from '../root/navAreas'
import { latest, type Root, type RootStore } from '../root/store'

const RELOAD_EVERY_MS = 300_000
const RELOAD_ON_FOCUS_MS = 60_000

export const exchangeDashboardOf = loadedState(({ api }) => api.exchangeDashboard(), perAccount)

/** After anything that the server's lists show has changed. Never rejects. */
export async function reloadExchange(root: Root): Promise<void> {
  const now = latest(root)
  if (now.account.signedIn) await exchangeDashboardOf(now).reload()
}

/** The book has a new version number, and no page has changed since. */
export async function afterSending(root: Root): Promise<void> {
  await root.bookSession.refresh().catch(() => {})
  await changedSinceSentOf(latest(root)).reload()
}

export function keepServerLoaded(store: RootStore) {
  return [
    keepLoaded(store, exchangeDashboardOf, {
      // A book that is taken back from a house joins the account's own.
      when: (root) => root.account.signedIn && [houseAccessOf(root).handedBack.filter(({ here }) => here).length],
      everyMs: () => RELOAD_EVERY_MS,
      onFocusAfterMs: RELOAD_ON_FOCUS_MS,
    }),
    follow(
      store,
      ({ area }) => isNavArea(area) && area !== 'journals' && area,
      (area) => area && reloadExchange(store.getState()),
    ),
  ]
}

/** The open book on the server: the author's own, or the one that the open copy was sent from. */
export function sharedBookOf(root: Root): ExchangeBook | undefined {
  const { project } = root
  const book = exchangeDashboardOf(root).value?.books.find(({ id }) => id === project?.bookId)
  return book?.mine === !project?.handoff ? book : undefined
}

/** The first review of the author's open book that they have not opened. */
export function newReviewOf(root: Root) {
  const book = sharedBookOf(root)
  return book && reviewsBack(book)[0]
}

/** The newest version that can still be opened, when it is newer than the open copy. */
export function newVersionOf(root: Root) {
  const copy = root.project?.handoff
  const versions = sharedBookOf(root)?.versions
  return copy && versions?.find(({ version, withdrawn, fileKept }) => version > copy.version && fileKept && !withdrawn)
}
