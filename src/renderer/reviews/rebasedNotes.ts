// How the changes of a page read among the words that the author has written there, noted as soon as it is saved.

import type { EditorState } from '@tiptap/pm/state'
import { liveIds } from '../editor/review/liveSuggestions'
import { latest, type Root } from '../root/store'
import { reviewsOf } from './state'

/** She may close the book at once, or turn to the next page, which has notes of its own. Await `flush` before you read them. */
export function rebasedNotes(root: Root, file = '') {
  const { unsavedWork, project, pageSession } = root
  const save = async (state: EditorState) => {
    const { rebasedEdits } = await import('../editor/review/rebasedEdits')
    const rebased = rebasedEdits(state)
    // An undo may just have taken back the words among which some had their places.
    const live = pageSession.openFile === file ? liveIds(latest(root).editor.state) : undefined
    for (const id of liveIds(state)) if (live?.has(id) === false) rebased.delete(id)
    await reviewsOf(latest(root)).noteRebased(rebased)
  }
  return unsavedWork.autosave(`rebased edits ${file}`, project?.folder ?? '', { delay: 0, save })
}
