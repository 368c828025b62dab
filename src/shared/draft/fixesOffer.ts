// Which fixes the New Book dialog offers for the files that go into the book, and which of them are asked for.

import { sum } from '../values'
import type { DraftFinding } from './checks'
import { CLEANUP_RULES, type CleanupRule, type CleanupRuleId } from './cleanupRules'
import { type DraftFixes, type DraftInspection, draftFixes, filesOf, shownName } from './draft'
import { bookFilesOfPlan, type ImportPlan } from './importPlan'
import { headingNumber } from './titles'

export interface FixesOffer {
  findings: Record<DraftFinding['issue'], DraftFinding[]>
  rules: (CleanupRule & { count: number; files: number })[]
  /**
   * The titles, or for a file that is not split its name, in which a chapter number is typed. Empty where the book would
   * count otherwise, as it does when each part begins again at 1.
   */
  typedNumbers: string[]
}

export interface FixChoices {
  title: boolean
  indent: boolean
  numbers: boolean
  untickedRules: readonly CleanupRuleId[]
}

export const ALL_FIXES: FixChoices = { title: true, indent: true, numbers: true, untickedRules: [] }

export function fixesOffer(draft: DraftInspection, plan: ImportPlan | null | undefined): FixesOffer {
  const inBook = new Set(plan ? bookFilesOfPlan(plan).map(({ path }) => path) : draft.files)
  const splitFiles = plan?.groups.flatMap((group) => group.files.filter((file) => file.split))
  const split = new Map(splitFiles?.map((file) => [file.path, file]))
  const files = filesOf(draft.groups).filter((file) => inBook.has(file.path))

  const findings: FixesOffer['findings'] = {
    empty: [],
    title_unmarked: [],
    no_title: [],
    many_titles: [],
    indented: [],
  }
  for (const finding of draft.findings) {
    const { file, issue } = finding
    // The pages of a split file get their titles from the split.
    if (inBook.has(file) && (!split.has(file) || issue === 'indented' || issue === 'empty'))
      findings[issue].push(finding)
  }
  const numbers = files.flatMap((file) => {
    const { path, chapters, typedNumber } = file
    if (!split.has(path)) return typedNumber ? { title: shownName(file), value: typedNumber } : []
    const titles = split.get(path)?.found?.chapters ?? chapters
    return titles.flatMap((title) => ({ title, value: headingNumber(title)?.value })).filter(({ value }) => value)
  })
  return {
    findings,
    rules: CLEANUP_RULES.flatMap((rule) => {
      const counts = files.flatMap((file) => file.cleanup[rule.id] ?? [])
      return counts.length > 0 ? { ...rule, count: sum(counts), files: counts.length } : []
    }),
    typedNumbers: numbers.every(({ value }, at) => value === at + 1) ? numbers.map(({ title }) => title) : [],
  }
}

/** Null when nothing is asked for. */
export function fixesAsked(draft: DraftInspection, offer: FixesOffer, choices: FixChoices): DraftFixes | null {
  const { title_unmarked, no_title, indented } = offer.findings
  const fixes = {
    titles: [...(choices.title ? title_unmarked : []), ...no_title].map(({ file }) => file),
    unindent: choices.indent ? indented.map(({ file }) => file) : [],
    cleanup: offer.rules.map(({ id }) => id).filter((id) => !choices.untickedRules.includes(id)),
    numbers: choices.numbers && offer.typedNumbers.length > 0,
  }
  return draftFixes(fixes, draft.groups)
}
