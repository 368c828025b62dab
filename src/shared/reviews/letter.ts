// What the author reads of a review: the letter among the production notes, and the message of its conversation.

import type { BookFormat } from '../book/formats'
import { escapeClosing, escapeText } from '../book/text/markdownEscapes'
import { dayString } from '../days'
import { FROM_EDITOR } from '../exchange/reviewCopy'
import { clipText, listText, piecesOf, plainCountText, squeeze } from '../values'
import { structureSaid } from './arrangement'
import { LONGEST_QUOTE, NAMELESS_OBJECT, placeOfChange, placeWithin, plainLine } from './byHand'
import { countsSaid, type OpenedReview } from './conversation'
import { movesSaid } from './movesSaid'
import { isChange, type RenamedPage, type Review, type ReviewPage, type SuggestedEdit } from './review'
import { BREAK, linesOf } from './text/lines'
import { countObjects } from './text/locate'
import { wordDiff } from './text/wordDiff'

/** What the letter lists although it was not done. */
interface NotDone {
  /** Of a review that is not confirmed as the editor's. */
  heldPages?: ReviewPage[]
  /**
   * Listed under a heading of their own, with the reason why none was made.
   */
  heldRenames?: RenamedPage[]
  /** Those of the changes that have no place on their pages. */
  lostChanges?: SuggestedEdit[]
}

/**
 * Has no full stop, for each section that uses it goes on with what was therefore not done.
 */
const UNCONFIRMED =
  'This review could not be confirmed as your editor’s (it does not answer a sending of yours, or did not come through Folvane as that sending did)'
/**
 * Also left open at the end: the letter and the message finish the sentence differently.
 */
const WENT_IN_BOLD =
  'A change that only adds words was put into its page as it arrived, the new words in bold (Settings > Editing); one that takes words out waits on its page'

type Optional = string | false | 0 | undefined

/**
 * Drops whatever is falsy, so a caller can write a condition or a count before a text and leave no
 * blank gap when it fails.
 */
const paragraphs = (...texts: Optional[]) => texts.filter(Boolean).join('\n\n')
const withBreaks = (text: string) => text.replace(BREAK, ' ¶ ')
/** A line break would end an item, and what follows it be read as a heading or the like. */
const listed = (lines: string[]) => lines.map((line) => `- ${withBreaks(line.trim())}`).join('\n')
/**
 * An empty body is returned as it is and then dropped by the outer call, so no heading stands over
 * nothing.
 */
const section = (heading: string, intro: string, body: string) => body && paragraphs(heading, intro, body)

/**
 * In characters. It is also the length up to which a changed passage is shown whole.
 */
const SHORT_QUOTE = 120
/** How much of the unchanged words is shown on each side of a change. */
const CONTEXT = 40

function quote(text: string, most = SHORT_QUOTE): string {
  // Breaks become ¶ before the text is made plain, so the quote stays on one line and still shows
  // where paragraphs met.
  const words = plainLine(withBreaks(text))
  return words ? `“${clipText(words, most)}”` : NAMELESS_OBJECT
}

/** The new words may be nowhere else, so they are quoted to the end. */
function wholeQuote(text: string): string {
  // Long text is split into several quotes side by side instead of being clipped.
  return piecesOf(text, LONGEST_QUOTE)
    .map((piece) => `“${piece}”`)
    .join(' ')
}

interface Difference {
  was: string
  now: string
}

/** Of a long passage, only the words near each difference. */
function differences(was: string, now: string): Difference[] {
  // The longer side decides, so a short passage that became a long one is still searched for its
  // differences.
  if (was === now || Math.max(was.length, now.length) <= SHORT_QUOTE) return [{ was, now }]
  const found: Difference[] = []
  // The unchanged words just before the next change, kept until one comes.
  let lead = ''
  let current: Difference | undefined
  for (const { type, text } of wordDiff(was, now)) {
    if (type === 'same') {
      // A stretch of up to 80 characters would be covered by the context of both its neighbours.
      // It is taken whole and the difference stays open, so two changes close together are told as
      // one.
      const isShort = text.length <= 2 * CONTEXT
      const tail = isShort ? text : `${text.slice(0, CONTEXT).replace(/\s\S*$/, '')}…`
      if (current) {
        current.was += tail
        current.now += tail
      }
      // While a difference stays open its words already hold this stretch, so no new lead is
      // needed. Otherwise the last 40 characters are cut at their first space, which may drop a
      // whole word: before a change at w90 they begin with w80, and the lead reads “…w81 w82”.
      if (!current || !isShort) lead = isShort ? text : `…${text.slice(-CONTEXT).replace(/^\S*\s/, '')}`
      if (!isShort) current = undefined
      continue
    }
    if (!current) {
      current = { was: lead, now: lead }
      found.push(current)
    }
    // Both sides share the lead and the tails, and differ only in what is added here.
    current[type === 'del' ? 'was' : 'now'] += text
  }
  return found
}

