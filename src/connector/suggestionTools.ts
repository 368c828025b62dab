// These tools change no book. They leave a file in its inbox, which the application takes while the book is open.

import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { LinkedFolderError, ownDir } from '../core/book/recordsFolder'
import { namesIn } from '../core/files/freeName'
import { writeAtomic } from '../core/files/writeAtomic'
import { coverWordsOfBook, putTranslated } from '../core/translation/untranslated'
import { aiAppName, CONNECTOR_SIGNATURE } from '../shared/ai/aiApps'
import {
  cleanCoverWords,
  cleanDetailsSuggestion,
  coverKey,
  DETAILS_EXT,
  DETAILS_FIELDS,
  DETAILS_FORMAT,
  type DetailsSuggestion,
  fieldsFor,
  MAX_COVER_TEXT,
  MAX_COVER_WORDS,
  withoutProposals,
} from '../shared/ai/detailsSuggestion'
import { fileStampNow, hourLimit, INBOX_DIR, inboxKindOf, OPENED_DIR, takenLately } from '../shared/ai/inbox'
import { type ProjectRecord, titleOf } from '../shared/book/project'
import { refuse } from '../shared/errors'
import { withinLimit } from '../shared/reviews/byHand'
import { editSaid } from '../shared/reviews/fromCopy/remarks'
import { REVIEW_EXT, REVIEW_FORMAT, type Review, type SuggestedEdit } from '../shared/reviews/review'
import { asList, cutPlainText, onlyTrue, plainCountText } from '../shared/values'
import { placeChanges } from './placeChanges'
import { asJson, BOOK_ARG, type BookCall, objectOf, onBook, type Tool, WRITE } from './tool'

/**
 * Used for accounts without the editor preference; with it the larger limit below applies. The
 * tool's schema states the larger one to everybody, so this one is enforced only inside suggest.
 */
const MAX_EDITS = 500
const MAX_EDITS_EDITOR = 5000
/**
 * A letter past this length is cut and still sent, whereas too many edits refuse the whole call.
 */
const MAX_LETTER = 20_000
const AI_COLOR = '#6b5bd6'

const HOUSE_TEXT_NOT_HELD =
  'This is a publishing house’s book, and its Text is not checked out in Folvane on this computer, so its pages can’t be changed. The person checks out the Text in Folvane (House Library > Open Book) first; until then it can be read.'
const HOUSE_DETAILS_NOT_HELD =
  'This is a publishing house’s book, and its Book Details are not checked out in Folvane on this computer, so they can’t be changed. The person checks them out in Folvane first; until then they can be read.'

const signed = (client: string) => aiAppName(client) + CONNECTOR_SIGNATURE

/**
 * Only a LinkedFolderError becomes a refusal in plain words. Any other failure is rejected
 * unchanged, so that it isn't reported as a problem with the inbox.
 */
function inboxOf({ folder }: ProjectRecord): Promise<string> {
  return ownDir(folder, INBOX_DIR).catch((failure) =>
    failure instanceof LinkedFolderError ? refuse('The book’s inbox cannot be written.') : Promise.reject(failure),
  )
}

/** Waiting files count however old they are, so that a loop cannot fill the inbox of a closed book. */
async function assertRoomInInbox(inbox: string, { books: { prefs }, now }: BookCall): Promise<void> {
  // An unlimited account leaves before either folder is read.
  const limit = hourLimit(prefs.perHour, prefs.editor)
  if (limit === Infinity) return
  const [waiting, opened] = await Promise.all([namesIn(inbox), namesIn(join(inbox, OPENED_DIR))])
  // Only names that inboxKindOf recognises count as waiting. Files already taken count through
  // takenLately, measured against the call's own time, so their weight passes while that of
  // waiting files stays.
  const sent = waiting.filter(inboxKindOf).length + takenLately(opened, now)
  // The new file isn't in the count yet, hence "at or above". With a limit of 10, a call that
  // finds 6 waiting and 3 lately taken (9) goes through, and the next one, finding 10, is refused.
  if (sent >= limit)
    refuse(
      `${sent} sets of suggestions have gone to this book in the last hour. That is as many as the author lets their AI send a book in an hour (Folvane > Settings > AI): they have them to look at. Stop here, and send more only when the author asks.`,
    )
}

