// The order in which a draft's files and folders are read, judged by their names.

import { spacedName } from '../book/names'
import {
  fromRoman,
  numberFromOrdinal,
  numberFromWords,
  SPELLED_NUMBER,
  SPELLED_ORDINAL,
} from '../book/numbering/numerals'
import { draftNumber } from '../book/numbering/typedNumbers'
import { frontMatterKindOf } from '../book/pages/frontMatter'
import { FRONT_ORDER } from '../book/pages/pages'
import { withoutOrderNumber } from '../book/text/renamedHeading'
import { naturalCompare } from '../values'
import { stemOf } from './draft'
import { AUTHOR, CLOSING, INTRODUCTION, OPENING, PROLOGUE, THANKS, WORD_END } from './headingWords'

const OPENS_BOOK = new RegExp(`^(?:${OPENING}|intro|author['’]?s note|a note)${WORD_END}`, 'iu')
/** Below a foreword and a preface. */
const LAST_OPENINGS = [new RegExp(`^(?:${INTRODUCTION}|intro)`, 'iu'), new RegExp(`^(?:${PROLOGUE})`, 'iu')]
const ENDS_STORY = new RegExp(`^(?:${CLOSING}|coda)`, 'iu')
const ENDS_BOOK = new RegExp(
  `^(?:acknowledg|${THANKS}|${AUTHOR}|appendix|glossary|bibliography|reading group|discussion|notes?$)`,
  'iu',
)
const SPELLED = new RegExp(String.raw`\b(${SPELLED_ORDINAL}|${SPELLED_NUMBER})\b`, 'i')
const ROMAN = /(?<=\b(?:part|book|act|volume|section) )[ivxlc]+\b/i

const STORYS_END = 4

function placeOf(file: string, name: string): [group: number, rank: number] {
  const front = frontMatterKindOf(name)
  if (front) return [0, FRONT_ORDER.indexOf(front)]
  if (OPENS_BOOK.test(name)) return [1, LAST_OPENINGS.findIndex((names) => names.test(name))]
  const number = draftNumber(file)
  if (number !== undefined) return [2, number]
  if (ENDS_STORY.test(name)) return [STORYS_END, 0]
  return [ENDS_BOOK.test(name) ? STORYS_END + 1 : 3, 0]
}

/** Whether the file is the story's end or back matter, also where a number keeps it behind the others. */
export function isAtEnd(file: string): boolean {
  const name = withoutOrderNumber(stemOf(file))
  return placeOf(name, name)[0] >= STORYS_END
}

/** Front matter, opening pieces, numbered chapters, the rest, the story's end, back matter. */
export function draftOrder(files: readonly string[]): string[] {
  return files
    .map((file) => {
      const name = spacedName(stemOf(file))
      return { file, name, place: placeOf(file, name) }
    })
    .sort((a, b) => a.place[0] - b.place[0] || a.place[1] - b.place[1] || naturalCompare(a.name, b.name))
    .map(({ file }) => file)
}

/** The first number in the name, however it is written. */
function folderNumber(name: string): number | undefined {
  const found = [/\d+/, SPELLED, ROMAN, /^[IVXLC]+(?=$|[.:)]| [-–—])/].flatMap((form) => {
    const match = form.exec(name)
    return match ? [match] : []
  })
  const token = found.sort((a, b) => a.index - b.index)[0]?.[0].toLowerCase()
  if (token === undefined) return undefined
  if (/^\d/.test(token)) return Number(token)
  return numberFromWords(token) ?? numberFromOrdinal(token) ?? fromRoman(token)
}

/** Sibling folders as they sort, except that those with a number trade places until they count up. */
export function folderOrder(folders: readonly string[]): string[] {
  const named = folders.toSorted().map((folder) => {
    const name = spacedName(folder)
    const end = OPENS_BOOK.test(name) ? -1 : ENDS_STORY.test(name) || ENDS_BOOK.test(name) ? 1 : 0
    return { folder, end, number: folderNumber(name) }
  })
  const numbered = named.filter(({ number }) => number !== undefined).sort((a, b) => (a.number ?? 0) - (b.number ?? 0))
  return named
    .map((entry) => (entry.number === undefined ? entry : (numbered.shift() ?? entry)))
    .sort((a, b) => a.end - b.end)
    .map(({ folder }) => folder)
}
