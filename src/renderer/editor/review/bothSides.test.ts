// The author and her editor have both changed a page on which every word can be told from every other.

import type { Node } from '@tiptap/pm/model'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import {
  CHANGE_KINDS,
  changed,
  makeChange,
  newWords,
  sentenceLength,
  wrongWords,
} from '../../../../test/support/keyboardChanges'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import type { BookFormat } from '../../../shared/book/formats'
import { PAGE_BREAK } from '../../../shared/book/text/pageBreaks'
import { letterPageText } from '../../../shared/reviews/letter'
import { cleanReview } from '../../../shared/reviews/review'
import { parsePageText, replaceEditorText, serializePageText } from '../formats/pageText'
import { schemaFor } from '../model/schema'
import { reviewFromEditedCopy } from './fromCopy/editedCopy'
import { pauseWriting, suggestionItems } from './liveSuggestions'
import { acceptInDoc, placeOnOpenPage } from './placing'
import { acceptSuggestions, rejectSuggestions } from './suggestions'

type Sample<T> = T extends fc.Arbitrary<infer Value> ? Value : never

/**
 * Plain prose has weight 8 against 1 for all the other kinds together, so about eight blocks in
 * nine are prose.
 */
const block = fc.record({
  kind: fc.oneof(
    { arbitrary: fc.constant('prose'), weight: 8 },
    fc.constantFrom('list', 'quote', 'verse', 'heading', 'scene', 'page', 'note', 'repeat'),
  ),
  sentences: fc.array(sentenceLength, { minLength: 1, maxLength: 3 }),
  at: fc.nat(999),
})
/**
 * `at` and `to` are bare numbers and not positions, as the page they will be used on is not known
 * yet.
 */
const change = fc.record({
  kind: fc.constantFrom(...CHANGE_KINDS, 'reword', 'move'),
  at: fc.nat(999),
  to: fc.nat(999),
  length: sentenceLength,
})
const changes = fc.array(change, { minLength: 1, maxLength: 5 })
/**
 * With size 'max' the lengths range up to the full 14 blocks, where fast-check would by default
 * favour shorter lists.
 */
const page = fc.array(block, { minLength: 2, maxLength: 14, size: 'max' })
const cases = fc.record({ page, authors: changes, editors: changes, order: fc.nat(999) })

function textOf(blocks: Sample<typeof page>, format: BookFormat): string {
  const classic = format === 'classic'
  const words = newWords('b')
  // The heading also makes sure that a 'repeat' in the first block has a text to repeat.
  const texts = [`# ${words(2)}`]
  for (const { kind, sentences, at } of blocks) {
    const lines = sentences.map((length) => `${words(length)}.`)
    // Functions, so that just the chosen kind is built and takes words from the supply. A 'repeat'
    // with `at` 7 and three texts so far takes the one at 7 % 3 = 1.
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
    // 'prose' has no entry above, so its sentences are joined to one paragraph here.
    texts.push(kinds[kind]?.() ?? lines.join(' '))
  }
  // In the classic format each line is a block of its own, while Markdown needs a blank line
  // between blocks.
  return `${texts.join(classic ? '\n' : '\n\n')}\n`
}

