// What the author decides on the open page, or takes back there by undo, and what follows from it: her other pages are made to
// fit, and changes that had no mark may have one now.

import type { Editor } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import type { Root } from '../root/store'
import { changesById, idsOf, withTied } from './change'
import { marksNotDue, reviewsOf, undecidedWithoutMark } from './state'

export const placeSoon = (root: () => Root) =>
  void import('./openPage').then(({ placeWaiting }) => placeWaiting(root()))

export function takeDecisions(editor: Editor, root: () => Root): void {
  const reviews = () => reviewsOf(root())
  editor.on('suggestionOutcomes', (all, before) => {
    const { changes } = reviews()
    const { openFile } = root().pageSession
    // An undo brings back words that the author has taken to another page, and what she has rejected there.
    const outcomes = all.filter(({ id, outcome }) => {
      const change = changes.get(id)
      return outcome !== 'placed' || change?.status !== 'rejected' || change.file === openFile
    })
    const idsWith = (isBack: boolean) =>
      outcomes.flatMap(({ id, outcome }) => ((outcome === 'placed') === isBack ? id : []))
    const [back, ended] = [idsWith(true), idsWith(false)]
    reviews().followWords(back)

    const moving = changesById(changes, [...back, ...ended]).filter(({ edit }) => edit.decision)
    // What comes here is saved before it is cut elsewhere, and what goes has come there before this page is.
    const comes = moving.some(({ edit }) => edit.takenFrom)
    if (moving.length > 0 && !comes) followMoves(root, idsOf(moving), before)
    reviews().setStatuses(Object.fromEntries(outcomes.map(({ id, outcome }) => [id, outcome])))
    if (comes) followMoves(root, idsOf(moving), before)

    const unmarked = undecidedWithoutMark(root())
    // An undo has taken back the words among which they had their places.
    const asSent = unmarked.flatMap(({ edit: { id, find, replace } }) =>
      back.includes(id) ? [[id, { find, replace }] as const] : [],
    )
    void reviews().noteRebased(new Map(asSent))
    if (unmarked.length > 0 || marksNotDue(root()).length > 0) placeSoon(root)
    if (!reviews().decidingAll) void tellDoubled(root, ended)
  })
}

/** Saves, and other pages, wait until these are as the open one. */
function followMoves(root: () => Root, ids: readonly string[], before: EditorState): void {
  const { pageSession, unsavedWork, project } = root()
  const why = 'Paragraphs are still being moved between pages. Wait a moment, then try again.'
  const letGo = unsavedWork.hold('moves between pages', why, project?.folder)
  const follow = async () => (await import('./movesBetweenPages')).followDecisions(root(), ids, before)
  void pageSession
    .whileClosed(follow)
    .catch(() => {})
    .finally(letGo)
}

/** What stands on a new page already, and stays on its old one, too. */
async function tellDoubled(root: () => Root, ids: readonly string[]): Promise<void> {
  const { doubledIn } = await import('./wordsOnNewPages')
  const { changes } = reviewsOf(root())
  const doubled = await doubledIn(root(), withTied(changes, changesById(changes, ids)))
  if (doubled) root().showRefusal(doubled.says, doubled.about)
}
