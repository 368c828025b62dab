// Which tour runs, and when the app tour starts by itself.

import { TOUR_VERSION, tourOutgrown } from '../../shared/settings/settings'
import { exchangeDashboardOf } from '../exchange/state'
import { helpOf } from '../help/state'
import { houseQuestionShown } from '../house/inWindow'
import { houseLoaded } from '../house/state'
import { isBlocked } from '../root/account'
import { areaState } from '../root/areaState'
import { dialogOpen } from '../root/dialog'
import { follow } from '../root/follow'
import { NAV_AREAS } from '../root/navAreas'
import { latest, type Root, type RootStore } from '../root/store'
import { settingsTabsOf } from '../style/state'

/** How long an offered tour waits for the server, whose answers add areas and rows. */
const OFFER_WAIT_MS = 5000

interface TourState {
  /** `putBack` undoes what the tour's steps have changed in the window. */
  running: { tour: 'app' | 'settings'; putBack(): void } | null
  /** The sign-in screen's box, once it has been touched. */
  afterSignIn?: boolean
  signingIn: boolean
  set(change: Partial<TourState>): void
}

export const tourOf = areaState<TourState>(({ set }) => ({ running: null, signingIn: false, set }))

export const tourRuns = (root: Root) => tourOf(root).running !== null

/**
 * Both are needed: a tour that was seen but has since been outgrown is not up to date.
 */
const tourUpToDate = ({ settings }: Root) => !!settings.tourSeen && !tourOutgrown(settings)
const markSeen = (root: Root) => root.storeLayout({ tourSeen: true, tourVersion: TOUR_VERSION })

/**
 * Until the box is touched it follows the settings. A stored `false` is kept, since `??` falls
 * back only on a missing value.
 */
export const tourAfterSignIn = (root: Root) => tourOf(root).afterSignIn ?? !tourUpToDate(root)

/**
 * The area and the rows are read here, before the first step moves anything, and `putBack` keeps
 * them. The tour is marked as seen at its start, so ending it early does not bring it back.
 */
export function startAppTour(root: Root): Promise<void> {
  const { area, rowsByArea } = root
  function putBack(): void {
    if (area) void root.goToArea(area)
    else root.leaveArea()
    // Rows are restored for all areas, since the tour opens rows in each area it visits. An area
    // without a remembered row gets the empty string.
    for (const id of NAV_AREAS) root.setAreaRow(id, rowsByArea[id] ?? '')
    tourOf(root).set({ afterSignIn: false })
  }
  tourOf(root).set({ running: { tour: 'app', putBack } })
  root.closeDialog()
  helpOf(root).close()
  return markSeen(root)
}

/**
 * Only the window's tab is remembered, as the steps change nothing else, and the seen mark is left
 * alone.
 */
export function startSettingsTour(root: Root): void {
  const { window, show } = settingsTabsOf(root)
  tourOf(root).set({ running: { tour: 'settings', putBack: () => show({ window }) } })
}

export function endTour(root: Root): void {
  const { running, set } = tourOf(root)
  // Runs while the tour still counts as running; with no tour this does nothing.
  running?.putBack()
  set({ running: null })
}

/** Signs in, and then does what the sign-in screen's box says. */
export async function signInWithTour(root: Root, email: string, code: string): Promise<void> {
  // Read before signing in, because the settings loaded afterwards may change the box's default.
  const wanted = tourAfterSignIn(root)
  // Holds back the tour that starts by itself, so that only this function decides. The `finally`
  // lifts it even when signing in fails.
  tourOf(root).set({ signingIn: true })
  try {
    await root.signIn(email, code)
    // A failed load of either kind does not stop the sign-in; the newest state is read after both
    // have ended.
    await Promise.allSettled([root.loadSettings(), root.bookSession.opening])
    const now = latest(root)
    // A tour that was declined is marked as seen if outgrown, or it would be offered right after.
    if (wanted && !tourUpToDate(now)) await startAppTour(now)
    else if (tourOutgrown(now.settings)) await markSeen(now)
  } finally {
    tourOf(root).set({ signingIn: false })
  }
}

function tourOffered(root: Root): boolean {
  const free = !isBlocked(root) && !dialogOpen(root) && !helpOf(root).isOpen && !tourRuns(root)
  return free && tourOutgrown(root.settings) && !tourOf(root).signingIn && !houseQuestionShown(root)
}

/**
 * Signed out, there is nothing to wait for. Signed in, a problem counts as an answer as much as a
 * value does.
 */
function serverHasAnswered(root: Root): boolean {
  const { value, problem } = exchangeDashboardOf(root)
  return !root.account.signedIn || (!!(value || problem) && houseLoaded(root))
}

export function startTours(store: RootStore) {
  const root = store.getState
  let timer: number | undefined
  async function startOffered(): Promise<void> {
    await root().bookSession.opening
    // Asked again, as a dialog may have opened while the book was loading.
    if (tourOffered(root())) await startAppTour(root())
  }
  return [
    follow(
      store,
      ({ accountEpoch }) => accountEpoch,
      () => tourRuns(root()) && tourOf(root()).set({ running: null }),
    ),
    follow(
      store,
      (root) => (tourOffered(root) ? (serverHasAnswered(root) ? 0 : OFFER_WAIT_MS) : undefined),
      (wait) => {
        // The old timer goes first, so at most one is waiting, and an offer that lapses cancels
        // it.
        window.clearTimeout(timer)
        if (wait !== undefined) timer = window.setTimeout(startOffered, wait)
      },
    ),
    () => window.clearTimeout(timer),
  ]
}
