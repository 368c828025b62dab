// The review file. Whatever its source (an editor's copy, Word, an AI app, a house), a review passes `cleanReview`.

import { connectorEditorName } from '../ai/aiApps'
import { PAGE_KINDS, type PageKind } from '../book/pages/pages'
import { noteColor } from '../book/text/notes'
import type { Numbering } from '../bookStyle/chapterNumbers'
import { refuse } from '../errors'
import {
  asList,
  asRecord,
  asRecords,
  asText,
  asTime,
  clipText,
  compact,
  cutPlainText,
  isNumber,
  isRecord,
  isWhole,
  oneOf,
  onlyTrue,
  plainText,
  uniqueBy,
  withoutOverrides,
} from '../values'
import { MAX_BY_HAND } from './byHand'
import { endOf, MAX_TEXT, partsOf } from './longEdits'
import { withoutBold } from './text/emphasis'
import type { Change } from './text/lines'

export const REVIEW_EXT = 'kvreview'
export const REVIEW_FORMAT = 2
/** Ends the name of an editor whose changes came in a Word file. */
export const FROM_WORD = ' (Word)'
export const NOT_A_REVIEW = 'This file is not an editor’s review from Folvane.'

export const MAX_EDITS = 5000
export const MAX_REASON = 4000
const MAX_OWN_SENTENCES = 100

export const AI_EDIT_OUTCOMES = ['accepted', 'rejected', 'gone'] as const
export type EditOutcome = (typeof AI_EDIT_OUTCOMES)[number]

/** A review file holds the fields up to `mark`; the rest are added in the author's book. */
export interface SuggestedEdit extends Change {
  id: string
  /** The page's name, not its file. */
  page: string
  reason: string
  /** A remark on the words, not a change of them. Its text is `reason`. */
  comment?: true
  /** An AI app's highlight of the words, which changes them as little. Its remark is `reason`. */
  mark?: true
  /** The page's file, found once when the review opened and moved with it since. Empty when the page is gone. */
  file?: string
  by?: string
  /** "#" and six digits. */
  color?: string
  /** It quotes whole paragraphs. An AI app may quote a part of one. */
  isWhole?: true
  /** The change gives its paragraph this style, and leaves the words. */
  style?: string
  /** The ids of the edits that bring back elsewhere what this one takes out. */
  movesTo?: string[]
  /** The page, new with the review, to which the editor has taken what the edit cuts. It may not be in the book. */
  standsOn?: string
  /** What it has of them, if that is corrected. */
  standsAs?: string
  /**
   * The same among the words that the author had around it when she last saved its page. Of a highlight, `replace` is what
   * she has made of its words, and ends `find`. Of a remark, both end with what she has made of its paragraph.
   */
  rebased?: Change
  outcome?: EditOutcome
  /** The author has taken back what was decided, so it waits for her, whatever else goes in at once. */
  takenBack?: true
  /** No page could show it when the review came, so the letter has it among what is to do by hand. */
  byHand?: true
  /** Of a remark that is not on its page as a Note yet. */
  noteDue?: true
}

export function isChange({ comment, mark }: SuggestedEdit): boolean {
  return !comment && !mark
}

export function isUndecided(edit: SuggestedEdit): boolean {
  return isChange(edit) && !edit.outcome
}

export interface ReviewPage {
  section: 'book' | 'notes'
  name: string
  kind: PageKind
  text: string
  /** The name of the page that it follows; null for the very first place. */
  after: string | null
  /** That page's file in the author's book. */
  afterFile?: string
  /** The file that it became in the author's book. */
  added?: string
  unnumbered?: true
}

export interface RenamedPage {
  file: string
  from: string
  to: string
}

export interface ReviewStructure {
  order?: string[]
  /** One sentence for each move. */
  moved?: string[]
  numbered?: { name: string; numbered: boolean }[]
  numbering?: Numbering
}

export interface Review {
  /** 1 unless it holds pages, renames or a structure, so that older versions can still read it. */
  format: 1 | 2
  /** Empty when the review answers no sending. */
  handoffId: string
  bookVersion: number
  title: string
  editor: string
  editorColor?: string
  letter: string
  returnedAt: number
  edits: SuggestedEdit[]
  /** What the author must do by hand. */
  notPlaceable: string[]
  /** The AI app asked for the author's private pages with it, so whatever it writes may tell of them. */
  withPrivate?: true
  pages?: ReviewPage[]
  renamed?: RenamedPage[]
  structure?: ReviewStructure
  /** Pages of a translation that the editor marked as checked. */
  checked?: { page: string; at: number }[]
}

