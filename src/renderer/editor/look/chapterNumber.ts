import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { PluginKey, Selection, TextSelection } from '@tiptap/pm/state'
import { Decoration } from '@tiptap/pm/view'
import { ATTRIBUTE, CLASS } from '../../../shared/book/markup'
import { firstTitleHeading } from '../model/firstTitleHeading'
import { startOf } from '../model/nodeQueries'
import { element } from './element'
import { settingPlugin, storeSetting } from './settingPlugin'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    chapterNumber: { setChapterNumber(label: string | null): ReturnType }
  }
}

function numberDecorations(doc: Node, label: string): Decoration[] {
  const title = firstTitleHeading(doc)
  // Alone, it needs no sign that parts it from a title.
  const textContent = label.replace(/[:.]$/, '')
  const numberOnly = () => element('h1', { className: CLASS.chapterNumberOnly, textContent })
  if (!title) return [Decoration.widget(0, numberOnly, { side: -1, key: label })]
  const start = startOf(title, doc)
  return [Decoration.node(start, start + title.nodeSize, { [ATTRIBUTE.chapterNumber]: label })]
}

const key = new PluginKey<string | null>('chapterNumber')

/** The browser cannot move the caret to the start of a page that begins with the number: it is no text. */
function goToStart({ state, view }: Editor, extend: boolean): boolean {
  if (!key.getState(state) || firstTitleHeading(state.doc)) return false
  const start = Selection.atStart(state.doc)
  const selection = extend ? TextSelection.between(state.selection.$anchor, start.$head) : start
  view.dispatch(state.tr.setSelection(selection).scrollIntoView())
  view.dom.firstElementChild?.scrollIntoView({ block: 'nearest' })
  return true
}

/** Shows the chapter's number with its title, or in its place. The number is never a part of the page's text. */
export const chapterNumber = Extension.create({
  name: 'chapterNumber',
  addCommands: () => ({ setChapterNumber: storeSetting(key) }),
  addKeyboardShortcuts() {
    const toStart = () => goToStart(this.editor, false)
    const selectToStart = () => goToStart(this.editor, true)
    return {
      'Ctrl-Home': toStart,
      'Ctrl-Shift-Home': selectToStart,
      'Meta-ArrowUp': toStart,
      'Meta-Shift-ArrowUp': selectToStart,
    }
  },
  addProseMirrorPlugins: () => [settingPlugin(key, numberDecorations)],
})
