// What an author gets who accepts all that her editor has changed, whatever she has written herself since he got the book.

import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { pageEditsFromCopy } from '../../shared/reviews/fromCopy/pageEdits'
import { cleanReview, type EditOutcome, isUndecided } from '../../shared/reviews/review'
import { groupBy } from '../../shared/values'
import { loadProject } from '../book/loadProject'
import { packBook } from '../exchange/packBook'
import { recordSending } from '../exchange/sendings'
import { recordEditOutcomes } from './conversations'
import { openEditorReview } from './openReview'
import { made, paragraphsOf } from './pageParagraphs'

/** Paragraphs by the names of their pages. */
type Book = Record<string, string[]>

/**
 * Turns a page's name into its path, so that 'A' is Chapters/A.md. The first files, her later ones
 * and the removal of pages all go through it. A second way of building the path could leave an old
 * page standing beside the one that a case means to change.
 */
const fileOf = (name: string) => `Chapters/${name}.md`
/**
 * Writes each page as Markdown, with a blank line between its paragraphs: { A: [SLEPT, WIND] }
 * becomes one file, Chapters/A.md, with two paragraphs. A string may have single line breaks of
 * its own, as a list or table does. A page with an empty list becomes an empty file, not a missing
 * one.
 */
const filesOf = (book: Book) =>
  Object.fromEntries(Object.entries(book).map(([name, lines]) => [fileOf(name), lines.join('\n\n')]))

/**
 * Taken from the function itself, so that the helpers below follow whatever it resolves to. They
 * use the edits, the conversation's id and the letter's file.
 */
type Opened = Awaited<ReturnType<typeof openEditorReview>>