function changeSaid({ find, replace }: SuggestedEdit, mostOfCut?: number): string {
  // Without a limit passed in, quote falls back to its own 120 characters.
  if (!plainLine(replace)) return `cut ${quote(find, mostOfCut)}`
  return differences(withBreaks(find), withBreaks(replace)).map(differenceSaid).join('; ')
}

/** What quotes do not show is told in words. */
function differenceSaid({ was, now }: Difference): string {
  const [before, after] = [plainLine(was), plainLine(now)]
  const where = placeOfChange(was, now)
  // What goes may be far into the old words.
  const room = Math.max(SHORT_QUOTE, LONGEST_QUOTE - after.length)
  // The second part needs words in the old passage: without them, the quote itself already names
  // the object, and it would be told twice.
  const said = [
    before !== after && `${quote(was, room)} → ${wholeQuote(after)}`,
    before && countObjects(was) > countObjects(now) && `${NAMELESS_OBJECT} taken out ${where}`,
  ]
  return said.filter(Boolean).join('; ') || `the spaces changed ${where}`
}

function asQuote(text: string): string {
  // A blank line becomes a bare quote sign, for in Markdown an empty line could end the quote and
  // let the rest stand outside it.
  const lines = text.trim().split(/\r?\n/)
  return lines.map((line) => (line.trim() ? `> ${line}` : '>')).join('\n')
}

function breaksSaid({ find, replace }: SuggestedEdit): string | undefined {
  const putIn = replace.includes('\n')
  // Goes on only if the words agree and just one side has line breaks. Anything else is left to
  // changeSaid.
  if (squeeze(find) !== squeeze(replace) || putIn === find.includes('\n')) return undefined
  // Each line but the last ends at a break. For three paragraphs joined into one, the first two
  // lines give “after “He sat.” and after “He ate.””.
  const places = linesOf(putIn ? replace : find).slice(0, -1)
  const what = places.length > 1 ? 'paragraph breaks' : 'a paragraph break'
  return `${what} ${putIn ? 'put in' : 'taken out'} ${listText(places.map((line) => placeWithin(line, line)))}`
}

function changesSaid(edits: SuggestedEdit[], mostOfCut?: number): string {
  const lines = edits.map((edit) => {
    // The break wording is tried first. The trimmed reason may be empty, and then no brackets are
    // written.
    const [what, reason] = [breaksSaid(edit) ?? changeSaid(edit, mostOfCut), edit.reason.trim()]
    return `**${edit.page}**: ${what}${reason && ` (${reason})`}`
  })
  return listed(lines)
}

const remarkLine = ({ page, find, reason }: SuggestedEdit) => `**${page}**, on ${quote(find)}: ${reason.trim()}`
const renameLine = ({ from, to }: RenamedPage) => `**${from}** → **${to}**`

function placeSaid({ section, after }: ReviewPage): string {
  // For a production note its place in the book is not told, even if it has one.
  if (section === 'notes') return ' (a production note)'
  return after ? `, after “${after}”` : ''
}

function quotedPages(pages: ReviewPage[] = []): string {
  return paragraphs(...pages.map((page) => `### ${page.name}${placeSaid(page)}\n\n${asQuote(page.text)}`))
}

export function letterPageName({ returnedAt, editor, bookVersion }: Review): string {
  return `${dayString(new Date(returnedAt))} Review from ${editor || 'your editor'} - v${bookVersion}`
}

function returnedSaid({ returnedAt }: Review): string {
  // Day and time follow the locale and time zone of the machine that writes the letter.
  const when = new Date(returnedAt)
  const day = when.toLocaleDateString(undefined, { day: 'numeric', month: 'long', year: 'numeric' })
  const time = when.toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit', second: '2-digit' })
  return `Returned ${day}, ${time}`
}

const IN_A_LINE = { startsLine: false, endsLine: false, keepsIndent: false, cautious: true }

