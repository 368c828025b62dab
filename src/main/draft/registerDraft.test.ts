/*
 * Follows drafts from the open dialog to the pages on disk, through the `api` of a test host and
 * real temporary folders. `withDraft` writes the draft, `choose` queues the dialog's answer and
 * returns the inspection, and `create` makes a book from that inspection with a plan and fixes.
 * Order matters: once another draft has been chosen, an earlier inspection is refused. Later tests
 * make books with no draft at all, and check their folder and cover.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, truncateSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { docx, drawing, heading, PAGE_BREAK, paragraph, pngHeader, run } from '../../../test/support/docx'
import { pageNames } from '../../../test/support/tempBook'
import { type FileTree, tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { EMPTY_META } from '../../shared/book/details/details'
import type { NewPage } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import type { DraftInspection } from '../../shared/draft/draft'
import { ALL_FIXES, fixesAsked, fixesOffer } from '../../shared/draft/fixesOffer'
import { defaultPlan, plannedPages } from '../../shared/draft/importPlan'
import { draftPicturesMessage, namedPictures } from '../../shared/draft/pictures'

const META = { ...EMPTY_META, title: 'Tides' }
/**
 * The text 'template' marks a page that came from the starting pages, so a test can tell it from a
 * page that the draft brought.
 */
const starting = (name: string, kind: NewPage['kind'], section: NewPage['section'] = 'book'): NewPage => ({
  section,
  kind,
  name,
  text: 'template',
})
/**
 * The dedication here competes with the draft's own. Where the draft has one, the tests expect
 * that one to stay and the template to drop out.
 */
const PAGES = [
  starting('Title Page', 'title'),
  starting('Contents', 'contents'),
  starting('Dedication', 'dedication'),
  starting('Plan', 'chapter', 'journal'),
]

const read = ({ folder }: ProjectRecord, file: string) => readFileSync(join(folder, file), 'utf8')
/**
 * The offer depends on the plan, so a test that changes the plan must pass it here as well.
 * `create` does so.
 */
const allFixes = (draft: DraftInspection, plan = defaultPlan(draft.groups)) =>
  fixesAsked(draft, fixesOffer(draft, plan), ALL_FIXES)

/** The application, and a folder "Draft" with these files. */
async function withDraft(files: FileTree) {
  // The draft lies one level down in `outside`, so a test can put files next to it that must not
  // be brought in.
  const [outside, conversions] = [tempFolder(), tempFolder()]
  const folder = join(outside, 'Draft')
  mkdirSync(folder)
  writeFiles(folder, files)
  const { api, shell } = await testHost()
  // Word files are converted below the temporary folder. Pointing it at `conversions` lets a test
  // list what is left there. The change is undone when the test finishes.
  vi.stubEnv('TMPDIR', conversions)
  onTestFinished(() => void vi.unstubAllEnvs())
  const parent = await api.defaultBookLocation()

  async function choose(...names: string[]): Promise<DraftInspection> {
    // The answer must be queued before `chooseDraft` opens the dialog. Without names the answer is
    // the draft folder itself, otherwise the named files in it.
    shell.openAnswers.push(names.length > 0 ? names.map((name) => join(folder, name)) : [folder])
    return (await api.chooseDraft())!
  }
  /** As an author who just presses on. */
  const create = (draft: DraftInspection, plan = defaultPlan(draft.groups), pages: NewPage[] = []) =>
    api.createBookIn(parent, 'Tides', META, pages, draft, null, allFixes(draft, plan), plan)
  return { api, shell, folder, outside, conversions, parent, choose, create }
}

