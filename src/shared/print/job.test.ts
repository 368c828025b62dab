/*
 * Checks the words that tell one interior PDF from another, passing loose jobs through
 * `cleanPrintJob` first, so that the first row also relies on the default paperback setup.
 */
import { expect, test } from 'vitest'
import { cleanPrintJob, pdfLabel } from './job'
import { BUILT_IN_POD } from './podSpec'

test.each([
  [{}, 'interior pb'],
  [{ pageSetup: { size: 'trade6x9', binding: 'hardcover' } }, 'interior hc'],
  [{ pod: BUILT_IN_POD }, 'interior lulu'],
  [{ pageSetup: { size: 'a4', binding: 'spiral', sides: 'one' } }, 'spiral a4 one-sided'],
  [{ pageSetup: { size: 'trade6x9', binding: 'spiral' } }, 'spiral 6-9-in'],
])('the PDF of %j is named with “%s”', (job, words) => {
  expect(pdfLabel(cleanPrintJob(job)).join(' ')).toBe(words)
})
