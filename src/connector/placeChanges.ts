// Which of an AI app's changes the author will see on her pages, and what becomes of the others.

import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { waitingInInbox } from '../core/ai/waitingInInbox'
import { currentEditorReview } from '../core/reviews/undecided'
import { inWholeParagraphs } from '../core/reviews/widerQuotes'
import type { PageEntry } from '../shared/book/pages/pages'
import type { ProjectRecord } from '../shared/book/project'
import { errorText, refuse } from '../shared/errors'
import { fixedTexts, LOOKS, looksAt, pageBlocks, type ReadBlock, readWords } from '../shared/pageHtml/pageBlocks'
import { movedTogether } from '../shared/reviews/merge/movedTogether'
import { ownQuotes } from '../shared/reviews/ownQuotes'
import { editsClash } from '../shared/reviews/placing/clashingEdits'
import { type Placement, placeEdit, placeEdits } from '../shared/reviews/placing/placeEdits'
import { printsMarks } from '../shared/reviews/printedMarks'
import { cleanReview, isChange, isUndecided, type SuggestedEdit, withoutOuterBreaks } from '../shared/reviews/review'
import { italicRanges, withoutBold } from '../shared/reviews/text/emphasis'
import { BREAK, type Change } from '../shared/reviews/text/lines'
import { asVerse, countObjects, findPlaces, locateFind, OBJECT, timesWritten } from '../shared/reviews/text/locate'
import { suggestionEdits, type TextEdit, withEditsMade } from '../shared/reviews/text/suggestionEdits'
import { withWholeWords } from '../shared/reviews/text/wholeWords'
import { wordTokens } from '../shared/reviews/text/wordDiff'
import {
  asRecord,
  asText,
  cached,
  clipText,
  cutPlainText,
  groupsOf,
  onlyTrue,
  plainText,
  squeeze,
  withoutOverrides,
} from '../shared/values'
import { quoted, sameName } from './books'
import { findPage, listedName, pagesOf, readInside } from './pages'
import type { BookCall } from './tool'

const MAX_LENGTHS = { find: 4000, replace: 8000 }
/** A translation replaces whole paragraphs. */
const MAX_LENGTHS_TRANSLATION = { find: 20_000, replace: 40_000 }
const MAX_REASON = 2000

const lineCount = (text: string) => text.split('\n').length

type PageWords = readonly ReadBlock[]