describe('a folder of files', () => {
  test('says what to do with a manuscript that another program has to save first', async () => {
    const { choose } = await withDraft({ 'novel.doc': 'Text.', 'cover.png': pngHeader(9) })
    expect((await choose()).notBroughtIn).toMatch(/^“novel.doc” cannot be brought in\. Open it/)
  })

  test('says what to do with pictures alone', async () => {
    // The JPEG is empty and still counts as one of the two pictures.
    const { choose } = await withDraft({ '1.png': pngHeader(9), '2.jpg': '' })
    expect((await choose()).notBroughtIn).toMatch(/^There is no text here, only 2 pictures\. Go back/)
  })

  test('names the chapters that another program has to save first', async () => {
    // Two of these six are named in the message. `1.odt` has a `1.md` of the same name beside it,
    // `~$2.doc` is the lock file that Word leaves next to an open document, and the PDF is passed
    // over.
    const files = ['Ebb/1.md', 'Ebb/2.doc', 'Ebb/1.odt', 'Ebb/~$2.doc', 'Ebb/map.pdf', '3.rtf']
    const { choose } = await withDraft(Object.fromEntries(files.map((file) => [file, 'Text.'])))
    expect((await choose()).notBroughtIn).toMatch(/^3\.rtf, 2\.doc cannot be brought in\. Save each as/)
    // When one file is chosen by itself, its neighbours are not mentioned.
    expect((await choose('Ebb/1.md')).notBroughtIn).toBeUndefined()
  })

  test('becomes a book of front matter, parts and chapters in reading order', async () => {
    // “Part Three” sorts before “Part Two” by letters, so the expected order shows that number
    // words are read as numbers. The scraps, the guide, the lock file, the deeply nested page and
    // the readme among the images must not become chapters, and the page under Research goes to
    // the notes.
    const { choose, create } = await withDraft({
      'Part Three/a.txt': Buffer.from('Caf\xe9\r\n\r\n"Yes."\v', 'latin1'),
      'Part Two/b.md': '# B',
      'Part Two/_scraps.md': '# Scraps',
      'Prelims/Prologue.md': '# Prologue',
      'Prelims/dedication.md': 'For Tom',
      'Research/ships.md': 'Ships.',
      'Part Two/AGENTS.md': 'Guide',
      'Part Two/~$lock.docx': '',
      'Part Two/deep/deeper/c.md': '# C',
      'images/readme.md': 'No.',
      'Part Two/book.json': JSON.stringify({ meta: { author: 'Ann' } }),
    })
    const draft = await choose()
    expect(draft).toMatchObject({
      wholeFolder: true,
      inPlace: false,
      details: { author: 'Ann' },
      cleanup: { quotes: { count: 2, files: 1 } },
    })
    // `PAGES` adds the title page and the contents. Its dedication gives way to the draft's.
    const book = await create(draft, undefined, PAGES)
    expect(book.chapters.map(({ name, kind }) => `${kind}: ${name}`)).toEqual([
      ...['title: Title Page', 'dedication: dedication', 'contents: Contents', 'chapter: Prologue'],
      ...['part: Part Two', 'chapter: b', 'part: Part Three', 'chapter: a'],
    ])
    // Counts what the draft itself brings: the dedication, the prologue, two parts and two
    // chapters. The title page and the contents come from `PAGES` and are left out, as is the
    // note.
    expect(plannedPages(defaultPlan(draft.groups), draft.groups)).toBe(6)
    // `a.txt` shows several repairs at once: Latin-1 bytes are decoded, Windows line ends and the
    // vertical tab are gone, the first line is a heading and the quotes are curly. The dedication
    // has nothing to repair and does not even gain a line end.
    expect(
      ['Chapters/a.md', 'Chapters/dedication.md', 'Production Notes/ships.md', 'Journal/Plan.md'].map((file) =>
        read(book, file),
      ),
    ).toEqual(['# Café\n\n“Yes.”\n', 'For Tom', 'Ships.', 'template'])
  })

  // The epilogue lies beside the prologue, outside the part folders, and must still come last,
  // with or without a number before its name.
  test.each(['Epilogue', '3 Epilogue'])('ends with “%s”, below the parts that are folders', async (epilogue) => {
    const { choose, create } = await withDraft({
      'Prologue.docx': await docx(paragraph('The tide was out.')),
      [`${epilogue}.docx`]: await docx(paragraph('The tide was in.')),
      'Part 1/Ebb.docx': await docx(paragraph('It went.')),
      'Part 2/Flood.docx': await docx(paragraph('It came.')),
    })
    expect(pageNames(await create(await choose()))).toEqual(['Prologue', 'Part 1', 'Ebb', 'Part 2', 'Flood', epilogue])
  })

  test('has a long “Dedication” as a chapter, and the same name in each part', async () => {
    // 250 sentences of seven words make 1,750 words, far too long for a dedication. The page is
    // expected as a chapter, though still first in its part.
    const story = 'The tide came in over the flats. '.repeat(250)
    const { choose, create } = await withDraft({
      'Part 1/Ann.txt': 'Ebb.',
      'Part 1/Dedication.txt': story,
      'Part 2/Ann.txt': 'Flood.',
    })
    const book = await create(await choose())
    // Pages are read through `file`, since the two chapters called Ann share a name and must still
    // be two files.
    const pages = book.chapters.map(({ kind, file }) => [kind, read(book, file).split('\n')[0]?.slice(0, 8)])
    expect(pages).toEqual([
      ['part', '# Part 1'],
      ['chapter', '# Dedica'],
      ['chapter', '# Ann'],
      ['part', '# Part 2'],
      ['chapter', '# Ann'],
    ])
  })

  test('is offered for import when it is opened, and set up where it is with every original in History', async () => {
    // Kept as raw bytes, because the snapshot in History is compared with them further down.
    const latin = Buffer.from('Caf\xe9\n\nText.', 'latin1')
    const { api, shell, folder } = await withDraft({
      'Chapters/Chapter Two.md': latin,
      'Chapters/Chapter Three.md': '# Three',
      'Chapters/Title Page.md': 'Tides',
      'Notes/n.md': '"Note"',
      'book.json': JSON.stringify({ meta: { isbn: '9780306406157', author: 'Ann' } }),
    })
    // Two answers are queued: one for the opening that offers the import, and one for the last
    // line, which opens the same folder as a finished book.
    shell.openAnswers.push([folder], [folder])
    const { importDraft: draft } = (await api.openFolder()) as { importDraft: DraftInspection }
    // Opening a folder that is not yet a book leaves no book open, so `refreshProject` gives null
    // until the set-up.
    expect([draft.inPlace, await api.refreshProject()]).toEqual([true, null])

    const book = await api.setUpBookInPlace(
      folder,
      META,
      [...PAGES, starting('New', 'chapter')],
      null,
      null,
      allFixes(draft),
    )
    // The starting chapter “New” is absent because the draft has chapters of its own. “Two” stands
    // before “Three”, as in reading order.
    expect(pageNames(book)).toEqual(['Title Page', 'Dedication', 'Contents', 'Chapter Two', 'Chapter Three'])
    // The title comes from `META`, while the author and the ISBN, empty there, are filled from the
    // draft's `book.json`.
    expect(book.meta).toMatchObject({ title: 'Tides', author: 'Ann', isbn: '9780306406157' })
    expect(read(book, 'Chapters/Chapter Two.md')).toBe('# Café\n\nText.')
    const history = join(folder, '.kvlettrow/snapshots')
    // Gathers the snapshots of all pages, apart from those whose names begin with “latest”. One is
    // expected, and it must hold the original bytes of Chapter Two, not the text as repaired.
    const [only, ...others] = readdirSync(history).flatMap((page) =>
      readdirSync(join(history, page)).flatMap((name) => (name.startsWith('latest') ? [] : join(history, page, name))),
    )
    expect([readFileSync(only!), others]).toEqual([latin, []])
    expect(await api.draftPicturesReport()).toBeNull()
    expect(await api.openFolder()).toMatchObject({ folder })
  })

  // The decision is made for the draft as a whole. In the first set most second lines look like
  // names, so even “Who Is There?” becomes a heading. In the second set they read as sentences, so
  // they stay text. The “Chapter 1” line goes in both.
  test('has chapters whose names stand below their numbers, where most do', async () => {
    const chapters = (names: readonly string[]) =>
      Object.fromEntries(names.map((name, at) => [`${at + 1}.txt`, `Chapter ${at + 1}\n\n${name}\n\nIt rained.\n`]))
    const firstLines = async (names: readonly string[]) => {
      const { choose, create } = await withDraft(chapters(names))
      const book = await create(await choose())
      return book.chapters.map(({ file }) => read(book, file).split('\n\n', 1)[0])
    }
    expect(await firstLines(['The Quay', 'Who Is There?', 'Ash'])).toEqual(['# The Quay', '# Who Is There?', '# Ash'])
    expect(await firstLines(['It was late.', '“Run!”'])).toEqual(['It was late.', '“Run!”'])
  })

  test('brings its pictures, but nothing from outside itself, and says so once', async () => {
    // Seven sources with different fates. The first is copied once its `%20` is read as a space,
    // and the web address is not counted as left behind. The other five make up the “5 pictures”
    // of the message.
    const shown = [
      'art/a%20b.png',
      '../../secret.png',
      'art/out.png',
      'gone.png',
      'art/notes.pdf',
      'images/huge.png',
      'https://a.b/c.png',
    ]
    const { api, choose, create, folder, outside } = await withDraft({
      'Chapters/one.md': `# One\n\n<!-- ILLUS: sea/map.png | Map -->\n\n${shown.map((src) => `![](${src})`).join('\n\n')}`,
      'Chapters/images/huge.png': '',
      'Illustrations/sea/map.png': 'map',
      'Illustrations/sea/map.edit.json': '{}',
      'art/a b.png': 'ab',
      'art/notes.pdf': 'pdf',
      '../secret.png': 'secret',
    })
    // The link lies inside the draft but leads out of it, so it must be refused although its path
    // looks harmless.
    symlinkSync(join(outside, 'secret.png'), join(folder, 'art/out.png'))
    // Lengthens the empty file to 81 × 1024², or 84,934,656 bytes, which is over the limit of 80
    // MB.
    truncateSync(join(folder, 'Chapters/images/huge.png'), 81 * 1024 ** 2)
    const draft = await choose()
    expect(draft.notBroughtIn).toMatch(
      /^5 pictures cannot be brought in: gone\.png \(not found in the draft\), images\/huge/,
    )
    const book = await create(draft)
    // The page asks for `art/a b.png` relative to Chapters, while the file lies in the draft's top
    // folder. It is found there and copied to where the page looks for it.
    expect(
      ['Illustrations/sea/map.png', 'Illustrations/sea/map.edit.json', 'Chapters/art/a b.png'].map((file) =>
        read(book, file),
      ),
    ).toEqual(['map', '{}', 'ab'])
    const report = await api.draftPicturesReport()
    // `gone.png` is not in this list, since a picture that was not found is reported as missing.
    // That is why the message below speaks of 1 picture and then of 4.
    expect(report?.left.map(({ name, why }) => `${why}: ${name}`)).toEqual([
      'large: images/huge.png',
      'place: ../../secret.png',
      'link: art/out.png',
      'kind: art/notes.pdf',
    ])
    expect(draftPicturesMessage(report)).toMatch(
      /^1 picture .*: gone\.png\. Insert it again on its page\. 4 of this draft’s pictures were not .*huge\.png \(larger than 80 MB\), /,
    )
    // The report is handed out once. A second request gives null.
    expect(await api.draftPicturesReport()).toBeNull()

    await create(await choose('Chapters/one.md'))
    // With the page chosen as a single file, the pictures around it are not brought, and the
    // reason given is 'loose'.
    expect((await api.draftPicturesReport())?.left).toContainEqual({ name: 'art/a b.png', why: 'loose' })
  })

  test('brings the pictures of note-taking programs, and those that cannot lie where their pages say', async () => {
    // Both parts name `art/map.png` and `art/seal.png`. The maps differ and must both survive
    // under names of their own, while the seals have the same bytes.
    const part = (name: string) => ({
      [`Part ${name}/${name}.md`]: `# ${name}\n\n![](art/map.png)\n\n![](art/seal.png)\n\n![[IMG 1.jpg|400]]\n`,
      [`Part ${name}/art/map.png`]: `map of ${name}`,
      [`Part ${name}/art/seal.png`]: 'seal',
    })
    const { api, choose, create } = await withDraft({
      ...part('Ebb'),
      ...part('Flood'),
      'Part Flood/Slack.md':
        '# Slack\n\n<img src="../attachments/a b.png" alt="b.png">\n\n![Quay][q]\n\n[q]: ../attachments/q.png\n',
      'attachments/IMG 1.jpg': 'photo',
      'attachments/a b.png': 'ab',
      'attachments/q.png': 'quay',
    })
    const draft = await choose()
    expect(draft.notBroughtIn).toBeUndefined()
    const book = await create(draft)
    // Follows the sources written in the finished pages to the copied files, so a picture saved
    // under one name and shown under another would fail here.
    const shown = book.chapters.flatMap(({ file }) => {
      const { images } = namedPictures(read(book, file))
      return images.map((src) => read(book, `Chapters/${src}`))
    })
    const [ebb, flood] = ['Ebb', 'Flood'].map((name) => [`map of ${name}`, 'seal', 'photo'])
    expect(shown).toEqual([...ebb!, ...flood!, 'quay', 'ab'])
    // Six files for eight places: two maps, one seal for both parts, one photo for both parts, and
    // the two pictures of “Slack”.
    expect(await api.draftPicturesReport()).toEqual({ copied: 6, missing: [], left: [] })
    // Where it lies, the page would show the program's own signs.
    expect((await choose('Part Ebb')).inPlace).toBe(false)
  })
})

