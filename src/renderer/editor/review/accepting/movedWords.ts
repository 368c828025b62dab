// Words that one change takes out and another brings back keep their formatting, and the pictures, fields and footnotes
// among them. A suggestion itself carries only text.

import type { Mark, Node, ResolvedPos } from '@tiptap/pm/model'
import { plainLine } from '../../../../shared/reviews/byHand'
import { isSceneBreak, linesOf } from '../../../../shared/reviews/text/lines'
import { OBJECT } from '../../../../shared/reviews/text/locate'
import { phrasesIn, phrasesOf, sharingSearch, wordsIn } from '../../../../shared/reviews/text/phrases'
import { asWords, suggestionEdits } from '../../../../shared/reviews/text/suggestionEdits'
import { groupBy } from '../../../../shared/values'
import { is } from '../../model/nodeQueries'
import { type Range, shifted } from '../ranges'
import { textWithObjects, wordBlocksOf } from '../textBlocks'
import { inheritedMarks, partByPart } from './replacedWords'

/** An object that does not go along. */
const STAYING = '\0'

export interface MovedWords {
  /** The content for words that are put in, if they come from elsewhere with more than text. New ones beside them get `marks`. */
  contentFor(words: string, marks: readonly Mark[]): Node[] | undefined
  /**
   * In the line from which words that are put in come, or in any scene break like this one. Lines of the same words are given
   * one after the other, from the last to the first: ask for the content before.
   */
  lineOf(words: string): ResolvedPos | undefined
}

/** A page, and the ranges of it that changes take out. */
export interface CutPage {
  doc: Node
  cuts: readonly Range[]
}

/** A paragraph with the ranges of it that are cut. */
interface Source {
  $pos: ResolvedPos
  paragraph: Node
  cuts: Range[]
  words: readonly string[]
  /** Those that have a cut word. */
  phrases: Set<string>
  /** The offsets of the objects that have gone elsewhere. */
  taken: Set<number>
}

/** The first page is the one on which the words come in, and `inserts` are all that do. The others are taken `asHere`. */
export function movedWords(
  [page, ...others]: readonly [CutPage, ...CutPage[]],
  inserts: readonly string[],
  asHere: (page: CutPage) => CutPage,
): MovedWords {
  const { schema } = page.doc.type
  let search: SourceSearch | undefined
  const answers = new Map<string, (string | Node)[] | undefined>()

  function sources(): SourceSearch {
    search ??= sourceSearch([page, ...others.map(asHere)].flatMap(sourcesOn), inserts)
    return search
  }

  /** They may be of several paragraphs, or come in another order. */
  function contentOf(words: string): (string | Node)[] | undefined {
    const source = sources().find(words)
    if (!source || source.paragraph.type.spec.code) return undefined
    return inNewWords(source, words).flatMap((part) =>
      typeof part === 'string' && part.length < words.length ? (contentOf(part) ?? part) : part,
    )
  }

  return {
    contentFor(words, marks) {
      if (!answers.has(words)) answers.set(words, contentOf(words))
      return answers.get(words)?.map((part) => (typeof part === 'string' ? schema.text(part, marks) : part))
    },
    lineOf(words) {
      if (isSceneBreak(words)) return sceneBreakLike(words, page.doc)
      const source = sources().find(words)
      if (sources().passOn(words)) answers.delete(words)
      return source?.$pos
    },
  }
}

interface SourceSearch {
  /** The line of the same words, or else the one that has most of their phrases. */
  find(words: string): Source | undefined
  /** Whether there is another line of the same words, which is found from now on. */
  passOn(words: string): boolean
}

function sourceSearch(sources: readonly Source[], inserts: readonly string[]): SourceSearch {
  const alike = groupBy(sources, ({ paragraph }) => plainLine(textWithObjects(paragraph)))
  const coming = groupBy(inserts.flatMap(linesOf).map(plainLine), (line) => line)
  // What comes in as it was is no other line's source.
  const left = [...alike].flatMap(([line, same]) => same.slice(0, -(coming.get(line)?.length ?? 0) || undefined))
  const sharing = sharingSearch(left, ({ phrases }) => phrases)
  return {
    find(words) {
      const phrases = phrasesOf(words)
      if (phrases.length === 0) return undefined
      const same = alike.get(plainLine(words))
      if (same) return same.at(-1)
      const having = sharing(phrases)
      const most = Math.max(...having.values())
      const now = new Set(wordsIn(words))
      const lostFrom = (source: Source) => source.words.filter((word) => !now.has(word)).length
      const best = [...having].flatMap(([source, count]) => (count === most ? source : []))
      return best.toSorted((a, b) => lostFrom(a) - lostFrom(b))[0]
    },
    passOn(words) {
      const same = alike.get(plainLine(words)) ?? []
      return same.length > 1 && !!same.pop()
    },
  }
}

/** Of a paragraph. The cut may begin before it, and end behind it. */
function phrasesCut(text: string, { from, to }: Range): string[] {
  return phrasesOf(asWords(text.slice(Math.max(0, from), to)))
}

