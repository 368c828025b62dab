// The author and her editor have both changed a page on which every word can be told from every other.

import type { Node } from '@tiptap/pm/model'
import { canSplit, Transform } from '@tiptap/pm/transform'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import type { BookFormat } from '../../../shared/book/formats'
import { PAGE_BREAK } from '../../../shared/book/text/pageBreaks'
import { letterPageText } from '../../../shared/reviews/letter'
import { cleanReview } from '../../../shared/reviews/review'
import { parsePageText, replaceEditorText, serializePageText } from '../formats/pageText'
import { schemaFor } from '../model/schema'
import { reviewFromEditedCopy } from './editedCopy'
import { suggestionItems } from './liveSuggestions'
import { acceptInDoc, placeOnOpenPage } from './placing'
import { acceptSuggestions, rejectSuggestions } from './suggestions'
import { textBlocksOf } from './textBlocks'

type Sample<T> = T extends fc.Arbitrary<infer Value> ? Value : never

/** A single word that two sentences exchange is a correction of each. */
const PHRASE = /[a-z]\d+(?: [a-z]\d+){2}/

const length = fc.integer({ min: 1, max: 9 })
const block = fc.record({
  kind: fc.oneof(
    { arbitrary: fc.constant('prose'), weight: 8 },
    fc.constantFrom('list', 'quote', 'verse', 'heading', 'scene', 'page', 'note', 'repeat'),
  ),
  sentences: fc.array(length, { minLength: 1, maxLength: 3 }),
  at: fc.nat(999),
})
const KINDS = [
  'reword',
  'insert',
  'extend',
  'trim',
  'rewrite',
  'cut',
  'add',
  'move',
  'swap',
  'split',
  'merge',
  'repeat',
] as const
const change = fc.record({
  kind: fc.constantFrom(...KINDS, 'reword', 'move'),
  at: fc.nat(999),
  to: fc.nat(999),
  length,
})
const changes = fc.array(change, { minLength: 1, maxLength: 5 })
const page = fc.array(block, { minLength: 2, maxLength: 14, size: 'max' })
const cases = fc.record({ page, authors: changes, editors: changes, order: fc.nat(999) })

function wordsOf(side: string) {
  let count = 0
  return (length: number) => Array.from({ length }, () => `${side}${++count}`).join(' ')
}

function textOf(blocks: Sample<typeof page>, format: BookFormat): string {
  const classic = format === 'classic'
  const words = wordsOf('b')
  const texts = [`# ${words(2)}`]
  for (const { kind, sentences, at } of blocks) {
    const lines = sentences.map((length) => `${words(length)}.`)
    const kinds: Record<string, () => string | undefined> = {
      list: () => lines.map((line) => `- ${line}`).join('\n'),
      quote: () => lines.map((line) => `> ${line}`).join(classic ? '\n' : '\n>\n'),
      verse: () => (classic ? lines.map((line) => `: ${line}`).join('\n') : lines.join('\\\n')),
      heading: () => `## ${words(2)}`,
      scene: () => (classic ? ':c: * * *' : '<p style="text-align: center">* * *</p>'),
      page: () => PAGE_BREAK,
      note: () => '<!-- NOTE (Ada): No. -->',
      repeat: () => texts[at % texts.length],
    }
    texts.push(kinds[kind]?.() ?? lines.join(' '))
  }
  return `${texts.join(classic ? '\n' : '\n\n')}\n`
}

/** As one of them would do it at the keyboard. */
function changed(doc: Node, { kind, at, to, length }: Sample<typeof change>, words: (length: number) => string): Node {
  const { schema } = doc.type
  const blocks = textBlocksOf(doc).filter(({ note, text }) => !note && text.trim())
  const [block, other] = [blocks[at % blocks.length], blocks[to % blocks.length]]
  if (!block || !other) return doc
  const tr = new Transform(doc)
  const $start = doc.resolve(block.pos)
  const end = $start.end()
  const spans = [...block.text.matchAll(/[a-z]\d+/g)].map(({ 0: { length }, index }) => [index, index + length])
  const [from = end, upTo = end] = spans[to % spans.length]?.map((offset) => block.pos + offset) ?? []
  const next = blocks[blocks.indexOf(block) + 1]
  const after = doc.resolve(other.pos).after(1)
  if (kind === 'reword') tr.replaceWith(from, upTo, schema.text(words(1)))
  else if (kind === 'swap') {
    const [first, second] = [PHRASE.exec(block.text), PHRASE.exec(other.text)]
    if (!first || !second || other === block) return doc
    for (const [{ pos }, { 0: was, index }, [now]] of [
      [block, first, second],
      [other, second, first],
    ] as const) {
      const at = tr.mapping.map(pos + index)
      tr.replaceWith(at, at + was.length, schema.text(now))
    }
  } else if (kind === 'insert') tr.insert(from, schema.text(`${words(length)} `))
  else if (kind === 'extend') tr.insert(end, schema.text(` ${words(length)}.`))
  else if (kind === 'trim') tr.delete(from, end)
  else if (kind === 'rewrite') tr.replaceWith(block.pos, end, schema.text(`${words(length)}.`))
  else if (kind === 'cut') tr.deleteRange($start.before(), $start.after())
  else if (kind === 'add') tr.insert(after, schema.node('paragraph', null, schema.text(`${words(length)}.`)))
  else if (kind === 'repeat') tr.insert(after, block.node)
  else if (kind === 'split' && canSplit(doc, from)) tr.split(from)
  else if (kind === 'merge' && next?.pos === end + 2) tr.delete(end, next.pos).insert(end, schema.text(' '))
  else if (kind === 'move') {
    tr.insert(after, block.node)
    tr.deleteRange(tr.mapping.map($start.before()), tr.mapping.map($start.after(), -1))
  }
  return tr.doc
}

