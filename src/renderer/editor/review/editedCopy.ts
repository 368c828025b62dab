// An editor's copy is never sent back. It is compared with the copy as it arrived, and the difference is the review.

import type { Node } from '@tiptap/pm/model'
import { fileNameOf } from '../../../shared/book/folders'
import type { BookFormat } from '../../../shared/book/formats'
import { displayName } from '../../../shared/book/names'
import type { PageEntry } from '../../../shared/book/pages/pages'
import { withMoves } from '../../../shared/reviews/bookMoves'
import { halfMoveSaid, tellsOfNewObject, withinLimit, YOUR_EDITOR } from '../../../shared/reviews/byHand'
import { isReviewLetterPage } from '../../../shared/reviews/conversation'
import { OBJECT } from '../../../shared/reviews/locate'
import { phrasesOf } from '../../../shared/reviews/moves'
import { pageEditsFromCopy } from '../../../shared/reviews/pageEdits'
import type { PageParagraph } from '../../../shared/reviews/pageSteps'
import { cleanReview, type ReviewDraft, type ReviewPage } from '../../../shared/reviews/review'
import { type StructureInput, structureChangesFromCopy } from '../../../shared/reviews/structureChanges'
import { linesBrought } from '../../../shared/reviews/suggestionEdits'
import { capitalized, groupBy } from '../../../shared/values'
import { findNode } from '../model/nodeQueries'
import { spreadDesignBlock } from '../pageSpread'
import type { CutPage } from './movedWords'
import { formattingChange, lacksObjects, objectChanges, strayObjects } from './objectChanges'
import { pageParagraphs, pageReader, type ReadPage, type ReadPages, struckTexts } from './pageParagraphs'
import { type Pages, pairPages, SAME_PAGE } from './pairedPages'
import { acceptInDoc } from './placing'
import { textBlocksOf } from './textBlocks'

/**
 * Builds a review draft from two sets of page texts, the copy as it arrived and as it is now.
 * Pages are first paired across renames; each pair then gives edits, or sentences about what must
 * be done by hand, while pages without a partner count as removed or new. Objects that text edits
 * cannot carry, such as pictures, are followed by applying the edits to the arrived document and
 * comparing the result with the returned one. Moves between pages are settled last, because they
 * need the edits of all pages.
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
 * Goes through the arrived pages for edits, removals and renames, then through the present ones
 * for those that are new. The draft is filled along the way, while `byHand` gathers lines that no
 * edit can place, for the search for half moves at the end.
 */
export function reviewFromEditedCopy(copy: EditedCopy): ReviewDraft {
  const { format, chapters, notes, base, now, structure, sender = YOUR_EDITOR } = copy
  const read = pageReader(format)
  const { fileNow, fileBefore } = pairPages(read, base, now, structure?.arrived.pages)
  const nameOf = (file: string) => [...chapters, ...notes].find((page) => page.file === file)?.name ?? nameOfFile(file)
  const isNote = (file: string) => notes.some((note) => note.file === file)
  // Unless the copy knows its pages, that may be a removed one under another name.
  const isNewPage = (file: string) => !!structure?.arrived.pages && !isNote(file)
  const isJoined = paragraphsJoined(read, base, now, fileBefore, isNewPage)
  const gone = goneWithObjects(read, base, (file) => now[fileNow(file) ?? ''])
  const draft: ReviewDraft = { edits: [], notPlaceable: [], pages: [], renamed: [] }
  const byHand: string[] = []

  for (const [baseFile, baseText] of Object.entries(base)) {
    const file = fileNow(baseFile)
    const text = file && now[file]
    if (!file || text === undefined) {
      const name = nameOf(baseFile)
      const { paragraphs } = read(baseText)
      // Keeps a heading at the top of the removed page and whatever has not turned up elsewhere.
      // Only the paragraphs that did turn up are cut by edits, so that accepting them completes
      // the move; the rest of the page stays in the book.
      const left = paragraphs.filter((paragraph, index) => (index === 0 && paragraph.heading) || !isJoined(paragraph))
      if (left.length < paragraphs.length) draft.edits.push(...pageEditsFromCopy(name, paragraphs, left, sender).edits)
      draft.notPlaceable.push(
        left.length < paragraphs.length
          ? `${capitalized(sender)} put words of the page “${name}” on other pages and removed it. Once you have accepted that, take it off from its … menu if you do not want it.`
          : `${capitalized(sender)} removed or renamed the page “${name}”. Ask them about it; it is not changed in your book.`,
      )
      continue
    }
    const page = nameOf(file)
    if (file !== baseFile) draft.renamed.push({ file: baseFile, from: nameOfFile(baseFile), to: page })
    if (text === baseText) continue
    // A paragraph with a picture may have come from another page. It is handed over as a node,
    // since the text of an edit has no more than a placeholder for the object.
    const come = pageOfArrived(gone, baseFile, read(text))
    const changes = pageChanges(page, read(baseText), read(text), sender, come)
    draft.edits.push(...changes.edits)
    draft.notPlaceable.push(...changes.notPlaceable)
    byHand.push(...changes.byHand)
  }

  for (const [file, text] of Object.entries(now)) {
    if (fileBefore(file) || !text.trim()) continue
    // The application wrote it, when a review was opened in the copy.
    if (isNote(file) && isReviewLetterPage(nameOf(file))) continue
    const section = isNote(file) ? notes : chapters
    const index = section.findIndex((entry) => entry.file === file)
    const entry = isNote(file) ? undefined : section[index]
    const page: ReviewPage = {
      section: isNote(file) ? 'notes' : 'book',
      name: nameOf(file),
      kind: entry?.kind ?? 'chapter',
      text,
      after: section[index - 1]?.name ?? null,
    }
    draft.pages.push(entry?.unnumbered ? { ...page, unnumbered: true } : page)
  }

  // This waits until both loops are done, as the two ends of a move may be on different pages. The
  // set holds the edit objects themselves, so the filter below must see the same objects and not
  // copies.
  const halves = halfMoves(draft.edits, byHand, base)
  draft.edits = draft.edits.filter((edit) => !halves.has(edit))
  draft.notPlaceable = withinLimit(
    [...draft.notPlaceable, ...[...halves].flatMap((edit) => halfMoveSaid(edit.page, edit, sender, 'to another page'))],
    (more) => `${more} more things to do by hand could not be listed. Ask ${sender} about them.`,
  )
  const changes = structure && structureChangesFromCopy(chapters, structure, fileNow)
  return changes ? { ...draft, structure: changes } : draft
}

