// The tables that an editor has put on his new pages. An edit quotes each cell as a paragraph, but a table goes whole.

import { merged } from '../../../shared/reviews/merge/merge'
import { linesOf } from '../../../shared/reviews/text/lines'
import { LEAST_STANDING } from '../../../shared/reviews/text/phrases'
import { cached } from '../../../shared/values'
import type { Taken } from './takenParagraphs'
import { isTable, keepsAll, type Written } from './wordsOfBoth'

export const tableWith = (paragraphs: readonly Written[], cells: readonly string[]) =>
  paragraphs.find((one) => isTable(one) && cells.some((cell) => one.words.includes(cell)))

/** The table that has most cells of another one. */
function likestTable(paragraphs: readonly Written[], { words }: Written): Written | undefined {
  const cells = linesOf(words)
  const shareOf = (one: Written) => cells.filter((cell) => one.words.includes(cell)).length / cells.length
  const [likest] = paragraphs.filter(isTable).sort((a, b) => shareOf(b) - shareOf(a))
  return likest && shareOf(likest) >= LEAST_STANDING ? likest : undefined
}

/** Row by row. Undefined if the changes cannot be put together. */
function tableOfBoth(...tables: [sent: Written, his: Written, hers: Written]): [string] | undefined {
  const [sent, his, hers] = tables.map(({ written }) => written.trim().split('\n')) as [string[], string[], string[]]
  // In hers, a row may be missing.
  const changed = () => merged(sent, his, hers) ?? merged(sent, hers, his)
  const both = his.join() === sent.join() ? hers : changed()
  const widthOf = (row = '') => row.split('|').length
  if (!both?.every((row) => widthOf(row) === widthOf(hers[0]))) return undefined
  return keepsAll(both, sent, hers, his) && keepsAll(both, sent, his, hers) ? [both.join('\n')] : undefined
}

/** The paragraphs of a page as it was sent, by its name, and of the author's, by its file. */
interface Pages {
  paragraphsSent(page: string): readonly Written[]
  paragraphsOf(file?: string): readonly Written[]
}

/**
 * What both have made of a table of his, and the cells that are taken for it. Undefined where that cannot be told, or if it is
 * none of the book's.
 */
export function tableTaken(his: Written, taken: readonly Taken[], { paragraphsSent, paragraphsOf }: Pages) {
  const sentOn = cached((page: string) => likestTable(paragraphsSent(page), his))
  const isCell = ({ page, line }: Taken) => linesOf(sentOn(page)?.words ?? '').includes(line)
  const from = taken.find((one) => his.words.includes(one.line) && isCell(one))
  const sent = from && sentOn(from.page)
  if (!sent) return undefined
  const cells = taken.filter((one) => one.page === from.page && isCell(one))
  const isDeleted = cells.every(({ own }) => own?.length === 0)
  const hers = likestTable(paragraphsOf(from.file), sent)
  const both = isDeleted ? [] : hers && tableOfBoth(sent, his, hers)
  return both && { both, cells }
}
