// What the two tours point at and say.
import type { ProjectRecord } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import type { DashboardWidget } from '../../shared/settings/dashboardWidgets'
import { listText } from '../../shared/values'
import type { NavArea } from '../root/navAreas'
import type { NavRow } from '../root/navigation'
import type { SettingsTabId } from '../style/state'
import type { Place } from './placing'

/**
 * One card of a tour. `area`, `page` and `settingsTab` do two things: they say what to bring
 * forward, and they mark the step as one that moves, so that it is kept while its target is not
 * yet on screen and is given longer to appear.
 */
export interface TourStep {
  id: string
  /** Selectors, which are lit together. Without any the whole window is dimmed. */
  targets: string[]
  /**
   * The side that is preferred. The card goes elsewhere when it does not fit there.
   */
  place: Place
  title: string
  body: string
  /**
   * The labels serve as React keys on the card, so they must differ within one step.
   */
  list?: { label: string; text: string }[]
  /** What is brought to the front first. */
  area?: NavArea
  /**
   * Has an effect only together with `area`.
   */
  row?: string
  /**
   * Leaves the area in front for the open book's page; with no area in front there is nothing to
   * do.
   */
  page?: 'book'
  settingsTab?: SettingsTabId
  /** An element that the card must not cover. */
  clearOf?: string
}

/**
 * An area as the navigation shows it when the tour starts. `rows` decides which parts are told of:
 * a part none of whose rows is listed here gets no step.
 */
export interface TourArea {
  id: NavArea
  label: string
  rows: NavRow[]
}

/**
 * All that the app tour's wording and order depend on. It is gathered once at the start, so the
 * step builders below read no state of the window themselves.
 */
export interface AppTourFacts {
  areas: TourArea[]
  editorView: boolean
  /** The open book, unless it is a journal. */
  book: ProjectRecord | null
  /** The Dashboard's cards that show. */
  cards: DashboardWidget[]
}

/** One row of an area, or several that are told of together with a line each. */
interface AreaPart {
  /**
   * Gives way to the row's own label when just one row of a record is there.
   */
  title: string
  body: string
  /**
   * A string is the id of a single row, which is told of with `body`. A record maps each row's id
   * to its line. The ids must match those of the navigation's rows, or the text is silently left
   * out.
   */
  rows: string | Record<string, string>
  /**
   * Steps that follow this part's own, and drop out with it when none of its rows shows.
   */
  further?: TourStep[]
}

/**
 * An empty `target` becomes an empty list, which dims the whole window, where `['']` would stand
 * for a selector. `more` is spread last, so it can add fields or replace the ones before it.
 */
const step = (id: string, target: string, place: Place, title: string, body: string, more?: Partial<TourStep>) => ({
  id,
  targets: target ? [target] : [],
  place,
  title,
  body,
  ...more,
})

/**
 * Fragments for the middle of a sentence, hence without a capital or a full stop. The words card
 * is absent because it has a sentence of its own below; a card with no phrase here is passed over.
 */
const CARD_PHRASES: Partial<Record<DashboardWidget, string>> = {
  'club-snippet': 'the month’s Lantern Circle',
  'guided-pick': 'a guided book for you',
  challenge: 'the open book’s writing challenge',
}

/**
 * Words the Today row from the cards that show. With `words-written` and `challenge` it gives the
 * sentence on the ring, then "Under it:" with the challenge, then the orders and where to choose
 * cards. Without `words-written` the second sentence begins "On this page:" instead.
 */
function dashboardCardsTourText(cards: DashboardWidget[]): string {
  const orders = 'Printed copies on their way are listed here while an order is outstanding.'
  // The sentence on orders is given here as well, as that list does not depend on which cards
  // show.
  if (cards.length === 0)
    return `This page’s cards are hidden for now: Settings > App Settings > Dashboard brings them back. ${orders}`
  const words = cards.includes('words-written')
  const others = listText(cards.flatMap((id) => CARD_PHRASES[id] ?? []))
  // A sentence that does not apply is false or empty here, and the filter takes it out before the
  // join, so no stray space or "false" gets into the text.
  return [
    words &&
      'The words you wrote in all your books, as a ring against your goal for today, the week or the month, beside the books they went into.',
    others && `${words ? 'Under it' : 'On this page'}: ${others}.`,
    orders,
    'Which cards show is yours to choose, in Settings > App Settings > Dashboard.',
  ]
    .filter(Boolean)
    .join(' ')
}