/** A book that was sent to an editor. */
async function sentBook(sent: Book) {
  const book = await tempBook(filesOf(sent))
  // `read` and `write` take paths as `fileOf` makes them, while `rmSync` below needs `root` put
  // before them. `project` is the state at the start, so pages that come later must be looked up
  // by loading it anew.
  const { root, project, read, write } = book
  // The pack is made while the files still have the words of `sent`. If her changes were written
  // first, they would be in the pack too, and there would be nothing left to tell his changes from
  // hers.
  const pack = await packBook(project)
  // The sending is recorded before any review is opened, since every review made below names this
  // pack by its handoff id.
  await recordSending(root, pack)
  // Counts the copies that he has returned and serves as their clock, one minute for each. Only
  // `returned` raises it. So the times are the same in every run, and a later return is newer
  // without any waiting.
  let returns = 0
  // Joins the strings and reads them again as a page, because one string of a `Book` may be a
  // whole list, table or quotation in Markdown, and the comparison needs paragraphs as the program
  // reads them. A page that is not there gives no lines, so it is read from an empty text.
  const paragraphs = (lines: string[] = []) => paragraphsOf(lines.join('\n\n'), project).map((text) => ({ text }))

  // Builds the review that a copy with the pages of `his` would give. It always compares with
  // `sent`, never with his last return or with her text. So a second copy brings up again whatever
  // it still has of the first, and it is left to the opening to know what has been decided.
  function reviewOf(his: Book) {
    // Each page is compared alone, so a paragraph that goes from A to B is here just a cut on A
    // and an addition on B. Nothing links the two yet. A page that `his` leaves out is compared
    // with no paragraphs at all, which makes everything on it a cut.
    const draft = Object.keys(sent).map((name) =>
      pageEditsFromCopy(name, paragraphs(sent[name]), paragraphs(his[name])),
    )
    // The callers add `returnedAt`, so the same copy can be opened as a new return or as the last
    // one. A name that `sent` does not have is a new page and goes whole into `pages`, always
    // behind A, instead of being split into edits.
    return {
      format: 2,
      handoffId: pack.handoff.id,
      editor: 'Ada',
      edits: draft.flatMap(({ edits }) => edits),
      notPlaceable: draft.flatMap(({ notPlaceable }) => notPlaceable),
      pages: Object.keys(his).flatMap((name) =>
        sent[name] ? [] : { name, after: 'A', text: his[name]?.join('\n\n') ?? '' },
      ),
    }
  }
  // These helpers share the files on disk, the recorded pack and the count of returns, so the
  // order of their calls is part of each case: first what she writes, then what he returns, then
  // her decision, and only then a look at the pages and the letter.
  return {
    /** What the author has written since. */
    write(hers: Book) {
      // Pages of `sent` that she does not have now must be taken away by hand, or they would stay
      // as they were sent: { A: [SLEPT] } for a book of A and B removes Chapters/B.md. `force`
      // lets this pass if the file is gone already. Pages that came after the sending are not
      // looked at, so they stay.
      for (const name of Object.keys(sent)) if (!hers[name]) rmSync(join(root, fileOf(name)), { force: true })
      // Writes each page whole, so `hers` must have all the paragraphs that a page is to keep, not
      // just those that she has changed.
      write(filesOf(hers))
    },
    // Uses the count as it stands, so the review has the same time as the last return: after two
    // returns that is 120,000 both times. This is how a case opens the same review twice, in place
    // of getting a newer one. It makes sense only after `returned`.
    openAgain: (his: Book) =>
      openEditorReview(project, cleanReview({ ...reviewOf(his), returnedAt: returns * 60_000 })),
    // Raises the count before using it, so the first return is at 60,000 and the second at
    // 120,000. With the sign behind the name, the first would be at 0, and a review opened again
    // would be later than the one that it repeats.
    returned: (his: Book) =>
      openEditorReview(project, cleanReview({ ...reviewOf(his), returnedAt: ++returns * 60_000 })),
    // Stands for an author who gives one answer to everything that is still open. It deals with
    // edits alone and makes no pages from the review's `pages`, so a new page that a case expects
    // has to come from the opening.
    async decide({ edits, conversationId }: Opened, outcome: EditOutcome) {
      // Edits that have an outcome by now, such as those that ended when the review was opened,
      // are neither made nor recorded again. Without this filter, an edit that ended because it
      // would double or lose her words would be made after all.
      const open = edits.filter(isUndecided)
      // All edits of a page are made in one go on the text that she has there now. One write for
      // each edit would have the later ones look for their places in a page already changed by the
      // earlier ones. Of a move, each page gets its own half: the cut here, the addition there. If
      // she rejects, no page is touched.
      for (const [file = '', ofPage] of groupBy(open, (edit) => edit.file))
        if (outcome === 'accepted') write({ [file]: made(paragraphsOf(read(file), project), ofPage).join('\n\n') })
      // Recorded for both answers, after the pages are written. For a rejection this is the only
      // trace that is left, as the files stay the same, and a later return can know only from here
      // that she has refused something.
      await recordEditOutcomes(root, conversationId, Object.fromEntries(open.map(({ id }) => [id, outcome])))
    },
    async pages(): Promise<Book> {
      // Loaded anew from the disk, because `project` is from before the sending and may lack the
      // pages that the review has added since.
      const { chapters } = await loadProject(root)
      // Splits at blank lines only, so a list or verse with single line breaks stays one string,
      // just as the cases write it. An empty text split in this way gives one empty string, which
      // the filter drops. So a page from which all is cut is [], as where he joins two pages.
      const linesOf = (file: string) => read(file).trim().split(/\n\n+/).filter(Boolean)
      // Keyed by the names of the chapters, so that a result can be compared directly with a
      // `Book`. Pages that are not chapters are not seen here.
      return Object.fromEntries(chapters.map(({ name, file }) => [name, linesOf(file)]))
    },
    // Gives what the letter tells her to see to herself: the text behind the first of the two
    // headings, or an empty string if it has neither. The cases take an empty string to mean that
    // every change of his could be dealt with in the book.
    told(opened: Opened): string {
      // The group must stay one that does not capture, since `split` would otherwise put the words
      // of the heading into its result, and these would be taken for the text. With the `m` flag,
      // `^` finds a heading at the start of any line, not just at the start of the letter.
      const [, told = ''] = read(opened.letterFile).split(/^## (?:Changes that could not be placed|To do by hand)/m)
      return told.trim()
    },
  }
}

/**
 * Names and sentences are matched by position, so a new one must go into both lists at the same
 * place. NOON and ONE differ in two words only, which makes them easy to take for each other.
 * SLEPT and RAN are very short, and WIND and NEW share no words with the bells. Many expected
 * results rest on these likenesses, so a reworded sentence may change what a case tests.
 */
const [SLEPT, RAN, WIND, NOON, ONE, ASKED, NEW] = [
  'She slept.',
  'He laughed out loud.',
  'Petra closed the shutters against the wind.',
  'The first bell rang at noon, and nobody came down to the quay.',
  'The second bell rang at one, and nobody came down to the quay.',
  '“Did you burn them?” asked Ruth.',
  'A dog barked twice.',
]
/**
 * Each is one word away from its model, so it counts as a correction and not as a new paragraph.
 * `replace` with a string changes the first match only and does nothing when there is none. If
 * WIND lost the word “closed”, SHUT would silently equal it, and the cases would test nothing.
 */
const [SHUT, NINE] = [WIND.replace('closed', 'shut'), NOON.replace('noon', 'nine')]
/**
 * A line so short that it may well stand in a book twice. The cases use it to see which of two
 * like lines is cut or moved.
 */
const YES = '“Yes.”'
/**
 * Changes the same word as SHUT, but in another way. With SHUT from her and LOCKED from him, both
 * have corrected “closed”, so only one can stand in the book, and the other goes into the letter.
 */
const LOCKED = WIND.replace('closed', 'locked')

/**
 * Seven paragraphs that differ in their number alone. The first case puts the row there twice, so
 * each line has a twin, and the lines around it cannot tell the two apart. `with` gives a changed
 * copy, which matters because the same array is used for `sent`, `hers` and the result.
 */
const FLEET = [1, 2, 3, 4, 5, 6, 7].map((boat) => `Boat ${boat} came home with fish.`)

// The columns are the title, then the book as sent, as she has it, as he returns it and as it must
// be once she accepts all, and last some words of the letter. For the correction that follows its
// paragraph: she moves WIND to B with “shut”, he writes “rain” on A, and B must end with “Petra
// shut the shutters against the rain.” A row without the last column expects nothing to be told.
test.each<[string, Book, Book, Book, Book, string?]>([
  [
    'a correction in a scene that stands there twice is told',
    { A: [...FLEET, ...FLEET, SLEPT] },
    { A: [...FLEET, ...FLEET, RAN] },
    { A: [...FLEET.with(3, 'Boat 4 came home with crabs.'), ...FLEET, SLEPT] },
    { A: [...FLEET, ...FLEET, RAN] },
    'crabs',
  ],
  [
    'a correction follows its paragraph to another page',
    { A: [SLEPT, WIND], B: [ASKED] },
    { A: [SLEPT], B: [ASKED, SHUT] },
    { A: [SLEPT, WIND.replace('wind', 'rain')], B: [ASKED] },
    { A: [SLEPT], B: [ASKED, 'Petra shut the shutters against the rain.'] },
  ],
  [
    'a chapter keeps the title that she has given it, though he has cut the paragraph below his own',
    { A: ['Ledger', WIND, NOON] },
    { A: ['The Book', WIND, NOON] },
    { A: ['Winter', NOON] },
    { A: ['The Book', NOON] },
    'Winter',
  ],
  [
    'a new paragraph stands below the title that she has given its chapter',
    { A: ['Ledger', WIND, NOON] },
    { A: ['The Book', NOON] },
    { A: ['Ledger', NEW, WIND, NOON] },
    { A: ['The Book', NEW, NOON] },
  ],
  [
    'a new paragraph parts one that she has continued',
    { A: [`${NOON} ${WIND}`] },
    { A: [`${NOON} ${WIND} ${ASKED}`] },
    { A: [NOON, NEW, WIND] },
    { A: [NOON, NEW, `${WIND} ${ASKED}`] },
  ],
  [
    'a paragraph that both have written stands there once, though he has cut one like it',
    { A: [SLEPT, 'He held the lamp up to the door.', RAN] },
    { A: [SLEPT, 'He held the lamp up to the door.', RAN, 'She held the lamp down to the floor.'] },
    { A: [SLEPT, RAN, 'She held the lamp down to the floor.'] },
    { A: [SLEPT, RAN, 'She held the lamp down to the floor.'] },
  ],
  [
    'new paragraphs stand in his order behind those that she has joined',
    { A: [NOON, WIND, ONE] },
    { A: [`${NOON} ${WIND} ${ONE}`] },
    { A: [NOON, NEW, WIND, RAN, ONE, ASKED] },
    { A: [`${NOON} ${WIND} ${ONE}`, NEW, RAN, ASKED] },
  ],
  [
    'paragraphs that change places stay on their page, though she has taken the one before them to another',
    { A: [NOON, ONE, WIND], B: [SLEPT] },
    { A: [ONE, WIND], B: [SLEPT, NOON] },
    { A: [NOON, WIND, ONE], B: [SLEPT] },
    { A: [WIND, ONE], B: [SLEPT, NOON] },
  ],
  [
    'a correction follows its paragraph to a page of hers',
    { A: [SLEPT, WIND, NOON] },
    { A: [SLEPT], Own: [WIND, NOON] },
    { A: [SLEPT, WIND, NINE] },
    { A: [SLEPT], Own: [WIND, NINE] },
  ],
  [
    'a paragraph that he repeats comes in below one that he continues',
    { A: [WIND, `${RAN} ${NOON}`] },
    { A: [WIND, `${RAN} ${NOON}`, SLEPT] },
    { A: [`${WIND} ${RAN}`, ONE, `${NOON} ${ONE}`] },
    { A: [`${WIND} ${RAN}`, ONE, `${NOON} ${ONE}`, SLEPT] },
  ],
  [
    'a paragraph that he repeats comes in above one that has its last words now',
    { A: [`${NOON} ${RAN}`, WIND] },
    { A: [`${NOON} ${RAN}`, WIND, SLEPT] },
    { A: [NOON, NOON, `${RAN} ${WIND}`] },
    { A: [NOON, NOON, `${RAN} ${WIND}`, SLEPT] },
  ],
  [
    'a new sentence stays with the one before it',
    { A: [`${NOON} ${RAN}`], B: [NEW] },
    { A: [RAN], B: [`${NEW} ${NOON}`] },
    { A: [`${NOON} ${RAN} ${ASKED}`], B: [NEW] },
    { A: [`${RAN} ${ASKED}`], B: [`${NEW} ${NOON}`] },
  ],
  [
    'a sentence that she has put on another page is cut there',
    { A: [`${NOON} ${WIND}`], B: [RAN] },
    { A: [WIND], B: [`${RAN} ${NOON}`] },
    { A: [WIND], B: [RAN] },
    { A: [WIND], B: [RAN] },
  ],
  [
    'the changes of a page that she has joined to another go there',
    { A: [SLEPT], B: [NOON, WIND] },
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT], B: [NINE, WIND] },
    { A: [SLEPT, NINE, WIND] },
  ],
  [
    'what he adds to a page that she has removed is told',
    { A: [SLEPT], B: [NOON] },
    { A: [SLEPT] },
    { A: [SLEPT], B: [NOON, NEW] },
    { A: [SLEPT] },
    'which your book does not have now, there would be: “A dog barked',
  ],
  [
    'paragraphs that she has joined stay so where he continues the first',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, `${NOON} ${WIND}`] },
    { A: [SLEPT, `${NOON} ${NEW}`, WIND] },
    { A: [SLEPT, `${NOON} ${NEW} ${WIND}`] },
  ],
  [
    'of two lines that are alike, that goes which he has moved',
    { A: [SLEPT, YES, RAN, ASKED, YES] },
    { A: [SLEPT, YES, RAN, ASKED, YES, NEW] },
    { A: [SLEPT, YES, RAN], New: [ASKED, YES] },
    { A: [SLEPT, YES, RAN, NEW], New: [ASKED, YES] },
  ],
  [
    'of two lines that are alike, she has deleted the one that he moves',
    { A: [SLEPT, YES, RAN, ASKED, YES] },
    { A: [SLEPT, YES, RAN, ASKED] },
    { A: [SLEPT, YES, RAN], New: [ASKED, YES] },
    { A: [SLEPT, YES, RAN], New: [ASKED] },
  ],
  [
    'her new speech stays where it is when he moves the next one of the same speaker',
    { A: [WIND, `TOM. ${NOON}`, SLEPT], B: [ASKED] },
    { A: [WIND, 'TOM. So?', `TOM. ${NOON}`, SLEPT], B: [ASKED] },
    { A: [WIND, SLEPT], B: [ASKED, `TOM. ${NOON}`] },
    { A: [WIND, 'TOM. So?', SLEPT], B: [ASKED, `TOM. ${NOON}`] },
  ],
  [
    'a speech that he cuts goes with the mark that closes it behind a space',
    { A: [SLEPT, '« Je ne dors pas\u202f! Ferme la porte\u202f!\u202f»', WIND] },
    { A: [SLEPT, `« Je ne dors pas\u202f! Ferme la porte\u202f!\u202f» ${RAN}`, WIND] },
    { A: [SLEPT, WIND] },
    { A: [SLEPT, RAN, WIND] },
  ],
  [
    'a speech that ends in two marks with a space between them moves with what she has added',
    { A: [SLEPT, '“He cried, ‘Shut the door!’ ”', WIND] },
    { A: [SLEPT, `“He cried, ‘Shut the door!’ ” ${RAN}`, WIND] },
    { A: [SLEPT, WIND, '“He cried, ‘Shut the door!’ ”'] },
    { A: [SLEPT, WIND, `“He cried, ‘Shut the door!’ ” ${RAN}`] },
  ],
  [
    'such a mark opens a German speech, which he changes where she has the words before it',
    { A: [`${SLEPT} »Nein!«`, WIND] },
    { A: ['She sat up. »Nein!«', WIND] },
    { A: [`${SLEPT} »Oh doch!«`, WIND] },
    { A: ['She sat up. »Oh doch!«', WIND] },
  ],
  [
    'a paragraph that she has deleted does not come to his new page',
    { A: [SLEPT, NOON, ONE, WIND] },
    { A: [SLEPT, ONE, WIND] },
    { A: [SLEPT], New: [NOON, ONE, WIND] },
    { A: [SLEPT], New: [ONE, WIND] },
  ],
  [
    'his new page has her correction, and what she has written in the paragraph',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, `${NOON} ${ASKED}`, SHUT] },
    { A: [SLEPT, NEW], New: [NOON, WIND] },
    { A: [SLEPT, NEW], New: [`${NOON} ${ASKED}`, SHUT] },
  ],
  [
    'his new page has the corrections of both',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, NINE, SHUT] },
    { A: [SLEPT], New: [NOON.replace('quay', 'shore'), WIND.replace('wind', 'rain')] },
    {
      A: [SLEPT],
      New: [
        'The first bell rang at nine, and nobody came down to the shore.',
        'Petra shut the shutters against the rain.',
      ],
    },
  ],
  [
    'his new page has one that she has parted',
    { A: [SLEPT, `${NOON} ${WIND}`] },
    { A: [SLEPT, NOON, SHUT] },
    { A: [SLEPT], New: [`${NOON} ${WIND}`] },
    { A: [SLEPT], New: [NOON, SHUT] },
  ],
  [
    'his new page has those that she has joined',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, `${NOON} ${SHUT}`] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT], New: [`${NOON} ${SHUT}`] },
  ],
  [
    'his new page has those that he has joined',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, NOON, SHUT] },
    { A: [SLEPT], New: [`${NOON} ${WIND}`] },
    { A: [SLEPT], New: [`${NOON} ${SHUT}`] },
  ],
  [
    'paragraphs that she has exchanged come to his new page',
    { A: [SLEPT, WIND, ONE, NOON] },
    { A: [SLEPT, ONE, WIND, NOON] },
    { A: [SLEPT], New: [WIND, ONE, NOON] },
    { A: [SLEPT], New: [WIND, ONE, NOON] },
  ],
  [
    'what she has put on a page of her own, and he on a new one, stays with her',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT], Own: [NOON, SHUT] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT], Own: [NOON, SHUT] },
    'The page “New”',
  ],
  [
    'both have made the same page',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT], Own: [NOON, WIND] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT], New: [NOON, WIND] },
  ],
  [
    'another editor has made the same page before, and he goes on there',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT], New: [NOON, WIND, NEW] },
    { A: [SLEPT], New: [NOON, WIND, NEW] },
  ],
  [
    'his new page has the name of one of hers',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, NOON, WIND], New: [ASKED] },
    { A: [SLEPT, NOON], New: [WIND, NEW] },
    { A: [SLEPT, NOON], New: [WIND, NEW, ASKED] },
  ],
  [
    'his new page has the title of one of hers',
    { A: [SLEPT] },
    { A: [SLEPT], New: ['New', ASKED] },
    { A: [SLEPT], New: ['New', NOON] },
    { A: [SLEPT], New: ['New', NOON, ASKED] },
  ],
  [
    'a paragraph that both have corrected at the same place stays hers on his new page',
    { A: [SLEPT, WIND] },
    { A: [SLEPT, SHUT] },
    { A: [SLEPT], New: [LOCKED] },
    { A: [SLEPT], New: [SHUT] },
    'Petra locked',
  ],
  [
    'a paragraph that she has corrected goes to another page as she has it',
    { A: [SLEPT, WIND], B: [ASKED] },
    { A: [SLEPT, SHUT], B: [ASKED] },
    { A: [SLEPT], B: [ASKED, WIND] },
    { A: [SLEPT], B: [ASKED, SHUT] },
  ],
  [
    'a paragraph that she has deleted comes to no other page',
    { A: [SLEPT, NOON, WIND], B: [ASKED] },
    { A: [SLEPT, WIND], B: [ASKED] },
    { A: [SLEPT], B: [ASKED, NOON, WIND] },
    { A: [SLEPT], B: [ASKED, WIND] },
  ],
  [
    'a paragraph has its new place though she has reworded what it stood behind',
    { A: [SLEPT, WIND], B: [ASKED, RAN] },
    { A: [SLEPT, WIND], B: [NEW, RAN] },
    { A: [SLEPT], B: [ASKED, WIND, RAN] },
    { A: [SLEPT], B: [NEW, WIND, RAN] },
  ],
  [
    'a paragraph that she has replaced',
    { A: [SLEPT, WIND, NOON] },
    { A: [SLEPT, NEW, NOON] },
    { A: [WIND, SLEPT, NOON] },
    { A: [NEW, SLEPT, NOON] },
  ],
  [
    'a paragraph that he moves on its page goes in her words',
    { A: [SLEPT, NOON, RAN, WIND] },
    { A: [SLEPT, NOON, RAN, SHUT] },
    { A: [SLEPT, WIND, NOON, RAN] },
    { A: [SLEPT, SHUT, NOON, RAN] },
  ],
  [
    'a new paragraph stands behind one that she has deleted',
    { A: [SLEPT, RAN, NOON] },
    { A: [SLEPT, NOON] },
    { A: [SLEPT, RAN, NEW, NOON] },
    { A: [SLEPT, NEW, NOON] },
  ],
  [
    'where both have corrected the same words, hers stay, and the letter has his',
    { A: [SLEPT, WIND] },
    { A: [SLEPT, SHUT] },
    { A: [SLEPT, LOCKED] },
    { A: [SLEPT, SHUT] },
    'Petra locked',
  ],
  [
    'a sentence does not end with an initial, so hers stays whole',
    { A: ['She has long admired the books of J. R. Croze, and those of his wife.'] },
    { A: ['She has always admired the books of J. R. Croze, and those of his wife.'] },
    { A: ['The books of J. R. Croze and his wife have long been her favourites.'] },
    { A: ['She has always admired the books of J. R. Croze, and those of his wife.'] },
    'have long been',
  ],
  [
    'a page stands in his order, but for what she has cut',
    { A: [NOON, SLEPT, '* * *', WIND, '* * *', ONE] },
    { A: [NOON, '* * *', WIND, '* * *', ONE] },
    { A: [NOON, SLEPT, '* * *', ONE, '* * *', WIND] },
    { A: [NOON, ONE, WIND] },
  ],
  [
    'she has removed the page from which he takes a paragraph',
    { A: [SLEPT], B: [NOON, WIND] },
    { A: [SLEPT] },
    { A: [SLEPT, WIND], B: [NOON] },
    { A: [SLEPT] },
  ],
  [
    'italics of hers',
    { A: [SLEPT, 'She had read Emma twice.'] },
    { A: [SLEPT, 'She had read *Emma* twice.'] },
    { A: [SLEPT], New: ['She had read Emma twice.'] },
    { A: [SLEPT], New: ['She had read *Emma* twice.'] },
  ],
  [
    'italics of his, and a correction of hers',
    { A: [SLEPT, 'She had read Emma twice.'] },
    { A: [SLEPT, 'She had read Emma three times.'] },
    { A: [SLEPT], New: ['She had read *Emma* twice.'] },
    { A: [SLEPT], New: ['She had read Emma three times.'] },
  ],
  [
    'a heading of hers, and a correction of his',
    { A: [SLEPT, 'The Night'] },
    { A: [SLEPT, '## The Night'] },
    { A: [SLEPT], New: ['The First Night'] },
    { A: [SLEPT], New: ['## The First Night'] },
  ],
  [
    'a list',
    { A: [SLEPT, '- a lamp\n- a rope'] },
    { A: [SLEPT, '- a lamp\n- a thick rope\n- a knife'] },
    { A: [SLEPT], New: ['Look:', '- a lamp\n- a rope'] },
    { A: [SLEPT], New: ['Look:', '- a lamp\n- a thick rope\n- a knife'] },
  ],
  [
    'a quotation',
    { A: [SLEPT, `> ${NOON}\n>\n> ${WIND}`] },
    { A: [SLEPT, `> ${NOON}\n>\n> ${SHUT}`] },
    { A: [SLEPT], New: [`> ${NINE}\n>\n> ${WIND}`] },
    { A: [SLEPT], New: [`> ${NINE}\n>\n> ${SHUT}`] },
  ],
  [
    'a verse',
    { A: [SLEPT, '*It rained*,\\\nand blew'] },
    { A: [SLEPT, '*It hailed*,\\\nand blew'] },
    { A: [SLEPT], New: ['*It rained*,\\\nand snowed'] },
    { A: [SLEPT], New: ['*It hailed*,\\\nand snowed'] },
  ],
  [
    'a footnote of hers',
    { A: [`${SLEPT}[^1]`, `${WIND}[^2]`, '[^1]: Born in 1820.', '[^2]: Fire of 1840.'] },
    { A: [`${SLEPT}[^1]`, `${SHUT}[^2]`, '[^1]: Born in 1820.', '[^2]: Fire of 1841.'] },
    { A: [`${SLEPT}[^1]`, '[^1]: Born in 1820.'], New: [`${WIND}[^1]`, '[^1]: Fire of 1840.'] },
    { A: [`${SLEPT}\ufffc`], New: [`${SHUT}[^1]`, '[^1]: Fire of 1841.'] },
  ],
  [
    'a table that she has corrected',
    { A: [SLEPT, '| Ship | Cargo |\n| --- | --- |\n| Heron | salted herring |\n| Gannet | barrels of tar |'] },
    { A: [SLEPT, '| Ship | Cargo |\n| --- | --- |\n| Heron | salted herring |\n| Gannet | barrels of pitch |'] },
    { A: [SLEPT], New: ['| Ship | Cargo |\n| --- | --- |\n| Heron | smoked herring |\n| Gannet | barrels of tar |'] },
    { A: [SLEPT], New: ['| Ship | Cargo |\n| --- | --- |\n| Heron | smoked herring |\n| Gannet | barrels of pitch |'] },
  ],
  [
    'a table to which she has added a row',
    { A: [SLEPT, '| Ship | Cargo |\n| --- | --- |\n| Heron | salted herring |'] },
    { A: [SLEPT, '| Ship | Cargo |\n| --- | --- |\n| Heron | salted herring |\n| Gannet | barrels of tar |'] },
    { A: [SLEPT], New: ['| Ship | Cargo |\n| --- | --- |\n| Heron | salted herring |'] },
    {
      A: [SLEPT],
      New: ['| Ship | Cargo |\n| --- | --- |\n| Heron | salted herring |\n| Gannet | barrels of tar |'],
    },
  ],
  [
    'she has joined one to what stays',
    { A: [SLEPT, NOON, WIND] },
    { A: [`${SLEPT} ${NINE}`, WIND] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT], New: [NINE, WIND] },
  ],
  [
    'she has joined them, and he has left out half',
    { A: [SLEPT, NOON, `${ONE} ${WIND}`] },
    { A: [SLEPT, `${NOON} ${ONE} ${SHUT}`] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT], New: [`${NOON} ${SHUT}`] },
  ],
  [
    'she has moved one up',
    { A: [SLEPT, NOON, WIND] },
    { A: [SHUT, SLEPT, NOON] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT], New: [NOON, SHUT] },
  ],
  [
    'he joins a half to another',
    { A: [SLEPT, `${NOON} ${WIND}`, ONE, ASKED] },
    { A: [SLEPT, NOON, ONE, ASKED] },
    { A: [SLEPT], New: [WIND, ONE, `${ASKED} ${NOON}`] },
    { A: [SLEPT], New: [ONE, `${ASKED} ${NOON}`] },
  ],
  [
    'she has parted one, and joined a half to what stays',
    { A: [SLEPT, `${NOON} ${WIND}`] },
    { A: [`${SLEPT} ${NOON}`, SHUT] },
    { A: [SLEPT], New: [`${NOON} ${WIND}`] },
    { A: [SLEPT], New: [NOON, SHUT] },
  ],
  [
    'she has cut a sentence that he has put into the next',
    { A: [SLEPT, `${NOON} ${WIND}`, ONE] },
    { A: [SLEPT, NOON, ONE] },
    { A: [SLEPT], New: [NOON, `${WIND} ${ONE}`] },
    { A: [SLEPT], New: [NOON, ONE] },
  ],
  [
    'she has begun one with a sentence, and he has joined two',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, `${ASKED} ${NOON}`, SHUT] },
    { A: [SLEPT], New: [`${NOON} ${WIND}`] },
    { A: [SLEPT], New: [`${ASKED} ${NOON} ${SHUT}`] },
  ],
  [
    'she has cut most of one',
    { A: [SLEPT, `${NOON} ${WIND}`, ONE] },
    { A: [SLEPT, WIND, ONE] },
    { A: [SLEPT], New: [`${NOON} ${WIND}`, ONE] },
    { A: [SLEPT], New: [WIND, ONE] },
  ],
  [
    'she has deleted one that he has joined to another',
    { A: [SLEPT, `${NOON} ${WIND}`, ONE] },
    { A: [SLEPT, ONE] },
    { A: [SLEPT], New: [`${ONE} ${NOON} ${WIND}`] },
    { A: [SLEPT], New: [ONE] },
  ],
  [
    'she has corrected one of which he has cut most',
    { A: [SLEPT, `${NOON} ${WIND}`, ONE] },
    { A: [SLEPT, `${NOON} ${SHUT}`, ONE] },
    { A: [SLEPT], New: [WIND, ONE] },
    { A: [SLEPT], New: [SHUT, ONE] },
  ],
  [
    'he takes only the end of a paragraph that she has corrected',
    { A: [SLEPT, `${NOON} ${WIND}`] },
    { A: [SLEPT, `${NOON} ${ASKED} ${SHUT}`] },
    { A: [SLEPT, NOON], New: [WIND] },
    { A: [SLEPT, `${NOON} ${ASKED}`], New: [SHUT] },
  ],
  [
    'she has written between them',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, NOON, ASKED, WIND] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT], New: [NOON, ASKED, WIND] },
  ],
  [
    'she has written behind the last one of the chapter',
    { A: [SLEPT, NOON, WIND] },
    { A: [SLEPT, NOON, WIND, ASKED] },
    { A: [SLEPT], New: [NOON, WIND] },
    { A: [SLEPT, ASKED], New: [NOON, WIND] },
  ],
  [
    'she has replaced one',
    { A: [SLEPT, NOON, WIND, ONE] },
    { A: [SLEPT, NOON, ASKED, ONE] },
    { A: [SLEPT], New: [NOON, WIND, ONE] },
    { A: [SLEPT, ASKED], New: [NOON, ONE] },
  ],
  [
    'she has put short words below',
    { A: [SLEPT, `${NOON} She ran.`, WIND] },
    { A: [SLEPT, NOON, WIND, 'She ran.'] },
    { A: [SLEPT], New: [NOON, `She ran. ${WIND}`] },
    { A: [SLEPT], New: [NOON, `She ran. ${WIND}`] },
  ],
  [
    'of paragraphs from two chapters that she has joined, each goes to its new page',
    { A: [SLEPT, NOON], B: [RAN, WIND] },
    { A: [SLEPT], B: [RAN], Own: [`${NOON} ${WIND}`] },
    { A: [SLEPT], B: [RAN], New: [NOON, WIND] },
    { A: [SLEPT], B: [RAN], New: [`${NOON} ${WIND}`] },
  ],
  [
    'a sentence that she has deleted comes to no other page with the rest',
    { A: [`${WIND} ${NOON}`, SLEPT], B: [ONE] },
    { A: [NOON, SLEPT], B: [ONE] },
    { A: [SLEPT], B: [ONE, WIND], New: [NOON] },
    { A: [SLEPT], New: [NOON], B: [ONE] },
  ],
  [
    'what moves on its page takes along what she has written in it',
    { A: [SLEPT, NOON, RAN, WIND, ONE] },
    { A: [SLEPT, NOON, RAN, `${WIND} ${ASKED}`, ONE] },
    { A: [SLEPT, WIND, ONE, NOON, RAN] },
    { A: [SLEPT, `${WIND} ${ASKED}`, ONE, NOON, RAN] },
  ],
  [
    'a paragraph that she has parted moves on its page',
    { A: [SLEPT, NOON, RAN, `${WIND} ${ONE}`] },
    { A: [SLEPT, NOON, RAN, WIND, ONE] },
    { A: [SLEPT, `${WIND} ${ONE}`, NOON, RAN] },
    { A: [SLEPT, WIND, ONE, NOON, RAN] },
  ],
  [
    'two that she has joined move on their page',
    { A: [SLEPT, NOON, RAN, WIND, ONE] },
    { A: [SLEPT, NOON, RAN, `${WIND} ${ONE}`] },
    { A: [SLEPT, WIND, ONE, NOON, RAN] },
    { A: [SLEPT, `${WIND} ${ONE}`, NOON, RAN] },
  ],
  [
    'he cuts a line that another page has too',
    { A: [SLEPT, YES, NOON], B: [ASKED, YES] },
    { A: [SLEPT, YES, NINE], B: [ASKED, YES] },
    { A: [SLEPT, NOON], B: [ASKED, YES] },
    { A: [SLEPT, NINE], B: [ASKED, YES] },
  ],
  [
    'he adds a line that she has added to another page',
    { A: [SLEPT, NOON], B: [ASKED] },
    { A: [SLEPT, NOON], B: [ASKED, WIND] },
    { A: [SLEPT, WIND, NOON], B: [ASKED] },
    { A: [SLEPT, WIND, NOON], B: [ASKED, WIND] },
  ],
  [
    'he corrects into the words that she has added above',
    { A: ['Old Tom mended his nets.', 'The widow sold her house. He paid in silver, and left.'] },
    { A: ['Old Tom mended his nets.', 'He said nothing.', 'The widow sold her house. He paid in silver, and left.'] },
    { A: ['Old Tom mended his nets.', 'The widow sold her house. He said nothing.'] },
    { A: ['Old Tom mended his nets.', 'He said nothing.', 'The widow sold her house. He said nothing.'] },
  ],
  [
    'each corrects one of two like lines in the same way',
    { A: ['He asked.', '1 bay leaf', 'He asked again.', '1 bay leaf', 'He left.'] },
    { A: ['He asked.', '2 bay leaves', 'He asked again.', '1 bay leaf', 'He left.'] },
    { A: ['He asked.', '1 bay leaf', 'He asked again.', '2 bay leaves', 'He left.'] },
    { A: ['He asked.', '2 bay leaves', 'He asked again.', '2 bay leaves', 'He left.'] },
  ],
  [
    'a paragraph that two pages have is cut on one, and she has cut it on the other',
    { A: [SLEPT, NOON], B: [ASKED, NOON] },
    { A: [SLEPT, NOON], B: [ASKED] },
    { A: [SLEPT], B: [ASKED, NOON] },
    { A: [SLEPT], B: [ASKED, NOON] },
  ],
  [
    'pages exchange paragraphs',
    { A: [SLEPT, NOON], B: [ASKED, WIND] },
    { A: [SLEPT, NINE], B: [ASKED, SHUT] },
    { A: [SLEPT, WIND], B: [ASKED, NOON] },
    { A: [SLEPT, SHUT], B: [ASKED, NINE] },
  ],
  [
    'he puts a paragraph above its neighbour, which she has taken to another page',
    { A: [SLEPT, NOON, `${WIND} ${RAN}`, ONE], B: [ASKED] },
    { A: [SLEPT, NOON, ONE], B: [ASKED, `${WIND} ${RAN}`] },
    { A: [SLEPT, `${WIND} ${RAN}`, NOON, ONE], B: [ASKED] },
    { A: [SLEPT, NOON, ONE], B: [ASKED, `${WIND} ${RAN}`] },
  ],
  [
    'he joins two pages',
    { A: [SLEPT, NOON], B: [ASKED, WIND] },
    { A: [SLEPT, NINE], B: [ASKED, SHUT] },
    { A: [SLEPT, NOON, ASKED, WIND], B: [] },
    { A: [SLEPT, NINE, ASKED, SHUT], B: [] },
  ],
  [
    'she has put a paragraph there too, and joined it',
    { A: [SLEPT, NOON, WIND], B: [ASKED] },
    { A: [SLEPT, NOON], B: [`${ASKED} ${WIND}`] },
    { A: [SLEPT, NOON], B: [ASKED, WIND] },
    { A: [SLEPT, NOON], B: [`${ASKED} ${WIND}`] },
  ],
  [
    'both have cut the same, and he has corrected what follows',
    { A: [SLEPT, `${NOON} ${WIND}`] },
    { A: [SLEPT, WIND] },
    { A: [SLEPT, SHUT] },
    { A: [SLEPT, SHUT] },
  ],
  [
    'a new line that has words of one that he has cut elsewhere',
    { A: [SLEPT, 'It was a good drawing.', WIND], B: [ASKED] },
    { A: [SLEPT, 'It was a good drawing, really.', WIND], B: [ASKED] },
    { A: [SLEPT, WIND], B: [ASKED, 'A good saw.'] },
    { A: [SLEPT, 'It was a good drawing, really.', WIND], B: [ASKED, 'A good saw.'] },
    'It was a good drawing, really.',
  ],
  [
    'a short paragraph that both have corrected',
    { A: [SLEPT, 'Nobody saw Tom leave the house.', WIND] },
    { A: [SLEPT, 'Nobody saw Tom leave the barn.', WIND] },
    { A: [SLEPT, WIND], New: ['Nobody saw him leave this house.'] },
    { A: [SLEPT, WIND], New: ['Nobody saw him leave this barn.'] },
  ],
  [
    'two footnotes, of which she has cut one',
    { A: [`${SLEPT}[^1]`, `${WIND}[^2]`, NOON, '[^1]: Born in 1820.', '[^2]: Fire of 1840.'] },
    { A: [`${SLEPT}[^1]`, NOON, '[^1]: Born in 1820.'] },
    { A: [`${SLEPT}[^1]`, '[^1]: Born in 1820.'], New: [`${WIND}[^1]`, NOON, '[^1]: Fire of 1840.'] },
    { A: [`${SLEPT}\ufffc`], New: [NOON] },
  ],
  [
    'she has given another one a footnote',
    { A: [SLEPT, `${WIND}[^1]`, NOON, '[^1]: Fire of 1840.'] },
    { A: [SLEPT, `${SHUT}[^1]`, `${NOON}[^2]`, '[^1]: Fire of 1840.', '[^2]: Ibid.'] },
    { A: [SLEPT], New: [`${WIND}[^1]`, NOON, '[^1]: Fire of 1840.'] },
    { A: [SLEPT], New: [`${SHUT}[^1]`, `${NOON}[^2]`, '[^1]: Fire of 1840.', '[^2]: Ibid.'] },
  ],
  [
    'italics that she has taken off',
    { A: [SLEPT, 'She had read *Emma* twice, and liked it.'] },
    { A: [SLEPT, 'She had read Emma twice, and liked it.'] },
    { A: [SLEPT], New: ['She had read *Emma* twice, and loved it.'] },
    { A: [SLEPT], New: ['She had read Emma twice, and loved it.'] },
  ],
  [
    'he has set italics, and she corrects',
    { A: [SLEPT, 'She had read Emma twice, and liked it.'] },
    { A: [SLEPT, 'She had read Emma twice, and loved it.'] },
    { A: [SLEPT], New: ['She had read *Emma* twice, and liked it.'] },
    { A: [SLEPT], New: ['She had read *Emma* twice, and loved it.'] },
  ],
])('%s', async (_, sent, hers, his, both, told = '') => {
  // Every row gets a temporary book of its own, so nothing that one case writes or records can be
  // found by the next.
  const book = await sentBook(sent)
  // Her changes are on the disk before his copy comes in, since the opening has to compare his
  // edits with the text that she has by then.
  book.write(hers)
  const opened = await book.returned(his)
  // Only what the opening has left undecided is accepted. Where she has the better claim to a
  // paragraph, the edit must have ended before this step, or it would show in the pages below.
  await book.decide(opened, 'accepted')
  // Compares the whole book, so a page too many or a paragraph that stands twice fails as well.
  // The order of the paragraphs counts, but that of the pages does not, as `toEqual` ignores the
  // order of an object's keys. Some rows name New before B and some behind it, with no difference.
  expect(await book.pages()).toEqual(both)
  // Part of the letter's text is enough here, so its other wording may change. For a row without
  // such words this checks nothing, because every string contains the empty one.
  expect(book.told(opened)).toContain(told)
  // Closes that gap: where a row names no words, the letter must have nothing for her to do.
  // Without this line, a change that went into the letter in place of the book could pass unseen
  // as long as the pages were right.
  expect(book.told(opened) === '').toBe(told === '')
})

