// Random books that an author and her editor have both changed, in which every word can be told from every other.

import type { Node } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import fc from 'fast-check'
import { parsePageText, serializePageText } from '../../src/renderer/editor/formats/pageText'
import { schemaFor } from '../../src/renderer/editor/model/schema'
import type { BookFormat } from '../../src/shared/book/formats'
import { capitalized } from '../../src/shared/values'
import {
  CHANGE_KINDS,
  changed,
  type KeyboardChange,
  type NewWords,
  newWords,
  sentenceLength,
  wordsIn,
  writtenBlocks,
} from './keyboardChanges'

const DECISIONS = ['accepted', 'rejected', 'each'] as const

/** Each text is a whole book, in which a chapter begins with its title. */
export interface BookStory {
  format: BookFormat
  base: string
  hers: string
  /** What the editor returns, once or twice. */
  copies: string[]
  decision: (typeof DECISIONS)[number]
  /** Which changes are refused when each is decided by itself. */
  refused: number
}

/**
 * The last five reach across paragraphs or chapters and are handled in `changedInBook`; the others
 * are passed on to `changed`.
 */
const KINDS = [...CHANGE_KINDS, 'carry', 'border', 'lead', 'part', 'gather'] as const
type BookChange = Omit<KeyboardChange, 'kind'> & { kind: (typeof KINDS)[number] }

/**
 * A book is drawn as sentence lengths only, and `bookStory` puts the words in. `size: 'max'` lets
 * lists grow to their `maxLength`, where fast-check would otherwise prefer short ones.
 */
const paragraph = fc.array(sentenceLength, { minLength: 1, maxLength: 4, size: 'max' })
const chapter = fc.array(paragraph, { minLength: 1, maxLength: 6, size: 'max' })
/**
 * A kind that is named again is drawn more often. `at` and `to` are plain large numbers, since the
 * number of paragraphs is not known yet; the remainder of a division later turns them into places.
 */
const change: fc.Arbitrary<BookChange> = fc.record({
  kind: fc.constantFrom(...KINDS, 'reword', 'move', 'move', 'border', 'gather'),
  at: fc.nat(9999),
  to: fc.nat(9999),
  length: sentenceLength,
})
const changes = fc.array(change, { minLength: 1, maxLength: 10, size: 'max' })
/**
 * `hers` is empty in one of six cases, and `decision` is 'accepted' in four of six.
 */
const cases = fc.record({
  format: fc.constantFrom<BookFormat>('markdown', 'classic'),
  book: fc.array(chapter, { minLength: 2, maxLength: 5, size: 'max' }),
  // Now and then she has changed nothing.
  hers: fc.oneof({ arbitrary: changes, weight: 5 }, fc.constant<BookChange[]>([])),
  his: changes,
  later: changes,
  decision: fc.constantFrom(...DECISIONS, 'accepted', 'accepted', 'accepted'),
  refused: fc.nat(2),
})

const parse = (text: string, format: BookFormat) => parsePageText(text, format, schemaFor(format))
/**
 * Text goes through the editor's model and back, so texts differ only by their changes and not by
 * how they were first written down.
 */
const asSaved = (text: string, format: BookFormat) => serializePageText(parse(text, format), format)

