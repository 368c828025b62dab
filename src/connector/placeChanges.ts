// Which of an AI app's changes the author will see on her pages, and what becomes of the others.

import { randomUUID } from 'node:crypto'
import { waitingInInbox } from '../core/ai/waitingInInbox'
import { currentEditorReview } from '../core/reviews/undecided'
import type { PageEntry } from '../shared/book/pages/pages'
import type { ProjectRecord } from '../shared/book/project'
import { errorText, refuse } from '../shared/errors'
import { fixedTexts, pageBlocks } from '../shared/pageHtml/pageBlocks'
import { findPlaces, locateFind, OBJECT, type TextBlock } from '../shared/reviews/locate'
import { type Placement, placeEdits } from '../shared/reviews/placeEdits'
import { cleanReview, isChange, type SuggestedEdit } from '../shared/reviews/review'
import { BREAK, suggestionEdits } from '../shared/reviews/suggestionEdits'
import { asRecord, asText, cached, clipText, cutPlainText, groupsOf, onlyTrue, squeeze } from '../shared/values'
import { quoted, sameName } from './books'
import { findPage, listedName, pagesOf, readInside } from './pages'
import type { BookCall } from './tool'

const MAX_LENGTHS = { find: 4000, replace: 8000 }
/** A translation replaces whole paragraphs. */
const MAX_LENGTHS_TRANSLATION = { find: 20_000, replace: 40_000 }
const MAX_REASON = 2000

const lineCount = (text: string) => text.split('\n').length

type PageWords = readonly TextBlock[]