/**
 * The book with which the cases of a second return begin. The rows name only the pages that differ
 * from it. C is there as a third place, to which a paragraph can go after it has been on A and B.
 */
const BEGUN: Book = { A: [SLEPT, WIND, NOON], B: [ASKED, RAN], C: [YES, ONE] }

// The columns are the title, his first copy, her answer to it, his second copy, the book in the
// end and words of the letter. An example with a refusal: he writes “shut” for “closed”, she
// rejects it, and he returns “shut” with “rain” for “wind”. Only “rain” is new, so she gets “Petra
// closed the shutters against the rain.”
test.each<[string, Book, EditOutcome, Book, Book, string?]>([
  [
    'a correction of what he had added',
    { A: [SLEPT, WIND, NOON, NEW], B: [ASKED, RAN] },
    'accepted',
    { A: [SLEPT, WIND, NOON, `${NEW} So?`], B: [ASKED, RAN] },
    { A: [SLEPT, WIND, NOON, `${NEW} So?`], B: [ASKED, RAN] },
  ],
  [
    'a cut of what stands beside it',
    { A: [SLEPT, WIND, NEW, NOON], B: [ASKED, RAN] },
    'accepted',
    { A: [SLEPT, WIND, NEW], B: [ASKED, RAN] },
    { A: [SLEPT, WIND, NEW], B: [ASKED, RAN] },
  ],
  [
    'what he has added is joined to the next',
    { A: [SLEPT, WIND, NEW, NOON], B: [ASKED, RAN] },
    'accepted',
    { A: [SLEPT, WIND, `${NEW} ${NOON}`], B: [ASKED, RAN] },
    { A: [SLEPT, WIND, `${NEW} ${NOON}`], B: [ASKED, RAN] },
  ],
  [
    'another word of a change that she has refused',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
    'rejected',
    { A: [SLEPT, SHUT.replace('wind', 'rain'), NOON], B: [ASKED, RAN] },
    { A: [SLEPT, 'Petra closed the shutters against the rain.', NOON], B: [ASKED, RAN] },
  ],
  [
    'other words in the place of those that she has refused',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
    'rejected',
    { A: [SLEPT, LOCKED, NOON], B: [ASKED, RAN] },
    { A: [SLEPT, LOCKED, NOON], B: [ASKED, RAN] },
  ],
  [
    'other words in the place of those that she has accepted',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
    'accepted',
    { A: [SLEPT, LOCKED, NOON], B: [ASKED, RAN] },
    { A: [SLEPT, LOCKED, NOON], B: [ASKED, RAN] },
  ],
  [
    'a paragraph that she has refused, corrected',
    { A: [SLEPT, WIND, NOON, ONE], B: [ASKED, RAN] },
    'rejected',
    { A: [SLEPT, WIND, NOON, ONE.replace('one', 'two')], B: [ASKED, RAN] },
    { A: [SLEPT, WIND, NOON], B: [ASKED, RAN] },
    'bell rang at two',
  ],
  [
    'a paragraph that she has not let him cut, corrected',
    { A: [SLEPT, NOON], B: [ASKED, RAN] },
    'rejected',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
  ],
  [
    'a word of a paragraph that she has not let him part',
    { A: [SLEPT, WIND, NOON], B: [ASKED, RAN], C: [YES, ONE] },
    'rejected',
    { A: [SLEPT, WIND, NOON], B: [ASKED, RAN], C: [YES, `${ONE} So?`] },
    { A: [SLEPT, WIND, NOON], B: [ASKED, RAN], C: [YES, `${ONE} So?`] },
  ],
  [
    'what he writes between paragraphs that she has not let him join',
    { A: [SLEPT, `${WIND} ${NOON}`], B: [ASKED, RAN] },
    'rejected',
    { A: [`${WIND} ${NEW} ${NOON}`, SLEPT], B: [ASKED, RAN] },
    { A: [`${WIND} ${NEW}`, NOON, SLEPT], B: [ASKED, RAN] },
  ],
  [
    'what he has taken back',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, NEW, RAN] },
    'accepted',
    { A: [SLEPT, WIND, NOON], B: [ASKED, NEW, RAN] },
    { A: [SLEPT, WIND, NOON], B: [ASKED, NEW, RAN] },
  ],
  [
    'what he has taken back beside a move that stays',
    { A: [WIND, SLEPT, NINE], B: [ASKED, RAN] },
    'accepted',
    { A: [WIND, SLEPT, NOON], B: [ASKED, RAN] },
    { A: [WIND, SLEPT, NOON], B: [ASKED, RAN] },
  ],
  [
    'a paragraph that she has not let him cut, corrected on another page',
    { A: [SLEPT, NINE], B: [ASKED, RAN] },
    'rejected',
    { A: [SLEPT, NINE], B: [ASKED, RAN, SHUT] },
    { A: [SLEPT, NOON], B: [ASKED, RAN, SHUT] },
  ],
  [
    'nothing against what was accepted, where he has begun anew in another copy',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
    'accepted',
    { A: [SLEPT, WIND, NOON], B: [ASKED, RAN, NEW] },
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN, NEW] },
  ],
  [
    'nothing of a refused change that he has taken back',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, NEW, RAN] },
    'rejected',
    { A: [SLEPT, WIND, NOON], B: [ASKED, NEW, RAN] },
    { A: [SLEPT, WIND, NOON], B: [ASKED, RAN] },
  ],
  [
    'nothing of a new paragraph that she has refused, on another page',
    { A: [SLEPT, WIND, NOON, ONE], B: [ASKED, RAN] },
    'rejected',
    { A: [SLEPT, WIND, NOON], B: [ASKED, ONE, RAN] },
    { A: [SLEPT, WIND, NOON], B: [ASKED, RAN] },
  ],
  [
    'a paragraph that she has not let him correct goes to another page',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
    'rejected',
    { A: [SLEPT, NOON], B: [ASKED, SHUT, RAN] },
    { A: [SLEPT, NOON], B: [ASKED, WIND, RAN] },
  ],
  [
    'a correction of what he has moved',
    { A: [WIND, SLEPT, NOON], B: [ASKED, RAN] },
    'accepted',
    { A: [SHUT, SLEPT, NOON], B: [ASKED, RAN] },
    { A: [SHUT, SLEPT, NOON], B: [ASKED, RAN] },
  ],
  [
    'a paragraph whose move she has refused is corrected there',
    { A: [SLEPT, NOON], B: [ASKED, WIND, RAN] },
    'rejected',
    { A: [SLEPT, NOON], B: [ASKED, SHUT, RAN] },
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
  ],
  [
    'a paragraph whose move she has refused is put back',
    { A: [SLEPT, NOON], B: [ASKED, WIND, RAN] },
    'rejected',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
  ],
  [
    'a paragraph whose move she has refused goes to a third place',
    { A: [SLEPT, NOON], B: [ASKED, WIND, RAN] },
    'rejected',
    { A: [SLEPT, NOON], B: [ASKED, RAN], C: [YES, WIND, ONE] },
    { A: [SLEPT, NOON], B: [ASKED, RAN], C: [YES, WIND, ONE] },
  ],
  [
    'a paragraph that moves on',
    { A: [SLEPT, NOON], B: [ASKED, WIND, RAN] },
    'accepted',
    { A: [SLEPT, NOON], B: [ASKED, RAN, WIND] },
    { A: [SLEPT, NOON], B: [ASKED, RAN, WIND] },
  ],
  [
    'his new page goes on',
    { A: [SLEPT, WIND], B: [ASKED, RAN], New: [NOON] },
    'accepted',
    { A: [SLEPT, WIND], B: [ASKED, RAN], New: [NOON, NEW] },
    { A: [SLEPT, WIND], New: [NOON, NEW], B: [ASKED, RAN] },
  ],
  [
    'two paragraphs of his new page are one',
    { A: [SLEPT, WIND], B: [ASKED, RAN], New: [NOON, NEW] },
    'accepted',
    { A: [SLEPT, WIND], B: [ASKED, RAN], New: [`${NOON} ${NEW}`] },
    { A: [SLEPT, WIND], New: [`${NOON} ${NEW}`], B: [ASKED, RAN] },
  ],
  [
    'his new page has another name',
    { A: [SLEPT, WIND], B: [ASKED, RAN], New: [NOON] },
    'accepted',
    { A: [SLEPT, WIND], B: [ASKED, RAN], Other: [NOON, NEW] },
    { A: [SLEPT, WIND], Other: [NOON, NEW], B: [ASKED, RAN] },
  ],
  [
    'he makes a new chapter of what she has not let him correct',
    { A: [SLEPT, SHUT, NOON], B: [ASKED, RAN] },
    'rejected',
    { A: [SLEPT], B: [ASKED, RAN], New: [SHUT, NOON] },
    { A: [SLEPT], New: [WIND, NOON], B: [ASKED, RAN] },
  ],
  [
    'he makes a new chapter of what she has not let him cut',
    { A: [SLEPT, NOON], B: [ASKED, NEW, RAN] },
    'rejected',
    { A: [SLEPT], B: [ASKED, NEW, RAN], New: [NOON] },
    { A: [SLEPT, WIND], New: [NOON], B: [ASKED, RAN] },
  ],
])('when he returns his copy again, she gets %s', async (_, first, outcome, second, both, told = '') => {
  // In these cases she writes nothing herself. Her text differs from what was sent only by what
  // she has accepted of the first copy.
  const book = await sentBook(BEGUN)
  // Spreading BEGUN first makes the copy whole. A page left out would be read as one that he has
  // emptied, and all its paragraphs would come back as cuts.
  await book.decide(await book.returned({ ...BEGUN, ...first }), outcome)
  // This copy is compared with the sent book again, not with the first copy, so it repeats the
  // changes that she has already answered. It must bring her only what is new since then, which
  // includes words that he has taken back.
  const opened = await book.returned({ ...BEGUN, ...second })
  // Accepting all now shows whether a refused change has come up again under the new review: if it
  // had, it would be made here and stand in the pages.
  await book.decide(opened, 'accepted')
  // C is filled in because most rows leave it as it was. A row that changes it has its own C in
  // `both`, which comes later in the object and so wins. A and B must be in each row, as nothing
  // stands in for them.
  expect(await book.pages()).toEqual({ C: BEGUN.C, ...both })
  // Looser than the check in the cases above: a row without words for the letter does not claim
  // that the letter is empty.
  expect(book.told(opened)).toContain(told)
  // The same copy with the same time is the same review, so her answers must still hold and no
  // edit may wait for her. Otherwise she would be asked again each time she opens it.
  expect((await book.openAgain({ ...BEGUN, ...second })).edits.filter(isUndecided)).toEqual([])
})

