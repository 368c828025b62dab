/*
 * Checks which sentences of a new page count as doubled once the editor's changes are made. Each
 * case gives the author's present pages A and B, the text of the new page, the edits, and the
 * sentences expected. Both books start from the same sent pages, so a case differs only in what
 * author and editor have moved or reworded.
 */
import { expect, test } from 'vitest'
import type { ProjectRecord } from '../../../shared/book/project'
import type { SuggestedEdit } from '../../../shared/reviews/review'
import type { CopyPage } from '../copyPages'
import { doubledSearch } from './doubledSentences'

const [BELL, WIND, LAMP, DOG] = [
  'The first bell rang at noon that day.',
  'Petra closed the shutters against the wind.',
  'The lamp on the stairs burned all night.',
  'The dog barked.',
]
/**
 * One other word leaves enough shared phrases for both to count as the same sentence.
 */
const ownBell = BELL.replace('noon', 'one')

/**
 * Without `replace`, the passage is taken off its page.
 */
const change = (page: string, find: string, replace = '') =>
  ({ id: find + replace, page, file: page, find, replace }) as SuggestedEdit

test.each<[string, [string, string], string, SuggestedEdit[], string[]]>([
  ['stands beside another', [WIND, `${BELL} ${LAMP}`], BELL, [change('A', BELL)], [BELL]],
  ['stands there with another word', [WIND, `${ownBell} ${LAMP}`], BELL, [change('A', BELL)], [BELL]],
  ['is short, and stands beside another', [WIND, `${DOG} ${LAMP}`], DOG, [change('A', DOG)], [DOG]],
  ['goes from its old page', [`${BELL}\n\n${WIND}`, LAMP], BELL, [change('A', BELL)], []],
  // He corrects it where she has it no more.
  [
    'comes with another',
    [WIND, `${BELL} ${LAMP}`],
    `${BELL} ${LAMP}`,
    [change('A', BELL, ownBell), change('B', `${BELL} ${LAMP}`)],
    [],
  ],
])('a sentence of a new page that %s', (_, hers, text, edits, doubled) => {
  // As sent, the bell stands on A alone, so neither side begins with a double.
  const copy = [
    { name: 'A', sent: [BELL, WIND], accepted: [BELL, WIND] },
    { name: 'B', sent: [LAMP], accepted: [LAMP] },
  ] as CopyPage[]
  const page = { name: 'New', text, after: 'A', section: 'book', kind: 'chapter' } as const
  const texts = new Map([
    ['A', hers[0]],
    ['B', hers[1]],
  ])
  const project = { format: 'markdown' } as ProjectRecord
  // The new page has no file in the count, so `files` names B alone. In the first case the bell
  // counts once on B and once on the new page: 2, against 1 in either book before.
  expect(doubledSearch({ project, texts, copy }, { edits, rebased: new Map(), leaving: [] }, [page])(page)).toEqual(
    doubled.map((sentence) => ({ sentence, files: ['B'] })),
  )
})
