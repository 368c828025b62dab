// Words that one change takes out and another brings back keep their formatting, and the pictures, fields and footnotes
// among them. A suggestion itself carries only text.

import type { Mark, Node, ResolvedPos, Schema } from '@tiptap/pm/model'
import { OBJECT } from '../../../shared/reviews/locate'
import { phrasesIn, phrasesOf, wordsIn } from '../../../shared/reviews/moves'
import { asWords, isSceneBreak } from '../../../shared/reviews/suggestionEdits'
import { wordDiff } from '../../../shared/reviews/wordDiff'
import { is } from '../model/nodeQueries'
import { LETTER, textWithObjects, wordBlocksOf } from './textBlocks'

interface Range {
  from: number
  to: number
}

export interface MovedWords {
  /** The content for words that are put in, if they come from elsewhere with more than text. New ones get `marks`. */
  contentFor(words: string, marks: readonly Mark[]): Node[] | undefined
  /** In the line from which words that are put in come, or in any scene break like this one. */
  lineOf(words: string): ResolvedPos | undefined
}

/** A page, and the ranges of it that changes take out. */
export interface CutPage {
  doc: Node
  cuts: readonly Range[]
}

/** A paragraph with the ranges of it that are cut. */
interface Source {
  paragraph: Node
  cuts: Range[]
  /** The offsets of the objects that have gone elsewhere. */
  taken: Set<number>
}

/** The first page is the one on which the words come in. */
export function movedWords([page, ...others]: readonly [CutPage, ...CutPage[]]): MovedWords {
  const { schema } = page.doc.type
  let sources: Map<string, Source> | undefined
  let lines: Map<string, ResolvedPos> | undefined
  const answers = new Map<string, (string | Node)[] | undefined>()
  return {
    contentFor(words, marks) {
      const phrases = answers.has(words) ? [] : phrasesOf(words)
      if (phrases.length > 0) {
        sources ??= new Map([
          ...others.flatMap((other) => formattedSources(inSchema(other, schema), footnoteMarks)),
          ...formattedSources(page),
        ])
        const [source] = phrases.flatMap((phrase) => sources?.get(phrase) ?? [])
        answers.set(words, source && inNewWords(source, words))
      }
      return answers.get(words)?.map((part) => (typeof part === 'string' ? schema.text(part, marks) : part))
    },
    lineOf(words) {
      if (isSceneBreak(words)) return sceneBreakLike(words, page.doc)
      lines ??= new Map([...others.map((other) => inSchema(other, schema)), page].flatMap(cutLines))
      return phrasesOf(words).flatMap((phrase) => lines?.get(phrase) ?? [])[0]
    },
  }
}

/** Of a paragraph. The cut may begin before it, and end behind it. */
function phrasesCut(text: string, { from, to }: Range): string[] {
  return phrasesOf(asWords(text.slice(Math.max(0, from), to)))
}

/** Those that have a cut word: some words of a moved line may seem to stay, as new ones in its place are the same. */
function phrasesAround(text: string, { from, to }: Range): Set<string> {
  const start = Math.max(0, from)
  const [before, cut, after] = [text.slice(0, start), text.slice(start, to), text.slice(to)].map(wordsIn)
  return phrasesIn([...(before?.slice(-2) ?? []), ...(cut ?? []), ...(after?.slice(0, 2) ?? [])])
}

/** By the phrases that are cut. */
function cutLines({ doc, cuts }: CutPage): [string, ResolvedPos][] {
  return cuts.flatMap(({ from, to }) =>
    wordBlocksOf(doc, from, to).flatMap(({ pos, text }) =>
      phrasesCut(text, { from: from - pos, to: to - pos }).map((phrase): [string, ResolvedPos] => [
        phrase,
        doc.resolve(pos),
      ]),
    ),
  )
}

function sceneBreakLike(words: string, doc: Node): ResolvedPos | undefined {
  const line = wordBlocksOf(doc, 0, doc.content.size).find(({ text }) => text.trim() === words.trim())
  return line && doc.resolve(line.pos)
}

