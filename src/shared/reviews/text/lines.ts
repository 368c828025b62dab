// The paragraphs of a passage, and which of them a change takes out and brings.

import { groupBy } from '../../values'

export const PARAGRAPH_BREAK = '\n\n'

/**
 * A paragraph break with the white space around it: on a page, the number of line feeds depends on what lies between
 * the two paragraphs. The lookbehind keeps a long run of spaces from being scanned once for each of them.
 */
export const BREAK = /(?<!\s)\s*\n\s*/g

/** The paragraphs of a passage, without empty ones. */
export function linesOf(text: string): string[] {
  return text.split(BREAK).flatMap((line) => line.trim() || [])
}

export const areSame = (lines: readonly string[], others: readonly string[]) =>
  lines.length === others.length && lines.every((line, index) => line === others[index])

/** Whether a line has signs but no words. */
export function isSceneBreak(line: string): boolean {
  return /^[^\p{L}\p{N}]+$/u.test(line)
}

/** A passage, and what it becomes. */
export interface Change {
  find: string
  replace: string
}

/** One that stood twice may have gone once. */
export function linesTaken({ find, replace }: Change): string[] {
  const left = groupBy(linesOf(replace), (line) => line)
  return linesOf(find).filter((line) => !left.get(line)?.pop())
}

export function linesBrought({ find, replace }: Change): string[] {
  return linesTaken({ find: replace, replace: find })
}

/** Those that a change takes out if it brings none. */
export function linesCut(change: Change): string[] {
  return linesBrought(change).length > 0 ? [] : linesTaken(change)
}
