import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import type { BookFormat } from '../../../shared/book/formats'
import { focusIsNowhere, focusPlace } from '../../design/focusPlace'
import { takeFocus } from '../../design/writtenAhead'
import { withoutFind } from '../commands/findReplace'
import { replaceEditorText, serializePageText } from '../formats/pageText'
import { underBars } from '../underBars'
import { focusPage } from './caret'

/** A page as the author left it: its words, caret, undo history and how far it was scrolled. */
export interface ParkedView {
  state: EditorState
  /** In widths of the text, because the zoom may be another when the page comes back, and without the bars' room. */
  scrolled: number
}

/** The editor of one page format, as the page session uses it. It knows nothing of files. */
export class PageView {
  // Documents are immutable, so their serialised text is cached.
  private readonly texts = new WeakMap<Node, string>()
  /** Why the editor should have the focus when it next takes input. */
  private focusClaim: 'had it' | 'new page' | null = null

  constructor(
    readonly editor: Editor,
    readonly format: BookFormat,
  ) {}

  get doc(): Node {
    return this.editor.state.doc
  }

  textOf(doc: Node): string {
    const text = this.texts.get(doc) ?? serializePageText(doc, this.format)
    this.texts.set(doc, text)
    return text
  }

  /**
   * Whether the page differs from `doc` in its text or its serialised form. The text is compared first, being cheaper.
   */
  differsFrom(doc: Node): boolean {
    if (this.doc === doc) return false
    return this.doc.textContent !== doc.textContent || this.textOf(this.doc) !== this.textOf(doc)
  }

  replaceText(text: string): void {
    replaceEditorText(this.editor, text, this.format)
  }

  takeInput(on: boolean): void {
    if (this.editor.isEditable === on) return
    if (!on) this.focusClaim = focusPlace().element === this.editor.view.dom ? 'had it' : null
    this.editor.setEditable(on, false)
  }

  claimFocus(): void {
    this.focusClaim = 'new page'
  }

  releaseFocus(): void {
    const { dom } = this.editor.view
    this.focusClaim = null
    dom.blur()
    // Chromium goes on typing into an editable element that holds the selection, also after `blur`.
    if (dom.contains(getSelection()?.anchorNode ?? null)) getSelection()?.removeAllRanges()
  }

  /** A read-only editor loses the focus. It gets it back afterwards, unless the author has put it elsewhere. */
  takeClaimedFocus(): void {
    const claim = this.focusClaim
    this.focusClaim = null
    if (claim) takeFocus(() => this.takeFocus(claim === 'new page'))
  }

  private takeFocus(onNewPage: boolean): void {
    if (onNewPage || focusIsNowhere() || this.editor.view.hasFocus()) focusPage(this.editor)
    if (onNewPage && this.editor.view.hasFocus()) setCaretAgain()
  }

  park(): ParkedView {
    return {
      state: withoutFind(this.editor.state),
      scrolled: ((this.desk?.scrollTop ?? 0) - this.underBars) / this.width,
    }
  }

  restore({ state, scrolled }: ParkedView): void {
    // The state of an earlier editor does not fit this one. Plugins come and go with the components around it.
    if (state.schema !== this.editor.schema) this.replaceText(this.textOf(state.doc))
    else this.editor.view.updateState(state.reconfigure({ plugins: this.editor.state.plugins }))
    this.scrollTo(Math.round(scrolled * this.width) + this.underBars)
  }

  scrollTo(top: number): void {
    // The page before may have lent its elements to this one's tables.
    for (const table of this.editor.view.dom.querySelectorAll('table')) table.scrollLeft = 0
    if (this.desk) this.desk.scrollTop = top
  }

  private get width(): number {
    return this.editor.view.dom.getBoundingClientRect().width || 1
  }

  private get underBars(): number {
    return underBars(this.editor.view.dom)
  }

  private get desk(): Element | null {
    return this.editor.view.dom.closest('.desk')
  }
}

/**
 * Chromium may still type where the caret stood in the page before: into the title, when that page had none. It looks
 * anew only when a script sets the caret.
 */
function setCaretAgain(): void {
  const selection = getSelection()
  if (selection?.isCollapsed) selection.collapse(selection.anchorNode, selection.anchorOffset)
}
