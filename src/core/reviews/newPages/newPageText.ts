// The text of a page that an editor has added, in the words of both. What they have left as it was stays as it is written, with
// its italics, footnotes and tables.

import type { ProjectRecord } from '../../../shared/book/project'
import { escapeText, type TextPlace } from '../../../shared/book/text/markdownEscapes'
import { mergedWords } from '../../../shared/reviews/merge/mergedWords'
import { alignedStretches } from '../../../shared/reviews/text/align'
import { linesOf } from '../../../shared/reviews/text/lines'
import { OBJECT } from '../../../shared/reviews/text/locate'
import { LEAST_STANDING, sharingSearch, wordsIn } from '../../../shared/reviews/text/phrases'
import { asWords, suggestionEdits, withEditsMade } from '../../../shared/reviews/text/suggestionEdits'
import { cached } from '../../../shared/values'
import { footnoteReader } from './footnotes'
import { isTable, type PageReader, paragraphReader, textWith, type Written } from './writtenPage'
import { tableWith } from './writtenTable'

/** A paragraph with other words, and with its italics and the like, unless these begin or end among what changes. */
function withWords(one: Written, now: string, read: PageReader): string | undefined {
  return withWordsIn(one, now, read) ?? withWordsIn({ ...one, written: one.written.replace(/[*_~]+/g, '') }, now, read)
}

function withWordsIn({ written, words }: Written, now: string, read: PageReader): string | undefined {
  const text = written.trim()
  // Where each letter ends. A footnote's mark or the like ends where the next letter begins.
  const ends = [0]
  for (const [index, letter] of words.split('').entries()) {
    const last = ends.at(-1) ?? 0
    const next = words[index + 1]
    if (letter !== OBJECT) ends.push(text.indexOf(letter, last) + 1)
    else ends.push(next ? text.indexOf(next, last + 1) : text.length)
  }
  const startOf = (index: number) => (words[index] === OBJECT ? ends[index] : (ends[index + 1] ?? 1) - 1) ?? 0
  const edits = suggestionEdits(words, now).map((edit) => {
    const to = ends[edit.to] ?? 0
    return { ...edit, from: edit.gone ? startOf(edit.from) : to, to }
  })
  const marked = withEditsMade(text, edits)
  return read(marked)[0]?.words === now ? marked : undefined
}

const PARAGRAPH: TextPlace = {
  startsLine: true,
  endsLine: true,
  paragraphLine: 'first',
  keepsIndent: false,
  cautious: false,
}

/** So that no sign among the words is read as markup. In the classic format, nothing can be escaped. */
const escaped = (words: string, { format }: ProjectRecord) =>
  format === 'classic'
    ? words
    : linesOf(words)
        .map((line) => escapeText(line, PARAGRAPH))
        .join('\n')

/** Finds the paragraph that says the same, or else the one that has the most words in common with it. */
function likestSearch(paragraphs: readonly Written[]) {
  const known = new Map(paragraphs.map((one) => [one.words, one]).reverse() as [string, Written][])
  const wordsOf = cached(({ words }: Written) => new Set(wordsIn(words)))
  const sharing = sharingSearch(paragraphs, wordsOf)
  return (words: string): Written | undefined => {
    const same = known.get(words)
    if (same) return same
    const own = new Set(wordsIn(words))
    const shares = [...sharing([...own])].map(([one, shared]) => ({
      one,
      share: shared / Math.max(own.size, wordsOf(one).size),
    }))
    const [likest] = shares.sort((a, b) => b.share - a.share)
    return likest && likest.share >= LEAST_STANDING ? likest.one : undefined
  }
}

/**
 * Returns the text of a page with other `lines`. `sent` and `own` are the texts of the author's pages, as the editor got them and
 * as she has them now.
 */
export function newPageWriter(project: ProjectRecord, sent: readonly string[], own: readonly string[]) {
  const read = paragraphReader(project)
  const { bodyOf, withBody } = footnoteReader(project)
  const [wasSearch, hersSearch] = [sent, own].map((texts) =>
    likestSearch(texts.flatMap((text) => read(bodyOf(text)).filter(({ words }) => words))),
  )

  return (page: string, lines: readonly string[]): string => {
    const his = read(bodyOf(page))
    const standing = his.filter(({ words }) => words)
    const hisSearch = likestSearch(standing)

    /** Undefined if no page has it so, or nearly. */
    function writtenAs(words: string, place?: Written): string | undefined {
      const versions = [wasSearch, hisSearch, hersSearch].map((search) => search?.(words))
      const [was, now, hers] = versions
      const both = now && hers && mergedWords((was ?? now).written.trim(), now.written.trim(), hers.written.trim())
      if (both && read(both)[0]?.words === words) return both
      const same = [hers, now].find((one) => one?.words === words)
      if (same) return same.written.trim()
      for (const one of [hers, now, place]) {
        const marked = one && !isTable(one) && withWords(one, words, read)
        if (marked) return marked
      }
      return undefined
    }

    function paragraphAs(line: string, place?: Written): string {
      // Written anew, it would lose its footnotes and the like.
      const kept = line.includes(OBJECT) ? place?.written.trim() : undefined
      return writtenAs(line, place) ?? kept ?? escaped(asWords(line), project)
    }

    const cells = standing.flatMap(({ words }) => linesOf(words))
    const owners = standing.flatMap((one) => linesOf(one.words).map(() => one))
    const placed = new Map<Written, string[]>(standing.map((one) => [one, []]))
    for (const { gone, came, kind } of alignedStretches(cells, [...lines], { pairLone: true })) {
      const places = owners.slice(...gone)
      const brought = lines.slice(...came)
      for (const [k, line] of brought.entries()) {
        const place = (kind !== 'unaligned' && places[k]) || places.at(-1) || owners[gone[0] - 1] || owners[gone[0]]
        if (place) placed.get(place)?.push(line)
      }
    }
    const cellWith = (cell: Written, line: string) =>
      withWords(cell, line, read) ?? escaped(asWords(line), project).replaceAll('|', '\\|')
    const now = new Map(
      [...placed].map(([one, words]): [Written, string[]] => {
        const place = words.length === 1 ? one : undefined
        const separate = (some: string[]) => some.map((line) => paragraphAs(line, place))
        const whole = linesOf(one.words).length > 1 && writtenAs(words.join('\n'))
        if (whole) return [one, [whole]]
        if (!isTable(one)) return [one, separate(words)]
        const { table, behind } = tableWith(one, words, cellWith)
        return [one, [...table, ...separate(behind)]]
      }),
    )
    return withBody(page, textWith(his, now, project)).text
  }
}