/** So that a page in this format shows the words, and not what they mean as markup. */
function escaped(text: string, format: BookFormat): string {
  // There, nothing can be escaped.
  if (format === 'classic') return unhidden(text, format).replaceAll('*', '∗').replaceAll('~~', '∼∼')
  // Line by line, so the breaks survive: breaksSaid and withBreaks look for them afterwards.
  return text
    .split('\n')
    .map((line) => escapeClosing(escapeText(line, IN_A_LINE)))
    .join('\n')
}

/** Code, fenced or between backticks, or markup that would hide words or show them backwards. */
const CODE_OR_HIDING =
  /^ {0,3}(`{3,}|~{3,})[^`\n]*\n.*?^ {0,3}\1|(?<!`)(`+)(?!`)(?:(?!\n\s*\n).)*?(?<!`)\2(?!`)|<(?!https?:)|\[(?=\^)|\{(?=\{)|&(?=#(?:823[78]|x202[de]);)/gims

/** A letter with all its words shown. Code hides none, and would show the backslashes. */
function unhidden(letter: string, format: BookFormat): string {
  if (format === 'classic') {
    // A scene break's stars would make the words between two of them italic.
    const row = (stars: string) => stars.replaceAll('*', '∗')
    // A space after the sign keeps it from opening a comment, a tag or a pair of braces. Single
    // stars stay, so the letter's own bold and italics still work.
    return letter.replace(/<(?=!--|\/?(?:u|mark|span)\b)|\{(?=\{)/g, '$& ').replace(/\*(?: \*)+/g, row)
  }
  // Code is matched first and as a whole, so signs inside it are never reached, and it is put back
  // unchanged. The other alternatives match one character and only look ahead at the rest, which
  // is why a length of 1 means that a backslash is needed. Another sign added to the pattern must
  // keep to one character too.
  return letter.replace(CODE_OR_HIDING, (found) => (found.length === 1 ? `\\${found}` : found))
}

/** Whatever a stranger has written or named, but for his letter and the text of his pages, which may have markup. */
function inWords<T extends object>(review: T, format: BookFormat): T {
  // The round trip through JSON gives a deep copy, so the review passed in stays as it was. Each
  // string at any depth is visited, ids and file names included.
  return JSON.parse(JSON.stringify(review), (key, value) =>
    typeof value === 'string' && key !== 'letter' && key !== 'text' ? escaped(value, format) : value,
  )
}

export function letterPageText(
  opened: Review,
  skipped: NotDone = {},
  { bold = false, format = 'markdown' as BookFormat, from = FROM_EDITOR } = {},
): string {
  // Both must be escaped in the same format. The ids of lost changes are compared with those of
  // the edits below, and escaping might alter an id.
  const [review, notDone] = [inWords(opened, format), inWords(skipped, format)]
  const { pages = [], renamed = [], notPlaceable } = review
  const moves = movesSaid(review.edits)
  // An edit that is no part of a move gets a trailing space, which is trimmed where the reason is
  // written. An empty reason thus stays empty.
  const edits = review.edits.map((edit) => ({ ...edit, reason: `${edit.reason} ${moves.get(edit.id) ?? ''}` }))
  const lost = notDone.lostChanges ?? []
  // Lost changes have a section of their own, so they are taken out here and not listed twice.
  // What remains is divided by outcome into open and settled.
  const changes = edits.filter((edit) => isChange(edit) && !lost.some(({ id }) => id === edit.id))
  const remarks = edits.filter((edit) => edit.comment)
  const highlights = edits.filter((edit) => edit.mark)
  // Zeros stay in the list and are filtered out as it is joined. The summary is taken from the
  // whole review, so lost and settled changes count here too.
  const counts = [
    ...countsSaid(reviewSummary(review), plainCountText),
    pages.length && plainCountText(pages.length, 'new page'),
    renamed.length && `${renamed.length} renamed`,
    notPlaceable.length && `${notPlaceable.length} to do by hand`,
  ]
  const howChangesCame = bold
    ? `${WENT_IN_BOLD}, struck through, for ✓ or ✕. File > History has each page as it was before.`
    : `Each is on its page as a tracked change, with the ${from.noun}’s name beside it: ✓ to accept, ✕ to reject.`
  // The heading and the line on the sender are always there. Of the rest, whatever comes out empty
  // vanishes.
  const text = paragraphs(
    `# Review of version ${review.bookVersion}`,
    `*From ${review.editor || 'Your editor'} · ${returnedSaid(review)} · ${counts.filter(Boolean).join(', ')}*`,
    unhidden(review.letter, format).trim(),
    section('## Changes', howChangesCame, changesSaid(changes.filter((edit) => !edit.outcome))),
    section(
      '## Changes that could not be placed',
      'Their words are not on their pages as they were, or stand there more than once. Make by hand what you want of them.',
      changesSaid(lost, LONGEST_QUOTE),
    ),
    section(
      '## Changes that are settled already',
      'You decided them before, or a later review has them.',
      changesSaid(changes.filter((edit) => edit.outcome)),
    ),
    section(
      '## Remarks',
      'Each is on its page as a Note, after the words it is about.',
      listed(remarks.map(remarkLine)),
    ),
    section(
      '## Highlights',
      'Each marks its words on the page, if they stand there just once, until you take it off there with ✕.',
      listed(highlights.map(remarkLine)),
    ),
    section(
      '## New pages',
      `In the book where the ${from.noun} had them.`,
      listed(pages.map((page) => `**${page.name}**${placeSaid(page)}`)),
    ),
    section(
      `## The chapters, as ${from.yours} arranged them`,
      'You were asked as the review opened; opening it again asks again.',
      listed(structureSaid(review.structure)),
    ),
    section('## Renamed', 'Your pages are renamed the same way.', listed(renamed.map(renameLine))),
    section('## To do by hand', '', listed(notPlaceable)),
    section(
      '## Renames suggested, not made',
      `${UNCONFIRMED}, so none of your pages were renamed. Rename them yourself if you agree.`,
      listed((notDone.heldRenames ?? []).map(renameLine)),
    ),
    section(
      '## Pages suggested, not added',
      `${UNCONFIRMED}, so these pages were not put into your book. Copy what you want into a page of your own.`,
      quotedPages(notDone.heldPages),
    ),
  )
  // There each line is a paragraph, and an empty one would be one more.
  return format === 'classic' ? text.replace(/\n{2,}/g, '\n') : `${text}\n`
}