/** What goes beyond one page, or takes a single sentence. */
function changedInBook(doc: Node, change: BookChange, words: NewWords, newTitle: () => string): Node {
  const { kind, at, to, length } = change
  const { schema } = doc.type
  const [titles, blocks] = [true, false].map((isTitle) =>
    writtenBlocks(doc).filter(({ node }) => (node.type.name === 'heading') === isTitle),
  ) as [ReturnType<typeof writtenBlocks>, ReturnType<typeof writtenBlocks>]
  // With 7 paragraphs, 9999 picks index 3. Without any, the index is NaN, no block is found and
  // the document is returned as it was.
  const index = at % blocks.length
  const [block, next, title] = [blocks[index], blocks[index + 1], titles[to % titles.length]]
  const other = kind === 'border' ? next : blocks[to % blocks.length]
  if (!block || !other || !title) return doc
  const tr = new Transform(doc)
  // A function, so that a title is used up only when a heading is really made.
  const heading = () => schema.node('heading', { level: 1 }, schema.text(newTitle()))
  // A new chapter begins here.
  if (kind === 'part') return tr.insert(block.pos - 1, heading()).doc
  // Paragraphs go to a new chapter, or one to the beginning of another.
  if (kind === 'gather' || kind === 'lead') {
    const isNew = kind === 'gather'
    // 'gather' takes one to three paragraphs in a row, three for a length of 5, or fewer at the
    // end of the book; 'lead' takes one.
    const taken = blocks.slice(index, index + (isNew ? 1 + (length % 3) : 1))
    const nodes = taken.map(({ node }) => node)
    // `pos` lies just inside a node, so `pos - 1` is its start, and this sum is the place right
    // after the title.
    tr.insert(isNew ? doc.content.size : title.pos + title.node.nodeSize - 1, isNew ? [heading(), ...nodes] : nodes)
    for (const { pos, node } of taken) {
      // The insertion and earlier deletions have moved the originals, so each old position is
      // mapped. At the place of insertion itself, mapping leads past the copy, so it is the
      // original that goes.
      const from = tr.mapping.map(pos - 1)
      tr.delete(from, from + node.nodeSize)
    }
    return tr.doc
  }
  // A sentence goes to another paragraph, or from the end of one to the start of the next.
  if (kind === 'carry' || kind === 'border') {
    const isNext = kind === 'border'
    const sentences = [...block.text.matchAll(/[^.]+\.\s*/g)]
    const sentence = sentences.at(isNext ? -1 : to % sentences.length)
    // A paragraph with a single sentence would be left empty, so it keeps it.
    if (!sentence || sentences.length < 2 || other === block) return doc
    // The next paragraph must follow directly; a title in between makes it part of another
    // chapter.
    if (isNext && other.pos !== block.pos + block.node.nodeSize) return doc
    const text = sentence[0].trim()
    if (isNext || length % 2 === 0) tr.insert(other.pos, schema.text(`${text} `))
    else tr.insert(other.pos + other.node.content.size, schema.text(` ${text}`))
    const from = tr.mapping.map(block.pos + sentence.index)
    // The last sentence takes the space before it along, and any other the space after it, so no
    // stray or double space is left.
    return tr.delete(sentence === sentences.at(-1) ? from - 1 : from, from + sentence[0].length).doc
  }
  // The returns above have narrowed `kind` but not `change.kind`, so it is set again to fit the
  // type that `changed` takes.
  return changed(doc, { ...change, kind }, words, blocks)
}

/** The same for the same seed. */
export function bookStory(seed: number, returns: number): BookStory {
  // `unbiased` keeps fast-check from favouring small and extreme values, which it otherwise does.
  const [found] = fc.sample(cases, { seed, numRuns: 1, unbiased: true })
  if (!found) throw new Error('No book.')
  const { format, book, hers, his, later, decision, refused } = found
  const ownWords = newWords('b')
  // There are five letters because `cases` draws at most five chapters.
  const chapters = book.flatMap((paragraphs, index) => [
    `# ${'ABCDE'[index]}`,
    ...paragraphs.map((sentences) => sentences.map((length) => `${ownWords(length)}.`).join(' ')),
  ])
  const base = asSaved(chapters.join(format === 'classic' ? '\n' : '\n\n'), format)

  // Words and the title count live as long as the writer, so a second round of changes goes on
  // from 'New 2' to 'New 3' and does not repeat a title.
  function writer(side: string, title: string) {
    const words = newWords(side)
    let count = 0
    return (text: string, changes: BookChange[]) => {
      const edit = (doc: Node, change: BookChange) => changedInBook(doc, change, words, () => `${title} ${++count}`)
      return serializePageText(changes.reduce(edit, parse(text, format)), format)
    }
  }
  const edited = writer('e', 'New')
  const first = edited(base, his)
  // The second copy is made from the first, while her text starts from the base without his
  // changes.
  const copies = returns > 1 ? [first, edited(first, later)] : [first]
  return { format, base, hers: writer('h', 'Own')(base, hers), copies, decision, refused }
}

