/*
 * Runs the import plan and the fixes offer on small drafts built in memory, so no file is read.
 * The helpers build files and groups, and each test hands them to the function it checks. Most go
 * through `defaultPlan`, and the last one passes its plan on to `fixesOffer` and that offer to
 * `fixesAsked`.
 */
import { expect, test } from 'vitest'
import { type DraftFile, type DraftGroup, type DraftInspection, frontKindOf, type ImportRole } from './draft'
import { ALL_FIXES, fixesAsked, fixesOffer } from './fixesOffer'
import { cleanImportPlan, defaultPlan, planChanged, suggestRoles } from './importPlan'

/**
 * The path comes from the name alone, and plans find files by path, so names must differ within a
 * test even across groups. `more` is spread last and can override any field.
 */
function file(name: string, more?: Partial<DraftFile>): DraftFile {
  const frontKind = frontKindOf(name)
  return { path: `/${name}`, name, words: 1, frontKind, chapters: [], frontWords: 0, cleanup: {}, ...more }
}
const group = (folder: string, role: ImportRole, ...files: DraftFile[]): DraftGroup => ({
  folder,
  name: folder,
  role,
  files,
})
/**
 * Two chapters are the fewest that let a file be split.
 */
const CHAPTERS = { chapters: ['Chapter 1', 'Coda'] }

// Keys are folders, values the roles expected. "Partridge" must not pass for a "Part" folder.
// Soups and Mains outweigh the loose files, 1800 words to 100, and become sections, but beside a
// folder named Chapters, Mains is skipped despite its 900.
test.each<Record<string, ImportRole>>([
  { '': 'book', research: 'notes', '2_Part_Two': 'section', Journal: 'journal', Old: 'skip', '_x/Chapters': 'skip' },
  { Spring: 'section', Summer: 'section', '00 Front-Matter': 'front', Legal: 'front' },
  { Partridge: 'book' },
  // Each folder here has more words than the loose files.
  { '': 'book', Soups: 'section', Mains: 'section', Templates: 'skip' },
  { '': 'book', Chapters: 'book', Mains: 'skip' },
  { '': 'book', Old_Drafts: 'skip' },
])('suggests the roles %j', (roles) => {
  const groups = Object.keys(roles).map((folder) => ({
    folder,
    files: [folder === 'Legal' ? 'Copyright.md' : 'a.md'],
    words: ['Soups', 'Mains', 'Old_Drafts'].includes(folder) ? 900 : 100,
  }))
  expect(suggestRoles(groups)).toEqual(Object.values(roles))
})

test('the first plan splits whole books but not pieces with sections, and takes each front page once', () => {
  const piece = file('essay.md', { ...CHAPTERS, frontTitle: 'Essay', subheadings: true })
  const groups = [
    group('', 'book', file('Dedication.md'), piece),
    group('1_The_Sea', 'section', file('dedication.txt'), file('all.md', CHAPTERS)),
    group('2_Word', 'section', file('Act One.md', { ...CHAPTERS, from: 'play.docx' })),
  ]
  // The essay stays whole because it is not the only book file, "Act One.md" because `from` marks
  // it as already cut from another file.
  expect(defaultPlan(groups).groups).toMatchObject([
    { part: '', files: [{ split: false }, { split: false, frontTo: 'page' }] },
    { part: 'The Sea', files: [{ role: 'skip' }, { split: true, frontTo: 'notes' }] },
    { part: 'Word', files: [{ split: false }] },
  ])
})

// Three words above the headings are no more than the title's line itself, so the file is split.
// Forty are a text of its own and keep it one page. With a title page, the seven words do not
// count.
test('the title above the only file’s headings is the book’s, unless it has a text of its own', () => {
  const titled = { ...CHAPTERS, frontTitle: 'Kitchen Stories', subheadings: true } as const
  const fronts = [{ frontWords: 3 }, { frontWords: 40 }, { frontWords: 7, hasTitlePage: true as const }]
  const planned = fronts.map((front) => defaultPlan([group('', 'book', file('a.md', { ...titled, ...front }))]))
  expect(planned.map(({ groups }) => groups[0]?.files[0])).toMatchObject([
    { split: true, frontTo: 'notes' },
    { split: false, frontTo: 'page' },
    { split: true, frontTo: 'notes' },
  ])
})

test('a plan from the window is held to the draft', () => {
  const groups = [group('A', 'book', file('a'), file('b'), file('c')), group('B', 'book', file('d'))]
  // "/a" has neither chapters nor headings, so its split is refused, while the one usable heading
  // of "/b" is enough. A path that the draft lacks is dropped, since the result is built from the
  // draft's own files.
  const files = [
    { path: '/a', split: true, role: 'book', keepFront: false },
    { path: '/b', split: true, headings: [' ', 7, 'x'.repeat(400)], frontTo: 'page' },
    { path: '/etc/passwd' },
  ]
  expect(
    cleanImportPlan({ groups: [{ folder: 'A', role: 'section', part: ' The\nSea ', files }] }, groups)?.groups,
  ).toEqual([
    {
      folder: 'A',
      role: 'section',
      part: 'The Sea',
      files: [
        { path: '/a', split: false, frontTo: 'skip' },
        { path: '/b', split: true, frontTo: 'page', headings: ['x'.repeat(300)] },
        { path: '/c', role: 'skip', split: false, frontTo: 'notes' },
      ],
    },
    expect.objectContaining({ role: 'skip' }),
  ])
  expect(cleanImportPlan({ groups: 'all' }, groups)).toBeUndefined()
})

test('a plan that splits a file can no longer be set up in place', () => {
  // "n.md" would be split too, but it lies in notes, and only groups that go into the book are
  // compared.
  const plain = [group('Chapters', 'book', file('a.md')), group('Notes', 'notes', file('n.md', CHAPTERS))]
  const whole = [group('Chapters', 'book', file('a.md', CHAPTERS))]
  expect([plain, whole].map((groups) => planChanged(defaultPlan(groups), groups))).toEqual([false, true])
})

test('fixes are offered for the files that go into the book, and a split file needs no title', () => {
  const cleanup = { quotes: 2, dashes: 1 }
  const groups = [
    group('', 'book', file('all.md', { ...CHAPTERS, cleanup }), file('one.md', { typedNumber: 2, cleanup })),
    group('Notes', 'notes', file('n.md', { cleanup })),
  ]
  const findings = ['/all.md', '/one.md', '/n.md'].map((file) => ({ file, issue: 'title_unmarked' as const }))
  const draft: DraftInspection = {
    folder: null,
    files: [],
    format: 'markdown',
    isBook: false,
    inPlace: false,
    cleanup: {},
    findings,
    groups,
  }
  const offer = fixesOffer(draft, defaultPlan(groups))
  // "Chapter 1" gives 1, "Coda" no number and "one.md" 2, so the numbers run 1, 2 as the book
  // would count. Quotes add up to 2 + 2, without those in the notes.
  expect(offer).toMatchObject({
    typedNumbers: ['Chapter 1', 'one.md'],
    rules: [{ id: 'quotes', count: 4, files: 2 }, { id: 'dashes' }],
  })
  expect(fixesAsked(draft, offer, { ...ALL_FIXES, untickedRules: ['quotes'] })).toEqual({
    titles: ['/one.md'],
    names: {},
    unindent: [],
    cleanup: ['dashes'],
    numbers: true,
  })
  // `indent` stays ticked, but no file has that finding, so nothing is left to ask for.
  expect(
    fixesAsked(draft, offer, { title: false, indent: true, numbers: false, untickedRules: ['quotes', 'dashes'] }),
  ).toBeNull()
})
