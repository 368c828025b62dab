// Marks on the open page for what changed against an earlier text of it. They never touch the text.

import type { Editor } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { type ChangeMark, changeMarks } from '../../../shared/reviews/changeMarks'
import { OBJECT } from '../../../shared/reviews/text/locate'
import { clamp } from '../../../shared/values'
import { element } from '../look/element'
import { is } from '../model/nodeQueries'
import { textBlocksOf } from './textBlocks'
import './review.css'

/**
 * Compares the prose of a page with an earlier text and shows the difference as ProseMirror
 * decorations. The marks come from changeMarksBy; setChangesView turns them into decorations on
 * the current document and hands the set to the plugin in the metadata of a transaction. The key
 * carries that set and reads it back, and finds nothing until the plugin has joined.
 */
const key = new PluginKey<DecorationSet>('changesView')

/** Without an earlier page, all of this one is new. */
export function changeMarksBy(doc: Node, earlier: Node | undefined, who?: ChangeMark['who']): ChangeMark[] {
  const prose = (page: Node) => textBlocksOf(page).filter(({ note }) => !note)
  const texts = earlier && prose(earlier).map(({ text }) => text)
  const end = doc.content.size
  const marks: ChangeMark[] = texts ? changeMarks(prose(doc), texts, end) : [{ kind: 'block', from: 0, to: end }]
  return who ? marks.map((mark) => ({ ...mark, who })) : marks
}

/** The marks move along with later changes until they are set again. The plugin joins the editor with the first. */
export function setChangesView(editor: Editor, marks: readonly ChangeMark[] | null): void {
  const shown = key.getState(editor.state)
  if (!marks?.length && (!shown || shown === DecorationSet.empty)) return
  // Registering gives the editor a new state, so `doc` and `tr` are read after it. A transaction
  // from the state before would not apply.
  if (!shown) editor.registerPlugin(changesView())
  const { doc, tr } = editor.state
  const decorations = (marks ?? []).flatMap((mark) => changeMarkDecorations(doc, mark))
  editor.view.dispatch(tr.setMeta(key, DecorationSet.create(doc, decorations)).setMeta('addToHistory', false))
}

function changesView(): Plugin<DecorationSet> {
  return new Plugin<DecorationSet>({
    key,
    state: {
      init: () => DecorationSet.empty,
      // A set in the metadata replaces the old one even if it is empty, which is how null clears
      // the page.
      apply: (tr, shown) => tr.getMeta(key) ?? shown.map(tr.mapping, tr.doc),
    },
    props: { decorations: (state) => key.getState(state) },
  })
}

/** In its first cell, a paragraph from above the table would make the column grow. */
function tableStartingAt($at: ResolvedPos): number | undefined {
  const { parent, parentOffset, depth } = $at
  // The position must be before the first block of the first cell of the first row. With a table
  // at the start of the page, 3 is such a position, and the result is 0, in front of the table.
  const isFirst = parentOffset === 0 && $at.index(depth - 1) === 0 && $at.index(depth - 2) === 0
  return is(parent, 'tableCell', 'tableHeader') && isFirst ? $at.before(depth - 2) : undefined
}

function changeMarkDecorations(doc: Node, mark: ChangeMark): Decoration[] {
  const inside = (position: number) => clamp(position, 0, doc.content.size)
  const classes = (own: string) => (mark.who === 'author' ? `${own} chg-author` : own)
  function widget(at: number, tag: 'span' | 'div' | 'li', own: string, text: string, side = -1) {
    const [className, textContent] = [classes(own), text.replaceAll(OBJECT, ' ')]
    // Each call makes a new drawing function, so the key is what lets the view keep a widget that
    // looks the same. Empty `marks` keep it out of bold or italics around it.
    const spec = { side, key: `${className} ${textContent}`, ignoreSelection: true, marks: [] }
    return [Decoration.widget(inside(at), () => element(tag, { className, textContent }), spec)]
  }

  switch (mark.kind) {
    case 'ins':
      return [Decoration.inline(inside(mark.from), inside(mark.to), { class: classes('chg-ins') })]
    case 'block':
      // A node decoration must span its node exactly, and `pos` is where the content begins: with
      // 1 and a size of 7, it covers 0 to 7.
      return textBlocksOf(doc, inside(mark.from), inside(mark.to))
        .filter(({ note }) => !note)
        .map(({ pos, node }) => Decoration.node(pos - 1, pos - 1 + node.nodeSize, { class: classes('chg-block') }))
    case 'del':
      return widget(mark.at, 'span', 'chg-del', mark.text)
    case 'gone': {
      const $at = doc.resolve(inside(mark.at))
      // Inside the next item it would take that item's bullet.
      const startsItem = is($at.parent, 'listItem') && $at.parentOffset === 0
      // For a list at 0, the first item's content begins at 2, and the widget goes to 1, between
      // list and item, hence as an `li`.
      const at = startsItem ? $at.before() : (tableStartingAt($at) ?? mark.at)
      return widget(at, startsItem ? 'li' : 'div', 'chg-gone', mark.text)
    }
    case 'para':
      return widget(mark.at, 'span', 'chg-ins chg-para', '¶', 1)
    case 'unpara':
      return widget(mark.at, 'span', 'chg-del chg-para', '¶')
  }
}