describe('a whole book in one file', () => {
  // The 12 stands in the middle of a sentence, as a page number does in text taken from printed
  // pages. It must go, and the sentence must close up again.
  const NOVEL =
    'Tides\n\nby Ann Lee\n\nPrologue\n\nBefore.\n\nPART ONE\n\nCHAPTER I\n\n"One ran\n\n12\n\non."\n\nCHAPTER II: The Storm\n\nTwo.\n'

  test('is cut and numbered as the preview showed', async () => {
    const { api, choose, create } = await withDraft({ 'novel.txt': NOVEL })
    const draft = await choose('novel.txt')
    expect(draft.title).toBe('Tides')
    // The four words above the first chapter are “Tides by Ann Lee”.
    expect(draft.groups[0]!.files).toMatchObject([{ frontWords: 4, front: { title: 'Tides', author: 'Ann Lee' } }])
    // The preview is given the same fixes as `create`. Its lines must match the first page of the
    // book exactly, apart from the last line end.
    const { lines } = await api.importPreview(draft.files[0]!, allFixes(draft), true, [], 'notes')
    const book = await create(draft)
    expect(book.chapters.map(({ name, file }) => [name, read(book, file)])).toEqual([
      ['01 Prologue', `${lines.join('\n')}\n`],
      ['02 PART ONE', '# PART ONE\n'],
      ['03 CHAPTER I', '“One ran on.”\n'],
      ['04 The Storm', '# The Storm\n\nTwo.\n'],
    ])
    // The prologue, the part and two chapters. The title page becomes a note and is not counted.
    expect(plannedPages(defaultPlan(draft.groups), draft.groups)).toBe(4)
    expect(read(book, 'Production Notes/Front Matter.md')).toBe('Tides\n\nby Ann Lee\n')
    // Read from the headings themselves: “CHAPTER I” has a Roman numeral, not a number word, and a
    // label before it.
    expect(book.style).toMatchObject({ chapterNumbers: 'roman', chapterNumberLabel: true, chapterNumberWords: false })
    expect(book.chapters.filter((page) => page.unnumbered)).toMatchObject([{ name: '01 Prologue' }])
  })

  // In the second case the author names 1 and 2 as headings, so the 33 must not start a page.
  // “Top.” stands above the first heading and becomes a page named after the file, which makes
  // three pages in both cases.
  test.each([
    ['Top.\n\nPart One\n\nA.\n\nPart Two\n\nB.\n', [], ['01 all', '02 Part One', '03 Part Two']],
    ['Top.\n\n1\n\nA.\n\n2\n\nB.\n\n33\n\nC.', ['1', '2'], ['01 all', '02 1', '03 2']],
  ])('is split as the author’s own search promised: %j', async (text, headings, pages) => {
    const { api, choose, create } = await withDraft({ 'all.md': text })
    const draft = await choose()
    const plan = defaultPlan(draft.groups)
    const found = await api.importFindChapters(draft.files[0]!, headings)
    // Puts the search into the plan as the dialog would. `found` and `headings` must come from the
    // same search, or the count and the split would describe different cuts.
    Object.assign(plan.groups[0]!.files[0]!, { found, headings, split: true, frontTo: 'page' })
    expect([pageNames(await create(draft, plan)), plannedPages(plan, draft.groups)]).toEqual([pages, 3])
  })

  test('is split below a title page, however long its copyright notice is', async () => {
    // The notice repeats its sentence 30 times, about 90 words. That length must not turn the
    // front matter into a page of the book.
    const notice = `© 2026 Ann Lee\n\n${'All rights reserved. '.repeat(30)}`
    const chapters = ['Ebb', 'Flood', 'Slack'].map((title) => `## ${title}\n\nIt ran on.\n\n`)
    const { choose, create } = await withDraft({
      'all.md': `# Tides\n\nby Ann Lee\n\n${notice}\n\n${chapters.join('')}`,
    })
    expect(pageNames(await create(await choose()))).toEqual(['01 Ebb', '02 Flood', '03 Slack'])
  })

  test('is cut where the dialog showed, though the fixes take the blank lines round its headings away', async () => {
    // Four lines with blank lines between them are read as verse spaced out. The fixes replace
    // that spacing with tabs, which moves all the text after it, so cuts placed before the fixes
    // must still fall at the same headings.
    const poems = [1, 2, 3].map((number) => `Chapter ${number}: Ebb\n\n${'"A line."\n\n'.repeat(4)}`)
    const { choose, create } = await withDraft({ 'poems.txt': `:c: Poems\n\n${poems.join('')}` })
    const book = await create(await choose())
    expect(book.chapters.map(({ file }) => read(book, file))).toEqual(
      Array(3).fill(`# Ebb\n${'\t“A line.”\n'.repeat(4)}`),
    )
  })

  test('has its footnotes counted, which no book prints, and its highlights, which may be remarks', async () => {
    const { choose } = await withDraft({
      'a.md': '# Ebb\n\nIt ran.[^1] It turned.[^b] ==CHECK THIS==\n\n[^1]: At six.\n[^b]: At ten.\n',
    })
    expect((await choose('a.md')).notBroughtIn).toBe(
      'Kept in the pages, but not printed: 2 footnotes. Highlighted, and will print so: 1 paragraph.',
    )
  })

  test('is previewed as far as its fourth paragraph', async () => {
    // The long paragraph has 700 letters and is cut to 600 and an ellipsis. With three of the 40
    // short lines that makes four paragraphs below the heading.
    const { api, choose } = await withDraft({ 'a.md': `\n\n# T\n\n${'x'.repeat(700)}\n\n${'Line.\n\n'.repeat(40)}` })
    const { lines } = await api.importPreview((await choose()).files[0]!, null, false, [], 'notes')
    expect(lines.filter(Boolean)).toEqual(['# T', `${'x'.repeat(600)}…`, 'Line.', 'Line.', 'Line.'])
  })
})

