/*
 * Runs a house's change through onTakenWords, places the result on the author's returned page and
 * compares the paragraphs that come out. A row without a fifth text expects exactly what the house
 * wrote.
 */
import { expect, test } from 'vitest'
import { placeEdits } from './placing/placeEdits'
import { onTakenWords } from './takenWords'
import { linesOf, PARAGRAPH_BREAK } from './text/lines'

/**
 * Without its first four characters it starts at "lamp", so "The old " can go before it.
 */
const LAMP = 'The lamp burned until the ferry came.'

// Paragraphs are parted by `|`.
test.each([
  ['a word of her new sentence', 'Ann sat.', 'Ann sat. No one came to the pier.', 'Ann sat. Nobody came to the pier.'],
  [
    'her new paragraph, behind one that she has gone on with',
    'Ann sat.',
    `Ann sat.|${LAMP} It went out.`,
    `Ann sat. Nobody came.|${LAMP}`,
    `Ann sat. Nobody came.|${LAMP} It went out.`,
  ],
  [
    'one that she has gone on with too',
    'Ann sat.',
    `Ann sat.|${LAMP} It went out.`,
    `Ann sat.|${LAMP} She slept.`,
    `Ann sat.|${LAMP} It went out. She slept.`,
  ],
  [
    'one before another',
    'Dawn came.',
    `The old ${LAMP.slice(4)}|Dawn came.`,
    `${LAMP}|Dawn came.`,
    `The old ${LAMP.slice(4)}|Dawn came.`,
  ],
  [
    'a sentence before one that it cuts',
    'Ann sat. Tom slept.',
    `Ann sat. ${LAMP} It went out.`,
    `Ann sat. ${LAMP} Tom slept.`,
    `Ann sat. ${LAMP} It went out.`,
  ],
  [
    'one with a sentence that stands elsewhere too',
    'Ann sat.',
    `Ann sat.|It began. ${LAMP} It went out.`,
    `Ann sat.|It began. ${LAMP}`,
  ],
  ['words of its own alone', 'Ann sat.', 'Ann sat.|Gulls cried.', `Ann sat.|${LAMP}`, `Ann sat.|Gulls cried.|${LAMP}`],
])('a house that has taken the author’s words changes %s', (_, find, replace, own, both = replace) => {
  // The first line also lets a row repeat a sentence that was already on the page as sent.
  const page = (text: string) => ['It began.', ...text.split('|'), 'It ended.']
  const [was, wanted] = [find, replace].map((text) => text.replaceAll('|', PARAGRAPH_BREAK)) as [string, string]
  const text = page(own).join(PARAGRAPH_BREAK)
  const blocks = page(own).map((line) => ({ pos: 1 + text.indexOf(line), text: line }))
  // The page with the old text is what was sent, and the one with her own words is what was
  // returned.
  const edits = onTakenWords([{ find: was, replace: wanted }], page(find), page(own))
  const [placement] = placeEdits(blocks, edits)
  // Throwing the status shows why placing failed, and lets the type checker accept the fields read
  // below.
  if (placement?.status !== 'placed') throw new Error(placement?.status)
  // The function keeps dollar signs in the new text from being read as replacement patterns.
  expect(linesOf(text.replace(placement.at.original, () => placement.replace))).toEqual(page(both))
})
