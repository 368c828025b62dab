// The clean-up rules as the dialogs show them. `cleanup.ts` runs them.

import type { ProjectRecord } from '../book/project'
import { asList } from '../values'

/** In the order in which they are applied. */
export const CLEANUP_RULES = [
  {
    id: 'gutenberg',
    label: 'Project Gutenberg header and licence',
    help: 'Everything before the "*** START OF THE PROJECT GUTENBERG EBOOK" line and from the "*** END OF" line on.',
  },
  {
    id: 'credits',
    label: 'Download-site credit lines',
    help: 'A line near the start or the end of a file that credits the site the text came from ("Provided by www.example.com", "Downloaded from …", a web address alone). It is the site\'s, not the book\'s.',
  },
  {
    id: 'pageNumbers',
    label: 'Stray page numbers and running heads',
    help: 'A line that is only a number, or a book title with a number, left where a scanned page ended. It goes, and the sentence it split is joined.',
  },
  {
    id: 'brokenLines',
    label: 'Lines broken by hand',
    help: "Paragraphs whose lines end where the scanned page's lines did. They are joined, and a word split with a hyphen at the line end is mended. In a text whose paragraphs are one line each, a paragraph of several long lines is joined even where a line ends a sentence.",
  },
  {
    id: 'blankLines',
    label: 'Blank lines between paragraphs (classic format)',
    help: 'In the classic format an empty line is an empty paragraph, so a text with a blank line between its paragraphs prints a gap between every one. The single blank lines between paragraphs go, and those under a chapter title; a wider gap keeps one blank line fewer, so a break made on purpose stays.',
  },
  {
    id: 'indents',
    label: 'Typed indents',
    help: 'Paragraphs that begin with a tab or spaces. The theme indents paragraphs itself; in Markdown, four spaces at the start of a line mean code. (Not in the classic format, where the tab is the indent.)',
  },
  {
    id: 'reindent',
    label: 'Paragraph indents (classic format)',
    help: 'In the classic format a paragraph is indented by the tab it begins with, and the theme leaves a paragraph without one flush. Every paragraph that lacks the tab gets it.',
  },
  {
    id: 'sceneBreaks',
    label: 'Rows of asterisks as scene breaks',
    help: '"* * *", "~ ~ ~" and the like become the book\'s own scene break, which the theme sets.',
  },
  {
    id: 'ornaments',
    label: 'Typed ornaments under chapter titles',
    help: 'A line of rules, dashes or a diamond typed under a chapter title ("―――― ◇ ――――"). It goes; Settings > Titles > Ornament puts the book\'s own under every title.',
  },
  {
    id: 'titles',
    label: 'First lines as chapter titles',
    help: "A chapter whose first line reads like a title but is an ordinary paragraph: it becomes the title (Heading 1), so the theme styles it. Other title lines are the assistant's to find.",
  },
  { id: 'quotes', label: 'Straight quotes to curly', help: '" and \' become “ ” and ‘ ’, apostrophes included.' },
  { id: 'dashes', label: 'Two hyphens to a dash', help: '"--" between words becomes an em dash (—), closed up.' },
  {
    id: 'underscores',
    label: 'Underscores to italics',
    help: '_words_ become *words*, which the page shows in italics.',
  },
  {
    id: 'split',
    label: 'Several chapters in one file',
    help: 'A file that holds more than one chapter is split at each "Chapter …" line, or at numbered title lines that count up ("10. The Guardian of the Gate", "11. …"), into a page per chapter.',
  },
] as const

/**
 * The `as const` on the table keeps each `id` a literal, so this is a union of the entries' exact
 * types. Without it, `id` would widen to `string`, and `CleanupRuleId` below would accept any
 * text.
 */
export type CleanupRule = (typeof CLEANUP_RULES)[number]
/**
 * Derived from the table, so a new entry there adds its id here, and a renamed one makes typed
 * uses of the old id fail to compile. `ByRule` takes its keys from this union.
 */
export type CleanupRuleId = CleanupRule['id']
/** Holds only the rules that found something. */
export type ByRule<T> = Partial<Record<CleanupRuleId, T>>

export interface PrepareScan {
  /** How many were read. */
  pages: number
  /**
   * A rule without a key here found nothing, so test for `undefined` before reading its `count`.
   */
  rules: ByRule<{ count: number; pages: number; samples: { page: string; text: string }[] }>
}

export interface PrepareOutcome {
  project: ProjectRecord
  /** The files that were rewritten, and those that splitting made. */
  changed: string[]
  created: string[]
  counts: ByRule<number>
  /** By id, the new file of each suggested edit whose words splitting took to another page. */
  movedEdits?: Record<string, string>
}

/**
 * Narrows untyped input to known rule ids. The result keeps the order and the duplicates of the
 * input, not the order of the table: `['dashes', 'x', 'quotes']` gives `['dashes', 'quotes']`.
 * Unknown entries are dropped without an error, and `draftFixes` counts an empty result as no
 * clean-up asked for.
 */
export function cleanRules(raw: unknown): CleanupRuleId[] {
  // The compiler trusts the `id is CleanupRuleId` claim and does not check it, so the test has to
  // prove it. Strict equality with an id in the table does, and it also drops entries that are not
  // strings.
  return asList(raw).filter((id): id is CleanupRuleId => CLEANUP_RULES.some((rule) => rule.id === id))
}

/** In the order of the table. */
export function ruleEntries<T>(found: ByRule<T>): [CleanupRuleId, T][] {
  // Walks the table, not the keys of `found`, whose order depends on how it was filled: `{ quotes:
  // 3, gutenberg: 1 }` gives `[['gutenberg', 1], ['quotes', 3]]`. Only `undefined` is left out, so
  // a count of 0 would stay. The double brackets are needed because `flatMap` removes one level,
  // which leaves the pair whole.
  return CLEANUP_RULES.flatMap(({ id }): [CleanupRuleId, T][] => (found[id] === undefined ? [] : [[id, found[id]]]))
}
