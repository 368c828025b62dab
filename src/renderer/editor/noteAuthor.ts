import type { NoteAuthor } from '../../shared/book/text/notes'

let current: NoteAuthor = { by: '', role: 'author', color: '' }

export function setNoteAuthor(author: NoteAuthor): void {
  current = author
}

/** Who new notes are by. */
export function noteAuthor(): NoteAuthor {
  return current
}
