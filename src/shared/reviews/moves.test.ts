import { expect, test } from 'vitest'
import { movesOf } from './moves'

test('a line moves also to before a paragraph that the author has joined to another', () => {
  const blocks = ['“Yes.”', '“Yes.”', 'She slept. “No.”'].map((text, pos) => ({ text, pos }))
  const edits = [
    { find: '“Yes.”\n\n“Yes.”', replace: '“Yes.”' },
    { find: '“No.”', replace: '“Yes.”\n\n“No.”' },
  ]
  expect(movesOf(blocks, edits).get(1)).toBe(0)
})
