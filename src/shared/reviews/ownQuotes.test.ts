/*
 * Runs changes through `ownQuotes` on small Markdown pages and compares the quotes in the new
 * words. Each row gives the page, the old words, the new words as sent and the new words as
 * expected.
 */
import { expect, test } from 'vitest'
import { pageBlocks } from '../pageHtml/pageBlocks'
import { ownQuotes } from './ownQuotes'

/**
 * The stars are Markdown emphasis, so a find without them, “Don’t you go.”, still has to match
 * this text.
 */
const CURLY = '“I was just going to you,” he said. “Don’t *you* go.”\n\nHe’d left.'

// An opening mark can bring its space along: on the French page `"` before “Viens” becomes `«`
// plus a no-break space. A page without quotes falls back to “ and ”, as in the last row.
test.each([
  // An AI app changes one word, and all quotes.
  [
    CURLY,
    '“I was just going to you,” he said',
    '"I was just going to see you," he said',
    '“I was just going to see you,” he said',
  ],
  [
    CURLY,
    '“Don’t you go.”',
    '"Don\'t *you* dare."\n\n*"I won\'t,"* she said.',
    '“Don’t *you* dare.”\n\n*“I won’t,”* she said.',
  ],
  [CURLY, 'He’d left.', "He'd left.", 'He’d left.'],
  [CURLY, 'He’d left.', 'He’d *left*.', 'He’d *left*.'],
  ['„Nein“, sagte er. „Ja.“', 'sagte er', 'rief er: "Komm!" und', 'rief er: „Komm!“ und'],
  ['«\u00a0Non\u00a0», dit-il.', 'dit-il', 'dit-il : "Viens !"', 'dit-il : «\u00a0Viens !\u00a0»'],
  ['»Nein«, sagte er.', '»Nein«', '"Ja"', '»Ja«'],
  // What is curly already is as it should be.
  ['»Nein«, sagte er.', '»Nein«', '„Nein“', '„Nein“'],
  [
    'The boys’d give ’em hell.',
    'give ’em hell',
    'give ’em hell for the girls’ sake',
    'give ’em hell for the girls’ sake',
  ],
  ['„Ich las ‚Faust‘.“', 'las', 'las ‚Emil‘ und "Momo" und', 'las ‚Emil‘ und „Momo“ und'],
  // A letter opens one in each paragraph.
  ['“Dear Ann,\n\n“I left.\n\n“It’s cold.', 'cold.', 'cold. "Come," she said.', 'cold. “Come,” she said.'],
  ['"No," he said. "Don\'t."', 'he said', 'he said – “I won’t” –', 'he said – “I won’t” –'],
  ['"No," he said. "Don\'t."', '"Don\'t."', '“Don’t.”', '“Don’t.”'],
  ['“No,” he’d said, or he’d say: "Don\'t."', '"Don\'t."', '“Don’t go.”', '“Don’t go.”'],
  ['“No,” he said: `say "x"`.', 'say "x"', 'say "y"', 'say "y"'],
  ['He left.', 'He left.', '"Go," he said.', '“Go,” he said.'],
])('on %j, %j becomes %j in its own quotes: %j', (text, find, replace, expected) => {
  // Only `replace` is compared, so a wrong `find` in the returned change would not fail here.
  expect(ownQuotes(pageBlocks(text, 'markdown'))({ find, replace }).replace).toBe(expected)
})