/** Those that have a cut word: some words of a moved line may seem to stay, as new ones in its place are the same. */
function phrasesAround(text: string, { from, to }: Range): Set<string> {
  const [before, cut, after] = [text.slice(0, from), text.slice(from, to), text.slice(to)].map(wordsIn)
  return phrasesIn([...(before?.slice(-2) ?? []), ...(cut ?? []), ...(after?.slice(0, 2) ?? [])])
}

function sceneBreakLike(words: string, doc: Node): ResolvedPos | undefined {
  const line = wordBlocksOf(doc, 0, doc.content.size).find(({ text }) => text.trim() === words.trim())
  return line && doc.resolve(line.pos)
}

function sourcesOn({ doc, cuts }: CutPage): Source[] {
  const sources = new Map<number, Source>()
  for (const { from, to } of cuts.filter(({ from, to }) => from < to))
    for (const { pos, node, text } of wordBlocksOf(doc, from, to)) {
      const source = sources.get(pos) ?? {
        $pos: doc.resolve(pos),
        paragraph: node,
        words: wordsIn(text),
        cuts: [],
        phrases: new Set(),
        taken: new Set(),
      }
      sources.set(pos, source)
      const cut = { from: Math.max(0, from - pos), to: Math.min(text.length, to - pos) }
      source.cuts.push(cut)
      for (const phrase of [...phrasesAround(text, cut), ...phrasesCut(text, cut)]) source.phrases.add(phrase)
    }
  return [...sources.values()]
}

/** The editor may have corrected what he moved. */
function inNewWords({ paragraph, cuts, taken }: Source, words: string): (string | Node)[] {
  // Words or signs like these may stay behind.
  const isMoved = (from: number, to: number) => cuts.some((cut) => cut.from < to && from < cut.to)
  const text = textWithObjects(paragraph).replaceAll(OBJECT, (object, offset) =>
    isMoved(offset, offset + 1) && !taken.has(offset) ? object : STAYING,
  )
  // Without the sentences beside it, whose stops are like its own.
  const start = Math.min(...cuts.map(({ from }) => from))
  const moved = text.slice(start, Math.max(...cuts.map(({ to }) => to))).trimEnd()
  const content: (string | Node)[] = []
  let at = start
  function keepTo(end: number) {
    for (let offset = at; offset < end; offset++) if (text[offset] === OBJECT) taken.add(offset)
    content.push(...(isMoved(at, end) ? paragraph.cut(at, end).children : [text.slice(at, end)]))
  }
  const [lead = '', core = '', trail = ''] = words.split(/(\S.*\S|\S)/s)
  const edits = suggestionEdits(moved, core).flatMap(partByPart)
  for (const { from, to, gone, insert } of edits.map((edit) => shifted(edit, start))) {
    const { before, put, behind } = betweenObjects(gone, insert)
    keepTo(from + before.length)
    const marks = inheritedMarks(paragraph.resolve(from), paragraph.resolve(to))
    content.push(put && isMoved(from, to) ? paragraph.type.schema.text(put, marks) : put)
    at = to - behind.length
  }
  keepTo(start + moved.length)
  // At either end, the line was the old paragraph's.
  const isInside = (part: string | Node) => (typeof part === 'string' ? part !== '' : !is(part, 'hardBreak'))
  const inside = content.slice(content.findIndex(isInside), content.findLastIndex(isInside) + 1)
  return joinTexts([lead, ...inside, trail])
}

function joinTexts(parts: (string | Node)[]): (string | Node)[] {
  const joined: (string | Node)[] = []
  for (const part of parts) {
    const last = joined.at(-1)
    if (typeof part === 'string' && typeof last === 'string') joined.splice(-1, 1, last + part)
    else if (part !== '') joined.push(part)
  }
  return joined
}

/** Objects stay at both ends of what goes: with the word or sign that they touch, or else with the next. */
function betweenObjects(gone: string, insert: string): { before: string; put: string; behind: string } {
  const isCut = !insert.trim() && /[^\s\ufffc]/.test(gone)
  const [before = ''] = (isCut ? /^\ufffc+/ : /^\s*\ufffc[\s\ufffc]*/).exec(gone) ?? []
  const atEnd = isCut ? /(?<=\s)\ufffc\s*$/ : /(?<![\s\ufffc])\s*\ufffc[\s\ufffc]*$/
  const [behind = ''] = atEnd.exec(gone.slice(before.length)) ?? []
  // Of the white space on both sides of words that are cut beside an object, one stays.
  const isSpaced = isCut && before + behind && /^\s.*\s$/s.test(gone.slice(before.length, gone.length - behind.length))
  let put = isSpaced ? ' ' : before + behind && !insert.trim() ? '' : insert
  // Where only a line break stood between two words, one of the spaces around new ones is that.
  const isBreak = !/\s/.test(gone) && /^\s.*\s$/s.test(put)
  if (/\s$/.test(before) || (before && isBreak)) put = put.trimStart()
  if (/^\s/.test(behind)) put = put.trimEnd()
  return { before, put, behind }
}
