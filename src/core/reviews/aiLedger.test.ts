import { rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { cleanReview } from '../../shared/reviews/review'
import { disclosureOf } from './aiDisclosure'
import { readLedger, recordWritten, wordsWritten } from './aiLedger'
import { recordEditOutcomes } from './conversations'
import { openEditorReview } from './openReview'
import { currentEditorReview } from './undecided'

const LEDGER = '.kvlettrow/assistant-ledger.json'

async function bookWithAiReview() {
  const book = await tempBook({ 'Chapters/A.md': 'the cat sat' })
  const edits = [
    { page: 'A', find: 'the cat', replace: 'the big black cat' },
    { page: 'A', find: 'cat sat', replace: 'cat' },
  ]
  const opened = await openEditorReview(book.project, cleanReview({ format: 2, edits }))
  const decide = (index: number, outcome: unknown) =>
    recordEditOutcomes(book.root, opened.conversationId, { [opened.edits[index]!.id]: outcome })
  const outcomes = async () => (await currentEditorReview(book.project))?.edits.map(({ outcome }) => outcome)
  return { ...book, decide, outcomes }
}

test.each([
  ['the cat sat', 'The black cat sat down.', 2],
  ['a b', '“B,” — a!', 0],
  ['no', 'no no no', 2],
  ['', 'שלום don’t 42', 3],
])('%j to %j writes %i words', (before, after, words) => expect(wordsWritten(before, after)).toBe(words))

test('an accepted edit counts once and for good, and a cut not at all', async () => {
  const { decide, outcomes, project } = await bookWithAiReview()
  await Promise.all([decide(0, 'accepted'), decide(1, 'accepted'), decide(0, 'accepted')])
  expect(await outcomes()).toEqual(['accepted', 'accepted'])
  await Promise.all([decide(0, 'rejected'), decide(1, 'not_found')])
  expect(await outcomes()).toEqual(['rejected', undefined])
  expect(await disclosureOf(project)).toMatchObject({ generated: 2, total: 3, entries: 1, byPage: [{ page: 'A' }] })
})

test('a ledger that cannot be read is not replaced, and the edit counts with the next decision', async () => {
  const { root, decide, write } = await bookWithAiReview()
  symlinkSync(tempFolder(), join(root, LEDGER))
  await expect(decide(0, 'accepted')).rejects.toThrow('could not be read just now')
  rmSync(join(root, LEDGER))
  write({ [LEDGER]: JSON.stringify({ entries: [{ page: 'Old', words: 7 }, { words: 1 }] }) })
  await decide(1, 'rejected')
  expect((await readLedger(root)).map(({ words }) => words)).toEqual([7, 2])
})

test('writers that share no queue lose no entry', async () => {
  const { root } = await tempBook()
  // Under another path the book has other queues, as it has in another process.
  const alias = join(tempFolder(), 'Alias')
  symlinkSync(root, alias)
  await Promise.all(Array.from({ length: 20 }, (_, n) => recordWritten(n % 2 ? root : alias, 'draft', `Page ${n}`, 1)))
  expect(await readLedger(root)).toHaveLength(20)
})

test('neither an editor’s words that an earlier version counted are disclosed, nor those of private pages and notes', async () => {
  const id = crypto.randomUUID()
  const files = ['Chapters/A.md', 'Chapters/_Ideas.md', 'Production Notes/Plan.md']
  const edits = files.map((file) => ({ id: crypto.randomUUID(), file }))
  const conversation = { id, fromEditor: { version: 2 }, messages: [{ edits }] }
  const { project } = await tempBook({
    ...Object.fromEntries(files.map((file) => [file, 'Words.'])),
    [`.kvlettrow/assistant/${id}.json`]: JSON.stringify(conversation),
    [LEDGER]: JSON.stringify({
      entries: edits.map(({ id }, place) => ({ kind: 'edit', page: 'A', words: 5 + place, editId: id })),
    }),
  })
  const generated = async (sentVersion: number) => (await disclosureOf({ ...project, sentVersion })).generated
  expect([await generated(1), await generated(2)]).toEqual([5, 0])
})