describe('Word files', () => {
  const FOOTNOTE = '<w:r><w:footnoteReference w:id="1"/></w:r>'
  // The width changes the bytes of the picture but not its name, so two documents can each hold a
  // different `image1.png`.
  const withPicture = (width: number, ...body: string[]) =>
    docx([...body, paragraph(drawing('image1.png'))], { media: { 'image1.png': pngHeader(width) } })

  test('come in with names and pictures of their own, and what stays behind is said first', async () => {
    // Both references carry the same id and are still reported as 2 footnotes.
    const verse = paragraph(
      Array(3).fill(run('A line of verse that is long enough to pass for prose')).join('<w:r><w:br/></w:r>') +
        FOOTNOTE +
        FOOTNOTE,
    )
    const { api, choose, create } = await withDraft({
      'a/My_Book.docx': await withPicture(
        1,
        ...['Interlude', 'Interlude', 'Interlude 2'].map((title) => heading(title)),
        verse,
      ),
      'b/My_Book.docx': await withPicture(2, heading('Interlude')),
      'Empty.docx': await docx(paragraph('')),
    })
    const draft = await choose('a/My_Book.docx', 'b/My_Book.docx', 'Empty.docx')
    expect(draft).toMatchObject({
      folder: null,
      format: 'markdown',
      notBroughtIn: 'Not brought in: 2 footnotes, Empty.docx (no chapter was found in it).',
    })
    const book = await create(draft)
    // Names are given out in order. The second “Interlude” takes “Interlude 2”, so the heading
    // that really says “Interlude 2” becomes “Interlude 2 2”, and the one from the other document
    // gets the next free number, 3.
    expect(pageNames(book)).toEqual(['Interlude', 'Interlude 2', 'Interlude 2 2', 'Interlude 3'])
    // Both pictures were called `image1.png`. Comparing their bytes shows that neither has
    // replaced the other.
    const pictures = book.chapters.flatMap(({ file }) => /src="(.*?)"/.exec(read(book, file))?.[1] ?? [])
    expect(pictures.map((src) => readFileSync(join(book.folder, 'Chapters', src)))).toEqual([
      pngHeader(1),
      pngHeader(2),
    ])
    expect(await api.draftPicturesReport()).toEqual({ copied: 2, missing: [], left: [] })
  })

  test('keep their title page out of the book, which has its own, and are named and signed from it', async () => {
    // A manuscript's first page, with an address and a word count above the title. The bold line
    // must win over those, and over the title in the document's properties, “An earlier file”.
    const [front, chapters] = [
      ['Rosa Delgado', '2 Quay Road', '82,000 words', '', 'THE LAST FERRY', 'A Novel', 'by', 'Rosa Delgado'],
      ['Ebb', 'Flood'],
    ]
    const epigraph = [paragraph('“We all cross.”'), paragraph('— Ada Lane')]
    const body = [
      ...front.map((text) => paragraph(run(text, text === 'THE LAST FERRY' ? '<w:b/>' : ''))),
      ...epigraph,
      ...chapters.flatMap((title) => [heading(title), paragraph('It began.')]),
    ]
    const { choose, create } = await withDraft({ 'a.docx': await docx(body, { title: 'An earlier file' }) })
    const draft = await choose('a.docx')
    expect(draft.title).toBe('THE LAST FERRY')
    expect(draft.groups[0]?.files[0]?.front).toEqual({
      title: 'THE LAST FERRY',
      author: 'Rosa Delgado',
      subtitle: 'A Novel',
      epigraph: '“We all cross.”\n— Ada Lane',
    })
    const book = await create(draft)
    // The front matter makes no page in the book. It is kept as a note instead.
    expect([pageNames(book), book.notes.map(({ name }) => name)]).toEqual([chapters, ['Rosa Delgado']])
  })

  test('leave a poem the name that the title page has, too', async () => {
    const poems = ['Salt', 'Tides', 'Rain'].flatMap((title) => [heading(title), paragraph('It began.')])
    // The second poem has the same name as the book. It must keep its heading and not be taken for
    // a repeated title.
    const body = [paragraph('Tides'), paragraph('by Ann Lee'), ...poems]
    const { choose, create } = await withDraft({ 'a.docx': await docx(body) })
    expect(pageNames(await create(await choose('a.docx')))).toEqual(['Salt', 'Tides', 'Rain'])
  })

  test('may be a picture book, whose first pages name and dedicate it', async () => {
    const picture = paragraph(drawing('i.png'))
    const pages = [
      ['The Fox', 'words and pictures by', 'Ann Lee'].map((text) => paragraph(text)),
      [paragraph('For Tom, who never sleeps')],
      [picture, paragraph('The moon was in it!')],
      [picture, paragraph('Splash!')],
    ]
    // Each inner list ends in a page break, so the four lists are four pages of the document and
    // come out as four files.
    const body = pages.flatMap((page) => [...page, paragraph(PAGE_BREAK)])
    const { choose } = await withDraft({ 'a.docx': await docx(body, { media: { 'i.png': pngHeader(1) } }) })
    const { title, groups } = await choose('a.docx')
    const fronts = groups[0]?.files.map(({ front }) => front)
    expect([title, fronts]).toEqual([
      'The Fox',
      [{ title: 'The Fox', author: 'Ann Lee' }, { dedication: 'For Tom, who never sleeps' }, undefined, undefined],
    ])
  })

  test('are chapters of the book that their folder names, and front matter by their own names', async () => {
    const { choose } = await withDraft({
      'Chapter 1.docx': await docx([heading('Ebb'), paragraph('It began.')]),
      'Dedication.docx': await docx(paragraph('For Tom')),
    })
    const { title, groups } = await choose()
    // The heading “Ebb” names the first file, not “Chapter 1”. The dedication is known by its file
    // name and moves to the front. Neither gives the book a title.
    expect([title, groups[0]?.files.map(({ name }) => name)]).toEqual([undefined, ['Dedication.md', 'Ebb.md']])
  })

  test('have no names from their first words below a typed contents list', async () => {
    const { choose, create } = await withDraft({
      'a.docx': await docx([
        ...['Tides', 'Chapter 1 11', 'Chapter 2 22', 'Chapter 3 33'].map((line) => paragraph(line)),
        ...[1, 2, 3].flatMap((n) => [heading(`Chapter ${n}`), paragraph('“Is it you?”'), paragraph('It was.')]),
      ]),
    })
    expect(pageNames(await create(await choose('a.docx')))).toEqual(['Chapter 1', 'Chapter 2', 'Chapter 3'])
  })

  test('keep the numbers of their parts, while the book numbers the chapters', async () => {
    // The break and the bold title share one paragraph, and no heading style is used. Parts and
    // chapters must be told apart by their text alone.
    const page = (title: string) => paragraph(PAGE_BREAK + run(title, '<w:b/>'))
    const chapter = (title: string) => page(title) + paragraph('It began, and it went on for as long as it could.')
    const body = [
      page('I'),
      chapter('1. Ebb'),
      chapter('2. Slack'),
      page('II'),
      chapter('3. Flood'),
      chapter('4. Spring'),
    ]
    const { choose, create } = await withDraft({ 'a.docx': await docx(body) })
    const book = await create(await choose('a.docx'))
    // The numbers 1 to 4 run on across the parts and are taken off the chapters, while “I” and
    // “II” are all the name that the parts have.
    expect(book.chapters.map(({ kind, file }) => [kind, read(book, file).split('\n')[0]])).toEqual([
      ['part', '# I'],
      ['chapter', '# Ebb'],
      ['chapter', '# Slack'],
      ['part', '# II'],
      ['chapter', '# Flood'],
      ['chapter', '# Spring'],
    ])
  })

  test('have parts, chapters of any title, and every number of their tables', async () => {
    // The 12 in the table is content and must stay, while the 13 between “It ran” and “on.” is a
    // page number and must go.
    const cells = ['Boats', '12', 'Hull'].map((text) => `<w:tc>${paragraph(text)}</w:tc>`)
    const opening = paragraph('It began.')
    const { choose, create } = await withDraft({
      'a.docx': await docx([
        ...[
          heading('Part One'),
          heading('Chapter 1: Dedication'),
          opening,
          `<w:tbl><w:tr>${cells.join('')}</w:tr></w:tbl>`,
        ],
        ...[heading('Chapter 2: Scanned'), paragraph('It ran'), paragraph('13'), paragraph('on.')],
      ]),
    })
    const draft = await choose('a.docx')
    expect(draft.notBroughtIn).toBe('Brought in changed: 1 table as paragraphs.')
    const book = await create(draft)
    // “Chapter 1: Dedication” stays a chapter, although “Dedication” by itself names a page of the
    // front matter.
    expect(pageNames(book)).toEqual(['Part One', 'Chapter 1 Dedication', 'Scanned'])
    expect(book.chapters.map(({ kind, file }) => [kind, read(book, file)])).toEqual([
      ['part', '# Part One\n'],
      ['chapter', '# Dedication\n\nIt began.\n\nBoats\n\n12\n\nHull\n'],
      ['chapter', '# Scanned\n\nIt ran on.\n'],
    ])
  })

  test('can be parted where the author began a page and forgot the heading', async () => {
    const story = ['It began, and it went on.', 'Nobody knew how it would end.'].map((text) => paragraph(text))
    const { api, choose, create } = await withDraft({
      'a.docx': await docx([heading('Ebb'), ...story, paragraph(PAGE_BREAK), ...story, heading('Flood'), ...story]),
    })
    const draft = await choose('a.docx')
    // By default the page break inside “Ebb” does not split it. The search further down finds that
    // place, and the new page is named after its first sentence, without its full stop and without
    // a heading in the text.
    expect(pageNames(await create(draft))).toEqual(['Ebb', 'Flood'])
    const plan = defaultPlan(draft.groups)
    const found = await api.importFindChapters(draft.files[0]!, [])
    Object.assign(plan.groups[0]!.files[0]!, { found, split: true })
    const book = await create(draft, plan)
    expect(book.chapters.map(({ name, file }) => [name, read(book, file).split('\n')[0]])).toEqual([
      ['Ebb', '# Ebb'],
      ['It began, and it went on', 'It began, and it went on.'],
      ['Flood', '# Flood'],
    ])
  })

  test('outlive a second choice that fails, and go when another draft takes their place', async () => {
    const { api, choose, create, conversions } = await withDraft({
      'The_Book.docx': await docx(heading('Ebb')),
      'bad.docx': 'no archive',
      'empty.docx': await docx(paragraph('')),
      'old.odt': 'Text.',
      'a.md': 'Text.',
    })
    const draft = await choose('The_Book.docx')
    // A single bad file is refused without its name. Among several, as in the next line, the
    // message says which one it was.
    await expect(choose('bad.docx')).rejects.toThrow('This Word file could not be opened.')
    await expect(choose('The_Book.docx', 'bad.docx')).rejects.toThrow('“bad.docx”: This Word file could not be opened.')
    await expect(choose('old.odt')).rejects.toThrow('save it as a Word document (.docx)')
    await expect(choose('empty.docx')).rejects.toThrow('Nothing in empty.docx could be brought in as a chapter.')
    // Four choices have failed since this draft was chosen, and it can still be made into a book.
    // Its title comes from the file name, with the underscore read as a space.
    expect([draft.title, pageNames(await create(draft))]).toEqual(['The Book', ['Ebb']])

    await choose('a.md')
    // A choice that succeeds ends the earlier draft: its converted files are gone, and both
    // searching it and making a book from it are refused.
    expect(readdirSync(conversions)).toEqual([])
    await expect(api.importFindChapters(draft.files[0]!, [])).rejects.toThrow('Please choose the draft again.')
    await expect(create(draft)).rejects.toThrow('Please choose the draft again.')
  })
})