/**
 * The further steps on the shelf name their place too. Coming Back to them from a later row then
 * opens Drafts again, and they are kept at the start of the tour although the shelf may not be on
 * screen yet.
 */
const ON_DRAFTS = { area: 'bookshelf', row: 'draft' } as const

/**
 * Told in this order. Within a record the order of the keys matters as well: the first row that is
 * there is the one opened, while the others are only lit. So for Proofs, Published and Archived
 * the tour stands on `proof`, or on `completed` when there is no `proof` row.
 */
const SHELF_PARTS: AreaPart[] = [
  {
    rows: 'draft',
    title: 'Drafts',
    body: 'The books you are writing. A new book starts here, and stays where you keep it: nothing moves it. Each shelf says how many books it holds.',
    further: [
      step(
        'shelf',
        '.screen .finder',
        'below',
        'Finding a book',
        'Press a cover to open the book at the page you last wrote on. Here you find a book, sort the shelf (by title, last edited, last opened, author, series or length), and show it as covers or as a list.',
        ON_DRAFTS,
      ),
      step(
        'sidebar',
        '.sb-area-list',
        'right',
        'The sidebar',
        'The same parts again, with the one in front marked and its things under it: on a shelf, its books in the same order. Under the open book are its four pages, one press away.',
        ON_DRAFTS,
      ),
    ],
  },
  {
    rows: {
      proof: 'The books being proofed.',
      completed: 'The books you have published.',
      archived: 'Put away: finished with, or set aside, out of the way of the shelves in use.',
    },
    title: 'Proofs, Published and Archived',
    body: 'Move a book between the shelves from the ⋯ on its cover. Nothing in its folder changes.',
  },
  {
    rows: 'shared',
    title: 'Shared',
    body: 'Every book that involves someone else, in one place: your own that are with an editor or a fellow author, and those sent to you to review. It is a view, not a shelf.',
  },
  {
    rows: {
      guided:
        'Pellow Press’s book templates: guided journals, workbooks and books for learning. Start This Book makes one a new book on your Drafts shelf.',
      series:
        'Every series of yours with its books in order. Here you start, rename and merge series, and add or renumber their books.',
    },
    title: 'Guided and Series',
    body: 'Two pages that are not shelves.',
  },
]

/**
 * For the Editing area in the editor view. `sent-to-me` is also a row of the author's view, but
 * with another text, which is why the two lists are kept apart.
 */
const EDITOR_PARTS: AreaPart[] = [
  {
    rows: 'sent-to-me',
    title: 'Sent to Me',
    body: 'The books you are editing, a row each: from whom, the latest version, and whether it is New, Opened or Returned. Books that an editor gave you are here too. An invitation to review is asked at the top, before the book comes.',
  },
  {
    rows: 'sent-to-authors',
    title: 'Sent to Authors',
    body: 'The books you sent to authors, each with whether the author has opened it.',
  },
]

/**
 * For the Editing area outside the editor view. A row that the navigation does not list, such as
 * one that needs a setting or an answer from the server, simply gets no step.
 */
const AUTHOR_PARTS: AreaPart[] = [
  {
    rows: 'sent-to-editor',
    title: 'Shared by Me',
    body: 'Each book you share with an editor or a fellow author: with whom, when you last sent it, and where it stands. Open Review shows when a review is waiting.',
  },
  {
    rows: 'sent-to-me',
    title: 'Sent to Me',
    body: 'Books an editor has given you, and the books sent to you to review.',
  },
  {
    rows: 'invitations',
    title: 'Invitations',
    body: 'Invite a fellow author to read a book and suggest changes, and answer the invitations sent to you.',
  },
]

/**
 * Gives the text for the area's own card, then the parts of its row. A new `NavArea` needs a case
 * here: the caller takes the result apart at once, so an area without one would throw and the tour
 * would not start.
 */
