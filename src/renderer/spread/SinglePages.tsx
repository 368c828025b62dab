// Over a picture book's page that prints as single pages: the offer to make it a spread, and a thumbnail that swaps
// the two sides of its page break, of which the editor shows one at a time.

import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, Selection } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { useEffect } from 'react'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { screenUrl } from '../../shared/book/pictures/assetUrl'
import { trimOf } from '../../shared/cover/geometry'
import { otherSide } from '../../shared/spread/design'
import { Button } from '../design/Button'
import { Bar } from '../design/messages'
import { bookFieldValues } from '../editor/bookFieldValues'
import { blocksOf, paragraphTexts } from '../editor/pageSpread'
import { pagePictureUrl } from '../editor/pictureAddresses'
import { useEditorValue } from '../root/useEditorValue'
import { useGetRoot, useRoot } from '../root/useRoot'
import { zoomInForce } from '../root/zoom'
import { PLACE_LABELS } from './labels'
import { openPageInfo } from './state'
import { layOutAsSpread } from './useSpreadDesign'
import './spread.css'

/** The blocks before the first page break, and those after it. None without a break. */
function pageSides(doc: Node) {
  // With a break as the third of five blocks, the sides are blocks 1–2 and 4–5. The break is in
  // neither side, and any later break stays inside the second.
  const blocks = blocksOf(doc)
  const at = blocks.findIndex(({ block }) => block.type.name === 'pageBreak')
  return at < 0 ? [] : [blocks.slice(0, at), blocks.slice(at + 1)]
}

/**
 * Holds 0 for the side before the break and 1 for the side after it, which is also the index into
 * `pageSides`.
 */
const singlePageShownKey = new PluginKey<number>('singlePageShown')
/**
 * Falls back to 0 while the plugin isn't registered.
 */
const sideShown = (state: EditorState) => singlePageShownKey.getState(state) ?? 0

/**
 * Changes how blocks are drawn and never the document, so the other side's text stays in the page.
 */
const singlePageShownPlugin = new Plugin<number>({
  key: singlePageShownKey,
  state: {
    init: () => 0,
    // The side follows the caret too, or Find, Undo and a new page break would leave it typing into hidden text.
    apply(tr, side) {
      // Empty when there is no break, or nothing after it. The side then stays as it was.
      const afterBreak = (tr.selectionSet || tr.docChanged) && pageSides(tr.doc)[1]?.[0]
      // An explicit swap wins over the caret, and `??` lets its 0 count. Otherwise, if the first
      // block after the break starts at 40, a caret at 52 shows side 1 and one at 12 shows side 0.
      return tr.getMeta(singlePageShownKey) ?? (afterBreak ? Number(tr.selection.head >= afterBreak.from) : side)
    },
  },
  props: {
    decorations(state) {
      // Once the break is deleted there are no sides, so nothing is marked and the whole page
      // shows again, even if the state still says 1.
      const shown = pageSides(state.doc)[sideShown(state)]
      if (!shown) return null
      // Blocks are matched by where they start. The break itself is in neither side, so it gets
      // the class too.
      const away = blocksOf(state.doc).filter(({ from }) => !shown.some((block) => block.from === from))
      const hide = away.map(({ from, block }) => Decoration.node(from, from + block.nodeSize, { class: 'other-side' }))
      return DecorationSet.create(state.doc, hide)
    },
  },
})

export default function SinglePages() {
  const root = useGetRoot()
  const canEdit = useRoot(({ takesInput }) => takesInput)
  return (
    <>
      <Bar says="This page prints as single pages: each picture with its words under it, one page after the other. As a spread it is two facing pages, with its pictures and words placed anywhere on them.">
        <Button disabled={!canEdit} onClick={() => layOutAsSpread(root)}>
          Lay Out as a Spread
        </Button>
      </Bar>
      <SpreadCornerThumbnail />
    </>
  )
}

/** Room beside the page for the thumbnail, on both sides since the page is centred. In pixels. */
const CORNER_ROOM = 240

function SpreadCornerThumbnail() {
  const editor = useRoot((root) => root.editor)
  const first = useRoot((root) => openPageInfo(root)?.first ?? 'left')
  const trim = useRoot(({ project }) => trimOf(project?.pageSetup.size))
  // A page 800 pixels wide at the present zoom needs a desk of at least 1040. A desk that has no
  // size yet counts as 0, and so as tight.
  const tight = useRoot((root) => {
    const width = root.deskSize?.width ?? 0
    return width - CORNER_ROOM < trim.width * PIXELS_PER_INCH * zoomInForce(root)
  })
  const doc = useEditorValue((state) => state.doc)
  const side = useEditorValue(sideShown)

  useEffect(() => {
    editor.registerPlugin(singlePageShownPlugin)
    // The new plugin starts at side 0 wherever the caret is. Setting the same selection again
    // still counts as a selection change, which makes `apply` pick the caret's side. It is kept
    // out of the undo history.
    editor.view.dispatch(editor.state.tr.setSelection(editor.state.selection).setMeta('addToHistory', false))
    return () => void (editor.isDestroyed || editor.unregisterPlugin(singlePageShownKey))
  }, [editor])

  // Without a page break there is nothing to swap to. An empty side still gets its thumbnail.
  const other = pageSides(doc)[1 - side]
  if (!other) return null
  const blocks = other.map(({ block }) => block)
  const picture = blocks.find((block) => block.firstChild?.type.name === 'image')?.firstChild
  // `first` is the panel of the side before the break. If that is `left` and side 1 is shown, the
  // editor has the right page and the thumbnail the left one.
  const here = side === 0 ? first : otherSide(first)
  const there = otherSide(here)

  // Moves the caret along, so that typing goes on in the side now shown. If no place for text is
  // found from there on, the selection stays, and the side still changes because the meta value
  // decides it.
  function swap(): void {
    const { tr } = editor.state
    const start = Selection.findFrom(tr.doc.resolve(other?.[0]?.from ?? 0), 1, true)
    if (start) tr.setSelection(start)
    editor.view.dispatch(tr.setMeta(singlePageShownKey, 1 - side).setMeta('addToHistory', false))
    editor.view.focus()
  }

  return (
    <div className="spread-corner" data-tight={tight || undefined}>
      <span className="note">{PLACE_LABELS[here]}</span>
      <button type="button" className="other-page" title={`Show the ${there} page of this spread`} onClick={swap}>
        <span className="small-page" style={{ aspectRatio: trim.width / trim.height }} aria-hidden="true">
          {picture && <img src={screenUrl(pagePictureUrl(picture.attrs.src))} alt="" />}
          {!tight && <span dir="auto">{paragraphTexts(blocks, bookFieldValues.get().values).join(' ')}</span>}
        </span>
        {PLACE_LABELS[there]}
      </button>
    </div>
  )
}