/**
 * Both kinds of suggestion leave through here. The room check has to come before the write, and a
 * refusal or failed write throws, so callers build their "Sent" message only after this has
 * resolved.
 */
async function send(call: BookCall, word: string, extension: string, content: Review | DetailsSuggestion) {
  const inbox = await inboxOf(call.book)
  await assertRoomInInbox(inbox, call)
  // The stamp comes first in the name, and the eight random hex digits keep two files with the
  // same stamp and word from overwriting each other.
  const name = `${fileStampNow(call.now)} ${word} ${randomUUID().slice(0, 8)}.${extension}`
  await writeAtomic(join(inbox, name), asJson(content))
}

/**
 * Builds the answer for the AI app after the file is written. A house book returns early with its
 * own wording, so the sentences on remarks and private pages are only for other books.
 */
function editsSent({ house, journal }: ProjectRecord, edits: SuggestedEdit[], withPrivate?: true): string {
  // One entry for each remark, not for each page, so the length is also the number of remarks.
  // Five edits with remarks on pages A, A and B give [A, A, B]: 3 remarks and 2 changes.
  const remarkedOn = edits.flatMap(({ comment, page }) => (comment ? page : []))
  const remarks = remarkedOn.length
  const sent = `Sent to Folvane: ${plainCountText(edits.length - remarks, 'change')} and ${plainCountText(remarks, 'remark')}.`
  if (house)
    return `${sent} This is a publishing house’s book, whose Text the person has checked out: Folvane puts them straight into its pages (at once if the book is open, otherwise when it is next opened), with no suggestions to accept. They reach the house when the person saves a version or checks the Text in, and History there says it was done with AI.`
  const aboutRemarks =
    remarks > 0
      ? ' A remark is put on its page as a Note, which is never printed and which the author can take off.'
      : ''
  // Needs both the private mark and at least one remark on a page whose name is not in the
  // journal. Remarks on journal pages alone don't add the sentence.
  const aboutPrivate =
    withPrivate && remarkedOn.some((page) => !journal.some(({ name }) => name === page))
      ? ' On a page that an editor may get it is only a highlight, since it may tell of private pages.'
      : ''
  return `${sent} None of the book’s words have changed: the author sees them in Folvane on their pages (at once if the book is open, otherwise when they open it), and decides.${aboutRemarks}${aboutPrivate}`
}

/**
 * The leading empty string becomes a blank line once the parts are joined. An empty list gives no
 * lines at all, so callers can spread the result without checking.
 */
function counted(changes: string[], what: string): string[] {
  return changes.length > 0 ? ['', `${changes.length} ${what}:`, ...changes] : []
}

/**
 * Checks the right to change the Text and the number of changes before any placing is done, then
 * sends one file for the whole call and reports what became of the changes.
 */
async function suggest(call: BookCall): Promise<string> {
  const { book, books, args, client, now, privateRead } = call
  if (book.house && !book.house.held.text) refuse(HOUSE_TEXT_NOT_HELD)
  const changes = asList(args.edits)
  const most = books.prefs.editor ? MAX_EDITS_EDITOR : MAX_EDITS
  if (changes.length === 0) refuse('No changes were given.')
  if (changes.length > most) refuse(`At most ${most} changes at a time.`)
  const { edits, byHand, hidden, misses } = await placeChanges(changes, call)
  // Partial success is enough: one placed edit or one item to do by hand lets the call go on, and
  // the misses are listed in the answer. Only when both are empty is nothing sent, and the misses
  // then explain the refusal.
  if (edits.length + byHand.length === 0) refuse(['None of the changes could be placed:', ...misses].join('\n'))

  // Two separate grounds set the mark: the call covers private pages and the book has journal
  // pages, or this book's folder is in privateRead. The second holds even when this call did not
  // ask for private pages, because the letter or edits may draw on what was read.
  const withPrivate = onlyTrue((call.withPrivate && book.journal.length > 0) || privateRead.has(book.folder))
  // Items to do by hand travel as text in notPlaceable rather than among the edits. If they exceed
  // the limit, a closing line says how many were left out.
  await send(call, 'connector', REVIEW_EXT, {
    format: REVIEW_FORMAT,
    // It names no version that was sent to an editor, so its words count as the AI's.
    handoffId: '',
    bookVersion: 1,
    title: titleOf(book),
    editor: signed(client),
    editorColor: AI_COLOR,
    letter: cutPlainText(args.letter, MAX_LETTER),
    returnedAt: now,
    edits,
    notPlaceable: withinLimit(
      byHand.flatMap(editSaid),
      (more) => `${more} more things to do by hand could not be listed. Ask your AI app about them.`,
    ),
    withPrivate,
  })
  // A part that doesn't apply is false. The filter compares with false rather than testing for
  // truth, because the empty strings from counted must survive as blank lines.
  return [
    edits.length > 0 && editsSent(book, edits, withPrivate),
    byHand.length > 0 &&
      `Sent in the letter alone, for the author to do by hand: ${byHand.length}. Captions, footnotes and other words that Folvane keeps as they are written take no suggestions.`,
    ...counted(
      hidden,
      'will be shown only after an earlier change of the same words is decided, if those still stand then',
    ),
    ...counted(misses, 'could not be placed'),
  ]
    .filter((line) => line !== false)
    .join('\n')
}

