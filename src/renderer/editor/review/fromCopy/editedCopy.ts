// An editor's copy is never sent back. It is compared with the copy as it arrived, and the difference is the review.

import { Fragment, type Node } from '@tiptap/pm/model'
import type { BookFormat } from '../../../../shared/book/formats'
import { pageNameOf } from '../../../../shared/book/names'
import type { PageEntry } from '../../../../shared/book/pages/pages'
import { halfMoveSaid, withinLimit, YOUR_EDITOR } from '../../../../shared/reviews/byHand'
import { isReviewLetterPage } from '../../../../shared/reviews/conversation'
import { fewerEdits } from '../../../../shared/reviews/fromCopy/fewerEdits'
import { pageEditsFromCopy } from '../../../../shared/reviews/fromCopy/pageEdits'
import type { PageParagraph } from '../../../../shared/reviews/fromCopy/pageSteps'
import { type StructureInput, structureChangesFromCopy } from '../../../../shared/reviews/fromCopy/structureChanges'
import { withoutParts } from '../../../../shared/reviews/longEdits'
import { halfMoves } from '../../../../shared/reviews/merge/movedTogether'
import { cleanReview, type DraftEdit, type ReviewDraft, type ReviewPage } from '../../../../shared/reviews/review'
import { linesBrought } from '../../../../shared/reviews/text/lines'
import { LEAST_STANDING, phrasesOf, sharingSearch } from '../../../../shared/reviews/text/phrases'
import { compact, onlyTrue } from '../../../../shared/values'
import { is } from '../../model/nodeQueries'
import { spreadDesignBlock } from '../../pageSpread'
import { withMarksOf } from '../accepting/footnotes'
import type { CutPage } from '../accepting/movedWords'
import { acceptInDoc } from '../placing'
import { textBlocksOf } from '../textBlocks'
import { withLabelsAsSent } from './footnoteLabels'
import { formattingChange, linesLosingMore } from './formattingChange'
import { type ComparedPage, keepingObjects, objectChanges, picturesLost, strayObjects } from './objectChanges'
import { pageParagraphs, pageReader, type ReadPage, type ReadPages, struckTexts, textsIn } from './pageParagraphs'
import { type Pages, pairPages } from './pairedPages'
import { removedPages } from './removedPages'

/**
 * `base` and `now` hold page texts keyed by file: the pages as sent and as returned. A page may
 * have another file in each, so a key from one is looked up in the other through the pairing and
 * not directly. `chapters` and `notes` supply the names and order that are used for returned
 * pages.
 */
interface EditedCopy {
  format: BookFormat | undefined
  chapters: readonly PageEntry[]
  notes: readonly PageEntry[]
  base: Pages
  now: Pages
  structure?: StructureInput
  /** What the sentences for the receiver call whoever edited the copy. */
  sender?: string
}

/**
 * Pairs the pages first, then compares each page of `base` with its partner, and last builds the
 * review from all the results together. Moves between pages, lost pictures and the limit on
 * sentences can't be settled page by page, which is why nothing is put into the draft until the
 * comparisons are done.
 */
