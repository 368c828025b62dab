// The two steps of Prepare Manuscript, the look and the clean-up, and the words that tell of them.

import { withTrimSize } from '../../shared/book/paper/bindings'
import type { PageSetup } from '../../shared/book/paper/pageSetup'
import { type PageSizeId, sizeName } from '../../shared/book/paper/pageSizes'
import type { ProjectRecord } from '../../shared/book/project'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import { withOutputSettings } from '../../shared/bookStyle/outputSettings'
import { matchingLook, THEMES } from '../../shared/bookStyle/themes'
import {
  CLEANUP_RULES,
  type CleanupRule,
  type CleanupRuleId,
  type PrepareOutcome,
  type PrepareScan,
} from '../../shared/draft/cleanupRules'
import { countText, sum } from '../../shared/values'
import { readBookAgain } from '../pages/actions'
import { reviewsOf } from '../reviews/state'
import type { Root } from '../root/store'

/**
 * What the Look step can alter, as one flat set drawn from both the page setup and the style.
 */
export interface LookChoices {
  /** A theme's id. */
  kind: string | undefined
  size: PageSizeId
  justify: boolean
  hyphenate: boolean
}

/**
 * A theme named in the style wins; otherwise the font, its size and the style are matched against
 * the known looks. The kind stays undefined when neither gives one.
 */
export function lookChoicesOf({ pageSetup, style }: ProjectRecord): LookChoices {
  const kind = style.theme || matchingLook(pageSetup.fontFamily, pageSetup.fontSize, style)?.theme.id
  return { kind, size: pageSetup.size, justify: style.justify, hyphenate: style.hyphenate }
}

/** Empty when the choices are the book's own. */
export function lookChanges(book: ProjectRecord, { kind, size, justify, hyphenate }: LookChoices): string {
  // Each entry is false where the choice equals the book's own, and the filter drops it. A
  // justified book with only that box unticked gives "ragged right".
  const own = lookChoicesOf(book)
  const changes = [
    kind !== own.kind && `the look of ${THEMES.find(({ id }) => id === kind)?.label ?? kind}`,
    size !== own.size && sizeName(size),
    justify !== own.justify && (justify ? 'justified' : 'ragged right'),
    hyphenate !== own.hyphenate && (hyphenate ? 'hyphenated' : 'no hyphenation'),
  ]
  return changes.filter(Boolean).join(', ')
}

export function chosenLook(book: ProjectRecord, choices: LookChoices): { setup: PageSetup; style: BookStyle } {
  const { kind, size, justify, hyphenate } = choices
  // Stays undefined while the kind is unchanged, so the book keeps its present font and style
  // instead of having them reset to the theme's first look.
  const theme = kind === lookChoicesOf(book).kind ? undefined : THEMES.find(({ id }) => id === kind)
  const look = theme?.looks[0]
  const setup = look ? { ...book.pageSetup, fontFamily: look.fontFamily, fontSize: look.fontSize } : book.pageSetup
  const style = look ? { ...withOutputSettings(look.style, book.style), theme: theme.id } : book.style
  // The size, justification and hyphenation go on last, so the author's choices win over what a
  // newly chosen theme brings.
  return { setup: withTrimSize(setup, size), style: { ...style, justify, hyphenate } }
}

export type FoundRule = CleanupRule & NonNullable<PrepareScan['rules'][CleanupRuleId]>

/**
 * Keeps the order of CLEANUP_RULES and drops rules without findings. With no scan yet the list is
 * empty.
 */
export function rulesFound(scan: PrepareScan | undefined): FoundRule[] {
  return CLEANUP_RULES.flatMap((rule) => {
    const found = scan?.rules[rule.id]
    return found ? { ...rule, ...found } : []
  })
}

/**
 * Needs at least one rule, as the maximum of nothing is -Infinity. Cases add up, but one page can
 * fall under several rules, so the pages are the largest single count, a lower bound: 5 cases in 2
 * pages and 3 in 4 give 8 cases in 4 pages.
 */
export function cleanupSummary(rules: readonly FoundRule[]): string {
  const cases = sum(rules.map(({ count }) => count))
  const pages = Math.max(...rules.map(({ pages }) => pages))
  const labels = rules.map(({ label }) => label.toLowerCase()).join('; ')
  return `${countText(cases, 'case')} under ${countText(rules.length, 'rule')}, in ${countText(pages, 'page')}: ${labels}`
}

/**
 * Rules with no count or a count of zero are left out, and pages made are told apart from pages
 * rewritten.
 */
export function cleanupDone({ counts, changed, created }: PrepareOutcome): string {
  const changes = CLEANUP_RULES.flatMap(({ id, label }) => (counts[id] ? `${counts[id]} ${label.toLowerCase()}` : []))
  const made = created.length > 0 ? `, ${countText(created.length, 'page')} made` : ''
  return `Clean-up: ${changes.join(', ') || 'nothing to change'}; ${countText(changed.length, 'page')} rewritten${made}. The originals are in History.`
}

/**
 * On failure the book is read again before the same error is passed on, so the caller still learns
 * of it while the app shows the pages as they now are.
 */
export function cleanUpBook(root: Root, rules: CleanupRuleId[]): Promise<PrepareOutcome> {
  const { api } = root.bookSession
  return root.leavePage(async () => {
    // A clean-up that fails has rewritten the pages before the one at fault.
    const outcome = await api
      .prepareApply(rules)
      .catch((failure) => readBookAgain(root).then(() => Promise.reject(failure)))
    await applyPrepareResult(root, outcome)
    return outcome
  })
}

async function applyPrepareResult(
  root: Root,
  { project, changed, created, movedEdits }: PrepareOutcome,
): Promise<void> {
  // The new project is adopted before the reviews and pages that belong to it are brought up to
  // date. The pages follow one at a time, each awaited.
  root.bookSession.adoptProject(project)
  if (movedEdits) reviewsOf(root).followSplit(movedEdits)
  for (const file of changed) await root.pageSession.rewritten(file)
  // No notice when no page was touched.
  if (changed.length + created.length === 0) return
  const made = created.length > 0 ? ` and ${created.length} made` : ''
  root.showGoodNews(`${countText(changed.length, 'page')} cleaned${made}. Each original is in History.`)
}