/** Of a review as it is stored. An AI app need not tell it. */
export const returnTime = (stored: Record<string, unknown>) => asTime(Number(plainText(stored.returnedAt)))

/** Throws when the value is no review or is too large. Edits get new ids, whatever the file says. */
export function cleanReview(value: unknown, now = Date.now()): Review {
  const stored = asRecord(value)
  const known = stored.format === 1 || stored.format === REVIEW_FORMAT || stored.version === 1
  if (!known || !Array.isArray(stored.edits)) refuse(NOT_A_REVIEW)

  const pages = unlessEmpty(asRecords(stored.pages, 200).flatMap(cleanPage))
  const renamed = unlessEmpty(asRecords(stored.renamed, 500).flatMap(cleanRename))
  const structure = cleanStructure(asRecord(stored.structure))
  const { edits, sentences } = cleanEdits(stored.edits.map(asRecord))
  if (Math.max(stored.edits.length, edits.length) > MAX_EDITS) refuse('This review holds too many changes to be read.')
  const byHand = asList(stored.notPlaceable)
    .slice(0, MAX_BY_HAND)
    .map((sentence) => cutPlainText(sentence, 2000))
  return compact<Review>({
    format: pages || renamed || structure ? REVIEW_FORMAT : 1,
    handoffId: cutPlainText(stored.handoffId, 40),
    bookVersion: isWhole(stored.bookVersion, 1) ? Math.min(stored.bookVersion, 9999) : 1,
    title: cutPlainText(stored.title, 200) || 'Untitled',
    editor: connectorEditorName(cutPlainText(stored.editor, 120)),
    editorColor: cleanEditorColor(stored.editorColor),
    letter: withoutOverrides(asText(stored.letter, MAX_TEXT)),
    returnedAt: returnTime(stored) || now,
    edits,
    notPlaceable: [...byHand.filter(Boolean), ...sentences.slice(0, MAX_OWN_SENTENCES)],
    withPrivate: onlyTrue(stored.withPrivate),
    pages,
    renamed,
    structure,
    checked: unlessEmpty(cleanChecked(stored.checked, now)),
  })
}

export function cleanEditorColor(value: unknown): string | undefined {
  return noteColor(value) || undefined
}

export function cleanNumbering(value: unknown): Numbering {
  const stored = asRecord(value)
  return {
    chapterNumbers: oneOf(['number', 'roman'] as const, stored.chapterNumbers) ?? 'none',
    chapterNumberWords: stored.chapterNumberWords === true,
    chapterNumberLabel: stored.chapterNumberLabel !== false,
  }
}

function cleanName(value: unknown): string {
  return cutPlainText(value, 200).trim()
}

function unlessEmpty<T>(list: T[]): T[] | undefined {
  return list.length > 0 ? list : undefined
}

function staysInBook(file: string): boolean {
  return file !== '' && !file.includes('..') && !file.startsWith('/')
}

/** An AI app may quote a paragraph with the line ends around it, which part nothing. */
export function withoutOuterBreaks(text: string): string {
  const [start, end] = [text.length - text.trimStart().length, text.trimEnd().length]
  const hasBreak = (around: string) => around.includes('\n')
  return text.slice(hasBreak(text.slice(0, start)) ? start : 0, hasBreak(text.slice(end)) ? end : undefined)
}

function cleanEdits(stored: Record<string, unknown>[]): { edits: SuggestedEdit[]; sentences: string[] } {
  const edits: SuggestedEdit[] = []
  const onlyBold: string[] = []
  const onlyBreaks: string[] = []
  for (const edit of stored) {
    const page = cutPlainText(edit.page, 300)
    const quoted = asText(edit.find)
    const find = withoutOuterBreaks(quoted)
    if (!page || !find.trim()) continue
    const id = crypto.randomUUID()
    const reason = cutPlainText(edit.reason, MAX_REASON)
    // A remark stands behind the words that it is about.
    const about = find.length > MAX_TEXT ? endOf(find) : find
    // With new words it is a change, which has its remark too.
    const isMark = edit.mark === true && ['', find.trim()].includes(withoutBold(asText(edit.replace)).trim())
    if (isMark) edits.push({ page, find: about, replace: about, reason, mark: true, id })
    // The connector's tool takes remarks without new words, and so an AI app may write them into the inbox.
    else if (edit.comment === true) edits.push({ page, find: about, replace: about, reason, comment: true, id })
    else if (typeof edit.replace !== 'string') continue
    else {
      const wanted = withoutOuterBreaks(edit.replace)
      const plain = withoutBold(wanted)
      // These may be the page's own asterisks, as in "d**n". Placing sees the page, and takes them out if they are not.
      const replace = find.includes('**') ? wanted : plain
      if (plain !== find && replace !== find)
        edits.push(...partsOf({ find, replace }).map((part) => ({ page, ...part, reason, id: crypto.randomUUID() })))
      else if (wanted !== find)
        onlyBold.push(
          `Bold was asked for on “${clipText(find)}” (on “${page}”), and not made: changes from outside never make words bold. Set it yourself if you want it.`,
        )
      else if (edit.replace !== quoted)
        onlyBreaks.push(
          `Only a new line was asked for beside “${clipText(find)}” (on “${page}”), and not made. Press Enter there if you want it.`,
        )
    }
  }
  return { edits, sentences: [...onlyBold, ...onlyBreaks] }
}