/** Reads each page once, since a call may have thousands of changes. */
function pageReader({ book }: BookCall) {
  const textOf = (page: PageEntry) => readInside(book, page) ?? ''
  const wordsOf = cached((page: PageEntry): PageWords => pageBlocks(textOf(page), book.format))
  const fixedOf = cached((page: PageEntry) => fixedTexts(textOf(page), book.format).map(squeeze).join('\n'))
  const withoutObjects = cached((page: PageEntry) =>
    wordsOf(page)
      .flatMap(({ text }) =>
        text.includes(OBJECT) ? ['', ' '].map((gap) => squeeze(text.replaceAll(OBJECT, gap))) : [],
      )
      .join('\n'),
  )
  return {
    wordsOf,
    /** Whether the words stand where no suggestion can change them, such as in a caption. */
    isFixed: (page: PageEntry, find: string) => !!find.trim() && fixedOf(page).includes(squeeze(find)),
    /** What to send instead of words that were copied from the page's text as it is saved. */
    hintFor(page: PageEntry, find: string): string {
      const read = pageBlocks(find.trim(), book.format)
        .map(({ text }) => text)
        .join('\n')
      const written = read.includes(OBJECT) ? read.replaceAll(OBJECT, ' ') : find
      const bare = squeeze(written.replace(/\[\^[^\]]*\]|<\/?\w+>/g, ''))
      if (bare && withoutObjects(page).includes(bare)) return PARTED
      if (LINE_MARK.test(find) && quotes(wordsOf(page), read)) return asPageHas(read) + LEAVE_OUT
      // Without marks, it differs in its quotes or spaces alone.
      const [place] = /[*`]/.test(find) ? [] : findPlaces(wordsOf(page), find)
      return place ? asPageHas(place.original) : ''
    },
  }
}

type PageReader = ReturnType<typeof pageReader>

const onOneLine = (text: string) => text.replace(BREAK, '\n')
const quotedOn = ({ page, find }: Pick<SuggestedEdit, 'page' | 'find'>) => `${page}: “${find.slice(0, 80)}”`

/** Whether the words stand there as written, with nothing skipped between them. */
const quotes = (words: PageWords, find: string) =>
  findPlaces(words, find).some(({ original }) => onOneLine(original) === onOneLine(find))

/** A list's number or bullet, the mark of a quotation, or the end of a line, which may be in a paragraph. */
const LINE_MARK = /^\s*(?:\d+[.)]|[-+*>])\s|\n/m
const asPageHas = (words: string) => ` The page has it as “${clipText(words)}”.`

const LEAVE_OUT =
  ' Leave list numbers, bullets, quotation marks (>) and the line ends inside a paragraph out of the old and the new words.'

const PARTED =
  ' A line break, a footnote’s mark or a tag stands between these words. Send the words on each side of it as a change of their own.'

/** Refuses with the reason why the change is none for this page. Its page has the listed name. */
function editOf(
  change: Record<string, unknown>,
  call: BookCall,
  { wordsOf, isFixed, hintFor }: PageReader,
): SuggestedEdit {
  const { translation } = call.book
  const comment = onlyTrue(change.comment)
  const find = asText(change.find)
  const replace = comment ? find : asText(change.replace)
  const page = findPage(call.book, change.page, call.withPrivate)
  const most = translation ? MAX_LENGTHS_TRANSLATION : MAX_LENGTHS
  const name = listedName(call.book, page)
  const where = quotedOn({ page: name, find })

  if (find.length > most.find || replace.length > most.replace)
    refuse(`${name}: a change of more than ${most.find} characters is too long; split it into smaller ones.`)
  // The window would find them without regard to marks and quotes, and put the new words in with the marks.
  if (!quotes(wordsOf(page), find) && (findPlaces(wordsOf(page), find).length > 0 || !isFixed(page, find)))
    refuse(
      `${where} is not on the page as written (match the words exactly, without Markdown marks).${hintFor(page, find)}`,
    )
  if (translation && lineCount(replace) !== lineCount(find))
    refuse(
      `${where}: this book is a translation, which keeps one paragraph for one paragraph with its original. Put no new line in the new words (and change one paragraph at a time).`,
    )
  if (!comment && replace === find) refuse(`${where}: the new words are the same as the old.`)
  // A review names its pages without their part, and the words alone tell pages of one name apart.
  const pages = pagesOf(call.book, call.withPrivate)
  const namesakes = pages.slice(0, pages.indexOf(page)).filter((other) => sameName(other.name, page.name))
  const other = namesakes.find((other) => findPlaces(wordsOf(other), find).length > 0)
  if (other) refuse(`${where} stands on ${quoted(listedName(call.book, other))} too. Give more of the words around it.`)
  return { id: randomUUID(), page: name, find, replace, reason: cutPlainText(change.reason, MAX_REASON), comment }
}

/** Undefined for an edit that will show on its page. */
function whyNotPlaced(
  edit: SuggestedEdit,
  { status }: Pick<Placement, 'status'>,
  words: PageWords,
): string | undefined {
  if (status === 'placed') return undefined
  if (status === 'accepted') return `${quotedOn(edit)}: the new words are on the page already.`
  const times = findPlaces(words, edit.find).length
  const why = times > 1 ? `stands ${times} times on the page` : 'could be another line of the page'
  const kept = edit.comment ? ' The remark is in the letter alone.' : ''
  return `${quotedOn(edit)} ${why}. Give more of the words around it, so that they stand there once.${kept}`
}

/** Also of the suggestions that wait for the book to be opened. */
async function undecidedIn(book: ProjectRecord): Promise<SuggestedEdit[]> {
  const review = await currentEditorReview(book)
  const taken = review ? [review, ...(review.earlier ?? [])] : []
  return [...taken, ...(await waitingInInbox(book, 'review', cleanReview))]
    .flatMap(({ edits }) => edits)
    .filter((edit) => isChange(edit) && !edit.outcome)
}

/** Where on the page a change takes words out or puts some in. */
function spansOf(placement?: Placement): { from: number; to: number }[] {
  if (placement?.status !== 'placed') return []
  const { at, replace } = placement
  return suggestionEdits(at.original, replace).map(({ from, to }) => ({ from: at.from + from, to: at.from + to }))
}

interface Placed {
  edits: SuggestedEdit[]
  /** For the letter: the changes of words that no suggestion can change. */
  byHand: SuggestedEdit[]
  /** Names those of `edits` that show only once an earlier change of the same words is decided. */
  hidden: string[]
  misses: string[]
}

export async function placeChanges(changes: unknown[], call: BookCall): Promise<Placed> {
  const undecided = await undecidedIn(call.book)
  const reader = pageReader(call)
  const edits: SuggestedEdit[] = []
  const misses: string[] = []
  for (const change of changes) {
    try {
      edits.push(editOf(asRecord(change), call, reader))
    } catch (failure) {
      misses.push(errorText(failure))
    }
  }

  // As the window will place them: changes that share their words take one place each.
  const plainNames = new Map<string, string>()
  const unplaced = new Map<SuggestedEdit, string>()
  const byHand = new Set<SuggestedEdit>()
  const hidden = new Set<string>()
  for (const ofPage of groupsOf(edits, ({ page }) => page)) {
    const listed = ofPage[0].page
    const page = findPage(call.book, listed, call.withPrivate)
    plainNames.set(listed, page.name)
    const words = reader.wordsOf(page)
    for (const edit of ofPage) if (findPlaces(words, edit.find).length === 0) byHand.add(edit)
    const shown = ofPage.filter((edit) => !byHand.has(edit))
    const changed = shown.filter(({ comment }) => !comment)
    const placements = new Map(placeEdits(words, changed).map((placement, index) => [changed[index], placement]))
    for (const edit of shown) {
      const why = whyNotPlaced(edit, placements.get(edit) ?? locateFind(words, edit.find), words)
      if (why) unplaced.set(edit, why)
    }
    // The window marks only one change of the same words at a time.
    const earlier = undecided.filter((edit) => (edit.file ? edit.file === page.file : edit.page === page.name))
    const taken = placeEdits(words, earlier).flatMap(spansOf)
    for (const edit of changed) {
      const own = spansOf(placements.get(edit))
      const isTaken = own.some((one) => taken.some((other) => one.from <= other.to && other.from <= one.to))
      if (isTaken) hidden.add(quotedOn(edit))
      taken.push(...own)
    }
  }
  const named = (edit: SuggestedEdit) => ({ ...edit, page: plainNames.get(edit.page) ?? edit.page })
  return {
    edits: edits.filter((edit) => !byHand.has(edit) && (edit.comment || !unplaced.has(edit))).map(named),
    byHand: [...byHand].map(named),
    hidden: [...hidden],
    misses: [...misses, ...new Set(unplaced.values())],
  }
}
