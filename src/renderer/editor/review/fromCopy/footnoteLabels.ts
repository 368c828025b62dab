// A Markdown page's footnotes are known by their labels, which other programs count anew when one is cut or added.

import { FOOTNOTE_MARK } from '../../../../shared/book/text/footnoteMark'

const ALL_MARKS = new RegExp(FOOTNOTE_MARK, 'g')

const labelOf = (mark: string) => mark.slice(2, -1)

interface Footnote {
  label: string
  words: string
  /** The words before its mark. */
  place?: string
}

function footnotesIn(page: string): Footnote[] {
  const places = new Map<string, string>()
  for (const { 0: mark, index } of page.matchAll(ALL_MARKS)) {
    const line = page.slice(page.lastIndexOf('\n', index) + 1, index)
    const place = line.replace(ALL_MARKS, '').slice(-40)
    if (place.trim() && !places.has(labelOf(mark))) places.set(labelOf(mark), place)
  }
  const notes = page.matchAll(/^ {0,3}\[\^([^\s[\]]+)\]:[ \t]*(.+)/gm)
  return [...notes].map(([, label = '', words = '']) => ({ label, words: words.trim(), place: places.get(label) }))
}

/** What tells that two are the same, the surest first. Several may say “Ibid.”, and the editor may have corrected any. */
const SIGNS: ((was: Footnote, now: Footnote) => boolean)[] = [
  (was, now) => was.words === now.words && was.place === now.place,
  (was, now) => was.words === now.words,
  (was, now) => was.place !== undefined && was.place === now.place,
  (was, now) => was.label === now.label,
]

/** The edited page with the labels that its footnotes had when it was sent. */
export function withLabelsAsSent(was: string, now: string): string {
  if (!now.includes('[^')) return now
  const sent = new Set(footnotesIn(was))
  const returned = footnotesIn(now)
  const before = new Map<string, string>()
  for (const isSame of SIGNS)
    for (const note of returned) {
      const same = before.has(note.label) ? undefined : [...sent].find((one) => isSame(one, note))
      if (!same) continue
      sent.delete(same)
      before.set(note.label, same.label)
    }
  const taken = new Set(before.values())
  return now.replace(ALL_MARKS, (mark) => {
    const label = labelOf(mark)
    return `[^${before.get(label) ?? (taken.has(label) ? `${label}-new` : label)}]`
  })
}
