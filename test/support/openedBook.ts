import { tempBook } from './tempBook'
import type { FileTree } from './tempFolder'
import { testHost } from './testHost'

/** The application, with a `tempBook` opened in it as the author would. */
export async function openedBook(files?: FileTree, keys?: object) {
  const [book, app] = await Promise.all([tempBook(files, keys), testHost()])
  app.shell.openAnswers.push([book.root])
  await app.api.openFolder()
  return { ...book, ...app }
}
