import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'

/**
 * On a page that has become empty, Tiptap takes off what is left of lists and quotations. When it does so after a redo,
 * the later steps no longer fit the page: the next redo throws, and the words that it would bring back are lost.
 */
export const exactRedo = Extension.create({
  name: 'exactRedo',
  dispatchTransaction({ transaction, next }) {
    if (isHistoryTransaction(transaction)) transaction.setMeta('preventClearDocument', true)
    next(transaction)
  },
})
