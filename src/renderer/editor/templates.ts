// What new pages begin with. A template is a document, so that one definition serves both page formats.
import type { JSONContent } from '@tiptap/core'
import { type BookPlan, GENRE_DEFAULTS, MAX_PLANNED_CHAPTERS } from '../../shared/book/bookPlan'
import { BOOK_TYPES, type BookType } from '../../shared/book/details/details'
import type { BookField } from '../../shared/book/details/fields'
import type { BookFormat } from '../../shared/book/formats'
import { CLASSIC_FRONT_NAMES, FRONT_MATTER_LABELS } from '../../shared/book/pages/pageLabels'
import type { FrontKind, NewPage } from '../../shared/book/pages/pages'
import type { ParagraphRole } from '../../shared/book/text/paragraphRoles'
import { CLUB_NAME, type ClubPrompt, clubMonthLabel, clubWorkTitle } from '../../shared/club/prompts'
import { stamp } from '../../shared/exportName'
import { clamp, paragraphsOf } from '../../shared/values'
import { serializePageText } from './formats/pageText'
import { schemaFor } from './model/schema'

/**
 * A piece of a line: plain text, or a node such as a field or marked text.
 */
type Inline = JSONContent | string

const inline = (piece: Inline): JSONContent => (typeof piece === 'string' ? { type: 'text', text: piece } : piece)
const field = (name: BookField): JSONContent => ({ type: 'field', attrs: { name } })
/**
 * Sets the marks anew, so bold around italic text would leave it bold and no longer italic.
 */
const bold = (piece: Inline): JSONContent => ({ ...inline(piece), marks: [{ type: 'bold' }] })
const italic = (piece: Inline): JSONContent => ({ ...inline(piece), marks: [{ type: 'italic' }] })

/**
 * Empty strings may be passed freely, as they are dropped here. Fields have no `text` at all and
 * so pass the filter.
 */
function block(type: string, attrs: JSONContent['attrs'], pieces: Inline[]): JSONContent {
  // ProseMirror refuses empty text nodes.
  return { type, attrs, content: pieces.map(inline).filter(({ text }) => text !== '') }
}

const paragraph = (...pieces: Inline[]) => block('paragraph', {}, pieces)
const centred = (...pieces: Inline[]) => block('paragraph', { textAlign: 'center' }, pieces)
const heading = (level: number, text: string) => block('heading', { level }, [text])
const withRole = (role: ParagraphRole, ...pieces: Inline[]) =>
  block('paragraph', { role, textAlign: role === 'attribution' ? 'right' : 'center' }, pieces)
/**
 * The classic format gets a bold paragraph in place of a heading, whatever the level.
 */
const headingLine = (level: number, text: string, format: BookFormat) =>
  format === 'classic' ? paragraph(bold(text)) : heading(level, text)
/**
 * One object shared by all the templates, also several times within one page, so it must never be
 * changed in place.
 */
const BLANK = paragraph()

/**
 * Builds the document in the schema of the format and writes it as the text of a page file. A node
 * or mark that the schema does not know makes it throw, so templates may use just what both
 * formats have.
 */
function pageText(content: JSONContent[], format: BookFormat): string {
  return serializePageText(schemaFor(format).nodeFromJSON({ type: 'doc', content }), format)
}

/**
 * Each line becomes a paragraph of its own, and an empty line an empty paragraph.
 */
const dedication = (text: string) => text.split('\n').map((line) => withRole('dedication', italic(line)))
/** A source begins with a dash, and may name a work in italics. */
const epigraph = (text: string) =>
  text.split('\n').map((line) => {
    // The capturing group keeps what stood between asterisks, at the odd places: '— Ada Lane,
    // *Tides*' gives '— Ada Lane, ', 'Tides' and ''. The last is dropped by `block`.
    const pieces = line.split(/\*([^*]+)\*/)
    // Any dash counts, a plain hyphen too, but it must be the very first character of the line. A
    // quotation is italic as a whole, so its pieces are joined again without their asterisks.
    if (!/^\p{Pd}/u.test(line)) return withRole('epigraph', italic(pieces.join('')))
    return withRole('attribution', ...pieces.map((piece, at) => (at % 2 ? italic(piece) : piece)))
  })

const PAGE_TEMPLATES: Record<Exclude<FrontKind, 'copyright'>, JSONContent[]> = {
  title: [
    centred(bold(field('title'))),
    withRole('subtitle', italic(field('subtitle'))),
    ...Array(2).fill(BLANK),
    withRole('author', field('author')),
    ...Array(4).fill(BLANK),
    centred(field('publisherMark')),
    centred(field('publisher')),
  ],
  dedication: dedication('For …'),
  epigraph: [
    withRole('epigraph', italic('Type the quotation here.')),
    withRole('attribution', '— Its author, ', italic('Source')),
  ],
  contents: [withRole('contents_heading', bold('Contents')), BLANK, paragraph(field('contents'))],
  prologue: [heading(1, 'Prologue'), BLANK],
}