/**
 * The new words are optional in the schema because a remark has none. The page, the words to find
 * and the reason are required for both kinds.
 */
const CHANGE = objectOf(
  {
    page: { type: 'string' },
    find: { type: 'string', description: 'The exact words on the page' },
    replace: { type: 'string', description: 'The new words; left out for a remark' },
    reason: { type: 'string' },
    comment: { type: 'boolean', description: 'A remark, not a change' },
  },
  ['page', 'find', 'reason'],
)

export const SUGGEST_EDITS: Tool = {
  listed: {
    name: 'suggest_edits',
    title: 'Suggest changes',
    description:
      'Suggests changes to a book. You never change the book yourself: the author sees each change on its page in Folvane and accepts or rejects it (or, if they chose so, a change that only adds words is put in for them in bold, to look over). Each change names its page, the exact words as they stand there (once, within one paragraph, without Markdown marks or a list’s numbers), the new words (written the same way; an empty text removes them, so quote a clause with its comma; a line break starts a new paragraph) and why. To move words, also to another page, send the change that removes them and the one that adds them in one call: only then are they decided together. A remark (comment: true) points at words without changing them. The letter is a few lines to the author on what you looked at and why. Bold in the new words is taken off: bold is the author’s to set. Straight quotes in them become those of the page.',
    inputSchema: objectOf(
      {
        book: BOOK_ARG,
        letter: { type: 'string', description: 'A few lines to the author' },
        edits: { type: 'array', maxItems: MAX_EDITS_EDITOR, items: CHANGE },
        include_private: {
          type: 'boolean',
          description:
            'Changes to private pages, or words that tell of them: only when the author asked for them. The letter is then a private page too',
        },
      },
      ['book', 'letter', 'edits'],
    ),
    annotations: WRITE,
  },
  run: onBook(suggest),
}

/**
 * A single unknown id refuses the whole call, before anything is put in or sent. The message names
 * at most five: with eight unknown ids, the first five are shown.
 */
async function assertOwnCoverWords(book: ProjectRecord, ids: string[]): Promise<void> {
  const own = (await coverWordsOfBook(book)).map(({ id }) => id)
  const foreign = ids.filter((id) => !own.includes(id)).slice(0, 5)
  if (foreign.length > 0)
    refuse(
      `Not cover words of this book: ${foreign.join(', ')}. translation_status gives them as coverWords (id and text).`,
    )
}

/**
 * Labels follow the order of DETAILS_FIELDS, not that of the suggestion. A field counts if its key
 * is present, whatever its value. With no fields and no cover words the result is an empty string,
 * which putInAtOnce relies on.
 */
function labelsOf({ fields, cover = {} }: Pick<DetailsSuggestion, 'fields' | 'cover'>): string {
  const labels = DETAILS_FIELDS.filter(({ key }) => key in fields).map(({ label }) => label)
  const words = Object.keys(cover).length
  return [...labels, ...(words > 0 ? [`${words} of the cover’s own words`] : [])].join(', ')
}

