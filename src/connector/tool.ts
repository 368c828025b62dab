// What a tool and a prompt are made of. `listed` goes to the AI app as it stands.

import type { ConnectorRights } from '../core/ai/connectorFile'
import type { ProjectRecord } from '../shared/book/project'
import { refuse } from '../shared/errors'
import { plainText } from '../shared/values'
import type { Books } from './books'
import type { Params } from './jsonRpc'

interface Named {
  name: string
  title: string
  description: string
}

interface Call {
  books: Books
  args: Params
  /** The name that the AI app gave for itself. */
  client: string
  now: number
  /** The folders of the books of which this AI app has read private pages. It may tell of them in all that it writes. */
  privateRead: Set<string>
  /** The pages that it has read, as they were then, by their paths. */
  pagesRead: Map<string, string>
}

export interface BookCall extends Call {
  book: ProjectRecord
  /** Private pages were asked for, and are allowed. */
  withPrivate: boolean
}

export interface Tool {
  listed: Named & { inputSchema: object; annotations: typeof READ }
  /** Without this right the tool is unknown. */
  needs?: keyof ConnectorRights
  /** Returns the text for the AI app, or refuses with a sentence for it. */
  run(call: Call): Promise<string>
}

export interface Prompt {
  listed: Named & { arguments: { name: string; description: string; required: boolean }[] }
  /** Without this right the prompt is not listed. `build` must check it too. */
  needs?: keyof ConnectorRights
  /** The description that comes with its text, when that is not the listed one. */
  summary?: string
  build(books: Books, args: Params): Promise<string>
}

export const READ = { readOnlyHint: true, destructiveHint: false, idempotentHint: true, openWorldHint: false }
export const WRITE = { ...READ, readOnlyHint: false, idempotentHint: false }

export const BOOK_ARG = { type: 'string', description: 'The book’s title or folder, as list_books gives them' }

const PRIVATE_OFF =
  'The author has not let AI apps read their private pages, so they stay closed: nothing of them was read or changed. Only the author can open them, in Folvane under Settings > App Settings > AI > “Private pages and your AI”. Tell the author that if they asked for their private pages; do not ask again until they say they have turned it on.'

const MAX_NOTE = 1000

/** A prompt's `note` argument: what the author wants to add. */
export function noteOf(args: Params): string {
  return plainText(args.note).trim().slice(0, MAX_NOTE)
}

export function objectOf(properties: Record<string, object>, required?: string[]): object {
  return { type: 'object', properties, required }
}

export function asJson(answer: unknown): string {
  return JSON.stringify(answer, null, 2)
}

/** The `run` of a tool that works on the book named by its `book` argument. */
export function onBook(run: (call: BookCall) => string | Promise<string>): Tool['run'] {
  return async (call) => {
    const book = await call.books.open(call.args.book)
    const withPrivate = call.args.include_private === true
    if (withPrivate && !call.books.prefs.privatePages) refuse(PRIVATE_OFF)
    return run({ ...call, book, withPrivate })
  }
}