export function reviewFromEditedCopy(copy: EditedCopy): ReviewDraft {
  const { format, chapters, notes, base, now, structure, sender = YOUR_EDITOR } = copy
  const read = pageReader(format)
  const pairs = pairPages(read, base, now, structure?.arrived.pages)
  const { fileNow, fileBefore } = pairs
  const changesOnRemoved = removedPages(read, base, now, notes, pairs)
  // Creating this is cheap: the search over paragraphs gone from other pages is built on the first
  // change that brings in phrases, and then shared by all pages and by both rounds of comparison.
  const takenFrom = arrivalsFrom(read, base, (file) => now[fileNow(file) ?? ''])

  function changesOn(file: string, was: string, elsewhere?: ReadonlySet<string>): PageChanges {
    const here = fileNow(file) ?? ''
    const text = now[here]
    // A missing text means that the page has no partner in the returned copy. This has to come
    // before the equality check and the reading below, which need a text.
    if (text === undefined) return changesOnRemoved(file, nameIn(copy, file), sender)
    if (text === was) return UNCHANGED
    const returned = read(withLabelsAsSent(was, text, format))
    return pageChanges(nameIn(copy, here), read(was), returned, sender, (edit) => takenFrom(file, edit), elsewhere)
  }
  let changes = Object.entries(base).map(([file, was]) => changesOn(file, was))
  // Only once all pages are compared can it be told which pictures no change brings to another.
  const lost = picturesLost(changes.flatMap(({ compared }) => compared ?? []))
  // The second round starts again from the base texts and replaces the first round's results
  // whole. The edits are new objects, so anything that tells edits apart by identity, as `halves`
  // does below, must be worked out after this line.
  if (lost.size > 0) changes = Object.entries(base).map(([file, was]) => changesOn(file, was, lost))
  const edits = changes.flatMap((page) => page.edits)
  const byHand = changes.flatMap((page) => page.byHand)
  // An edit whose other half has to be done by hand would, if accepted alone, carry out half a
  // move. Such edits are taken out of the placeable ones below and told as sentences instead.
  const halves = halfMoves(
    edits,
    byHand.map((replace) => ({ find: '', replace })),
  )
  const pages = Object.values(base).flatMap((was, index) => {
    // `changes` was built from the entries of `base` in the same order, so the index finds the
    // page's own result. A page left without edits is dropped.
    const own = changes[index]?.edits.filter((edit) => !halves.has(edit)) ?? []
    return own.length > 0 ? { paragraphs: textsIn(read(was)), edits: own } : []
  })
  const halvesSaid = [...halves].flatMap((edit) => halfMoveSaid(edit.page, edit, sender, 'to another page'))
  return compact<ReviewDraft>({
    edits: fewerEdits(pages),
    notPlaceable: withinLimit(
      [...changes.flatMap((page) => page.notPlaceable), ...halvesSaid],
      (more) => `${more} more things to do by hand could not be listed. Ask ${sender} about them.`,
    ),
    pages: Object.keys(now).flatMap((file) => (fileBefore(file) ? [] : newPage(copy, file))),
    renamed: Object.keys(base).flatMap((file) => {
      // A removed page has no partner and falls back to its own file, so it isn't listed as
      // renamed too.
      const to = fileNow(file) ?? file
      return to === file ? [] : { file, from: pageNameOf(file), to: nameIn(copy, to) }
    }),
    structure: structure && structureChangesFromCopy(chapters, structure, fileNow),
  })
}

function nameIn({ chapters, notes }: EditedCopy, file: string): string {
  return [...chapters, ...notes].find((page) => page.file === file)?.name ?? pageNameOf(file)
}

/** One that the editor has added. */
function newPage(copy: EditedCopy, file: string): ReviewPage | [] {
  const { chapters, notes, now } = copy
  const [name, text] = [nameIn(copy, file), now[file] ?? '']
  const isNote = notes.some((note) => note.file === file)
  // The application wrote the letter, when a review was opened in the copy.
  if (!text.trim() || (isNote && isReviewLetterPage(name))) return []
  const section = isNote ? notes : chapters
  const index = section.findIndex((entry) => entry.file === file)
  const { kind = 'chapter', unnumbered } = (!isNote && section[index]) || {}
  // Null both for the first page of its section and for one that the section doesn't list: index 0
  // looks up -1 and index -1 looks up -2, and neither exists.
  const after = section[index - 1]?.name ?? null
  return compact<ReviewPage>({
    section: isNote ? 'notes' : 'book',
    name,
    kind,
    text,
    after,
    unnumbered: onlyTrue(unnumbered),
  })
}

type PageChanges = ReturnType<typeof pageEditsFromCopy> & { compared?: ComparedPage }

const UNCHANGED: PageChanges = { edits: [], notPlaceable: [], byHand: [] }

/** As a page from which a change of one takes them, the paragraphs that it brings from others, corrected or not. */
type Arrivals = (file: string, change: DraftEdit) => CutPage[]

function arrivalsFrom(read: ReadPages, base: Pages, textNow: (file: string) => string | undefined): Arrivals {
  let sharing: ReturnType<typeof goneSharing> | undefined
  function goneSharing() {
    // Pages that came back with the same text are skipped, since no paragraph can have left them.
    // A removed page has no text now, so its paragraphs count as gone.
    const gone = Object.entries(base).flatMap(([file, was]) => (textNow(file) === was ? [] : goneFrom(file, was)))
    return sharingSearch(gone, ({ phrases }) => phrases)
  }
  function goneFrom(file: string, was: string) {
    // Texts are compared whole, so a paragraph that was merely corrected on its own page counts as
    // gone too. The threshold on shared phrases decides later whether it really arrived elsewhere.
    const staying = new Set(read(textNow(file) ?? '').paragraphs.map(({ text }) => text))
    const { doc } = read(was)
    const rawBlocks = doc.children.filter((node) => is(node, 'rawBlock'))
    const blocks = textBlocksOf(doc).filter(({ text, note }) => !note && !staying.has(text.trim()))
    return blocks.map(({ text, node, pos }) => ({
      file,
      phrases: phrasesOf(text),
      /** With the list or quotation around it, and the page's footnotes. */
      alone: () => doc.copy(doc.cut(pos - 1, pos + node.content.size + 1).content.append(Fragment.from(rawBlocks))),
    }))
  }
  return (file, change) => {
    const phrases = linesBrought(change).flatMap(phrasesOf)
    if (phrases.length > 0) sharing ??= goneSharing()
    return [...(sharing?.(phrases) ?? [])].flatMap(([{ file: from, phrases, alone }, count]) => {
      // `phrases` here are those of the gone paragraph and hide the change's own. The share is
      // therefore measured against the paragraph that left: a long change that brings in several
      // paragraphs can still match each of them.
      if (from === file || count < phrases.length * LEAST_STANDING) return []
      const doc = alone()
      return { doc, cuts: [{ from: 0, to: doc.content.size }] }
    })
  }
}

