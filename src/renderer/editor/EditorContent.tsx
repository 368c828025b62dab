import type { Editor } from '@tiptap/core'
import { useLayoutEffect, useRef } from 'react'

/**
 * Shows an editor, which outlives this component. The editing library's own component would first draw the whole page
 * again, for the sake of nodes that are drawn by React. There are none here.
 */
export function EditorContent({ editor }: { editor: Editor }) {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { view } = editor
    place.current?.append(view.dom)
    view.updateRoot()
    return () => view.dom.remove()
  }, [editor])
  return <div ref={place} />
}
