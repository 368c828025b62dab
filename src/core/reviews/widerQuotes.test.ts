import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { OBJECT } from '../../shared/reviews/locate'
import { cleanReview } from '../../shared/reviews/review'
import { loadProject } from '../book/loadProject'
import { withWiderQuotes } from './widerQuotes'

const VERSE = 'Salt on rope,\nsalt on hand,\nsalt on bread.'

test.each([
  [['salt on hand,'], 'Salt on rope,\nsalt on bread.'],
  [['Salt on rope,'], 'salt on hand,\nsalt on bread.'],
  [['salt on bread.'], 'Salt on rope,\nsalt on hand,'],
  [['salt on hand,', 'salt on bread.'], 'Salt on rope,'],
  [['Salt on rope,', 'salt on hand,'], 'salt on bread.'],
  [['on hand,'], 'Salt on rope,\nsalt \nsalt on bread.'],
])('where the lines %j of a verse are cut, no empty one is left', async (cuts, left) => {
  const { root } = await tempBook({ 'Chapters/One.md': VERSE.replaceAll('\n', '\\\n') })
  const edits = cuts.map((find) => ({ page: 'One', find, replace: '' }))
  const review = await withWiderQuotes(await loadProject(root), cleanReview({ format: 1, edits }))
  const page = VERSE.replaceAll('\n', OBJECT)
  const accepted = review.edits.reduce((text, { find, replace }) => text.replace(find, replace), page)
  expect(accepted.replaceAll(OBJECT, '\n')).toBe(left)
})

test.each([
  [
    'because nothing was left',
    'He sat for a while, and then he went.',
    'He sat for a while, and then he went, because nothing was left.',
  ],
  ['late as ever', 'He came, and sat.', 'He came, late as ever, and sat.'],
  ['as ever', 'He came, late, and sat.', 'He came, late as ever, and sat.'],
  ['however', 'It rained; he went out.', 'It rained; however, he went out.'],
  ['Well', '“I never,” she said.', '“Well, I never,” she said.'],
  ['for a while', '(alone)', '(alone, for a while)'],
  ['quietly ', 'He waited … and went.', 'He waited quietly … and went.'],
  ['enfin ', 'Il partit !', 'Il partit enfin !'],
])('where the clause “%s” is cut, “%s” is left, without a comma too many', async (find, left, page) => {
  const { root } = await tempBook({ 'Chapters/One.md': page })
  const review = cleanReview({ format: 1, edits: [{ page: 'One', find, replace: '' }] })
  const [edit] = (await withWiderQuotes(await loadProject(root), review)).edits
  expect(page.replace(edit?.find ?? '', edit?.replace ?? '')).toBe(left)
})