export function reviewSummary({ edits, pages = [] }: Review): OpenedReview['summary'] {
  // Those marked byHand are in none of the counts taken from the edits, nor are their pages. Three
  // shown edits on two pages give 2 for pages, while newPages counts the pages that came with the
  // review.
  const shown = edits.filter((edit) => !edit.byHand)
  return {
    changes: shown.filter(isChange).length,
    remarks: shown.filter((edit) => edit.comment).length,
    highlights: shown.filter((edit) => edit.mark).length,
    pages: new Set(shown.map(({ page }) => page)).size,
    newPages: pages.length,
  }
}

/**
 * Opens bold text that reviewMessage closes after the count of pages. Shared with tellsLetter,
 * which knows a message by it.
 */
const SUMMARY = '**Review of version '

/** Whether the message is of a review with this letter, or with none. */
export function tellsLetter(message: string, letter: string): boolean {
  // Must put the start together just as reviewMessage does. For the letter “Fine.” the message has
  // to begin with it, a blank line and the summary. An empty letter drops out, so then the summary
  // itself must come first.
  return message.startsWith(paragraphs(letter.trim(), SUMMARY))
}

export function reviewMessage(review: Review, sentVersion: number, bold: boolean): string {
  const summary = reviewSummary(review)
  const { pages, newPages } = summary
  const who = review.editor || 'your editor'
  const how = bold
    ? `${WENT_IN_BOLD} for ✓ or ✕.`
    : 'Each change is shown on its page: struck-through words go, underlined words come in. Nothing in your book changes until you accept it.'
  const names = (review.pages ?? []).map(
    ({ name, section }) => `“${name}”${section === 'notes' ? ' (a production note)' : ''}`,
  )
  // Chosen by the number of new pages, and used only if there are any.
  const [theyAre, them] = newPages === 1 ? ['It is', 'it'] : ['They are', 'them']
  // The letter comes first and the summary right after it, or tellsLetter would no longer know the
  // message. The note on newer versions appears if, say, version 5 was sent and version 3
  // reviewed, but not if both are 3.
  return paragraphs(
    review.letter.trim(),
    `${SUMMARY}${review.bookVersion}: ${listText(countsSaid(summary, plainCountText))} on ${plainCountText(pages, 'page')}**, from ${who}. ${how}`,
    sentVersion > review.bookVersion &&
      `You have sent version ${sentVersion} since this one was reviewed. Where you rewrote a paragraph in the meantime, the change to it reads “No longer applies”.`,
    newPages &&
      `**${plainCountText(newPages, 'new page')}** from ${who}: ${names.join(', ')}. ${theyAre} in your book where ${who} had ${them}, listed below, and yours to edit or take off like any page.`,
    section('**To do by hand** (these could not be shown as tracked changes):', '', listed(review.notPlaceable)),
  )
}