/** In the author's own translation, what replaces the original's words needs no decision. Returns the rest. */
async function putInAtOnce({ book, books }: BookCall, suggestion: DetailsSuggestion) {
  // All four conditions must hold: a translation, no handoff, not a house book, and the translator
  // preference. Otherwise the whole suggestion is passed on untouched and nothing is reported as
  // put in.
  if (!book.translation || book.handoff || book.house || !books.prefs.translateAi) return { said: '', rest: suggestion }
  const put = await putTranslated(book, suggestion)
  const labels = labelsOf(put)
  // An empty label string makes "said" empty too. What was put in is taken out of the rest, so the
  // author isn't asked about it again: if subtitle and tagline came and only the subtitle was put
  // in, the rest holds the tagline. Cover ids go through coverKey so that one list can name both
  // kinds.
  return {
    said:
      labels &&
      `Put into the translation: ${labels} (the original’s words, now in its language; Book Details and the cover show them).`,
    rest: withoutProposals(suggestion, [...Object.keys(put.fields), ...Object.keys(put.cover).map(coverKey)]),
  }
}

async function suggestDetails(call: BookCall): Promise<string> {
  const { book, args, client, now } = call
  if (book.house && !book.house.held.details) refuse(HOUSE_DETAILS_NOT_HELD)
  const isTranslation = !!book.translation
  // The ids are taken after cleaning, so entries that cleanCoverWords drops are not looked up.
  if (isTranslation && args.cover) await assertOwnCoverWords(book, Object.keys(cleanCoverWords(args.cover)))
  const keys = fieldsFor(isTranslation).map(({ key }) => key)
  // The arguments are spread first, so that format, sender and time are set here and can't be
  // replaced by values of the same name in the call.
  const suggestion =
    cleanDetailsSuggestion({ ...args, format: DETAILS_FORMAT, from: signed(client), at: now }, isTranslation) ??
    refuse(`No details were given. Name at least one of: ${keys.join(', ')}.`)

  const { said, rest } = await putInAtOnce(call, suggestion)
  // With everything already put in, no file is written and the hourly limit isn't consulted.
  if (!rest) return said
  await send(call, 'details', DETAILS_EXT, rest)
  const outcome = book.house
    ? 'This is a publishing house’s book, whose Book Details the person has checked out: Folvane puts them straight in (at once if the book is open, otherwise when it is next opened). They reach the house when the person saves a version or checks the Book Details in, and History there says it was done with AI.'
    : `${said ? 'These are not put in' : 'Nothing in the book has changed'}: the author sees them in Book Details and uses or dismisses each one.`
  // With nothing put in, "said" is empty and the text would open with a line break, which
  // trimStart removes.
  return `${said}\nSent to Folvane: ${labelsOf(rest)}. ${outcome}`.trimStart()
}

/**
 * Pairs of key and schema, ready for Object.fromEntries. For a field that holds a list, the length
 * limit applies to each item and a second limit to the number of items.
 */
const FIELDS = DETAILS_FIELDS.map(({ key, label, max, items }) => {
  const text = { type: 'string', maxLength: max }
  return [key, { ...(items ? { type: 'array', items: text, maxItems: items } : text), description: label }]
})

const COVER_WORD = objectOf({ id: { type: 'string' }, text: { type: 'string', maxLength: MAX_COVER_TEXT } }, [
  'id',
  'text',
])

/**
 * The schema is built once for all books, so it offers every field. Which ones fit is settled when
 * the tool runs, by whether the book is a translation.
 */
export const SUGGEST_BOOK_DETAILS: Tool = {
  listed: {
    name: 'suggest_book_details',
    title: 'Suggest Book Details',
    description:
      'Proposes a book’s details for its listing and its cover: subtitle, back cover description, Kindle description (up to 4,000 characters), up to 7 keywords, up to 3 categories, tagline, the back cover’s last line, audience and the author’s bio; for a translation also its title in the new language and its cover’s own words, with the ids that translation_status gives as coverWords. Read the book first and write from what is in it; never invent facts about the author. Nothing changes until the author uses a proposal in Book Details, field by field. In a translation, for an account with the AI translator right, a translated detail or cover word that is still in the original’s words is put in at once. Send only the fields that were asked for, or those you can do well.',
    inputSchema: objectOf(
      {
        book: BOOK_ARG,
        note: { type: 'string', description: 'A line or two to the author about these proposals' },
        cover: { type: 'array', maxItems: MAX_COVER_WORDS, items: COVER_WORD, description: 'For a translation only' },
        fields: objectOf(Object.fromEntries(FIELDS)),
      },
      ['book', 'fields'],
    ),
    annotations: WRITE,
  },
  run: onBook(suggestDetails),
}