function cleanPage(page: Record<string, unknown>): ReviewPage | [] {
  const name = cleanName(page.name)
  const text = asText(page.text, 2_000_000)
  if (!name || !text.trim()) return []
  const section = page.section === 'notes' ? 'notes' : 'book'
  return compact<ReviewPage>({
    section,
    name,
    kind: (section === 'book' && oneOf(PAGE_KINDS, page.kind)) || 'chapter',
    text,
    after: asText(page.after).trim() ? cutPlainText(page.after, 200) : null,
    unnumbered: onlyTrue(page.unnumbered),
  })
}

function cleanRename(rename: Record<string, unknown>): RenamedPage | [] {
  const file = cutPlainText(rename.file, 300)
  const to = cleanName(rename.to)
  if (!staysInBook(file) || !to) return []
  return { file, from: cleanName(rename.from) || file.replace(/^.*\/|\.md$/gis, ''), to }
}

function cleanStructure(stored: Record<string, unknown>): ReviewStructure | undefined {
  const lines = (value: unknown, most: number) =>
    asList(value)
      .slice(0, 2000)
      .flatMap((line) => cutPlainText(line, most).trim() || [])
  const order = unlessEmpty(lines(stored.order, 200))
  const numbered = asRecords(stored.numbered, 2000).flatMap((page) => {
    const name = cleanName(asText(page.name))
    return name && typeof page.numbered === 'boolean' ? { name, numbered: page.numbered } : []
  })
  const structure = compact<ReviewStructure>({
    order,
    moved: order && unlessEmpty(lines(stored.moved, 500)),
    numbered: unlessEmpty(numbered),
    numbering: isRecord(stored.numbering) ? cleanNumbering(stored.numbering) : undefined,
  })
  return Object.keys(structure).length > 0 ? structure : undefined
}

function cleanChecked(value: unknown, now: number): { page: string; at: number }[] {
  const checked = asRecords(value, 2000)
    .map(({ page, at }) => ({ page: cutPlainText(page, 300), at: isNumber(at) && at > 0 ? at : now }))
    .filter(({ page }) => staysInBook(page) && !page.includes('\\') && /\.md$/i.test(page))
  return uniqueBy(checked, ({ page }) => page)
}

export type DraftEdit = Pick<SuggestedEdit, 'page' | 'find' | 'replace' | 'reason' | 'comment'>

/** What an editor changed in a copy, before it is given a letter and sent as a review. */
export interface ReviewDraft {
  edits: DraftEdit[]
  /** What the author must do by hand. */
  notPlaceable: string[]
  pages: ReviewPage[]
  renamed: RenamedPage[]
  structure?: ReviewStructure
}

/** The draft holds more than edits, for which a review needs format 2. */
export function rearranges({ pages, renamed, structure }: ReviewDraft): boolean {
  return pages.length > 0 || renamed.length > 0 || !!structure
}

/** The edits get their ids from `cleanReview`. */
export function reviewOfDraft(
  draft: ReviewDraft,
  signed: Omit<Review, 'format' | 'returnedAt' | keyof ReviewDraft>,
): Review {
  const edits = draft.edits.map((edit) => ({ ...edit, id: '' }))
  return { ...draft, ...signed, format: rearranges(draft) ? 2 : 1, returnedAt: Date.now(), edits }
}

const MAX_SHORT_NAME = 28

/** Short enough to stand beside a change: without a trailing "(...)", and cut at a word. */
export function shortEditorName(fullName: string): string {
  const trimmed = fullName.trim()
  const name = trimmed.replace(/\([^()]*\)$/, '').trim() || trimmed
  if (name.length <= MAX_SHORT_NAME) return name
  const start = name.slice(0, MAX_SHORT_NAME - 1)
  const space = start.lastIndexOf(' ')
  return `${(space > 12 ? start.slice(0, space) : start).trim()}…`
}
