// The one way between a page's file and its document, whichever format the book has.

import type { Editor } from '@tiptap/core'
import type { Schema } from '@tiptap/pm/model'
import { EditorState } from '@tiptap/pm/state'
import type { BookFormat } from '../../../shared/book/formats'
import { classicToHtml } from '../../../shared/pageHtml/classicToHtml'
import type { PageDocument } from '../model/schema'
import { classicFromDoc } from './classic/classicFromDoc'
import { htmlToDoc } from './htmlToDoc'
import { markdownFromDoc } from './markdown/markdownFromDoc'
import { markdownToDoc } from './markdown/markdownToDoc'

export function parsePageText(text: string, format: BookFormat | undefined, schema: Schema): PageDocument {
  const lines = text.replace(/^\ufeff/, '').replace(/\r\n?/g, '\n')
  return format === 'classic' ? htmlToDoc(classicToHtml(lines), schema) : markdownToDoc(lines, schema)
}

export function serializePageText(doc: PageDocument, format: BookFormat | undefined): string {
  return format === 'classic' ? classicFromDoc(doc) : markdownFromDoc(doc)
}

/** Resets the editor to this text, without an update event or an undo step. */
export function replaceEditorText(editor: Editor, text: string, format: BookFormat | undefined): void {
  const doc = parsePageText(text, format, editor.schema)
  editor.view.updateState(EditorState.create({ doc, plugins: editor.state.plugins }))
}