// The columns are what she has done with WIND, her pages and the pages in the end. He has moved
// WIND from A to B, and she has not answered. If she continues it on A, it must go to B with her
// words. If she has put it on C, it stays there, and B gets only his new correction.
test.each<[string, Book, Book]>([
  [
    'corrected and continued',
    { A: [SLEPT, `${SHUT} ${NEW}`, NOON] },
    { A: [SLEPT, NOON], B: [ASKED, `${SHUT} ${NEW}`, 'He laughed.'] },
  ],
  [
    'only continued',
    { A: [SLEPT, `${WIND} ${NEW}`, NOON] },
    { A: [SLEPT, NOON], B: [ASKED, `${WIND} ${NEW}`, 'He laughed.'] },
  ],
  [
    'put on a third page',
    { A: [SLEPT, NOON], C: [YES, WIND, ONE] },
    { A: [SLEPT, NOON], B: [ASKED, 'He laughed.'], C: [YES, WIND, ONE] },
  ],
])(
  'a paragraph whose move waits for her, and that she has %s, when he returns his copy again',
  async (_, hers, both) => {
    const book = await sentBook(BEGUN)
    // The review is opened but not decided, which is the point of these cases: the move stays open
    // while she goes on writing, and the next return has to deal with it once more.
    await book.returned({ ...BEGUN, A: [SLEPT, NOON], B: [ASKED, WIND, RAN] })
    // Her pages are laid over BEGUN because `write` removes each sent page that it is not given. B
    // and C would be deleted if only A were named.
    book.write({ ...BEGUN, ...hers })
    // His second copy has the same move and shortens RAN to “He laughed.” on the page where WIND
    // arrives. So one page has a waiting addition and a fresh correction beside each other, and
    // both must find their place when she accepts them.
    await book.decide(await book.returned({ ...BEGUN, A: [SLEPT, NOON], B: [ASKED, WIND, 'He laughed.'] }), 'accepted')
    // Pages that a row does not name must be just as they were sent, C above all, where nobody but
    // she may have put anything.
    expect(await book.pages()).toEqual({ ...BEGUN, ...both })
  },
)