/** Reads each page once, since a call may have thousands of changes. */
function pageReader({ book, pagesRead }: BookCall) {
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
    /** As the AI app has last read them. */
    wordsRead: cached((page: PageEntry): PageWords => {
      const read = pagesRead.get(join(book.folder, page.file)) ?? textOf(page)
      return read === textOf(page) ? wordsOf(page) : pageBlocks(read, book.format)
    }),
    ownQuotesOn: cached((page: PageEntry) => ownQuotes(wordsOf(page))),
    /** Whether the words stand where no suggestion can change them, such as in a caption. */
    isFixed: (page: PageEntry, find: string) => !!find.trim() && fixedOf(page).includes(squeeze(find)),
    /** What to send instead of words that were copied from the page's text as it is saved. */
    hintFor(page: PageEntry, find: string): string {
      const read = readWords(find.trim(), book.format)
      const written = read.includes(OBJECT) ? read.replaceAll(OBJECT, ' ') : find
      const bare = squeeze(written.replace(/\[\^[^\]]*\]|<\/?\w+>/g, ''))
      if (bare && withoutObjects(page).includes(bare)) return PARTED
      const hasLineMark = LINE_MARK.test(find)
      if ((hasLineMark || TAG.test(find)) && quotes(wordsOf(page), read))
        return asPageHas(read) + (hasLineMark ? LEAVE_OUT : '')
      // Without marks, it differs in its quotes or spaces alone.
      const [place] = /[*`]/.test(find) ? [] : findPlaces(wordsOf(page), find)
      return place ? asPageHas(place.original) : ''
    },
  }
}

type PageReader = ReturnType<typeof pageReader>

const onOneLine = (text: string) => text.replace(BREAK, '\n')
const quotedOn = ({ page, find }: Pick<SuggestedEdit, 'page' | 'find'>) =>
  `${page}: “${find.slice(0, 80).replaceAll(OBJECT, '\n')}”`

/** With plain spaces in place of all others, such as those that French has before a colon. */
const plainSpaced = (text: string) => onOneLine(text).replace(/[^\S\n]/g, ' ')

/** The words as the page has them, if they stand there as written, with nothing skipped between them. */
function quotedFrom(words: PageWords, find: string): string | undefined {
  const originals = findPlaces(words, find).map(({ original }) => onOneLine(original))
  return originals.find((original) => plainSpaced(original) === plainSpaced(find))
}

const quotes = (words: PageWords, find: string) => quotedFrom(words, find) !== undefined

/** A list's number or bullet, the mark of a quotation, or the end of a line, which may be in a paragraph. */
const LINE_MARK = /^\s*(?:\d+[.)]|[-+*>])\s|\n/m
/** As of a raised number. The AI app may not take it for a Markdown mark. */
const TAG = /<\/?\w+>/
const asPageHas = (words: string) => ` The page has it as “${clipText(words)}”.`

const LEAVE_OUT =
  ' Leave list numbers, bullets, quotation marks (>) and the line ends inside a paragraph out of the old and the new words.'

const PARTED =
  ' A line break, a footnote’s mark or a tag stands between these words. Send the words on each side of it as a change of their own.'

const MARKED =
  ': the new words have marks that would be printed as they are. Send them as they read, with no marks but the stars of *italics* and of a scene break (* * *): words that stay keep their look. Ask for a footnote or another look in a remark.'

const ADDS_LINE =
  ': no change can add a line break within a paragraph. Send as many lines as there are, and ask for a new one in a remark.'

/** As the AI app sent it. Its page may not be one of the book's. */
function editOf(change: Record<string, unknown>): SuggestedEdit {
  const comment = onlyTrue(change.comment)
  const find = asText(change.find)
  const given = asText(change.replace)
  const replace = withoutOverrides(find) === find ? withoutOverrides(given) : given
  const reason = cutPlainText(change.reason, MAX_REASON)
  return { id: randomUUID(), page: plainText(change.page), find, replace: comment ? find : replace, reason, comment }
}

/** Some systems write “é” as two characters, and AI apps as one. The new words get the page's form, too. */
function inOwnForm(words: PageWords, { find, replace }: Change): Change {
  const stands = (text: string) => quotes(words, text.trim())
  const form = stands(find) ? undefined : ['NFC', 'NFD'].find((form) => stands(find.normalize(form)))
  return form ? { find: find.normalize(form), replace: replace.normalize(form) } : { find, replace }
}

/** Without the white space that was copied from around the words. The new words have it too. */
function withoutEdges(words: PageWords, { find, replace }: Change): Change {
  const bare = find.trim()
  if (bare === find || quotes(words, find) || !quotes(words, bare)) return { find, replace }
  const begun = /^\s/.test(find) ? replace.trimStart() : replace
  return { find: bare, replace: /\s$/.test(find) ? begun.trimEnd() : begun }
}

/** A space that is no plain one belongs to the word or sign behind it, or to the “«” before it. */
const ownerOf = (tokens: readonly string[], index: number) => (tokens[index - 1] === '«' ? '«' : tokens[index + 1])

function withSpacesOf(own: readonly string[], text: string): string {
  const spaces = new Map<string | undefined, string>()
  for (const [index, token] of own.entries()) if (/^[^\S\n ]$/.test(token)) spaces.set(ownerOf(own, index), token)
  return wordTokens(text)
    .map((token, index, all) => (token === ' ' && spaces.get(ownerOf(all, index))) || token)
    .join('')
}

/** With the page's own spaces, also in the new words. */
function withOwnSpaces(words: PageWords, { find, replace }: Change): Change {
  const [own, quote] = [quotedFrom(words, find), onOneLine(find)]
  if (own === undefined || own === quote) return { find, replace }
  const tokens = wordTokens(own)
  const edits = suggestionEdits(withSpacesOf(tokens, quote), withSpacesOf(tokens, replace))
  return { find: own, replace: withEditsMade(own, edits) }
}

/** At the end of a line of verse, as the page's file has it. */
const LINE_BREAK = /(?:\\|(?<! ) {2,})$/gm

/** As the page has the words. Undefined if they do not stand there as written. */
function asOnPage(words: PageWords, { find, replace }: Change): Change | undefined {
  const unmarked = { find: find.replace(LINE_BREAK, ''), replace: replace.replace(LINE_BREAK, '') }
  return [{ find, replace }, asVerse(unmarked), withWholeWords(words, { find, replace })]
    .map((change) => withOwnSpaces(words, withoutEdges(words, inOwnForm(words, change))))
    .find((change) => quotes(words, change.find))
}

/**
 * A change that makes more paragraphs, with all of those in which it is made. What the author has added to them since the AI app has
 * `read` them stays in them.
 */
function inParagraphsRead(words: PageWords, read: PageWords, change: Change): Change {
  const makesMore = lineCount(onOneLine(change.replace)) > lineCount(onOneLine(change.find))
  const whole = makesMore ? inWholeParagraphs(read, change) : undefined
  if (!whole) return change
  const asRead = { find: whole.find, replace: withoutOuterBreaks(whole.replace) }
  const placement = read === words ? undefined : placeEdit(words, asRead)
  if (placement?.status === 'placed' && placement.inPart === undefined)
    return { find: placement.at.original, replace: placement.replace }
  return quotes(words, asRead.find) ? asRead : change
}

/** Bold is taken off from new words, and the page may have the italics already. */
function changesNothing(words: PageWords, { find, replace }: Change): boolean {
  const { text, ranges } = italicRanges(replace)
  const areItalic = (looks: string) =>
    ranges.every(({ start, end }) => looks.slice(start, end) === LOOKS.italic.repeat(end - start))
  const places = text === find ? findPlaces(words, find) : []
  return replace === find || (places.length > 0 && places.every((place) => areItalic(looksAt(words, place))))
}

/** Gives the edit its file and its page's listed name. Refuses with the reason why it is none for that page. */
function putOnPage(
  edit: SuggestedEdit,
  call: BookCall,
  { wordsOf, wordsRead, ownQuotesOn, isFixed, hintFor }: PageReader,
): void {
  const { translation } = call.book
  const page = findPage(call.book, edit.page, call.withPrivate)
  edit.page = listedName(call.book, page)
  edit.file = page.file
  const most = translation ? MAX_LENGTHS_TRANSLATION : MAX_LENGTHS
  if (edit.find.length > most.find || edit.replace.length > most.replace)
    refuse(`${edit.page}: a change of more than ${most.find} characters is too long; split it into smaller ones.`)

  const words = wordsOf(page)
  Object.assign(edit, asOnPage(words, edit))
  const where = quotedOn(edit)
  if (!quotes(words, edit.find)) {
    const inLongerWords = timesWritten(words, edit.find.trim())
    if (inLongerWords > 1) refuse(`${where} ${standsOften(inLongerWords)}`)
    // The window would find them without regard to marks and quotes, and put the new words in with the marks.
    if (findPlaces(words, edit.find).length > 0 || !isFixed(page, edit.find))
      refuse(
        `${where} is not on the page as written (match the words exactly, without Markdown marks).${hintFor(page, edit.find)}`,
      )
  }
  Object.assign(edit, ownQuotesOn(page)(inParagraphsRead(words, wordsRead(page), edit)))
  const { find, replace, comment } = edit
  if (translation && lineCount(replace) !== lineCount(find))
    refuse(
      `${where}: this book is a translation, which keeps one paragraph for one paragraph with its original. Put no new line in the new words (and change one paragraph at a time).`,
    )
  if (!comment && changesNothing(words, edit)) {
    const isBold = withoutBold(replace) !== replace
    refuse(`${where}: the new words are the same as the old.${isBold ? ' Bold is the author’s to set.' : ''}`)
  }
  if (countObjects(replace) > countObjects(find)) refuse(where + ADDS_LINE)
  if (!comment && printsMarks(words, edit, call.book.format)) refuse(where + MARKED)
  // A review names its pages without their part, and the words alone tell pages of one name apart.
  const pages = pagesOf(call.book, call.withPrivate)
  const namesakes = pages.slice(0, pages.indexOf(page)).filter((other) => sameName(other.name, page.name))
  const other = namesakes.find((other) => findPlaces(wordsOf(other), find).length > 0)
  if (other) refuse(`${where} stands on ${quoted(listedName(call.book, other))} too. Give more of the words around it.`)
}

const MORE_WORDS = 'Give more of the words around it, so that they stand there once.'
const standsOften = (times: number) => `stands ${times} times on the page. ${MORE_WORDS}`

/** Undefined for an edit that will show on its page. */
function whyNotPlaced(
  edit: SuggestedEdit,
  { status }: Pick<Placement, 'status'>,
  words: PageWords,
): string | undefined {
  if (status === 'placed') return undefined
  if (status === 'accepted') return `${quotedOn(edit)}: the new words are on the page already.`
  const times = findPlaces(words, edit.find).length
  const why = times > 1 ? standsOften(times) : `could be another line of the page. ${MORE_WORDS}`
  return `${quotedOn(edit)} ${why}${edit.comment ? ' The remark is in the letter alone.' : ''}`
}

const otherEndSaid = (edit: SuggestedEdit, missed: SuggestedEdit) =>
  `${quotedOn(edit)} moves words together with a change that could not be placed (${quotedOn(missed)}), so neither was sent. Send both again.`

/** Also of the suggestions that wait for the book to be opened. */
async function undecidedIn(book: ProjectRecord): Promise<SuggestedEdit[]> {
  const review = await currentEditorReview(book)
  const taken = review ? [review, ...(review.earlier ?? [])] : []
  return [...taken, ...(await waitingInInbox(book, 'review', cleanReview))]
    .flatMap(({ edits }) => edits)
    .filter(isUndecided)
}

/** What a change takes out and puts in, with its place on the page. */
function editsAt(placement?: Placement): TextEdit[] {
  if (placement?.status !== 'placed') return []
  const { at, replace } = placement
  const { original } = at
  // The window puts italics in by counting letters, so it marks no other change in their passage.
  const whole = { from: 0, to: original.length, gone: original, insert: replace }
  const edits = italicRanges(replace).ranges.length > 0 ? [whole] : suggestionEdits(original, replace)
  return edits.map((edit) => ({
    ...edit,
    from: at.from + edit.from,
    to: at.from + edit.to,
  }))
}

/** Those whose words an earlier change, or one of these, changes too: the window marks only one of them at a time. */
function hiddenAmong(
  words: PageWords,
  edits: SuggestedEdit[],
  placements: ReadonlyMap<SuggestedEdit, Placement>,
  earlier: SuggestedEdit[],
): SuggestedEdit[] {
  const taken = placeEdits(words, earlier).flatMap(editsAt)
  return edits.filter((edit) => {
    const own = editsAt(placements.get(edit))
    const isTaken = editsClash(own, taken)
    taken.push(...own)
    return isTaken
  })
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
  const pageOf = cached((name: string) => findPage(call.book, name, call.withPrivate))
  const wordsOf = ({ page }: SuggestedEdit) => reader.wordsOf(pageOf(page))
  const timesOnPage = (edit: SuggestedEdit) => findPlaces(wordsOf(edit), edit.find).length

  const refused = new Map<SuggestedEdit, string>()
  const edits = changes.map((change) => {
    const edit = editOf(asRecord(change))
    try {
      putOnPage(edit, call, reader)
    } catch (failure) {
      refused.set(edit, errorText(failure))
    }
    return edit
  })
  const byHand = new Set(edits.filter((edit) => !refused.has(edit) && timesOnPage(edit) === 0))

  // As the window will place them: changes that share their words take one place each.
  const placements = new Map<SuggestedEdit, Placement>()
  const unplaced = new Map<SuggestedEdit, string>()
  const onPages = edits.filter((edit) => !refused.has(edit) && !byHand.has(edit))
  for (const ofPage of groupsOf(onPages, ({ page }) => page)) {
    const words = wordsOf(ofPage[0])
    const changed = ofPage.filter(isChange)
    const found = new Map(placeEdits(words, changed).map((placement, index) => [changed[index], placement]))
    for (const edit of ofPage) {
      const placement = found.get(edit)
      if (placement) placements.set(edit, placement)
      const why = whyNotPlaced(edit, placement ?? locateFind(words, edit.find), words)
      if (why) unplaced.set(edit, why)
    }
  }

  // One end of a move alone would lose or double its words.
  const isAtFault = (edit: SuggestedEdit) => refused.has(edit) || (unplaced.has(edit) && timesOnPage(edit) > 1)
  const isWhole = refused.size + unplaced.size + byHand.size === 0
  for (const ends of isWhole ? [] : new Set(movedTogether(edits.filter(isChange)).values())) {
    const missed = ends.find(isAtFault) ?? ends.find((edit) => unplaced.has(edit))
    const isForHand = !missed && ends.some((edit) => byHand.has(edit))
    for (const edit of ends) {
      if (isForHand) byHand.add(edit)
      else if (missed && missed !== edit && !isAtFault(edit)) unplaced.set(edit, otherEndSaid(edit, missed))
    }
  }

  const sent = edits.filter((edit) => !refused.has(edit) && (edit.comment || !unplaced.has(edit)))
  const suggested = sent.filter((edit) => !byHand.has(edit))
  const hidden = groupsOf(suggested.filter(isChange), ({ page }) => page).flatMap((ofPage) => {
    const { file, name } = pageOf(ofPage[0].page)
    const earlier = undecided.filter((edit) => (edit.file ? edit.file === file : edit.page === name))
    return hiddenAmong(wordsOf(ofPage[0]), ofPage, placements, earlier)
  })
  const named = (edit: SuggestedEdit) => ({ ...edit, page: pageOf(edit.page).name, file: undefined })
  return {
    edits: suggested.map(named),
    byHand: sent.filter((edit) => byHand.has(edit)).map(named),
    hidden: [...new Set(hidden.map(quotedOn))],
    misses: [...refused.values(), ...new Set(unplaced.values())],
  }
}
