/*
 * Checks the page templates by reading their text back through the same parser and schema that the
 * editor uses. The tests for front pages, notes and the Book Plan run once for each page format,
 * because one template has to serve both. The chapter skeleton is checked by its page names and
 * their number. `plan` supplies an empty fiction plan, so each test states just the answers that
 * matter to it.
 */
import { describe, expect, it } from 'vitest'
import type { BookPlan } from '../../shared/book/bookPlan'
import type { BookFormat } from '../../shared/book/formats'
import { FRONT_ORDER, type NewPage } from '../../shared/book/pages/pages'
import { TEMPLATE_PLACEHOLDERS } from '../../shared/book/text/sampleLines'
import { parsePageText, serializePageText } from './formats/pageText'
import { schemaFor } from './model/schema'
import { bookPlanPage, chapterSkeleton, frontPageTemplate, newBookFrontPages, notesPageTemplate } from './templates'

const plan = (answers: Partial<BookPlan>): BookPlan => ({
  type: 'fiction',
  summary: '',
  genre: '',
  audience: '',
  promise: '',
  period: '',
  outline: [],
  chapterCount: 0,
  dedication: false,
  epigraph: false,
  ...answers,
})
const names = (pages: NewPage[]) => pages.map(({ name }) => name)

describe.each<BookFormat>(['markdown', 'classic'])('in a %s book', (format) => {
  const read = ({ text }: NewPage) => parsePageText(text, format, schemaFor(format))
  const lines = (page: NewPage) => read(page).children.map((block) => block.textContent)

  it('the editor writes a new page back unchanged', () => {
    // A template that changed on its way through the editor would differ from its file as soon as
    // it was opened.
    const pages = [...FRONT_ORDER.map((kind) => frontPageTemplate(kind, format)), notesPageTemplate('timeline', format)]
    for (const page of pages) expect(serializePageText(read(page), format)).toBe(page.text)
  })

  it('every sample line is on a front page, where publishing will recognise it', () => {
    // The dedication of two spaces counts as none, so its sample line stays.
    const pages = newBookFrontPages(plan({ dedication: true, dedicationText: '  ', epigraph: true }), format)
    expect(pages.map(({ kind }) => kind)).toEqual(['title', 'copyright', 'dedication', 'epigraph', 'contents'])
    expect(pages.flatMap(lines)).toEqual(expect.arrayContaining([...TEMPLATE_PLACEHOLDERS]))
  })

  it('a draft’s dedication and epigraph replace the samples', () => {
    const own = { dedicationText: ' For Ada.\nShe knows. ', epigraphText: '“Go, *now*.”\n— Ada Lane, *Tides*' }
    const pages = newBookFrontPages(plan({ dedication: true, epigraph: true, ...own }), format)
    expect(pages.slice(2, 4).flatMap(lines)).toEqual(['For Ada.', 'She knows.', '“Go, now.”', '— Ada Lane, Tides'])
  })

  it('only some kinds of book have a notice on the copyright page', () => {
    const [memoir, poetry] = [frontPageTemplate('copyright', format, 'memoir'), frontPageTemplate('copyright', format)]
    expect(memoir.text).toContain('This book is a memoir.')
    // The notice brings two paragraphs: itself and the blank one after it.
    expect(lines(memoir)).toHaveLength(lines(poetry).length + 2)
  })

  it('the Book Plan lists only the questions that were answered', () => {
    const answers = plan({ summary: ' Two\n\nlines ', genre: ' ', outline: ['', 'Ebb'] })
    // Months count from zero in `Date`, so 2 is March.
    const page = bookPlanPage('Salt', answers, format, new Date(2026, 2, 5))
    expect(page.name).toBe('2026-03-05_Book_Plan')
    expect(lines(page).join('|')).toBe('Book plan: Salt|Type: Fiction (novel)||Summary|Two||lines||Chapter outline|Ebb')
  })
})

// A count of 0 falls back to the default of the book type, and 75 is cut to 60. An outline is not
// cut: its 76 lines lose the empty one and give 75 chapters. The workbook's ten include its
// introduction and conclusion.
it.each<[Partial<BookPlan>, number, string, string]>([
  [{}, 10, 'Chapter 1', 'Chapter 10'],
  [{ type: 'short-stories', chapterCount: 75 }, 60, 'Story 1', 'Story 60'],
  [{ type: 'workbook' }, 10, 'Introduction', 'Conclusion'],
  [{ outline: [' Ebb ', '', ...Array(74).fill('Flow')] }, 75, '01 Ebb', '75 Flow'],
])('the chapters of a fresh book planned as %j', (answers, count, first, last) => {
  const pages = names(chapterSkeleton(plan(answers), 'markdown'))
  expect([pages.length, pages[0], pages.at(-1)]).toEqual([count, first, last])
})
