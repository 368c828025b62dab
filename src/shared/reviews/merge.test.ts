/*
 * Checks how an editor's changes are carried over into a passage that its author has changed as
 * well. A case gives the passage both started from, what the editor made of it, what the author
 * made of it, and the text expected from the two. The shorthand for paragraphs and line breaks is
 * expanded before the merge, and the result is compared paragraph by paragraph. Undefined is
 * expected where the two changes clash, so that neither side's words are lost by a guess.
 */
import { expect, test } from 'vitest'
import { merged } from './merge'

/** Paragraphs are parted by `|`, and `/` is a line break. */
const lines = (text: string) => text.replaceAll('/', '\ufffc').split('|')

// After the name come `find`, `wanted`, `own` and the result, in that order. The editor's change
// must reach words that the author still has: "four" becomes "five" although she has made "One"
// into "Once". A change that she has already made in part is not doubled: she has "seven", he
// wants "six seven", and his two words take the place of her one. Where she has rewritten the word
// that he cuts, or cut the sentence in which he adds one, the result is undefined.
test.each([
  ['a word each', 'One two three four.', 'One two three five.', 'Once two three four.', 'Once two three five.'],
  [
    'words behind a line break',
    'One two/three four.',
    'One two/and three four.',
    'One/three four.',
    'One/and three four.',
  ],
  [
    'a line break that went',
    'One two/Three four.',
    'One two three four.',
    'Once two/Three four.',
    'Once two three four.',
  ],
  [
    'new words before one that she has replaced',
    'One/two three.',
    'One/and two three.',
    'One/Six three.',
    'One/and Six three.',
  ],
  ['a cut first word that she has replaced', 'One two three.', 'two three.', 'Six two three.', 'Six two three.'],
  [
    'a word that he moved and she took out',
    'One seven three four.',
    'One three seven four.',
    'One three four.',
    undefined,
  ],
  ['a cut word that she put elsewhere', 'One two three four.', 'One two four.', 'One two four. Three!', undefined],
  [
    'a cut sentence before her new paragraph',
    'One. He sat. He ran.',
    'One. He ran.',
    'One. He sat.|He ran.',
    'One.|He ran.',
  ],
  [
    'a cut sentence that begins her paragraph',
    'One. He sat. He ran.',
    'One. He ran.',
    'One.|He sat. He ran.',
    'One.|He ran.',
  ],
  [
    'a sentence behind a last word that she has changed',
    'He sat. He ran.',
    'He sat. He ran. So.',
    'He sat. He ran!',
    'He sat. He ran! So.',
  ],
  [
    'a sentence before a first word that she has changed',
    'He sat down.',
    'So. He sat down.',
    'Ada sat down.',
    'So. Ada sat down.',
  ],
  [
    'a word in a sentence that she has taken out',
    'He sat. So it was.',
    'He now sat. So it was.',
    'So it was.',
    undefined,
  ],
  [
    'a sentence between changed words of two paragraphs',
    'He sat. He ran.|It rained.',
    'He sat. He ran. So.|It rained.',
    'He sat. He lay.|Then it rained.',
    'He sat. He lay. So.|Then it rained.',
  ],
  [
    'a dash for a space',
    'One two, three four.',
    'One two—three four.',
    'Once two, three four.',
    'Once two—three four.',
  ],
  [
    'a dash that he has parted',
    'One two—three four.',
    'One two – three four.',
    'Once two—three four.',
    'Once two – three four.',
  ],
  [
    'a joined word that he has changed',
    'One two, three four.',
    'One two—five four.',
    'Once two, three four.',
    'Once two—five four.',
  ],
  ['a dash between words that she has parted', 'One two, three.', 'One two—three.', 'One two, six three.', undefined],
  [
    'more words beside those that she has accepted',
    'One two.',
    'One six seven two.',
    'One seven two.',
    'One six seven two.',
  ],
  [
    'a new word for the one before them',
    'One six two.',
    'One five seven two.',
    'One six seven two.',
    'One five seven two.',
  ],
  ['words at the start that she has accepted', 'One two.', 'Six One two.', 'Six One two.', 'Six One two.'],
  ['and at the start', 'One two.', 'Six seven One, two.', 'seven One two.', 'Six seven One, two.'],
  [
    'a sign that she has accepted',
    'One harbour three four.',
    'One harbour, three five.',
    'One harbour, three four.',
    'One harbour, three five.',
  ],
  [
    'a paragraph that he joined to the one before without its first word',
    'One two.|Three four five.',
    'One two. four five.',
    'Once two.|Three four five.',
    'Once two. four five.',
  ],
  [
    'words of which she has written one elsewhere in the line',
    'six one.',
    'six three four one.',
    'three six one.',
    'three six three four one.',
  ],
  ['the same words', 'One two three four.', 'One two three.', 'One two three five.', undefined],
])('%s', (_, find, wanted, own, result) => {
  // An undefined result is handed on as it is, since there is nothing to split. Without a fourth
  // argument, `merged` takes no word to stand elsewhere, so only the author's own passage can tell
  // that a word has moved.
  expect(merged(lines(find), lines(wanted), lines(own))).toEqual(result && lines(result))
})
