// Which changes take words elsewhere, and which bring them there: they are one decision.

import type { Moved } from '../../shared/reviews/merge/mergedBook'
import { movedTogether } from '../../shared/reviews/merge/movedTogether'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { wordsIn } from '../../shared/reviews/text/phrases'
import { cached, groupBy } from '../../shared/values'
import type { CopyPage } from './editorsCopy'
import { isTitle } from './movesApart'

interface Pages {
  pages: readonly CopyPage[]
  /** The changes of an earlier return that she has still to decide. */
  open: readonly SuggestedEdit[]
  /** Whether the new pages come into the book. */
  mayAdd: boolean
}

/** The changes, each with what it needs to know of where its words go. */
export function withMoves(
  changes: readonly SuggestedEdit[],
  moved: readonly Moved[],
  { pages, open, mayAdd }: Pages,
): SuggestedEdit[] {
  const keyOf = ({ file, find, replace }: SuggestedEdit) => JSON.stringify([file, find, replace])
  const known = new Map(open.map((edit) => [keyOf(edit), edit]))
  const idsNow = new Map(changes.map((edit) => [known.get(keyOf(edit))?.id, edit.id]))
  return tied(changes, moved, pages, mayAdd).map((edit) => {
    const { standsOn, standsAs, movesTo = [] } = known.get(keyOf(edit)) ?? {}
    const ends = new Set([...(edit.movesTo ?? []), ...movesTo.flatMap((id) => idsNow.get(id) ?? [])])
    if (ends.size > 0) return { ...edit, movesTo: [...ends] }
    return standsOn ? { ...edit, standsOn, standsAs } : edit
  })
}

/** The changes that take words to another page, each tied to those that bring them there. */
function tied(
  changes: readonly SuggestedEdit[],
  moved: readonly Moved[],
  pages: readonly CopyPage[],
  mayAdd: boolean,
): SuggestedEdit[] {
  const left = new Set(pages.flatMap((page) => [...(page.left ?? [])]))
  const changesOn = groupBy(
    changes.filter((edit) => !left.has(edit.id) && !isTitle(edit)),
    ({ file }) => file,
  )
  /** Each word between spaces, so that only whole ones are found. A scene break has none. */
  const saidIn = cached((text: string) =>
    linesOf(text)
      .flatMap((line) => (wordsIn(line).length > 0 ? wordsIn(line) : line))
      .map((word) => ` ${word} `)
      .join(''),
  )
  const timesIn = (text: string, words: string) => text.split(words).length - 1
  /** What no line has been found in yet. So of lines that are alike, each change has its own. */
  const free = new Map<string, string>()
  /** The changes with more of these lines on one `side` than on the other. */
  function changesWith(lines: string, side: 'find' | 'replace', file = ''): SuggestedEdit[] {
    const other = side === 'find' ? 'replace' : 'find'
    const freeIn = (edit: SuggestedEdit) => free.get(`${edit.id} ${side}`) ?? saidIn(edit[side])
    const changes = linesOf(lines).flatMap((line) => {
      const words = saidIn(line)
      const changeWith = (textOf: (edit: SuggestedEdit) => string) =>
        changesOn.get(file)?.find((edit) => timesIn(textOf(edit), words) > timesIn(saidIn(edit[other]), words))
      // Words that leave a sentence which moves have moved with it.
      const change = changeWith(freeIn) ?? changeWith((edit) => saidIn(edit[side]))
      if (change) free.set(`${change.id} ${side}`, freeIn(change).replace(words, ''))
      return change ?? []
    })
    return [...new Set(changes)]
  }
  const places = new Map<SuggestedEdit, Pick<SuggestedEdit, 'movesTo' | 'standsOn' | 'standsAs' | 'outcome'>>()
  for (const { from, to, hers, now } of moved) {
    const page = pages[to]
    const takers = changesWith(hers, 'find', pages[from]?.file)
    const bringers = page?.file ? changesWith(now, 'replace', page.file) : []
    for (const taker of takers) {
      const place = places.get(taker) ?? {}
      const others = bringers.flatMap(({ id }) => (id === taker.id ? [] : id))
      if (others.length > 0) place.movesTo = [...new Set([...(place.movesTo ?? []), ...others])]
      else if (page && !page.file) {
        place.standsOn = page.name
        place.standsAs = [...linesOf(place.standsAs ?? ''), now].join(PARAGRAPH_BREAK)
        // Where no page gets it, it stays.
        if (!page.comes || !mayAdd) place.outcome = 'gone'
      }
      places.set(taker, place)
    }
  }
  // Of a paragraph that goes to a new page, a sentence may come to stand in the next one.
  const leaving = [...places].filter(([, { standsOn, movesTo }]) => standsOn && !movesTo)
  const files = new Set(leaving.map(([{ file }]) => file))
  const together = movedTogether(changes.filter(({ file }) => files.has(file)))
  for (const [taker, place] of leaving) {
    const others = together.get(taker)?.flatMap(({ id, file }) => (id !== taker.id && file === taker.file ? id : []))
    if (others?.length) place.movesTo = others
  }
  return changes.map((edit) => ({ ...edit, ...places.get(edit) }))
}