function areaTourParts({ id, label }: TourArea, { cards, editorView }: AppTourFacts): [string, AreaPart[]] {
  switch (id) {
    // Today is a part by itself because its text is put together from the cards; the other pages
    // have a fixed line each and share one card.
    case 'dashboard':
      return [
        'How you are doing: today’s words, the week ahead, printed copies on their way, and what changed since you last looked.',
        [
          { rows: 'today', title: 'Today', body: dashboardCardsTourText(cards) },
          {
            rows: {
              week: 'Coming up: the dates the app knows, with nothing to type.',
              orders:
                'The printed copies you ordered, on their way and past. The number says how many are outstanding.',
              'my-requests': 'The editing you have asked Pellow Press for, and where each request stands.',
              notices: 'What changed since you last looked, each with a button to go to it.',
            },
            title: 'The rest of the Dashboard',
            body: 'A page each, one press away.',
          },
        ],
      ]
    case 'bookshelf':
      return [
        'Your books, on their shelves. Together they hold every book that this copy of the app knows about.',
        SHELF_PARTS,
      ]
    case 'journals':
      return [
        'Free writing, apart from every book, in as many journals as you like. A journal is never published and never sent to an editor.',
        [
          {
            rows: 'journals',
            title: 'All Journals',
            body: 'Each journal is a notebook, with its entries, its words and its last change. Press one to open it; New Journal… starts another.',
          },
        ],
      ]
    case 'club':
      return [
        'Lantern Circle is Pellow Press’s book club for the voices of women of the past: each month, one woman’s work and one question. The area says New until you have looked at a new month.',
        [
          {
            rows: 'month',
            title: 'This Month',
            body: 'The month’s card: her name and work, a few lines about her, and the question. Read it opens the work in your web browser, or Download the ebook saves it on this computer; Answer in Your Club Journal starts the month’s entry.',
          },
          {
            rows: {
              earlier: 'Every month before, with Read on each, and its question to answer any time.',
              meetings: 'The club’s meetings, when and where, as each month has one.',
            },
            title: 'Earlier Months and Meetings',
            body: 'The rest of the club.',
          },
        ],
      ]
    // The view is read when the tour starts, so both the parts and the wording stay the same until
    // it ends.
    case 'editing':
      return [
        'Books on their way between authors and editors. Each part of the row says how many wait for you, and they add up to the number on Editing. You need to be signed in and online.',
        editorView ? EDITOR_PARTS : AUTHOR_PARTS,
      ]
    // The house is named by the area's own label, in the text and in the title of the `mine` part,
    // so the card says the same as the navigation.
    case 'managed':
      return [
        `The books that ${label} manages. This area is here only for the house’s staff, and for the author of a book that the house manages.`,
        [
          {
            rows: 'library',
            title: 'House Library',
            body: 'The house books you are on, each with its author, its stage and your role. Where a row starts with an arrow, it unfolds the book’s four parts and its people. Check a part out to change it.',
          },
          { rows: 'team', title: 'Team', body: 'Everyone on the house’s team, with their roles.' },
          {
            rows: 'mine',
            title: `From ${label}`,
            body: 'Your own book that the house manages: where it stands, and each version that the house sent you, newest first.',
          },
        ],
      ]
  }
}

/**
 * Makes one step of a part, fitted to the rows that are there, and adds the part's further steps.
 * With `guided` and `series` both shown, the card is called "Guided and Series", lights both tabs
 * and lists a line for each. With only `series`, it takes that row's label as its title and that
 * row's line as its text, and has no list.
 */
function partSteps({ id: area, rows }: TourArea, part: AreaPart): TourStep[] {
  // A single row is turned into a record with one entry, so that both forms take the same way from
  // here on.
  const lines = typeof part.rows === 'string' ? { [part.rows]: part.body } : part.rows
  const shown = Object.entries(lines).flatMap(([id, text]) =>
    rows.filter((row) => row.id === id).map(({ label }) => ({ id, label, text })),
  )
  const [first] = shown
  // No row of this part is shown, so there is nothing to point at, and the further steps are left
  // out too.
  if (!first) return []
  // A part given as a string keeps its own title, even though it also shows just one row.
  const title = shown.length === 1 && typeof part.rows !== 'string' ? first.label : part.title
  // One selector for each row, so several tabs are lit as one. They rest on the `data-area` and
  // `data-row` attributes of the navigation: if those change, the step finds no target and is
  // skipped without an error.
  const targets = shown.map(({ id }) => `.nav-row[data-area="${area}"] .nav-tab[data-row="${id}"]`)
  const words = shown.length === 1 ? { body: first.text } : { body: part.body, list: shown }
  // The id is built from the first row shown, so it depends on the navigation:
  // `row-bookshelf-proof` becomes `row-bookshelf-completed` when there is no `proof` row. Only
  // that first row is opened.
  return [
    { id: `row-${area}-${first.id}`, targets, place: 'below', title, ...words, area, row: first.id },
    ...(part.further ?? []),
  ]
}