/** The nodes of an editor do not mix with those of a closed page. */
function inSchema({ doc, cuts }: CutPage, schema: Schema): CutPage {
  return { doc: schema.nodeFromJSON(doc.toJSON()), cuts }
}

/** A footnote's text stays on its page. Elsewhere, its mark could stand for another one. */
function footnoteMarks(paragraph: Node): number[] {
  const offsets: number[] = []
  paragraph.forEach((node, offset) => {
    if (is(node, 'rawInline') && node.attrs.raw.startsWith('[^')) offsets.push(offset)
  })
  return offsets
}

/** By the phrases that are cut. `staying` gives the offsets of objects that stay behind. */
function formattedSources({ doc, cuts }: CutPage, staying = (_: Node): number[] => []): [string, Source][] {
  const sources = new Map<Node, Source>()
  const byPhrase: [string, Source][] = []
  for (const { from, to } of cuts)
    for (const { pos, node, text } of wordBlocksOf(doc, from, to)) {
      if (node.children.every((child) => child.isText && child.marks.length === 0)) continue
      const source = sources.get(node) ?? { paragraph: node, cuts: [], taken: new Set(staying(node)) }
      sources.set(node, source)
      const cut = { from: from - pos, to: to - pos }
      source.cuts.push(cut)
      for (const phrase of [...phrasesAround(text, cut), ...phrasesCut(text, cut)]) byPhrase.push([phrase, source])
    }
  return byPhrase
}

/** The editor may have corrected what he moved. An object goes with the word or sign that it touches. */
function inNewWords({ paragraph, cuts, taken }: Source, words: string): (string | Node)[] {
  const text = textWithObjects(paragraph)
  const letters = [...text.matchAll(LETTER)].map(({ index }) => index)
  const isCut = (offset: number) => cuts.some(({ from, to }) => from <= offset && offset < to)
  const canGo = (offset: number) => text[offset] === OBJECT && !taken.has(offset) && isCut(offset)
  // At either end, the line was the old paragraph's.
  const goesAlong = (offset: number) => canGo(offset) && !is(paragraph.nodeAt(offset) as Node, 'hardBreak')
  const content: (string | Node)[] = []
  const add = (plain = '') => plain && content.push(plain)
  function take(from: number, to: number) {
    for (const offset of objectsIn(text, from, to)) taken.add(offset)
    content.push(...paragraph.cut(from, to).children)
  }

  let passed = 0
  /** Behind a word or sign that gives way to another. */
  let behind: [number, number] = [0, 0]
  for (const { type, text: part } of wordDiff(asWords(text), words)) {
    const [lead = '', first = ''] = /^(\s*)(\S*)/.exec(part)?.slice(1) ?? []
    if (type === 'ins') {
      add(lead + first)
      take(...behind)
      add(part.slice(lead.length + first.length))
      behind = [0, 0]
      continue
    }
    const before = (letters[passed - 1] ?? -1) + 1
    const start = letters[passed] ?? text.length
    passed += part.match(LETTER)?.length ?? 0
    const end = (letters[passed - 1] ?? -1) + 1
    let next = end
    while (goesAlong(next)) next++
    behind = type === 'del' && !/\s/.test(part) ? [end, next] : [0, 0]
    if (type === 'del') continue
    const alone = objectsIn(text, before, start).find(
      (offset) => goesAlong(offset) && !/\S/.test(text[offset - 1] ?? ''),
    )
    // Before a sign, the words lack the space at which it stands.
    const isAtSign = alone && /^\S/.test(asWords(text.slice(alone - 1, start + 1)))
    const from = isAtSign ? alone - 1 : (alone ?? start)
    // Words or signs like these may stay behind.
    const isMoved = cuts.some((cut) => cut.from < next && from < cut.to)
    if (!first || !isMoved || !objectsIn(text, start, end).every(canGo)) {
      add(part)
      continue
    }
    add(lead)
    take(from, next)
    add(/\s+$/.exec(part)?.[0])
  }
  return content
}

/** Their offsets. */
function objectsIn(text: string, from: number, to: number): number[] {
  return [...text.slice(from, to).matchAll(/\ufffc/g)].map(({ index }) => from + index)
}