const wordsIn = (text: string) => text.match(/\b[a-z]\d+\b/g) ?? []

function counts(words: string[]): (word: string) => number {
  const times = new Map<string, number>()
  for (const word of words) times.set(word, (times.get(word) ?? 0) + 1)
  return (word) => times.get(word) ?? 0
}

test.each<BookFormat>(['markdown', 'classic'])(
  'on a %s page that both have changed, no word is lost or doubled, and what was not made can be read',
  (format) => {
    const parse = (text: string) => parsePageText(text, format, schemaFor(format))
    const save = (doc: Node) => serializePageText(doc, format)
    const proseOf = (doc: Node) => textBlocksOf(doc).flatMap(({ text, note }) => (note ? [] : wordsIn(text)))
    const editor = editorWith('', format)
    let [made, all] = [0, 0]

    for (const { page, authors, editors, order } of fc.sample(cases, { ...PROPERTY_RUN, unbiased: true })) {
      const base = save(parse(textOf(page, format)))
      const [own, theirs] = [wordsOf('h'), wordsOf('e')]
      const hers = save(authors.reduce((doc, change) => changed(doc, change, own), parse(base)))
      const copy = save(editors.reduce((doc, change) => changed(doc, change, theirs), parse(base)))
      const draft = reviewFromEditedCopy({ format, chapters: [], notes: [], base: { P: base }, now: { P: copy } })
      const review = cleanReview({ format: 1, ...draft })
      const { edits } = review
      const inLetter = new Set(wordsIn(letterPageText(review)))
      const [before, author, sent] = [base, hers, copy].map((text) => counts(proseOf(parse(text))))

      function check(result: Node, statuses: Record<string, string>) {
        const accepted = edits.filter(({ id }) => statuses[id] === 'accepted')
        const [cut, put] = [accepted.map(({ find }) => find), accepted.map(({ replace }) => replace)].map((texts) =>
          counts(texts.flatMap(wordsIn)),
        )
        const now = counts(proseOf(result))
        const [lost, doubled, unread] = [[], [], []] as string[][]
        for (const word of new Set(wordsIn(`${base} ${hers} ${copy}`))) {
          const [was, mine, is] = [before!(word), author!(word), sent!(word)]
          const wanted = Math.max(0, mine + is - was)
          // Of a line that stands twice, one may be changed and the other not.
          const told = Math.max(was, mine, is) > 1 ? mine + put!(word) - cut!(word) : mine
          if (now(word) < Math.min(mine, wanted, told)) lost?.push(word)
          if (now(word) > Math.max(mine, wanted, told)) doubled?.push(word)
          if (is > was && now(word) < wanted && !inLetter.has(word)) unread?.push(word)
        }
        const about = JSON.stringify({ base, hers, copy, edits, statuses, result: save(result) }, null, 1)
        expect({ lost, doubled, unread }, about).toEqual({ lost: [], doubled: [], unread: [] })
        all += edits.length
        made += accepted.length
      }

      const closed = acceptInDoc(parse(hers), edits)
      check(closed.doc, closed.statuses)

      replaceEditorText(editor, hers, format)
      placeOnOpenPage(editor, edits)
      rejectSuggestions(editor)
      expect(save(editor.state.doc)).toBe(hers)

      // One at a time, from somewhere in the middle.
      const statuses: Record<string, string> = {}
      const take = (outcomes: { id: string; outcome: string }[]) => {
        for (const { id, outcome } of outcomes) statuses[id] = outcome
      }
      editor.on('suggestionOutcomes', take)
      for (;;) {
        const open = edits.filter(({ id }) => (statuses[id] ?? 'placed') === 'placed')
        Object.assign(statuses, placeOnOpenPage(editor, open))
        const live = suggestionItems(editor.state)
        if (live.length === 0) break
        acceptSuggestions(editor, [live[order % live.length]?.id ?? ''])
      }
      editor.off('suggestionOutcomes', take)
      check(editor.state.doc, statuses)
    }
    if (process.env.PROPERTY_RUNS) console.log(`${format}: ${made} of ${all} changes made`)
    expect(made / all).toBeGreaterThan(0.7)
  },
  PROPERTY_TIMEOUT,
)
