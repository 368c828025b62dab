/*
 * Pins how a page is cut into paragraphs, written again with some of them exchanged, and merged
 * from two people's versions. The table gives the expected difference as `from→to`, and all else
 * on the page has to come back as it was. The last test hands three readings of one paragraph to
 * the merge.
 */
import { expect, test } from 'vitest'
import type { ProjectRecord } from '../../../shared/book/project'
import { madeOfBoth, paragraphReader, textWith } from './wordsOfBoth'

test.each<['classic' | 'markdown', string, string, string[], string]>([
  ['classic', '\tOne.\n    \n\tTwo.\n\n:c: * * *\n\n\tThree.\n', 'Three.', ['Four.'], 'Three.→Four.'],
  ['classic', '\tOne.\r\n\r\n\tTwo.\r\n', 'One.', ['Four.', 'Five.'], 'One.\r→Four.\n\tFive.'],
  ['classic', '\tOne.\n\n\tTwo.\n', 'Two.', [':c: Two.'], '\tTwo.→:c: Two.'],
  ['markdown', '# A\n\n- One.\n- Two.\n\n  Three.\n\n', 'Three.', ['Four.'], 'Three.→Four.'],
  ['markdown', 'Zero.\n\n- One.\n- Two.\n', 'One.', [], '- One.\n→'],
  ['markdown', 'Zero.\n\n> One.\n>\n> Two.\n', 'One.', [], '> One.\n>\n→'],
  ['markdown', '> One.\n>\n> Two.\n\n> Three.\n', 'Two.', [], '\n>\n> Two.→'],
  ['markdown', '> One.\n\nTwo.\n', 'One.', ['> One.', '> Four.'], '> One.→> One.\n>\n> Four.'],
])('of a %s page %j only what replaces %s changes', (format, text, words, parts, change) => {
  const project = { format } as ProjectRecord
  const page = paragraphReader(project)(text)
  const replaced = page.filter((one) => one.words === words)
  // An empty `to` is a removal: in `- One.\n→` the item goes together with the break behind it.
  const [from = '', to = ''] = change.split('→')
  // With nothing exchanged, paragraphs and gaps must join to the very same text.
  expect(textWith(page, new Map(), project)).toBe(text)
  expect(textWith(page, new Map(replaced.map((one) => [one, parts])), project)).toBe(text.replace(from, to))
})

test('a sentence that both have put into a paragraph does not stand there twice', () => {
  const read = paragraphReader({ format: 'markdown' } as ProjectRecord)
  const [was, wind] = [
    'The bell rang at noon. Nobody came down to the quay.',
    'She closed the shutters against the wind.',
  ]
  // She puts the wind sentence before the bell, he puts it behind with “shut”.
  const [sent, hers, his] = [was, `${wind} ${was}`, `${was} ${wind.replace('closed', 'shut')}`].map(read)
  expect(madeOfBoth({ sent: sent!, gone: [], his: his!, hers: hers! }, read)).toEqual({
    both: [`${wind} ${was}`],
    refused: [his![0]!.words],
  })
})
