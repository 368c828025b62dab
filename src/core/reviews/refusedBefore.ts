// What the author has refused stays so where the editor has put its paragraphs on a new page since: they come there in her
// words, with what he has changed in them since.

import type { ProjectRecord } from '../../shared/book/project'
import { alignedStretches } from '../../shared/reviews/align'
import { PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { OBJECT } from '../../shared/reviews/locate'
import { hasMostOf } from '../../shared/reviews/phrases'
import type { ReviewPage } from '../../shared/reviews/review'
import { SENTENCE_GAP } from '../../shared/reviews/sentenceGaps'
import { suggestionEdits, withEditsMade } from '../../shared/reviews/suggestionEdits'
import type { PageTexts } from '../../shared/reviews/tellingPassages'
import { withChanges, withMissing } from './changesInWordsOf'
import type { CopyPage } from './copyPages'
import { isWhole, type Written, writtenAs, writtenParagraphs } from './wordsOfBoth'

/** Paragraphs of the editor's copy, and those that the author has in their place. Either may be none. */
interface Decided {
  his: string[]
  hers: string[]
  isRefused: boolean
}

/** What she has only refused to move is no other text. `kept` are the paragraphs that she has accepted on any page. */
function decidedOn({ decided, accepted }: CopyPage, kept: ReadonlySet<string>): Decided[] {
  const inHisOrder = withMissing(
    decided.filter((line) => kept.has(line)),
    accepted,
  )
  return alignedStretches(decided, inHisOrder, { pairLone: true }).flatMap(({ kind, gone, came }): Decided[] => {
    const [his, hers] = [decided.slice(...gone), inHisOrder.slice(...came)]
    const isRefused = kind !== 'same'
    if (his.length !== hers.length) return [{ his, hers, isRefused }]
    return his.map((line, k) => ({ his: [line], hers: hers.slice(k, k + 1), isRefused }))
  })
}

/** Those that the editor has put on a page. A paragraph that she has not let him cut goes with the ones around it. */
function onPage(all: readonly Decided[], text: string, lines: readonly string[]): Decided[] {
  const [stands, isHere] = [new Set(lines), hasMostOf(text)]
  const isOn = (one?: Decided) => one?.his.some((line) => stands.has(line) || isHere(line))
  const withWords = all.filter(({ his }) => his.length > 0)
  const here = new Set(withWords.filter(isOn))
  let last: Decided | undefined
  let at = 0
  return all.filter((one) => {
    if (one.his.length > 0) {
      last = one
      at++
      return here.has(one)
    }
    const next = withWords[at]
    return last && here.has(last) && (!next || here.has(next))
  })
}

type Reader = (text?: string) => Written[]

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
function rewritten(page: readonly Written[], now: string[], own: readonly Written[], read: Reader, between: string) {
  const standing = page.filter(({ words }) => words)
  const texts = new Map(standing.map((one) => [one, [one.written.trim()]]))
  const lines = standing.map(({ words }) => words)
  for (const { kind, gone, came } of alignedStretches(lines, now, { pairLone: true })) {
    const [old, brought] = [standing.slice(...gone), now.slice(...came)]
    const written = brought.flatMap((words, k) => {
      const known = writtenAs(own, words)?.written.trim()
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

/** The review's new pages without what the author has refused, and its copy as if the editor had taken that back before. */
export function withoutRefused(project: ProjectRecord, texts: PageTexts, copy: CopyPage[], pages: ReviewPage[] = []) {
  const kept = new Set(copy.flatMap(({ accepted }) => accepted))
  const read = (text = '') => writtenParagraphs(text, project)
  const between = project.format === 'classic' ? '\n' : PARAGRAPH_BREAK
  const now = new Map(pages.map((page) => [page, page.text]))
  const asRefused = copy.map((sent) => {
    const all = pages.length > 0 && sent.decided !== sent.accepted ? decidedOn(sent, kept) : []
    if (!all.some(({ isRefused }) => isRefused)) return sent
    const left = sent.now() ?? []
    const known = new Set(sent.decided)
    const [stays, isLeft] = [new Set(left), hasMostOf(left.filter((line) => !known.has(line)).join('\n'))]
    const gone = all.filter(({ his }) => !his.some((line) => stays.has(line)))
    const own = read(texts.get(sent.file))
    const taken = new Set<Decided>()
    for (const page of pages) {
      const paragraphs = read(now.get(page))
      const lines = paragraphs.flatMap(({ words }) => words || [])
      const here = onPage(gone, page.text, lines)
      if (!here.some(({ isRefused }) => isRefused)) continue
      const hers = here.flatMap(({ hers }) => hers)
      const inHerOrder = withMissing(
        sent.accepted.filter((line) => hers.includes(line)),
        hers,
      )
      const inHerWords = withChanges(
        inHerOrder,
        here.flatMap(({ his }) => his),
        lines,
      )
      now.set(page, rewritten(paragraphs, inHerWords, own, read, between))
      for (const one of here) if (!one.his.some((line) => line.split(SENTENCE_GAP).some(isLeft))) taken.add(one)
    }
    return { ...sent, decided: all.flatMap((one) => (taken.has(one) ? one.hers : one.his)) }
  })
  const inHerWords = pages.map((page) => {
    const text = now.get(page) ?? page.text
    return text === page.text ? page : { ...page, text, returned: page.text }
  })
  return { copy: asRefused, pages: inHerWords }
}
