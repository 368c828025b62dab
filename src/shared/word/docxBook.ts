// A book as plain blocks and runs: what the window sends to be written as a Word manuscript.

import { ALIGNMENTS } from '../bookStyle/alignments'
import { asRecord, asRecords, asText, oneOf, onlyTrue } from '../values'

const STYLES = ['h1', 'h2', 'h3', 'normal', 'center', 'quote', 'list'] as const
export type DocxStyle = (typeof STYLES)[number]

/** In characters. */
export const LONGEST_RUN = 100_000

export interface DocxRun {
  text: string
  b?: true
  i?: true
  u?: true
  s?: true
  sup?: true
  sub?: true
  /** A line break, in place of any text. */
  br?: true
}

export interface DocxBlock {
  style: DocxStyle
  align?: (typeof ALIGNMENTS)[number]
  pageBreakBefore?: true
  runs: DocxRun[]
}

export interface DocxBook {
  title: string
  author: string
  pages: { name: string; blocks: DocxBlock[] }[]
}

/** One of these, even as a reference, makes the whole file unreadable. */
export function withoutNonXml(text: string): string {
  return text.replace(/[\0-\x08\v\f\x0e-\x1f\ufffe\uffff]/g, '')
}

function cleanRun({ text, b, i, u, s, sup, sub, br }: Record<string, unknown>): DocxRun {
  return {
    text: asText(text, LONGEST_RUN),
    b: onlyTrue(b),
    i: onlyTrue(i),
    u: onlyTrue(u),
    s: onlyTrue(s),
    sup: onlyTrue(sup),
    sub: onlyTrue(sub),
    br: onlyTrue(br),
  }
}

function cleanBlock({ style, align, pageBreakBefore, runs }: Record<string, unknown>): DocxBlock {
  return {
    style: oneOf(STYLES, style) ?? 'normal',
    align: oneOf(ALIGNMENTS, align),
    pageBreakBefore: onlyTrue(pageBreakBefore),
    runs: asRecords(runs, 5000).map(cleanRun),
  }
}

export function cleanDocxBook(value: unknown): DocxBook {
  const { title, author, pages } = asRecord(value)
  return {
    title: asText(title, 300) || 'Untitled',
    author: asText(author, 300),
    pages: asRecords(pages, 2000).map(({ name, blocks }) => ({
      name: asText(name, 300),
      blocks: asRecords(blocks, 50_000).map(cleanBlock),
    })),
  }
}
