// A Markdown page's footnotes are known by their labels, which other programs count anew when one is cut or added.

import { FOOTNOTE_MARK } from '../../../../shared/book/text/footnoteMark'

const ALL_MARKS = new RegExp(FOOTNOTE_MARK, 'g')

/** The label of each footnote, by its words. */
function labelsIn(page: string): Map<string, string> {
  const notes = page.matchAll(/^ {0,3}\[\^([^\s[\]]+)\]:[ \t]*(.+)/gm)
  return new Map([...notes].map(([, label = '', words = '']) => [words.trim(), label]))
}

/** The edited page with the labels that its footnotes had when it was sent. */
export function withLabelsAsSent(was: string, now: string): string {
  const sent = labelsIn(was)
  const renamed = new Map(
    [...labelsIn(now)].flatMap(([words, label]) => {
      const before = sent.get(words)
      return before && before !== label ? [[label, before]] : []
    }),
  )
  if (renamed.size === 0) return now
  const taken = new Set(renamed.values())
  return now.replace(ALL_MARKS, (mark) => {
    const label = mark.slice(2, -1)
    return `[^${renamed.get(label) ?? (taken.has(label) ? `${label}-new` : label)}]`
  })
}
