// The pictures of the open page, as the panel reads and changes them.
import type { Editor, EditorEvents } from '@tiptap/core'
import type { Attrs, Node } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, type Transaction } from '@tiptap/pm/state'
import { formatIllustration, type Illustration, parseIllustration } from '../../shared/book/text/illustrations'
import { refuse } from '../../shared/errors'
import { isPictureLine } from '../editor/model/nodeQueries'
import type { PageSession } from '../editor/session/pageSession'
import { PICTURE_NODES, pictureSelection } from './state'

const MOST_LISTED = 60

export interface PictureSource {
  /** As the page has it. */
  path: string
  home: 'page' | 'illustrations'
}

export interface SelectedPicture extends PictureSource {
  position: number
  attrs: Attrs
  /** Of the paragraph that holds it. */
  alignment: string
}

function sourceOf({ type, attrs }: Node): PictureSource {
  return type.name === 'illustration'
    ? { path: parseIllustration(attrs.raw).file, home: 'illustrations' }
    : { path: attrs.src ?? '', home: 'page' }
}

export function selectedPicture(state: EditorState): SelectedPicture | null {
  const selection = pictureSelection(state)
  if (!selection) return null
  const { node, from, $from } = selection
  const alignment = $from.parent.attrs.textAlign ?? (isPictureLine($from.parent) ? 'center' : 'left')
  return { ...sourceOf(node), position: from, attrs: node.attrs, alignment }
}

export function picturesIn(doc: Node): (PictureSource & { position: number })[] {
  const pictures: ReturnType<typeof picturesIn> = []
  doc.descendants((node, position) => {
    if (PICTURE_NODES.includes(node.type.name)) pictures.push({ ...sourceOf(node), position })
    return pictures.length < MOST_LISTED
  })
  return pictures
}

/** Leaves a selected picture selected. */
function pictureChanged(state: EditorState, position: number, change: Attrs): Transaction | undefined {
  const picture = state.doc.nodeAt(position)
  if (!picture) return undefined
  // With `setNodeAttribute`, each letter of a caption and each step of a slider would be an undo step of its own.
  const tr = state.tr.setNodeMarkup(position, null, { ...picture.attrs, ...change })
  if (pictureSelection(state)?.from === position) tr.setSelection(NodeSelection.create(tr.doc, position))
  return tr
}

/** Leaves the focus where it is. */
export function changePicture({ state, view, isEditable }: Editor, position: number, change: Attrs): void {
  const tr = isEditable && pictureChanged(state, position, change)
  if (tr) view.dispatch(tr)
}

/** Sets a picture on a page of its own, where its size has no say, or takes it off again. */
export function changeOwnPage(editor: Editor, { position, attrs: { size } }: SelectedPicture, alone: boolean): void {
  changePicture(editor, position, { alone, size: alone && size === 'page' ? null : size })
}

export function illustrationWith(raw: string, change: Partial<Illustration>): { raw: string } {
  return { raw: formatIllustration({ ...parseIllustration(raw), ...change }) }
}

/**
 * Gives the picture at `start` the file that `getPath` comes back with. That takes seconds, in which the author may
 * type, select another picture or turn the page, so the picture is followed through every change.
 */
export async function replacePictureFile(
  session: Pick<PageSession, 'state' | 'changingThisPage'>,
  start: number,
  getPath: () => Promise<string | null>,
) {
  const { editor } = session.state
  const changePage = session.changingThisPage()
  let { doc } = editor.state
  let position: number | null = start

  function follow({ transaction, appendedTransactions }: EditorEvents['transaction']): void {
    for (const change of [transaction, ...appendedTransactions]) {
      // The editor shows other pages too.
      if (position === null || change.before !== doc) return
      const from: number = change.mapping.map(position, 1)
      position = change.mapping.map(position + 1, -1) === from + 1 ? from : null
      doc = change.doc
    }
  }

  const before = doc.nodeAt(start)
  let path: string | null = null

  function withNewFile(page: EditorState): Transaction | undefined {
    const picture = page.doc === doc && position !== null ? doc.nodeAt(position) : null
    if (!path || position === null || !before || picture?.type !== before.type) return undefined
    if (sourceOf(picture).path !== sourceOf(before).path) return undefined
    // A link definition would go on naming the old file.
    const file = picture.isInline ? { src: path, reference: null } : illustrationWith(picture.attrs.raw, { file: path })
    return pictureChanged(page, position, file)
  }

  editor.on('transaction', follow)
  try {
    path = await getPath()
    if (path && !(await changePage(withNewFile)))
      refuse(`That picture is no longer on its page, so nothing was changed. The new one is in the book as “${path}”.`)
  } finally {
    editor.off('transaction', follow)
  }
}
