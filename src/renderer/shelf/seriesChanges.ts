// A change of a series is made book by book. Each returns the sentence that tells how it went.

import { seriesLookKey } from '../../shared/cover/lookName'
import { errorText } from '../../shared/errors'
import type { SeriesGroup } from '../../shared/shelf/series'
import type { ShelfBook } from '../../shared/shelf/shelf'
import type { Root } from '../root/store'
import { shelfViewOf } from './state'

export interface Series extends SeriesGroup {
  /** How many cover templates are suggested for it. */
  templates: number
  archived: boolean
}

/** One refused book does not stop the others. Returns the refusals. */
async function setEveryBook(root: Root, { key, books }: Series, name: string): Promise<string[]> {
  const failures: string[] = []
  for (const { folder, title, seriesNumber } of books) {
    await root.bookSession
      .setBookSeries(folder, name, seriesNumber)
      .catch((failure) => failures.push(`${title}: ${errorText(failure)}`))
  }
  if (failures.length === 0) shelfViewOf(root).setSeriesArchived(key, false)
  return failures
}

async function moveSeries(root: Root, series: Series, name: string): Promise<string[]> {
  const failures = await setEveryBook(root, series, name)
  if (series.templates > 0 && failures.length < series.books.length) await root.api.coverRetagSeries(series.name, name)
  return failures
}

const butNot = (failures: string[]) =>
  `${failures.length === 1 ? 'one book' : `${failures.length} books`}: ${failures.join('; ')}`

const itsBooksAre = ({ books }: Series) => (books.length === 1 ? 'its book is' : `its ${books.length} books are`)

export async function renameSeries(root: Root, series: Series, name: string): Promise<string> {
  const failures = await moveSeries(root, series, name)
  if (failures.length > 0) return `Renamed “${name}”, but not on ${butNot(failures)}`
  const { books, templates, archived } = series
  // Also when it is not: an archived series of the new name would take these books out of sight.
  shelfViewOf(root).setSeriesArchived(seriesLookKey(name), archived)
  const where = books.length === 1 ? 'its book' : `all ${books.length} of its books`
  const covers = templates === 1 ? 'its cover template is' : `its ${templates} cover templates are`
  return `“${series.name}” is now “${name}”, on ${where}${templates > 0 ? `; ${covers} suggested for “${name}” now` : ''}.`
}

export async function mergeSeries(root: Root, series: Series, into: string): Promise<string> {
  const failures = await moveSeries(root, series, into)
  if (failures.length > 0) return `Merged into “${into}”, but not ${butNot(failures)}`
  return `“${series.name}” is merged into “${into}”: ${itsBooksAre(series)} in “${into}” now, each at its number.`
}

export async function deleteSeries(root: Root, series: Series): Promise<string> {
  const failures = await setEveryBook(root, series, '')
  const { name, books } = series
  const failed = failures.length
  if (failed === 0) return `“${name}” is deleted: ${itsBooksAre(series)} on the shelf as before, in no series.`
  return `“${name}” is off ${books.length - failed} of its books, but not ${failed === 1 ? 'one' : failed}: ${failures.join('; ')}`
}

export async function addToSeries(root: Root, book: ShelfBook, name: string, number: string): Promise<string> {
  await root.bookSession.setBookSeries(book.folder, name, number)
  const before = book.series && ` (it was in “${book.series}”)`
  return `“${book.title}” is in “${name}” now${number && `, as book ${number}`}${before}.`
}