// NOON goes from A to a page of its own. On the first return that page is new to the book; on the
// second it has been met before. The cut on A must still be tied to it, or it would look like a
// plain deletion and she could not tell that the words stand elsewhere.
test('a cut of what stands on a new page is known as such for as long as she has not decided it', async () => {
  const book = await sentBook(BEGUN)
  // The result is not needed. This call is there for what it leaves behind: an opened review in
  // which the cut of NOON has no answer yet.
  await book.returned({ ...BEGUN, A: [SLEPT, WIND], New: [NOON] })
  const { edits } = await book.returned({ ...BEGUN, A: [SLEPT, SHUT], New: [NOON] })
  // The correction of WIND stands on no other page, so its `standsOn` is undefined, while the cut
  // of NOON names the page. As the whole list is compared, an edit that came twice, once from each
  // return, would fail here.
  expect(edits.filter(isUndecided).map(({ find, standsOn }) => [find, standsOn])).toEqual([
    [WIND, undefined],
    [NOON, 'New'],
  ])
})

// A move is made of two edits, a cut and an addition, that belong together by the addition's id in
// the cut's `movesTo`. If that link were lost on opening again, she could accept one half without
// the other and have the paragraph twice or not at all.
test('a move that waits for her is one decision still when the review is opened again', async () => {
  const book = await sentBook(BEGUN)
  const moved = { ...BEGUN, A: [SLEPT, NOON], B: [ASKED, WIND, RAN] }
  await book.returned(moved)
  // Opened with the time of the return before it, so this is the waiting review itself and not a
  // newer one that replaces it.
  const { edits } = await book.openAgain(moved)
  // The cut on A comes first, as the pages are compared in the order in which they were sent, and
  // the addition on B is the second.
  const [, addition] = edits
  // The addition quotes ASKED, the paragraph behind which WIND comes in, and has no `movesTo` of
  // its own: the link goes from the cut to the addition only. All edits are listed here, ended
  // ones too, so exactly these two may be in the review.
  expect(edits.map(({ find, movesTo }) => [find, movesTo])).toEqual([
    [WIND, [addition?.id]],
    [ASKED, undefined],
  ])
})
