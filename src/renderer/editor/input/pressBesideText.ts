import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { clamp } from '../../../shared/values'

function positionNearest(view: EditorView, { clientX, clientY }: MouseEvent): number | undefined {
  const { left, right, top, bottom } = view.dom.getBoundingClientRect()
  return view.posAtCoords({ left: clamp(clientX, left + 1, right - 1), top: clamp(clientY, top + 1, bottom - 1) })?.pos
}

function selectTo(view: EditorView, event: MouseEvent, extend: boolean): void {
  const position = positionNearest(view, event)
  if (position === undefined) return
  const { doc, selection, tr } = view.state
  const $head = doc.resolve(position)
  view.dispatch(tr.setSelection(TextSelection.between(extend ? selection.$anchor : $head, $head)))
}

/** A classic page may end in a picture, a table or a note, and then has no line for a press below it to land in. */
function addLastLine({ state, dispatch }: EditorView): void {
  const { doc, schema, tr } = state
  if (['paragraph', 'heading'].includes(doc.lastChild?.type.name ?? '')) return
  dispatch(tr.insert(doc.content.size, schema.node('paragraph')))
}

/**
 * A press beside the text would blur the editor, and the next keys would be lost. A press or drag in the sheet's
 * margins counts as the nearest line; on the desk around it the caret stays where it is.
 */
export function pressBesideText(view: EditorView, event: MouseEvent): void {
  const target = event.target as Element
  if (!view.editable || view.dom.contains(target)) return
  event.preventDefault()
  view.focus()
  if (event.button !== 0 || !target.closest('.paper')) return
  if (event.clientY > view.dom.getBoundingClientRect().bottom) addLastLine(view)
  selectTo(view, event, event.shiftKey)
  const drag = new AbortController()
  const onMove = (moved: MouseEvent) => (moved.buttons === 1 ? selectTo(view, moved, true) : drag.abort())
  addEventListener('mousemove', onMove, { signal: drag.signal })
  addEventListener('mouseup', () => drag.abort(), { signal: drag.signal })
}
