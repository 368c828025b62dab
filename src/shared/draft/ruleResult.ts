// What every clean-up rule takes and returns.

import type { BookFormat } from '../book/formats'
import { clipText } from '../values'
import type { Layout } from './layout'
import { withoutComments } from './lines'

export interface RuleContext {
  format: BookFormat
  /** Of the text as it was before any rule. */
  layout: Layout
}

export interface RuleResult {
  lines: readonly string[]
  /** How many places were changed. */
  count: number
  samples: string[]
}

/** Takes masked lines. Undefined, or a count of 0, means that nothing is changed. */
export type Rule = (lines: readonly string[], context: RuleContext) => RuleResult | undefined

export const MAX_SAMPLES = 4

export function excerpt(line: string, most = 70): string {
  return clipText(withoutComments(line).trim(), most)
}

/** The result of a rule that changed one place for each of `found`. */
export function changed(lines: readonly string[], found: readonly string[], count = found.length): RuleResult {
  return { lines, count, samples: found.slice(0, MAX_SAMPLES).map((line) => excerpt(line)) }
}
