// Paragraphs that the editor has put on a new page, and in which the author has written since: they stand there as she has
// them now.

import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks, readWords } from '../../shared/pageHtml/pageBlocks'
import { keptShare } from '../../shared/reviews/heirs'
import { type Change, linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { haveSameWords, inWordsOfBoth, placeOfMoved } from '../../shared/reviews/pageMoves'
import { hasMostOf, isLong, LEAST_STANDING } from '../../shared/reviews/phrases'
import { inOwnParagraphs } from '../../shared/reviews/rebase'
import { isChange, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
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
  const isOnlyOne = others.every(({ written }) => written.trim() === found?.written.trim())
  return found && isOnlyOne && isWhole(found) ? found : undefined
}

const isPlain = ({ written, words }: Written) => written.trim() === words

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
  function ownByWords(edit: SuggestedEdit, line: string): string[] | undefined {
    if (!missing.has(line)) return [line]
    const isAnothers = edits.some((other) => other !== edit && linesTaken(other).includes(line))
    const own = !isAnothers && inOwnParagraphs(blocksOf(edit.file ?? ''), line, lookalikesOf({ ...edit, find: line }))
    return own ? linesOf(own) : undefined
  }
  return (edit: SuggestedEdit, together?: Together): Quoted[] =>
    quotedBy(edit, together).map((one) => ({ ...one, own: one.own ?? ownByWords(edit, one.line) }))
}

/** Of a paragraph, the editor may have taken only the end. */
const takenBy = (edit: SuggestedEdit) => (linesBrought(edit).length > 0 ? passagesTaken(edit) : linesTaken(edit))

/**
 * Returns whether the editor has put words of other paragraphs into one, or words of it into others. `goes` is what he takes
 * from its place, and `comes` what he puts somewhere.
 */
function mixSearch(goes: readonly string[], comes: readonly string[]): (line: string, his: string) => boolean {
  return (line, his) => {
    const isAmong = (lines: readonly string[]) =>
      hasMostOf(lines.filter((one) => one !== line && one !== his).join('\n'))
    const [cut, added] = [passagesTaken({ find: line, replace: his }), passagesTaken({ find: his, replace: line })]
    return cut.some(isAmong(comes)) || added.some(isAmong(goes))
  }
}

/**
 * The page with the paragraphs that the edits take from others as the author has them there. `rebased` are those edits in her
 * words, by id, `changed` the paragraphs of which that cannot be told, and `refused` the editor's where both have changed the
 * same words.
 */
