import { DOMParser, type Node, type Schema } from '@tiptap/pm/model'

// Pages are untrusted. In a document without a window, no script runs and nothing is fetched.
const inertDocument = document.implementation.createHTMLDocument('')

/** Reads the HTML forms of nodes and marks. All white space in the HTML is text. */
export function htmlToDoc(html: string, schema: Schema): Node {
  const body = inertDocument.createElement('body')
  body.innerHTML = html
  return DOMParser.fromSchema(schema).parse(body, { preserveWhitespace: 'full' })
}
