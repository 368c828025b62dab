// The class names that the book's stylesheets use. The editor, the print package and the e-book all write them, and a
// name changed in one place only would fail silently, so all take them from here.

export const CLASS = {
  // Sections. Every page of the book is a `chapter`; front matter also carries `frontClass` of its kind.
  chapter: 'chapter',
  bodyPage: 'body-page',
  frontMatter: 'front-matter',
  /** The title page made for a book that has none. */
  titlePage: 'title-page',
  partPage: 'part-page',
  plainPage: 'plain-page',
  firstChapter: 'first-chapter',
  opensRight: 'opens-right',
  opensLeft: 'opens-left',
  opensNext: 'opens-next',

  // The lines of a title page
  bookTitle: 'book-title',
  bookSubtitle: 'book-subtitle',
  bookAuthor: 'book-author',
  bookPublisher: 'book-publisher',
  bookColophon: 'book-colophon',
  bookMark: 'book-mark',

  // Paragraphs and blocks
  chapterTitle: 'chapter-title',
  chapterNumber: 'chapter-number',
  chapterNumberOnly: 'chapter-number-only',
  runningTitle: 'running-title',
  dropCap: 'drop-cap',
  blank: 'blank',
  noIndent: 'no-indent',
  /** A paragraph with typed line breaks: a stanza, an address. */
  verse: 'verse',
  /** A classic page's paragraph that begins with a tab. */
  typedIndent: 'typed-indent',
  spaced: 'spaced',
  entry: 'entry',
  listItem: 'list-item',
  marker: 'marker',
  writeLine: 'write-line',
  bookNote: 'book-note',
  keep: 'keep',
  keepNext: 'keep-next',
  pageBreak: 'pagebreak',
  breakNext: 'pb-next',
  breakRecto: 'pb-recto',
  breakVerso: 'pb-verso',

  // Pictures
  picture: 'picture',
  alone: 'alone',
  fillsPage: 'fills-page',
  illus: 'illus',
  full: 'full',
  frameHairline: 'frame-hairline',
  frameMatted: 'frame-matted',
  shadow: 'shadow',
  caption: 'caption',
  /** In print, the place of a picture book's spread. */
  spreadDesign: 'spread-design',

  // Contents
  tocList: 'toc-list',
  tocPart: 'toc-part',
  tocByline: 'toc-byline',
  tocPage: 'toc-page',

  // Workbooks
  callout: 'callout',
  calloutDefinition: 'callout-definition',
  calloutNote: 'callout-note',
  calloutLead: 'callout-lead',
  label: 'label',
  labelCaps: 'label-caps',
  check: 'check',

  // On screen only
  sheet: 'paper',
  spacedSheet: 'is-spaced',
  illustration: 'book-illus',
  pageBreakLine: 'book-pagebreak',
  rawBlock: 'md-raw',
  rawInline: 'md-raw-inline',
  dropCapSpace: 'drop-cap-space',
  leftToRight: 'left-to-right',
  leftToRightAfter: 'left-to-right-after',
  typedTab: 'typed-tab',
  /** A paragraph that holds only the contents. */
  contentsLine: 'contents-line',
  /** A dash before which no line ends, such a space, and a letter before which a long address or word may end its. */
  joined: 'joined',
  joiningSpace: 'joining-space',
  mayBreak: 'may-break',
  mayDivide: 'may-divide',
} as const

export const ATTRIBUTE = {
  role: 'data-role',
  /** On screen, what `CLASS.entry` is in the book. */
  entry: 'data-entry',
  /** On screen, the number that a chapter's title shows. */
  chapterNumber: 'data-chapter-number',
  /** A `SpreadToLay`, as JSON. */
  spread: 'data-spread',
} as const

/** Custom properties. */
export const PROPERTY = {
  /** How far down a dedication, an epigraph or a part's title starts. */
  pageStart: '--page-start',
  /** The book's type size, of which sizes set by hand are multiples. */
  bookText: '--book-text',
  pageHeight: '--page-height',
  marginTop: '--margin-top',
  marginBottom: '--margin-bottom',
  copyrightSize: '--copyright-size',
  contentsSize: '--contents-size',
  /** How many tabs a paragraph begins with, if more than one. */
  tabs: '--tabs',
} as const

/** The id of the e-book's navigation list. */
export const NAV_ID = 'toc'

export const frontClass = (pageKind: string) => `front-${pageKind}`
export const sizeClass = (pictureSize: string) => `size-${pictureSize}`
export const depthClass = (listDepth: number) => `depth-${listDepth}`
export const dropCapLinesClass = (lines: number) => `drop-cap-${lines}`
/** On screen, the sheet of a page that does not read as a chapter. */
export const sheetClass = (pageKind: string) => `is-page-${pageKind}`
/** On screen, the chip of a Book Details field, and the contents field. */
export const fieldClass = (field: string) => `book-field-${field}`

/** A `class` attribute of those names that are there, each once. */
export function classes(...names: (string | false | undefined)[]): string | undefined {
  return [...new Set(names)].filter(Boolean).join(' ') || undefined
}
