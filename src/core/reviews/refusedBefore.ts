// What the author has refused stays so where the editor has put its paragraphs elsewhere since. They come to another page in
// her words, with what he has changed in them, and one that she has not let go to another page counts as never moved.

import type { ProjectRecord } from '../../shared/book/project'
import { alignedStretches } from '../../shared/reviews/align'
import { isMostLeft } from '../../shared/reviews/heirs'
import { lcsPairs } from '../../shared/reviews/lcs'
import { PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { hasMostOf } from '../../shared/reviews/phrases'
import type { ReviewPage } from '../../shared/reviews/review'
import { SENTENCE_GAP } from '../../shared/reviews/sentenceGaps'
import type { PageTexts } from '../../shared/reviews/tellingPassages'
import { cached } from '../../shared/values'
import { withChanges } from './changesInWordsOf'
import type { CopyPage } from './copyPages'
import { mixSearch } from './mixedParagraphs'
import { rewritten } from './rewrittenPage'
import { paragraphReader } from './wordsOfBoth'

/** Paragraphs of the editor's copy, and those that the author has in their place, by their indexes. Either may be none. */
interface Decided {
  /** Where they are in the copy. */
  place: number
  his: number[]
  hers: number[]
  isRefused: boolean
}

const hisLines = ({ decided }: CopyPage, { his }: Decided) => his.map((index) => decided[index] ?? '')
const herLines = ({ accepted }: CopyPage, { hers }: Pick<Decided, 'hers'>) => hers.map((index) => accepted[index] ?? '')

/** In the copy's order. What she has only refused to move is no other text. `kept` is what she has on any page. */
function decidedOn({ decided, accepted }: CopyPage, kept: ReadonlySet<string>): Decided[] {
  const inPlace = lcsPairs(decided, accepted)
  const [stays, staysHers] = [new Set(inPlace.map(([index]) => index)), new Set(inPlace.map(([, index]) => index))]
  const others = [...accepted.keys()].filter((index) => !staysHers.has(index))
  const moved = [...decided.entries()].flatMap(([place, line]): Decided[] => {
    if (stays.has(place) || !kept.has(line)) return []
    const at = others.findIndex((index) => accepted[index] === line)
    return [{ place, his: [place], hers: at < 0 ? [] : others.splice(at, 1), isRefused: false }]
  })
  const [movedHis, movedHers] = [moved.flatMap(({ his }) => his), moved.flatMap(({ hers }) => hers)].map(
    (indexes) => new Set(indexes),
  )
  const was = [...decided.keys()].filter((index) => !movedHis?.has(index))
  const own = [...accepted.keys()].filter((index) => !movedHers?.has(index))
  const textsOf = (lines: string[], indexes: number[]) => indexes.map((index) => lines[index] ?? '')
  const stretches = alignedStretches(textsOf(decided, was), textsOf(accepted, own), { pairLone: true })
  const inOrder = stretches.flatMap(({ kind, gone, came }): Decided[] => {
    const [his, hers] = [was.slice(...gone), own.slice(...came)]
    const isRefused = kind !== 'same'
    if (his.length !== hers.length) return [{ place: was[gone[0]] ?? decided.length, his, hers, isRefused }]
    return his.map((place, k) => ({ place, his: [place], hers: hers.slice(k, k + 1), isRefused }))
  })

  // What he had both moved and changed is beside other paragraphs there.
  const cut = new Set(inOrder.filter(({ his }) => his.length === 0))
  const paired = inOrder.map((one) => {
    if (one.hers.length > 0 || cut.size === 0) return one
    const text = textsOf(decided, one.his).join('\n')
    const isSame = ({ hers }: Decided) => {
      const own = textsOf(accepted, hers).join('\n')
      return hasMostOf(text)(own) || hasMostOf(own)(text)
    }
    const same = [...cut].find(isSame)
    return same && cut.delete(same) ? { ...one, hers: same.hers } : one
  })
  const all = [...moved, ...paired.filter((one) => one.his.length > 0 || cut.has(one))]
  return all.sort((a, b) => a.place - b.place || a.his.length - b.his.length)
}

/** Those of which the editor has put something on a page. What she has not let him cut goes with the ones around it. */
function onPage(all: readonly Decided[], isHere: (one: Decided) => boolean): Decided[] {
  const here = new Set(all.filter(isHere))
  return all.filter((one, index) => {
    if (one.his.length > 0 || here.has(one)) return here.has(one)
    const last = all.slice(0, index).findLast(({ his }) => his.length > 0)
    const next = all.slice(index).find(({ his }) => his.length > 0)
    return last && here.has(last) && (!next || here.has(next))
  })
}

/**
 * What the author has refused to move, and the editor has taken off its new page since. He may have put it back, and in her
 * book the new page has nothing to lose.
 */
function putBack(copy: readonly CopyPage[], kept: ReadonlySet<string>): ReadonlySet<string> {
  const back = copy.flatMap(({ decided, accepted, now }) => {
    const own = new Set(accepted)
    const moved = decided.filter((line) => !own.has(line) && kept.has(line))
    const left = moved.length > 0 ? (now() ?? []).filter((line) => !own.has(line)) : []
    return moved.filter((line) => !left.some((other) => isMostLeft([line], [other])))
  })
  return new Set(back)
}

/** A paragraph as the editor had it, and as the author has it. */
interface Refused {
  his: string
  hers: string
}

type DecidedOf = (page: CopyPage) => Decided[]

/** What she has not let him reword, and he has taken from its page since. */
function rewordedBefore(copy: readonly CopyPage[], decidedOf: DecidedOf): Refused[] {
  return copy.flatMap((page) => {
    const all = decidedOf(page).flatMap((one): Refused | [] => {
      const [[his = '', ...more], [hers = '', ...others]] = [hisLines(page, one), herLines(page, one)]
      return one.isRefused && his && hers && more.length + others.length === 0 ? { his, hers } : []
    })
    if (all.length === 0) return []
    const isLeft = hasMostOf(page.now()?.join('\n') ?? '')
    return all.filter(({ his }) => !isLeft(his))
  })
}

/** What she has not let him put on another page, where he had reworded it. */
function movedBefore(copy: readonly CopyPage[], decidedOf: DecidedOf): Refused[] {
  const stays = copy.flatMap((page) =>
    decidedOf(page).flatMap((one) => (one.his.length > 0 ? [] : herLines(page, one))),
  )
  if (stays.length === 0) return []
  const came = copy.flatMap((page) =>
    decidedOf(page).flatMap((one) => (one.hers.length > 0 ? [] : hisLines(page, one))),
  )
  return came.flatMap((his): Refused | [] => {
    const hers = stays.includes(his) ? undefined : stays.find(hasMostOf(his))
    return hers ? { his, hers } : []
  })
}

/** The copy with such paragraphs in her words, but for what he has changed since, on whatever page he has them. */
function movedInHerWords(copy: CopyPage[], decidedOf: DecidedOf): CopyPage[] {
  const isMixed = mixSearch(
    copy.flatMap(({ accepted }) => accepted),
    copy.flatMap(({ decided }) => decided),
  )
  const isWhole = ({ his, hers }: Refused) => !isMixed([hers], [his])
  const reworded = rewordedBefore(copy, decidedOf).filter(isWhole)
  const moved = movedBefore(copy, decidedOf).filter(isWhole)
  if (reworded.length + moved.length === 0) return copy
  const herWords = new Map(moved.map(({ his, hers }) => [his, hers]))
  return copy.map((page) => {
    const lines = page.now() ?? []
    const own = new Set(page.decided)
    const decided = page.decided.map((line) => herWords.get(line) ?? line)
    const now = lines.flatMap((line) => {
      if (own.has(line)) return herWords.get(line) ?? line
      const isHere = hasMostOf(line)
      const same = [...reworded, ...moved].find(({ his }) => isHere(his))
      return same ? withChanges([same.hers], [same.his], [line]) : line
    })
    const isSame = [...decided, ...now].join('\n') === [...page.decided, ...lines].join('\n')
    return isSame ? page : { ...page, decided, now: () => now }
  })
}

/**
 * The review's new pages without what the author has refused, and its copy as if the editor had taken that back before he put
 * its paragraphs elsewhere.
 */
export function withoutRefused(project: ProjectRecord, texts: PageTexts, copy: CopyPage[], pages: ReviewPage[]) {
  const kept = new Set(copy.flatMap(({ accepted }) => accepted))
  const decidedOf = cached((page: CopyPage) => (page.decided === page.accepted ? [] : decidedOn(page, kept)))
  const back = putBack(copy, kept)
  const read = paragraphReader(project)
  const between = project.format === 'classic' ? '\n' : PARAGRAPH_BREAK
  const newPages = pages.map((page) => {
    const paragraphs = read(page.text)
    return { page, paragraphs, lines: paragraphs.flatMap(({ words }) => words || []), isHere: hasMostOf(page.text) }
  })
  const standing = new Set(newPages.flatMap(({ lines }) => lines))

  /** Writes on the new pages what they have of this one in her words, and returns that. */
  function takenFrom(page: CopyPage, all: readonly Decided[]): Decided[] {
    if (newPages.length === 0 || !all.some(({ isRefused }) => isRefused)) return []
    const left = new Set(page.now())
    // One that he has only reworded or cut parts nothing.
    const isOnNew = (line: string) => standing.has(line) || newPages.some(({ isHere }) => isHere(line))
    const gone = all.filter((one) => {
      const lines = hisLines(page, one)
      return (
        !lines.some((line) => left.has(line)) &&
        (lines.length === 0 || [...lines, ...herLines(page, one)].some(isOnNew))
      )
    })
    for (const line of page.decided) left.delete(line)
    const isLeft = hasMostOf([...left].join('\n'))
    const own = read(texts.get(page.file) ?? '')
    return newPages.flatMap((newPage) => {
      const { paragraphs, lines, isHere } = newPage
      const stands = new Set(lines)
      // He may have put back what she had not let him cut.
      const here = onPage(gone, (one) =>
        [...hisLines(page, one), ...herLines(page, one)].some(
          (line) => stands.has(line) || (!standing.has(line) && isHere(line)),
        ),
      )
      // A title with no empty line behind it is one with the text below.
      const isTold = lines.every((line) => !line.includes('\n'))
      if (!isTold || !here.some(({ isRefused }) => isRefused)) return []
      // What came from another page is there as he has it.
      const was = here
        .filter(({ hers, isRefused }) => hers.length > 0 || isRefused)
        .flatMap((one) => hisLines(page, one))
      const other = herLines(page, { hers: here.flatMap(({ hers }) => hers).sort((a, b) => a - b) })
      newPage.paragraphs = read(rewritten(paragraphs, withChanges(other, was, lines), own, read, between))
      // Of a paragraph that he has parted, the old page has the rest.
      return here.filter((one) => !hisLines(page, one).some((line) => line.split(SENTENCE_GAP).some(isLeft)))
    })
  }

  function withoutTaken(page: CopyPage): CopyPage {
    const all = decidedOf(page)
    const isBack = (one: Decided) => [...hisLines(page, one), ...herLines(page, one)].some((line) => back.has(line))
    const taken = new Set([...takenFrom(page, all), ...all.filter(isBack)])
    if (taken.size === 0) return page
    return { ...page, decided: all.flatMap((one) => (taken.has(one) ? herLines : hisLines)(page, one)) }
  }

  return {
    copy: movedInHerWords(copy, decidedOf).map(withoutTaken),
    pages: newPages.map(({ page, paragraphs }) => {
      const text = paragraphs.map(({ written }) => written).join('')
      return text === page.text ? page : { ...page, text, returned: page.returned ?? page.text }
    }),
  }
}
