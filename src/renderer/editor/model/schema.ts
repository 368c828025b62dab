import { getSchema } from '@tiptap/core'
import type { Node, Schema } from '@tiptap/pm/model'
import type { BookFormat } from '../../../shared/book/formats'
import { editorExtensions } from '../editorExtensions'

/** One page of a book, in the schema of the book's format. */
export type PageDocument = Node

const schemas = new Map<BookFormat | undefined, Schema>()

/** For pages that are read or written without an editor. An editor has a schema of its own, whose nodes do not mix. */
export function schemaFor(format: BookFormat | undefined): Schema {
  const schema = schemas.get(format) ?? getSchema(editorExtensions({ format }))
  schemas.set(format, schema)
  return schema
}