/**
 * The area's own card comes first, then its parts in order. A bookshelf with all its rows gives
 * seven steps: the area, Drafts with its two further steps, and one each for the remaining three
 * parts.
 */
function areaTourSteps(area: TourArea, facts: AppTourFacts): TourStep[] {
  const { id, label } = area
  const [body, parts] = areaTourParts(area, facts)
  // The row of parts lies under the areas, where this card wants to stand. `clearOf` makes the
  // card keep off that row, so the tabs it introduces stay in sight.
  return [
    step(`area-${id}`, `.nav-area[data-area="${id}"]`, 'below', label, body, {
      area: id,
      clearOf: `.nav-row[data-area="${id}"]`,
    }),
    ...parts.flatMap((part) => partSteps(area, part)),
  ]
}

/**
 * The steps on the open book. `yours` is the wording for the other person, put into the text on
 * private pages and notes. The map at the end gives each step `page: 'book'`, so a new one added
 * to the list need not say it. It also means that their targets are awaited after the move rather
 * than tested at the start.
 */
const bookSteps = (yours: string) =>
  [
    step(
      'book-pages',
      '.nav-row-shared',
      'below',
      'A book’s own pages',
      'With a book open, the shelves’ row holds the book too. The arrow goes back to its shelf; then come its pages: Chapters to write, Details for what Amazon asks, Cover for the cover designer, and Challenge for the writing challenge. The shelves fold to the book’s own: press it to open them again.',
    ),
    step(
      'behind',
      '.sidebar [data-section="working"]',
      'right',
      'Behind the Book',
      `Nothing here is ever printed. Private Pages are yours alone, and never sent to ${yours}: free writing, ideas, what is not ready to show. Production Notes hold the book’s working facts, such as timelines, characters and storylines, for you and ${yours}.`,
    ),
    step(
      'book',
      '.sidebar [data-section="printed"]',
      'right',
      'Book: what gets printed',
      'Everything under Book is printed and published, in this order: the front matter (the title page, copyright and contents fill themselves in), then the chapters. Drag a chapter to move it, and right-click a page for more. Its dot says where it stands: red has changes to review, yellow needs work, green is approved.',
    ),
    step(
      'toolbar',
      '.workspace > .toolbar',
      'below',
      'Formatting',
      'Headings, bold and italic, lists, quotes and the rest. Only what your book’s format can keep is offered.',
    ),
    step(
      'page',
      '.spread-desk, .page-region > .desk > .paper',
      'left',
      'The page',
      'It looks the way it will print. Everything is saved as you type, and File > History keeps earlier versions of each page.',
    ),
    step(
      'status',
      '.statusbar',
      'above',
      'Words and saving',
      'The words on this page, the book’s pages, and whether everything is saved.',
    ),
  ].map((step) => ({ ...step, page: 'book' as const }))

/**
 * Puts the app tour together: the welcome, the areas, the open book if there is one, and the fixed
 * corners of the window. The steps written out here name no place to go to, so they are tested
 * once as the tour opens: "Start a book", for instance, stays only if its element is on screen at
 * that moment.
 */
export function appTourSteps(facts: AppTourFacts): TourStep[] {
  return [
    step(
      'welcome',
      '',
      'center',
      'Welcome to Folvane',
      'Here is where everything lives: each area along the top in turn, then the parts under it. It takes a few minutes. Move with Next and Back or the arrow keys; Esc ends the tour at any point and puts you back where you were. Help > Take the Tour gives it again.',
    ),
    step(
      'start',
      '.welcome[data-book="none"]',
      'left',
      'Start a book',
      'Make a new book, or open one you have. You can bring in a Word file too: its chapters become pages.',
    ),
    step(
      'areas',
      '.nav-areas',
      'below',
      'The areas',
      'The areas along the top keep the same words in the same place. Press one to go there; the row under them holds the parts of the area in front. The tour now visits each area and the parts of its row.',
    ),
    ...facts.areas.flatMap((area) => areaTourSteps(area, facts)),
    ...(facts.book ? bookSteps(changesFrom(facts.book).yours) : []),
    step(
      'check',
      '.nav-check',
      'below',
      'Check for updates',
      'The round arrow asks the server for news now: versions, reviews, invitations, orders and a new version of the app. The app also checks by itself when you sign in, when its window comes to the front, and every five minutes.',
    ),
    step(
      'profile',
      '.sb-profile',
      'right',
      'You',
      'Your name, your view (Author or Editor), and whether you are signed in. Press it for Your Profile, What’s New and Webinars. Signing out is there too.',
    ),
    step(
      'settings',
      '.sb-settings',
      'right',
      'Settings',
      'Your book’s look (theme, fonts, titles, contents page), and the app’s own colors and text size. The Settings window has a tour of its own: Take a Tour, at its foot.',
    ),
    step(
      'help',
      '.sb-help',
      'right',
      'Help',
      'The manual, with a search box (F1). The Help menu also has What’s New, Webinars and this tour.',
    ),
  ]
}