/** The pages' texts by file, in the book's order. */
export function pagesOf(text: string, format: BookFormat): Record<string, string> {
  // The split is before each title and takes no characters, so a page keeps its own title, which
  // names its file: `# A` becomes `Chapters/A.md`.
  const pages = text.split(/^(?=# )/m)
  return Object.fromEntries(pages.map((page) => [`Chapters/${/^# (.*)/.exec(page)?.[1]}.md`, asSaved(page, format)]))
}

const textsOf = ({ base, hers, copies }: BookStory) => [base, hers, ...copies]

/**
 * The same change goes to every text, so that they remain versions of one book.
 */
function inAll(story: BookStory, change: (text: string) => string): BookStory {
  const saved = (text: string) => asSaved(change(text), story.format)
  return { ...story, base: saved(story.base), hers: saved(story.hers), copies: story.copies.map(saved) }
}

function without(story: BookStory, words: string[]): BookStory {
  const gone = new Set(words)
  const leftOf = (sentence: string) => {
    const left = wordsIn(sentence).filter((word) => !gone.has(word))
    // A sentence with no words left gives an empty list and disappears. The capital is set again
    // because its first word may be gone.
    return left.length > 0 ? capitalized(left.join(' ')) + (sentence.endsWith('.') ? '.' : '') : []
  }
  // A line that loses all its words goes too, while one that had none to begin with stays as it
  // is.
  return inAll(story, (text) =>
    text
      .split('\n')
      .flatMap((line) =>
        wordsIn(line).length > 0
          ? line
              .split(/(?<=\.)\s+/)
              .flatMap(leftOf)
              .join(' ') || []
          : line,
      )
      .join('\n'),
  )
}

/** The sentences of all texts, each word once. */
function sentencesOf(story: BookStory): string[][] {
  // Shared by all texts: after the base, a later text adds only the words that are new in it, so
  // one removal takes a sentence out everywhere.
  const known = new Set<string>()
  return textsOf(story).flatMap((text) =>
    text.split(/[.\n]/).flatMap((sentence) => {
      const words = wordsIn(sentence).filter((word) => !known.has(word))
      for (const word of words) known.add(word)
      return words.length > 0 ? [words] : []
    }),
  )
}

/** Takes sentences, words and empty chapters out of the story for as long as it fails. */
export async function smallerStory(
  story: BookStory,
  fails: (story: BookStory) => Promise<boolean>,
  longestMs = 60_000,
): Promise<BookStory> {
  const until = Date.now() + longestMs
  let best = story
  async function isSmaller(next: BookStory): Promise<boolean> {
    // The time is checked only between tries, so one under way is finished. When `fails` itself
    // throws, the smaller story is not taken.
    if (Date.now() > until || !(await fails(next).catch(() => false))) return false
    best = next
    return true
  }
  // Groups are halved each round: 7 sentences are tried in groups of 4, then 2, then 1.
  for (let size = sentencesOf(best).length; size > 1; ) {
    size = Math.ceil(size / 2)
    for (let at = 0; at < sentencesOf(best).length; ) {
      const some = sentencesOf(best).slice(at, at + size)
      // After a removal `at` stays, because the following sentences have moved up to it.
      if (!(await isSmaller(without(best, some.flat())))) at += size
    }
  }
  // A sentence of fewer words might not be known again.
  for (const word of sentencesOf(best).flat())
    if (sentencesOf(best).some((words) => words.length > 4 && words.includes(word)))
      await isSmaller(without(best, [word]))
  for (const title of new Set(textsOf(best).flatMap((text) => text.match(/^# .*\n/gm) ?? []))) {
    // The title includes its line break. A chapter is empty when only white space comes before the
    // next title or the end, and it must be so in all texts before its title goes.
    const isEmpty = (text: string) => !new RegExp(`^${title}\\s*[^#\\s]`, 'm').test(text)
    if (textsOf(best).every(isEmpty)) await isSmaller(inAll(best, (text) => text.replace(title, '')))
  }
  return best
}
