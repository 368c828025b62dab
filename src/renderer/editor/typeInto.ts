import type { Editor } from '@tiptap/core'

/** Types letter by letter, so that quotation marks are curled and the input rules see each one. */
export function typeInto({ view }: Editor, text: string): void {
  for (const letter of text) {
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter)
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, letter, insert))) view.dispatch(insert())
  }
}
