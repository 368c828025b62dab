// A note in a page's text: <!-- NOTE (Ada, editor, #aa3355): Is this the same night? -->

import { hexColor } from '../../values'

export interface NoteAuthor {
  by: string
  role: 'author' | 'editor'
  color: string
}

export interface Note extends NoteAuthor {
  text: string
}

export function noteRole(value: unknown): NoteAuthor['role'] {
  return value === 'editor' ? 'editor' : 'author'
}

/** The colour in small letters, or empty when the value is not of the form #rrggbb. */
export function noteColor(value: unknown): string {
  return hexColor(value) ?? ''
}

/** Reads what stands between the parentheses. */
function readNoteHead(head: string): NoteAuthor {
  const author: NoteAuthor = { by: '', role: 'author', color: '' }
  for (const item of head.split(',').map((part) => part.trim())) {
    if (item === 'editor' || item === 'author') author.role = item
    else if (noteColor(item)) author.color = noteColor(item)
    else author.by ||= item
  }
  return author
}

function classicNoteHead({ by, role, color }: NoteAuthor): string {
  const name = insideComment(by.replace(/[,()\s]+/g, ' ').trim())
  const items = (role === 'editor' ? [name, role, noteColor(color)] : [name]).filter(Boolean)
  return items.length > 0 ? `NOTE (${items.join(', ')}):` : 'NOTE:'
}

/** Undefined when the comment is no note. */
export function parseNote(comment: string): Note | undefined {
  const match = /^<!--\s*NOTE(?: \(([^)]*)\))?:(.*)-->$/s.exec(comment)
  if (!match) return undefined
  const [, head = '', text = ''] = match
  return { ...readNoteHead(head), text: text.trim() }
}

export function formatNote(note: Note): string {
  return `<!-- ${classicNoteHead(note)} ${insideComment(note.text).trimEnd()} -->`
}

function insideComment(text: string): string {
  return text.replaceAll('-->', '- ->')
}