export function withOwnParagraphs(
  project: ProjectRecord,
  texts: PageTexts,
  edits: readonly SuggestedEdit[],
  page: ReviewPage,
  copy: readonly CopyPage[],
) {
  const paragraphsOf = cached((file?: string) => writtenParagraphs(texts.get(file ?? '') ?? '', project))
  const goes = edits.filter(isChange).flatMap(takenBy)
  const missing = new Set(changedSince(page, goes, [...texts.values()]))
  const quotedBy = ownSearch(project, texts, edits, copy, missing)
  const isHere = hasMostOf(page.text)
  const ofNewPages = copy.flatMap(({ sent, accepted }) => (sent.length > 0 ? [] : accepted))
  // What ends a chapter goes with its end, and what she has made of the paragraphs of two new pages comes once.
  const comesToNew = hasMostOf(ofNewPages.join('\n'))
  const together = new Set([...edits.filter(isChange).flatMap(linesTaken).filter(comesToNew), undefined])
  const cuts = edits.filter(isChange).map((edit) => {
    const withHers = quotedBy(edit, together)
    const canGo = ({ own = [] }: Quoted) => own.every((line) => writtenAs(paragraphsOf(edit.file), line))
    const quoted = withHers.every(canGo) ? withHers : quotedBy(edit)
    const moved = quoted.filter(({ line, isTaken }) => isTaken && isHere(line))
    return { edit, quoted, moved: moved.map((one) => ({ ...one, page: edit.page })) }
  })

  const paragraphs = writtenParagraphs(page.text, project)
  const standing = paragraphs.filter(({ words }) => words)
  const words = standing.map((paragraph) => paragraph.words)
  const taken = cuts.flatMap(({ moved }) => moved)
  const isMixed = mixSearch(goes, [...edits.flatMap(linesBrought), ...ofNewPages])
  const going = new Set(cuts.flatMap(({ quoted }) => quoted.flatMap(({ isTaken, own = [] }) => (isTaken ? own : []))))
  /** Gone from its place, she may have joined it to another that stays on its page. */
  const isWithin = (line: string, file?: string) =>
    paragraphsOf(file).some(({ words }) => words.includes(line) && !going.has(words))
  /** The paragraph on the new page, and what both have made of it. What the author has deleted there comes no more. */
  function comingAs(one: (typeof taken)[number], file?: string) {
    const { line, own } = one
    const his = standing[placeOfMoved(words, taken, one) ?? -1]
    const hers = own?.flatMap((part) => writtenAs(paragraphsOf(file), part) ?? [])
    // She may have put it on another page, and written others in its place. A short one may be reworded whole.
    const isLeft = own?.length ? keptShare([line], own) >= LEAST_STANDING : !isWithin(line, file)
    const isTold = missing.has(line) || !isLong(line) || isLeft
    if (!his || !isWhole(his) || !isTold || !own || hers?.length !== own.length) return undefined
    const merged = own.length > 0 ? inWordsOfBoth(line, his.words, own) : undefined
    // What both have corrected has no marks that tell how it is written.
    const mayMerge = [his, ...hers.filter(({ words }) => !merged?.includes(words))].every(isPlain)
    const both = (mayMerge && merged) || own
    // Where both have changed the same words, hers stay.
    const refused = both === own && !haveSameWords(his.words, line) ? his.words : undefined
    if (refused && isMixed(line, refused)) return undefined
    const written = both.map((part) => hers.find(({ words }) => words === part)?.written.trim() ?? part)
    const text = written.join(project.format === 'classic' ? '\n' : PARAGRAPH_BREAK)
    return { his, text: his.written.replace(his.written.trim(), () => text), refused }
  }

  const now = new Map<Written, string>()
  const rebased = new Map<string, Change>()
  const [told, left, refused] = [new Set<string>(), new Set<string>(), new Set<string>()]
  for (const { edit, quoted, moved } of cuts) {
    const own = inOwnWords(edit, quoted)
    const changed = moved
      .filter((one) => one.own?.join('\n') !== one.line)
      .map((one) => ({ ...one, coming: comingAs(one, edit.file) }))
    const [corrected, deleted] = [
      changed.filter(({ own }) => own?.length !== 0),
      changed.filter(({ own }) => own?.length === 0),
    ]
    // Where he has joined two, each would come without what she has written in the other.
    const places = new Set(corrected.flatMap(({ coming }) => (coming && !now.has(coming.his) ? coming.his : [])))
    const isTold = own && moved.length > 0 && places.size === corrected.length
    if (isTold) rebased.set(edit.id, own)
    for (const one of [...corrected, ...deleted]) {
      const { line, own, coming } = one
      const isDeleted = deleted.includes(one)
      if (coming && (isTold || isDeleted) && !now.has(coming.his)) {
        told.add(line)
        now.set(coming.his, coming.text)
        if (coming.refused) refused.add(coming.refused)
        const before = paragraphs[paragraphs.indexOf(coming.his) - 1]
        if (!coming.text.trim() && before) now.set(before, '')
      } else if (!own?.includes(line)) left.add(line)
    }
    // Where she has deleted all that it takes, nothing is left to decide.
    const isDone = deleted.length > 0 && deleted.every(({ coming }) => coming && now.has(coming.his))
    if (isDone && deleted.length === quoted.filter(({ isTaken }) => isTaken).length)
      rebased.set(edit.id, { find: '', replace: '' })
  }
  const ownText = paragraphs.map((paragraph) => now.get(paragraph) ?? paragraph.written).join('')
  const untold = new Set([...[...missing].filter((line) => !told.has(line)), ...left])
  return { page: now.size > 0 ? { ...page, ownText } : page, rebased, changed: [...untold], refused: [...refused] }
}