const FICTION_NOTICE =
  'This is a work of fiction. Names, characters, places and incidents are the author’s invention or are used fictitiously. Any likeness to actual persons, living or dead, events or places is coincidental.'
const MEMOIR_NOTICE =
  'This book is a memoir. It reflects the author’s present recollections of experiences over time. Some names and identifying details have been changed, some events have been compressed and some dialogue has been recreated.'
const INFORMATION_NOTICE =
  'The information in this book is offered for general purposes only and is no substitute for professional advice. The author and publisher have made every effort to ensure that it was correct at the time of publication, and accept no liability for any loss or damage arising from its use.'

const COPYRIGHT_NOTICES: Partial<Record<BookType | '', string>> = {
  fiction: FICTION_NOTICE,
  'short-stories': FICTION_NOTICE,
  romantasy: FICTION_NOTICE,
  children: FICTION_NOTICE,
  memoir: MEMOIR_NOTICE,
  nonfiction: INFORMATION_NOTICE,
  'self-help': INFORMATION_NOTICE,
  workbook: INFORMATION_NOTICE,
}

/**
 * The fields are filled in from the book's details when shown, so the page holds no values of its
 * own. A notice brings its own blank paragraph, which keeps the spacing even when there is none.
 */
function copyrightPageTemplate(type: BookType | ''): JSONContent[] {
  const notice = COPYRIGHT_NOTICES[type]
  return [
    paragraph(bold(field('title'))),
    paragraph(italic(field('subtitle'))),
    BLANK,
    paragraph(field('copyright')),
    BLANK,
    paragraph(field('rights')),
    BLANK,
    ...(notice ? [paragraph(notice), BLANK] : []),
    paragraph('First published ', field('firstPublished')),
    paragraph('Published by ', field('publisher')),
    BLANK,
    paragraph('ISBN ', field('isbn'), ' (paperback)'),
    paragraph('ISBN ', field('ebookIsbn'), ' (ebook)'),
    BLANK,
    paragraph('Cover design by …'),
    BLANK,
    paragraph('First edition, ', field('year')),
  ]
}

export function frontPageTemplate(kind: FrontKind, format: BookFormat, type: BookType | '' = ''): NewPage {
  const names = format === 'classic' ? CLASSIC_FRONT_NAMES : FRONT_MATTER_LABELS
  const content = kind === 'copyright' ? copyrightPageTemplate(type) : PAGE_TEMPLATES[kind]
  return { section: 'book', kind, name: names[kind], text: pageText(content, format) }
}

export function partPageTemplate(name: string, format: BookFormat): NewPage {
  return { section: 'book', kind: 'part', name, text: pageText([heading(1, name), BLANK], format) }
}

/**
 * Empty text needs no serialising, so this template takes no format.
 */
export function plainPageTemplate(): NewPage {
  return { section: 'book', kind: 'plain', name: 'Page', text: '' }
}

/** For a book whose style gives the chapters their numbers. */
export function untitledChapterTemplate(): NewPage {
  return { section: 'book', kind: 'chapter', name: 'Untitled', text: '' }
}

/**
 * The number is written into both the name and the heading, so it does not follow when chapters
 * are moved.
 */
export function numberedChapterTemplate(number: number, format: BookFormat): NewPage {
  const name = `Chapter ${number}`
  return { section: 'book', kind: 'chapter', name, text: pageText([heading(1, name), BLANK], format) }
}

/**
 * Each title gives a heading with a blank paragraph below it, so three titles make six blocks.
 */
const emptySections = (...titles: string[]) => titles.flatMap((title) => [heading(2, title), BLANK])

/** In the order of the sidebar's buttons. Each page begins with its name as a heading, followed by `outline`. */
export const NOTES_TEMPLATES = {
  timeline: {
    label: 'Timeline',
    name: 'Timeline',
    outline: [
      paragraph('When things happen in the story, in order, with the page each is told on.'),
      ...emptySections('Before the book begins', 'During the book', 'Open questions'),
    ],
  },
  characters: {
    label: 'Characters',
    name: 'Characters',
    outline: [
      paragraph('Who is who: what each wants, what each hides, and where they first appear.'),
      heading(2, 'Name'),
      ...['Role: ', 'Wants: ', 'Hides: ', 'First appears: ', 'Voice and look: '].map((line) => paragraph(line)),
    ],
  },
  storylines: {
    label: 'Storylines',
    name: 'Storylines',
    outline: [
      paragraph('Each thread of the story: where it starts, how it turns, where it ends.'),
      ...emptySections('The main story', 'Second thread', 'Loose ends'),
    ],
  },
  themes: {
    label: 'Themes',
    name: 'Themes',
    outline: [
      paragraph('What the book is about underneath, and where it shows.'),
      heading(2, 'Theme'),
      paragraph('Where it shows: '),
    ],
  },
  blank: { label: 'Blank note', name: 'Note', outline: [BLANK] },
}
export type NotesTemplateId = keyof typeof NOTES_TEMPLATES

/**
 * The heading takes `name`, not `label`: the blank note is offered as 'Blank note' but begins with
 * 'Note'.
 */