describe('a fresh book', () => {
  test('gets a free folder and its cover, in approved places only', async () => {
    const { api, shell, folder, parent } = await withDraft({ 'cover.png': pngHeader(9) })
    const cover = join(folder, 'cover.png')
    const fresh = (place: string) =>
      api.createBookIn(place, 'Tides?', META, [starting('One', 'chapter'), ...PAGES], null, cover)
    // The location is approved here, but the cover has not been picked in a dialog yet. Choosing
    // it below settles that, and then the unapproved folder is what is refused.
    await expect(fresh(parent)).rejects.toThrow('Please choose that location again.')
    shell.openAnswers.push([cover])
    await api.chooseImageFile()
    await expect(fresh(folder)).rejects.toThrow('Please choose that location again.')

    await fresh(parent)
    const book = await fresh(parent)
    // The first book took the folder “Tides”, so the second gets “Tides 2”. The question mark of
    // the asked name does not reach the folder.
    expect(book).toMatchObject({ folder: join(parent, 'Tides 2'), meta: { title: 'Tides', cover: 'Cover/cover.png' } })
    expect(pageNames(book)).toEqual(['Title Page', 'Dedication', 'Contents', 'One'])

    rmSync(cover)
    // A cover that is gone stops the book before a folder is made, as the next line checks.
    await expect(fresh(parent)).rejects.toThrow('The cover picture cover.png is no longer there.')
    expect(readdirSync(parent)).toEqual(['Tides', 'Tides 2'])
    // Something called `cover.png` now exists but is a folder, so it cannot be read as a picture.
    // This time the book is made without it, and the report says so.
    mkdirSync(cover)
    expect(await fresh(parent)).toMatchObject({ folder: join(parent, 'Tides 3') })
    expect(draftPicturesMessage(await api.draftPicturesReport())).toMatch(
      /^The book was made without its cover picture/,
    )
  })

  test('is not there before its cover is', async () => {
    const { api, shell, folder, parent } = await withDraft({})
    const cover = join(folder, 'cover.png')
    // A named pipe holds up its reader until a writer comes, which lets the test stop the work
    // exactly while the cover is being read.
    execFileSync('mkfifo', [cover])
    shell.openAnswers.push([cover])
    await api.chooseImageFile()
    // Not awaited yet. It cannot finish before the test has written the picture, so waiting here
    // would hang.
    const making = api.createBookIn(parent, 'Tides', META, PAGES, null, cover)
    // Opens once the cover is being read.
    const picture = await open(cover, 'w')
    expect(readdirSync(parent)).not.toContain('Tides')
    await picture.writeFile(pngHeader(9))
    await picture.close()
    // `read` decodes the file as UTF-8, which changes the length of binary data. The expected
    // bytes are decoded the same way so that the lengths can be compared.
    expect(read(await making, 'Cover/cover.png')).toHaveLength(pngHeader(9).toString().length)
  })

  // A loose photo does not hinder the set-up, and a folder called “cover” does, even with a small
  // first letter. A folder that has text of its own is refused when a draft is to be brought into
  // it.
  test.each([
    [{ 'photo.jpg': '' }, false, undefined],
    [{ 'cover/photo.jpg': '' }, false, 'This folder already has a “cover” folder.'],
    [{ 'a.md': 'Text.' }, true, 'This folder already has chapters, so a draft cannot be brought into it.'],
  ])('is set up in a folder with %j', async (files, useDraft, refusal) => {
    const { api, choose, folder } = await withDraft(files)
    await choose()
    const made = api.setUpBookInPlace(folder, META, PAGES, null, useDraft)
    if (refusal) return expect(made).rejects.toThrow(refusal)
    await made
    // Names that begin with a dot are left out of the comparison. The photo must still lie where
    // it was.
    expect(readdirSync(folder).filter((name) => !name.startsWith('.'))).toEqual([
      'Chapters',
      'Journal',
      'book.json',
      'photo.jpg',
    ])
  })
})
