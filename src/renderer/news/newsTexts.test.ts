import { expect, test } from 'vitest'
import { firstSentence } from './newsTexts'

test.each([
  ['J. R. Hartley reads aloud. Then we talk.', 'J. R. Hartley reads aloud.'],
  ['With J.R. Hartley and É. Zola! Come along.', 'With J.R. Hartley and É. Zola!'],
  ['Making a PDF. It is easy.', 'Making a PDF.'],
  ['Is version 2.0 for me? Yes.', 'Is version 2.0 for me?'],
  [' No end\nin sight \n\nBut here.', 'No end in sight'],
  ['', ''],
  [`${'a'.repeat(299)}.`, `${'a'.repeat(159)}…`],
  [`${'a'.repeat(158)} and more.`, `${'a'.repeat(158)}…`],
])('the summary of %j', (body, summary) => {
  expect(firstSentence(body)).toBe(summary)
})
