// Paragraphs that the editor has put on a new page, and in which the author has written since: they stand there as she has
// them now.

import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks, readWords } from '../../shared/pageHtml/pageBlocks'
import { isMostLeft, keptShare } from '../../shared/reviews/heirs'
import { type Change, linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { locateFind } from '../../shared/reviews/locate'
import { merged } from '../../shared/reviews/merge'
import { haveSameWords, placeOfMoved } from '../../shared/reviews/pageMoves'
import { hasMostOf, isLong, LEAST_STANDING, phrasesOf, sharingSearch, wordsIn } from '../../shared/reviews/phrases'
import { inOwnParagraphs } from '../../shared/reviews/rebase'
import { isChange, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { SENTENCE_GAP } from '../../shared/reviews/sentenceGaps'
import type { PageTexts } from '../../shared/reviews/tellingPassages'
import { cached } from '../../shared/values'
import { type CopyPage, lookalikeSearch } from './copyPages'
import { passagesTaken } from './movedSince'
import { inOwnWords, type Quoted, quoteSearch, type Together } from './ownPlaces'
import { changedSince } from './reviewPages'

/** A paragraph as it is written in its page's file, or what stands between two, and its words. */
interface Written {
  written: string
  words: string
}

function writtenParagraphs(text: string, { format }: ProjectRecord): Written[] {
  const pieces = text.split(format === 'classic' ? /(\n+)/ : /(\n\s*\n)/)
  return pieces.map((written) => ({ written, words: written.trim() && readWords(written, format).trim() }))
}

/** A footnote's text is elsewhere, and may be another one on the new page. */
const isWhole = ({ written }: Written) => !written.includes('[^')

/** The first with these words, unless another has them in italics. */
function writtenAs(paragraphs: readonly Written[], words: string): Written | undefined {
  const [found, ...others] = paragraphs.filter((paragraph) => paragraph.words === words)
  if (!found) {
    // She has joined it to another.
    const isPart = paragraphs.some((paragraph) => isPlain(paragraph) && paragraph.words.includes(words))
    return isPart ? { written: words, words } : undefined
  }
  const isOnlyOne = others.every(({ written }) => written.trim() === found.written.trim())
  return isOnlyOne && isWhole(found) ? found : undefined
}

const isPlain = ({ written, words }: Written) => written.trim() === words

/** What the author has joined to one of the others. */
const partsBeside = (text: string, others: readonly string[]) =>
  others.flatMap((other) => {
    if (text.startsWith(`${other} `)) return text.slice(other.length + 1)
    return text.endsWith(` ${other}`) ? text.slice(0, -other.length - 1) : []
  })

/** As `quoteSearch`, but a paragraph whose place does not tell is told by its words. `missing` are those that no page has. */
function ownSearch(
  project: ProjectRecord,
  texts: PageTexts,
  edits: readonly SuggestedEdit[],
  copy: readonly CopyPage[],
  missing: ReadonlySet<string>,
) {
  const blocksOf = cached((file: string) => pageBlocks(texts.get(file) ?? '', project.format))
  const lookalikesOf = lookalikeSearch(project, texts, edits, copy)
  const quotedBy = quoteSearch(project, texts, copy)
  const isInBook = hasMostOf(missing.size > 0 ? [...texts.values()].join('\n') : '')
  function ownByWords(edit: SuggestedEdit, line: string): string[] | undefined {
    if (!missing.has(line)) return [line]
    // She has deleted it, whatever she has made of those around it.
    if (edit.file && edit.find === line && !line.split(SENTENCE_GAP).some(isInBook)) return []
    const lookalikes = lookalikesOf({ ...edit, find: line })
    const blocks = blocksOf(edit.file ?? '')
    const isAnothers = edits.some((other) => other !== edit && linesTaken(other).includes(line))
    const own = isAnothers ? undefined : inOwnParagraphs(blocks, line, lookalikes)
    if (own) return linesOf(own)
    const [part, second] = blocks
      .flatMap(({ text }) => partsBeside(text, lookalikes))
      .filter((one) => isMostLeft([line], [one]) && isMostLeft([one], [line]))
    return part && !second ? [part] : undefined
  }
  return (edit: SuggestedEdit, together?: Together): Quoted[] =>
    quotedBy(edit, together).map((one) => ({ ...one, own: one.own ?? ownByWords(edit, one.line) }))
}

/** Of a paragraph, the editor may have taken only the end. */
const takenBy = (edit: SuggestedEdit) => (linesBrought(edit).length > 0 ? passagesTaken(edit) : linesTaken(edit))

/**
 * Returns whether the editor has put words of other paragraphs among these, or words of these into others. `goes` is what he
 * takes from its place, and `comes` what he puts somewhere.
 */
function mixSearch(goes: readonly string[], comes: readonly string[]) {
  return (sent: readonly string[], his: readonly string[]): boolean => {
    const own = new Set([...sent, ...his])
    const isAmong = (lines: readonly string[]) => hasMostOf(lines.filter((line) => !own.has(line)).join('\n'))
    const [find, replace] = [sent, his].map((lines) => lines.join(PARAGRAPH_BREAK)) as [string, string]
    return (
      passagesTaken({ find, replace }).some(isAmong(comes)) ||
      passagesTaken({ find: replace, replace: find }).some(isAmong(goes))
    )
  }
}

/** A paragraph that an edit takes from its page. */
interface Taken extends Quoted {
  page: string
  file?: string
  /** Whether the edit can be put into the author's words. */
  isTold: boolean
}

const isChanged = ({ line, own }: Taken) => own?.join('\n') !== line

/** Those that belong together, as one of the two has joined them. */
function joined(all: readonly Taken[], areJoined: (one: Taken, other: Taken) => boolean): Taken[][] {
  let groups: Taken[][] = []
  for (const one of all) {
    const isNear = (group: Taken[]) => group.some((other) => areJoined(other, one))
    groups = [...groups.filter((group) => !isNear(group)), [...groups.filter(isNear).flat(), one]]
  }
  return groups
}

/** Whether the author has joined the other paragraph, of which nothing stands in its own place, to what she has made of one. */
const hasJoined = (one: Taken, other: Taken) =>
  one !== other &&
  one.file === other.file &&
  other.own?.length === 0 &&
  !!one.own?.some((own) => hasMostOf(own)(other.line))

/** Whether all of the author's words are there, but for those that the editor has cut. */
function hasHers(now: readonly string[], sent: readonly string[], his: readonly string[], own: readonly string[]) {
  const wordsOf = (lines: readonly string[]) => new Set(wordsIn(lines.join('\n')))
  const [has, had, left] = [wordsOf(now), wordsOf(sent), wordsOf(his)]
  return [...wordsOf(own)].every((word) => has.has(word) || (had.has(word) && !left.has(word)))
}

/** Returns where the editor has put one of the paragraphs that he has `taken` among these of his, be it corrected or parted. */
function placeSearch(lines: readonly string[], taken: readonly Taken[]) {
  const sharing = sharingSearch([...lines.keys()], (index) => phrasesOf(lines[index] ?? ''))
  const others = new Set(taken.map(({ line }) => line))
  return cached((one: Taken): number[] => {
    const at = placeOfMoved(lines, taken, one) ?? -1
    if (haveSameWords(lines[at] ?? '', one.line)) return [at]
    const isPart = (index: number) => {
      const line = lines[index] ?? ''
      const isOthers = others.has(line) || !(isLong(line) || index === at || one.line.includes(line))
      return !isOthers && (isMostLeft([line], [one.line]) || (index === at && hasMostOf(line)(one.line)))
    }
    // One corrected word leaves few phrases of a short paragraph.
    const like = new Set([at, ...sharing(phrasesOf(one.line)).keys()])
    return [...like].filter(isPart).sort((a, b) => a - b)
  })
}

/**
 * The new pages with the paragraphs that the edits take from others as the author has them there. `rebased` are those edits in
 * her words, by id, `changed` the paragraphs of which that cannot be told, and `refused` the editor's where both have changed
 * the same words.
 */
export function withOwnParagraphs(
  project: ProjectRecord,
  texts: PageTexts,
  edits: readonly SuggestedEdit[],
  pages: readonly ReviewPage[],
  copy: readonly CopyPage[],
) {
  const paragraphsOf = cached((file?: string) => writtenParagraphs(texts.get(file ?? '') ?? '', project))
  const blocksOf = cached((file: string) => pageBlocks(texts.get(file) ?? '', project.format))
  const changes = edits.filter(isChange)
  const goes = changes.flatMap(takenBy)
  const changedOn = pages.map((page) => changedSince(page, goes, [...texts.values()]))
  const missing = new Set(changedOn.flat())
  const quotedBy = ownSearch(project, texts, edits, copy, missing)
  const ofNewPages = copy.flatMap(({ sent, accepted }) => (sent.length > 0 ? [] : accepted))
  // What ends a chapter goes with its end, and what she has made of the paragraphs of two new pages comes once.
  const isNew = hasMostOf(ofNewPages.join('\n'))
  const comesToNew = (line: string) => [line, ...line.split(SENTENCE_GAP).filter(isLong)].some(isNew)
  const together = new Set([...changes.flatMap(linesTaken).filter(comesToNew), undefined])
  const cuts = changes.map((edit) => {
    const withHers = quotedBy(edit, together)
    const canGo = ({ own = [] }: Quoted) => own.every((line) => writtenAs(paragraphsOf(edit.file), line))
    const quoted = withHers.every(canGo) ? withHers : quotedBy(edit)
    const find = quoted.flatMap(({ own = [] }) => own).join(PARAGRAPH_BREAK)
    const isTold =
      quoted.every(({ own }) => own) && (!find || locateFind(blocksOf(edit.file ?? ''), find).status === 'placed')
    return { edit, quoted: quoted.map((one): Taken => ({ ...one, page: edit.page, file: edit.file, isTold })) }
  })

  const written = pages.map((page) => writtenParagraphs(page.text, project))
  const standing = written.flatMap((paragraphs) => paragraphs.filter(({ words }) => words))
  const lines = standing.map(({ words }) => words)
  const areHere = pages.map(({ text }) => hasMostOf(text))
  const all = cuts.flatMap(({ quoted }) => quoted.filter(({ isTaken }) => isTaken))
  const placesOf = placeSearch(lines, all)
  const isMoved = (one: Taken) =>
    missing.has(one.line) || areHere.some((isHere) => isHere(one.line)) || (isChanged(one) && placesOf(one).length > 0)
  const taken = all.filter(isMoved)
  const isMixed = mixSearch(goes, [...edits.flatMap(linesBrought), ...ofNewPages])
  const isWithin = ({ line, file }: Taken) => paragraphsOf(file).some(({ words }) => words.includes(line))

  /** What both have made of paragraphs that belong together. Undefined if that cannot be told. */
  function comingAs(group: readonly Taken[], places: readonly number[]) {
    const his = places.flatMap((index) => standing[index] ?? [])
    const isGone = (one: Taken) => one.own?.length === 0 && !group.some((other) => hasJoined(other, one))
    const [gone, left] = [group.filter(isGone), group.filter((one) => !isGone(one))]
    // She may have put it on another page, and written others in its place. A short one may be reworded whole.
    const isLeft = (one: Taken) =>
      missing.has(one.line) ||
      !isLong(one.line) ||
      (isGone(one) ? !isWithin(one) : !one.own?.length || keptShare([one.line], one.own) >= LEAST_STANDING)
    const hers = left.flatMap(({ own = [], file }) => own.map((part) => writtenAs(paragraphsOf(file), part)))
    if (his.length === 0 || !his.every(isWhole) || !group.every(isLeft) || !left.every(({ isTold }) => isTold))
      return undefined
    const [sent, own] = [left.map(({ line }) => line), left.flatMap(({ own = [] }) => own)]
    const [all, asHis] = [group.map(({ line }) => line), his.map(({ words }) => words)]
    // What she has deleted comes no more.
    const wished = gone.reduce<string[] | undefined>(
      (now, { line }) => (now?.some((one) => one.includes(line)) ? merged([line], [], now) : undefined),
      asHis,
    )
    const inBoth = wished && (sent.length > 0 ? merged(sent, wished, own) : wished)
    const known = [...his, ...hers.flatMap((one) => one ?? [])]
    if (known.length < his.length + hers.length) return undefined
    // What both have corrected has no marks that tell how it is written.
    const mayMerge = inBoth && known.every((one) => isPlain(one) || inBoth.includes(one.words))
    const both = mayMerge && hasHers(inBoth, sent, wished, own) ? inBoth : own
    // Where both have changed the same words, hers stay.
    const refused = both === inBoth || haveSameWords(asHis.join(' '), all.join(' ')) ? [] : asHis
    if (refused.length > 0 && isMixed(all, asHis)) return undefined
    return { both: both.map((part) => known.find(({ words }) => words === part)?.written.trim() ?? part), refused }
  }

  const now = new Map<Written | undefined, string>()
  const [came, refused] = [new Set<Taken>(), new Set<string>()]
  const before = new Map(written.flatMap((paragraphs) => paragraphs.map((one, k) => [one, paragraphs[k - 1]] as const)))
  const ofChanged = hasMostOf([...new Set(taken.filter(isChanged).flatMap(placesOf))].map((at) => lines[at]).join('\n'))
  const areJoined = (one: Taken, other: Taken) =>
    hasJoined(one, other) || hasJoined(other, one) || placesOf(one).some((at) => placesOf(other).includes(at))
  const involved = taken.filter((one) => isChanged(one) || ofChanged(one.line))
  for (const group of joined(involved, areJoined)) {
    const places = [...new Set(group.flatMap(placesOf))].sort((a, b) => a - b)
    const coming = group.some(isChanged) ? comingAs(group, places) : undefined
    if (!coming) continue
    const { both } = coming
    for (const one of group) came.add(one)
    for (const words of coming.refused) refused.add(words)
    for (const [k, at] of places.entries()) {
      const place = standing[at] as Written
      const parts = both.length === places.length ? both.slice(k, k + 1) : k === 0 ? both : []
      const text = parts.join(project.format === 'classic' ? '\n' : PARAGRAPH_BREAK)
      now.set(
        place,
        place.written.replace(place.written.trim(), () => text),
      )
      if (!text) now.set(before.get(place), '')
    }
  }

  const rebased = new Map<string, Change>()
  for (const { edit, quoted } of cuts) {
    const going = quoted.filter(({ isTaken }) => isTaken)
    const stays = (one: Taken) => isChanged(one) && !came.has(one)
    const own = inOwnWords(
      edit,
      quoted.map((one) => ({ ...one, isTaken: one.isTaken && !stays(one) })),
    )
    // Where she has deleted all that it takes, nothing is left to decide.
    if (going.length > 0 && going.every((one) => came.has(one) && one.own?.length === 0))
      rebased.set(edit.id, { find: '', replace: '' })
    else if (own && going.some((one) => taken.includes(one) && !stays(one))) rebased.set(edit.id, own)
  }
  const told = new Set([...came].map(({ line }) => line))
  const left = taken.filter((one) => isChanged(one) && !came.has(one) && !one.own?.includes(one.line))
  const planned = pages.map((page, k) => {
    const paragraphs = written[k] ?? []
    const ownText = paragraphs.map((paragraph) => now.get(paragraph) ?? paragraph.written).join('')
    const isOnPage = (one: Taken) =>
      placesOf(one).some((at) => paragraphs.includes(standing[at] as Written)) || areHere[k]?.(one.line)
    const changed = [
      ...(changedOn[k] ?? []).filter((line) => !told.has(line)),
      ...left.flatMap((one) => (isOnPage(one) ? one.line : [])),
    ]
    return {
      page: ownText === page.text ? page : { ...page, ownText },
      changed: [...new Set(changed)],
      refused: [...refused].filter((words) => paragraphs.some((one) => one.words === words)),
    }
  })
  return { planned, rebased }
}