/**
 * The Text, Titles, Page, Output and Colors steps all light this same element; what tells them
 * apart is the tab that is brought forward first.
 */
const PANEL = '.dialog .book-settings'
/**
 * Naming a tab also makes a step count as one that moves, so it is kept although its tab is not
 * open when the tour starts.
 */
const onTab = (settingsTab: SettingsTabId) => ({ settingsTab })

/**
 * Each step names its tab, even when the one before it is on the same tab, so that going Back also
 * lands on the right one: from Text back to "Choose a style" shows `theme` again. The step on
 * `page` is taken out by its tab outside the editor view, which leaves nine of the ten. A second
 * step on that tab would go with it.
 */
export const SETTINGS_TOUR_STEPS: TourStep[] = [
  step(
    'set-tabs',
    '.dialog .sections',
    'right',
    'Two kinds of settings',
    'Book Settings belong to this book: they are kept with it, printed with it, and sent to your editor with it. App Settings are this computer’s: they hold for every book, and nothing of them is printed.',
    onTab('theme'),
  ),
  step(
    'set-theme',
    `${PANEL} [aria-label="Kind of book"]`,
    'below',
    'Theme: what kind of book it is',
    'Press the cover that is closest to your book: a novel, a memoir, a workbook… It sets the usual fonts and titles of that kind, and you can change it at any time.',
    onTab('theme'),
  ),
  step(
    'set-looks',
    `${PANEL} .set-thumbs`,
    'above',
    'Choose a style',
    'Each kind of book has five numbered styles, such as Fiction #1 to #5. One press fills in Text, Titles, Output and Styles, and each is yours to change with its pencil. #1 to #4 start as ready-made looks; #5 is empty, for a style of your own.',
    onTab('theme'),
  ),
  step(
    'set-text',
    PANEL,
    'right',
    'Text',
    'The book’s font and size, its line spacing and alignment, and how paragraphs begin (indented, or with a space between), for the page here and the printed book.',
    onTab('text'),
  ),
  step(
    'set-sample',
    '.dialog .sample',
    'left',
    'The sample',
    'Every change shows here at once, on a sample page, before anything happens to your book.',
    onTab('text'),
  ),
  step(
    'set-titles',
    PANEL,
    'right',
    'Titles',
    'Where the title stands on the title page, and how chapter titles look (font, size, alignment, numbering, ornaments), for every chapter at once.',
    onTab('titles'),
  ),
  step(
    'set-page',
    PANEL,
    'right',
    'Page',
    'How the book is printed and bound, its trim size, and its margins.',
    onTab('page'),
  ),
  step(
    'set-output',
    PANEL,
    'right',
    'Output',
    'What the print PDF and the Kindle file carry: headers and page numbers, where chapters start, and what is left to the Kindle reader.',
    onTab('output'),
  ),
  step(
    'set-ok',
    '.dialog:has(.book-settings) > footer > .primary',
    'above',
    'OK or Cancel',
    'Book Settings change the book when you press OK; Cancel leaves it as it was. App Settings, which come next, apply the moment you choose them.',
    onTab('titles'),
  ),
  step(
    'set-colors',
    PANEL,
    'right',
    'Colors & Text Size',
    'The colors of the sidebar, the toolbar and the desk behind the page, light or dark, and how large everything in the window is. This is the app’s look, not the book’s: every book changes at once, and nothing is printed.',
    onTab('app'),
  ),
]
