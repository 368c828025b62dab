import type { EditorView } from '@tiptap/pm/view'

/** Types letter by letter, so that quotation marks are curled and the input rules see each one. */
export function typeInto({ view }: { view: EditorView }, text: string): void {
  for (const letter of text) {
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter).scrollIntoView()
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, letter, insert))) view.dispatch(insert())
  }
}
