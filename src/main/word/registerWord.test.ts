/*
 * Exports a book to a Word file and reads its XML back, or opens a Word file with tracked changes
 * as a review and compares what is offered. Answers to boxes and file dialogs are queued on the
 * test shell before the call that asks for them. In the marked text, `[-x]` is a deletion, `[+x]`
 * an insertion, and `-¶` after a deletion takes the paragraph's end with it. The table of repeated
 * openings is the core: it fixes which changes may come back after the author has decided.
 */
import { readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { docx, paragraph } from '../../../test/support/docx'
import { tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { tracked } from '../../../test/support/trackedChanges'
import { readZip } from '../../core/archive/readZip'
import { EMPTY_META } from '../../shared/book/details/details'
import type { ProjectRecord } from '../../shared/book/project'
import type { Handoff } from '../../shared/exchange/handoff'
import { REVIEW_COPY_NO_OUTPUT } from '../../shared/exchange/reviewCopy'
import { type EditOutcome, isUndecided } from '../../shared/reviews/review'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'
import type { Piece } from '../../shared/word/asRead'
import type { DocxBook } from '../../shared/word/docxBook'
import { openProject } from '../book/openBook'

/**
 * Enough where only the warning, a refusal or the styles matter.
 */
const EMPTY: DocxBook = { title: '', author: '', pages: [] }

async function opened(record: Partial<ProjectRecord> = {}) {
  const [app, { root }] = await Promise.all([
    testHost(),
    tempBook(
      { 'Chapters/Title.md': 'Ebb Tide', 'Chapters/One.md': 'It rained.' },
      { sentVersion: 3, order: ['Title.md', 'One.md'] },
    ),
  ])
  await openProject(app.host, root)
  // Laid over the opened book, so a test can turn it into a journal or a review copy without
  // building one.
  app.host.book.set({ ...app.host.book.current(), ...record })
  const file = join(tempFolder(), 'From Eve.docx')
  // The paragraphs are the page's own account of the book's text. A test that writes another
  // chapter to the disk has to pass the same text here.
  function openReview(paragraphs: Piece[][] = [['It rained.']]) {
    app.shell.openAnswers.push([file])
    return app.api.forBook(root).openWordReview([
      { name: 'Title', paragraphs: [['Ebb Tide']] },
      { name: 'One', paragraphs },
    ])
  }
  return { ...app, file, openReview }
}

test('a Hebrew paragraph runs from right to left, with its italics, round its English words', async () => {
  const { api, shell, file } = await opened()
  shell.boxAnswers.push('Save Anyway')
  shell.saveAnswers.push(file)
  const blocks = [{ style: 'normal' as const, runs: [{ text: 'היא נסעה אל New York בחורף.', i: true as const }] }]
  await api.exportDocx({ ...EMPTY, pages: [{ name: '', blocks }] })
  // The body is taken as the last part of the archive.
  const body = String((await readZip(readFileSync(file))).at(-1)?.data)
  expect(body).toContain('<w:pPr><w:bidi/>')
  // One run becomes three. The English words lose the right-to-left mark and the italics for
  // complex scripts, and the spaces on either side stay with the Hebrew.
  expect([...body.matchAll(/<w:rPr>(.*?)<\/w:rPr><w:t .*?>(.*?)</g)].map((run) => run.slice(1))).toEqual([
    ['<w:i/><w:iCs/><w:rtl/>', 'היא נסעה אל '],
    ['<w:i/>', 'New York'],
    ['<w:i/><w:iCs/><w:rtl/>', ' בחורף.'],
  ])
})

test('the manuscript has a running head, Track Changes on, and every page on a new one', async () => {
  const { api, shell, file } = await opened()
  shell.boxAnswers.push('Save Anyway')
  shell.saveAnswers.push(file)
  // Input the types would not allow: an unknown style, a `b` that is not `true`, and two
  // characters that XML 1.0 forbids. The text must come out as plain `a & <b>`, escaped, and
  // underlined but not bold.
  const justified = { style: 'odd', align: 'justify', runs: [{ text: 'a\f & <b>\uffff', b: 'yes', u: true }] }
  const pages = [[], [justified], [], [{ style: 'h1', runs: [{ text: 'Two', i: true }] }]].map((blocks) => ({ blocks }))
  expect(await api.exportDocx({ title: 'Salt: "Sea"', author: 'Ada May Lane', pages } as never)).toBe(file)
  // The colon and the quotation marks are left out of the suggested file name.
  expect(basename(shell.saveDialogs[0]?.path ?? '')).toBe('Salt Sea.docx')

  const parts = Object.fromEntries((await readZip(readFileSync(file))).map(({ name, data }) => [name, String(data)]))
  expect(parts['word/header1.xml']).toContain('>Lane / SALT: &quot;SEA&quot; / <')
  expect(parts['word/settings.xml']).toContain('<w:trackRevisions/>')
  // Four pages give three paragraphs. The empty first page has none of its own, the empty third is
  // a bare page break, and the other two carry the break in their first paragraph.
  const [text, blank, heading, ...rest] = parts['word/document.xml']!.match(/<w:p>.*?<\/w:p>/g)!
  expect(text).toMatch(/^<w:p><w:pPr><w:spacing .*"both".*"page".*<w:rPr><w:u [^>]*><\/w:rPr>.*>a &amp; &lt;b&gt;</)
  expect([blank, rest]).toEqual(['<w:p><w:r><w:br w:type="page"/></w:r></w:p>', []])
  // Word counts sizes in half points, so 28 is 14 points.
  expect(heading).toMatch(/"Heading1".*<w:keepNext\/>.*"page".*<w:b\/><w:i\/><w:sz w:val="28"\/>/)
})

// A bare `de` is given a region. Hebrew goes into the attribute for right-to-left text while
// `w:val` stays English, and a tag that makes no sense falls back to `en-US`.
test.each([
  ['de', 'w:val="de-DE"'],
  ['en-GB', 'w:val="en-GB"'],
  ['he', 'w:val="en-US" w:eastAsia="he-IL" w:bidi="he-IL"'],
  ['en-aa-bb', 'w:val="en-US"'],
])('the spelling of a manuscript in “%s” can be checked', async (language, expected) => {
  const { api, shell, file } = await opened({ meta: { ...EMPTY_META, language } })
  shell.boxAnswers.push('Save Anyway')
  shell.saveAnswers.push(file)
  await api.exportDocx(EMPTY)
  const styles = (await readZip(readFileSync(file))).find(({ name }) => name === 'word/styles.xml')
  expect(String(styles?.data)).toContain(`<w:lang ${expected}`)
})

test('declining the warning asks for no file', async () => {
  const { api, shell } = await opened()
  shell.boxAnswers.push('Cancel')
  // The empty list shows that the warning comes before the save dialog.
  expect([await api.exportDocx(EMPTY), shell.saveDialogs]).toEqual([null, []])
})

test('a journal does not go out, and a review copy neither goes out nor takes a review', async () => {
  await expect((await opened({ journalOnly: true })).api.exportDocx(EMPTY)).rejects.toThrow(JOURNAL_PRIVATE)
  // Only the title and the author are filled in, as the refusal below names both.
  const copy = await opened({ handoff: { title: 'Salt', author: 'Ada' } as Handoff })
  await expect(copy.api.exportDocx(EMPTY)).rejects.toThrow(REVIEW_COPY_NO_OUTPUT)
  await expect(copy.openReview()).rejects.toThrow('“Salt” is Ada’s book, sent to you for review')
})

test('a Word file opens as a review with its letter', async () => {
  const { host, file, openReview } = await opened()
  writeFileSync(file, await docx(tracked('It [-rained][+poured].')))
  // The edit spans the whole paragraph, not just the changed word. The version is the
  // `sentVersion` that `opened` gave the book.
  expect(await openReview()).toMatchObject({
    editor: 'Eve (Word)',
    version: 3,
    edits: [{ page: 'One', find: 'It rained.', replace: 'It poured.', by: 'Eve (Word)' }],
  })
  const { folder, notes } = host.book.current()
  expect(readFileSync(join(folder, notes[0]!.file), 'utf8')).toContain('from the Word file “From Eve.docx”.')
})

describe('what the author has decided is not offered when the Word file is opened again', () => {
  const HARBOUR = 'The old harbour lay still, and his little brother slept.'
  const NELL = 'Nell waited on the quay for the last boat, as she had on every other night of that autumn.'
  const CUT_OLD = 'The [-old ]harbour lay still, and his little brother slept.'
  // Opened after the cut of `old` was rejected, only the second cut is new, so the text then
  // offered keeps `old`.
  const CUT_BOTH = 'The [-old ]harbour lay still, and his [-little ]brother slept.'
  // Here one of two rejected cuts has become a correction, and the paragraph is offered with both
  // changes: the expected text has `quiet` and lacks `little`.
  const QUIET = 'The [-old][+quiet] harbour lay still, and his [-little ]brother slept.'
  // Once one `Yes.` is cut, the same Word file must not be taken to ask for the other.
  const LINES = ['Ready?', 'Yes.', 'Sure?', 'Yes.']

  // After the name come the chapter at the first opening, the Word file's paragraphs, the decision
  // on each edit, and the chapter as the author then has it. The last two are the Word file at the
  // second opening, the same one if left out, and what must still be offered, nothing if left out.
  test.each<[string, string[], string[], EditOutcome[], string[], string[]?, string[]?]>([
    [
      'of two equal lines, one was cut',
      LINES,
      ['Ready?', '[-Yes.]-¶', 'Sure?', 'Yes.'],
      ['accepted'],
      ['Ready?', 'Sure?', 'Yes.'],
    ],
    ['a cut was rejected', [HARBOUR], [CUT_OLD], ['rejected'], [HARBOUR]],
    [
      'one was rejected, and he has made another since',
      [HARBOUR],
      [CUT_OLD],
      ['rejected'],
      [HARBOUR],
      [CUT_BOTH],
      ['The old harbour lay still, and his brother slept.'],
    ],
    [
      'two were rejected, and he has made one a correction',
      ['Ready?', HARBOUR],
      ['Ready?', CUT_BOTH],
      ['rejected'],
      ['Ready?', HARBOUR],
      ['Ready?', QUIET],
      ['The quiet harbour lay still, and his brother slept.'],
    ],
    [
      'one was accepted, and he has made another since',
      [HARBOUR],
      [CUT_OLD],
      ['accepted'],
      [HARBOUR.replace('old ', '')],
      [CUT_BOTH],
      ['The harbour lay still, and his brother slept.'],
    ],
    [
      'two were accepted, and he has taken one back',
      [HARBOUR, NELL],
      [CUT_OLD, NELL.replace('last', '[-last]')],
      ['accepted', 'accepted'],
      [HARBOUR.replace('old ', ''), NELL.replace('last ', '')],
      [HARBOUR, NELL.replace('last', '[-last]')],
      [HARBOUR],
    ],
    [
      'a new paragraph was told, and he has added another like it since',
      [HARBOUR],
      [CUT_OLD, '[+Ready?]', '[+Ready?]'],
      ['rejected'],
      [HARBOUR],
      [CUT_OLD, '[+Ready?]', '[+Ready?]', '[+Ready?]'],
      ['After “Ready?”, Eve added a paragraph: “Ready?”'],
    ],
  ])('%s', async (_, before, first, outcomes, own, later = first, offered = []) => {
    const { api, host, file, openReview } = await opened()
    const page = join(host.book.current().folder, 'Chapters/One.md')
    async function openFile(lines: string[], paragraphs: string[]) {
      // The disk and the review get the same lines, so the review is compared with the chapter as
      // it stands.
      writeFileSync(page, `${lines.join('\n\n')}\n`)
      writeFileSync(file, await docx(['Ebb Tide', ...paragraphs].map(tracked)))
      return (await openReview(lines.map((line) => [line])))!
    }
    const { conversationId, edits } = await openFile(before, first)
    // Outcomes are matched to edits by position, so a different number would pair them wrongly or
    // leave one undefined.
    expect(edits).toHaveLength(outcomes.length)
    const decided = Object.fromEntries(edits.map(({ id }, index) => [id, outcomes[index]!]))
    // Only records the decisions; the chapter as it reads after them comes from `own` in the next
    // step.
    await api.forBook(host.book.current().folder).reviewOutcomes(conversationId, decided)
    const again = await openFile(own, later)
    // New paragraphs are not edits with an outcome but sentences in `byHand`, which is why the
    // last case lists one outcome for three changes. Of its three equal paragraphs, two were told
    // before, so one is told now.
    expect([...again.edits.filter(isUndecided).map(({ replace }) => replace), ...again.byHand]).toEqual(offered)
  })
})

test('a file without changes, or too large, is named and leaves the book alone', async () => {
  const { host, file, openReview } = await opened()
  writeFileSync(file, await docx(paragraph('It poured.')))
  await expect(openReview()).rejects.toThrow('This Word file has no tracked changes and no comments.')
  // Lengthens the file with zeros to 101 MiB. The message is about the size and not about a broken
  // archive.
  truncateSync(file, 101 * 1024 ** 2)
  await expect(openReview()).rejects.toThrow('This file is too large to be a book’s Word document.')
  // Neither refusal may leave a letter behind in the book.
  expect(host.book.current().notes).toEqual([])
})