export function notesPageTemplate(id: NotesTemplateId, format: BookFormat): NewPage {
  const { name, outline } = NOTES_TEMPLATES[id]
  return { section: 'notes', kind: 'chapter', name, text: pageText([heading(1, name), ...outline], format) }
}

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Named by the local time, such as 2026-03-05_091500. */
export function journalEntryTemplate(time = new Date()): NewPage {
  // Padding keeps every part two digits wide, so the names of one day sort by time.
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join('')
  return { section: 'journal', kind: 'chapter', name: `${stamp(time).day}_${clock}`, text: '' }
}

/** The text that the answer to a month of the club begins with. The main process names the entry. */
export function clubPromptPage(prompt: ClubPrompt, format: BookFormat): string {
  // Each paragraph of the prompt becomes its own paragraph inside one quotation. The blank one
  // after it lies outside, where the answer can begin.
  const content = [
    headingLine(1, `${prompt.woman}: ${clubWorkTitle(prompt)}`, format),
    paragraph(italic(`${CLUB_NAME} · ${clubMonthLabel(prompt.month)}`)),
    { type: 'blockquote', content: paragraphsOf(prompt.prompt).map((text) => paragraph(text)) },
    BLANK,
  ]
  return pageText(content, format)
}

export function newBookFrontPages(plan: BookPlan, format: BookFormat): NewPage[] {
  const optional = (['dedication', 'epigraph'] as const).filter((kind) => plan[kind])
  // Trimmed, so that an answer of spaces counts as none and the sample text stays.
  const own = { dedication: plan.dedicationText?.trim(), epigraph: plan.epigraphText?.trim() }
  return (['title', 'copyright', ...optional, 'contents'] as const).map((kind) => {
    const page = frontPageTemplate(kind, format, plan.type)
    // Replaces the text alone; section, kind and name remain those of the template.
    if (kind === 'dedication' && own.dedication) return { ...page, text: pageText(dedication(own.dedication), format) }
    if (kind === 'epigraph' && own.epigraph) return { ...page, text: pageText(epigraph(own.epigraph), format) }
    return page
  })
}

/** The empty chapters of a book that starts without a draft. */
export function chapterSkeleton(plan: BookPlan, format: BookFormat): NewPage[] {
  const { chapters, word, bookends } = GENRE_DEFAULTS[plan.type]
  // `title` is what the page shows and `name` what it is called. They differ for outlined
  // chapters, whose names carry a number.
  const page = (title: string, name = title): NewPage => {
    const titleLine = format === 'classic' ? centred(bold(title)) : heading(1, title)
    return { section: 'book', kind: 'chapter', name, text: pageText([titleLine, BLANK], format) }
  }
  // Blank lines go before the numbering, so they leave no gaps: ' Ebb ', '' and 'Flow' become '01
  // Ebb' and '02 Flow'.
  const outline = plan.outline.map((line) => line.trim()).filter(Boolean)
  // A count of 0 means that none was given, and the default of the book type applies. The limit
  // holds for this count and not for an outline, which gives as many chapters as it has lines.
  const length = clamp(plan.chapterCount || chapters, 1, MAX_PLANNED_CHAPTERS)
  const pages = outline.length
    ? outline.map((line, index) => page(line, `${twoDigits(index + 1)} ${line}`))
    : Array.from({ length }, (_, index) => page(`${word} ${index + 1}`))
  // The introduction and conclusion come on top of the count, and also enclose an outline: three
  // lines make five pages.
  return bookends ? [page('Introduction'), ...pages, page('Conclusion')] : pages
}

/** The journal page that records the answers given for a new book. */
export function bookPlanPage(title: string, plan: BookPlan, format: BookFormat, time = new Date()): NewPage {
  // The keys are the headings on the page, and their order here is the order there.
  const answers = {
    Summary: plan.summary,
    Genre: plan.genre,
    'Who it is for': plan.audience,
    'What readers will get from it': plan.promise,
    'The period it covers': plan.period,
    'Chapter outline': plan.outline.filter((line) => line.trim()).join('\n'),
  }
  const content = [
    headingLine(1, `Book plan: ${title}`, format),
    paragraph(`Type: ${BOOK_TYPES.find(({ id }) => id === plan.type)?.label}`),
  ]
  for (const [label, answer] of Object.entries(answers)) {
    // An unanswered question loses its heading too.
    if (!answer.trim()) continue
    // The answer is trimmed as a whole, not line by line, so a blank line within it stays as an
    // empty paragraph. ' Two\n\nlines ' gives 'Two', '' and 'lines'. Splitting on both kinds of
    // line ending keeps carriage returns out of the text.
    const lines = answer.trim().split(/\r?\n/)
    content.push(BLANK, headingLine(2, label, format), ...lines.map((line) => paragraph(line)))
  }
  // The name holds the day without the time, unlike that of a journal entry.
  return { section: 'journal', kind: 'chapter', name: `${stamp(time).day}_Book_Plan`, text: pageText(content, format) }
}