/** Tells the paragraphs of a removed page that the editor has put on others. */
function paragraphsJoined(
  read: ReadPages,
  base: Pages,
  now: Pages,
  fileBefore: (file: string) => string | undefined,
  isNewPage: (file: string) => boolean,
) {
  const phrasesOn = (text = '') =>
    groupBy(
      read(text).paragraphs.flatMap(({ text }) => phrasesOf(text)),
      (phrase) => phrase,
    )
  /** Those that a page has more often than before: the removed page may have had a line that stands there too. */
  function phrasesAdded(): Set<string> {
    const phrases = Object.entries(now).flatMap(([file, text]) => {
      const before = fileBefore(file)
      // A page without a forerunner counts only if it is surely new, and a paired page only if its
      // text has changed.
      if (before === undefined ? !isNewPage(file) : base[before] === text) return []
      const had = phrasesOn(base[before ?? ''])
      // Counts decide, not mere presence: a phrase that stood on the page once and now stands
      // there twice is added, while one that stood there twice and still does is not.
      return [...phrasesOn(text)].flatMap(([phrase, each]) =>
        each.length > (had.get(phrase)?.length ?? 0) ? phrase : [],
      )
    })
    return new Set(phrases)
  }
  let added: Set<string> | undefined
  return ({ text }: PageParagraph): boolean => {
    // Worked out at the first question and then kept, so a copy from which no page was removed
    // never pays for it.
    added ??= phrasesAdded()
    const phrases = phrasesOf(text)
    const joined = phrases.filter((phrase) => added?.has(phrase))
    // A paragraph too short to give any phrase would meet the share with 0 of 0, so at least one
    // phrase must be found.
    return joined.length > 0 && joined.length >= phrases.length * SAME_PAGE
  }
}

interface GoneParagraph {
  file: string
  text: string
  node: Node
}

/** The paragraphs with pictures, fields or line breaks that have left their pages. */
function goneWithObjects(read: ReadPages, base: Pages, textNow: (file: string) => string | undefined): GoneParagraph[] {
  return Object.entries(base).flatMap(([file, was]) => {
    const now = textNow(file)
    if (now === was) return []
    const staying = new Set(read(now ?? '').paragraphs.map(({ text }) => text))
    const blocks = textBlocksOf(read(was).doc).map(({ text, node }) => ({ file, text: text.trim(), node }))
    // A paragraph whose text still stands on its own page has not left it, even if it is in
    // another place there.
    return blocks.filter(({ text }) => text.includes(OBJECT) && !staying.has(text))
  })
}

