// What an editor does in Word, as the XML that Word writes for it.

import { paragraph, run } from './docx'

export const inserted = (text: string, author = 'Eve') => `<w:ins w:author="${author}">${run(text)}</w:ins>`

export const deleted = (text: string, author = 'Eve') =>
  `<w:del w:author="${author}"><w:r><w:delText>${text}</w:delText></w:r></w:del>`

const RUNS: Record<string, (text: string) => string> = {
  '+': inserted,
  '-': deleted,
  '(': (id) => `<w:commentRangeStart w:id="${id}"/>`,
  ')': (id) => `<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`,
}

/**
 * A paragraph in shorthand: "[+new]", "[-old]", "[(1]" to "[)1]" for the range of comment 1, "\n" for a line break, and
 * at the end "+¶" or "-¶" for an inserted or deleted paragraph mark.
 */
export function tracked(text: string): string {
  const [, words = '', mark] = /^(.*?)(?:([+-])¶)?$/s.exec(text) ?? []
  const runs = words.split(/\[(.*?)\]/s).map((part, index) => (index % 2 ? RUNS[part[0]!]!(part.slice(1)) : run(part)))
  const element = mark === '+' ? 'w:ins' : 'w:del'
  const properties = mark && `<w:rPr><${element} w:author="Eve"></${element}></w:rPr>`
  return paragraph(runs.join('').replaceAll('\n', '</w:t><w:br/><w:t>'), properties)
}

/** The comments part. Their ids count from 1. */
export function comments(...list: [author: string, text: string][]): string {
  const entries = list.map(
    ([author, text], index) =>
      `<w:comment w:id="${index + 1}" w:author="${author}">${text
        .split('\n')
        .map((line) => paragraph(line))
        .join('')}</w:comment>`,
  )
  return `<w:comments>${entries.join('')}</w:comments>`
}