test.each<BookFormat>(['markdown', 'classic'])(
  'on a %s page that both have changed, no word is lost or doubled, and what was not made can be read',
  (format) => {
    const parse = (text: string) => parsePageText(text, format, schemaFor(format))
    const save = (doc: Node) => serializePageText(doc, format)
    const editor = editorWith('', format)
    let [made, all] = [0, 0]

    // Samples are drawn and looped over, not run as a fast-check property, so a failing one is not
    // shrunk. The message in check has to show the whole case.
    for (const { page, authors, editors, order } of fc.sample(cases, { ...PROPERTY_RUN, unbiased: true })) {
      // Parsed and saved once, so that the base has the form in which the other versions are
      // saved. Otherwise mere differences of notation could pass for changes.
      const base = save(parse(textOf(page, format)))
      // Words of the author and of the editor come from supplies of their own, which lets a word
      // in the result be traced to its writer.
      const [own, theirs] = [newWords('h'), newWords('e')]
      const hers = save(authors.reduce((doc, change) => changed(doc, change, own), parse(base)))
      const copy = save(editors.reduce((doc, change) => changed(doc, change, theirs), parse(base)))
      // The review is made from the base and the editor's copy alone. What the author has changed
      // meanwhile comes in when the edits are placed on her page.
      const draft = reviewFromEditedCopy({ format, chapters: [], notes: [], base: { P: base }, now: { P: copy } })
      const review = cleanReview({ format: 1, ...draft })
      const { edits } = review
      const letter = letterPageText(review)

      function check(result: Node, statuses: Record<string, string>) {
        // Edits with another status count as not made, and the letter is handed over as the place
        // where they can be read.
        const accepted = edits.filter(({ id }) => statuses[id] === 'accepted')
        const wrong = wrongWords({ base, hers, copy, result: save(result), made: accepted, letter })
        const about = JSON.stringify({ base, hers, copy, edits, statuses, result: save(result) }, null, 1)
        expect(wrong, about).toEqual({ lost: [], doubled: [], unread: [] })
        all += edits.length
        made += accepted.length
      }

      // First the way of a page that is not open: all edits at once, on the document alone.
      const closed = acceptInDoc(parse(hers), edits)
      check(closed.doc, closed.statuses)

      replaceEditorText(editor, hers, format)
      placeOnOpenPage(editor, edits)
      // Placing the suggestions and rejecting them all has to leave her page exactly as it was.
      // The listener for outcomes is added later, so these rejections are not in `statuses`.
      rejectSuggestions(editor)
      expect(save(editor.state.doc)).toBe(hers)

      // One at a time, from somewhere in the middle.
      const statuses: Record<string, string> = {}
      const take = (outcomes: { id: string; outcome: string }[]) => {
        for (const { id, outcome } of outcomes) statuses[id] = outcome
      }
      editor.on('suggestionOutcomes', take)
      // Each round places again what is still undecided, as the page has changed since, and then
      // accepts one. It ends when no suggestion is live.
      for (;;) {
        const open = edits.filter(({ id }) => (statuses[id] ?? 'placed') === 'placed')
        Object.assign(statuses, placeOnOpenPage(editor, open))
        const live = suggestionItems(editor.state)
        if (live.length === 0) break
        // With `order` 7 and three live suggestions this takes the one at index 7 % 3 = 1.
        acceptSuggestions(editor, [live[order % live.length]?.id ?? ''])
      }
      // The editor is used again for the next sample, and this listener would go on writing to the
      // old `statuses`.
      editor.off('suggestionOutcomes', take)
      check(editor.state.doc, statuses)
    }
    if (process.env.PROPERTY_RUNS) console.log(`${format}: ${made} of ${all} changes made`)
    // A page on which no change is made loses no word either, so a minimum share has to be made.
    // Each sample counts its edits twice, once for the closed page and once for the open one.
    expect(made / all).toBeGreaterThan(0.7)
  },
  PROPERTY_TIMEOUT,
)

test.each<BookFormat>(['markdown', 'classic'])(
  'on a %s page, no word is lost or doubled, whatever the author writes among the editor’s changes',
  (format) => {
    const parse = (text: string) => parsePageText(text, format, schemaFor(format))
    const save = (doc: Node) => serializePageText(doc, format)
    const editor = editorWith('', format)
    const statuses: Record<string, string> = {}
    editor.on('suggestionOutcomes', (outcomes) => {
      for (const { id, outcome } of outcomes) statuses[id] = outcome
    })
    let [made, all] = [0, 0]

    for (const { page, authors, editors, order } of fc.sample(cases, { ...PROPERTY_RUN, unbiased: true })) {
      const base = save(parse(textOf(page, format)))
      const [own, theirs] = [newWords('h'), newWords('e')]
      const copy = save(editors.reduce((doc, change) => changed(doc, change, theirs), parse(base)))
      const draft = reviewFromEditedCopy({ format, chapters: [], notes: [], base: { P: base }, now: { P: copy } })
      const { edits } = cleanReview({ format: 1, ...draft })

      // The last sample's page is emptied and left before the new base goes in, as one editor
      // serves them all.
      replaceEditorText(editor, '', format)
      editor.emit('bookLeft')
      replaceEditorText(editor, base, format)
      placeOnOpenPage(editor, edits)
      // Unlike in the test above, the suggestions are on the page already while the author writes,
      // and have to follow each of her changes.
      for (const [index, change] of authors.entries()) {
        const { tr } = editor.state
        makeChange(tr, change, own)
        editor.view.dispatch(tr)
        // Pauses after every third change, and `order` shifts which ones: with 7 it is the one at
        // index 2, as 7 + 2 is divisible by 3.
        if ((order + index) % 3 === 0) pauseWriting(editor)
      }
      // Has to be saved before the suggestions are accepted, as it stands for what the author
      // alone has made of the page.
      const hers = save(editor.state.doc)
      acceptSuggestions(editor)

      const accepted = edits.filter(({ id }) => statuses[id] === 'accepted')
      const result = save(editor.state.doc)
      // There is no letter here, so `unread` is left out of the comparison.
      const { lost, doubled } = wrongWords({ base, hers, copy, result, made: accepted, letter: '' })
      expect({ lost, doubled }, JSON.stringify({ base, hers, copy, edits, result }, null, 1)).toEqual({
        lost: [],
        doubled: [],
      })
      all += edits.length
      made += accepted.length
    }
    if (process.env.PROPERTY_RUNS) console.log(`${format}: ${made} of ${all} changes made`)
    // Guards against passing by making few changes. Each sample counts once here.
    expect(made / all).toBeGreaterThan(0.85)
  },
  PROPERTY_TIMEOUT,
)
