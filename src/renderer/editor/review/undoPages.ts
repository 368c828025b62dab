// The pages to which undo and redo lead, with what stood on them. The history knows only text.

import { isHistoryTransaction, undoDepth } from '@tiptap/pm/history'
import type { EditorState, Transaction } from '@tiptap/pm/state'

export interface UndoPages<Page> {
  /** By the number of undo steps behind them. */
  all: readonly Page[]
  /** The one to which the last transaction has led, as it was left. Changes outside the history may have come since. */
  reached?: Page
}

/** `page` is the one before the transaction. `after` must have the history's new state. */
export function followHistory<Page>(
  { all }: UndoPages<Page>,
  page: Page,
  tr: Transaction,
  before: EditorState,
  after: EditorState,
): UndoPages<Page> {
  const [was, now] = [undoDepth(before), undoDepth(after)]
  if (now === was) return { all }
  const pages = [...all]
  pages[was] = page
  if (isHistoryTransaction(tr)) return { all: pages, reached: pages[now] }
  // At a new step, the history may forget its oldest ones.
  return { all: pages.slice(was + 1 - now, was + 1) }
}
