import type { PictureCheck } from '../../shared/book/pictures/pictures'
import type { FoundPartFolder } from '../../shared/book/project'
import { firstFew } from '../../shared/values'

function howManyMissing({ total, missing }: PictureCheck): string {
  if (total === 1) return 'This book’s picture was not found'
  if (missing.length === total) return `None of this book’s ${total} pictures were found`
  return `${missing.length} of this book’s ${total} pictures were not found`
}

export function missingPicturesSays(check: PictureCheck): string {
  const them = check.missing.length === 1 ? 'it' : 'them'
  const advice = check.above
    ? `They are in the folder above, “${check.above}”: that folder is the book, and this one is its chapters.`
    : `Missing: ${firstFew(check.missing, 4)}. Put ${them} in that folder, or insert ${them} again.`
  return `${howManyMissing(check)} (they are looked for in “${check.lookedIn}”). ${advice}`
}

export function partFoldersSays(folders: FoundPartFolder[]): string {
  const titles = firstFew(
    folders.map(({ title }) => `“${title}”`),
    4,
  )
  const pages = folders.reduce((sum, folder) => sum + folder.pages, 0)
  return `This book is kept in ${folders.length} folders (${titles}), ${pages} pages in all. Are they the parts of this one book? Each becomes a section of the Book, in order; no file is moved.`
}
