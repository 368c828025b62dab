// The one way between a page's file and its document, whichever format the book has.

import type { Editor } from '@tiptap/core'
import { type Schema, DOMParser as SchemaParser } from '@tiptap/pm/model'
import { EditorState } from '@tiptap/pm/state'
import type { BookFormat } from '../../../shared/book/formats'
import type { PageDocument } from '../model/schema'
import { classicFromDoc } from './classic/classicFromDoc'
import { classicToHtml } from './classic/classicToHtml'
import { markdownFromDoc } from './markdown/markdownFromDoc'
import { markdownToHtml } from './markdown/markdownToHtml'

// Pages come from other people. In a document without a window nothing runs and nothing is fetched.
const inertDocument = document.implementation.createHTMLDocument('')

export function parsePageText(text: string, format: BookFormat | undefined, schema: Schema): PageDocument {
  const lines = text.replace(/^\ufeff/, '').replace(/\r\n?/g, '\n')
  const html = format === 'classic' ? classicToHtml(lines) : markdownToHtml(lines)
  const body = inertDocument.createElement('body')
  body.innerHTML = html
  return SchemaParser.fromSchema(schema).parse(body, { preserveWhitespace: 'full' })
}

export function serializePageText(doc: PageDocument, format: BookFormat | undefined): string {
  return format === 'classic' ? classicFromDoc(doc) : markdownFromDoc(doc)
}

/** Starts the editor afresh with this text. That is no change: no listener hears of it, and it cannot be undone. */
export function replaceEditorText(editor: Editor, text: string, format: BookFormat | undefined): void {
  const doc = parsePageText(text, format, editor.schema)
  editor.view.updateState(EditorState.create({ doc, plugins: editor.state.plugins }))
}
