// The text of an editor's new page in other words: what has not changed stays as it is written there, italics and all.

import { alignedStretches } from '../../../shared/reviews/text/align'
import { OBJECT } from '../../../shared/reviews/text/locate'
import { suggestionEdits, withEditsMade } from '../../../shared/reviews/text/suggestionEdits'
import { isTable, type paragraphReader, type Written, writtenAs } from '../newPages/wordsOfBoth'

type Reader = ReturnType<typeof paragraphReader>

/** A footnote's text is elsewhere, and may be another one on the new page. */
const isWhole = (one: Written) => !one.written.includes('[^') && !isTable(one)

/** A paragraph with other words, and with the marks that tell how it is written, such as those of italics. */
function withWords({ written, words }: Written, now: string, read: Reader): string {
  const text = written.trim()
  // Where each letter ends.
  const ends = [0]
  for (const letter of words.split('')) ends.push(text.indexOf(letter, ends.at(-1)) + 1)
  const edits = suggestionEdits(words, now).map((edit) => {
    const to = ends[edit.to] ?? 0
    return { ...edit, from: edit.gone ? (ends[edit.from + 1] ?? 1) - 1 : to, to }
  })
  const marked = withEditsMade(text, edits)
  return read(marked)[0]?.words === now ? marked : now
}

/** The text of a new page that has these paragraphs `now`, each as it is written there or on the author's `own` page. */
export function rewritten(
  page: readonly Written[],
  now: string[],
  own: readonly Written[],
  read: Reader,
  between: string,
) {
  const standing = page.filter(({ words }) => words)
  const whole = own.filter(isWhole)
  const texts = new Map(standing.map((one) => [one, [one.written.trim()]]))
  const lines = standing.map(({ words }) => words)
  for (const { kind, gone, came } of alignedStretches(lines, now, { pairLone: true })) {
    const [old, brought] = [standing.slice(...gone), now.slice(...came)]
    const written = brought.flatMap((words, k) => {
      const known = writtenAs(whole, words)?.written.trim()
      if (known || words.includes(OBJECT)) return known ?? []
      return old[k] && old.length === brought.length ? withWords(old[k], words, read) : words
    })
    // A footnote or a picture is no word that could be written anew.
    if (kind === 'same' || !old.every(isWhole) || written.length < brought.length) continue
    for (const one of old) texts.set(one, [])
    const place = old[0] ?? standing[gone[0] - 1]
    if (place) texts.get(place)?.push(...written)
  }
  const isEmpty = (one?: Written) => one && texts.get(one)?.length === 0
  return page
    .map((one, index) => {
      if (isEmpty(one) || isEmpty(page[index + 1])) return ''
      const text = texts.get(one)?.join(between)
      return text === undefined ? one.written : one.written.replace(one.written.trim(), () => text)
    })
    .join('')
}