/** Those that have come from others to this page, as a page from which it takes them. */
function pageOfArrived(gone: readonly GoneParagraph[], baseFile: string, { paragraphs }: ReadPage): CutPage[] {
  const texts = new Set(paragraphs.map(({ text }) => text))
  // Its own page is passed over, as a paragraph cannot arrive from where it already was. The match
  // is by the whole text, so one that was reworded on the way is not found.
  const blocks = gone.flatMap(({ file, text, node }) => (file !== baseFile && texts.has(text) ? node : []))
  const doc = blocks[0]?.type.schema.node('doc', null, blocks)
  return doc ? [{ doc, cuts: [{ from: 0, to: doc.content.size }] }] : []
}

type Edit = ReviewDraft['edits'][number]

/** The edits that take a paragraph from its page which the author must put on another by hand: it would be lost. */
function halfMoves(edits: readonly Edit[], byHand: readonly string[], base: Pages): Set<Edit> {
  if (byHand.length === 0) return new Set()
  // The edits come first, so that an index in `tied` is also the index in `edits`. The lines to do
  // by hand follow as changes that only bring text, under an id by which a move to them can be
  // told.
  const changes = [
    ...edits.map((edit) => ({ ...edit, id: '' })),
    ...byHand.map((replace) => ({ id: 'by hand', page: '', find: '', replace, reason: '' })),
  ]
  const tied = withMoves(changes, new Map(Object.entries(base)))
  const halves = edits.filter((_, index) => tied[index]?.movesTo?.includes('by hand'))
  const left = edits.filter((edit) => !halves.includes(edit))
  // What those bring from elsewhere is to do by hand, too.
  return new Set([...halves, ...halfMoves(left, halves.flatMap(linesBrought), base)])
}

function pageChanges(
  page: string,
  was: ReadPage,
  now: ReadPage,
  sender: string,
  takenFrom: CutPage[],
): ReturnType<typeof pageEditsFromCopy> {
  if (was.doc.eq(now.doc)) return { edits: [], notPlaceable: [], byHand: [] }
  const returned = struckTexts(now.doc).size > 0 ? pageParagraphs(now.doc, struckTexts(was.doc)) : now.paragraphs
  const changes = pageEditsFromCopy(page, paragraphsToCompare(was, now), returned, sender)
  const { edits, byHand } = changes
  // What stood among words that were moved comes along.
  const hasObjects = [was.doc, now.doc].some((doc) =>
    findNode(doc, (node) => (node.isInline && !node.isText) || !!node.type.spec.code),
  )
  const placeable = () => cleanReview({ format: 1, edits }).edits.map((edit) => ({ ...edit, takenFrom }))
  // The trial runs on the arrived document with the cleaned edits, to see what accepting them
  // would give. Pages without objects skip it.
  const made = hasObjects ? acceptInDoc(was.doc, placeable()).doc : was.doc
  const missesObjects = lacksObjects(made, now.doc)
  // Sentences about a new object are dropped if the trial already has all objects of the returned
  // page, for instance because one came along from another page.
  const notPlaceable = changes.notPlaceable.filter((sentence) => missesObjects || !tellsOfNewObject(sentence))
  if (hasObjects && !notPlaceable.some(tellsOfNewObject))
    notPlaceable.push(...strayObjects(page, returned, made, sender))
  notPlaceable.push(...objectChanges(page, was.doc, now.doc, made, sender))
  // The two documents differ, or the method would have returned at its start. With no edit and no
  // sentence, formatting is what remains.
  if (edits.length + notPlaceable.length === 0)
    notPlaceable.push(
      `On “${page}”, only the formatting was changed (bold, italics, headings or layout). Ask ${sender} what they had in mind.`,
    )
  else notPlaceable.push(...formattingChange(page, was.doc, now.doc, sender))
  return { edits, notPlaceable, byHand }
}

/** The layout of a spread takes the page's pictures over. To the author, who gets no layout, they are not cut. */
function paragraphsToCompare(was: ReadPage, is: ReadPage): PageParagraph[] {
  if (!spreadDesignBlock(is.doc)) return was.paragraphs
  const held = new Set(is.paragraphs.map(({ holds }) => holds))
  // Paragraphs that hold nothing stay in the comparison, and so do those whose object is still on
  // the page. The others are left out, so that their absence does not read as a cut.
  return was.paragraphs.filter(({ holds }) => !holds || held.has(holds))
}

function nameOfFile(file: string): string {
  return displayName(fileNameOf(file))
}
