import { join } from 'node:path'
import { sameJournalName } from '../../shared/shelf/journals'
import { exists } from '../files/exists'

/** Where a new book goes, and the titles that it must not have. */
export interface BookPlace {
  parent: string
  shelfTitles: string[]
}

/** Why another book is in the way of a new one with this name. Empty when none is. */
export async function takenNameProblem({ parent, shelfTitles }: BookPlace, name: unknown, folderName: string) {
  // A name that is too long for the disk is cut when the folder is made.
  if (await exists(join(parent, folderName)).catch(() => false))
    return `There is already a folder named “${folderName}” where your books are kept. Choose another name.`
  const twin = shelfTitles.find((title) => sameJournalName(title, name))
  return twin ? `You already have a book named “${twin}” on your shelf. Choose another name.` : ''
}
