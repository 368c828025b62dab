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
