import { type Command, type Editor, Extension } from '@tiptap/core'
import { classicListDepth, classicListLabel, nextListMarker } from '../../../shared/book/text/classicLines'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    classicListLines: {
      toggleClassicBullets: () => ReturnType
      toggleClassicNumbers: () => ReturnType
    }
  }
}

/** A classic page has no lists, only paragraphs that keep the marker they were written with. */
export const classicListLines = Extension.create({
  name: 'classicListLines',

  addGlobalAttributes: () => [
    {
      types: ['paragraph'],
      attributes: {
        marker: {
          default: null,
          keepOnSplit: false,
          parseHTML: (element) => element.getAttribute('data-marker') || null,
          renderHTML: ({ marker }) =>
            marker
              ? {
                  'data-marker': marker,
                  'data-label': classicListLabel(marker),
                  'data-depth': String(classicListDepth(marker)),
                }
              : null,
        },
      },
    },
  ],

  addCommands: () => ({
    toggleClassicBullets: () => setClassicMarkers((marker) => (marker && !isNumbered(marker) ? null : '- ')),
    toggleClassicNumbers: () => setClassicMarkers((marker, number) => (isNumbered(marker) ? null : `${number}. `)),
  }),

  addKeyboardShortcuts: () => ({
    Enter({ editor }) {
      const marker = markerAtCaret(editor)
      if (!marker) return false
      if (editor.state.selection.$from.parent.childCount === 0) return endList(editor)
      return editor
        .chain()
        .splitBlock()
        .updateAttributes('paragraph', { marker: nextListMarker(marker) })
        .run()
    },
    Backspace: ({ editor }) =>
      editor.state.selection.$from.parentOffset === 0 && markerAtCaret(editor) !== null && endList(editor),
  }),
})

function isNumbered(marker: string | null): boolean {
  return /\d/.test(marker ?? '')
}

/** `rule` also gets the number that the line would have: numbering goes on from a numbered line right above. */
function setClassicMarkers(rule: (marker: string | null, number: number) => string | null): Command {
  return ({ tr, dispatch }) => {
    const { $from, from, to } = tr.selection
    const before = Number.parseInt(tr.doc.maybeChild($from.index(0) - 1)?.attrs.marker, 10) || 0
    let lines = 0
    tr.doc.nodesBetween(from, to, (node, position) => {
      if (node.type.name !== 'paragraph') return
      lines++
      if (dispatch) tr.setNodeAttribute(position, 'marker', rule(node.attrs.marker, before + lines))
    })
    return lines > 0
  }
}

function markerAtCaret({ state: { selection } }: Editor): string | null {
  return (selection.empty && selection.$from.parent.attrs.marker) || null
}

function endList(editor: Editor): boolean {
  return editor.commands.updateAttributes('paragraph', { marker: null })
}
