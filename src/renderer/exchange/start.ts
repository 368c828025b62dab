// What the window keeps loaded and drawn for the exchange.
import type { Editor } from '@tiptap/core'
import { isAuthorsHouseCopy } from '../../shared/house/houseHandoff'
import { Timer } from '../editor/session/timer'
import { reviewsOf } from '../reviews/state'
import { pageShown } from '../root/book'
import { follow, followEditor } from '../root/follow'
import { keepLoaded } from '../root/keepLoaded'
import type { Root, RootStore } from '../root/store'
import { authorChangesOf, copyViewOf, myChangesShown } from './reviewCopy'
import { keepServerLoaded } from './state'

/**
 * The wait between an edit and the new marks, so that pages are not compared at every keystroke.
 */
const MARKS_DELAY_MS = 350

export function startExchange(store: RootStore) {
  return [...keepServerLoaded(store), ...keepChangesDrawn(store)]
}

/**
 * Gives false when there is nothing to draw, otherwise the values whose change calls for new
 * marks. A value that affects the marks but is missing from this list would leave old marks on the
 * page.
 */
function marksTriggers(root: Root) {
  const { project, loadedToken, current } = root
  const shown = [myChangesShown(root), copyViewOf(root).authorChangesShown, authorChangesOf(root).value]
  // Decisions on suggestions alter the comparison only in an author's house copy; elsewhere this
  // stays false and causes no drawing.
  const decided = isAuthorsHouseCopy(project) && reviewsOf(root).changes
  return !!project?.handoff && pageShown(root) && [loadedToken, current, project.handoff.id, decided, ...shown]
}

function keepChangesDrawn(store: RootStore) {
  // A getter, not a snapshot: `draw` reads the state again once the import has finished, when
  // another page may be open.
  const root = store.getState
  // Best effort: without its marks the page can still be edited and returned.
  const draw = () =>
    marksTriggers(root()) && import('./sinceArrival').then(({ drawChanges }) => drawChanges(root())).catch(() => {})
  const timer = new Timer(window, draw)

  function drawAfterTyping(editor: Editor): void {
    editor.on('update', () => root().project?.handoff && timer.start(MARKS_DELAY_MS))
  }

  // The last entry stops the timer, so that a waiting draw does not run after the rest has ended.
  return [
    keepLoaded(store, authorChangesOf, { when: ({ project }) => project?.handoff?.since }),
    follow(store, marksTriggers, draw),
    followEditor(store, drawAfterTyping),
    () => timer.stop(),
  ]
}
