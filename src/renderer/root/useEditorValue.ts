import type { Node } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { useCallback, useSyncExternalStore } from 'react'
import { useRoot } from './useRoot'

/** A plain value of the editor's state, or its document. `select` runs at every key, so it must be cheap. */
export function useEditorValue<T extends string | number | boolean | Node>(select: (state: EditorState) => T): T {
  // Loading a page replaces the state without a transaction.
  const { editor } = useRoot(({ editor, loadedToken, unreadable }) => ({ editor, loadedToken, unreadable }))
  const subscribe = useCallback(
    (onChange: () => void) => {
      editor.on('transaction', onChange)
      return () => void editor.off('transaction', onChange)
    },
    [editor],
  )
  return useSyncExternalStore(subscribe, () => select(editor.state))
}