function pageChanges(
  page: string,
  was: ReadPage,
  now: ReadPage,
  sender: string,
  takenFrom: (edit: DraftEdit) => CutPage[],
  elsewhere: ReadonlySet<string> = new Set(),
): PageChanges {
  // The texts differed, but they can still read as the same document, for example when just the
  // way of writing it down has changed.
  if (was.doc.eq(now.doc)) return UNCHANGED
  const returned = struckTexts(now.doc).size > 0 ? pageParagraphs(now.doc, struckTexts(was.doc)) : now.paragraphs
  const changes = pageEditsFromCopy(page, paragraphsToCompare(was, now), returned, sender)
  // What stood among words that were moved comes along. To see how takes long, and most pages have nothing to lose.
  const accept = (edits: DraftEdit[]) => {
    const fewer = fewerEdits([{ paragraphs: textsIn(was), edits }])
    const kept = withoutParts(cleanReview({ format: 1, edits: fewer }).edits)
    const placeable = kept.map((edit) => ({ ...edit, takenFrom: takenFrom(edit) }))
    return withMarksOf(now.doc, acceptInDoc(was.doc, placeable).doc)
  }
  const losing = linesLosingMore(changes.edits, was.doc, now.doc)
  // When lines are found that lose more, nothing is tried out: `made` stays the page as it was,
  // stray objects aren't looked for, and `compared` is left undefined, so the page takes no part
  // in finding lost pictures.
  const mustTry = !losing
  const wanted = mustTry ? accept(changes.edits) : was.doc
  const edits = mustTry
    ? keepingObjects(changes.edits, { was: was.doc, now: now.doc, made: wanted }, elsewhere)
    : changes.edits
  // Compared by identity: if `keepingObjects` hands back the same array, the first trial still
  // holds and the slow step isn't repeated.
  const made = edits === changes.edits ? wanted : accept(edits)
  const notPlaceable = [...changes.notPlaceable]
  if (mustTry) notPlaceable.push(...strayObjects(page, was.doc, now.doc, made, sender))
  notPlaceable.push(...objectChanges(page, made, now.doc, sender, elsewhere))
  // Formatting is judged against `made`, so that what the edits already bring isn't reported
  // again. With no edit and nothing to do by hand, one general sentence is enough, and just if the
  // documents still differ after `asFormatted`.
  if (edits.length + notPlaceable.length > 0)
    notPlaceable.push(...formattingChange(page, made, now.doc, sender, losing))
  else if (!asFormatted(was.doc).eq(asFormatted(now.doc)))
    notPlaceable.push(
      `On “${page}”, only the formatting was changed (bold, italics, headings or layout). Ask ${sender} what they had in mind.`,
    )
  const compared = mustTry ? { was: was.doc, now: now.doc, made } : undefined
  return { edits, notPlaceable, byHand: changes.byHand, compared }
}

/** Without the Notes, of which the editor may have deleted some, and the space that a cut leaves at a paragraph's end. */
function asFormatted(node: Node): Node {
  if (node.isTextblock)
    return node.cut(0, node.content.size - (/\s*$/.exec(node.lastChild?.text ?? '')?.[0].length ?? 0))
  if (node.isLeaf) return node
  return node.copy(Fragment.from(node.children.filter((child) => !is(child, 'note')).map(asFormatted)))
}

/** The layout of a spread takes the page's pictures over. To the author, who gets no layout, they are not cut. */
function paragraphsToCompare(was: ReadPage, is: ReadPage): PageParagraph[] {
  // With a spread, paragraphs that hold something no longer found in the returned page are left
  // out of the comparison, so their absence doesn't become a deletion. Paragraphs that hold
  // nothing always stay in, and text cut from a spread is still noticed.
  if (!spreadDesignBlock(is.doc)) return was.paragraphs
  const held = new Set(is.paragraphs.map(({ holds }) => holds))
  return was.paragraphs.filter(({ holds }) => !holds || held.has(holds))
}
