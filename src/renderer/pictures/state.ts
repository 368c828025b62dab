// Inserting a picture, and what brings the picture panel to the front.
import { type EditorState, NodeSelection } from '@tiptap/pm/state'
import { keysWaitFor } from '../design/keysWait'
import { pictureInserted } from '../editor/commands/blocks'
import { areaState, perBook } from '../root/areaState'
import { pageShown } from '../root/book'
import { followEditor, listen } from '../root/follow'
import { latest, type Root, type RootStore } from '../root/store'
import { spreadShown } from '../spread/state'

interface PicturesState {
  /** The time of a double click on a picture that the panel has not answered yet, or 0. */
  pictureEditAsked: number
  /** An edited picture is being saved. The panel may close and open again meanwhile. */
  saving: boolean
  set(change: Partial<PicturesState>): void
}

export const picturesOf = areaState<PicturesState>(({ set }) => ({ pictureEditAsked: 0, saving: false, set }), perBook)

/** Until the returned function is called. If the book closed, the edit would be lost unsaid. */
export function savingPicture(root: Root): () => void {
  const { unsavedWork, project } = root
  const { set } = picturesOf(root)
  const why = 'The edited picture is still being saved. Wait a moment, then try again.'
  const letGo = unsavedWork.hold('edited-picture', why, project?.folder)
  set({ saving: true })
  return () => {
    letGo()
    set({ saving: false })
  }
}

export const PICTURE_NODES = ['image', 'illustration']

export function pictureSelection({ selection }: EditorState): NodeSelection | undefined {
  return selection instanceof NodeSelection && PICTURE_NODES.includes(selection.node.type.name) ? selection : undefined
}

export async function insertPicture(root: Root): Promise<void> {
  const { api, project, editor, pageSession } = root
  if (!project || !editor.isEditable) return
  // In the text under the canvas it would neither show nor print.
  if (spreadShown(root)) return (await import('../spread/useSpreadDesign')).addPicture(() => latest(root))
  const classic = project.format === 'classic'
  const changePage = pageSession.changingThisPage()

  async function insert(): Promise<void> {
    const path = await api.forBook(project?.folder ?? '').importImage(classic ? 'illustrations' : 'images')
    if (!path) return
    if (pageShown(latest(root)) && !editor.isDestroyed) editor.view.focus()
    await changePage((page) => pictureInserted(page, path))
  }

  await keysWaitFor(insert)
}

export function startPictures(store: RootStore): (() => void)[] {
  const root = store.getState
  let pressedPicture = false

  function onSelection(): void {
    if (pageShown(root()) && pictureSelection(root().editor.state)) root().showRightPane('picture')
  }

  // The first click opens the pane, which moves the page. So the second may land anywhere, even on the pane's Delete.
  function onClicks(event: MouseEvent): void {
    const { editor, showRightPane } = root()
    const { type, detail, target, button } = event
    if (type === 'mousedown' && detail === 1)
      pressedPicture = button === 0 && target instanceof HTMLImageElement && editor.view.dom.contains(target)
    if (detail !== 2 || !pressedPicture || !editor.isEditable || !pictureSelection(editor.state)) return
    event.preventDefault()
    event.stopPropagation()
    if (type !== 'click') return
    showRightPane('picture')
    picturesOf(root()).set({ pictureEditAsked: Date.now() })
  }

  return [
    followEditor(store, (editor) => editor.on('selectionUpdate', onSelection)),
    listen('mousedown', onClicks, true),
    listen('click', onClicks, true),
  ]
}
