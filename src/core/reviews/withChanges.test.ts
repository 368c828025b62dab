import { expect, test } from 'vitest'
import { withChanges } from './withChanges'

/**
 * Both sentences have seven words and share little with the short ones around them, so it is plain
 * which of them has moved. `LAMP.replace('low', 'dim')` changes one word of the seven: the
 * sentence must still be known as the one that she has kept, and stand in the result once, at its
 * new place, not at the old one as well. The row on a paragraph parted within a sentence spells
 * out `The lamp burned` and `low in the kitchen.` by hand, so a change of `LAMP` has to be made
 * there, too.
 */
const [LAMP, DOG] = ['The lamp burned low in the kitchen.', 'Then the dog barked at the gate.']

// What the author has, the editor's page as he returned it last and as it is now, and hers with what he has changed since.
test.each<[string, string[], string[], string[], string[]]>([
  [
    'a sentence that he has put back, before one that begins like it',
    ['It rained. He sat down by the fire. He took off his boots.'],
    ['It rained. He took off his boots.'],
    ['It rained. He sat by the fire. He pulled off his boots.'],
    ['It rained. He sat by the fire. He pulled off his boots.'],
  ],
  [
    'a word of sentences whose order she has kept',
    [`It rained. Nobody came. ${DOG}`],
    [`Nobody came. It rained. ${DOG}`],
    [`Nobody called. It rained. ${DOG}`],
    [`It rained. Nobody called. ${DOG}`],
  ],
  [
    'a sentence that he has put back in another place',
    [`${LAMP} Nobody came. ${DOG}`],
    [`Nobody came. ${DOG}`],
    [`Nobody came. ${DOG} ${LAMP.replace('low', 'dim')}`],
    [`Nobody came. ${DOG} ${LAMP.replace('low', 'dim')}`],
  ],
  [
    'a paragraph between two that she has kept as one',
    ['He sat down. Nobody came.'],
    ['He sat down.', 'Nobody came.'],
    ['He sat down.', 'The clock struck.', 'Nobody came.'],
    ['He sat down.', 'The clock struck.', 'Nobody came.'],
  ],
  [
    'words for a sentence that he has made of two others, which she has kept',
    [`It rained. ${LAMP} Nobody came.`, DOG],
    ['It rained. All was dark.', DOG],
    ['It rained. All was silent.', DOG],
    ['It rained. All was silent.', DOG],
  ],
  [
    'a new place for a paragraph, beside one that he had moved in vain',
    ['It rained.', LAMP, 'Nobody came.', DOG],
    [LAMP, 'It rained.', 'Nobody came.', DOG],
    [LAMP, 'It rained.', DOG, 'Nobody came.'],
    ['It rained.', LAMP, DOG, 'Nobody came.'],
  ],
  [
    'the cut of a sentence behind a paragraph that she has kept',
    ['It rained.', LAMP, `Nobody came. ${DOG}`],
    ['It rained.', `Nobody came. ${DOG}`],
    ['It rained.', DOG],
    ['It rained.', LAMP, DOG],
  ],
  [
    'a new beginning for the paragraph behind one that she has kept',
    ['It rained.', LAMP, DOG],
    ['It rained.', DOG],
    ['It rained.', `Nobody came. ${DOG}`],
    ['It rained.', LAMP, `Nobody came. ${DOG}`],
  ],
  [
    'the cut of a sentence at a border that she has refused',
    [`It rained. ${LAMP} Nobody came. ${DOG}`],
    [`It rained. ${LAMP}`, `Nobody came. ${DOG}`],
    [`It rained. ${LAMP}`, DOG],
    [`It rained. ${LAMP} ${DOG}`],
  ],
  [
    'a new place for two paragraphs that she has kept as one',
    [`It rained. ${LAMP}`, 'Nobody came.', DOG],
    ['It rained.', LAMP, 'Nobody came.', DOG],
    ['Nobody came.', DOG, 'It rained.', LAMP],
    ['Nobody came.', DOG, `It rained. ${LAMP}`],
  ],
  [
    'the joining of two paragraphs between which she has kept one',
    ['Again he said:—', `“${LAMP}”`, '“Nobody came.” He bowed.'],
    ['Again he said:—', '“Nobody came.” He bowed.'],
    ['Again he said:— “Nobody came.” He bowed.'],
    ['Again he said:—', `“${LAMP}”`, '“Nobody came.” He bowed.'],
  ],
  [
    'a paragraph that he has parted within a sentence',
    [`It rained. ${LAMP}`],
    [`It rained. ${LAMP}`],
    ['It rained. The lamp burned', 'low in the kitchen.'],
    ['It rained. The lamp burned', 'low in the kitchen.'],
  ],
  [
    'a word beside one that she has not let him cut',
    ['He was really tired.'],
    ['He was tired.'],
    ['He was hungry.'],
    ['He was really hungry.'],
  ],
  [
    'a word with the letters of one that she has not let him cut',
    ['He went up to sleep.'],
    ['He went to sleep.'],
    ['He went to supper.'],
    ['He went up to supper.'],
  ],
  [
    'the cut of a word beside one that she has not let him cut',
    ['The tall old man slept.'],
    ['The old man slept.'],
    ['The man slept.'],
    ['The tall man slept.'],
  ],
  [
    'a word that he has put where she has not let him cut one',
    ['He was really tired.'],
    ['He was tired.'],
    ['He was truly hungry.'],
    ['He was truly hungry.'],
  ],
  [
    'a word beside one that he has put back',
    ['They sat down very sadly and quietly, and looked at Alice.'],
    ['They sat down very sadly, and looked at Alice.'],
    ['They sat down very sadly and quietly, then looked at Alice.'],
    ['They sat down very sadly and quietly, then looked at Alice.'],
  ],
  [
    'a word of a speech that she has not let him join to the next',
    ['“I can’t,” said Tom. “The key is lost.”'],
    ['“I can’t. The key is lost.”'],
    ['“I won’t. The key is lost.”'],
    ['“I won’t,” said Tom. “The key is lost.”'],
  ],
  [
    'a word of verse lines whose order she has kept',
    ['The sun was low,\ufffcthe sea was still,\ufffcthe gulls came home.'],
    ['the sea was still,\ufffcThe sun was low,\ufffcthe gulls came home.'],
    ['the sea was calm,\ufffcThe sun was low,\ufffcthe gulls came home.'],
    ['The sun was low,\ufffcthe sea was calm,\ufffcthe gulls came home.'],
  ],
  [
    'a new place for a sentence behind two whose order she has kept',
    [`It rained. Nobody came. ${LAMP} ${DOG}`],
    [`Nobody came. It rained. ${LAMP} ${DOG}`],
    [`Nobody came. It rained. ${DOG} ${LAMP}`],
    [`It rained. Nobody came. ${DOG} ${LAMP}`],
  ],
  [
    'words of two Japanese sentences whose order she has kept',
    ['雨が降っていた。彼は窓を開けた。「犬だ。」と彼は言った。誰も来なかった。'],
    ['雨が降っていた。「犬だ。」と彼は言った。彼は窓を開けた。誰も来なかった。'],
    ['雪が降っていた。「犬だ。」と彼は言った。彼は扉を開けた。誰も来なかった。'],
    ['雪が降っていた。彼は扉を開けた。「犬だ。」と彼は言った。誰も来なかった。'],
  ],
  [
    'the parting of a paragraph in whose place she has kept her own',
    ['It rained.', LAMP],
    ['It rained.', `Nobody came. ${DOG}`],
    ['It rained.', 'Nobody came.', DOG],
    ['It rained.', LAMP],
  ],
])('%s', (_, hers, last, now, changed) => {
  // The three lists have the same type, so nothing but their order tells them apart; with `last`
  // and `now` exchanged, his changes would be undone. For `He was really tired.`, `He was tired.`
  // and `He was hungry.`, the new change is `tired` to `hungry`, and `really` stays because he had
  // cut it before: `He was really hungry.` If he now writes `truly hungry`, his word takes the
  // place of `really`. Borders between paragraphs count in the comparison. In the last row the
  // paragraph that he parts is not in her text, so hers comes back unchanged.
  expect(withChanges(hers, last, now)).toEqual(changed)
})
