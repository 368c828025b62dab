// Lets the lines on screen end where those of the printed book do: long addresses and words may break, and no dash begins
// a line. The signs that do it in print are drawn by the stylesheet here, so that none gets into the page's text.

import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, type EditorView } from '@tiptap/pm/view'
import { CLASS } from '../../../shared/book/markup'
import { languageToDivide } from '../../../shared/book/text/languageOf'
import { breaksInAddresses, breaksInWords, jointsIn, longWords } from '../../../shared/book/text/lineBreaks'
import { type Hyphenator, hyphenatorFor } from '../../../shared/book/text/syllables'
import { is } from '../model/nodeQueries'
import { type BlockMarks, blockMarksPlugin } from './blockMarks'

function breakDecorations(doc: Node, from: number, to: number, divide: (text: string) => number[]): Decoration[] {
  const marks: Decoration[] = []
  const mark = (at: number, name: string) => marks.push(Decoration.inline(at, at + 1, { class: name }))
  let before = ''
  doc.nodesBetween(from, to, (node, start) => {
    if (node.isTextblock) before = ''
    if (!node.text) return !is(node, 'codeBlock', 'note')
    if (node.marks.some(({ type }) => type.name === 'code')) return false
    for (const at of breaksInAddresses(node.text)) mark(start + at, CLASS.mayBreak)
    for (const at of divide(node.text)) mark(start + at, CLASS.mayDivide)
    for (const at of jointsIn(node.text, before)) {
      if (node.text[at - 1] === ' ') mark(start + at - 1, CLASS.joiningSpace)
      else mark(start + at, CLASS.joined)
    }
    before = node.text.slice(-1)
    return false
  })
  return marks
}

/** The setting is there only on a page with a long word, as its dictionary takes a while to load. */
const key = new PluginKey<BlockMarks<Hyphenator | undefined>>('lineBreaks')

/** Where the language has no dictionary, or every key would look for one again. */
const leftWhole: Hyphenator = (word) => word

function lineBreaksPlugin(): Plugin {
  let awaitsSyllables = false

  function decorate(doc: Node, hyphenated: Hyphenator | undefined, from: number, to: number): Decoration[] {
    return breakDecorations(doc, from, to, (text) => {
      if (hyphenated) return breaksInWords(text, hyphenated)
      awaitsSyllables ||= longWords(text).length > 0
      return []
    })
  }

  async function findSyllables(view: EditorView, language: string): Promise<void> {
    const { doc } = view.state
    const hyphenated = await hyphenatorFor(languageToDivide(doc.textContent, language))
    if (view.isDestroyed) return
    view.dispatch(view.state.tr.setMeta(key, hyphenated ?? leftWhole).setMeta('addToHistory', false))
  }

  function update(view: EditorView): void {
    // The sheet around the page says its language.
    const language = awaitsSyllables && view.dom.closest<HTMLElement>('[lang]')?.lang
    if (!language) return
    awaitsSyllables = false
    void findSyllables(view, language)
  }

  return blockMarksPlugin(key, undefined, { decorate, view: () => ({ update }) })
}

export const lineBreaks = Extension.create({
  name: 'lineBreaks',
  addProseMirrorPlugins: () => [lineBreaksPlugin()],
})
