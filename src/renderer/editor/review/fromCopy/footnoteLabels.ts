// The editor may have used another program, which counts a page's footnotes anew when one is cut or added.

import type { BookFormat } from '../../../../shared/book/formats'
import { type Footnote, footnotesOn, marksIn, withMarks } from '../../../../shared/pageHtml/footnotes'

interface PlacedFootnote extends Footnote {
  /** The words before its mark. */
  place?: string
}

function placedFootnotes(page: string, format?: BookFormat): PlacedFootnote[] {
  const places = new Map<string, string>()
  for (const line of page.split('\n'))
    for (const mark of marksIn(line)) {
      const place = withMarks(line.slice(0, line.indexOf(mark)), () => '').slice(-40)
      if (place.trim() && !places.has(mark)) places.set(mark, place)
    }
  return footnotesOn(page, format).map((note) => ({ ...note, place: places.get(note.mark) }))
}

/** What tells that two are the same, the surest first. Several may say “Ibid.”, and the editor may have corrected any. */
const SIGNS: ((was: PlacedFootnote, now: PlacedFootnote) => boolean)[] = [
  (was, now) => was.words === now.words && was.place === now.place,
  (was, now) => was.words === now.words,
  (was, now) => was.place !== undefined && was.place === now.place,
  (was, now) => was.mark === now.mark,
]

/** The edited page with the labels that its footnotes had when it was sent. */
export function withLabelsAsSent(was: string, now: string, format?: BookFormat): string {
  if (footnotesOn(now, format).length === 0) return now
  const returned = placedFootnotes(now, format)
  const sent = new Set(placedFootnotes(was, format))
  const before = new Map<string, string>()
  for (const isSame of SIGNS)
    for (const note of returned) {
      const same = before.has(note.mark) ? undefined : [...sent].find((one) => isSame(one, note))
      if (!same) continue
      sent.delete(same)
      before.set(note.mark, same.mark)
    }
  const taken = new Set(before.values())
  return withMarks(now, (mark) => before.get(mark) ?? (taken.has(mark) ? mark.replace(']', '-new]') : mark))
}
